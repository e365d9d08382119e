#include "LineBlocks.h"
#include "LineChartGrid.h"
#include "LinePassages.h"
#include "ReportTest.h"
#include "TimeLineAudit.h"

#include <QClipboard>
#include <QGuiApplication>

namespace {

class LinesTest : public ReportTest
{
protected:
    void SetUp() override
    {
        ReportTest::SetUp();
        TrackRecord.TimeLines.clear();
        for (const QString &name : {u"SFT"_qs, u"Stints"_qs})
            FindOrAddTimeLine(name, true);
        passedLines.resize(2);
        for (const QString &number : {u"1"_qs, u"2"_qs})
            addCar(number).Position = number.toInt();
    }

    static TCrossingInfo crossing(const QString &car, const QString &line, int lap, qint64 time,
                                  const QString &flag = u"G"_qs)
    {
        TCrossingInfo crossing;
        crossing.Number = car;
        crossing.TimeLine = line;
        crossing.Lap = lap;
        crossing.TOD = crossing.ElapsedTime = time;
        crossing.TrackStatus = flag;
        crossing.CrossingStatus = line.right(1);
        return crossing;
    }

    /// Of the car with that index; its lap holds the crossing.
    static LinePassage passage(int line, int car, int lap, int time, const QString &flag = u"G"_qs)
    {
        TLapTimesArray &laps = CompetitorList[car].LapList;
        laps.growTo(lap + 1);
        laps[lap].Crossings.growTo(line + 1);
        laps[lap].Crossings[line] =
            crossing(CompetitorList[car].Number, TrackRecord.TimeLines[line].Name, lap, time, flag);
        return {time, time, quint16(car), quint16(lap)};
    }

    /// The blocks of the first line: "1 2, 1".
    static QString chart()
    {
        QStringList blocks;
        for (int block = 0; block < LapLineCrossings.size(); ++block) {
            QStringList cars;
            for (int place = 0; place < lineCell(block, 0).size(); ++place)
                cars += lineCellText(lineCell(block, 0), place);
            blocks += cars.join(u' ');
        }
        return blocks.join(u", "_qs);
    }
};

} // namespace

