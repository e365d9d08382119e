#include "ResultsGrid.h"
#include "DataFiles.h"
#include "DisplaySettings.h"
#include "Form.h"
#include "Registry.h"
#include "ReplayedView.h"
#include "ScriptedDialogs.h"
#include "SettingsFile.h"
#include "StringGrid.h"
#include "TemporaryDataFolder.h"
#include "WriterTest.h"

#include <QDir>
#include <QLineEdit>
#include <QTest>
#include <QTimer>

namespace {

/// Cars 3, 7, 12 and 9 in this order, in the classes GT and P2.
class ResultsGridTest : public WriterTest
{
protected:
    ResultsGridTest()
    {
        for (const QString &name : {u"GT"_qs, u"P2"_qs})
            FindOrAddClass(name, true);
        LiveOrder.resize(1);
        for (const QString &number : {u"3"_qs, u"7"_qs, u"12"_qs, u"9"_qs}) {
            TCompetitorInfo &car = addCar(number, number == u"7" ? u"P2"_qs : u"GT"_qs);
            car.Position = CompetitorList.size();
            LiveOrder.append({CompetitorList.size() - 1, 0});
        }
        grid.setParent(nullptr);
        grid.resize(900, 400);
        grid.show();
        results.SetDefaultResultsColumns();
        results.UpdateScoreboard();
        QApplication::processEvents();
    }

    QString column(const QString &title) const
    {
        QStringList texts;
        for (int row = 1; row < grid.rowCount(); ++row)
            texts += grid.text(grid.columnTitled(title), row);
        return texts.join(u' ').trimmed();
    }
    void click(const QString &title, int row, Qt::KeyboardModifiers keys = {})
    {
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, keys,
                          grid.cellRect(grid.columnTitled(title), row).center());
    }
    static QString marked()
    {
        QStringList numbers;
        for (const TCompetitorInfo &car : CompetitorList)
            if (car.Selected)
                numbers += car.Number;
        return numbers.join(u' ');
    }

    TemporaryDataFolder m_folder;
    ScriptedDialogs dialogs;
    Form window{u"frmMain"_qs};
    ResultsGrid results{window};
    TStringGrid &grid = *results.sgdSessionResults;
};

} // namespace

TEST_F(ResultsGridTest, showsTheCarsInTheChosenOrder)
{
    EXPECT_EQ(column(u"Nr"_qs), u"3 7 12 9"_qs);
    BestTimeOrder = {{}, {3, 0}, {1, 0}};
    results.mnuSortbyQRank.setChecked(true);
    results.UpdateScoreboard();
    EXPECT_EQ(column(u"Nr"_qs), u"9 7 3 12"_qs) << "each car once";
    results.mnuSortbyQRank.setChecked(false);

    std::swap(CompetitorList[0].Position, CompetitorList[1].Position); // told for the cars alone
    results.UpdateScoreboard();
    EXPECT_EQ(column(u"Nr"_qs), u"7 3 12 9"_qs);
    EXPECT_EQ(LiveOrder[1].Index, 0) << "the order is the session's";

    CompetitorList[0].Number = u"PPS"_qs;
    CompetitorNumbersChanged();
    results.UpdateScoreboard();
    EXPECT_EQ(column(u"Nr"_qs), u"7  12 9"_qs);
    EXPECT_EQ(results.activeCars(), 4);
}

TEST_F(ResultsGridTest, makesRoomForPictures)
{
    QDir(DataFolder).mkpath(u"images"_qs);
    const int height = grid.defaultRowHeight();
    QPixmap(20 * height, 2 * height).save(DataFolder + u"images/Ostrand.png"_qs);
    CompetitorList[1].Make = u"Ostrand"_qs;
    grid.setText(4, 0, u"Make"_qs);
    grid.setColumnWidth(4, 30);
    results.UpdateScoreboard();
    EXPECT_EQ(grid.columnWidth(4), 10 * height) << "as high as the row";
    EXPECT_TRUE(grid.look(4, 2).picture);
    EXPECT_EQ(grid.look(4, 1).picture, nullptr);
}

