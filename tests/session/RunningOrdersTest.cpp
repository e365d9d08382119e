#include "RunningOrders.h"

#include "Cars.h"
#include "ModelSettings.h"
#include "Printing.h"

#include <gtest/gtest.h>

#include <random>

class RunningOrders : public testing::Test
{
protected:
    void SetUp() override
    {
        ResetModel();
        SessionRecord.TimeUnitFactor = 1;
        SessionRecord.Decimals = 3;
        SessionRecord.RunType = u"R"_qs;
        SessionRecord.TrackStatus = u"G"_qs;
    }
};

TEST_F(RunningOrders, beforeTheStartTheOrderIsTheGrid)
{
    SessionRecord.TrackStatus = u"U"_qs;
    SessionRecord.SessionStatus = u"Waiting to Begin"_qs;
    addCar(u"7"_qs).StartPosition = 3;
    addCar(u"8"_qs);
    addCar(u"9"_qs).StartPosition = 1;
    addCar(u"10"_qs).StartPosition = 9; // four cars are left of a larger field
    SortRunningOrder();
    EXPECT_EQ(numbers(LiveOrder), u"9 8 7 10"_qs);
    EXPECT_EQ(CompetitorList[1].Position, 2);
    EXPECT_EQ(CompetitorList[1].StartPosition, 0);
    EXPECT_EQ(CompetitorList[0].GapToLeader, QString());
}

TEST_F(RunningOrders, racePositionsAndGaps)
{
    struct Case
    {
        const char16_t *number;
        int laps;
        qint64 elapsed, lastLap;
        const char16_t *toLeader, *toAhead;
    };
    // In running order; the leader crossed the line for lap 10 at 1000 s.
    const Case cases[] = {
        {u"1", 10, 1000'000, 100'000, u"0.000", u"---"},
        {u"2", 10, 1002'500, 100'500, u"2.500", u"2.500"},
        {u"3", 9, 904'000, 101'000, u"4.000", u"2.000"}, // has not crossed since
        {u"4", 9, 1003'000, 110'000, u"1L", u"99.000"},
        {u"5", 8, 990'000, 120'000, u"1L", u"97.000"}, // the leader has crossed twice since
        {u"6", 7, 1001'000, 140'000, u"3L", u"1L"},
        {u"7", 6, 500'000, 80'000, u"3L", u""}, // overtaken since
        {u"8", 5, 400'000, 80'000, u"5L", u"1L"}, // has stopped
    };
    for (int index : {3, 0, 7, 5, 2, 4, 6, 1}) {
        const Case &test = cases[index];
        TCompetitorInfo &car = addCar(QString::fromUtf16(test.number));
        car.Laps = test.laps;
        car.ElapsedTime = test.elapsed;
        car.LastLapTime = test.lastLap;
        if (test.laps == 5)
            car.Status = u"(Active)"_qs;
    }
    TCompetitorInfo &idle = addCar(u"20"_qs);
    idle.ElapsedTime = -1;
    idle.Status = u"In Pit"_qs;
    addCar(u"P9"_qs).Laps = 99; // a pace car
    SessionRecord.ElapsedSeconds = 1003;
    SortRunningOrder();
    EXPECT_EQ(numbers(LiveOrder), u"1 2 3 4 5 6 7 8 20 P9"_qs);
    for (const TScoreboard &place : LiveOrder) {
        if (place.Index < 0 || CompetitorList[place.Index].Position > 8)
            continue;
        const TCompetitorInfo &car = CompetitorList[place.Index];
        const Case &test = cases[car.Position - 1];
        EXPECT_EQ(car.GapToLeader, test.toLeader) << "car " << car.Position;
        EXPECT_EQ(car.GapToAhead, test.toAhead) << "car " << car.Position;
        EXPECT_EQ(place.Lap, test.laps);
    }
    EXPECT_EQ(SessionRecord.LeaderNumber, u"1"_qs);

    TCompetitorInfo &finisher = CompetitorList[LiveOrder[3].Index];
    finisher.TrackStatus = u"K"_qs; // completes no further lap
    SortRunningOrder();
    EXPECT_EQ(finisher.GapToLeader, u"1L"_qs);
}

