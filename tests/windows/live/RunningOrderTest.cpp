#include "RunningOrder.h"
#include "CarFigures.h"
#include "Docking.h"
#include "LiveTest.h"
#include "NamedColors.h"
#include "Theme.h"
#include "WindowFont.h"

#include <QFileInfo>
#include <QScreen>
#include <QSplitter>

namespace {

using enum OrderColumn;

class RunningOrderTest : public LiveTest
{
protected:
    /// In this order on the road, a second apart; "7:GT" is car 7 of class GT.
    static void putOnRoad(const QString &cars)
    {
        TrackPositionOrder.growTo(1);
        for (const QString &text : cars.split(u' ')) {
            const QString className = text.section(u':', 1);
            FindOrAddClass(className, true);
            TCompetitorInfo &added = addCar(text.section(u':', 0, 0), className);
            added.TrackPosition = added.Position = TrackPositionOrder.size();
            added.GapOnTrack = 1000;
            added.Location.LastTimeLine = u"T1"_qs;
            pass(added, 1, 0, 100'000 + 1000 * added.TrackPosition);
            TrackPositionOrder.append({CompetitorList.size() - 1});
        }
        OnTrackOrder = TrackPositionOrder.clone();
        ChangedResults.fill(false);
        MarkChanged(Derived::Ways);
    }
    static TRunningOrderArray orderOf(const QString &numbers)
    {
        TRunningOrderArray order(1);
        for (const QString &number : numbers.split(u' '))
            order.append({.Number = number, .LineName = u"T1"_qs, .State = u"T"_qs});
        return order;
    }
    static QString listed(const TRunningOrderArray &order)
    {
        QStringList numbers;
        for (const TRunningOrderDetail &row : order.mid(1))
            numbers += row.Number;
        return numbers.join(u' ');
    }
    static QString texts(const std::vector<OrderRow> &rows, OrderColumn column)
    {
        QStringList texts;
        for (size_t row = 1; row < rows.size(); ++row)
            texts += rows[row][column].text();
        return texts.join(u'|');
    }
    static QString shownTitles(const TStringGrid &grid)
    {
        QStringList titles;
        for (int column = 0; column < grid.columnCount(); ++column) {
            if (grid.columnWidth(column))
                titles += grid.text(column, 0);
        }
        return titles.join(u' ');
    }
};

TEST_F(RunningOrderTest, UnderACautionTheListBeginsAtTheSafetyCar)
{
    putOnRoad(u"1 2 E1 3 SC 4 5 6"_qs);
    car(u"2"_qs).Status = car(u"5"_qs).Status = u"In Pit"_qs;
    EXPECT_EQ(listed(buildRunningOrder({})), u"1 2 3 4 5 6"_qs);
    SessionRecord.TrackStatus = u"Y"_qs;
    EXPECT_EQ(listed(buildRunningOrder({})), u"SC 4 6 1 E1 3 2 5"_qs);
    EXPECT_EQ(listed(buildRunningOrder({.excludeEmergencyCars = true, .hiddenCars = {u"6"_qs}})),
              u"SC 4 1 3 2 5"_qs);
    SessionRecord.RunType = u"P"_qs;
    EXPECT_EQ(listed(buildRunningOrder({})), u"1 2 E1 3 SC 4 5 6"_qs);
    car(u"E1"_qs).LastLapTime = 90'000;
    EXPECT_EQ(listed(buildRunningOrder({.hideInactive = true, .excludeEmergencyCars = true})),
              u"1 2 3 SC 4 5 6"_qs);
}

TEST_F(RunningOrderTest, CarsThatAreLeftOutStillCountInTheGaps)
{
    putOnRoad(u"1:GT 2:P 3:P 4:P 5:GT 6:GT 7:GT"_qs);
    setTeamCar(u"1"_qs);
    car(u"3"_qs).ClassPosition = 1;
    SessionRecord.ElapsedSeconds = 190;
    car(u"6"_qs).LastLapTime = 90'000; // overdue; the others have no lap time yet

    TRunningOrderArray order =
        buildRunningOrder({.hideInactive = true, .excludeOtherClasses = true});
    EXPECT_EQ(listed(order), u"1 5 7"_qs);
    EXPECT_EQ(order[2].Gap, 4000);
    EXPECT_EQ(buildRunningOrder({.liveRank = true})[7].Position, 7) << "as told, before the start";
    EXPECT_EQ(listed(buildRunningOrder({.excludeOtherClasses = true, .includeClassLeaders = true})),
              u"1 3 5 6 7"_qs);

    const OrderOptions onlyGt{.showsClass = [](const QString &name) { return name == u"GT"; }};
    order = buildRunningOrder(onlyGt);
    const auto rows = orderTexts(order, {}, {.precision = 0, .gapToUs = true});
    EXPECT_EQ(texts(rows, Gap), u"1|4|1|1"_qs) << "to the car that is listed ahead";
    car(u"1"_qs).PriorCar = u"4"_qs; // the last one on the road
    EXPECT_EQ(buildRunningOrder(onlyGt)[1].Gap, 0);
    EXPECT_EQ(buildRunningOrder({.excludeOtherClasses = true})[1].Gap, 0);
    EXPECT_EQ(buildRunningOrder({})[1].Gap, 1000);
    car(u"1"_qs).PriorCar = u"7"_qs;
    EXPECT_EQ(texts(rows, GapToUs), u"-.---|4||6"_qs) << "nobody knows where car 6 stands";
    for (const bool isStalled : {false, true}) { // as the user's command makes it
        if (isStalled)
            std::rotate(TrackPositionOrder.begin() + 2, TrackPositionOrder.begin() + 3,
                        TrackPositionOrder.end());
        const auto withoutHidden = orderTexts(buildRunningOrder({.hiddenCars = {u"2"_qs}}), {},
                                              {.precision = 0, .gapToUs = true});
        EXPECT_EQ(texts(withoutHidden, Gap), u"1|2|1|1|1|1"_qs);
        EXPECT_EQ(texts(withoutHidden, GapToUs), u"-.---|2|3|4||6"_qs);
    }

    car(u"6"_qs).Status = car(u"7"_qs).Status = u"In Pit"_qs;
    car(u"6"_qs).GapOnTrack = car(u"7"_qs).GapOnTrack = 0;
    MarkChanged(Derived::Ways);
    const auto ofClass = orderTexts(buildRunningOrder({.excludeOtherClasses = true}), {}, {});
    EXPECT_EQ(texts(ofClass, Gap), u"1.000|4.000||"_qs) << "none in the pits";
    setTeamCar(u"2"_qs);
    EXPECT_EQ(buildRunningOrder({.excludeOtherClasses = true})[1].Gap, 0)
        << "the car ahead isn't listed";
    setTeamCar({});
    EXPECT_EQ(buildRunningOrder({.excludeOtherClasses = true}).size(), 8) << "no class is ours";
}

TEST_F(RunningOrderTest, NobodyIsInactiveUnderRedOrSlowedByAYellow)
{
    putOnRoad(u"1"_qs);
    car(u"1"_qs).LastLapTime = 90'000;
    for (const auto &[flag, start] : {std::pair(u"G"_qs, 0), std::pair(u"R"_qs, 1'000),
                                      std::pair(u"Y"_qs, 8'990), std::pair(u"G"_qs, 8'995)}) {
        TFlagInfo &period = FlagPeriods.append();
        period.TrackStatus = flag;
        period.StartTime = start * 1000;
    }
    const struct
    {
        QString flag;
        double elapsed;
        bool isListed;
    } cases[] = {
        {u"G"_qs, 179, true},   {u"G"_qs, 181, false},   {u"Y"_qs, 269, true},
        {u"Y"_qs, 271, false},  {u"R"_qs, 8'980, true},  {u"Y"_qs, 8'992, true},
        {u"G"_qs, 9'000, true}, {u"G"_qs, 9'200, false},
    };
    for (const auto &[flag, elapsed, isListed] : cases) {
        SessionRecord.TrackStatus = flag;
        SessionRecord.ElapsedSeconds = elapsed;
        EXPECT_EQ(listed(buildRunningOrder({.hideInactive = true})), isListed ? u"1"_qs : QString())
            << elapsed;
    }
}

TEST_F(RunningOrderTest, TheFrozenOrderStandsBesideTheCarsBehindTheSafetyCar)
{
    putOnRoad(u"SC:Safety 1 3 2 4"_qs);
    SessionRecord.TrackStatus = u"Y"_qs;
    car(u"2"_qs).Status = car(u"4"_qs).Status = u"In Pit"_qs;
    TRunningOrderArray frozen = orderOf(u"1 2 3 4"_qs);
    frozen[4].LineName = u"PI"_qs;
    frozen[1].LineName.clear(); // nobody has seen it since the program joined
    const auto rows = orderTexts(buildRunningOrder({}, frozen), frozen, {});
    EXPECT_EQ(texts(rows, FrozenNumber), u"|1|2|3|P4"_qs);
    EXPECT_EQ(texts(rows, Change), u"0|0|-1|1|0"_qs);
    EXPECT_EQ(rows[4][Number].text(), u"*P2"_qs);
    EXPECT_EQ(rows[5][Number].text(), u"P4"_qs);
}

TEST_F(RunningOrderTest, OnlyACarThatHasPassedAnotherOneIsMarked)
{
    putOnRoad(u"1 3 2 5 4"_qs);
    for (const QString &number : {u"1"_qs, u"2"_qs, u"3"_qs, u"4"_qs, u"5"_qs})
        car(number).Position = car(number).LiveProjectedPosition = number.toInt();
    car(u"3"_qs).LiveProjectedPosition = 2; // car 5 has just come out of the pits
    car(u"2"_qs).LiveProjectedPosition = 3;
    EXPECT_EQ(texts(orderTexts(buildRunningOrder({}), {}, {}), Position), u"G1|G3|*2|5|4"_qs);
    EXPECT_EQ(texts(orderTexts(buildRunningOrder({.liveRank = true}), {}, {}), Position),
              u"G1|2|3|5|4"_qs);
}

TEST_F(RunningOrderTest, GapsAreMarkedWhenCloseOrUnderYellowWhenFar)
{
    const struct
    {
        QString flag;
        qint32 gaps[3];
        QString texts;
    } cases[] = {{u"Y"_qs, {6000, 3000, 2000}, u"R6.000|O3.000|2.000"_qs},
                 {u"G"_qs, {500, 1500, 0}, u"R0.500|Y1.500|"_qs}};
    for (const auto &[flag, gaps, expected] : cases) {
        SessionRecord.TrackStatus = flag;
        TRunningOrderArray order = orderOf(u"1 2 3"_qs);
        for (int i = 0; i < 3; ++i)
            order[i + 1].Gap = gaps[i];
        EXPECT_EQ(
            texts(orderTexts(order, {}, {.gapThreshold = 1s, .cautionGapThreshold = 5s}), Gap),
            expected);
    }
}

TEST_F(RunningOrderTest, TwoMarksEncloseThePlaceWhereOurCarWouldRejoin)
{
    putOnRoad(u"1 2 3 4 5 6"_qs);
    for (TCompetitorInfo &each : CompetitorList)
        for (const int lap : {1, 2})
            pass(each, lap, 0, 60'000 * lap + 10'000 * each.TrackPosition);
    car(u"6"_qs).Status = u"In Pit"_qs;
    setTeamCar(u"3"_qs);
    TCompetitorInfo &ours = car(u"3"_qs);
    ours.FuelCapacity = 20;
    ours.GreenFuelEconomy = 5;
    ours.LapList[0].FuelUsed = 10;
    SessionRecord.SessionCode = u"RC01"_qs; // such a feed tells all stops
    const struct
    {
        Milliseconds stop;
        double flow;
        QString toUs, behind;
    } cases[] = {
        {15s, 0, u"-20|-10|-.---|+10|--20|Pit"_qs, u"40|50|-.---|+10|--20|Pit"_qs},
        {5s, 0, u"-20|-10|+-.---|--10|20|Pit"_qs, u"40|50|+-.---|--10|20|Pit"_qs},
        {30s, 0, u"---20|-10|-.---|10|+20|Pit"_qs, u"--40|50|-.---|10|+20|Pit"_qs},
        {25s, 0.5, u"+-20|---10|-.---|10|20|Pit"_qs, u"+40|--50|-.---|10|20|Pit"_qs},
    };
    for (const auto &[stop, flow, toUs, behind] : cases) {
        PitStopTime = stop;
        FuelFlowRate = flow;
        const auto rows = orderTexts(buildRunningOrder({}), {},
                                     {.precision = 0, .gapToUs = true, .postPitCar = true});
        EXPECT_EQ(texts(rows, GapToUs), toUs);
        EXPECT_EQ(texts(rows, BehindUs), behind);
    }
    SessionRecord.SessionCode = u"RMON"_qs; // and without a crossing it tells none
    ours.Location.LastTimeLine = u"SF"_qs;
    EXPECT_EQ(timeLostInStop(ours), 25'000) << "nobody knows what it has used";
    SessionRecord.SessionCode = u"RC01"_qs;
    car(u"5"_qs).GapOnTrack = 170'000; // since before the feed was silent
    EXPECT_EQ(buildRunningOrder({})[5].Gap, 10'000);
    for (TCompetitorInfo &each : CompetitorList)
        each.LapList.resize(2); // nobody knows who comes round before we are back
    MarkChanged(Derived::Ways);
    const auto rows = orderTexts(buildRunningOrder({}), {},
                                 {.precision = 0, .gapToUs = true, .postPitCar = true});
    EXPECT_EQ(texts(rows, GapToUs), u"-20|-10|-.---|10|20|Pit"_qs);
    ours.Status = u"In Pit"_qs;
    MarkChanged(Derived::Ways);
    EXPECT_EQ(texts(orderTexts(buildRunningOrder({}), {}, {.gapToUs = true, .postPitCar = true}),
                    GapToUs),
              u"||-.---|||Pit"_qs);
}

TEST_F(RunningOrderTest, MarksBecomeColoursAndValuesKeepTheirLetters)
{
    const struct
    {
        OrderColumn column;
        OrderCell cell;
        QString shown;
        Color background;
    } cases[] = {
        {Gap, {u"1.234"_qs, u"R"_qs}, u"1.234"_qs, Red},
        {Number, {u"12"_qs, u"*P"_qs}, u"12"_qs, Blue},
        {Number, {u"G7"_qs, u"K*"_qs}, u"G7"_qs, CellLook::Unset},
        {Line, {u"SF"_qs, u"P"_qs}, u"SF"_qs, Blue},
        {Line, {u"PI"_qs, u"GP"_qs}, u"PI"_qs, Blue},
        {Line, {u"LOOP"_qs}, u"LOOP"_qs, CellLook::Unset},
        {Line, {u"R1"_qs}, u"R1"_qs, CellLook::Unset},
        {Line, {u"KINK"_qs, u"G"_qs}, u"KINK"_qs, Lime},
        {Class, {u"LMP2"_qs}, u"P2"_qs, CellLook::Unset},
        {GapToUs, {u"12.3"_qs, u"--"_qs}, u"12.3"_qs, Red},
        {GapToUs, {u"-4.5"_qs, u"+"_qs}, u"-4.5"_qs, Lime},
    };
    const OrderRowPainter painter({.Number = u"12"_qs}, 1, {});
    for (const auto &[column, cell, shown, background] : cases) {
        const CellView view = painter.view(column, cell);
        EXPECT_EQ(view.text, shown);
        EXPECT_EQ(view.look.background, background) << cell.text().toStdString();
        if (column == GapToUs) {
            EXPECT_NE(view.look.frame, CellLook::Unset) << "the whole row may have that colour";
        }
    }
}

TEST_F(RunningOrderTest, ACautionDoesNotLightUpTheDarkTheme)
{
    const auto lightness = [] {
        const OrderRowPainter painter({.Number = u"12"_qs, .TrackStatus = u"Y"_qs}, 1, {});
        return toQColor(painter.view(Lap, {u"5"_qs}).look.background).value();
    };
    EXPECT_GT(lightness(), 250);
    setTheme(Theme::Dark);
    EXPECT_LT(lightness(), 130);
    setTheme(Theme::Light);
}

TEST_F(RunningOrderTest, TheBlendOrderFollowsCarsThroughThePitLane)
{
    putOnRoad(u"A B C D E"_qs);
    car(u"C"_qs).Laps = car(u"D"_qs).Laps = 5;
    car(u"C"_qs).Location.LastTimeLineIndex = 3;
    const struct
    {
        QString before, car;
        bool blends;
        QString after;
    } cases[] = {
        {u"A B C D E"_qs, u"A"_qs, false, u"C D E B A"_qs},
        {u"A B C D E"_qs, u"B"_qs, false, u"A C D E B"_qs},
        {u"A B C"_qs, u"E"_qs, false, u"A B C E"_qs},
        {u"A D C E"_qs, u"D"_qs, true, u"A C D E"_qs},
        {u"A E C D"_qs, u"E"_qs, true, u"A C D E"_qs},
        {u"B C A"_qs, u"A"_qs, true, u"A B C"_qs},
        {u"A D E"_qs, u"D"_qs, true, u"A D E"_qs}, // the car ahead has no row
    };
    for (const auto &[before, number, blends, after] : cases) {
        TRunningOrderArray order = orderOf(before);
        if (blends)
            EXPECT_EQ(blendIn(order, car(number)), before != after);
        else
            sendToBack(order, car(number));
        EXPECT_EQ(listed(order), after);
    }
}

TEST_F(RunningOrderTest, LineViewsShowTheCrossingsOfTheStartAndOfTheRestart)
{
    putOnRoad(u"1 2"_qs);
    SessionRecord.TrackStatus = u"Y"_qs;
    SessionRecord.ElapsedSeconds = 500;
    const int line = FindOrAddTimeLine(u"SF"_qs, true);
    TrackRecord.StartLineIndex = TrackRecord.ControlLineIndex = line;
    LiveOrder = TrackPositionOrder;
    for (int lap = 0; lap < 4; ++lap) {
        for (const int number : {2, 1}) {
            const int time = lap * 100'000 + (2 - number) * 700;
            LineCrossingLogTable.insert({{"SessionCode", SessionRecord.SessionCode},
                                         {"Number", QString::number(number)},
                                         {"TimeLine", u"SF"_qs},
                                         {"ElapsedTime", time},
                                         {"TOD", time},
                                         {"TrackStatus", QString(u"UGYG"[lap])},
                                         {"CrossingStatus", u"T"_qs},
                                         {"Lap", lap},
                                         {"LeaderLap", lap}});
        }
    }
    TfrmRunningOrder window;
    window.show();
    window.mnuStartGrid.setChecked(true);
    window.toggleMenuItem(&window.mnuStartGrid);
    EXPECT_EQ(listed(window.DisplayList), u"2 1"_qs);
    EXPECT_EQ(window.DisplayList[2].Laps, 1);
    EXPECT_EQ(window.DisplayList[2].Gap, 700);

    window.mnuRestart.setChecked(true);
    window.toggleMenuItem(&window.mnuRestart);
    EXPECT_EQ(window.windowTitle(), u"Race Restart:SF on Lap 3 at 5:00.0000"_qs);

    window.FreezeAtTimeline(2, line);
    window.refresh();
    EXPECT_EQ(listed(window.FrozenOrder) + u'/' + listed(window.DisplayList), u"2 1/1 2"_qs);
    EXPECT_EQ(window.windowTitle(), u"Freeze @ Lap 3 Line:SF at: 8:20.0000"_qs);
    EXPECT_EQ(window.tmrUpdate.interval(), 1000);
}

TEST_F(RunningOrderTest, ColumnsFollowTheirFileWhichIsWrittenOnlyWhenTheyChange)
{
    putOnRoad(u"1 2"_qs);
    QFile file(DataFolder + u"RunningOrder.fields"_qs);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("Nr\r\n\xB1\r\nNr-\r\nGap\r\n");
    file.close();
    TfrmRunningOrder window;
    window.show();
    EXPECT_EQ(shownTitles(window.sgdResults), u"Nr Gap LastLap"_qs);

    const QDateTime longAgo = QDateTime::currentDateTime().addYears(-1);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    file.setFileTime(longAgo, QFile::FileModificationTime);
    window.BlendOrder = orderOf(u"2 1"_qs); // and nothing is frozen
    window.mnuBlendLine.setChecked(true);
    window.mnuRefresh.click();
    EXPECT_EQ(shownTitles(window.sgdResults), u"Nr ± Nr- Gap LastLap"_qs);
    EXPECT_EQ(window.sgdResults.rowTexts(1).mid(0, 3).join(u' '), u"*1 -1 2"_qs);
    EXPECT_LT(QFileInfo(file.fileName()).lastModified(), longAgo.addDays(1));

    window.mnuResetColumns.click();
    EXPECT_EQ(loadOrderTitles(), defaultOrderTitles());
}

TEST_F(RunningOrderTest, ColumnsStayAsTheUserLeftThem)
{
    putOnRoad(u"1 2"_qs);
    setTeamCar(u"1"_qs);
    const auto columnOf = [](TfrmRunningOrder &window, const QString &title) {
        return int(window.sgdResults.rowTexts(0).indexOf(title));
    };
    const QString shown = u"# Nr Gap Lap Line Elapsed P PIC CLS LSP LastLap"_qs; // without "LD"
    const QString withGaps = QString(shown).replace(u"LastLap"_qs, u"Gap2Us BehindUs LastLap"_qs);
    SettingsFile settings(DataFolder + u"layout.ini"_qs);
    {
        TfrmRunningOrder window;
        window.FormCreate();
        window.show();
        window.sgdResults.setColumnWidth(columnOf(window, u"LD"_qs), 0);
        window.sgdResults.setColumnWidth(columnOf(window, u"Elapsed"_qs), 20);
        window.mnuGap2Us.click();
        EXPECT_EQ(shownTitles(window.sgdResults), withGaps);
        window.mnuGap2Us.click();
        window.sgdResults.moveColumn(columnOf(window, u"LastLap"_qs), 0);
        window.SaveSettings(settings);
    }
    TfrmRunningOrder window;
    window.FormCreate();
    window.show();
    window.LoadSettings(settings);
    window.refresh();
    EXPECT_EQ(shownTitles(window.sgdResults), u"LastLap "_qs + shown.chopped(8));
    EXPECT_EQ(window.sgdResults.columnWidth(columnOf(window, u"Elapsed"_qs)), 20);
    window.mnuGap2Us.click();
    EXPECT_EQ(shownTitles(window.sgdResults), u"LastLap "_qs + withGaps.chopped(8));
    window.mnuResetColumns.click();
    EXPECT_TRUE(shownTitles(window.sgdResults).contains(u"LD"_qs));

    chooseCommonFont(QFont(window.font().family(), 22)); // since they were saved
    window.LoadSettings(settings);
    window.refresh();
    EXPECT_EQ(shownTitles(window.sgdResults), u"LastLap "_qs + shown.chopped(8));
    EXPECT_GT(window.sgdResults.columnWidth(columnOf(window, u"Elapsed"_qs)),
              window.sgdResults.textWidth(u"0:00:00.0000"_qs));
    loadCommonFont(settings); // which has none
}

TEST_F(RunningOrderTest, AtTheRightEdgeItGrowsToTheLeft)
{
    putOnRoad(u"1 2"_qs);
    setTeamCar(u"1"_qs);
    TfrmRunningOrder window;
    window.FormCreate();
    window.show();
    const int edge = window.screen()->availableGeometry().right();
    window.setWindowPosition({{edge + 1 - window.frameGeometry().width(), 0}, window.size()});
    const int former = window.width();
    window.mnuGap2Us.click();
    EXPECT_GT(window.width(), former);
    EXPECT_GE(window.sgdResults.viewport()->width(), window.sgdResults.contentSize().width());
    EXPECT_EQ(window.frameGeometry().right(), edge);

    window.resize(300, window.height()); // as the user wants it
    window.move(edge - 310, 0);
    window.mnuShowDriver.click();
    EXPECT_EQ(window.x(), edge - 310);
}

TEST_F(RunningOrderTest, TheRejoinPointSaysForWhichStopItStands)
{
    putOnRoad(u"1 2"_qs);
    setTeamCar(u"1"_qs);
    PitStopTime = 42s;
    QStringList announced;
    host().announce = [&](const QString &text) { announced += text; };
    TfrmRunningOrder window;
    window.mnuGap2Us.click();
    window.mnuGap2Us.click();
    host() = {};
    ASSERT_EQ(announced.size(), 1) << "not when it is hidden again";
    EXPECT_TRUE(announced[0].contains(u" 42.0 s "_qs));
}

TEST_F(RunningOrderTest, ClicksHideCarsOpenCardsAndColourClasses)
{
    putOnRoad(u"1:GT 2:GT-D"_qs);
    TfrmRunningOrder window;
    window.show();
    TStringGrid &grid = window.sgdResults;
    grid.onMouseUp(int(Class), 0, Qt::LeftButton);
    EXPECT_EQ(m_dialogs.asked, QStringList());
    m_dialogs.colors = {Purple};
    grid.onMouseUp(int(Class), 1, Qt::LeftButton);
    EXPECT_EQ(ClassList.size(), 2);
    EXPECT_EQ(grid.look(int(Number), 1).background, Purple);

    window.ppmMenuPopup();
    m_dialogs.texts = {u"12"_qs};
    window.ppmMenu.root.findByName(u"mnuLSP_GT_D"_qs)->click();
    EXPECT_EQ(GetClassLSPThreshold(u"GT-D"_qs), 12);

    grid.onDoubleClick(int(Gap), 2);
    EXPECT_EQ(TimeCards().at(0)->CardCar, u"2"_qs);
    window.mnuPause.click();
    m_dialogs.answers = {Answer::Yes};
    grid.onDoubleClick(int(Number), 1);
    EXPECT_EQ(window.windowTitle(), u"PAUSED - Running Order"_qs);
    EXPECT_EQ(listed(window.DisplayList), u"1 2"_qs);
    window.mnuPause.click();
    EXPECT_EQ(listed(window.DisplayList), u"2"_qs);
    EXPECT_EQ(car(u"1"_qs).Status, u"(Active)"_qs);

    car(u"1"_qs).Status = u"Active"_qs; // its next lap
    MarkChanged(Derived::TrackAndPitOrders);
    window.refresh();
    EXPECT_EQ(listed(window.DisplayList), u"2"_qs);
    window.mnuUndo.click();
    EXPECT_EQ(listed(window.DisplayList), u"1 2"_qs);
}

TEST_F(RunningOrderTest, OptionsAndDockingComeBackAfterARestart)
{
    PanelSite top(u"pnlTop"_qs, {});
    {
        TfrmRunningOrder window;
        m_dialogs.texts = {u"1.5"_qs, u"1"_qs};
        for (MenuItem *item :
             {&window.mnuHighlightGap, &window.mnuGapPrecision, &window.mnuGap2Us,
              &window.mnuShowDetails, &window.mnuExcludeOtherClasses, &window.mnuDocktoResults})
            item->click();
        window.mnuClose.click();
    }
    TfrmRunningOrder window;
    window.FormCreate();
    EXPECT_EQ(window.GapThreshold, 1500ms);
    EXPECT_EQ(window.DisplayPrecision, 1);
    EXPECT_TRUE(window.mnuGap2Us.isChecked());
    EXPECT_TRUE(window.mnuShowDetails.isChecked());
    EXPECT_EQ(window.dockSite(), &top);
    window.mnuDocktoResults.click();
    EXPECT_FALSE(window.isDocked());
    window.show();
    EXPECT_EQ(window.windowTitle(), u"Running Order (Live Rank) - Exclude Other Classes"_qs);
}

TEST_F(RunningOrderTest, ThePanelThatHoldsItWidensWithItsColumns)
{
    putOnRoad(u"1 2"_qs);
    setTeamCar(u"1"_qs);
    QSplitter splitter;
    splitter.resize(1800, 400);
    splitter.addWidget(new QWidget);
    splitter.setStretchFactor(0, 1);
    PanelSite panel(u"pnlTop"_qs, {});
    panel.placeIn(splitter);
    splitter.show();
    TfrmRunningOrder window;
    window.show();
    window.dockInto(panel);
    const int width = panel.width();
    const int columns = window.sgdResults.contentSize().width();
    window.mnuGap2Us.click();
    const int growth = window.sgdResults.contentSize().width() - columns;
    EXPECT_GT(growth, 0);
    EXPECT_EQ(panel.width(), width + growth);
    window.mnuGap2Us.click();
    EXPECT_EQ(panel.width(), width);
}

} // namespace
