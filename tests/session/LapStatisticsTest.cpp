#include "LapStatistics.h"

#include "BestTimes.h"
#include "Cars.h"
#include "Colors.h"
#include "Derived.h"
#include "LapCharts.h"
#include "Laps.h"
#include "ModelSettings.h"
#include "Palette.h"
#include "Printing.h"

#include <gtest/gtest.h>

namespace {

class LapStatistics : public testing::Test
{
protected:
    void SetUp() override
    {
        ResetModel();
        SessionRecord.TimeUnitFactor = 1;
        TowThreshold = 2s;
        for (const char *line : {"SF", "T1", "SP"})
            TrackRecord.TimeLines.append().Name = line;
        TrackRecord.ControlLine = u"SF"_qs;
    }

    static void addSection(const QString &name, const QString &type, qint32 shortest = 0)
    {
        TSectionData &section = TrackRecord.Sections.append();
        section.Name = name;
        section.SectionType = type;
        ShortestSectionTimes.append().SectionTime = shortest;
    }
};

/// A lap from its section times; the car ahead is out of sight.
TLapTimes &addLap(TCompetitorInfo &car, const std::vector<qint32> &sections)
{
    if (car.LapList.isEmpty())
        car.LapList.append();
    TLapTimes &lap = car.LapList.append();
    lap.LapNumber = car.Laps = car.LapList.size() - 1;
    lap.LapStatus = u"T"_qs;
    lap.TrackStatus = u"G"_qs;
    lap.GapOnTrack = 30000;
    lap.Crossings.resize(TrackRecord.TimeLines.size());
    for (const qint32 time : sections) {
        TSectionTimes &section = lap.SectionTimes.append();
        section.SectionTime = time;
        section.GapOnTrack = 30000;
        lap.LapTime += time;
    }
    car.LastLapTime = lap.LapTime;
    if (car.BestLapTime == 0 || lap.LapTime < car.BestLapTime) {
        car.BestLapTime = lap.LapTime;
        car.BestLapNumber = lap.LapNumber;
        car.BestLap = lap;
    }
    return lap;
}

/// "20 30": the times of a lap's sections, or their places.
QString held(const TLapTimes &lap, qint32 TSectionTimes::*value)
{
    QStringList texts;
    for (const TSectionTimes &section : lap.SectionTimes)
        texts += QString::number(section.*value);
    return texts.join(u' ');
}

} // namespace

