#include "Scoreboard.h"
#include "ColumnSets.h"
#include "ColumnTitles.h"
#include "FieldList.h"
#include "NamedColors.h"
#include "Pictures.h"
#include "ScoreboardLook.h"
#include "SessionPanel.h"
#include "StringGrid.h"
#include "TimingTest.h"

#include <QClipboard>
#include <QTest>

class ScoreboardTest : public TimingTest
{
protected:
    QString text(const char16_t *title, const TCompetitorInfo &car, bool asSpeed = false) const
    {
        return ScoreboardColumn(QString::fromUtf16(title))
            .text(car, 5, {.session = session, .asSpeed = asSpeed});
    }
    TF7 &board()
    {
        if (!m_board) {
            m_board = std::make_unique<TF7>();
            m_board->setSection(u"TimingWindow_0"_qs);
            m_board->LoadSettings(SettingsFile(MainSettingsFile()));
            m_board->show();
        }
        return *m_board;
    }
    QString titles() { return board().sgdResults.rowTexts(0).join(u'|'); }
    /// From the first row on; "-" for an empty cell.
    static QString column(const TStringGrid &grid, const QString &title)
    {
        QStringList texts;
        for (int row = 1; row < grid.rowCount(); ++row) {
            const QString text = grid.text(grid.columnTitled(title), row).trimmed();
            texts += text.isEmpty() ? u"-"_qs : text;
        }
        return texts.join(u' ');
    }
    QString cars() { return column(board().sgdResults, u"Nr"_qs); }
    void type(const QString &code)
    {
        board().cbxFieldList.setEditText(code);
        QTest::keyClick(&board().cbxFieldList, Qt::Key_Return);
    }

    std::unique_ptr<TF7> m_board;
};

TEST_F(ScoreboardTest, codesGiveTheirTexts)
{
    enter(u"1"_qs);
    TCompetitorInfo &car = enter(u"1234"_qs);
    car.PreviousPosition = 3;
    car.Status = u"IN PIT"_qs;
    car.TireType = u"A"_qs;
    car.QualifyingPosition = 3;
    car.QualifyingStatus = u"Round 1 / Group 2"_qs;
    car.LastLapTime = car.BestLapTime = 83456;
    car.PrevBestTime = 3599999;
    car.OptimalLap.LapTime = 40000;
    car.RollingAverageTime = 84000;
    car.LapsBehindLeader = 2;
    car.Laps = 7;
    car.LastPitLap = 8;
    car.LapList.growTo(8);
    car.LapList[7].ElapsedTime = 640'000;
    car.GapToAhead = u"0.000"_qs;
    car.FirstName = u"A/B"_qs;
    car.Driver = u"Ann"_qs;
    car.PitStopList.append().SectionTime = 30500;
    car.HighestPosition = car.LowestPosition = 3; // its place at the start
    session.ElapsedSeconds = 3725;
    const std::pair<const char16_t *, const char16_t *> cases[] = {
        {u"LapTime", u"83.456"}, {u"laptime", u"83.456"},
        {u"PTime", u""},         {u"± FLT", u""},
        {u"± PT", u""},          {u"GapOnTrack", u""},
        {u"Optimal", u"40.000"}, {u"OR", u""},
        {u"QTotal", u""},        {u"LD", u"2"},
        {u"POS", u"5"},          {u"P", u"2"},
        {u"STINT", u"1:02:05"},  {u"RollAvg", u"84.000"},
        {u"Nr", u"1234"},        {u"LSP", u"0"},
        {u"Outing Laps", u"0"},  {u"Gap", u""},
        {u"Name", u"Ann"},       {u"Status", u"Group 2"},
        {u"ThisPit", u"30.500"}, {u"LastPit", u""},
        {u"TowLL", u""},         {u"Tire", u"A"},
        {u"QRank", u"3"},        {u"QL1", u"N/A"},
        {u"BP", u"3"},           {u"WP", u"3"},
    };
    for (const auto &[title, expected] : cases)
        EXPECT_EQ(text(title, car), QString::fromUtf16(expected))
            << qPrintable(QString::fromUtf16(title));
    EXPECT_EQ(text(u"Nr", CompetitorList[0]), u"  1"_qs);
    EXPECT_EQ(text(u"Optimal", car, true), u"225.000"_qs);
    car.Status = u"Active"_qs;
    car.ProjectedTime = 84'500;
    EXPECT_EQ(text(u"Proj.", car), u""_qs) << "the way out of the pits";
    car.LastPitLap = 3;
    EXPECT_EQ(text(u"Proj.", car), u"84.500"_qs);
    car.TrackStatus = u"K"_qs;
    EXPECT_EQ(text(u"Proj.", car), u""_qs) << "the way home";
    ShowMinutes = true;
    EXPECT_EQ(text(u"LapTime", car), u"1:23.456"_qs);
    session.RunType = u"P"_qs;
    EXPECT_EQ(text(u"BP", car) + text(u"WP", car), u""_qs) << "only a race has them";
    session.TrackLength = 0;
    EXPECT_EQ(text(u"Optimal", car, true), u"40.000"_qs);
    session.TimeUnitFactor = 10;
    car.LastLapTime = 35999990;
    EXPECT_EQ(text(u"LapTime", car), u""_qs);
    EXPECT_EQ(scoreboardCodes().size(), 69);
}

