#include "FeedTest.h"
#include "FlagSeconds.h"
#include "Numbers.h"
#include "Registry.h"

class RMonHeartbeats : public FeedTest
{
protected:
    /// At so many seconds of the race, which began at 10:00.
    void beat(int seconds, const QByteArray &flag, const QByteArray &lapsToGo = "9999")
    {
        const auto clock = [](int time) {
            return "\"" + QTime(0, 0).addSecs(time).toString(u"hh:mm:ss"_qs).toLatin1() + "\"";
        };
        decode("$F," + lapsToGo + ',' + clock(1800 - seconds) + ',' + clock(36000 + seconds) + ','
               + clock(seconds) + ",\"" + flag + "\"");
    }
    static QString periods()
    {
        QStringList flags;
        for (const TFlagInfo &period : FlagPeriods)
            flags += period.TrackStatus;
        return flags.join(u' ');
    }
};

TEST_F(RMonHeartbeats, followsTheFlags)
{
    decode("$B,1,\"Race\"");
    struct
    {
        QByteArray flag;
        QString status;
        QString session;
        QString periods;
    } const beats[] = {
        {"      ", u"UNFLAGGED"_qs, u"Waiting to Begin"_qs, u""_qs},
        {"Green ", u"G"_qs, u"In Progress"_qs, u"Green"_qs},
        {"green", u"G"_qs, u"In Progress"_qs, u"Green"_qs},
        {"Yellow", u"Y"_qs, u"In Progress"_qs, u"Green Yellow"_qs},
        {"Red   ", u"Red"_qs, u"In Progress"_qs, u"Green Yellow Red"_qs},
        {"red", u"Red"_qs, u"In Progress"_qs, u"Green Yellow Red"_qs},
        {"Green ", u"G"_qs, u"In Progress"_qs, u"Green Yellow Red Green"_qs},
        {"Finish", u"K"_qs, u"In Progress"_qs, u"Green Yellow Red Green Checkered"_qs},
        {"Finish", u"K"_qs, u"In Progress"_qs, u"Green Yellow Red Green Checkered"_qs},
        {"      ", u"C"_qs, u"Finished"_qs, u"Green Yellow Red Green Checkered COLD"_qs},
        {"      ", u"C"_qs, u"Finished"_qs, u"Green Yellow Red Green Checkered COLD"_qs},
        {"Green ", u"G"_qs, u"In Progress"_qs, u"Green Yellow Red Green Checkered COLD Green"_qs},
    };
    int seconds = 0;
    for (const auto &beat : beats) {
        SCOPED_TRACE(seconds);
        RMonHeartbeats::beat(seconds, beat.flag);
        EXPECT_EQ(SessionRecord.TrackStatus, beat.status);
        EXPECT_EQ(SessionRecord.SessionStatus, beat.session);
        EXPECT_EQ(periods(), beat.periods);
        seconds += 100;
    }
    EXPECT_EQ(SessionRecord.NumYellows, 1);
    EXPECT_EQ(SessionRecord.PreviousTrackStatus, u"C"_qs);
    // Each period counts from a second before its heartbeat to the next one's start.
    EXPECT_EQ(rows(u"SELECT TrackStatus, ElapsedTime, Duration, GreenTime, YellowTime, RedTime "
                   "FROM FlagTimes ORDER BY IDX LIMIT 4"_qs),
              u"Green|99.0|200.0|200000|0|0, Yellow|299.0|100.0|200000|100000|0, "
              "Red|399.0|200.0|200000|100000|200000, Green|599.0|100.0|300000|100000|200000"_qs);
}

TEST_F(RMonHeartbeats, aWhiteFlagLeavesTheGreenOneRunning)
{
    decode("$B,1,\"Race\"");
    int seconds = 0;
    for (const char *flag : {"Green ", "Yellow", "Green ", "White "})
        beat(seconds += 100, flag);
    beat(seconds += 30, "White ");
    EXPECT_EQ(runningFlag(SessionRecord), u'G');
    EXPECT_EQ(secondsUnder(u'G', SessionRecord), 231); // the flag that is out, from a second before
    beat(seconds += 10, "Finish");
    EXPECT_EQ(secondsUnder(u'G', SessionRecord), 240);
}

