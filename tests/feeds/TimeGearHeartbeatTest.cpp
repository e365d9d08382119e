/*
 * Checks what the two kinds of heartbeat, "$H" and "$X", and the flag record "$F" do to the
 * clocks, the flag periods, the race length and the stored times. beat() moves the computer's
 * clock together with the feed's, since the decoder compares the two. The flag can come from any
 * of the three records, and many tests are about which one counts when they disagree or arrive in
 * another order. Flag periods are kept twice, in FlagPeriods and in the FlagTimes table, and
 * flagRows() prints the latter in one line.
 */
#include "TimeGearTest.h"

#include "DateTimes.h"
#include "FlagPeriods.h"
#include "FlagSeconds.h"
#include "Registry.h"

class TimeGearHeartbeat : public TimeGearTest
{
protected:
    static constexpr int Noon = 1704110400; ///< 2024-01-01 12:00, seconds since 1970

    void SetUp() override
    {
        TimeGearTest::SetUp();
        setClock(0);
        SessionRecord.RunType = u"R"_qs;
    }
    static void setClock(double seconds)
    {
        // Moments are counted in days with a fraction: Noon is 45292.5, so seconds have to be
        // divided before they are added.
        setClockForTests(UnixSecondsToDateTime(Noon) + seconds / SecondsPerDay);
    }
    static QByteArray hex(double number)
    {
        return QByteArray::number(qint64(number), 16).toUpper();
    }

    void beat(double seconds, const QByteArray &flag, const QByteArray &rest = {})
    {
        // The time of day is sent in whole seconds, the elapsed time in tenths of a millisecond:
        // 300.5 seconds become 3005000, which is 2DDA48.
        setClock(seconds);
        decode("$H|N|1|TST1|" + flag + '|' + hex(Noon + seconds) + '|' + hex(seconds * 10000)
               + rest);
    }
    /// The totals are those of each flag with the period that lasts.
    FeedNews flag(const QByteArray &flag, int green, int yellow, int red = 0)
    {
        // The 3 near the end is the number of lead changes, the last column of flagRows().
        return decode("$F|N|1|TST1|" + flag + "||" + hex(green * 10000.0) + "|5|"
                      + hex(yellow * 10000.0) + "|2|" + hex(red * 10000.0) + "|1|12|3|101.5");
    }
    /// Whether it tells of a new flag.
    bool seriesBeat(const QByteArray &flag, double flagStart, const QByteArray &clocks = "|||||")
    {
        // The numbers are hexadecimal seconds: 100 is 256 of green, 50 is 80 of yellow, and 384 is
        // 900 to go. Only the start of the flag is in tenths of a millisecond.
        const FeedNews news = decode("$X|N|1|TST1|Cup|Ring|2.5|Oval|100|50|0|" + flag + '|'
                                     + hex(flagStart * 10000) + "|384|" + clocks);
        return news.announcement.startsWith(u"FLAG -> "_qs + QString::fromLatin1(flag));
    }
    FeedNews decode(const QByteArray &text) { return TimeGearTest::decode(text.constData()); }
    static QString flagRows()
    {
        // A row's totals are those from before its own period, so a first green period has a
        // GreenTime of 0 however long it lasts.
        return rows(u"SELECT TrackStatus, ElapsedTime, Duration, GreenTime / 10000, "
                    "YellowTime / 10000, LeadChanges FROM FlagTimes ORDER BY IDX"_qs);
    }
};