TEST_F(ScoreboardTest, ovalsCompareSpeedsAndWholeRuns)
{
    TCompetitorInfo &first = enter(u"1"_qs), &second = enter(u"2"_qs);
    TrackRecord.IsOval = true;
    session.RunType = u"P"_qs;
    first.BestLapSpeed = 225;
    second.BestLapSpeed = 224;
    EXPECT_EQ(text(u"Diff SPD", second), u"1.000"_qs);
    EXPECT_EQ(text(u"Gap SPD", first), u""_qs);
    first.LastLapSpeed = 223;
    second.LastLapSpeed = 221.5;
    EXPECT_EQ(text(u"Pace", second), u"-1.500"_qs);
    EXPECT_EQ(text(u"Pace", first), u""_qs);
    const auto firstBy = [&](const QString &title) {
        ScoreboardSort sort;
        sort.choose(title);
        return sortedRows({&second, &first}, 0, sort, {session}).front()->Number;
    };
    EXPECT_EQ(firstBy(u"Gap SPD"_qs), u"1"_qs);
    second.LastLapSpeed = 224;
    EXPECT_EQ(firstBy(u"Pace"_qs), u"1"_qs);
    session.MetricUnits = true;
    EXPECT_EQ(text(u"Gap SPD", second), u"1.609"_qs);

    session.MetricUnits = false;
    session.RunType = u"Q"_qs;
    QualifyingOrder = LiveOrder;
    first.QualifyingPosition = 1;
    second.QualifyingPosition = 2;
    EXPECT_EQ(text(u"Diff SPD", second), u"1.000"_qs) << "no run is told";
    first.QualifyingDay = second.QualifyingDay = 1;
    EXPECT_EQ(text(u"Diff", second), u"---"_qs);
    first.QualifyingLaps = second.QualifyingLaps = 2;
    first.QualifyingTime = 80000;
    second.QualifyingTime = 90000;
    setTeamCar(u"2"_qs);
    EXPECT_EQ(text(u"Diff SPD", second), u"25.000"_qs);
    EXPECT_EQ(text(u"Gap", second), u"10.000"_qs);
    EXPECT_EQ(firstBy(u"Gap"_qs), u"1"_qs);
    second.QualifyingLaps = 1;
    EXPECT_EQ(text(u"Gap", second), u""_qs) << "still on its run";
    second.QualifyingLaps = 2;
    EXPECT_EQ(text(u"Gap2Us", first), u"-10.000"_qs);
    EXPECT_EQ(text(u"Gap2Us", second), u"0.000"_qs);
    EXPECT_EQ(text(u"GAP2US", second), u""_qs);
}