TEST_F(ResultsGridTest, fitsTheNamesUntilTheUserGivesThemAWidth)
{
    const int column = grid.columnTitled(u"Name"_qs);
    CompetitorList[0].LastName = u"Ash"_qs;
    results.UpdateScoreboard();
    const int narrow = grid.columnWidth(column);
    CompetitorList[0].LastName = u"Featherstonehaugh"_qs;
    results.UpdateScoreboard();
    EXPECT_GT(grid.columnWidth(column), narrow);
    EXPECT_GE(grid.columnWidth(column), grid.contentWidth(column, 1));

    SettingsFile settings(DataFolder + u"columns.ini"_qs);
    results.saveColumns(settings);
    CompetitorList[0].LastName = u"Ash"_qs;
    results.loadColumns(settings);
    results.UpdateScoreboard();
    EXPECT_EQ(grid.columnWidth(column), narrow) << "also after a restart";

    grid.setColumnWidth(column, narrow + 7);
    results.UpdateScoreboard();
    EXPECT_EQ(grid.columnWidth(column), narrow + 7);
}

TEST_F(ResultsGridTest, aNewColumnHasRoomForItsOwnTexts)
{
    const int places = grid.columnTitled(u"P"_qs), laps = grid.columnTitled(u"LapTime"_qs);
    const int wide = grid.columnWidth(laps), narrow = grid.columnWidth(places);
    ASSERT_GT(wide, narrow);
    results.changeResultsField(places, u"FastTime"_qs);
    EXPECT_EQ(grid.columnWidth(places), wide);
    results.changeResultsField(laps, u"P"_qs);
    EXPECT_EQ(grid.columnWidth(laps), narrow);
}

TEST_F(ResultsGridTest, aMarkIsSeenInTheShownPast)
{
    ShowReplayedMoment(1000);
    results.UpdateScoreboard();
    click(u"CK"_qs, 2);
    EXPECT_EQ(grid.text(grid.columnTitled(u"CK"_qs), 2), u"X"_qs);
    ShowLiveSession();
}

TEST_F(ResultsGridTest, leavesOutAClass)
{
    results.ppmSessionResults.onPopup();
    MenuItem *item = results.mnuClasses.findByCaption(u"P2"_qs);
    ASSERT_TRUE(item);
    SessionRecord.RunType = u"R"_qs;
    int ms = 100'000;
    for (TCompetitorInfo &car : CompetitorList) {
        car.Laps = 1;
        car.ElapsedTime = ms += car.Number == u"12" ? 2600 : 900;
        car.GapToAhead = u"0.9"_qs;
    }
    SessionRecord.Decimals = 1;
    item->click();
    EXPECT_EQ(column(u"Nr"_qs), u"3 12 9"_qs);
    EXPECT_EQ(results.activeCars(), 4) << "they are on the track all the same";
    EXPECT_EQ(column(u"Gap"_qs), u"0.9 3.5 0.9"_qs) << "to the car in the row above";
    EXPECT_FALSE(dataFile(u"ClassMenus.ini"_qs).boolean(u"frmMain"_qs, u"mnuP2"_qs, true));
    results.mnuMyClass.click();
    EXPECT_EQ(column(u"Nr"_qs), u"3 12 9"_qs) << "there is no team car";
}

TEST_F(ResultsGridTest, aListWithoutTheLeaderComparesWithItsFirstCar)
{
    SessionRecord.Decimals = 1;
    TrackRecord.Sections.append().Name = u"S1"_qs;
    CompetitorList[3].ClassName = u"P2"_qs;
    for (int place = 0; place < 4; ++place) {
        TCompetitorInfo &car = CompetitorList[place];
        car.Laps = 12 - place;
        car.LapsBehindLeader = place;
        car.LastLapRank = 4 - place;
        car.ElapsedTime = 1'000'000 + place;
        car.LastLapTime = 50'000 + place * 1'000;
        car.BestLap.SectionTimes.append().SectionTime = 20'000 + place * 100;
    }
    results.ppmSessionResults.onPopup();
    results.mnuClasses.findByCaption(u"GT"_qs)->click();
    const auto shown = [&](const QString &code) {
        results.changeResultsField(grid.columnTitled(u"Status"_qs), code);
        results.UpdateScoreboard();
        const QString texts = column(code);
        results.changeResultsField(grid.columnTitled(code), u"Status"_qs);
        return texts;
    };
    EXPECT_EQ(column(u"Nr"_qs), u"7 9"_qs);
    EXPECT_EQ(shown(u"Pace"_qs), u"51.0 2.0"_qs);
    EXPECT_EQ(shown(u"LapsDown"_qs), u"0 2"_qs);
    EXPECT_EQ(shown(u"LLR"_qs), u"3 1"_qs) << "among all, as its place";
    EXPECT_EQ(shown(u"BLD_S1"_qs), u"<20.1> 0.2"_qs);
}

