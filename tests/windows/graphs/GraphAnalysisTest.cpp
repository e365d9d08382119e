#include "GraphTest.h"

#include "DataFiles.h"
#include "GraphAnalysis.h"
#include "LapChartGraph.h"
#include "NamedColors.h"
#include "Registry.h"
#include "ScriptedDialogs.h"
#include "SettingsFile.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QTest>

class GraphWindow : public GraphTest
{
protected:
    void SetUp() override
    {
        GraphTest::SetUp();
        DataFilePath = DataFolder + u"velorin"_qs;
        car(u"7"_qs, u"90 91 92"_qs);
        car(u"12"_qs, u"95 96"_qs);
        window.listensTo = GraphChanges;
        window.FormCreate();
        window.show();
    }
    void TearDown() override
    {
        DataFilePath.clear();
        GraphTest::TearDown();
    }

    void answer(MenuItem &item, std::deque<QString> texts)
    {
        dialogs.texts = std::move(texts);
        item.click();
    }
    void clickLegend(int series, Qt::KeyboardModifiers keys = {},
                     Qt::MouseButton button = Qt::LeftButton)
    {
        QTest::mouseClick(&window.view(), button, keys,
                          window.view().canvas().legend.entryRect(series).center());
    }

    ScriptedDialogs dialogs;
    TfrmGraphAnalysis window;
    GraphMenu &menu = window.ppmChart;
    Chart &chart = window.chart();
};

TEST_F(GraphWindow, ShowsTheOptionsThatFitTheKind)
{
    MenuItem *kinds[] = {&menu.mnuAverageLaptimes,
                         &menu.mnuGapAnalysis,
                         &menu.mnuGapOnTrackAnalysis,
                         &menu.mnuGapToLeaderAnalysis,
                         &menu.mnuLapTimeAnalysis,
                         &menu.mnuLapTimeAnalysis,
                         &menu.mnuLapDiffAnalysis,
                         &menu.mnuLapAnalysis,
                         &menu.mnuSectionAnalysis,
                         &menu.mnuTowAnalysis,
                         &menu.mnuPassesPerSection,
                         &menu.mnuPassesPerLap,
                         &menu.mnuP2PUsed,
                         &menu.mnuP2PUsedPerSection,
                         &menu.mnuP2PRemaining,
                         &menu.mnuWeather,
                         &menu.mnuGapToClassLeaderAnalysis};
    constexpr int SortedLapTimes = 5;
    // Per kind: V shown, - hidden, = left as it was
    const std::pair<const char *, std::vector<MenuItem *>> rows[] = {
        {"VVVVVV--VVVVVVV=V", {&menu.mnuVsLap}},
        {"-VVVV------VV-VVV", {&menu.mnuvsTimeOfDay, &menu.mnuvsElapsedTime}},
        {"----VV-----------", {&menu.mnuvsLSP}},
        {"V---VVVVVVVVVVV=-", {&menu.mnuvsLapDistance}},
        {"V---VVVVVV-------", {&menu.mnuGraphAsSpeed}},
        {"V---VV--V-V--V---", {&menu.mnuExcludeTow}},
        {"V---VV--V--------", {&menu.mnuSortByLapTimes}},
        {"VV--VV--VV-------", {&menu.mnuMaxLaps}},
        {"-V--V------------", {&menu.mnuTimeRange}},
        {"V---VV--V-======-", {&menu.mnuByDriver}},
        {"-V---------------",
         {&menu.mnuCautionOffset, &menu.mnuvsLapLeader, &menu.mnuvsCurrentLeader,
          &menu.mnuvsSpecificCar, &menu.mnuvsAverageLap, &menu.mnuLeaderOnTop,
          &menu.mnuAddVirtualCar, &menu.mnuLapBehindLeader}},
        {"-VVVVV----------V", {&menu.mnuYellowLaps, &menu.mnuPitStops}},
        {"-VVVV---V-------V", {&menu.mnuLapStatus}},
        {"--V--------------", {&menu.mnuGapAtEachLine}},
        {"-V-------------=-", {&menu.mnuExtrapolateLaps}},
        {"--------VVV--V---", {&menu.mnuSelectSection}},
        {"------VV---==-=--", {&menu.mnuSelectLap, &menu.mnuSelectBaseLap}},
        {"VVVVVVVVV-V==V==V", {&menu.mnuLineWidth}},
        {"VVVVVVVVVVVVVVV-V",
         {&menu.mnuChartDriverName, &menu.mnuChartMake, &menu.mnuSelectAllCars,
          &menu.mnuClearAllCars, &menu.mnuSynchronizeCarList}},
    };
    window.hide();
    for (const auto &[expected, items] : rows) {
        for (MenuItem *item : items) {
            std::string found;
            for (int kind = 0; kind < std::ssize(kinds); ++kind) {
                menu.mnuSortByLapTimes.setChecked(kind == SortedLapTimes);
                int shown = 0;
                for (const bool before : {false, true}) {
                    item->setVisible(before);
                    kinds[kind]->click();
                    shown += item->isVisible();
                }
                found += "-=V"[shown];
            }
            EXPECT_EQ(found, expected) << item->name.toStdString();
        }
    }
}