TEST_F(ScoreboardTest, filtersLeaveNoRowOfAnotherCarBehind)
{
    enter(u"1"_qs, u"LMP"_qs);
    enter(u"2"_qs, u"O'GT"_qs).ClassPosition = 1;
    enter(u"PPS"_qs, u"LMP"_qs);
    enter(u"4"_qs, u"O'GT"_qs).ClassPosition = 2;
    EXPECT_EQ(cars(), u"1 2 4"_qs);
    board().mnuShowAll.click(); // no car is marked
    board().refresh();
    EXPECT_TRUE(board().mnuShowAll.isChecked());

    board().mnuClasses.findByCaption(u"O'GT"_qs)->click();
    EXPECT_EQ(cars(), u"1"_qs);
    board().mnuClasses.all.click();
    board().mnuExcludeOtherClasses.click();
    EXPECT_EQ(column(board().sgdResults, u"P"_qs), u"1 2 4"_qs) << "no class is ours";
    setTeamCar(u"4"_qs);
    board().refresh();
    EXPECT_EQ(cars(), u"2 4"_qs);
    EXPECT_EQ(column(board().sgdResults, u"P"_qs), u"1 2"_qs);
    m_dialogs.texts = {u"2"_qs, u"0"_qs};
    board().mnuTopRow.click();
    EXPECT_EQ(cars(), u"4"_qs);
    EXPECT_EQ(board().windowTitle(), u"Top Row [2]"_qs);
    board().mnuTopRow.click();
    EXPECT_EQ(board().windowTitle(), u"F7 - Scoreboard"_qs);
}

TEST_F(ScoreboardTest, gapsAreThoseBetweenTheListedCars)
{
    session.RunType = u"R"_qs;
    session.Decimals = 1;
    int elapsed = 100'000;
    for (const auto &[number, className] : {std::pair(u"1"_qs, u"P1"_qs),
                                            {u"2"_qs, u"GT"_qs},
                                            {u"3"_qs, u"P1"_qs},
                                            {u"4"_qs, u"GT"_qs}}) {
        TCompetitorInfo &car = enter(number, className);
        car.Laps = 1;
        car.ElapsedTime = elapsed += 2000;
        car.GapToAhead = car.GapToLeader = u"9.9"_qs; // of the results
    }
    const auto shown = [this] {
        board().refresh();
        QStringList texts;
        for (const QString &title : {u"P"_qs, u"Nr"_qs, u"Gap"_qs, u"Diff"_qs})
            texts += column(board().sgdResults, title);
        return texts.join(u'|').simplified();
    };
    EXPECT_EQ(shown(), u"1 2 3 4|1 2 3 4|9.9 9.9 9.9 9.9|- 9.9 9.9 9.9"_qs);
    MenuItem *prototypes = board().mnuClasses.findByCaption(u"P1"_qs);
    prototypes->click();
    EXPECT_EQ(shown(), u"2 4|2 4|- 4.0|- 4.0"_qs) << "places are those among all";
    prototypes->click();
    CompetitorList[1].Selected = CompetitorList[3].Selected = true;
    board().mnuShowAll.click();
    EXPECT_EQ(shown(), u"2 4|2 4|- 4.0|- 4.0"_qs);
}

TEST_F(ScoreboardTest, whoLeadsTheListIsNoLapDownAndHasThePace)
{
    for (const auto &[number, className, laps, speed] : {std::tuple(u"1"_qs, u"P1"_qs, 9, 120.0),
                                                         {u"2"_qs, u"GT"_qs, 7, 100.0},
                                                         {u"3"_qs, u"GT"_qs, 6, 98.0}}) {
        TCompetitorInfo &car = enter(number, className);
        car.Laps = laps;
        car.LapsBehindLeader = 9 - laps;
        car.ElapsedTime = 1'000'000 - laps;
        car.LastLapSpeed = speed;
        car.LastLapRank = car.Position;
    }
    setTeamCar(u"2"_qs);
    const auto shown = [this](const QString &title, const ListedCars &listed) {
        QStringList texts;
        for (const int car : {1, 2})
            texts += ScoreboardColumn(title).text(CompetitorList[car], 1,
                                                  {.session = session, .listed = listed});
        return texts.join(u'|');
    };
    EXPECT_EQ(shown(u"LapsDown"_qs, AllCars), u"2|3"_qs);
    EXPECT_EQ(shown(u"Pace"_qs, AllCars), u"-20.000|-22.000"_qs);
    const ListedCars ofOurClass({.showAll = true, .excludeOtherClasses = true});
    EXPECT_EQ(shown(u"LapsDown"_qs, ofOurClass), u"0|1"_qs);
    EXPECT_EQ(shown(u"Pace"_qs, ofOurClass), u"|-2.000"_qs);
    EXPECT_EQ(shown(u"LLR"_qs, ofOurClass), u"2|3"_qs);
}

