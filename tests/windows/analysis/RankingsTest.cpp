#include "AnalysisTest.h"
#include "Derived.h"
#include "DriverRatings.h"
#include "HeatMap.h"
#include "SectionBests.h"
#include "SectionStatistics.h"
#include "ShownWork.h"
#include "Track.h"

#include <QClipboard>
#include <QGuiApplication>

namespace {

/// A lap of two miles in two sections, and a trap of 60 metres.
class Rankings : public AnalysisTest
{
protected:
    void SetUp() override
    {
        AnalysisTest::SetUp();
        SessionRecord.Decimals = 3;
        SessionRecord.TrackLength = 2;
        SessionRecord.RunType = u"P"_qs;
        SessionRecord.SessionCode = u"P1"_qs;
        TrackRecord.Sections.clear();
        for (const auto &[name, type, length] : {std::tuple(u"S1"_qs, u"S"_qs, 1.0),
                                                 {u"S2"_qs, u"S"_qs, 1.0},
                                                 {u"SP"_qs, u"T"_qs, 0.0372823}}) {
            TSectionData &section = TrackRecord.Sections.append();
            section.Name = name;
            section.Alias = name + u" alias"_qs;
            section.SectionType = type;
            section.Length = length;
        }
        TrackRecord.TrapSections = {TrackRecord.Sections[2]};
        TrackRecord.SplitSectionCount = 2;
        TrackLinesChanged();
        setHeatMapColors();
    }

    /// Cars take their places in the order of their first laps.
    static TCompetitorInfo &drive(const QString &number, std::array<int, 3> times,
                                  const QString &driver = u"Ann"_qs, const QString &className = {})
    {
        if (FindOrAddCompetitor(number) < 0) {
            if (!className.isEmpty())
                FindOrAddClass(className, true);
            const int place = CompetitorList.size() + 1;
            addCar(number, className).Position = place;
            LiveOrder.growTo(1);
            LiveOrder.append({place - 1});
            MarkChanged(Derived::ClassLeaders);
        }
        TCompetitorInfo &car = CompetitorList[FindOrAddCompetitor(number)];
        car.LapList.growTo(++car.Laps + 1);
        TLapTimes &lap = car.LapList[car.Laps];
        lap.LapTime = car.LastLapTime = times[0] + times[1];
        lap.LapStatus = u"T"_qs;
        lap.Driver = driver;
        for (const int time : times)
            lap.SectionTimes.append().SectionTime = time;
        if (car.BestLapNumber == 0 || lap.LapTime < car.BestLapTime) {
            car.BestLapNumber = car.Laps;
            car.BestLapTime = lap.LapTime;
        }
        UpdateLapSectionTimes(car, -1);
        LapChanged(car.Laps);
        return car;
    }