TEST_F(TimeGearHeartbeat, setsTheClocks)
{
    SessionRecord.TimeLimitSeconds = 1000;
    decode("$H|N|1|TST1|G||2DC6C0|0");
    EXPECT_FALSE(m_timegear.HasMLP);
    // FFFF means that no laps to go are told. The time to go is 600 seconds, so the limit of 1000
    // set above is replaced by 300.5 + 600 = 900.5.
    beat(300.5, "G", "|FFFF|" + hex(600 * 10000));
    EXPECT_EQ(SessionRecord.SessionCode, u"TST1"_qs);
    EXPECT_EQ(SessionRecord.TimeOfDayText, u"12:05:00"_qs);
    EXPECT_EQ(SessionRecord.FeedTimeOfDay, qint64(43500) * 10000);
    EXPECT_EQ(SessionRecord.StartDate, 45292);
    EXPECT_EQ(SessionRecord.ElapsedSeconds, 300.5);
    EXPECT_EQ(SessionRecord.RaceTimeText, u"5:00"_qs);
    EXPECT_EQ(SessionRecord.TimeToGoText, u"10:00"_qs);
    EXPECT_EQ(SessionRecord.TimeLimitSeconds, 900.5);
    EXPECT_EQ(SessionRecord.LapsToGo, 0);
    EXPECT_EQ(SessionRecord.SessionStatus, u"In Progress"_qs);

    beat(310.5, "K"); // the time to go follows from the limit
    EXPECT_EQ(SessionRecord.TimeToGoSeconds, 590);
    EXPECT_EQ(SessionRecord.SessionStatus, u"In Progress"_qs);
    // With this flag the elapsed time stands still at 310.5, although the record says 320.5. The
    // dashes count as no error.
    beat(320.5, "C", "|-|-");
    EXPECT_EQ(SessionRecord.ElapsedSeconds, 310.5);
    EXPECT_EQ(SessionRecord.SessionStatus, u"FINISHED"_qs);

    // A damaged record changes nothing.
    decode("$H|N|1|TST1|G|65920080|2DCzC0|0");
    EXPECT_EQ(m_timegear.errorcount, 1);
    EXPECT_EQ(SessionRecord.TrackStatus, u"C"_qs);
}

TEST_F(TimeGearHeartbeat, countsTheLapsOfARace)
{
    // The cases build on each other. The length is the laps completed plus those left, but a
    // difference of one lap doesn't change a known length: 1 + 50 and 0 + 49 both leave 50. A
    // larger one does, as 40 + 30 gives 70. 9999 laps left tell no length, nor does FFFF.
    struct
    {
        const char *lapsToGo;
        int completed, lapsLeft, raceLaps;
    } const cases[] = {
        {"|32", 0, 50, 50},  {"|32", 1, 50, 50},  {"|31", 0, 49, 50},
        {"|1E", 20, 30, 50}, {"|1E", 40, 30, 70}, {"|270F", 1, 9999, 0},
        {"|FFFF", 5, 0, 0},  {"", 5, 0, 0},       {"|1E", 20, 30, 50}, // joined late
        {"|14", 20, 20, 40}, // shortened
    };
    for (const auto &[lapsToGo, completed, lapsLeft, raceLaps] : cases) {
        // Places count from 1, so the first element is empty.
        LiveOrder = {{}, {0, completed}};
        beat(100, "G", lapsToGo);
        EXPECT_EQ(SessionRecord.LapsToGo, lapsLeft) << lapsToGo;
        EXPECT_EQ(SessionRecord.RaceLaps, raceLaps) << lapsToGo;
    }
}

TEST_F(TimeGearHeartbeat, mayTellTheEndOfARaceByMistake)
{
    TCompetitorInfo &leader = CompetitorList[FindOrAddCompetitor(u"7"_qs, -1, true)];
    leader.Laps = 10;
    leader.ElapsedTime = 1'000;
    int seconds = 1000;
    // The leader has 10 laps. "W" means one more, 11, while "K" and a "U" after it end the race at
    // 10. If another flag follows, the end is withdrawn and the length is unknown again, which is
    // 0.
    for (const char *flag : {"G", "W", "G", "K", "Y", "K", "U", "G"}) {
        beat(seconds += 5, flag, "|0|" + hex(600 * 10000));
        finishBurst();
        const bool isEnding = *flag == 'K' || *flag == 'U';
        EXPECT_EQ(SessionRecord.RaceLaps, *flag == 'W' ? 11 : isEnding ? 10 : 0) << flag;
    }
}