TEST_F(ScoreboardTest, speedsAreComparedWithThoseOfTheListedCars)
{
    session.RunType = u"P"_qs;
    TrackRecord.IsOval = true;
    double speed = 225;
    for (const QString &className : {u"P1"_qs, u"GT"_qs, u"P1"_qs, u"GT"_qs})
        enter(QString::number(CompetitorList.size() + 1), className).BestLapSpeed = speed -= 2;
    setTeamCar(u"4"_qs);
    board().mnuExcludeOtherClasses.click();
    for (const QString &title : {u"Diff SPD"_qs, u"Gap SPD"_qs})
        EXPECT_EQ(column(board().sgdResults, title), u"- 4.000"_qs) << qPrintable(title);
}

TEST_F(ScoreboardTest, theFormerOrderDecidesAmongEquals)
{
    for (const int time : {82000, 0, 81000, 83000}) {
        TCompetitorInfo &car = enter(QString::number(CompetitorList.size() + 1));
        car.LastLapTime = time;
        car.PitStops = time > 81000;
    }
    board().mnuAutoDisplayMode.click();
    const auto sortBy = [this](const QString &title) {
        board().sgdResults.onDoubleClick(board().sgdResults.columnTitled(title), 0);
        return cars();
    };
    EXPECT_EQ(sortBy(u"LapTime"_qs), u"3 1 4 2"_qs);
    EXPECT_EQ(sortBy(u"LapTime"_qs), u"4 1 3 2"_qs) << "a car without a time stays at the end";
    EXPECT_EQ(sortBy(u"Pits"_qs), u"3 2 4 1"_qs);
    CompetitorList[2].GapToLeader = CompetitorList[2].GapToAhead = u"1L"_qs;
    CompetitorList[3].GapToLeader = CompetitorList[3].GapToAhead = u"1.5"_qs;
    EXPECT_EQ(sortBy(u"Diff"_qs), u"1 4 3 2"_qs) << "the leader has no gap, but is no car without";
    for (const QString &leaders : {u"---"_qs, QString()}) {
        CompetitorList[0].GapToAhead = leaders;
        sortBy(u"Nr"_qs);
        EXPECT_EQ(sortBy(u"Gap"_qs), u"1 4 3 2"_qs);
    }
}

TEST_F(ScoreboardTest, columnsFollowTheSessionAndItsFileAndAResizeWritesNone)
{
    session.SessionCode = u"IQ03"_qs;
    EXPECT_EQ(titles(), u"P|Nr|Name|Laps|Diff|Gap|LapTime|Pits|LSP|P2P|Tire|Status"_qs);
    board().resize(700, 500);
    board().hide();
    EXPECT_TRUE(SettingsFile(MainSettingsFile()).boolean(board().section(), u"Visible"_qs));
    board().show();
    EXPECT_TRUE(QDir(DataFolder).entryList({u"*.fields"_qs}, QDir::Files | QDir::Hidden).isEmpty());
    board().sgdResults.onColumnMoved(0, 0); // the user's columns are for races on roads
    EXPECT_TRUE(QFile::exists(DataFolder + u"RaceRoad.fields"_qs));
    board().sgdResults.onMouseDown(0, 0, Qt::RightButton);
    board().mnuEditColumn.click(); // it is left open

    TrackRecord.IsOval = true;
    session.RunType = u"Q"_qs;
    session.QualifyingLaps = 3;
    enter(u"1"_qs).QualifyingDay = 1; // its run is told
    board().refresh();
    EXPECT_EQ(titles(), u"QRank|Nr|Name|QTotal|Diff SPD|QLaps|QWU|QL1|QL2|QL3|QStatus"_qs);
    EXPECT_EQ(DefaultColumnSetFile(session), DataFolder + u"QualifyingOval.fields"_qs);
    ASSERT_TRUE(saveColumnTitles(DataFolder + u"IQ.fields"_qs, {u"P"_qs, u"Nr"_qs, u"± FLT"_qs}));
    board().mnuRefresh.click();
    EXPECT_EQ(titles(), u"P|Nr|± FLT"_qs);
    QFile file(DataFolder + u"IQ.fields"_qs);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), "P\r\nNr\r\n\xB1 FLT\r\n");

    QDir(DataFolder).mkdir(u"sub"_qs);
    ASSERT_TRUE(saveColumnTitles(DataFolder + u"sub/x.fields"_qs, {u"P"_qs}));
    session.SessionCode = u"sub/x"_qs;
    EXPECT_EQ(DefaultColumnSetFile(session), DataFolder + u"QualifyingOval.fields"_qs);
    TrackRecord.SplitSectionCount = 4;
    EXPECT_EQ(firstTitles({}).size(), 18);
}