TEST_F(GraphWindow, OnlyARaceHasAGapAnalysis)
{
    menu.mnuGapAnalysis.click();
    menu.mnuGapAnalysis.click();
    EXPECT_EQ(window.windowTitle(), u"Gap Analysis"_qs);
    SessionRecord.RunType = u"P"_qs;
    menu.mnuGapAnalysis.click();
    EXPECT_EQ(window.windowTitle(), u"Laptime Chart"_qs);
}

TEST_F(GraphWindow, PauseHoldsOffTheFeedButNotTheUser)
{
    menu.mnuPause.click();
    car(u"3"_qs, u"99"_qs);
    announceChange(Change::Laps);
    EXPECT_EQ(titles(chart), u"7|12"_qs);
    menu.mnuYellowLaps.click();
    EXPECT_EQ(titles(chart), u"7|12|3"_qs);
    EXPECT_EQ(window.windowTitle(), u"Laptime Chart (PAUSED)"_qs);
    CompetitorList[0].Selected = false;
    menu.mnuPause.click();
    EXPECT_EQ(titles(chart), u"12|3"_qs);
    EXPECT_EQ(window.windowTitle(), u"Laptime Chart"_qs);
}

TEST_F(GraphWindow, CrossingsMatterOnlyToTheCurrentLap)
{
    addSection(u"S1"_qs, {}, 1);
    menu.mnuLapAnalysis.click();
    menu.mnuCompareBestLap.click();
    CompetitorList[0].Selected = false;
    announceChange(Change::Lines);
    EXPECT_EQ(titles(chart), u"7|12"_qs);
    menu.mnuCompareCurrentLap.click();
    CompetitorList[0].Selected = true;
    announceChange(Change::Lines);
    EXPECT_EQ(titles(chart), u"7|12"_qs);
}

TEST_F(GraphWindow, CarListsAndVirtualCars)
{
    answer(menu.mnuCustomCarList, {u"12, 7 3"_qs});
    EXPECT_EQ(titles(chart), u"12|7"_qs);
    EXPECT_EQ(CompetitorList.size(), 2) << "a typing error is no car";
    menu.mnuGapAnalysis.click();
    answer(menu.mnuAddVirtualCar, {u"12"_qs, u"L"_qs});
    clickLegend(0);
    answer(menu.mnuAddVirtualCar, {u" 5 "_qs});
    answer(menu.mnuAddVirtualCar, {u"x"_qs});
    menu.mnuLapBehindLeader.click();
    EXPECT_EQ(window.VirtualCars.join(u' '), u"12G5 12L L"_qs);
    answer(menu.mnuAddVirtualCar, {u"0"_qs});
    menu.mnuLapBehindLeader.click();
    EXPECT_EQ(titles(chart), u"12|7"_qs);

    menu.mnuCarsOnTrack.click();
    SaveCarColors(CompetitorList[0]);
    const auto isMarked = [] {
        return dataFile(u"CarColors.ini"_qs).boolean(u"7"_qs, u"Selected"_qs);
    };
    EXPECT_TRUE(isMarked());
    menu.mnuClearAllCars.click();
    EXPECT_FALSE(isMarked()) << "the next run would bring it back";
    EXPECT_TRUE(chart.series.empty());
    EXPECT_TRUE(menu.mnuSynchronizeCarList.isChecked());
}

TEST_F(GraphWindow, ItsCarsAreNoneOfTheNextRunUnlessTheFeedTellsThem)
{
    answer(menu.mnuCustomCarList, {u"12 99"_qs});
    EXPECT_EQ(titles(chart), u"12"_qs);
    CompetitorList.clear();
    announceChange(Change::Cleared);
    EXPECT_EQ(CompetitorList.size(), 0);
    car(u"99"_qs, u"90"_qs);
    announceChange(Change::Laps);
    window.refresh();
    EXPECT_EQ(titles(chart), u"99"_qs);
}