TEST_F(RMonHeartbeats, announcesHowLongTheFormerFlagWasOut)
{
    SessionRecord.TrackStatus = u"U"_qs;
    const auto announced = [this](const QByteArray &seconds, const QByteArray &flag) {
        return decode("$F,9999,\"00:00:00\",\"10:40:" + seconds + "\",\"00:40:" + seconds + "\",\""
                      + flag + '"')
            .announcement;
    };
    // Nobody knows for how long the one was out with which the program joined.
    EXPECT_TRUE(announced("00", "Green ").endsWith(u"Green Flag since before 00:40:00"));
    EXPECT_TRUE(announced("30", "Red   ").endsWith(u"Red Flag at: 00:40:30"));
    EXPECT_TRUE(announced("45", "Green ").endsWith(u"Green Flag at: 00:40:45 (15 Red time)"));
}

TEST_F(RMonHeartbeats, restartsTheFlagTimesWhenAskedTo)
{
    for (const bool restarts : {false, true}) {
        m_rmonitor.ResetFlagsOnFirstFlag = restarts;
        SessionRecord.GreenTime = 500;
        SessionRecord.TrackStatus = u"C"_qs;
        FlagPeriods.clear();
        beat(100, "Green");
        EXPECT_EQ(SessionRecord.GreenTime, restarts ? 0 : 500);
    }
}

TEST_F(RMonHeartbeats, setsTheClocks)
{
    SessionRecord.StartDate = 45000;
    beat(300, "Green");
    EXPECT_EQ(SessionRecord.TimeOfDayText, u"10:05:00"_qs);
    EXPECT_EQ(SessionRecord.StartTimeOfDay, 36000000);
    EXPECT_DOUBLE_EQ(SessionRecord.StartDateTime, 45000 + 10 / 24.0);
    EXPECT_EQ(SessionRecord.TimeToGoSeconds, 1500);
    EXPECT_EQ(SessionRecord.TimeLimitSeconds, 1800);
    EXPECT_EQ(SessionRecord.TimeToGoText, u"25:00"_qs);
    EXPECT_EQ(SessionRecord.RaceTimeText, u"00:05:00"_qs);

    // Past midnight, with fractions, and without a time to go
    decode("$F,9999,\"00:00:00\",\"01:00:00.500\",\"15:00:00\",\"Green\"");
    EXPECT_EQ(SessionRecord.TimeOfDayText, u"01:00:00"_qs);
    EXPECT_DOUBLE_EQ(SessionRecord.CurrentDateTime, 45001 + 1 / 24.0);
    EXPECT_EQ(SessionRecord.TimeToGoSeconds, 0);

    setDecimalSeparator(u','); // what follows the user's decimals is no exponent
    decode("$F,9999,\"00:00:00\",\"01:00:01,000e300\",\"15:00:00\",\"Green\"");
    setDecimalSeparator({});
    EXPECT_EQ(SessionRecord.FeedTimeOfDay, 3'601'000);

    // No time of day: nothing; no other clock: only the time of day
    for (const QByteArray time : {"", "00:00:00", "12:00:00"})
        EXPECT_EQ(decode("$F,0,\"00:00:00\",\"" + time + "\",\"00:00:00\",\"\"").status,
                  u"Empty Heartbeat @"_qs + QString::fromLatin1(time));
    EXPECT_EQ(SessionRecord.TimeOfDayText, u"12:00:00"_qs);
    EXPECT_EQ(SessionRecord.ElapsedSeconds, 54000);
    EXPECT_EQ(SessionRecord.TrackStatus, u"G"_qs);
}