TEST_F(ScoreboardTest, editedColumnsAreThereAfterARestart)
{
    SettingsFile settings(OwnSettingsFile());
    storeTitles(settings, u"TimingWindow_0"_qs, u"CK||P|Nr|TOD"_qs.split(u'|'));
    settings.setBoolean(u"TimingWindow_0"_qs, u"mnuAutoDisplayMode"_qs, false);
    settings.save();
    const auto insertBefore = [this](int column) {
        board().sgdResults.onMouseDown(column, 0, Qt::RightButton);
        board().mnuAddColumn.click();
    };
    insertBefore(2);
    board().SaveSettings(settings);
    board().mnuRefresh.click(); // it leaves the open list its column
    EXPECT_EQ(titles(), u"CK|P||Nr|ElapsedTime"_qs);
    type(u"nonsense"_qs);
    EXPECT_EQ(titles(), u"CK|P|Nr|ElapsedTime"_qs);
    insertBefore(3);
    type(u"name"_qs);
    board().sgdResults.onMouseDown(0, 0, Qt::RightButton);
    board().mnuDeleteColumn.click();
    m_board.reset();
    EXPECT_EQ(titles(), u"P|Nr|Name|ElapsedTime"_qs);
    EXPECT_FALSE(QFile::exists(DefaultColumnSetFile(session))); // it is for automatic boards

    board().mnuAutoDisplayMode.click();
    board().hide();
    board().mnuAutoDisplayMode.click();
    board().show();
    EXPECT_EQ(titles(), u"P|Nr|Name|ElapsedTime"_qs);
    board().sgdResults.setColumnWidth(2, 333);
    board().sgdResults.onColumnResized(2);
    board().mnuShadeRows.click();
    EXPECT_EQ(board().sgdResults.columnWidth(2), 333);
    m_board.reset();
    EXPECT_EQ(board().sgdResults.columnWidth(2), 333);
    board().setFont(QFont(board().font().family(), 60)); // as for all windows
    board().refresh();
    EXPECT_GT(board().sgdResults.defaultRowHeight(), 60);
    EXPECT_NE(board().sgdResults.columnWidth(2), 333);

    TF7 other;
    other.show();
    board().mnuApplyToAll.click();
    EXPECT_EQ(other.sgdResults.rowTexts(0), board().sgdResults.rowTexts(0));
}

TEST_F(ScoreboardTest, aFullScreenLeadsBackToTheFormerPlace)
{
    const QRect screen = board().screen()->geometry();
    const auto fillFrom = [&](const QSize &size) {
        board().setWindowPosition({{40, 50}, size});
        board().mnuFullScreen.click();
        EXPECT_EQ(board().geometry(), screen);
    };
    fillFrom({600, 400});
    board().mnuHideBorders.click();
    EXPECT_EQ(board().size(), QSize(600, 400));

    fillFrom({500, 300});
    board().hide();
    m_board.reset(); // a restart
    EXPECT_EQ(board().geometry(), screen);
    QTest::keyClick(&board(), Qt::Key_Escape);
    EXPECT_EQ(board().size(), QSize(500, 300));
}