TEST_F(GraphWindow, AnAddedOneGoesOnShowingAllCarsInTheNextRun)
{
    TfrmGraphAnalysis added(true);
    added.show();
    added.ppmChart.mnuSelectAllCars.click();
    added.onChange(Change::Cleared, -1);
    car(u"3"_qs, u"90"_qs, u"GT"_qs).Selected = false;
    added.refresh();
    EXPECT_EQ(titles(added.chart()), u"3"_qs);
}

TEST_F(GraphWindow, HighlightsOutlastNewLapsAndLeadToTheCarsLook)
{
    const auto widths = [this] {
        return std::pair(chart.lineWidthOf(chart.series[0]), chart.lineWidthOf(chart.series[1]));
    };
    clickLegend(0);
    clickLegend(1);
    CompetitorList[1].LastName = u"Vega"_qs;
    menu.mnuChartDriverName.click();
    EXPECT_EQ(widths().second, 4) << "also under another title";
    menu.mnuChartDriverName.click();
    clickLegend(0, Qt::ShiftModifier);
    clickLegend(1, Qt::ShiftModifier);
    EXPECT_EQ(widths(), std::pair(4, 1));

    clickLegend(1, {}, Qt::RightButton);
    EXPECT_EQ(popupMenu(window.view()), &window.ppmEditCar);
    answer(window.mnuEditCarLineWidth, {u"6"_qs});
    EXPECT_EQ(widths(), std::pair(1, 6));
    EXPECT_EQ(SettingsFile(DataFolder + u"CarColors.ini"_qs).integer(u"12"_qs, u"GraphWidth"_qs),
              6);
    answer(menu.mnuLineWidth, {u"x"_qs});
    EXPECT_EQ(dialogs.asked.last(), u"Invalid integer:x. Please try again."_qs);
}

TEST_F(GraphWindow, OptionsOfTheKindBeforeHideNoCautions)
{
    CompetitorList[0].LapList[2].TrackStatus = u"Y"_qs;
    menu.mnuSortByLapTimes.click();
    menu.mnuExcludeTow.click();
    menu.mnuGapToLeaderAnalysis.click();
    menu.mnuLapStatus.click();
    EXPECT_EQ(chart.bands.size(), 1u);
}

TEST_F(GraphWindow, LimitsOfTheAxes)
{
    answer(menu.mnuSetMinMax, {u"95.5"_qs, u"0"_qs});
    EXPECT_EQ(dialogs.asked.first(), u"Maximum LapTime to Display (>90), 0 to reset."_qs);
    EXPECT_EQ(points(chart.series[1]), u"1:95"_qs);
    answer(menu.mnuSetMinMax, {u"80"_qs}); // then Cancel
    EXPECT_EQ(chart.look.left, (AxisLimits{.max = 95.5}));

    const auto limitLaps = [this](const QString &min, const QString &max) {
        dialogs.texts = {min, max};
        const QRect area = window.view().canvas().area().rect;
        QTest::mouseClick(&window.view(), Qt::LeftButton, {}, area.bottomLeft() + QPoint(50, 8));
        window.refresh();
        return chart.bottomRange();
    };
    EXPECT_EQ(limitLaps(u"2"_qs, u"3"_qs), (AxisRange{2, 3}));
    menu.mnuAverageLaptimes.click();
    EXPECT_EQ(chart.bottomRange(), (AxisRange{2, 3})) << "locked";
    EXPECT_EQ(limitLaps(u"1"_qs, u"9"_qs), (AxisRange{2, 3}));
    menu.mnuLapTimeAnalysis.click();
    EXPECT_TRUE(chart.look.left.isAutomatic());

    CompetitorList[0].LapList[1].MinimumGap = 2'000;
    CompetitorList[0].LapList[2].MinimumGap = 40'000;
    menu.mnuTowAnalysis.click();
    EXPECT_EQ(chart.bottomRange(), (AxisRange{0, 10}));
    EXPECT_EQ(limitLaps(u"1"_qs, u"20"_qs), (AxisRange{1, 20}));

    menu.mnuGapAnalysis.click();
    answer(menu.mnuSetMinMax, {u"20"_qs, u"-5"_qs});
    menu.mnuLeaderOnTop.click();
    EXPECT_EQ(chart.look.left, (AxisLimits{-20, 5}));
}

