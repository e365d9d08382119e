#include "Cars.h"
#include "RaceFeedTest.h"

class RMonRaceInfo : public RaceFeedTest
{
};

TEST_F(RMonRaceInfo, storesTheResultOfARace)
{
    feed({"$B,1,\"Race\"", "$C,1,\"GT\"", "$A,\"12\",\"12\",161,\"Ann\",\"Lee\",\"\",1",
          "$F,50,\"00:30:00\",\"10:05:00\",\"00:05:00\",\"Green \"",
          "$G,1,\"12\",5,\"00:05:00.000\""});
    EXPECT_EQ(rows(u"SELECT SessionCode, Number, TransponderID, Class, Rank, Laps, ElapsedTime, "
                   "TrackStatus FROM Session"_qs),
              u"RMON|12|161|GT|1|5|300000|"_qs)
        << "the flag has changed since, for all that is known";
    EXPECT_EQ(rows(u"SELECT TrackStatus FROM FlagTimes"_qs), u"Green"_qs);
    EXPECT_EQ(decode("$G,1,\"12\",5,\"00:05:00.000\"").result, 0);
    EXPECT_EQ(rows(u"SELECT Laps, LapTime FROM SessionLog"_qs), u"5|0"_qs)
        << "five laps have no lap time";
}

TEST_F(RMonRaceInfo, takesCarsInAPlaceOnly)
{
    struct
    {
        QByteArray record;
        bool isCar;
        int bad;
    } const cases[] = {
        {"$G,1,\"Tx7\",1,\"00:01:30.000\"", false, 0},
        {"$G,1,\"9x12\",1,\"00:01:30.000\"", false, 0},
        {"$G,1,\"9X1\",1,\"00:01:30.000\"", true, 0},
        {"$G,,\"7\",1,\"00:01:30.000\"", false, 0},
        {"$G,0,\"7\",1,\"00:01:30.000\"", false, 0},
        {"$G,first,\"7\",1,\"00:01:30.000\"", false, 1},
        {"$G,1001,\"7\",1,\"00:01:30.000\"", false, 1},
        {"$G,1,\"7\",1x,\"00:01:30.000\"", false, 1},
        {"$G,1,\"7\",20001,\"00:01:30.000\"", false, 1},
        {"$G,1,\"7\",2000000000,\"00:01:30.000\"", false, 1},
        {"$G,1,\"12345\",1,\"00:01:30.000\"", true, 0}, // found by its number, but unrelated
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.record.toStdString());
        ClearCompetitors();
        m_rmonitor.errorcount = 0;
        decode(c.record);
        EXPECT_EQ(CompetitorList.size(), c.isCar ? 1 : 0);
        EXPECT_EQ(m_rmonitor.errorcount, c.bad);
    }
    EXPECT_EQ(CompetitorList[0].Laps, 0);
}

TEST_F(RMonRaceInfo, countsEveryLapOnce)
{
    struct
    {
        QByteArray record;
        QString newRows; ///< in SessionLog: laps, lap time, elapsed time, place
    } const cases[] = {
        {race(1, "7", 1, 95000), u"1|95000|95000|1"_qs},
        {race(2, "8", 1, 96000), u"1|96000|96000|2"_qs},
        {race(1, "7", 1, 95000), u""_qs},
        {race(1, "7", 2, 185000), u"2|90000|185000|1"_qs},
        {race(2, "8", 2, 187000), u"2|91000|187000|2"_qs},
        {race(2, "7", 2, 190000), u""_qs}, // a penalty
        {race(1, "8", 2, 186000), u""_qs}, // and a correction, in the lap's row
        {race(1, "8", 4, 367000), u"4|0|367000|1"_qs}, // a lap was missed
        {"$G,2,\"7\",,\"00:59:59.999\"", u""_qs},
        {race(2, "7", 1, 95000), u""_qs}, // a lap taken away
        {race(2, "7", 2, 190000), u"2|90000|190000|2"_qs}, // and given back
    };
    feed({heartbeat("Green")});
    int known = 0;
    for (const auto &c : cases) {
        feed({c.record});
        EXPECT_EQ(
            rows(u"SELECT Laps, LapTime, ElapsedTime, Rank FROM SessionLog WHERE IDX > %1"_qs.arg(
                known)),
            c.newRows)
            << c.record.toStdString();
        known = rows(u"SELECT COALESCE(MAX(IDX), 0) FROM SessionLog"_qs).toInt();
    }
    EXPECT_EQ(car(u"7"_qs).Laps, 2);
    EXPECT_EQ(car(u"7"_qs).CurrentLap, 3);
}