TEST_F(TimeGearHeartbeat, warnsOnceOfAComputerClockThatIsBehind)
{
    int warnings = 0;
    host().message = [&](const QString &) { ++warnings; };
    const auto beatAt = [&](double daysAhead) {
        setClock(-daysAhead * SecondsPerDay);
        decode("$H|N|1|TST1|G|" + hex(Noon) + "|2710|0");
        // The record tells an elapsed time of 2710, one second. It is set back to 0 below so that
        // the next call can't mistake the old value for a new one.
        const bool isTaken = SessionRecord.ElapsedSeconds == 1;
        SessionRecord.ElapsedSeconds = 0;
        return isTaken;
    };
    EXPECT_TRUE(beatAt(2.9));
    EXPECT_FALSE(beatAt(3.1));
    EXPECT_FALSE(beatAt(3.1));
    EXPECT_EQ(warnings, 1);
    // A heartbeat that is taken arms the warning again; that's why the next bad one is the second
    // warning and not a repeat.
    EXPECT_TRUE(beatAt(0));
    EXPECT_FALSE(beatAt(4));
    EXPECT_EQ(warnings, 2);
}

TEST_F(TimeGearHeartbeat, tellsWhenOnlyOtherSessionsRun)
{
    SessionFilter = u"OTHER"_qs;
    beat(10, "G");
    EXPECT_EQ(SessionRecord.TrackStatus, u"SESSION TST1 FILTERED"_qs);
    SessionFilter = u"TST1"_qs;
    beat(11, "G");
    // Once the wanted session has been heard, others no longer show in the track status.
    decode("$H|N|1|TST2|Y|65920080|0|0");
    EXPECT_EQ(SessionRecord.TrackStatus, u"G"_qs);
}

