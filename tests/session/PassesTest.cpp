#include "Passes.h"
#include "Cars.h"
#include "CrossingLog.h"
#include "DateTimes.h"
#include "Derived.h"
#include "FlagStamps.h"
#include "LapCharts.h"
#include "LapStatistics.h"
#include "Printing.h"
#include "Registry.h"
#include "StalledCars.h"
#include "StoreFixture.h"

namespace {

/// A track with the lines SF, T1 and T2, and a pit lane at the end.
class Passes : public StoreTest
{
protected:
    void SetUp() override
    {
        ResetModel();
        StoreTest::SetUp();
        ASSERT_TRUE(OpenSessionDatabase(u"session.abs"_qs, true));
        setClockForTests(46000);
        for (const char *name : {"SF", "T1", "T2", "PIN"})
            TrackRecord.TimeLines.append().Name = QString::fromLatin1(name);
        TrackRecord.TimeLines.last().IsPitLine = true;
        for (const auto &[start, end] : {std::pair{"SF", "T1"}, {"T1", "T2"}, {"T2", "SF"}}) {
            TSectionData &section = TrackRecord.Sections.append();
            section.StartLine = QString::fromLatin1(start);
            section.EndLine = QString::fromLatin1(end);
        }
        SessionRecord.TimeUnitFactor = 1;
        SessionRecord.Decimals = 3;
        SessionRecord.SessionCode = u"R1"_qs;
    }
    void TearDown() override
    {
        StoreTest::TearDown();
        setClockForTests();
    }

    static void cross(TCompetitorInfo &car, int lap, int line, qint64 time,
                      const QString &flag = u"G"_qs)
    {
        car.CurrentLap = lap;
        car.LapList.growTo(lap + 1);
        car.LapList[lap].Crossings.growTo(TrackRecord.TimeLines.size());
        TCrossingInfo &crossing = car.LapList[lap].Crossings[line];
        crossing.TimeLine = TrackRecord.TimeLines[line].Name;
        crossing.ElapsedTime = time;
        crossing.TrackStatus = flag;
    }
    static void saveCrossings()
    {
        for (CrossingLogWriter writer; writer.step();) {
        }
    }
};

} // namespace

TEST_F(Passes, areCountedBetweenTwoLines)
{
    struct Other
    {
        const char *number;
        qint64 atT1, atT2;
        const char *flag;
        int passes;
    };
    constexpr Other others[] = {{"1", 110, 250, "G", 1}, // came later and was gone earlier
                                {"2", 90, 250, "G", 0}, // was ahead all the time
                                {"3", 110, 310, "G", 0}, // stayed behind
                                {"4", 100, 250, "G", 0}, // came at the same time
                                {"5", 110, 300, "G", 0}, // left at the same time
                                {"6", 120, 260, "Y", 0},
                                {"7", 280, 110, "G", 0}}; // ahead, and nearly a lap further
    TCompetitorInfo &slow = addCar(u"77"_qs);
    cross(slow, 1, 1, 100);
    cross(slow, 1, 2, 300);
    cross(slow, 1, 3, 400); // into the pits, where cars drive past
    cross(slow, 2, 0, 900);
    for (const Other &other : others) {
        TCompetitorInfo &car = addCar(QString::fromLatin1(other.number));
        cross(car, 1, 1, other.atT1);
        cross(car, 1, 2, other.atT2, QString::fromLatin1(other.flag));
        cross(car, 2, 0, 500);
    }
    QString announced;
    host().announce = [&announced](const QString &text) { announced = text; };
    for (int time = 0; time < 2; ++time)
        RecalculatePasses();
    EXPECT_EQ(slow.LapList[1].TimesPassed, 1);
    EXPECT_EQ(slow.LapList[1].SectionTimes[1].TimesPassed, 1);
    EXPECT_EQ(slow.LapList[2].TimesPassed, 0);
    for (const Other &other : others) {
        const TLapTimes &lap =
            CompetitorList[FindOrAddCompetitor(QString::fromLatin1(other.number))].LapList[1];
        EXPECT_EQ(lap.Passes, other.passes) << other.number;
        EXPECT_EQ(lap.SectionTimes.has(1) ? lap.SectionTimes[1].Passes : 0, other.passes);
    }
    EXPECT_EQ(announced, u"Recalculate Passes (17 iterations) took 0.000 s."_qs);
}