TEST_F(RMonRaceInfo, linesTheCarsUpAsTheyCome)
{
    feed({entry("5"), entry("7"), entry("8"), race(3, "8", 0, 0), race(1, "7", 0, 0),
          race(1, "8", 0, 0)});
    EXPECT_EQ(numbers(LiveOrder), u"8 7 5"_qs);
    EXPECT_EQ(car(u"7"_qs).StartPosition, 2);
    EXPECT_EQ(car(u"5"_qs).StartPosition, 0);
    EXPECT_EQ(rows(u"SELECT Number, Laps, Rank FROM SessionLog"_qs), u"8|0|1, 7|0|2"_qs);

    // In the first lap the feed's places count, and then the first to complete it leads.
    feed({heartbeat("Green", 5), race(1, "7", 0, 2000)});
    EXPECT_EQ(numbers(LiveOrder), u"7 8 5"_qs);
    EXPECT_EQ(car(u"8"_qs).Position, 2);
    feed({race(1, "8", 1, 95000)});
    EXPECT_EQ(numbers(LiveOrder).left(1), u"8"_qs);
    EXPECT_EQ(car(u"7"_qs).HighestPosition, 1);
    EXPECT_EQ(car(u"7"_qs).LowestPosition, 2);
}

TEST_F(RMonRaceInfo, goesOnWhileTheWindowsShowAReplay)
{
    ReplayState.Active = true;
    ReplayState.Session.LeaderNumber = u"3"_qs;
    feed({entry("7"), entry("8"), heartbeat("Green"), race(1, "7", 1, 95000),
          race(2, "8", 1, 96000)});
    EXPECT_EQ(rows(u"SELECT Number, Rank, ClassRank FROM SessionLog"_qs), u"7|1|1, 8|2|2"_qs);
    EXPECT_EQ(numbers(LiveOrder), u"7 8"_qs);
    EXPECT_TRUE(ReplayState.Active);
    EXPECT_EQ(ShownSession().LeaderNumber, u"3"_qs);
}

TEST_F(RMonRaceInfo, takesLapsOnlyOutsideRaces)
{
    feed({"$B,2,\"Practice 1\"", heartbeat("Green", 300), entry("7"), entry("8"),
          passing("7", 0, 200000), race(5, "7", 1, 291000), race(5, "7", 1, 291000),
          race(5, "7", 2, 381000)});
    EXPECT_EQ(car(u"7"_qs).Position, 1) << "the best laps make the places";
    EXPECT_EQ(car(u"7"_qs).CurrentLap, 3);
    EXPECT_EQ(SessionRecord.LeaderLaps, 3);
    EXPECT_EQ(rows(u"SELECT Laps, LapTime, ElapsedTime FROM SessionLog"_qs),
              u"1|0|291000, 2|90000|381000"_qs);
}

TEST_F(RMonRaceInfo, measuresTheGaps)
{
    const auto gap = [](const QString &number) {
        return car(number).GapToLeader + u' ' + car(number).GapToAhead;
    };
    feed({heartbeat("Green"), race(1, "1", 0, 0), race(2, "2", 0, 0)});
    EXPECT_EQ(gap(u"2"_qs), u" "_qs) << "nobody has completed a lap";
    feed({race(1, "1", 4, 240000), race(2, "2", 4, 242500), race(3, "3", 4, 244000),
          race(4, "4", 3, 290000), race(1, "1", 5, 300000)});
    EXPECT_EQ(gap(u"1"_qs), u"0.000 ---"_qs);
    EXPECT_EQ(gap(u"2"_qs), u"2.500 2.500"_qs) << "as when it crossed the line";
    EXPECT_EQ(gap(u"4"_qs), u"1L 1L"_qs);

    // Each row has the gaps at the end of its lap.
    feed({race(2, "2", 5, 302000), race(3, "3", 5, 305000)});
    EXPECT_EQ(rows(u"SELECT TimeBLeader, LapsBLeader, TimeBPrec, LapsBPrec FROM SessionLog "
                   "WHERE Laps = 5 OR Number = '4' ORDER BY Number"_qs),
              u"0|0|0|0, 2000|0|2000|0, 5000|0|3000|0, |||"_qs)
        << "nobody has seen the other one end its third lap";
    EXPECT_EQ(char(car(u"2"_qs).GapLeaderMark), '+');
    EXPECT_EQ(char(car(u"3"_qs).GapLeaderMark), '-');
    EXPECT_EQ(car(u"3"_qs).LapList[5].GapToLeader, u"5.000"_qs);
    EXPECT_EQ(car(u"3"_qs).LapList[5].LeaderLap, 5);
}