TEST_F(TimeGearHeartbeat, keepsAPeriodForEveryFlag)
{
    const int leader = FindOrAddCompetitor(u"12"_qs, -1, true);
    CompetitorList[leader].CurrentLap = 7;
    LiveOrder = {{}, {leader, 6}};
    SessionRecord.StartDateTime = 45292.5;
    beat(0, "U");
    beat(100, "G");
    flag("G", 0, 0);
    beat(160, "G");
    // The 60 seconds include the period that lasts, so GreenTime, the total before it, remains 0.
    flag("G", 60, 0);
    EXPECT_EQ(SessionRecord.GreenTime, 0);
    EXPECT_EQ(flagRows(), u"G|100.0|60.0|0|0|3"_qs);

    CompetitorList[leader].CurrentLap = 9;
    const FeedNews yellow = flag("Y", 60, 0); // before the heartbeat that tells the same
    EXPECT_TRUE(yellow.status.startsWith(u"YELLOW Flag at: 2:40 (12:02:40) "));
    EXPECT_EQ(SessionRecord.PitLaneStatus, u'C');
    // The flag record came at 160 seconds, so this heartbeat only confirms it and the period still
    // starts at 160.
    beat(161, "Y");
    // Here the heartbeat opens the period, and the flag record that follows brings the totals:
    // yellow lasted from 160 to 200, which is 40 seconds.
    beat(200, "R"); // before the flag record
    flag("R", 60, 40);
    EXPECT_EQ(SessionRecord.PreviousTrackStatus, u"Y"_qs);
    EXPECT_EQ(SessionRecord.YellowTime, 40);
    EXPECT_EQ(flagRows(), u"G|100.0|60.0|0|0|3, Y|160.0|40.0|60|0|3, R|200.0|0.0|60|40|3"_qs);
    ASSERT_EQ(FlagPeriods.size(), 3);
    EXPECT_EQ(FlagPeriods[1].LeaderLap, 9);
    EXPECT_EQ(FlagPeriods[1].StartTime, 1600000);
    EXPECT_EQ(FlagPeriods[2].LeaderNumber, u"12"_qs);
    EXPECT_EQ(rows(u"SELECT round((TOD - 45292.5) * 86400) FROM FlagTimes"_qs),
              u"100.0, 160.0, 200.0"_qs);

    // Rows made from FlagPeriods give no duration to the last period, as its end isn't known yet.
    const QString again = u"G|100.0|60.0|0|0|3, Y|160.0|40.0|60|0|3, R|200.0||60|40|3"_qs;
    FlagTimesTable.remove({{"SessionCode", u"TST1"}});
    storeFlagPeriodsAgain();
    EXPECT_EQ(flagRows(), again);
    // A program that was started again has met the caution later.
    FlagTimesTable.update(FlagTimesTable.find({{"TrackStatus", u"Y"}}), {{"ElapsedTime", 190}});
    storeFlagPeriodsInPlace();
    EXPECT_EQ(flagRows(), again);
    // The session's clock had stood, which only the row knows.
    FlagTimesTable.update(FlagTimesTable.find({{"TrackStatus", u"G"}}), {{"Duration", 75}});
    storeFlagPeriodsInPlace();
    EXPECT_TRUE(flagRows().startsWith(u"G|100.0|75.0|"_qs));
    // It was followed for longer than these periods, from somewhere on.
    FlagTimesTable.remove({{"SessionCode", u"TST1"}});
    // This row has no elapsed time and disappears. The one at 500 lies after all known periods, so
    // it stays and ends the red one: 500 - 200 = 300 seconds.
    FlagTimesTable.insert({{"SessionCode", u"TST1"}, {"TrackStatus", u"Y"}});
    FlagTimesTable.insert(
        {{"SessionCode", u"TST1"}, {"TrackStatus", u"G"}, {"ElapsedTime", 500}, {"Duration", 30}});
    storeFlagPeriodsInPlace();
    EXPECT_EQ(
        flagRows(),
        u"G|100.0|60.0|0|0|3, Y|160.0|40.0|60|0|3, R|200.0|300.0|60|40|3, G|500.0|30.0|||"_qs);

    // An unknown flag tells only totals, a record of kind "R" nothing.
    flag("Q", 60, 41);
    EXPECT_EQ(SessionRecord.TrackStatus, u"R"_qs);
    EXPECT_EQ(SessionRecord.YellowTime, 41);
    decode("$F|R|1|TST1|G||0|0|0|0|0");
    EXPECT_EQ(SessionRecord.YellowTime, 41);
    // The flag is taken even so, and the totals known before remain.
    decode("$F|N|1|TST1|Y||-|-|-|-|-|-|12|-"); // its totals can't be read
    EXPECT_EQ(SessionRecord.TrackStatus, u"Y"_qs);
    EXPECT_EQ(SessionRecord.YellowTime, 41);
}

TEST_F(TimeGearHeartbeat, countsTheTimeUnderWhiteInNoTotal)
{
    beat(100, "G");
    // White lasts from 160 to 210, but the records go on telling 60 seconds of green, and
    // secondsUnder() must not add the time since then.
    for (const auto &[seconds, letter] : {std::pair{160, "W"}, {200, "W"}, {210, "K"}}) {
        flag(letter, 60, 0);
        beat(seconds, letter);
        EXPECT_EQ(secondsUnder(u'G', SessionRecord), 60) << seconds;
    }
}

TEST_F(TimeGearHeartbeat, maySayTheFormerFlagOnceMore)
{
    beat(10, "G");
    flag("Y", 11, 0);
    // One heartbeat may lag behind the flag record. After "Y" has been confirmed at 12, the next
    // "G" is a real change.
    beat(11, "G");
    EXPECT_EQ(SessionRecord.TrackStatus, u"Y"_qs);
    beat(12, "Y");
    EXPECT_EQ(FlagPeriods.size(), 2);
    beat(13, "G");
    EXPECT_EQ(SessionRecord.TrackStatus, u"G"_qs);
}