TEST_F(ResultsGridTest, keepsTheListOfTeamCars)
{
    const struct
    {
        QString list, answer, result;
    } cases[] = {
        {u"3,7,12"_qs, u"7"_qs, u"7,3,12"_qs}, {u"3,7,12"_qs, u"3"_qs, u"3,7,12"_qs},
        {u"3,7,12"_qs, u"x12"_qs, u"3,7"_qs},  {u"3,7,12"_qs, u"X"_qs, QString()},
        {u"3,7"_qs, u"12 3"_qs, u"12,3,7"_qs}, {u"3,7,12"_qs, u"4 5"_qs, u"4,5,3,7,12"_qs},
        {u"3,,7"_qs, QString(), u"3,,7"_qs},   {u"3,,7"_qs, u" 1, 2 "_qs, u"1,2,3,7"_qs},
    };
    for (const auto &test : cases) {
        TeamCarList = test.list;
        dialogs.texts = {test.answer};
        QTest::keyClick(&grid, Qt::Key_4);
        EXPECT_EQ(TeamCarList, test.result);
    }

    TeamCarList = u"3,7"_qs;
    click(u"Name"_qs, 4, Qt::ShiftModifier);
    EXPECT_EQ(TeamCarList, u"9,3,7"_qs);
    click(u"Name"_qs, 4, Qt::ShiftModifier);
    EXPECT_EQ(TeamCarList, u"3,7"_qs);
    click(u"Name"_qs, 4, Qt::ShiftModifier | Qt::AltModifier);
    EXPECT_EQ(TeamCarList, u"3,7,9"_qs);
    click(u"Name"_qs, 1, Qt::ShiftModifier | Qt::ControlModifier);
    EXPECT_EQ(TeamCarList, QString());
}

TEST_F(ResultsGridTest, findsANumberThatIsTypedIntoIt)
{
    setDialogs(nullptr); // a real one, which opens at the first digit
    QTimer::singleShot(0, [] {
        QTimer::singleShot(0, [] {
            QWidget *question = QApplication::activeModalWidget();
            ASSERT_TRUE(question);
            QTest::keyClick(question->findChild<QLineEdit *>(), Qt::Key_2);
            QTest::keyClick(question, Qt::Key_Return);
        });
    });
    QTest::keyClick(&grid, Qt::Key_1);
    EXPECT_EQ(TeamCarList, u"12"_qs);
}

TEST_F(ResultsGridTest, marksCarsWhereTheirSettingsAreRead)
{
    SessionRecord.SessionCode = u"2025R1"_qs;
    SettingsFile ofRaces(DataFolder + u"CarColorsR.ini"_qs);
    ofRaces.setInteger(u"7"_qs, u"GraphColor"_qs, 1);
    ofRaces.save();

    click(u"CK"_qs, 2);
    EXPECT_EQ(marked(), u"7"_qs);
    EXPECT_EQ(column(u"CK"_qs), u"X"_qs);
    EXPECT_TRUE(dataFile(u"CarColorsR.ini"_qs).boolean(u"7"_qs, u"Selected"_qs));
    results.mnuSelectAll.click();
    EXPECT_EQ(marked(), u"3 7 12 9"_qs);
    EXPECT_TRUE(dataFile(u"CarColorsR.ini"_qs).boolean(u"9"_qs, u"Selected"_qs));
    results.mnuClearAll.click();
    EXPECT_EQ(marked(), QString());
    EXPECT_FALSE(dataFile(u"CarColorsR.ini"_qs).boolean(u"9"_qs, u"Selected"_qs));
}

TEST_F(ResultsGridTest, changesColoursAndStatus)
{
    dialogs.colors = {1, 2};
    click(u"Nr"_qs, 2, Qt::ControlModifier);
    EXPECT_EQ(CompetitorList[1].CarColor, 1);
    EXPECT_EQ(CompetitorList[1].PenColor, 2);
    EXPECT_EQ(dialogs.asked.join(u'|'), u"Change Car Color|Change Outline Color"_qs);

    const QPoint status = grid.cellRect(grid.columnTitled(u"Status"_qs), 3).center();
    QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, status);
    EXPECT_EQ(CompetitorList[2].Status, u"(Active)"_qs);
    dialogs.texts = {u"DNF"_qs};
    QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, status);
    EXPECT_EQ(CompetitorList[2].Status, u"DNF"_qs);
}