TEST_F(RMonRaceInfo, countsLeadersAndTheirLaps)
{
    feed({heartbeat("Green"), race(1, "1", 1, 90000), race(2, "2", 1, 91000),
          race(1, "1", 2, 180000), race(2, "2", 2, 181000), race(1, "2", 3, 270000),
          race(2, "1", 3, 271000)});
    const TSessionInfo &session = SessionRecord;
    EXPECT_EQ(session.LeadChanges, 1);
    EXPECT_EQ(session.DifferentLeaders, 2) << "cars that have led";
    EXPECT_EQ(session.LeaderNumber, u"2"_qs);
    EXPECT_EQ(MostLapsLed, 2);
    EXPECT_EQ(session.AverageSpeed, 100);
    EXPECT_EQ(LeaderLapList[3].LapTime, 89000);

    feed({heartbeat("Yellow", 300), race(1, "2", 4, 400000), race(2, "1", 4, 401000),
          race(1, "2", 5, 520000)});
    EXPECT_EQ(session.GreenLaps, 3);
    EXPECT_EQ(session.YellowLaps, 2) << "the flag came out within the first one";
    EXPECT_EQ(session.LeaderLaps, 6);

    beginRun(2); // of which nobody has seen the first laps
    feed({heartbeat("Green", 900), race(1, "1", 9, 890000), race(2, "2", 8, 876000)});
    EXPECT_EQ(session.LeadChanges, 0);
    EXPECT_EQ(car(u"2"_qs).GapToLeader, QString()) << "not 14 seconds ahead of the leader";
}

TEST_F(RMonRaceInfo, letsTheTimesDecideWhoHasAPlaceOfALap)
{
    feed({heartbeat("Green"), race(1, "1", 1, 90000), race(2, "2", 1, 91000),
          race(2, "3", 1, 90500)});
    EXPECT_EQ(LapChart[1][2].Number, u"3"_qs);
    EXPECT_EQ(LapChart[1][3].Number, u"2"_qs);
    EXPECT_EQ(car(u"2"_qs).LapList[1].Position, 3);
}

TEST_F(RMonRaceInfo, noticesThatACarHasStopped)
{
    const auto beatOn = [this](int from, int to, const char *flag) {
        for (int second = from; second < to; ++second)
            feed({heartbeat(flag, second)});
    };
    feed({heartbeat("Green"), entry("1"), race(1, "1", 1, 90000), race(1, "1", 2, 180000)});
    beatOn(1, 451, "Green");
    feed({race(1, "1", 2, 180000)});
    EXPECT_EQ(car(u"1"_qs).Status, u"Active"_qs);
    feed({heartbeat("Green", 451), race(1, "1", 2, 180000)});
    EXPECT_EQ(car(u"1"_qs).Status, u"(Active)"_qs);
    EXPECT_EQ(rows(u"SELECT StartTime, EndTime, StartLap, EndLap FROM Stints"_qs),
              u"0|180000|1|2"_qs);
    feed({race(1, "1", 3, 470000)});
    beatOn(480, 1500, "Yellow");
    feed({heartbeat("Green", 1500)});
    EXPECT_EQ(car(u"1"_qs).Status, u"Active"_qs) << "nobody drives as fast under yellow";
    beatOn(1501, 2400, "Green");
    EXPECT_EQ(car(u"1"_qs).Status, u"(Active)"_qs);
}

TEST_F(RMonRaceInfo, noticesItAlsoWhereHeartbeatsAreLeftOut)
{
    feed({heartbeat("Green"), entry("1"), race(1, "1", 1, 90000), race(1, "1", 2, 180000)});
    for (int second = 1; second < 480; ++second)
        if (second % 60 > 5)
            feed({heartbeat("Green", second)});
    EXPECT_EQ(car(u"1"_qs).Status, u"(Active)"_qs);
}

/// However short the next silence is.
TEST_F(RMonRaceInfo, takesNoCarForStoppedOfWhichASilentFeedToldNothing)
{
    feed({heartbeat("Green"), entry("1"), race(1, "1", 1, 90000), race(1, "1", 2, 180000)});
    for (int second = 1; second < 1080; ++second)
        if (second < 200 || (second >= 1000 && second % 60 > 5))
            feed({heartbeat("Green", second)});
    EXPECT_EQ(car(u"1"_qs).Status, u"Active"_qs);
}