TEST_F(Passes, areNotCountedUnderARedFlagOfEitherFeed)
{
    TCompetitorInfo &slow = addCar(u"77"_qs);
    TCompetitorInfo &fast = addCar(u"1"_qs);
    for (const QString &flag : {u"G"_qs, u"R"_qs, u"Red"_qs}) {
        cross(slow, 1, 1, 100);
        cross(slow, 1, 2, 300, flag);
        cross(fast, 1, 1, 110);
        cross(fast, 1, 2, 250, flag);
        RecalculatePasses();
        EXPECT_EQ(fast.LapList[1].Passes, flag == u"G" ? 1 : 0) << qPrintable(flag);
    }
}

TEST_F(Passes, flagPeriodsAreStampedOnLapsCrossingsAndRows)
{
    for (const auto &[flag, start] : {std::pair{"G", 0}, {"Y", 150}, {"Checkered", 250}}) {
        TFlagInfo &period = FlagPeriods.append();
        period.TrackStatus = QString::fromLatin1(flag);
        period.StartTime = start * 1000;
    }
    TCompetitorInfo &car = addCar(u"7"_qs);
    for (const qint64 time : {100, 200, 300})
        cross(car, 1, int(time / 100) - 1, time * 1000, u"U"_qs);
    car.LapList[1].ElapsedTime = 190000;
    saveCrossings();
    LineCrossingLogTable.insert(
        {{"SessionCode", u"other"}, {"ElapsedTime", 200000}, {"TrackStatus", u"U"}});

    ApplyFlagPeriodsToCrossings();
    const TLapTimes &lap = car.LapList[1];
    EXPECT_EQ(lap.TrackStatus, u"Y"_qs);
    EXPECT_EQ(lap.Crossings[0].TrackStatus, u"G"_qs);
    EXPECT_EQ(lap.Crossings[1].TrackStatus, u"Y"_qs);
    EXPECT_EQ(lap.Crossings[2].TrackStatus, u"K"_qs);
    QString stored;
    for (Query rows = LineCrossingLogTable.select(u"ORDER BY IDX"_qs); rows.next();)
        stored += rows.text("TrackStatus");
    EXPECT_EQ(stored, u"GYKU"_qs);
}

TEST_F(Passes, lapsLearnWhereTheirLeadersWere)
{
    FindOrAddClass(u"GT"_qs, true);
    FindOrAddClass(u"LMP"_qs, true);
    // Elapsed time at the end of laps 1, 2 and 3, in seconds.
    const auto drive = [](const char *number, const char *className,
                          std::initializer_list<int> times) {
        TCompetitorInfo &car = addCar(QString::fromLatin1(number), QString::fromLatin1(className));
        car.LapList.append();
        for (const int time : times) {
            car.LapList.append().ElapsedTime = time * 1000;
            car.LapList.last().GapToLeader = u"old"_qs;
        }
        return &car;
    };
    const TCompetitorInfo *leader = drive("1", "LMP", {90, 180, 270});
    const TCompetitorInfo *second = drive("2", "GT", {100, 200, 300});
    const TCompetitorInfo *third = drive("3", "GT", {200, 310});
    const TCompetitorInfo *fourth = drive("4", "LMP", {90, 180, 341});
    SessionRecord.RunType = u"R"_qs;
    SessionRecord.RaceLaps = 50;
    LiveOrder.resize(2);
    BuildLapChart(1);
    BuildLapChart(2);
    BuildLapChart(3);
    RebuildLapChart(false);
    ApplyFlagPeriodsToCrossings();

    const auto text = [](const TCompetitorInfo *car, int number) {
        const TLapTimes &lap = car->LapList[number];
        return u"%1 %2 %3"_qs.arg(lap.GapToLeader.text())
            .arg(lap.LeaderLap)
            .arg(lap.ClassLeaderLap);
    };
    EXPECT_EQ(text(leader, 2), u" 2 2"_qs);
    EXPECT_EQ(text(second, 1), u"10.000 1 1"_qs);
    EXPECT_EQ(text(second, 3), u"30.000 3 3"_qs);
    EXPECT_EQ(text(third, 1), u"1L 2 1"_qs);
    EXPECT_EQ(text(third, 2), u"1L 3 3"_qs);
    EXPECT_EQ(text(fourth, 3), u"71.000 3 3"_qs);
    LapChart[1][1] = {}; // nobody saw that lap of the leader
    SessionRecord.SessionCode = u"RMON"_qs;
    ShowMinutes = true;
    ApplyFlagPeriodsToCrossings();
    EXPECT_EQ(text(fourth, 3), u"1:11.000 3 3"_qs);
    EXPECT_EQ(text(second, 1), u"10.000 1 1"_qs);
}

