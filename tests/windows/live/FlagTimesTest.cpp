#include "FlagTimes.h"
#include "DataGrid.h"
#include "Docking.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Printing.h"
#include "ScriptedDialogs.h"
#include "SessionStore.h"
#include "TemporaryDataFolder.h"
#include "TextLiterals.h"

#include <QFile>
#include <QTest>

#include <gtest/gtest.h>

namespace {

class FlagTimesTest : public testing::Test
{
protected:
    FlagTimesTest()
    {
        ResetModel();
        DatabaseFolder = DataFolder;
        OpenSessionDatabase(u"test.abs"_qs, true);
        addPeriod(u"Yellow"_qs, 0.2, u"12"_qs);
        addPeriod(u"Green"_qs, 0.1, u"7"_qs);
    }
    ~FlagTimesTest() override
    {
        CloseSessionDatabase();
        ResetModel();
    }
    static void addPeriod(const QString &flag, double moment, const QString &leader)
    {
        FlagTimesTable.insert({{"TrackStatus", flag},
                               {"TOD", 45000 + moment},
                               {"Leader", leader},
                               {"GreenTime", 725'000},
                               {"GreenLaps", 9},
                               {"AverageSpeed", 98.7654},
                               {"Duration", 65.2}});
    }

    TemporaryDataFolder folder;
    ScriptedDialogs dialogs;
};

/// The window with what a test asks it.
class Window : public TfrmFlagTimes
{
public:
    TDBGrid &table() { return static_cast<TDBGrid &>(grid()); }
    QString flags()
    {
        refresh();
        QStringList flags;
        for (int row = 1; row < table().rowCount(); ++row)
            flags += table().cell(column(u"TrackStatus"_qs), row).text;
        return flags.join(u' ');
    }
    int column(const QString &field)
    {
        int column = 0;
        while (table().field(column) != field)
            ++column;
        return column;
    }
};

} // namespace

TEST_F(FlagTimesTest, cellsShowTimesAsTextsInTheColourOfTheFlag)
{
    const auto &[green, yellow, red] =
        std::tuple(themeColors().greenFlag, themeColors().yellowFlag, themeColors().redFlag);
    const struct
    {
        const char16_t *flag;
        const char *field;
        SqlValue value;
        int factor;
        const char16_t *text;
        Color background;
        Qt::AlignmentFlag alignment;
    } cases[] = {
        {u"Yellow", "GreenTime", 725'000, 1, u"12:05", yellow, Qt::AlignHCenter},
        {u"y", "GreenTime", 725'000, 10, u"1:12", yellow, Qt::AlignHCenter},
        {u"GREEN", "GreenTime", 900, 1, u"1", green, Qt::AlignHCenter},
        {u"G", "GreenTime", {}, 1, u"", green, Qt::AlignHCenter},
        {u"Red", "LeaderLap", 0, 1, u"0", red, Qt::AlignHCenter},
        {u"R", "AverageSpeed", 98.7654, 1, u"98.765", red, Qt::AlignRight},
        {u"White", "AverageSpeed", 0, 1, u"", CellLook::Unset, Qt::AlignRight},
        {u"", "ElapsedTime", 3725.4, 1, u"1:02:05", CellLook::Unset, Qt::AlignRight},
        {u"G", "ElapsedTime", -0.3, 1, u"0", green, Qt::AlignRight},
        {u"G", "Duration", 59.6, 1, u"1:00", green, Qt::AlignRight},
        {u"G", "Leader", u"007", 1, u"007", green, Qt::AlignHCenter},
    };
    for (const auto &each : cases) {
        RecordSet records;
        ReadFlagTimes(records);
        records.clear();
        SessionRecord.TimeUnitFactor = each.factor;
        records.insert({{"TrackStatus", QString::fromUtf16(each.flag)}, {each.field, each.value}});
        CellView cell{records.text(0, each.field), {.alignment = Qt::AlignRight}};
        ShowFlagTime(records, 0, QString::fromLatin1(each.field), cell);
        EXPECT_EQ(cell.text, QString::fromUtf16(each.text)) << each.field;
        EXPECT_EQ(cell.look.background, each.background) << each.field;
        EXPECT_EQ(cell.look.alignment, each.alignment) << each.field;
    }
}

TEST_F(FlagTimesTest, theTotalsHoldTheRowsOwnPeriodWithEveryFeed)
{
    const auto greenTimes = [](const QString &code) {
        SessionRecord.SessionCode = code;
        RecordSet records;
        ReadFlagTimes(records);
        EXPECT_EQ(records.text(0, "TrackStatus"), u"Green"_qs);
        return std::pair(records.integer(0, "GreenTime"), records.integer(1, "GreenTime"));
    };
    EXPECT_EQ(greenTimes(u"RMON"_qs), std::pair(725'000LL, 725'000LL));
    EXPECT_EQ(greenTimes(u"RC01"_qs), std::pair(790'200LL, 725'000LL));
}

TEST_F(FlagTimesTest, thePeriodThatRunsIsAsLongAsItIsNow)
{
    FlagTimesTable.insert({{"TrackStatus", u"Yellow"_qs}, {"TOD", 45000.4}});
    SessionRecord.SessionCode = u"RMON"_qs;
    SessionRecord.TrackStatus = u"Y"_qs;
    SessionRecord.FlagStartSeconds = 900;
    SessionRecord.ElapsedSeconds = 1000;
    SessionRecord.GreenTime = 800;
    SessionRecord.YellowTime = 100;
    SessionRecord.YellowLaps = 3;
    const auto last = [] {
        RecordSet records;
        ReadFlagTimes(records);
        QStringList values;
        for (const char *field : {"Duration", "GreenTime", "YellowTime", "YellowLaps"})
            values += records.text(records.rowCount() - 1, field);
        return values.join(u' ');
    };
    EXPECT_EQ(last(), u"100 800000 200000 3"_qs);
    SessionRecord.JoinedSeconds = 500;
    EXPECT_EQ(last(), u"100   "_qs) << "nobody knows what was before";
    SessionRecord.JoinedSeconds = 0;
    SessionRecord.TrackStatus = u"C"_qs;
    EXPECT_EQ(last(), u"   "_qs) << "it is over";
}

TEST_F(FlagTimesTest, followsTheSessionInTheOrderThatTheUserChose)
{
    Window window;
    window.show();
    EXPECT_EQ(window.flags(), u"Green Yellow"_qs) << "by time";
    TDBGrid &grid = window.table();
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {},
                      grid.cellRect(window.column(u"Leader"_qs), 0).center());
    EXPECT_EQ(window.flags(), u"Green Yellow"_qs);
    addPeriod(u"Red"_qs, 0.3, u"5"_qs);
    EXPECT_EQ(window.flags(), u"Red Green Yellow"_qs);
    CloseSessionDatabase();
    EXPECT_EQ(window.flags(), u""_qs);
}

TEST_F(FlagTimesTest, docksAndComesBackToItsPlace)
{
    Form main(u"frmMain"_qs);
    TabSite pgMaster(u"pgMaster"_qs, {}, &main);
    Window window;
    window.setWindowPosition({50, 60, 400, 150});
    window.dockInto(pgMaster);
    window.mnuResetColumns.click();
    EXPECT_EQ(window.table().columnWidth(window.column(u"IDX"_qs)), 0);
    EXPECT_TRUE(QFile::exists(DataFolder + u"FlagTimes.dbg"_qs));

    Window next;
    next.FormCreate();
    EXPECT_EQ(next.dockSite(), &pgMaster);
    next.Undock();
    EXPECT_EQ(next.WindowPosition(), QRect(50, 60, 400, 150));
}

TEST_F(FlagTimesTest, savesAllFieldsAsCsv)
{
    Window window;
    window.show();
    dialogs.files = {DataFolder + u"flags"_qs};
    window.mnuSaveCSV.click();
    QFile csv(DataFolder + u"flags.csv"_qs);
    ASSERT_TRUE(csv.open(QIODevice::ReadOnly));
    const QStringList lines = QString::fromLatin1(csv.readAll()).split(u"\r\n"_qs);
    EXPECT_TRUE(lines[0].startsWith(u"IDX,SessionCode,TrackStatus,TOD,"_qs));
    EXPECT_EQ(lines[1], u"2,,Green,2023-03-15 02:24:00,,7,,725000,9,,,,,,98.7654,65.2,,"_qs);
}
