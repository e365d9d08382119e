#include "DisplayView.h"

#include "Cars.h"
#include "ClearSession.h"
#include "ModelSettings.h"
#include "Printing.h"

#include <gtest/gtest.h>

namespace {

class DisplayView : public testing::Test
{
protected:
    void SetUp() override
    {
        ResetModel();
        SessionRecord.TimeUnitFactor = 1;
        SessionRecord.TrackStatus = u"G"_qs;
        SessionRecord.RunType = u"R"_qs;
    }
};

constexpr qint32 Second = 1000;

/// A car that has done ten laps of that many seconds.
TCompetitorInfo &addRunner(const QString &number, int lapSeconds, int elapsedSeconds)
{
    TCompetitorInfo &car = addCar(number);
    car.Position = CompetitorList.size();
    car.Laps = 10;
    car.TrackStatus = u"G"_qs;
    car.ElapsedTime = elapsedSeconds * Second;
    car.LastLapTime = lapSeconds * Second;
    car.LapList.resize(11);
    for (TLapTimes &lap : car.LapList) {
        lap.LapTime = lapSeconds * Second;
        lap.LapStatus = u"T"_qs;
        lap.TrackStatus = u"G"_qs;
    }
    return car;
}

} // namespace

TEST_F(DisplayView, averagesTheLatestGreenLaps)
{
    TCompetitorInfo &car = addRunner(u"7"_qs, 100, 1000);
    car.LapList[10].TrackStatus = u"Y"_qs;
    car.LapList[9].LapTime = 91 * Second;
    car.LapList[7].LapStatus = u"P"_qs; // so that lap 8 is an out lap
    car.LapList[6].LapTime = 92 * Second;
    car.LapList[5].LapTime = 93 * Second;
    UpdateDisplaySnapshot(car);
    EXPECT_EQ(car.RollingAverageTime, 92 * Second);

    car.LapList[10].TrackStatus = u"G"_qs;
    car.LapList[10].LapTime = 900 * Second;
    car.LapList[10].ElapsedTime = 1800 * Second;
    for (const auto &[flag, start] : {std::pair(u"G", 0), {u"R", 1000}, {u"G", 1700}}) {
        TFlagInfo &period = FlagPeriods.append();
        period.TrackStatus = QString::fromUtf16(flag);
        period.StartTime = start * Second;
    }
    UpdateDisplaySnapshot(car);
    EXPECT_EQ(car.RollingAverageTime, 92 * Second) << "stopped by a red flag";

    FlagPeriods[1].TrackStatus = u"Y"_qs;
    UpdateDisplaySnapshot(car);
    EXPECT_EQ(car.RollingAverageTime, 92 * Second) << "a caution came and went";

    FlagPeriods = {};
    car.LapList[7].LapStatus = u"T"_qs;
    car.LapList[7].LapTime = 93 * Second;
    car.LapList[8].LapTime = 110 * Second; // as with a stop that the server doesn't tell
    car.LapList[9].LapTime = 130 * Second;
    car.LapList[10].LapTime = 94 * Second;
    UpdateDisplaySnapshot(car);
    EXPECT_EQ(car.RollingAverageTime, 93 * Second);
    const TLapTimesArray laps = car.LapList.clone();
    car.LapList[6].LapTime = 93 * Second;
    for (const int lap : {9, 10}) {
        car.LapList[lap].TrackStatus = u"Y"_qs;
        car.LapList[lap].LapTime = 150 * Second;
    }
    UpdateDisplaySnapshot(car);
    EXPECT_EQ(car.RollingAverageTime, 93 * Second) << "it stopped right before a caution";
    car.LapList = laps;
    car.LapList[8].LapTime = car.LapList[10].LapTime = 127 * Second; // it rains
    UpdateDisplaySnapshot(car);
    EXPECT_EQ(car.RollingAverageTime, 128 * Second);

    car.Laps = 2;
    car.LapList[1].LapTime = 200 * Second; // out of the pits
    UpdateDisplaySnapshot(car);
    EXPECT_EQ(car.RollingAverageTime, 100 * Second);
}