TEST_F(Passes, crossingsAreSavedOnce)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    cross(car, 1, 0, 1000);
    cross(car, 1, 2, 3000);
    cross(car, 2, 0, 4000);
    car.LapList[1].LapNumber = 1;
    car.LapList[1].Driver = u"Smith"_qs;
    const qint64 live = LineCrossingLogTable.insert({{"SessionCode", u"R1"},
                                                     {"Number", u"7"},
                                                     {"TransponderID", 0},
                                                     {"TimeLine", u"T2"},
                                                     {"ElapsedTime", 3000},
                                                     {"Source", u"L"}});
    saveCrossings();
    saveCrossings();
    EXPECT_EQ(LineCrossingLogTable.count(), 3);
    EXPECT_EQ(LineCrossingLogTable.find({{"Source", u"L"}, {"Lap", 1}, {"Driver", u"Smith"}}),
              live);
    EXPECT_GT(LineCrossingLogTable.find({{"Lap", 2}, {"TimeLine", u"SF"}, {"ElapsedTime", 4000}}),
              0);
}

TEST_F(Passes, carsThatStoppedRunningAreMarked)
{
    struct Case
    {
        const char *what;
        qint64 lastLap, bestLap, elapsed;
        int lastPitLap;
        qint32 lastCrossing;
        const char *status;
    };
    constexpr Case cases[] = {{"running", 100, 90, 750, 0, 990, "Active"},
                              {"three laps long no lap", 100, 0, 699, 0, 700, "(Active)"},
                              {"slow last lap", 900, 90, 729, 0, 990, "(Active)"},
                              {"stopped at its pit", 100, 90, 100, 8, 900, "Active"},
                              {"left the pit lane and stopped", 100, 90, 100, 8, 899, "(Active)"}};
    addCar(u"leader"_qs).LastLapTime = 100000;
    LiveOrder.resize(2);
    LiveOrder[1].Index = 0;
    for (const Case &given : cases) {
        TCompetitorInfo &car = addCar(QString::fromLatin1(given.what));
        car.Laps = 8;
        car.LastLapTime = given.lastLap * 1000;
        car.BestLapTime = given.bestLap * 1000;
        car.ElapsedTime = given.elapsed * 1000;
        car.LastPitLap = given.lastPitLap;
        car.Location.LastCrossingTime = given.lastCrossing * 1000;
        car.StintList.append().StartLap = 1;
    }
    SessionRecord.ElapsedSeconds = 1000;
    MarkStalledCars();
    EXPECT_EQ(CompetitorList[2].Status, u"Active"_qs);
    HideInactive = true;
    SessionRecord.TrackStatus = u"R"_qs; // all of them stand
    MarkStalledCars();
    EXPECT_EQ(CompetitorList[2].Status, u"Active"_qs);
    SessionRecord.TrackStatus = u"G"_qs;
    FlagPeriods = {{.TrackStatus = u"R"_qs}, {.TrackStatus = u"G"_qs, .StartTime = 990'000}};
    MarkStalledCars();
    EXPECT_EQ(CompetitorList[2].Status, u"Active"_qs) << "they have just set off again";
    EXPECT_EQ(CompetitorList[5].Status, u"Active"_qs) << "they have just set off again";
    FlagPeriods.clear();
    MarkStalledCars();
    for (int index = 0; index < int(std::size(cases)); ++index) {
        const TCompetitorInfo &car = CompetitorList[index + 1];
        EXPECT_EQ(car.Status, QString::fromLatin1(cases[index].status)) << cases[index].what;
        EXPECT_EQ(car.StintList.last().EndTime, 0) << "what is shown ends no stint";
    }
}