TEST_F(LinesTest, aCrossingFindsItsBlock)
{
    struct Told
    {
        QString car, line;
        int lap, time, leaderLap;
        QString flag = u"G"_qs;
    };
    const QString one = u"1"_qs, two = u"2"_qs, track = u"SFT"_qs, none = u"U"_qs;
    const struct
    {
        const char *what;
        QString runType;
        std::vector<Told> crossings;
        QString chart;
    } cases[] = {
        {"in practice a car's second crossing opens a block",
         u"P"_qs,
         {{one, track, 1, 10, -1}, {two, u"SFP"_qs, 1, 20, -1}, {one, track, 2, 30, -1}},
         u"1 2P, 1"_qs},
        {"a late one takes its place, a repeated one no other",
         u"R"_qs,
         {{two, track, 1, 20, 1}, {one, track, 1, 10, 1}, {one, track, 1, 10, 1}},
         u", 1 2"_qs},
        {"who comes in passes the line of the pit lane, too",
         u"R"_qs,
         {{one, track, 1, 10, 1}, {one, u"SFP"_qs, 1, 12, 1}, {two, track, 1, 20, 1}},
         u", 1 2"_qs},
        {"a lapped car runs in the leader's block",
         u"R"_qs,
         {{one, track, 2, 10, 2}, {two, track, 1, 20, 2}},
         u", , 1 2-"_qs},
        {"and in the one before, when it is ahead of him",
         u"R"_qs,
         {{one, track, 2, 20, 2}, {two, track, 1, 10, 2}},
         u", 2, 1"_qs},
        {"without the leader's lap, or with an absurd one",
         u"R"_qs,
         {{one, track, 1, 10, -1}, {one, track, 2, 20, 2'000'000'000}, {two, track, 2, 30, 9000}},
         u"1, 1 2"_qs},
        {"before the first flag a car is shown once",
         u"R"_qs,
         {{one, track, 0, 10, -1, none}, {one, track, 0, 20, -1, none}},
         u"1U"_qs},
        {"an unknown line", u"R"_qs, {{one, u"X"_qs, 1, 10, 1}}, {}},
    };
    setClockForTests(45000); // it stands still
    for (const auto &[what, runType, crossings, expected] : cases) {
        SessionRecord.RunType = runType;
        LineBlocks blocks;
        blocks.startOver();
        for (const Told &told : crossings)
            blocks.PlaceCrossing(crossing(told.car, told.line, told.lap, told.time, told.flag),
                                 told.leaderLap);
        EXPECT_EQ(chart(), expected) << what;
    }
}

TEST_F(LinesTest, theChartIsOfOneSessionOfItsFile)
{
    SessionRecord.RunType = u"P"_qs;
    for (const auto &[session, car] : {std::pair(u"P1"_qs, u"2"_qs), {u"R1"_qs, u"1"_qs}})
        LineCrossingLogTable.insert({{"SessionCode", session},
                                     {"Number", car},
                                     {"TimeLine", u"SFT"},
                                     {"ElapsedTime", 1000},
                                     {"TOD", 1000},
                                     {"Lap", 1},
                                     {"TrackStatus", u"G"},
                                     {"CrossingStatus", u"T"}});
    LineBlocks blocks;
    const auto chartOf = [&](const QString &session) {
        SessionRecord.SessionCode = session;
        while (blocks.ReadLineCrossings()) {
        }
        return chart();
    };
    EXPECT_EQ(chartOf(u"Q1"_qs), QString());
    EXPECT_EQ(chartOf(u"R1"_qs), u"1");
    EXPECT_EQ(chartOf(u"P1"_qs), u"2");
}

TEST_F(LinesTest, aMonitorCopiesEveryCrossingOnceWhenItComes)
{
    StintsTable.insert({{"Number", u"1"}});
    addCar(u"3"_qs);
    DynArray<LinePassage> &passages = passedLines[1].passages;
    passages = {passage(1, 0, 1, 1000), passage(1, 1, 0, 1500, u"U"_qs), passage(1, 1, 1, 4000),
                passage(1, 1, 1, 4000)};
    CrossingTable table;
    table.watch(u"Stints"_qs);
    table.copy();
    EXPECT_EQ(rowsOf(table.rows, {"Car", "Delta"}), u"1|, 2|2500");
    EXPECT_EQ(StintsTable.count(), 1);

    for (int time = 5000; time < 10'000; ++time)
        passages.append(passage(1, 0, 2, time));
    while (table.copy()) {
    }
    passages.insert(2, passage(1, 2, 1, 2000)); // very late
    while (table.copy()) {
    }
    EXPECT_EQ(table.rows.rowCount(), 5003);
    EXPECT_TRUE(
        rowsOf(table.rows, {"Car", "Delta"}).startsWith(u"1|, 3|500, 2|2000, 1|1000, 1|1,"));

    table.clear();
    table.copy();
    EXPECT_EQ(rowsOf(table.rows, {"ElapsedTime"}), u"9999");
}

TEST_F(LinesTest, theAuditKeepsItsMonitors)
{
    passedLines[0].passages = {passage(0, 0, 1, 1000), passage(0, 1, 1, 2000)};
    TeamCarIndex = 1;
    {
        TfrmTimeLineAudit window;
        window.show();
        window.mnuAddMonitor.click();
        ASSERT_EQ(window.Monitors.size(), 1u); // one without a line is enough
        window.Monitors[0]->onLineChosen(u"Stints"_qs);
        window.mnuAddMonitor.click();
        window.Monitors[1]->onLineChosen(u"SFT"_qs);
        window.SaveLayout1.click();
    }
    TfrmTimeLineAudit window;
    window.FormCreate();
    window.show();
    ASSERT_EQ(window.Monitors.size(), 2u);
    EXPECT_EQ(rowsOf(window.Monitors[1]->table.rows, {"Car"}), u"1, 2");
    window.mnuTeamCarOnly.click();
    EXPECT_EQ(rowsOf(window.Monitors[1]->table.rows, {"Car"}), u"2");
    window.Monitors[1]->onPressed();
    window.mnuCopyDataToClipboard.click();
    EXPECT_TRUE(QGuiApplication::clipboard()->text().endsWith(u"2.000\t\t2\t1\tSFT\t1.000\tG"));

    window.Monitors[0]->onPressed();
    window.mnuDeleteMonitor.click();
    ASSERT_EQ(window.Monitors.size(), 1u);
    EXPECT_EQ(window.Monitors[0]->LineName(), u"SFT");
}