TEST_F(DisplayView, lapsToGo)
{
    struct Case
    {
        const char *name;
        double limit; // seconds
        int feedLaps, distance;
        const char16_t *flag;
        int green, best, custom; // lap times, seconds
        int position;
        double finish; // of the leader
        int expected;
        const char16_t *run = u"R";
    };
    // After 10 laps and 1000 s; the last lap took 130 s where there is no green one.
    const Case cases[] = {
        {"pace of the latest laps", 3600, 0, 0, u"G", 100, 95, 0, 1, 0, 27},
        {"the feed knows of fewer", 3600, 20, 0, u"G", 100, 95, 0, 1, 0, 20},
        {"finished", 3600, 99999, 0, u"K", 100, 95, 0, 1, 3700, 0},
        {"finished without a green lap", 3600, 0, 0, u"K", 0, 95, 0, 1, 0, 0},
        {"no green lap: pace of the best one", 3600, 0, 0, u"G", 0, 95, 0, 1, 0, 28},
        {"all laps were behind the safety car", 3600, 0, 0, u"G", 0, 130, 0, 1, 0, 0},
        {"so was the best one, which nobody saw", 3600, 0, 0, u"G", 0, 125, 0, 1, 0, 0},
        {"long after the time is over", 700, 0, 0, u"G", 100, 95, 0, 1, 0, 0},
        {"no time limit: the feed's", 60, 12, 0, u"G", 100, 95, 0, 1, 0, 12},
        {"which it doesn't know", 60, 99999, 0, u"G", 100, 95, 0, 1, 0, 0},
        {"no more than the distance", 60, 40, 45, u"G", 100, 95, 0, 1, 0, 35},
        {"team car at the pace that was entered", 3600, 0, 0, u"G", 100, 95, 50, 1, 0, 53},
        {"team car over a distance", 0, 99999, 30, u"G", 100, 95, 50, 1, 0, 20},
        {"behind the leader: until his finish", 0, 30, 0, u"G", 100, 95, 0, 2, 2000, 11},
        {"behind the leader, who has begun another lap", 0, 20, 31, u"G", 100, 95, 0, 2, 3100, 21},
        {"behind the leader without a pace", 0, 30, 0, u"G", 0, 95, 0, 2, 2000, 30},
        {"by time, behind the leader", 1990, 0, 0, u"G", 100, 95, 0, 2, 2080, 11},
        {"behind the one with the best lap", 1990, 99999, 0, u"G", 100, 95, 0, 2, 2080, 10, u"P"},
    };
    for (const Case &test : cases) {
        SetUp();
        SessionRecord.RunType = QString::fromUtf16(test.run);
        SessionRecord.TimeLimitSeconds = test.limit;
        SessionRecord.LapsToGo = test.feedLaps;
        SessionRecord.RaceLaps = test.distance;
        SessionRecord.LeaderFinishSeconds = test.finish;
        TCompetitorInfo &car = addRunner(u"7"_qs, test.green > 0 ? test.green : 130, 1000);
        TeamCarIndex = 0;
        for (TLapTimes &lap : car.LapList)
            lap.TrackStatus = test.green > 0 ? u"G"_qs : u"Y"_qs;
        car.TrackStatus = QString::fromUtf16(test.flag);
        car.BestLapTime = test.best * Second;
        car.CustomAverageLapTime = test.custom * Second;
        car.Position = test.position;
        UpdateDisplaySnapshot(car);
        EXPECT_EQ(car.ProjectedLapsToGo, test.expected) << test.name;
    }

    SetUp();
    SessionRecord.TimeLimitSeconds = 3600;
    TCompetitorInfo &standing = addRunner(u"7"_qs, 100, 1000);
    SessionRecord.ElapsedSeconds = 2000;
    UpdateDisplaySnapshot(standing);
    EXPECT_EQ(standing.ProjectedLapsToGo, 18) << "under a red flag the time runs out";

    SetUp();
    SessionRecord.TimeLimitSeconds = 3600;
    TCompetitorInfo &punished = addRunner(u"7"_qs, 100, 1090);
    punished.LapList[10].ElapsedTime = 1000 * Second;
    UpdateDisplaySnapshot(punished);
    EXPECT_EQ(punished.ProjectedLapsToGo, 27) << "a time penalty takes no time on the track";
}