TEST_F(RMonHeartbeats, followsClocksThatAreCorrected)
{
    decode("$B,1,\"Race\"");
    const auto startAfter = [this](const QByteArray &timeOfDay, const QByteArray &raceTime) {
        decode("$F,9999,\"00:00:00\",\"" + timeOfDay + "\",\"" + raceTime + "\",\"Green\"");
        return SessionRecord.StartTimeOfDay / 1000;
    };
    const auto isNewest = [this](const QByteArray &timeOfDay) {
        return decode(R"($L,"7","SF","SFT","06/14/2025",")" + timeOfDay + R"(",1,"A")").crossed
            == 0;
    };
    EXPECT_EQ(startAfter("10:01:00", "00:01:00"), 36000);
    EXPECT_EQ(startAfter("10:01:01", "00:00:31"), 36030) << "the race clock was set back";
    EXPECT_TRUE(isNewest("10:01:05.000"));
    EXPECT_EQ(startAfter("09:01:06", "00:00:36"), 32430) << "summer time has ended";
    EXPECT_TRUE(isNewest("09:02:35.000"));
    EXPECT_EQ(CompetitorList[0].Location.LastCrossingTime, 125'000);
}

TEST_F(RMonHeartbeats, aRunThatJustStopsIsOver)
{
    decode("$B,1,\"Race\"");
    beat(100, "Green");
    for (const auto &[clock, flag] : {std::pair("10:01:41", u"G"_qs), {"10:01:51", u"C"_qs}}) {
        decode(QByteArray(R"($F,0,"00:00:00",")") + clock + R"(","00:00:00","      ")");
        EXPECT_EQ(SessionRecord.TrackStatus, flag);
    }
}

TEST_F(RMonHeartbeats, aStartUpToMidnightIsOfTheDayBefore)
{
    for (const auto &[raceTime, hour] : {std::pair("03:00:00", 22), {"01:00:00", 24}}) {
        SessionRecord.StartDate = 45001;
        SessionRecord.StartTimeOfDay = 0; // not known
        decode(QByteArray("$F,9999,\"05:00:00\",\"01:00:00\",\"") + raceTime + "\",\"Green\"");
        EXPECT_EQ(SessionRecord.StartDate, 45000);
        EXPECT_EQ(SessionRecord.StartTimeOfDay, hour * 3600000);
        EXPECT_DOUBLE_EQ(SessionRecord.StartDateTime, 45000 + hour / 24.0);
        EXPECT_DOUBLE_EQ(SessionRecord.CurrentDateTime, 45001 + 1 / 24.0);
    }
}

TEST_F(RMonHeartbeats, countsTheLapsToGo)
{
    struct
    {
        QByteArray lapsToGo;
        int leaderLap, raceLaps, expected;
    } const cases[] = {{"10", 5, 14, 10}, {"9999", 5, 0, 99999}, {"50", 0, 50, 50},
                       {"-3", 5, 1, 0},   {"10", 5, 14, 10},     {"x", 9, 14, 10}};
    for (const auto &c : cases) {
        SessionRecord.LeaderLaps = c.leaderLap;
        beat(100, "Green", c.lapsToGo);
        EXPECT_EQ(SessionRecord.RaceLaps, c.raceLaps) << c.lapsToGo.toStdString();
        EXPECT_EQ(SessionRecord.LapsToGo, c.expected) << c.lapsToGo.toStdString();
    }
}

TEST_F(RMonHeartbeats, removesPlaceholdersAfterAnInitRecord)
{
    for (const QString &number : {u"1"_qs, u"2"_qs, u"3"_qs, u"4"_qs})
        CompetitorList[FindOrAddCompetitor(number, -1, true)].Status = u"***"_qs;
    CompetitorList[0].LastName = u"Lee"_qs;
    CompetitorList[2].Laps = 5;
    LiveOrder = {{}, {3, 0}, {2, 5}, {1, 0}, {0, 0}};
    beat(100, "Green");
    EXPECT_EQ(CompetitorList.size(), 4);
    decode("$I,\"10:00:00\",\"12 Jan 01\"");
    beat(101, "Green");
    ASSERT_EQ(CompetitorList.size(), 2);
    EXPECT_EQ(CompetitorList[1].Number, u"3"_qs);
    EXPECT_EQ(LiveOrder[2].Index, 1);
}