    static void sortBy(RankingWindow &window, const QString &title)
    {
        window.sgdResults.onDoubleClick(window.sgdResults.columnTitled(title), 0);
    }
};

TEST(SectionStatistics, takeTheBestTimes)
{
    const std::vector<qint32> ten{20000, 20100, 20200, 20300, 20400,
                                  20500, 20600, 20700, 20800, 20900};
    const struct
    {
        size_t times;
        double count;
        bool slowerOfTwo;
        std::array<qint64, 5> expected;
    } cases[] = {
        {10, 0.5, true, {20250, 20200, 0, 187, 20250}},
        {10, AllTimes, true, {20450, 20200, 20450, 302, 20450}},
        {10, 1, true, {20000, 0, 0, 0, 0}},
        {10, 0, true, {20000, 0, 0, 0, 0}},
        {2, 3, true, {20050, 0, 0, 70, 20100}},
        {2, 3, false, {20050, 0, 0, 70, 20050}},
        {0, 3, false, {}},
    };
    for (const auto &[times, count, slowerOfTwo, expected] : cases) {
        const auto [mean, five, ofTen, deviation, median] =
            sectionStatistics(std::span(ten).first(times), count, slowerOfTwo);
        EXPECT_EQ((std::array{mean, five, ofTen, deviation, median}), expected)
            << times << ' ' << count;
    }
}

TEST_F(Rankings, driversGoByTheirLastNames)
{
    for (const auto &[first, last, text] : {std::array{u"Ann"_qs, u""_qs, u"Ann "_qs},
                                            {u"A/B"_qs, u"C"_qs, u"A/B C"_qs},
                                            {u"Ann"_qs, u"Lee"_qs, u"Lee"_qs}}) {
        TCompetitorInfo car;
        car.FirstName = first;
        car.LastName = last;
        EXPECT_EQ(driverText(car), text);
    }
}

TEST_F(Rankings, theNextRunEmptiesNoTableThatIsBeingPrinted)
{
    drive(u"7"_qs, {40'000, 60'000, 1000});
    TF1 &splits = open<TF1>();
    host().byAndBy = [](const Host::Step &) {}; // later
    int steps = 0, rows = 0;
    workOnShown(splits.sgdResults, u"Printing"_qs, [&] {
        for (const std::clock_t end = std::clock() + CLOCKS_PER_SEC / 18; std::clock() < end;) {
        }
        rows = splits.sgdResults.rowCount();
        return ++steps / 2.0;
    });
    EXPECT_EQ(steps, 1);
    splits.onChange(Change::Cleared, -1);
    EXPECT_EQ(steps, 2);
    EXPECT_EQ(rows, 2);
}

TEST_F(Rankings, splitsCompareInSecondsPercentAndSpeed)
{
    drive(u"7"_qs, {40'000, 60'000, 1000});
    drive(u"1234"_qs, {40'500, 60'000, 0});
    drive(u"P1"_qs, {90'000, 90'000, 2000}); // the pace car
    TF1 &splits = open<TF1>();
    EXPECT_TRUE(splits.mnuShowAll.isChecked()); // no car has a check mark
    EXPECT_EQ(csv(splits).texts(u"Nr"_qs), u"7|1234"_qs);
    EXPECT_EQ(csv(splits).texts(u"Delta"_qs), u"0.000|0.500"_qs);

    answer(splits.mnuVsCar, u"1234"_qs);
    EXPECT_EQ(csv(splits).texts(u"Delta"_qs), u"-0.500|0.000"_qs);
    EXPECT_EQ(csv(splits).texts(u"S1"_qs, 1), u"-0.500|0.000"_qs);
    splits.mnuVsOptimal.click();

    splits.mnuShowSpeed.click();
    EXPECT_EQ(csv(splits).texts(u"Theoretical"_qs), u"72.000|71.642"_qs);
    EXPECT_EQ(csv(splits).texts(u"Delta"_qs), u"0.000|-0.358"_qs);
    EXPECT_EQ(csv(splits).texts(u"S1"_qs, 1), u"0.000|-1.111"_qs);
    splits.mnuShowSpeed.click();

    DeltaPercentage = true;
    ReportsDigits = 2;
    EXPECT_EQ(csv(splits).texts(u"Delta %"_qs), u"0.00|-0.50"_qs);
}

TEST_F(Rankings, aChosenCarIsTheReferenceForLapAndSections)
{
    drive(u"7"_qs, {40'000, 60'000, 1000});
    drive(u"12"_qs, {40'500, 60'000, 1000});
    drive(u"33"_qs, {41'000, 60'000, 1000});
    TF1 &splits = open<TF1>();
    const auto deltas = [this](TF1 &window) {
        return csv(window).texts(u"Delta"_qs) + u' ' + csv(window).texts(u"S1"_qs, 1);
    };
    const QString vs33 = u"-1.000|-0.500|0.000 -1.000|-0.500|0.000"_qs;
    answer(splits.mnuVsCar, u"12"_qs);
    answer(splits.mnuVsCar, u"33"_qs);
    EXPECT_EQ(deltas(splits), vs33);
    answer(splits.mnuVsCar, u"99"_qs);
    EXPECT_EQ(user.asked.last(), u"Could not find Car 99"_qs);
    EXPECT_EQ(deltas(splits), vs33);

    SettingsFile settings(DataFolder + u"layout.ini"_qs);
    splits.SaveSettings(settings);
    TF1 &next = open<TF1>();
    next.LoadSettings(settings);
    next.mnuShowByDrivers.click();
    EXPECT_EQ(deltas(next), vs33);
}

TEST_F(Rankings, lapsCompareAlsoWhenABetterOneWasDrivenBeforeTheFeedWasThere)
{
    drive(u"7"_qs, {40'000, 60'000, 1000});
    TCompetitorInfo &former = drive(u"8"_qs, {39'000, 61'000, 1000});
    former.BestLapTime = 98'000;
    UpdateLapSectionTimes(former, -1);
    TF1 &splits = open<TF1>();
    EXPECT_EQ(csv(splits).texts(u"Theoretical"_qs), u"100.000|"_qs);
    EXPECT_EQ(csv(splits).texts(u"Delta"_qs), u"1.000|"_qs);
}

TEST_F(Rankings, whatHasNoTimeRanksLastAndIsNoReference)
{
    SessionRecord.TimeUnitFactor = 10;
    drive(u"7"_qs, {400'000, 0, 0});
    drive(u"12"_qs, {410'000, 1'200'000, 0});
    TF1 &splits = open<TF1>();
    splits.mnuShowByDrivers.click();
    EXPECT_EQ(csv(splits).texts(u"Nr"_qs), u"12|7"_qs);
    EXPECT_EQ(csv(splits).texts(u"S2"_qs), u"120.000|"_qs);
    EXPECT_EQ(csv(splits).texts(u"Delta"_qs), u"0.000|"_qs);

    splits.mnuSortbyIndividualSections.click();
    EXPECT_EQ(csv(splits).texts(u"S1"_qs, -1), u"7|12"_qs);
    EXPECT_EQ(csv(splits).texts(u"S2"_qs, -1), u"12|"_qs);
}

TEST_F(Rankings, heatMapComparesWithTheLeader)
{
    int number = 0;
    for (const int time : {100'000, 100'300, 103'000, 98'500})
        drive(QString::number(++number), {time, 60'000, 1000});
    for (RankingWindow *window : std::array<RankingWindow *, 2>{&open<TF1>(), &open<TF4>()}) {
        const TStringGrid &grid = window->sgdResults;
        const int column = grid.columnTitled(u"S1"_qs);
        EXPECT_EQ(grid.look(column + 2, 4).background, ColorSessionBest);
        window->mnuHeatMap.click();
        int row = 0;
        for (const Color color : {8388736, 65535, 36095, 65280})
            EXPECT_EQ(grid.look(column, ++row).background, color);
    }
}

TEST_F(Rankings, teamColoursWinInTheSplitsAndTheCarsOwnInTheBestLaps)
{
    constexpr Color Own = 0x123456;
    drive(u"7"_qs, {40'000, 60'000, 1000}).CarColor = Own;
    TeamCarList = u"7"_qs;
    for (const auto &[window, color] :
         {std::pair<RankingWindow *, Color>(&open<TF1>(), TeamCarColor), {&open<TF4>(), Own}}) {
        window->mnuCarColorRows.click();
        EXPECT_EQ(window->sgdResults.look(2, 1).background, color);
        EXPECT_EQ(window->sgdResults.look(5, 1).background, color);
    }
}

TEST_F(Rankings, averageAsksForACountOrAShare)
{
    SessionRecord.ElapsedSeconds = 60;
    TF1 &splits = open<TF1>();
    for (const auto &[text, count, isOn, shown] :
         {std::tuple(u"25%"_qs, 0.25, true, u"Average Best 25% Splits"_qs),
          {u"0"_qs, 0, true, u"Average Best 3 Splits"_qs},
          {u"4"_qs, 4, true, u"Average Best 4 Splits"_qs},
          {u"many"_qs, 4, true, u"Average Best 4 Splits"_qs},
          {u"1"_qs, 1, true, u"Average Best 1 Splits"_qs},
          {u"100%"_qs, AllTimes, true, u"Average Best 100% Splits"_qs},
          {u"-2"_qs, AllTimes, false, u"Best Splits"_qs}}) {
        splits.mnuAverageTimes.setChecked(false);
        splits.mnuBestRollingLap.setChecked(true);
        answer(splits.mnuAverageTimes, text);
        EXPECT_EQ(splits.AverageCount, count);
        EXPECT_EQ(splits.mnuAverageTimes.isChecked(), isOn);
        EXPECT_TRUE(splits.windowTitle().contains(shown)) << qPrintable(splits.windowTitle());
        EXPECT_EQ(splits.mnuIncludeLap.isVisible(), !isOn);
        EXPECT_FALSE(splits.mnuBestRollingLap.isChecked());
    }
    splits.mnuAverageTimes.click();
    EXPECT_FALSE(splits.mnuAverageTimes.isChecked()) << "cancelled";
}

TEST_F(Rankings, aSavedChoiceOfBestsHoldsFromTheStart)
{
    drive(u"7"_qs, {40'000, 60'000, 1000});
    TCompetitorInfo &car = drive(u"7"_qs, {39'000, 90'000, 1000});
    car.LapList[2].LapStatus = u"P"_qs;
    SettingsFile settings(DataFolder + u"saved.ini"_qs);
    settings.setBoolean(u"F1"_qs, u"mnuIgnoreInLapSectionTimes"_qs, true);
    open<TF1>().LoadSettings(settings);
    EXPECT_EQ(car.OptimalLap.SectionTimes[0].SectionTime, 40'000);
}

TEST_F(Rankings, classesAndRatingsFilterWhateverTheirNames)
{
    drive(u"7"_qs, {40'000, 60'000, 1000}, u"Ann"_qs, u"GT-4 Am"_qs);
    drive(u"7"_qs, {41'000, 60'000, 1000}, u"Bob"_qs);
    drive(u"12"_qs, {42'000, 60'000, 1000}, u"Cy"_qs, u"O'Neil [Cup]"_qs);
    setDriverRating(u"Bob"_qs, u"A-B"_qs);
    TF1 &splits = open<TF1>();
    splits.mnuShowByDrivers.click();
    splits.mnuRatings.all.click();
    splits.mnuRatings.findByName(u"mnuA_B"_qs)->click();
    EXPECT_EQ(csv(splits).texts(u"Driver"_qs), u"Ann|Cy"_qs);
    EXPECT_FALSE(
        SettingsFile(DataFolder + u"Drivers.txt"_qs).boolean(u"BestSplits"_qs, u"mnuA_B"_qs, true));

    splits.mnuClasses.findByName(u"mnuGT_4Am"_qs)->click();
    EXPECT_EQ(csv(splits).texts(u"Driver"_qs), u"Cy"_qs);
    splits.mnuClasses.findByCaption(u"O'Neil [Cup]"_qs)->click(); // the last one: all come back
    EXPECT_EQ(csv(splits).texts(u"Driver"_qs), u"Ann|Cy"_qs);
    EXPECT_TRUE(SettingsFile(DataFolder + u"ClassMenus.ini"_qs).boolean(u"F1"_qs, u"mnuGT_4Am"_qs));

    TeamCarIndex = 1;
    EXPECT_EQ(csv(splits).texts(u"Driver"_qs), u"Cy"_qs);
}

TEST_F(Rankings, carsOfAHiddenClassAreNoReference)
{
    drive(u"1"_qs, {30'000, 50'000, 1000}, u"Ann"_qs, u"LMP"_qs);
    drive(u"7"_qs, {40'000, 60'000, 1000}, u"Bob"_qs, u"GT"_qs);
    drive(u"8"_qs, {41'000, 60'000, 1000}, u"Cy"_qs, u"GT"_qs);
    TF1 &splits = open<TF1>();
    TF4 &laps = open<TF4>();
    for (RankingWindow *window : std::array<RankingWindow *, 2>{&splits, &laps})
        window->mnuClasses.findByCaption(u"LMP"_qs)->click();
    for (MenuItem *reference : {&splits.mnuVsP1, &splits.mnuVsOptimal}) {
        reference->click();
        reference->click();
        EXPECT_TRUE(reference->isChecked());
        EXPECT_EQ(csv(splits).texts(u"Delta"_qs), u"0.000|1.000"_qs) << qPrintable(reference->name);
    }
    for (const auto &runType : {u"R"_qs, u"P"_qs}) {
        SessionRecord.RunType = runType;
        EXPECT_EQ(csv(laps).texts(u"P"_qs), u"2|3"_qs);
        EXPECT_EQ(csv(laps).texts(u"Delta"_qs), u"|1.000"_qs);
        EXPECT_EQ(csv(laps).texts(u"S1"_qs, 1), u"0.000|1.000"_qs);
    }
    TeamCarIndex = 1; // "Exclude Other Classes" is checked from the start
    EXPECT_EQ(csv(laps).texts(u"P"_qs), u"1|2"_qs);
    TeamCarIndex = -1;
    CompetitorList[2].Selected = true;
    splits.mnuShowAll.click();
    EXPECT_EQ(csv(splits).texts(u"Delta"_qs), u"0.000"_qs) << "marked alone";
    EXPECT_EQ(csv(splits).texts(u"S1"_qs, 1), u"0.000"_qs);
    laps.mnuShowAll.click();
    EXPECT_EQ(csv(laps).texts(u"Delta"_qs) + csv(laps).texts(u"S1"_qs, 1), u"0.000"_qs);
}

TEST_F(Rankings, trapsShowSpeedsAndSortByTwoTitles)
{
    drive(u"1"_qs, {42'000, 60'000, 2000}, {}, u"B"_qs);
    drive(u"2"_qs, {40'000, 60'000, 0}, {}, u"A"_qs);
    drive(u"3"_qs, {41'000, 60'000, 1000}, {}, u"A"_qs);
    TF2 &traps = open<TF2>();
    EXPECT_EQ(csv(traps).texts(u"P"_qs), u"1|2|3"_qs) << "overall, as we have no class";
    EXPECT_EQ(csv(traps).texts(u"SP"_qs), u"67.108||134.216"_qs);
    SessionRecord.MetricUnits = true;
    EXPECT_EQ(csv(traps).texts(u"SP"_qs), u"108.000||216.000"_qs);
    EXPECT_EQ(csv(traps).texts(u"Delta"_qs), u"-108.000||0.000"_qs);

    for (const auto &[title, order] : {std::pair(u"Best Time"_qs, u"2|3|1"_qs),
                                       {u"Best Time"_qs, u"1|3|2"_qs},
                                       {u"Class"_qs, u"3|2|1"_qs},
                                       {u"R"_qs, u"3|1|2"_qs},
                                       {u"Delta"_qs, u"1|3|2"_qs}}) {
        sortBy(traps, title);
        EXPECT_EQ(csv(traps).texts(u"Nr"_qs), order) << qPrintable(title);
    }
    traps.mnuSortByTime.click();
    EXPECT_EQ(csv(traps).texts(u"TopSpeed"_qs), u"216.000|108.000|"_qs);
}

TEST_F(Rankings, bestLapsCompareWithTheReferenceLapInAnyOrder)
{
    drive(u"7"_qs, {40'000, 60'000, 1000});
    drive(u"1234"_qs, {39'000, 62'000, 1000});
    TF4 &laps = open<TF4>();
    EXPECT_EQ(csv(laps).texts(u"Delta"_qs), u"|1.000"_qs);
    EXPECT_EQ(csv(laps).texts(u"S1"_qs, 1), u"0.000|-1.000"_qs);
    laps.mnuDeltavsBestSectionTime.click();
    EXPECT_EQ(csv(laps).texts(u"S1"_qs, 1), u"1.000|0.000"_qs);

    CompetitorList[0].LapList[1] = {}; // as after a late start of the program
    EXPECT_EQ(csv(laps).texts(u"Delta"_qs), u"|1.000"_qs);
    CompetitorList[0].Driver = u"Bob"_qs;
    EXPECT_EQ(csv(laps).texts(u"Driver"_qs), u"Bob|Ann"_qs);
    CompetitorList[0].TeamDrivers.resize(2);
    EXPECT_EQ(csv(laps).texts(u"Driver"_qs), u"|Ann"_qs) << "he may have come later";

    DeltaPercentage = true;
    sortBy(laps, u"P"_qs);
    EXPECT_EQ(csv(laps).texts(u"No"_qs), u"1234|7"_qs);
    EXPECT_EQ(csv(laps).texts(u"Delta %"_qs), u"-1.000|"_qs);

    CompetitorList[0].LapList[1].LapTime = 100'000;
    drive(u"7"_qs, {40'000, 62'500, 1000});
    TrackRecord.SplitSectionCount = 1;
    EXPECT_EQ(csv(laps).texts(u"± FLT"_qs), u"|2.500"_qs);
    CompetitorList[0].LapList[1] = {};
    EXPECT_EQ(csv(laps).texts(u"± FLT"_qs), u"|2.500"_qs);
    laps.sgdResults.onMouseDown(2, 2, Qt::RightButton);
    laps.mnuInvalidateFastLap.click();
    EXPECT_TRUE(user.asked.value(0).contains(u"Car #7 is not among"_qs));

    TowFilter = true;
    SessionRecord.ElapsedSeconds = 60;
    laps.refresh();
    EXPECT_EQ(laps.windowTitle(), u"F4 - Best Non-Tow Lap Analysis (7.00 ) [P1 at 1:00.000]"_qs);
}

TEST_F(Rankings, bestLapsOfDriversCompareWithTheFastestForLapAndSections)
{
    SessionRecord.RunType = u"R"_qs;
    drive(u"7"_qs, {40'000, 61'000, 1000}, u"Ann"_qs, u"GT"_qs);
    drive(u"8"_qs, {41'000, 58'000, 1000}, u"Bob"_qs, u"GT"_qs);
    TeamCarIndex = 0;
    TF4 &laps = open<TF4>();
    laps.mnuShowByDrivers.click();
    EXPECT_EQ(csv(laps).texts(u"No"_qs), u"8|7"_qs);
    EXPECT_EQ(csv(laps).texts(u"Delta"_qs), u"|2.000"_qs);
    EXPECT_EQ(csv(laps).texts(u"S1"_qs, 1), u"0.000|-1.000"_qs);
}

TEST_F(Rankings, bestLapsTellWhoIsFasterThanTheLeaderAndAtWhichPace)
{
    SessionRecord.RunType = u"R"_qs;
    for (const int time : {90'000, 91'000, 60'000, 140'000, 91'000, 93'000})
        drive(u"7"_qs, {time, 10'000, 1000}, u"Ann"_qs, u"GT"_qs);
    drive(u"8"_qs, {58'500, 10'000, 1000}, u"Bob"_qs, u"GT"_qs);
    for (TLapTimes &lap : CompetitorList[0].LapList)
        lap.TrackStatus = u"G"_qs;
    TeamCarIndex = 0;
    TF4 &laps = open<TF4>();
    EXPECT_EQ(csv(laps).texts(u"Delta"_qs), u"|-1.500"_qs);
    TrackRecord.SplitSectionCount = 1;
    EXPECT_EQ(csv(laps).texts(u"Average"_qs), u"93.750|"_qs) << "without start and stop";
}

TEST_F(Rankings, rowsOutOfViewAreUpToDateInPrintsAndFiles)
{
    constexpr int Cars = 200;
    for (int car = 1; car <= Cars; ++car)
        drive(QString::number(car), {40'000 + car, 60'000, 1000});
    TF1 &splits = open<TF1>();
    ASSERT_LT(splits.sgdResults.visibleRowCount(), Cars - 1);
    drive(QString::number(Cars), {39'000, 60'000, 1000});
    splits.refresh();
    const CellView best = splits.sgdResults.cell(splits.sgdResults.columnTitled(u"S1"_qs), Cars);
    EXPECT_EQ(best.text, u"39.000"_qs);
    EXPECT_EQ(best.look.background, ColorSessionBest);
    EXPECT_TRUE(csv(splits).texts(u"S1"_qs).endsWith(u"|39.000"));
}

TEST_F(Rankings, hiddenColumnsStayHiddenAndCopiesShowAliases)
{
    drive(u"7"_qs, {40'000, 60'000, 1000});
    TF1 &splits = open<TF1>();
    splits.mnuHideDeltas.click();
    splits.sgdResults.onMouseDown(3, 1, Qt::RightButton);
    splits.mnuHideColumn.click();
    UseAlternateSectionNames = true;
    drive(u"12"_qs, {41'000, 60'000, 1000}, u"Bob"_qs, u"A class with a long name"_qs);
    splits.refresh();
    splits.mnuCopyToClipboard.click();
    EXPECT_EQ(QGuiApplication::clipboard()->text().section(u'\r', 0, 0),
              u"Pos\tNr\tDriver\tTheoretical\tDelta\tFL-OL\tS1 alias\tR1\tS2 alias\tR2\tEngine"_qs);
    splits.mnuShowAllColumns.click();
    EXPECT_EQ(csv(splits).rows[0].join(u' '),
              u"Pos Nr Class Driver Theoretical Delta FL-OL S1 alias Delta R1 S2 alias Delta R2 "
              "Engine"_qs);
}

TEST_F(Rankings, theDatabaseMergesItsSessionsAndLeavesOutDeletedLaps)
{
    drive(u"7"_qs, {40'000, 60'000, 1000});
    for (const auto &[session, number, time] : {std::tuple(u"P0"_qs, u"7"_qs, 39'000),
                                                {u"P1"_qs, u"7"_qs, 40'000},
                                                {u"P0"_qs, u"O'9"_qs, 41'000}}) {
        CompetitorsTable.insert(
            {{"SessionCode", session}, {"Number", number}, {"Class", u"GT"}, {"Engine", u"V8"}});
        SessionLogTable.insert({{"SessionCode", session},
                                {"Number", number},
                                {"Class", u"GT"},
                                {"Laps", 1},
                                {"LapTime", time + 60'000}});
        SectionLogTable.insert({{"SessionCode", session},
                                {"Number", number},
                                {"Lap", 1},
                                {"Section", u"S1"},
                                {"SectionTime", time},
                                {"TrackStatus", u"G"}});
    }
    TF1 &splits = open<TF1>();
    TF4 &laps = open<TF4>();
    splits.mnuUseDatabase.click();
    laps.mnuUseDatabase.click();
    answer(splits.mnuAverageTimes, u"2"_qs);
    EXPECT_EQ(csv(splits).texts(u"S1"_qs), u"39.500|41.000"_qs);
    EXPECT_EQ(csv(laps).texts(u"S1"_qs), u"39.000|41.000"_qs);

    CompetitorList[0].Selected = true;
    splits.mnuShowAll.click();
    answer(splits.mnuVsCar, u"O'9"_qs);
    EXPECT_EQ(csv(splits).texts(u"S1"_qs, 1), u"-1.500"_qs) << "against a car that isn't listed";
    splits.mnuShowAll.click();

    CompetitorList[0].LastName = u"Lee"_qs; // told after the laps
    splits.mnuShowByDrivers.click();
    EXPECT_EQ(csv(splits).texts(u"S1"_qs), u"39.500|41.000"_qs);
    EXPECT_EQ(csv(splits).texts(u"Driver"_qs), u"Lee|"_qs);
    EXPECT_EQ(csv(splits).texts(u"Engine"_qs), u"V8|V8"_qs);
    SessionLogTable.insert({{"SessionCode", u"P1"_qs},
                            {"Number", u"7"_qs},
                            {"Class", u"GT"},
                            {"Driver", u"Ann"},
                            {"Laps", 2},
                            {"LapTime", 101'000}});
    EXPECT_EQ(csv(splits).texts(u"Driver"_qs), u"Ann|"_qs) << "not whoever drove before";
    splits.mnuShowByDrivers.click();

    splits.mnuUseDatabase.click();
    EXPECT_EQ(csv(splits).texts(u"S1"_qs).section(u'|', 0, 0), u"40.000"_qs) << "of this session";
    splits.mnuUseDatabase.click();

    SessionLogTable.update(1, {{"Status", u"DELETED"}});
    LapChanged(1);
    EXPECT_EQ(csv(laps).texts(u"S1"_qs), u"40.000|41.000"_qs);
    SectionLogTable.clear();
    EXPECT_EQ(csv(splits).texts(u"S1"_qs), u"|"_qs);
}

TEST_F(Rankings, withTheTowFilterALapIsStruckAsTowed)
{
    drive(u"7"_qs, {50'000, 60'000, 1000}); // out of the pits
    drive(u"7"_qs, {40'000, 60'000, 1000});
    TCompetitorInfo &car = drive(u"7"_qs, {41'000, 60'000, 1000});
    car.LapList[2].MinGapOnStraights = car.LapList[3].MinGapOnStraights = 7001;
    car.BestValidLapNumber = 2;
    TowFilter = true;
    TF4 &laps = open<TF4>();
    laps.sgdResults.onMouseDown(2, 1, Qt::RightButton);
    user.answers = {Answer::Yes};
    laps.mnuInvalidateFastLap.click();
    EXPECT_EQ(user.asked, QStringList{u"Invalidate Lap #2 for Car #7?"_qs});
    EXPECT_EQ(csv(laps).texts(u"FL"_qs), u"3"_qs);
    EXPECT_EQ(car.BestLapNumber, 2);
    laps.mnuResetInvalidatedLaps.click();
    EXPECT_EQ(csv(laps).texts(u"FL"_qs), u"2"_qs);
}

TEST_F(Rankings, withTheTowFilterCarsGoByTheirLapsWithoutOne)
{
    for (const auto &[number, towed, alone] :
         {std::tuple(u"7"_qs, 40'000, 45'000), {u"8"_qs, 41'000, 43'000}}) {
        drive(number, {50'000, 60'000, 1000}, u"Ann"_qs, u"GT"_qs);
        drive(number, {towed, 60'000, 1000});
        TCompetitorInfo &car = drive(number, {alone, 60'000, 1000});
        car.LapList[3].MinGapOnStraights = 7001;
        FindBestValidLap(car);
    }
    TowFilter = true;
    TF4 &laps = open<TF4>();
    for (const bool inClass : {false, true}) {
        laps.mnuExcludeOtherClasses.setChecked(inClass);
        EXPECT_EQ(csv(laps).texts(u"No"_qs), u"8|7"_qs);
        EXPECT_EQ(csv(laps).texts(u"P"_qs), u"1|2"_qs);
        EXPECT_EQ(csv(laps).texts(u"Delta"_qs), u"|2.000"_qs);
    }
}

} // namespace