TEST_F(DisplayView, lapsToGoAreAsFastAsThoseThatWereRaced)
{
    SessionRecord.TimeLimitSeconds = 3600;
    TCompetitorInfo &car = addRunner(u"7"_qs, 130, 1000);
    car.BestLapTime = 130 * Second; // feeds leave out lap 1
    car.LapList[1].LapTime = 100 * Second;
    for (int lap = 2; lap <= car.Laps; ++lap)
        car.LapList[lap].TrackStatus = u"Y"_qs;
    car.LapList[1].TrackStatus = PooledText();
    UpdateDisplaySnapshot(car);
    EXPECT_EQ(car.ProjectedLapsToGo, 0) << "nobody saw whether lap 1 was raced";
    car.LapList[1].TrackStatus = u"G"_qs;
    UpdateDisplaySnapshot(car);
    EXPECT_EQ(car.ProjectedLapsToGo, 27) << "a crash in lap 2";

    car.LapList[1].TrackStatus = u"Y"_qs;
    car.LapList[9].LapStatus = u"P"_qs;
    car.LapList[10].TrackStatus = car.LapList[9].TrackStatus = u"G"_qs;
    car.LapList[10].LapTime = car.BestLapTime = 120 * Second;
    UpdateDisplaySnapshot(car);
    EXPECT_EQ(car.ProjectedLapsToGo, 27) << "out of the pits, as the leader before";
    car.Position = 2;
    UpdateDisplaySnapshot(car);
    EXPECT_EQ(car.ProjectedLapsToGo, 0);

    for (int lap = 1; lap <= 8; ++lap)
        car.LapList[lap] = TLapTimes();
    car.LapList[9].LapTime = 108 * Second;
    car.LapList[10].LapTime = 130 * Second;
    car.LapList[9].TrackStatus = car.LapList[10].TrackStatus = u"Y"_qs;
    car.LapList[9].LapStatus = u"T"_qs;
    car.BestLapTime = 100 * Second;
    UpdateDisplaySnapshot(car);
    EXPECT_EQ(car.ProjectedLapsToGo, 27) << "joined in a caution that began in lap 9";
}

TEST_F(DisplayView, lapsToGoOfAPracticeAreNoWaysOutOfThePits)
{
    SessionRecord.RunType = u"P"_qs;
    SessionRecord.TimeLimitSeconds = 3600;
    TCompetitorInfo &car = addRunner(u"7"_qs, 130, 1000);
    for (TLapTimes &lap : car.LapList)
        lap.TrackStatus = u"Y"_qs;
    car.BestLapNumber = 2;
    car.BestLapTime = 130 * Second;
    car.LapList[2].ElapsedTime = 400 * Second;
    FlagPeriods = {{.TrackStatus = u"Y"_qs}};
    UpdateDisplaySnapshot(car);
    EXPECT_EQ(car.ProjectedLapsToGo, 0) << "it was never green";

    car.LapList[1].TrackStatus = u"G"_qs;
    car.LapList[1].LapTime = 300 * Second;
    car.BestLapTime = car.LapList[2].LapTime = 100 * Second;
    FlagPeriods[0].StartTime = 390 * Second;
    UpdateDisplaySnapshot(car);
    EXPECT_EQ(car.ProjectedLapsToGo, 27) << "a caution in the first flying lap";
}