TEST_F(TimeGearHeartbeat, tellsSinceWhenAFlagIsOutThatChangedBeforeTheSessionWasRestored)
{
    for (const QString &run : {u"R"_qs, u"P"_qs}) {
        SCOPED_TRACE(run.toStdString());
        // The second run needs a fresh session, not the periods of the first.
        TearDown();
        SetUp();
        SessionRecord.RunType = run;
        beat(10, "G");
        flag("G", 0, 0);
        beat(20, "R");
        flag("R", 10, 0);
        m_timegear.sessionReplaced(InputBuffer);
        // No heartbeat has told the session's clock since it was replaced, so the start of this
        // flag isn't known. The period begins with the next heartbeat, at 90, and the 30 seconds
        // count as earlier yellow.
        flag("Y", 10, 30, 20); // told once
        beat(90, "Y");
        EXPECT_EQ(SessionRecord.YellowTime, 30);
        ASSERT_EQ(FlagPeriods.size(), 3);
        EXPECT_EQ(FlagPeriods[2].StartTime, 90 * 10'000);
    }
}

TEST_F(TimeGearHeartbeat, aRunThatIsOverIsRepeatedWithItsLastFlagRecord)
{
    int second = 10;
    for (const QString &run : {u"R"_qs, u"P"_qs}) {
        SessionRecord.RunType = run;
        beat(second++, "G");
        flag("K", 12, 1);
        beat(second, "K");
        beat(second, "C");
        const int periods = FlagPeriods.size();
        // After "C" this record repeats an older flag. It must not open a period, and neither must
        // the "C" that follows.
        flag("K", 12, 1);
        beat(second, "C");
        EXPECT_EQ(FlagPeriods.size(), periods) << run.toStdString();
    }
}

TEST_F(TimeGearHeartbeat, whoJoinsARaceThatIsOverHearsItsTotals)
{
    beat(500, "C");
    // The totals go into the row of the "C" that is already there, and the "K" gets none of its
    // own.
    flag("K", 400, 90);
    EXPECT_EQ(secondsUnder(u'G', SessionRecord), 400);
    EXPECT_EQ(SessionRecord.NumYellows, 1);
    EXPECT_EQ(rows(u"SELECT TrackStatus, GreenTime / 10000, YellowTime / 10000 FROM FlagTimes"_qs),
              u"C|400|90"_qs);
}

TEST_F(TimeGearHeartbeat, tellsTheStartWhenNoCarDoesAnyMore)
{
    SessionRecord.JoinedSeconds = 300; // as restored from a file that doesn't know the start
    SessionRecord.ElapsedSeconds = 400;
    SessionRecord.CurrentDateTime = 45292 + 400 / SecondsPerDay;
    beat(500, "K");
    // The lap ended at 3D0900, which is 400 seconds into the race.
    decode("$C|N|4|TST1|1|7||4|3D0900|F4240|T|F4240|1|0|0|0|0|||Active|K|1|3|1|4|Ann Lee|A");
    const auto timesOfDay = [] {
        const TCompetitorInfo &car = CompetitorList[0];
        return std::vector{car.TOD, car.LapList[4].TOD, car.BestLap.TOD,
                           rows(u"SELECT TOD FROM SessionLog"_qs).toLongLong(),
                           rows(u"SELECT TOD FROM Session"_qs).toLongLong()};
    };
    EXPECT_EQ(timesOfDay(), std::vector<qint64>(5, 0)) << "a time of the race is none";
    // Now the start follows from the heartbeat: 501 seconds before 12:08:21 is 12:00:00. The lap
    // that ended 400 seconds later gets 12:06:40, in the car, its lap, its best lap and both
    // tables.
    beat(501, "C");
    EXPECT_EQ(timesOfDay(), std::vector<qint64>(5, (12 * 3600 + 400) * 10000));
}

TEST_F(TimeGearHeartbeat, knowsTheTimeOfDayWhenItsClockStoodUnderRed)
{
    SessionRecord.StartDateTime = UnixSecondsToDateTime(Noon);
    // Unlike beat(), this lets the time of day run on while the elapsed time stands.
    const auto at = [this](int clock, int elapsed, const QByteArray &flag) {
        setClock(clock);
        decode("$H|N|1|TST1|" + flag + '|' + hex(Noon + clock) + '|' + hex(elapsed * 10000.0));
    };
    at(0, 0, "U");
    at(100, 100, "G");
    for (int second = 101; second <= 161; ++second)
        at(second, 101, "R");
    flag("R", 1, 0, 60);
    EXPECT_EQ(SessionRecord.RedTime, 0) << "before this one";
    EXPECT_EQ(secondsUnder(u'R', SessionRecord), 60);
    at(162, 102, "G");
    // Red lasts 61 seconds by the time of day, from 101 to 162, although the elapsed time moved on
    // by only one. The times of day of the rows follow the clock too.
    EXPECT_EQ(rows(u"SELECT TrackStatus, ElapsedTime, Duration, round((TOD - %1) * 86400) "
                   "FROM FlagTimes ORDER BY IDX"_qs.arg(SessionRecord.StartDateTime, 0, 'f', 9)),
              u"G|100.0|1.0|100.0, R|101.0|61.0|101.0, G|102.0|0.0|162.0"_qs);
}

TEST_F(TimeGearHeartbeat, aSeriesHeartbeatAloneTellsEverything)
{
    FindOrAddClass(u"GT"_qs, true);
    FindOrAddClass(u"P2"_qs, true);
    SessionRecord.Series = u"Series"_qs;
    SessionRecord.SessionCode = u"TST1"_qs;
    EXPECT_FALSE(seriesBeat("", 0));
    // Clock, elapsed time, laps of the race and of the leader
    const QByteArray clocks = "||" + hex(Noon) + "|12C|50|A";
    EXPECT_TRUE(seriesBeat("G", 100, clocks + "||R|Underway"));
    EXPECT_EQ(SessionRecord.EventName, u"Cup"_qs);
    EXPECT_TRUE(TrackRecord.IsOval);
    EXPECT_EQ(SessionRecord.TrackLength, 2.5);
    EXPECT_EQ(SessionRecord.TimeOfDayText, u"12:00:00"_qs);
    EXPECT_EQ(SessionRecord.ElapsedSeconds, 300);
    EXPECT_EQ(SessionRecord.JoinedSeconds, 300);
    EXPECT_EQ(SessionRecord.TimeLimitSeconds, 1200);
    EXPECT_EQ(SessionRecord.TimeToGoText, u"15:00"_qs);
    EXPECT_EQ(SessionRecord.RaceLaps, 80);
    EXPECT_EQ(SessionRecord.LeaderLaps, 11);
    EXPECT_EQ(SessionRecord.Series, u"GT_P2_"_qs);
    EXPECT_EQ(SessionRecord.SessionStatus, u"Underway"_qs);

    EXPECT_FALSE(seriesBeat("G", 100, clocks));
    // A time of day in plain text at the end wins over the one in seconds.
    EXPECT_TRUE(seriesBeat("Y", 250, clocks + "|||||10:15:30.00"));
    EXPECT_EQ(SessionRecord.TimeOfDayText, u"10:15:30"_qs);
    EXPECT_TRUE(seriesBeat("Y", 260, clocks)); // corrected
    // Green ran from 100 to 260. The yellow row began at 260 and has lasted 40 seconds, so 40 of
    // the 80 yellow seconds were before it. The green row, written at 300, had 256 - 200 = 56
    // before it.
    EXPECT_EQ(flagRows(), u"G|100.0|160.0|56|80|0, Y|260.0|40.0|256|40|0"_qs);

    // The older layout
    seriesBeat("Y", 260, "3C|" + hex(Noon + 60) + "|168|" + hex(36000 * 10000.0));
    EXPECT_EQ(SessionRecord.RaceLaps, 60);
    EXPECT_EQ(SessionRecord.ElapsedSeconds, 360);
    EXPECT_EQ(SessionRecord.StartTimeOfDay, 360000000);
    EXPECT_EQ(SessionRecord.TimeOfDayText, u"12:01:00"_qs);
    // 80000000 is negative as a number of 32 bits, so the elapsed time stays.
    seriesBeat("Y", 260, "3C|" + hex(Noon + 61) + "|80000000|");
    EXPECT_EQ(SessionRecord.ElapsedSeconds, 360);
    EXPECT_TRUE(seriesBeat("G", 400, "3C|" + hex(Noon + 62) + "|-|-"));
}

TEST_F(TimeGearHeartbeat, aCountdownToTheStartLimitsNoRace)
{
    const auto seriesBeat = [this](const char *flag, int elapsed, int toGo) {
        decode("$X|N|1|TST1|Cup|Ring|2.5|Oval|0|0|0|" + QByteArray(flag) + "|0|" + hex(toGo) + "|||"
               + hex(Noon) + '|' + hex(elapsed) + "|50|1||R");
        return SessionRecord.TimeLimitSeconds;
    };
    // One second to go under "U" is shown, but gives no limit. Nor does zero after the start; only
    // 2 + 3598 makes the 3600.
    EXPECT_EQ(seriesBeat("U", 0, 1), 0);
    EXPECT_EQ(SessionRecord.TimeToGoText, u"1"_qs);
    EXPECT_EQ(seriesBeat("G", 1, 0), 0);
    EXPECT_EQ(seriesBeat("G", 2, 3598), 3600);
}

TEST_F(TimeGearHeartbeat, theOtherHeartbeatComesFirst)
{
    SessionRecord.RunName = u"Race"_qs;
    beat(0, "U");
    beat(100, "G");
    // This clock says 07:00 while the other heartbeat said 12:01:40. The difference is taken as
    // five whole hours, so 12:00:00 is shown.
    const QByteArray clocks = "50|" + hex(Noon - 5 * 3600) + "|12C|0";
    seriesBeat("Y", 100.5, clocks + "|9||P");
    EXPECT_EQ(SessionRecord.TrackStatus, u"G"_qs); // not yet
    EXPECT_EQ(FlagPeriods[0].StartTime, 1000000);
    EXPECT_EQ(SessionRecord.RunType, u"R"_qs);
    EXPECT_EQ(SessionRecord.ElapsedSeconds, 300); // unless these times are ignored
    EXPECT_EQ(SessionRecord.TimeOfDayText, u"12:00:00"_qs); // the clocks are five hours apart

    // This record has one second to go, but the 900 of the series heartbeat are kept as long as
    // UseRPXTimes is set.
    beat(101, "Y", "|0|" + hex(10000));
    EXPECT_EQ(SessionRecord.TimeToGoSeconds, 900);
    EXPECT_TRUE(seriesBeat("Y", 100.5, clocks)); // knows it better
    // Yellow has lasted 300 - 100.5 = 199.5 seconds, more than the 80 told in all. The total
    // before it is then 0, not negative.
    EXPECT_EQ(flagRows(), u"G|100.0|0.5|0|0|0, Y|100.5|199.5|256|0|0"_qs);

    m_timegear.UseRPXTimes = false;
    seriesBeat("Y", 100.5, clocks);
    beat(102, "Y", "|0|" + hex(10000));
    seriesBeat("Y", 100.5, clocks);
    EXPECT_EQ(SessionRecord.ElapsedSeconds, 102);
    EXPECT_EQ(SessionRecord.TimeToGoSeconds, 1);
}

TEST_F(TimeGearHeartbeat, oneOfTheTwoAlwaysMovesTheClock)
{
    SessionRecord.StartTimeOfDay = 360000000;
    EXPECT_TRUE(seriesBeat("G", 0, "50|" + hex(Noon) + "|0|0")); // knows no time of day of it
    EXPECT_EQ(SessionRecord.StartTimeOfDay, 360000000);
    for (const int second : {10, 11}) {
        beat(second, "G");
        // Its elapsed time is A, ten seconds, both times, so only the time of day has to move on.
        seriesBeat("G", 0, "||" + hex(Noon + second) + "|A|50|A|INDY");
        EXPECT_EQ(SessionRecord.Series, u"INDY"_qs); // which only this one tells
        EXPECT_EQ(SessionRecord.TimeOfDayText, u"12:00:%1"_qs.arg(second));
    }
}