TEST_F(GraphWindow, CopiesTheValueOfEachLapInItsRow)
{
    const QString table = u"#\t\"7\"\t\"12\"\t\r\n1\t90.000\t95.000\t\r\n2\t91.000\t96.000\t\r\n"
                          "3\t92.000\t \t\r\n"_qs;
    menu.mnuCopyDataToClipboard.click();
    EXPECT_TRUE(QTest::qWaitFor([&] { return QGuiApplication::clipboard()->text() == table; }));
}

TEST_F(GraphWindow, ComesBackAsItWas)
{
    addSection(u"S1"_qs, u"Esses"_qs, 1);
    menu.mnuSectionAnalysis.click();
    menu.mnuSelectSection.findByCaption(u"Esses"_qs)->click();
    menu.mnuDarkMode.click();
    answer(menu.mnuMaxLaps, {u"20"_qs});
    chart.look.legend = false;
    SettingsFile settings(MainSettingsFile());
    window.SaveSettings(settings);

    TfrmGraphAnalysis again;
    again.FormCreate();
    again.show();
    EXPECT_EQ(again.chart().title, u"Esses Section Times (s)"_qs);
    EXPECT_EQ(again.ppmChart.mnuMaxLaps.caption(), u"Max Laps [20]"_qs);
    EXPECT_EQ(again.chart().look, chart.look);
}

TEST_F(GraphWindow, ALockedScaleComesBackBesideOtherGraphs)
{
    answer(menu.mnuSetMinMax, {u"95.5"_qs, u"90"_qs});
    menu.mnuLockScale.click();
    TfrmGraphAnalysis other(true);
    other.setSection(u"frmGraphAnalysis_1"_qs);
    SettingsFile settings(MainSettingsFile());
    window.SaveSettings(settings);
    other.SaveSettings(settings);
    window.LoadSettings(settings);
    EXPECT_EQ(chart.look.left, (AxisLimits{90, 95.5}));
    other.LoadSettings(settings);
    EXPECT_TRUE(other.chart().look.left.isAutomatic());
}

TEST_F(GraphWindow, TheLapChartGraphHasOneKindOfPositions)
{
    CompetitorList[0].ClassName = u"GT"_qs;
    CompetitorList[1].ClassName = u"GTD"_qs;
    CompetitorList[1].LapList[1].ClassPosition = 1;
    car(u"55"_qs, u"99 80"_qs, u"GTD"_qs).LapList[1].ClassPosition = 2;
    Palette = {Red, Blue};
    TfrmLapChartGraph graph;
    graph.show();
    answer(graph.mnuAddCar, {u"12 99,12"_qs});
    graph.mnuExcludeOtherClasses.click();
    EXPECT_EQ(titles(graph.chart()), u"Car_12|Car_99|Car_7|Car_55"_qs);
    EXPECT_EQ(points(graph.chart().series[0]), u"1:2 2:3"_qs) << "no class is ours";
    TeamCarIndex = 2;
    graph.mnuExcludeOtherClasses.click();
    graph.mnuExcludeOtherClasses.click();
    EXPECT_EQ(titles(graph.chart()), u"Car_12|Car_99|Car_55"_qs);
    EXPECT_EQ(points(graph.chart().series[0]), u"1:1"_qs);
    EXPECT_EQ(points(graph.chart().series[2]), u"1:2"_qs);
    EXPECT_NE(graph.chart().series[0].color, graph.chart().series[2].color);
    EXPECT_EQ(CompetitorList.size(), 3);
    graph.mnuExcludeOtherClasses.click();
    EXPECT_EQ(titles(graph.chart()), u"Car_12|Car_99|Car_55|Car_7"_qs);
    EXPECT_EQ(points(graph.chart().series[0]), u"1:2 2:3"_qs);
    for (const QString &name : {u"GT"_qs, u"GTD"_qs})
        ClassList.append().Name = name;
    graph.ppmMenu.onPopup();
    graph.mnuClasses.findByCaption(u"GT"_qs)->click();
    EXPECT_EQ(points(graph.chart().series[0]), u"1:2 2:3"_qs);
    graph.mnuExcludeOtherClasses.click();
    graph.mnuClearAll.click();
    EXPECT_TRUE(graph.chart().series.empty());

    graph.onChange(Change::Closing, -1);
    TfrmLapChartGraph again;
    again.FormCreate();
    EXPECT_TRUE(again.mnuExcludeOtherClasses.isChecked());
}