TEST_F(DisplayView, aFormerFinishTellsNoLapsToGo)
{
    const auto addLeader = []() -> TCompetitorInfo & {
        SessionRecord.RunType = u"R"_qs;
        SessionRecord.LapsToGo = 99999;
        return addRunner(u"7"_qs, 100, 1000);
    };
    TCompetitorInfo &leader = addLeader();
    setSessionDuration(3600);
    EXPECT_EQ(leader.ProjectedLapsToGo, 27);
    setSessionDuration(0);
    EXPECT_EQ(leader.ProjectedLapsToGo, 0);

    setSessionDuration(3600);
    ClearModel();
    TCompetitorInfo &next = addLeader();
    UpdateDisplaySnapshot(next);
    EXPECT_EQ(next.ProjectedLapsToGo, 0) << "of the next race";
}

TEST_F(DisplayView, leaderProjectsTheField)
{
    SessionRecord.TimeLimitSeconds = 3600;
    SessionRecord.LapsToGo = 99999;
    TCompetitorInfo &leader = addRunner(u"1"_qs, 100, 1000);
    TCompetitorInfo &second = addRunner(u"2"_qs, 110, 950);
    TCompetitorInfo &lapped = addRunner(u"3"_qs, 120, 850);
    TCompetitorInfo &team = addRunner(u"4"_qs, 120, 850);
    team.CustomAverageLapTime = 105 * Second;
    TeamCarIndex = 3;
    LiveOrder = {{}, {0, 10}, {1, 10}, {2, 10}, {3, 10}, {}};
    for (TCompetitorInfo *car : {&second, &lapped, &team, &leader})
        UpdateDisplaySnapshot(*car);
    EXPECT_EQ(SessionRecord.ProjectedLeaderLaps, 27);
    EXPECT_EQ(SessionRecord.LeaderFinishSeconds, 3700);
    EXPECT_EQ(LeaderLapTime, 100 * Second);
    EXPECT_EQ(second.ProjectedLapsToGo, 26); // 2750 s at 110 s
    EXPECT_EQ(lapped.ProjectedLapsToGo, 24); // 2850 s at 120 s
    EXPECT_EQ(team.ProjectedLapsToGo, 28); // 2850 s at 105 s

    for (TLapTimes &lap : leader.LapList)
        lap.TrackStatus = u"Y"_qs;
    leader.BestLapTime = 90 * Second;
    UpdateDisplaySnapshot(leader);
    EXPECT_EQ(SessionRecord.ProjectedLeaderLaps, 29);
    EXPECT_EQ(SessionRecord.LeaderFinishSeconds, 3610) << "laps and finish by the same lap time";

    SessionRecord.TimeLimitSeconds = 0; // a race over laps, of which the leader has 20 to go
    SessionRecord.LapsToGo = 20;
    lapped.RollingAverageTime = 80 * Second;
    for (const auto &[crossed, toGo] : {std::pair(950, 21), std::pair(1010, 20)}) {
        lapped.ElapsedTime = crossed * Second;
        UpdateDisplaySnapshot(leader);
        EXPECT_EQ(lapped.ProjectedLapsToGo, toGo) << crossed;
    }
    SessionRecord.RaceLaps = lapped.Laps + 19; // the feed counts the leader's lap a second late
    UpdateDisplaySnapshot(leader);
    EXPECT_EQ(lapped.ProjectedLapsToGo, 19);
}

TEST_F(DisplayView, replayTakesThePlaceOfTheLiveSession)
{
    SessionRecord.SessionCode = u"R1"_qs;
    ReplayState.Session = SessionRecord;
    ReplayState.Session.SessionCode = u"Q1"_qs;
    ReplayState.Session.LapsToGo = 5;
    TCompetitorInfo &live = addRunner(u"7"_qs, 100, 1000);
    ReplayState.Competitors = CompetitorList.clone();
    ReplayState.Active = true;
    UpdateDisplaySnapshot(ReplayState.Competitors[0]);
    EXPECT_EQ(ReplayState.Session.ProjectedLeaderLaps, 5);
    EXPECT_EQ(SessionRecord.ProjectedLeaderLaps, 0);
    EXPECT_EQ(live.ProjectedLapsToGo, 0);
}