TEST_F(ScoreboardTest, lettersFillTheScreenUntilItIsLeft)
{
    for (int car = 1; car <= 20; ++car)
        enter(QString::number(car));
    const TStringGrid &grid = board().sgdResults;
    const auto letters = [&] {
        for (int turn = 0; turn < 4; ++turn)
            board().refresh();
        return grid.font().pointSize();
    };
    const int own = letters();
    board().mnuFullScreen.click();
    EXPECT_GT(letters(), own);
    const QSize cells = grid.contentSize(), room = grid.size();
    EXPECT_TRUE(room.expandedTo(cells) == room);
    EXPECT_TRUE(10 * cells.width() > 9 * room.width() || 10 * cells.height() > 9 * room.height());
    QTest::keyClick(&board(), Qt::Key_Escape);
    EXPECT_EQ(letters(), own);

    board().mnuFullScreen.click();
    m_dialogs.fonts = {QFont(board().font().family(), own + 1)};
    board().mnuSetFont.click();
    EXPECT_EQ(letters(), own + 1) << "the user has chosen them";
}

TEST_F(ScoreboardTest, theFiguresOfTheSessionFillTheRoomThatTheyGet)
{
    SessionPanel panel;
    panel.UpdateSessionPanel(session);
    const int own = panel.sizeHint().width();
    panel.fillRoom({2 * own, 5000});
    EXPECT_EQ(panel.sizeHint().width(), 2 * own);
    panel.fillRoom({});
    EXPECT_EQ(panel.sizeHint().width(), own);
}

TEST_F(ScoreboardTest, aSeriesTakesItsLogoWithIt)
{
    QDir(DataFolder).mkdir(u"images"_qs);
    ASSERT_TRUE(QImage(400, 50, QImage::Format_RGB32).save(DataFolder + u"images/A.bmp"_qs));
    const auto width = [this](const QString &series) {
        session.Series = series;
        board().refresh();
        return board().pnlSessionInfo.sizeHint().width();
    };
    EXPECT_GT(width(u"A"_qs), 400);
    EXPECT_LT(width(u"B"_qs), 400);
}

TEST_F(ScoreboardTest, aKnockoutQualifyingGoesOnInTheSecondGrid)
{
    session.RunType = u"Q"_qs;
    session.Series = u"INDY"_qs;
    for (int car = 1; car <= 40; ++car)
        enter(QString::number(car));
    CompetitorList[17].Number = u"UN1"_qs;
    const TStringGrid &left = board().sgdResults, &right = board().sgdResults2;
    board().resize(1000, board().height() - left.height() + 16 * left.defaultRowHeight());
    board().refresh();
    ASSERT_EQ(left.rowCount(), 16);
    EXPECT_EQ(column(right, u"Nr"_qs), u"16 17 - 19 20 21 22 23 24 25 26 27 28 29 30"_qs);
    board().mnuCopyToClipboard.click();
    EXPECT_EQ(QGuiApplication::clipboard()->text().count(u"\r\n"_qs), 30) << "below the titles";
    EXPECT_EQ(left.rowCount(), 16);
}

TEST_F(ScoreboardTest, laterColoursOverrideEarlierOnes)
{
    session.RunType = u"Q"_qs;
    session.Series = u"INDY"_qs;
    session.SessionCode = u"IQ02"_qs;
    RowsToShade = 3;
    HighlightColor = Aqua;
    TCompetitorInfo &car = enter(u"7"_qs);
    const ScoreboardStyle style{session};
    const auto background = [&](int row) { return scoreboardRowLook(&car, row, style).background; };
    EXPECT_EQ(background(3), CellLook::Unset);
    EXPECT_EQ(background(4), ColorShaded);
    car.QualifyingPosition = 12;
    car.BestLapTime = 70000;
    EXPECT_EQ(background(5), Lime);
    EXPECT_EQ(background(2), DarkenColorByPercent(Lime, 25));
    car.FirstName = u"*Ann"_qs;
    EXPECT_EQ(background(2), Aqua);
    TeamCarList = u"3,7"_qs;
    EXPECT_EQ(background(2), TeamCarColor);
    car.CarColor = Purple;
    EXPECT_EQ(background(2), Purple);

    CellView cell;
    scoreboardCellRule(u"Nr"_qs)(cell, car, style);
    EXPECT_EQ(cell.look.background, Aqua);
    car.PushToPassActive = true;
    car.PushToPassRemaining = 3;
    car.Location.PushToPassLeft = 142.6;
    scoreboardCellRule(u"P2P"_qs)(cell, car, style);
    EXPECT_EQ(cell.text, u"3/143"_qs);
}

