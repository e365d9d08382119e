#include "Cars.h"
#include "FeedTest.h"

class FinishBurst : public FeedTest
{
protected:
    /// A race of three cars, the leader on so many laps.
    void SetUp() override
    {
        FeedTest::SetUp();
        SessionRecord.RunType = u"R"_qs;
        SessionRecord.TrackStatus = u"G"_qs;
        for (const int number : {1, 2, 3}) {
            TCompetitorInfo &car = addCar(QString::number(number));
            car.Laps = 23 - number;
            car.ElapsedTime = 2000000 + number;
            car.LapList.resize(car.Laps + 1);
        }
        LiveOrder = {{}, {0, 22}, {1, 21}};
    }
};

TEST_F(FinishBurst, countsTheLapsToGo)
{
    struct
    {
        QString flag;
        int raceLaps, lapsToGo;
        int expectedRaceLaps, expectedLapsToGo;
    } const cases[] = {
        {u"G"_qs, 50, 29, 50, 28},     {u"Y"_qs, 20, 1, 20, 0},
        {u"G"_qs, 0, 99999, 0, 99999}, // a race by time
        {u"White"_qs, 50, 28, 23, 1},  {u"K"_qs, 50, 28, 22, 0},
        {u"C"_qs, 50, 28, 22, 0},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.flag.toStdString());
        SessionRecord.TrackStatus = c.flag;
        SessionRecord.RaceLaps = c.raceLaps;
        SessionRecord.LapsToGo = c.lapsToGo;
        finishBurst();
        EXPECT_EQ(SessionRecord.RaceLaps, c.expectedRaceLaps);
        EXPECT_EQ(SessionRecord.LapsToGo, c.expectedLapsToGo);
    }
}

TEST_F(FinishBurst, putsEveryCarIntoTheOrder)
{
    finishBurst();
    EXPECT_EQ(numbers(LiveOrder), u"1 2 3"_qs);
    EXPECT_EQ(LapChart.size(), 23);
}

TEST_F(FinishBurst, leavesTheLapsDownWhileNobodyCrossesALine)
{
    TTelemetryData &leader = CompetitorList[0].Location;
    leader.LastTimeLineIndex = leader.LastTrackLineIndex = 3;
    for (const int burst : {1, 2}) {
        finishBurst();
        EXPECT_EQ(CompetitorList[1].LapsBehindLeader, 1) << burst;
    }
    SessionRecord.RunType = u"P"_qs;
    finishBurst();
    EXPECT_EQ(CompetitorList[1].LapsBehindLeader, 0);
}

TEST_F(FinishBurst, ranksByQualifyingWhenAskedTo)
{
    CompetitorList[0].QualifyingPosition = 2;
    CompetitorList[2].QualifyingPosition = 1;
    SortByQualifyingRank = true;
    finishBurst();
    EXPECT_EQ(CompetitorList[0].Position, 2);
    EXPECT_EQ(CompetitorList[1].Position, 2) << "without a rank its place in the race stays";
    EXPECT_EQ(CompetitorList[2].Position, 1);
    EXPECT_EQ(BestTimeOrder[1].Index, 2);
}