TEST_F(ResultsGridTest, editsItsColumns)
{
    const auto titles = [&] { return grid.rowTexts(0).mid(0, 4).join(u'|'); };
    const auto enter = [&](const QString &code) {
        results.cbxFieldList->setEditText(code);
        QTest::keyClick(results.cbxFieldList, Qt::Key_Return);
    };
    const int columns = grid.columnCount();
    click(u"P"_qs, 1);
    results.mnuInsertColumn.click();
    enter(u"laptime"_qs);
    EXPECT_EQ(titles(), u"CK|LapTime|P|Nr"_qs);
    results.mnuEditColumn.click();
    enter(u"S9"_qs);
    EXPECT_EQ(titles(), u"CK|S9|P|Nr"_qs) << "any text is taken";
    EXPECT_EQ(column(u"S9"_qs), QString());
    results.mnuEditColumn.click();
    enter({});
    EXPECT_EQ(titles(), u"CK|P|Nr|Name"_qs);
    EXPECT_EQ(grid.columnCount(), columns);

    for (MenuItem *item : {&results.mnuInsertColumn, &results.mnuEditColumn}) {
        click(u"P"_qs, 1);
        item->click();
        results.cbxFieldList->setEditText(u"Team"_qs);
        QTest::keyClick(results.cbxFieldList, Qt::Key_Escape);
        EXPECT_EQ(titles(), u"CK|P|Nr|Name"_qs);
    }
    results.mnuEditColumn.click();
    results.cbxFieldList->showPopup();
    EXPECT_TRUE(results.cbxFieldList->isVisible()) << "it stays while its list is open";
    results.cbxFieldList->hidePopup();
    grid.setFocus();
    EXPECT_FALSE(results.cbxFieldList->isVisible()) << "the user has clicked elsewhere";
    EXPECT_EQ(titles(), u"CK|P|Nr|Name"_qs);

    results.mnuEditColumn.click();
    results.cbxFieldList->setEditText(u"Team"_qs);
    results.SetDefaultResultsColumns(); // another kind of session begins
    results.cbxFieldList->clearFocus();
    EXPECT_FALSE(results.cbxFieldList->isVisible());
    EXPECT_EQ(titles(), u"CK|P|Nr|Name"_qs);

    SettingsFile settings(DataFolder + u"columns.ini"_qs);
    results.saveColumns(settings);
    settings.setText(u"SessionResults"_qs, u"ColumnTitle_1"_qs, {});
    settings.setText(u"SessionResults"_qs, u"ColumnTitle_3"_qs, u"LastTime"_qs);
    results.loadColumns(settings);
    EXPECT_EQ(titles(), u"CK|Nr|LapTime|Laps"_qs);
}

TEST_F(ResultsGridTest, defaultColumnsFollowTheKindOfSessionAndTheUsersOwnStay)
{
    const auto titlesIn = [&](const QString &runType) {
        SessionRecord.RunType = runType;
        results.UpdateScoreboard();
        return grid.rowTexts(0).join(u'|');
    };
    const QString ofRaces = titlesIn(u"R"_qs);
    const QStringList widened = {u"Gap"_qs, u"Diff"_qs}; // one is of races only
    for (const QString &title : widened)
        grid.setColumnWidth(grid.columnTitled(title), 123);
    for (const QString &other : {u"P"_qs, u"W"_qs, u"T"_qs, u"Q"_qs}) {
        EXPECT_TRUE(titlesIn(other).contains(u"|FastTime|")) << other.toStdString();
        EXPECT_EQ(titlesIn(u"R"_qs), ofRaces);
    }
    for (const QString &title : widened)
        EXPECT_EQ(grid.columnWidth(grid.columnTitled(title)), 123) << title.toStdString();

    grid.setText(4, 0, u"Team"_qs);
    const QString own = titlesIn(u"R"_qs);
    EXPECT_EQ(titlesIn(u"P"_qs), own);
}

TEST_F(ResultsGridTest, columnsHaveRoomForTheTextsOfAnyFont)
{
    TeamCarList = u"3"_qs;
    CompetitorList[0].LastLapTime = 95'432;
    const int column = grid.columnTitled(u"LapTime"_qs);
    const auto hasRoom = [&] {
        results.UpdateScoreboard();
        return grid.contentWidth(column, 1) > 0
            && grid.columnWidth(column) >= grid.contentWidth(column, 1);
    };
    SettingsFile settings(DataFolder + u"columns.ini"_qs);
    results.saveColumns(settings);
    GrowFont = 6; // set by hand before a start
    BoldFont = true;
    results.loadColumns(settings);
    EXPECT_TRUE(hasRoom());

    QFont large = grid.font();
    large.setPointSize(2 * QFontInfo(large).pointSize());
    grid.setFont(large); // another one since the file was saved
    results.loadColumns(settings);
    EXPECT_TRUE(hasRoom());
    ResetDisplaySettings();
}