TEST_F(ScoreboardTest, marksTellWhoHasCrossedAndWhoIsOverdue)
{
    enter(u"1"_qs).ElapsedTime = 200'000;
    TCompetitorInfo &car = enter(u"2"_qs);
    car.LastLapTime = 80'000;
    car.TrackStatus = u"Y"_qs;
    const struct
    {
        const char16_t *run;
        qint64 crossed;
        double now;
        PlaceMark expected;
    } cases[] = {
        {u"R", 201'000, 250, {PlaceMark::Crossed, Yellow}},
        {u"R", 121'000, 241, {}},
        {u"R", 121'000, 242, {PlaceMark::Overdue, Silver}},
        {u"R", 121'000, 282, {PlaceMark::Overdue, Black}},
        {u"P", 121'000, 125, {PlaceMark::Crossed, Yellow}},
        {u"P", 121'000, 126, {}},
    };
    for (const auto &each : cases) {
        session.RunType = QString::fromUtf16(each.run);
        session.ElapsedSeconds = each.now;
        car.ElapsedTime = each.crossed;
        EXPECT_EQ(placeMark(car, false, session), each.expected) << each.now;
    }
    session.RunType = u"R"_qs;
    session.ElapsedSeconds = 282;
    car.LastLapTime = 0;
    EXPECT_EQ(placeMark(car, false, session), PlaceMark()) << "in its first lap";
    car.LastLapTime = 80'000;
    FlagPeriods = {{.TrackStatus = u"R"_qs, .StartTime = 130'000},
                   {.TrackStatus = u"G"_qs, .StartTime = 230'000}};
    EXPECT_EQ(placeMark(car, false, session), PlaceMark()) << "it stood under the red flag";
    car.Status = u"In Pit"_qs;
    EXPECT_EQ(placeMark(car, true, session).shape, PlaceMark::InPit);
}

TEST_F(ScoreboardTest, thePanelCountsTheRunningPeriodAndWhatIsToGo)
{
    const auto figure = [this](int index) {
        const SessionFigure shown = sessionFigures(session)[index];
        return shown.caption + u'=' + shown.value;
    };
    session.LapsToGo = 12;
    session.TimeToGoText = u"0"_qs;
    EXPECT_EQ(figure(2), u"Laps To Go=12"_qs);
    session.TimeToGoText = u"0:15:00"_qs;
    EXPECT_EQ(figure(2), u"Laps/Time To Go=12/0:15:00"_qs);
    session.LapsToGo = NoLapsToGo;
    EXPECT_EQ(figure(2), u"Time To Go=0:15:00"_qs);
    session.LapsToGo = 0; // as TimeGear has it in a race by time
    session.TimeLimitSeconds = 3600;
    session.TimeToGoText = u"0"_qs;
    EXPECT_EQ(figure(2), u"Time To Go=0"_qs) << "the last lap isn't over yet";
    session.TimeLimitSeconds = 0;
    EXPECT_EQ(figure(2), u"Laps To Go=0"_qs);
    session.LapsToGo = NoLapsToGo;
    EXPECT_EQ(figure(2), u"Time To Go="_qs) << "the feed tells no limit";

    session.GreenTime = 600;
    session.ElapsedSeconds = 1000;
    session.FlagStartSeconds = 900;
    session.YellowTime = 125.4;
    session.YellowLaps = 3;
    EXPECT_EQ(figure(4), u"Yellow Laps/Time=3/2:05"_qs);
    session.RunType = u"P"_qs;
    EXPECT_EQ(figure(3), u"Green Time=11:40"_qs);
    EXPECT_EQ(flagPictureName(u"K"_qs), u"checker"_qs);
    EXPECT_EQ(flagPictureName({}), u"unflagged"_qs);
}