TEST_F(LapStatistics, averageFollowsCorrections)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    for (const qint32 time : {100'000, 90'000, 90'001, 3'599'999})
        addLap(car, {time});
    LapChanged(4);
    Ensure(Derived::LapAverages);
    EXPECT_EQ(car.AverageLapTime, 90'000); // of 90000.5, ties go to the even number
    car.LapList[2].LapTime = 92'001;
    LapChanged(2);
    Ensure(Derived::LapAverages);
    EXPECT_EQ(car.AverageLapTime, 91'001);
}

TEST_F(LapStatistics, averageLeavesOutWhatIsSlowForTheClass)
{
    for (const int factor : {1, 10}) {
        CompetitorList.clear();
        SessionRecord.TimeUnitFactor = factor;
        TCompetitorInfo &car = addCar(u"7"_qs);
        for (const qint32 seconds : {150, 150, 160, 224, 224, 225, 225})
            addLap(car, {seconds * 1000 * factor});
        LapChanged(4);
        Ensure(Derived::LapAverages);
        EXPECT_EQ(car.AverageLapTime, 181'600 * factor);
    }
}

TEST_F(LapStatistics, bestValidLapIsNeitherTowedNorStruck)
{
    addSection(u"S1"_qs, u"S"_qs);
    addSection(u"PIT"_qs, u"P"_qs);
    TCompetitorInfo &car = addCar(u"7"_qs);
    const auto best = [&](bool towFilter) {
        TowFilter = towFilter;
        RecalculateBestTimes();
        return QString("%1 %2 %3")
            .arg(car.BestValidLapNumber)
            .arg(car.BestValidLapTime)
            .arg(car.BestLapTime);
    };
    addLap(car, {95000}); // out of the pits
    addLap(car, {91000});
    addLap(car, {90000}).Crossings[1].GapOnTrack = 2000; // not more than the threshold
    addLap(car, {89000}).Struck = quint8(Strike::ByUser);
    addLap(car, {91000}).Crossings[2].GapOnTrack = 500; // not at a line that counts
    addLap(car, {88000}).Struck = quint8(Strike::AsTowed);
    TLapTimes &intoPits = addLap(car, {95000, 0});
    intoPits.LapStatus = u"P"_qs;
    intoPits.SectionTimes[1].GapOnTrack = 100;
    addLap(car, {95000});
    car.BestLapNumber = 5; // as the feed counts after a penalty of one lap
    EXPECT_EQ(best(false), u"5 91000 88000"_qs) << "of equal laps the later one";
    EXPECT_EQ(car.BestValidLap.LapNumber, 5);
    EXPECT_EQ(car.LapList[5].MinimumGap, 500);
    EXPECT_EQ(car.LapList[7].MinimumGap, 30000) << "nobody tows in the pit lane";
    const PooledText flag = std::exchange(car.LapList[5].TrackStatus, PooledText(u"Y"_qs));
    EXPECT_EQ(best(false), u"2 91000 88000"_qs) << "nobody is fast behind a safety car";
    car.LapList[5].TrackStatus = flag;

    // The crossing that ends lap 5 lies in lap 6.
    car.LapList[6].Crossings[0].GapOnTrack = 1500;
    EXPECT_EQ(best(true), u"2 91000 88000"_qs);
    TowTimeLines.clear(); // every line counts
    car.LapList[2].Crossings[2].GapOnTrack = 1500;
    EXPECT_EQ(best(true), u"0 0 88000"_qs) << "the filter leaves the best lap alone";
    EXPECT_EQ(BestValidLapOrder.size(), 2);
}

TEST_F(LapStatistics, optimalLapNeedsEverySectionThatCounts)
{
    addSection(u"S1"_qs, u"S"_qs, 15000);
    addSection(u"S2"_qs, u"S"_qs);
    addSection(u"TRAP"_qs, u"T"_qs);
    TCompetitorInfo &car = addCar(u"7"_qs);
    addLap(car, {20000, 0, 1000}).SectionTimes[0].GapOnTrack = 1000;
    addLap(car, {14000, 0, 900}); // faster than a car can be
    addLap(car, {21000, 0, 0});
    TCompetitorInfo &other = addCar(u"8"_qs);
    addLap(other, {20500, 30000, 0});
    car.BestLapTime = other.BestLapTime = 60000; // with the sections that were missed

    RecalculateBestTimes();
    EXPECT_EQ(held(car.OptimalLap, &TSectionTimes::SectionTime), u"20000 3600000 900"_qs);
    EXPECT_EQ(car.OptimalLap.LapTime, 0);
    EXPECT_EQ(SessionOptimalLap.LapTime, 50000);
    EXPECT_EQ(SessionOptimalLap.SectionTimes[0].Section, u"7"_qs);
    EXPECT_EQ(SessionOptimalLap.SectionTimes[1].Section, u"8"_qs);

    TowFilter = true;
    BestTimesFollowOptions();
    EXPECT_EQ(held(car.OptimalLap, &TSectionTimes::SectionTime), u"21000 3600000 900"_qs);
    EXPECT_EQ(SessionOptimalLap.LapTime, 50500);
}

TEST_F(LapStatistics, noOptimalLapIsSlowerThanABestLapThatNobodySaw)
{
    addSection(u"S1"_qs, u"S"_qs);
    addSection(u"S2"_qs, u"S"_qs);
    TCompetitorInfo &car = addCar(u"7"_qs);
    addLap(car, {20000, 31000});
    car.BestLapTime = 50000; // told when the program joined
    car.BestLapNumber = 9;
    RecalculateBestTimes();
    EXPECT_EQ(car.OptimalLap.LapTime, 0);
    EXPECT_EQ(SessionOptimalLap.LapTime, 0);
    addLap(car, {20500, 29000});
    RecalculateBestTimes();
    EXPECT_EQ(car.OptimalLap.LapTime, 49000);
    EXPECT_EQ(SessionOptimalLap.LapTime, 49000);
}

TEST_F(LapStatistics, placesInSectionsStayOutOfTheLaps)
{
    addSection(u"S1"_qs, u"S"_qs);
    addSection(u"S2"_qs, u"S"_qs);
    TCompetitorInfo &car = addCar(u"7"_qs);
    addLap(car, {20000, 30000}).SectionTimes[0].TrackPosition = 17;
    addCar(u"8"_qs);
    TCompetitorInfo &fast = addCar(u"9"_qs);
    addLap(fast, {19000});
    fast.LapList[1].SectionTimes.growTo(2); // comes when the lap has already been counted
    fast.LapList[1].SectionTimes[1].SectionTime = 30000;
    UpdateBestSections();
    EXPECT_EQ(held(car.BestLap, &TSectionTimes::TrackPosition), u"2 1"_qs);
    EXPECT_EQ(held(fast.BestLap, &TSectionTimes::TrackPosition), u"1 2"_qs);
    EXPECT_EQ(held(CompetitorList[1].BestLap, &TSectionTimes::TrackPosition), u"3 3"_qs);
    EXPECT_EQ(held(CompetitorList[1].BestLap, &TSectionTimes::SectionTime), u"0 0"_qs);
    EXPECT_EQ(car.BestLap.Position, 2);
    EXPECT_EQ(car.LapList[1].SectionTimes[0].TrackPosition, 17);
}

TEST_F(LapStatistics, sectionsRankByTheirLoss)
{
    struct Section
    {
        const char *name, *type;
        qint32 time, loss;
    };
    // "S2" gives way to all others that count, for there is a part of it.
    const Section sections[] = {{"S1", "S", 20000, 100},  {"S2", "S", 30000, 500},
                                {"S2A", "S", 10000, 200}, {"TRAP", "T", 2000, 900},
                                {"S3", "S", 40000, 150},  {"C1", "C", 5000, 25},
                                {"C2", "C", 12000, 30}};
    TLapTimes lap, other, delta;
    for (const Section &section : sections) {
        addSection(section.name, section.type);
        lap.SectionTimes.append().SectionTime = section.time;
        other.SectionTimes.append().SectionTime = section.time - section.loss;
    }
    lap.LapTime = 100950;
    other.LapTime = 100000;
    CompareLapSections(delta, lap, other, false);
    EXPECT_EQ(held(delta, &TSectionTimes::SectionTime), u"100 500 200 900 150 25 30"_qs);
    EXPECT_EQ(held(delta, &TSectionTimes::TrackPosition), u"4 3 1 5 2 2 1"_qs);
    EXPECT_EQ(delta.LapTime, 950);
    EXPECT_EQ(delta.SectionTimes[2].Section, u"S2A"_qs);
    CompareLapSections(delta, lap, other, true);
    EXPECT_EQ(held(delta, &TSectionTimes::TrackPosition), u"3 2 1 5 4 1 2"_qs);

    // What one of them lacks is no difference.
    lap.SectionTimes[0].SectionTime = 0;
    other.SectionTimes[2].SectionTime = 3600000;
    other.SectionTimes.resize(5);
    other.LapTime = 0;
    CompareLapSections(delta, lap, other, false);
    EXPECT_EQ(held(delta, &TSectionTimes::SectionTime), u"0 500 0 900 150 0 0"_qs);
    EXPECT_EQ(held(delta, &TSectionTimes::TrackPosition), u"4 3 2 5 1 1 2"_qs);
    EXPECT_EQ(delta.LapTime, 0);
    EXPECT_EQ(other.SectionTimes.size(), 5);
}

TEST_F(LapStatistics, carsCompareWithTheRightOne)
{
    addSection(u"S1"_qs, u"S"_qs);
    for (const QString &name : {u"GT"_qs, u"LMP"_qs})
        ClassList.append().Name = name;
    TCompetitorInfo &car = addCar(u"7"_qs, u"GT"_qs);
    addLap(car, {100});
    addLap(addCar(u"8"_qs, u"GT"_qs), {90});
    addLap(addCar(u"9"_qs, u"LMP"_qs), {70});
    addLap(addCar(u"10"_qs, u"LMP"_qs), {60});
    for (TCompetitorInfo &each : CompetitorList)
        each.OverallBestTime = each.BestLapTime;
    LiveOrder = {{}, {2, 0}, {1, 0}, {0, 0}, {3, 0}};
    RecalculateBestTimes();

    struct Case
    {
        const char16_t *runType;
        bool withinClass;
        int toBestLap, toOptimal;
    };
    for (const Case &test :
         {Case{u"R", false, 40, 40}, {u"Q", false, 30, 40}, {u"R", true, 10, 10}}) {
        SessionRecord.RunType = QString::fromUtf16(test.runType);
        CompareWithClassLeader = test.withinClass;
        TeamCarIndex = 1;
        MarkChanged(Derived::BestTimes);
        MarkChanged(Derived::ClassLeaders);
        RecalculateBestLaps();
        EXPECT_EQ(car.BestLapDelta.LapTime, test.toBestLap);
        EXPECT_EQ(car.OptimalLapDeltaToBest.SectionTimes[0].SectionTime, test.toOptimal);
    }
}

TEST_F(LapStatistics, calculatedQualifyingRun)
{
    SessionRecord.QualifyingLaps = 3;
    TCompetitorInfo &car = addCar(u"7"_qs);
    for (const qint32 time : {70, 70, 90, 80, 81, 82, 79, 95, 60, 61})
        addLap(car, {time});
    car.LapList[3].LapStatus = u"P"_qs;
    car.LapList[9].GapOnTrack = 2000; // towed
    CalcBestRollingAverage(car);
    EXPECT_EQ(car.QualifyingTime, 242); // laps 5 to 7, as fast as no other three
    EXPECT_EQ(car.BestRunStart, 5);
    EXPECT_EQ(car.QualifyingLaps, 3);
    EXPECT_EQ(car.QualifyingStatus, u"Calc."_qs);
    ASSERT_EQ(car.QualifyingLapList.size(), 4);
    EXPECT_EQ(car.QualifyingLapList[0].LapNumber, 4);
    EXPECT_EQ(car.QualifyingLapList[3].LapNumber, 7);

    TCompetitorInfo &slow = addCar(u"8"_qs);
    for (const qint32 time : {70, 70})
        addLap(slow, {time});
    CalcBestRollingAverage(slow);
    EXPECT_EQ(slow.QualifyingTime, 0);
    EXPECT_EQ(slow.QualifyingStatus, u"N/A"_qs);
    addLap(slow, {71});
    CalcBestRollingAverage(slow);
    EXPECT_EQ(slow.QualifyingTime, 211) << "the run may end with the last lap";
    addLap(slow, {80});
    slow.QualifyingTime = 0;
    CalcBestRollingAverage(slow);
    EXPECT_EQ(slow.QualifyingTime, 211) << "or before it";
    EXPECT_EQ(slow.QualifyingStatus, u"Calc."_qs);
}

TEST_F(LapStatistics, qualifyingOrder)
{
    SessionRecord.QualifyingLaps = 4;
    struct Case
    {
        const char16_t *number;
        int position, laps, time;
    };
    for (const Case &test : {Case{u"1", 5, 2, 0},
                             {u"P1", 9, 4, 10},
                             {u"2", 3, 4, 170},
                             {u"3", 6, 4, 160},
                             {u"4", 1, 1, 90},
                             {u"5", 2, 4, 170}}) {
        TCompetitorInfo &car = addCar(QString::fromUtf16(test.number));
        car.Position = test.position;
        car.QualifyingLaps = test.laps;
        car.QualifyingTime = test.time;
    }
    CompetitorList[0].OverallBestTime = 90;
    TCompetitorInfo &idle = addCar(u"6"_qs);
    idle.ElapsedTime = -1;
    idle.Status = u"IN PIT"_qs;
    MarkChanged(Derived::BestTimes);
    UpdateQualifyingPositions();
    EXPECT_EQ(numbers(QualifyingOrder), u"3 5 2 4 1 P1 6"_qs);
    Ensure(Derived::BestTimes);
    EXPECT_EQ(numbers(BestTimeOrder), u"3 5 2 4 1 P1 6"_qs);
    EXPECT_EQ(BestTimeOrder[4].Lap, 1);
    EXPECT_EQ(CompetitorList[0].QualifyingPosition, 5);
}

TEST_F(LapStatistics, palette)
{
    BuildColorPalette(99, 0, 0, 1);
    ASSERT_EQ(Palette.size(), 99);
    EXPECT_EQ(Palette[0], HSLToColor(0.618034F, 1, 0.3F));
    EXPECT_EQ(Palette[1], HSLToColor(0.236068F, 1, 0.3F));
    EXPECT_NEAR(ColorBrightness(Palette[13]), ColorBrightness(HSLToColor(0.652476F, 1, 0.4F)), 1);
    EXPECT_EQ(Palette[98], HSLToColor(0.185366F, 1, 0.45F));
    BuildColorPalette(1, 0.5F, 0.25F, 0.5F);
    EXPECT_EQ(Palette[0], HSLToColor(0.5F, 0.5F, 0.25F));
}