TEST_F(RunningOrders, theGridStaysUntilTheLeaderHasCompletedALap)
{
    addCar(u"1"_qs);
    addCar(u"2"_qs).Laps = 1;
    LiveOrder = {{}, {0, 0}, {1, 0}};
    SortRunningOrder();
    EXPECT_EQ(numbers(LiveOrder), u"1 2"_qs);
    CompetitorList[0].Laps = 1;
    CompetitorList[0].ElapsedTime = 95'000;
    CompetitorList[1].ElapsedTime = 94'000;
    SortRunningOrder();
    EXPECT_EQ(numbers(LiveOrder), u"2 1"_qs);

    for (const int place : {5, 3, 4}) { // still on their first lap
        TCompetitorInfo &car = addCar(QString::number(place));
        car.StartPosition = place;
        car.ElapsedTime = -1;
    }
    SortRunningOrder();
    EXPECT_EQ(numbers(LiveOrder), u"2 1 3 4 5"_qs);
    EXPECT_EQ(CompetitorList[2].GapToLeader, QString());
}

TEST_F(RunningOrders, practiceRanksBestLaps)
{
    SessionRecord.RunType = u"P"_qs;
    const auto add = [](const QString &number, qint64 best, qint64 second, int laps,
                        qint64 elapsed) {
        TCompetitorInfo &car = addCar(number);
        car.BestLapTime = best;
        car.SecondBestLapTime = second;
        car.Laps = laps;
        car.ElapsedTime = elapsed;
    };
    add(u"1"_qs, 0, 0, 1, 200'000);
    add(u"2"_qs, 90'500, 91'000, 5, 600'000);
    add(u"3"_qs, 0, 0, 2, 300'000);
    add(u"4"_qs, 90'500, 90'900, 5, 600'000);
    add(u"5"_qs, 90'000, 0, 2, 600'000);
    add(u"6"_qs, 3'599'999, 0, 0, -1); // none, as the feeds tell it
    CompetitorList[1].Position = 3;
    CompetitorList[3].Position = 2; // as the feed tells the two with equal times
    SortRunningOrder();
    EXPECT_EQ(numbers(LiveOrder), u"5 4 2 6 3 1"_qs);
    EXPECT_EQ(CompetitorList[5].GapToLeader, QString());
    EXPECT_EQ(CompetitorList[4].GapToLeader, QString());
    EXPECT_EQ(CompetitorList[1].GapToLeader, u"0.500"_qs);
    EXPECT_EQ(CompetitorList[1].GapToAhead, QString());
    EXPECT_EQ(CompetitorList[0].GapToLeader, QString()); // no best lap

    ShowMinutes = true;
    CompetitorList[1].BestLapTime = 155'000;
    SortRunningOrder();
    EXPECT_EQ(CompetitorList[1].GapToLeader, u"1:05.000"_qs);
}

TEST_F(RunningOrders, lastLapsOfCarsThatStillRunComeFirst)
{
    SessionRecord.ElapsedSeconds = 1000;
    const auto add = [](const QString &number, qint64 lastLap, qint64 elapsed, int position) {
        TCompetitorInfo &car = addCar(number);
        car.LastLapTime = lastLap;
        car.ElapsedTime = elapsed;
        car.Position = position;
    };
    add(u"1"_qs, 80'000, 300'000, 4); // stopped long ago
    add(u"2"_qs, 92'000, 950'000, 2);
    add(u"3"_qs, 0, 0, 3);
    add(u"4"_qs, 91'000, 940'000, 1);
    add(u"5"_qs, 80'000, 950'000, 5);
    CompetitorList[4].Status = u"In Pit"_qs;
    add(u"6"_qs, 90'000, 950'000, 6);
    SortByLastLap();
    EXPECT_EQ(numbers(LastLapOrder), u"6 4 2 3 1 5"_qs);
    EXPECT_EQ(CompetitorList[3].LastLapRank, 2);
}

TEST_F(RunningOrders, bestTimesPutCarsWithoutOneBehind)
{
    const auto add = [](const QString &number, qint32 best, int laps, qint64 elapsed) {
        TCompetitorInfo &car = addCar(number);
        car.OverallBestTime = car.BestValidLapTime = best;
        car.Laps = laps;
        car.ElapsedTime = elapsed;
    };
    add(u"1"_qs, 0, 2, 200'000);
    add(u"2"_qs, 90'000, 2, 200'000);
    add(u"3"_qs, 0, 3, 290'000);
    add(u"4"_qs, 0, 0, -1); // has not run
    add(u"5"_qs, 89'000, 9, 900'000);
    SortByBestTime();
    SortByBestValidLap();
    EXPECT_EQ(numbers(BestTimeOrder), u"5 2 3 1"_qs);
    EXPECT_EQ(numbers(BestValidLapOrder), u"5 2 3 1"_qs);
    EXPECT_EQ(BestTimeOrder[1].Lap, 9);
    EXPECT_EQ(CompetitorList[1].OverallRank, 2);
    EXPECT_EQ(SessionRecord.BestValidLapCompetitor, 4);
    EXPECT_EQ(SessionRecord.BestValidLapTime, 89'000);
}

TEST_F(RunningOrders, progressRanksLapLineAndTime)
{
    ClassList.resize(3);
    ClassList[0].Name = u"GTD"_qs;
    ClassList[2].Name = u"GTP"_qs;
    const auto add = [](const QString &number, const QString &group, int lap, int line,
                        qint64 lineTime) {
        TCompetitorInfo &car = addCar(number, group);
        car.CurrentLap = lap;
        car.Location.LastTimeLineIndex = line;
        car.Location.LastCrossingTime = qint32(lineTime);
    };
    add(u"1"_qs, u"GTD"_qs, 4, 2, 400'000);
    add(u"2"_qs, u"GTP"_qs, 5, 1, 450'000);
    add(u"3"_qs, u"GTP"_qs, 5, 1, 449'000);
    add(u"4"_qs, u"GTD"_qs, 4, 3, 460'000);
    SortByTrackProgress();
    EXPECT_EQ(numbers(TrackProgressOrder), u"3 2 4 1"_qs);
    EXPECT_EQ(CompetitorList[0].TrackProgressPosition, 4);
    EXPECT_EQ(CompetitorList[0].TrackProgressClassPosition, 2);
    EXPECT_EQ(TrackProgressClassList[2].LeaderIndex, 2);
    EXPECT_EQ(TrackProgressClassList[1].LeaderIndex, -1);
    EXPECT_EQ(TrackProgressClassList[0].Name, u"GTD"_qs);

    CompetitorList[3].Laps = 5; // has finished; 2 and 3 are on their fifth lap
    CompetitorList[3].CurrentLap = 5;
    CompetitorList[3].Location.LastTimeLineIndex = 0;
    SortByTrackProgress();
    EXPECT_EQ(numbers(TrackProgressOrder), u"4 3 2 1"_qs);

    CompetitorList[1].Laps = CompetitorList[2].Laps = 5; // finish as well, and 2 hurries home
    CompetitorList[1].ElapsedTime = 500'000;
    CompetitorList[2].ElapsedTime = 499'000;
    CompetitorList[1].TrackStatus = CompetitorList[2].TrackStatus = u"K"_qs;
    CompetitorList[1].Location.LastTimeLineIndex = 4;
    SortByTrackProgress();
    EXPECT_EQ(numbers(TrackProgressOrder), u"4 3 2 1"_qs);

    // In the pit lane, whose line stands behind the control line
    TrackRecord.TimeLines.resize(2);
    TrackRecord.TimeLines[1].IsPitLine = true;
    add(u"5"_qs, u"GTD"_qs, 4, 0, 395'000);
    add(u"6"_qs, u"GTD"_qs, 4, 1, 396'000);
    add(u"7"_qs, u"GTD"_qs, 4, 0, 397'000);
    SortByTrackProgress();
    EXPECT_EQ(numbers(TrackProgressOrder), u"4 3 2 1 5 6 7"_qs);

    // On its way into the pits, where nobody has told how far that line is
    TrackRecord.TimeLines.resize(4);
    TrackRecord.TimeLines[3].IsPitLine = true;
    PitInLineIndex = 3;
    for (const auto &[car, time] : {std::pair(3, 500'000), {2, 501'000}})
        pass(CompetitorList[car], 6, 2, time);
    pass(CompetitorList[3], 6, 3, 510'000);
    SortByTrackProgress();
    EXPECT_EQ(numbers(TrackProgressOrder), u"4 3 2 1 5 6 7"_qs);

    CompetitorList[0].CurrentLap = 9;
    SessionRecord.TrackStatus = u"C"_qs;
    SortByTrackProgress();
    EXPECT_EQ(numbers(TrackProgressOrder), u"4 3 2 1 5 6 7"_qs);
}

TEST_F(RunningOrders, outsideRacesProgressIsTheBestLapOrABetterProjection)
{
    SessionRecord.RunType = u"P"_qs;
    for (const auto &[number, best, projected] :
         {std::tuple(u"1"_qs, 3'599'999, 0),
          {u"2"_qs, 95'000, 0}, // where no lines are told
          {u"3"_qs, 92'000, 90'000},
          {u"4"_qs, 89'000, 93'000}}) { // has just driven it
        TCompetitorInfo &car = addCar(number);
        car.BestLapTime = best;
        car.TrackProgressKey = projected;
    }
    SortByTrackProgress();
    EXPECT_EQ(numbers(TrackProgressOrder), u"4 3 2 1"_qs);
}

TEST_F(RunningOrders, theGridHoldsInLapOneWhereOnlyPassingsAreTold)
{
    for (const auto &[number, position, crossed] :
         {std::tuple(u"1"_qs, 1, 6000), {u"2"_qs, 2, 5000}}) {
        TCompetitorInfo &car = addCar(number);
        car.Position = position;
        car.CurrentLap = 1;
        car.Location.LastTimeLineIndex = 0;
        car.Location.LastCrossingTime = crossed;
    }
    SortByTrackProgress();
    EXPECT_EQ(numbers(TrackProgressOrder), u"1 2"_qs);
    for (TCompetitorInfo &car : CompetitorList)
        car.Location.LastCrossingDateTime = 45'000.5;
    SortByTrackProgress();
    EXPECT_EQ(numbers(TrackProgressOrder), u"2 1"_qs);
}

class RoadOrder : public RunningOrders
{
protected:
    static TCompetitorInfo &add(const QString &number, int position, int lap, int line,
                                qint32 crossing)
    {
        TCompetitorInfo &car = addCar(number);
        car.Position = position;
        car.CurrentLap = lap;
        car.Laps = lap - 1;
        car.ElapsedTime = crossing;
        car.Location.LastTrackLineIndex = car.Location.LastTimeLineIndex = line;
        car.Location.LastTimeLine = u"T1"_qs;
        car.Location.LastCrossingTime = crossing;
        car.LastLineTime = crossing;
        car.TrackStatus = u"G"_qs;
        return car;
    }
    void SetUp() override
    {
        RunningOrders::SetUp();
        add(u"1"_qs, 1, 5, 3, 450'000);
        add(u"2"_qs, 2, 5, 3, 455'000);
        add(u"3"_qs, 3, 4, 7, 440'000); // lapped, just ahead of the leader on the road
        add(u"4"_qs, 4, 4, 1, 452'000); // lapped, behind
        LiveOrder = {{}, {0, 4}, {1, 4}, {2, 3}, {3, 3}};
    }
};

TEST_F(RoadOrder, startsAtTheRoadLeaderAndEndsInThePitLane)
{
    add(u"5"_qs, 5, 4, 9, 430'000).Status = u"In Pit"_qs;
    add(u"6"_qs, 6, 4, 8, 431'000).Status = u"In Pit"_qs;
    add(u"PPS"_qs, 7, 4, 8, 431'000).Status = u"IN PIT"_qs;

    UpdateTrackAndPitOrders();
    EXPECT_EQ(numbers(OnTrackOrder), u"3 1 2 4"_qs);
    EXPECT_EQ(numbers(TrackPositionOrder), u"1 2 4 3 5 6"_qs);
    EXPECT_EQ(CompetitorList[2].TrackPosition, 4);
    EXPECT_EQ(TrackPositionOrder[4].Lap, 4);
}

TEST_F(RoadOrder, aCarThatWasJustSeenInThePitLaneIsNotOverdue)
{
    TrackRecord.TimeLines = DynArray<TTimeLine>(10);
    TrackRecord.TimeLines[PitInLineIndex = 9].IsPitLine = true;
    TCompetitorInfo &car = add(u"5"_qs, 5, 5, 9, 600'000);
    car.LapList.resize(6);
    car.LapList[5].Crossings.resize(10);
    car.LapList[5].Crossings[3].ElapsedTime = 450'000;
    car.ElapsedTime = 400'000;
    car.LastLapTime = 90'000;
    for (const auto &[now, isOverdue] : {std::pair(700, false), {800, true}}) {
        SessionRecord.ElapsedSeconds = now;
        EXPECT_EQ(IsOverdue(car), isOverdue) << now;
    }
    car.LastLapTime = 0; // after a late join
    EXPECT_FALSE(IsOverdue(car));
    car.BestLapTime = 90'000;
    EXPECT_TRUE(IsOverdue(car));
}

TEST_F(RoadOrder, whoseLapIsToldWithoutItsCrossingIsAtTheControlLine)
{
    TCompetitorInfo &car = CompetitorList[2];
    car.CurrentLap = 5;
    car.Laps = 4;
    car.ElapsedTime = 456'000;
    UpdateTrackAndPitOrders();
    EXPECT_EQ(numbers(TrackPositionOrder), u"1 2 4 3"_qs);
    SortByTrackProgress();
    EXPECT_EQ(numbers(TrackProgressOrder), u"1 2 3 4"_qs);
}

TEST_F(RoadOrder, withoutARoadLeaderIsTheOrderOnTrack)
{
    SessionRecord.TrackStatus = u"U"_qs;
    CompetitorList[0].Status = u"In Pit"_qs;
    UpdateTrackAndPitOrders();
    EXPECT_EQ(numbers(TrackPositionOrder), u"3 2 4 1"_qs);
}

TEST_F(RoadOrder, beginsInTheFirstLapWithWhoeverHasTakenTheLead)
{
    for (TCompetitorInfo &car : CompetitorList) {
        car.Laps = 0;
        car.CurrentLap = 1;
    }
    LiveOrder = {{}, {0, 0}, {1, 0}, {2, 0}, {3, 0}}; // the grid
    UpdateTrackAndPitOrders();
    EXPECT_EQ(numbers(TrackPositionOrder), u"3 1 2 4"_qs);
}

TEST_F(RoadOrder, doesNotDependOnTheOrderBefore)
{
    std::mt19937 random(1);
    for (int number = 5; number < 30; ++number)
        add(QString::number(number), number, 4, number % 4, number % 3);
    for (int round = 0; round < 200; ++round) {
        TCompetitorInfo &car = CompetitorList[int(random() % 29)];
        car.Location.LastTimeLineIndex = int(random() % 4);
        car.Location.LastCrossingTime = int(random() % 4);
        UpdateTrackAndPitOrders();
        const QString order = numbers(TrackPositionOrder);
        OnTrackOrder.clear();
        UpdateTrackAndPitOrders();
        ASSERT_EQ(numbers(TrackPositionOrder), order);
    }
}

TEST_F(RoadOrder, blendingCarsAreOnTrack)
{
    BlendLine = u"BL"_qs;
    CompetitorList[0].Status = u"In Pit"_qs;
    CompetitorList[0].Location.LastTimeLine = u"BL"_qs;
    UpdateTrackAndPitOrders();
    EXPECT_EQ(numbers(OnTrackOrder), u"3 1 2 4"_qs);
}

TEST_F(RoadOrder, theLastRunningCarIsTheOneAheadOfTheRaceLeaderOnTheRoad)
{
    UpdateTrackAndPitOrders();
    EXPECT_EQ(FindLastRunningCar(), -1); // nobody leads yet
    CompetitorList[0].TrackProgressPosition = 1;
    EXPECT_EQ(FindLastRunningCar(), 2);
    CompetitorList[2].TrackStatus = u"K"_qs;
    EXPECT_EQ(FindLastRunningCar(), 3);
    SessionRecord.RunType = u"P"_qs;
    CompetitorList[3].ClassName = u"Safety"_qs;
    EXPECT_EQ(FindLastRunningCar(), 1);
}

TEST_F(RoadOrder, aCarIsOnItsFirstLapOnceItHasCrossedALine)
{
    TCompetitorInfo &car = add(u"9"_qs, 9, 1, 0, 0);
    UpdateFirstLap(car);
    EXPECT_EQ(car.CurrentLap, 0);
    SessionRecord.StartDateTime = 45'000.5;
    car.Location.LastCrossingDateTime = 45'000.6;
    UpdateFirstLap(car);
    EXPECT_EQ(car.CurrentLap, 1);
    car.Location = {.LastCrossingTime = 5000}; // a server that tells passings of the line only
    UpdateFirstLap(car);
    EXPECT_EQ(car.CurrentLap, 1);
}
