/*
 * Checks how completed laps and their corrections change a car, the standings and the tables
 * Session and SessionLog, and what is left after the session is loaded again. A test names only
 * the fields of CompletedLap that matter; text() turns them into a "$C" record, and take() decodes
 * it and returns the car that has a result, or -1. SetUp() enters car 12 first and car 7 second in
 * a race under green. Session keeps a row for each result and SessionLog one for each lap, where a
 * corrected lap is marked and not removed. The laps in memory and these rows have to agree, as the
 * later tests restore one from the other.
 */
#include "ClearSession.h"
#include "PitStops.h"
#include "Registry.h"
#include "ReplayedView.h"
#include "Restore.h"
#include "SessionLoad.h"
#include "SnapshotLoad.h"
#include "StruckLaps.h"
#include "TimeGearTest.h"

#include <QBuffer>

/// The fields of a "$C" that differ; times in tenths of a millisecond.
struct CompletedLap
{
    // "N" is a completed lap, "U" an update between laps.
    const char *kind = "N";
    // A new record usually needs a new key here, since a record whose key is known isn't stored as
    // another lap.
    int key = 1;
    int position = 1;
    const char *number = "12";
    int laps = 5;
    // Five laps of 60 seconds make 300 seconds, so the default values agree with each other.
    int elapsed = 3'000'000;
    int time = 600'000;
    const char *lapStatus = "T";
    int best = 600'000;
    int bestLap = 5;
    const char *gaps = "0|0|0|0"; ///< to the leader and to the car ahead, each as time and laps
    const char *status = "Active";
    const char *flag = "G";
    const char *pitStops = "0|0"; ///< with the lap of the last one
    const char *session = "TST1";
    const char *overall = "|";
    const char *pushToPass = "A";
};

class TimeGearLaps : public TimeGearTest
{
protected:
    void SetUp() override
    {
        TimeGearTest::SetUp();
        feed({"$E|N|1|TST1|12|A1|Ann Lee|1|1|GT|", "$E|N|1|TST1|7|A2|Bob Ray|2|1|GT|"});
        SessionRecord.SessionCode = u"TST1"_qs;
        SessionRecord.RunType = u"R"_qs;
        SessionRecord.TrackStatus = u"G"_qs;
    }
    static QByteArray text(const CompletedLap &lap)
    {
        // The detour through an unsigned number turns -1 into FFFFFFFF, as the feed writes it.
        const auto hex = [](int value) { return QByteArray::number(quint32(value), 16).toUpper(); };
        // Some members hold separators and fill several fields: the gaps four, the overall rank
        // with its time two, and the pit stops two.
        const QByteArrayList fields = {"$C",
                                       lap.kind,
                                       hex(lap.key),
                                       lap.session,
                                       hex(lap.position),
                                       lap.number,
                                       qstrcmp(lap.number, "12") == 0 ? "A1" : "A2",
                                       hex(lap.laps),
                                       hex(lap.elapsed),
                                       hex(lap.time),
                                       lap.lapStatus,
                                       hex(lap.best),
                                       hex(lap.bestLap),
                                       lap.gaps,
                                       lap.overall,
                                       lap.status,
                                       lap.flag,
                                       lap.pitStops,
                                       "1",
                                       "5",
                                       "Ann Lee",
                                       lap.pushToPass};
        return fields.join('|');
    }
    /// The car that has a result.
    int take(const CompletedLap &lap) { return decode(text(lap).constData()).result; }
    /// Laps 1 to the last one, all of this time.
    void drive(int laps, int time)
    {
        // The first lap stays the best one, since the later ones only equal it.
        for (int lap = 1; lap <= laps; ++lap)
            take({.key = lap,
                  .laps = lap,
                  .elapsed = lap * time,
                  .time = time,
                  .best = time,
                  .bestLap = 1});
    }
    static TCompetitorInfo &car(const QString &number = u"12"_qs)
    {
        return CompetitorList[FindOrAddCompetitor(number)];
    }
    static void setLines(std::initializer_list<const char16_t *> names)
    {
        TrackRecord.TimeLines.clear();
        for (const char16_t *name : names)
            TrackRecord.TimeLines.append().Name = QString::fromUtf16(name);
    }
};

TEST_F(TimeGearLaps, storesAResultAndEveryCompletedLap)
{
    SessionRecord.AmbientTemp = 74;
    SessionRecord.ElapsedSeconds = 300;
    // The same lap as the defaults of CompletedLap: 2DC6C0 is 3000000 and 927C0 is 600000. The
    // repeats below depend on that.
    feed({"$C|N|1|TST1|1|12|A1|5|2DC6C0|927C0|T|927C0|5|0|0|0|0|||Active|G|0|0|1|5|Ann Lee|A"});
    const QString columns = u"SELECT SessionCode, Number, TransponderID, Class, Rank, Laps, "
                            "ElapsedTime, LapTime, FastLap, LapStatus, TrackStatus, LapsLed"_qs;
    const QString result = u"TST1|12|161|GT|1|5|3000000|600000|5|T|G|5"_qs;
    EXPECT_EQ(rows(columns + u" FROM Session"_qs), result);
    EXPECT_EQ(rows(columns + u", LeaderLap, Driver, AmbTemp FROM SessionLog"_qs),
              result + u"|5|Ann Lee|74.0"_qs);

    const QString counts =
        u"SELECT (SELECT COUNT(*) FROM Session), (SELECT COUNT(*) FROM SessionLog)"_qs;
    EXPECT_EQ(take({}), 0);
    EXPECT_EQ(rows(counts), u"1|1"_qs) << "a repeat";
    take({.key = 2});
    EXPECT_EQ(rows(counts), u"1|1"_qs) << "the same lap under another key";
    take({.key = 2, .session = "X"});
    EXPECT_EQ(rows(counts), u"1|1"_qs) << "no session code";
    take({.key = 2, .session = "TST2"});
    // The second one is a repeat within the new session, so TST2 is there once.
    take({.key = 2, .session = "TST2"});
    EXPECT_EQ(rows(u"SELECT SessionCode FROM Session"_qs), u"TST1, TST2"_qs);
}

TEST_F(TimeGearLaps, areStoredBeforeAnEntryTellsTheClass)
{
    const auto stored = [] { return rows(u"SELECT Number, Laps, Class FROM SessionLog"_qs); };
    feed({"$C|N|1|TST1|1|5|A5|1|927C0|927C0|T|927C0|1|0|0|0|0|||Active|G|0|0|1|1|Eva Sol|A"});
    EXPECT_EQ(stored(), u"5|1|"_qs);
    // The entry also fills in the class of laps that were stored without one.
    feed({"$E|N|1|TST1|5|A5|Eva Sol|1|1|GTD|"});
    EXPECT_EQ(stored(), u"5|1|GTD"_qs);
}

TEST_F(TimeGearLaps, leavesTheSessionAloneWhenARecordIsDamaged)
{
    // Both lack their last fields. The whole record is refused, or car 99 would have been added.
    for (const char *cutOff : {"$C|N|1|TST1|1|99|A1|5|0|0|T|0|0|0|0|0|0|||Active|G|0|0|1",
                               "$C|U|1|TST1|1|99|A1|5|0|0|T|0|0|0|0|0|0|||Active|G|0|0|1"})
        EXPECT_EQ(decode(cutOff).result, -1);
    // 20,001 laps are already too many. The limit keeps a damaged number from growing the list of
    // laps.
    for (const int laps : {-1, 20'001, 2'000'000'000})
        EXPECT_EQ(take({.laps = laps}), -1);
    // The separator in the number shifts all the fields after it.
    EXPECT_EQ(take({.number = "12|x"}), -1);
    EXPECT_EQ(CompetitorList.size(), 2);
    EXPECT_EQ(car().LapList.size(), 0);
    // The key must not be remembered, as a good record with the same one may follow.
    EXPECT_EQ(car().LastLapRecordKey, QString());

    // Here only single values are unusable, so the lap counts and those values become 0.
    EXPECT_EQ(take({.position = 70'000, .bestLap = 9'999, .gaps = "|||"}), 0);
    EXPECT_EQ(car().Position, 0);
    EXPECT_EQ(rows(u"SELECT Rank, TimeBLeader FROM Session"_qs), u"0|0"_qs);

    take({.bestLap = -1, .pitStops = "7FFFFFFF|FFFF"});
    EXPECT_EQ(rows(u"SELECT FastLap, PitStops, LastPitLap FROM Session"_qs), u"0|0|0"_qs);
    EXPECT_EQ(take({.laps = 6, .pitStops = "-|-", .overall = "none|none", .pushToPass = "-"}), 0);
    EXPECT_EQ(car().Laps, 6) << "what else can't be read is left out";
}

TEST_F(TimeGearLaps, hasNoLapsBeforeTheStart)
{
    SessionRecord.LeaderLaps = 3;
    for (int repeat = 0; repeat < 3; ++repeat)
        take({.laps = 0, .elapsed = 0, .time = 0, .best = 0, .bestLap = 0, .flag = "U"});
    // No elapsed time is -1, since 0 would be a time. Three repeats leave a single row for lap 0.
    EXPECT_EQ(car().ElapsedTime, -1);
    EXPECT_EQ(car().CurrentLap, 0);
    EXPECT_EQ(SessionRecord.LeaderLaps, 3);
    EXPECT_EQ(rows(u"SELECT Laps, LapTime FROM SessionLog"_qs), u"0|0"_qs);
}

TEST_F(TimeGearLaps, areStoredOnceWhenTheServerTellsThemAllAgain)
{
    drive(3, 600'000);
    // The count falls back to lap 1 and climbs again. In the end no lap may be marked or stored
    // twice.
    drive(3, 600'000);
    EXPECT_EQ(car().Laps, 3);
    const auto stored = [] { return rows(u"SELECT Laps, LapTime, Status FROM SessionLog"_qs); };
    EXPECT_EQ(stored(), u"1|600000|Active, 2|600000|Active, 3|600000|Active"_qs);

    // Lap 2 comes again without a lap 3 after it, so lap 3 no longer holds.
    take({.key = 2, .laps = 2, .elapsed = 1'200'000});
    EXPECT_EQ(stored(), u"1|600000|Active, 2|600000|Active, 3|600000|DELETED"_qs) << "taken back";
    take({.key = 3, .laps = 3, .elapsed = 1'810'000, .time = 610'000});
    // A corrected time adds a row and marks the former one, so the log keeps all three versions of
    // lap 3 and only the last is active.
    take({.key = 3, .laps = 3, .elapsed = 1'820'000, .time = 620'000});
    EXPECT_EQ(stored(),
              u"1|600000|Active, 2|600000|Active, 3|600000|DELETED, 3|610000|DELETED, "
              "3|620000|Active"_qs);
}

TEST_F(TimeGearLaps, haveTheirTimeOfDayWithoutCrossings)
{
    SessionRecord.CurrentDateTime = 45822.5; // two minutes after the start
    SessionRecord.ElapsedSeconds = 120;
    drive(2, 600'000);
    EXPECT_EQ(SessionRecord.StartDate, 45822);
    // 432000000 is noon in tenths of a millisecond. The start was at 11:58, so lap 1 ended at
    // 11:59, a minute before noon, and lap 2 at noon.
    EXPECT_EQ(rows(u"SELECT Laps, TOD - 432000000 FROM SessionLog"_qs), u"1|-600000, 2|0"_qs);
}

TEST_F(TimeGearLaps, dontTellWhereACarIsThatRaces)
{
    decode("$T|N|1|TST1|Ring|R|2|2|S1|63360|SF|SF|PIT|0|P2|P1");
    const int pits = GetSectionIndex(PitSectionName);
    // A car that has crossed no line yet is in the pits. A lap in a race shows that it isn't, but
    // not where it is.
    EXPECT_EQ(car().Location.CurrentSectionIndex, pits);
    take({.key = 5, .laps = 5, .elapsed = 5'000'000, .time = 1'000'000});
    EXPECT_EQ(car().Location.CurrentSectionIndex, -1) << "until its next line";
    take({.key = 6, .laps = 6, .elapsed = 6'000'000, .time = 1'000'000, .status = "In Pit"});
    EXPECT_EQ(car().Location.CurrentSectionIndex, pits);
}

TEST_F(TimeGearLaps, countsTheLapsBehindTheLeader)
{
    take({.laps = 5, .elapsed = 3'000'000});
    EXPECT_EQ(SessionRecord.LeaderLaps, 6);
    setLines({u"SF", u"T1", u"T2"});
    car(u"7"_qs).Status = u"Active"_qs;
    // This car ended lap 3 at 290 seconds, before the leader ended lap 5 at 300. It counts against
    // the leader's four laps, so it is one behind. At 300 seconds it counts against five and is
    // two behind.
    take({.position = 2, .number = "7", .laps = 3, .elapsed = 2'900'000});
    EXPECT_EQ(car(u"7"_qs).LapsBehindLeader, 1);
    take({.position = 2, .number = "7", .laps = 3, .elapsed = 3'000'000});
    EXPECT_EQ(car(u"7"_qs).LapsBehindLeader, 2);
}

TEST_F(TimeGearLaps, showsTheGapsAsTold)
{
    // A gap in laps hides the time, unless it is 0 or FFFF. Times are rounded to TimeDecimals:
    // BC614E is 1234.5678 seconds and shows as 1234.568. Text where a number should be is no gap,
    // but the laps beside it still count.
    struct
    {
        const char *gaps;
        const char16_t *toLeader;
        const char16_t *toAhead;
    } const cases[] = {
        {"0|0|0|0", u"", u""},
        {"FFFFFFFF|FFFF|FFFFFFFF|FFFF", u"", u""},
        {"3039|0|64|0", u"1.234", u"0.010"},
        {"BC614E|FFFF|BC614E|0", u"1234.568", u"1234.568"},
        {"1 Lap|1|-.---|x", u"1 L", u""},
        {"0|FFFE|0|2", u"65534 L", u"2 L"},
    };
    TimeDecimals = 3;
    int key = 1;
    for (const auto &c : cases) {
        // Another key for each case makes it a new record, though the lap is still the fifth.
        take({.key = ++key, .gaps = c.gaps});
        EXPECT_EQ(car().GapToLeader, c.toLeader);
        EXPECT_EQ(car().GapToAhead, c.toAhead);
        EXPECT_EQ(car().LapList[5].GapToLeader, c.toLeader);
    }
    // Between two laps a race has none; who isn't running shows what the feed tells.
    take({.kind = "U", .key = key, .gaps = "3039|0|64|0"});
    EXPECT_EQ(car().GapToLeader, u"65534 L"_qs);
    take({.kind = "U", .key = key, .gaps = "3039|0|64|0", .status = "Stopped"});
    EXPECT_EQ(car().GapToLeader, u"1.234"_qs);
}

TEST_F(TimeGearLaps, theServersPlacesHoldOnceTheLapsAreOver)
{
    // Places are only settled when the burst ends, so it is finished before the order is read.
    const auto order = [] {
        finishBurst();
        return QString(CompetitorList[LiveOrder[1].Index].Number + u' '
                       + CompetitorList[LiveOrder[2].Index].Number);
    };
    take({.laps = 5, .elapsed = 3'000'000});
    take({.position = 2, .number = "7", .laps = 5, .elapsed = 3'010'000});
    // The update says first place, which is the default of CompletedLap, but it has no effect
    // during the race.
    take({.kind = "U", .number = "7", .laps = 5, .elapsed = 3'010'000});
    EXPECT_EQ(order(), u"12 7"_qs) << "still racing";
    take({.key = 2, .laps = 6, .elapsed = 3'600'000, .flag = "K"});
    take({.key = 2, .position = 2, .number = "7", .laps = 6, .elapsed = 3'610'000, .flag = "K"});
    EXPECT_EQ(order(), u"12 7"_qs);
    EXPECT_EQ(car(u"7"_qs).GapToLeader, u"1.0000"_qs);
    // A penalty; each car is told on its own
    take({.kind = "U", .key = 2, .position = 2, .laps = 6, .elapsed = 3'600'000, .flag = "K"});
    // Ends the burst between the two updates. Both cars are told second for that moment, and this
    // must not spoil the order that follows.
    order();
    take({.kind = "U", .key = 2, .number = "7", .laps = 6, .elapsed = 3'610'000, .flag = "K"});
    EXPECT_EQ(order(), u"7 12"_qs);
    // Another burst without news keeps the order and doesn't sort by laps and time again.
    EXPECT_EQ(order(), u"7 12"_qs);
}

TEST_F(TimeGearLaps, aLapThatACarIsGivenWinsNoPlace)
{
    take({.laps = 5, .elapsed = 3'000'000});
    take({.position = 2, .number = "7", .laps = 4, .elapsed = 2'900'000});
    // The lap is added without any time: 290 seconds before and after. By time alone the car would
    // now be ahead of the leader's 300 seconds.
    take({.key = 2, .position = 2, .number = "7", .laps = 5, .elapsed = 2'900'000});
    finishBurst();
    EXPECT_EQ(car(u"7"_qs).Position, 2);
}

TEST_F(TimeGearLaps, withoutAPushToPassCountTheKnownOneStays)
{
    take({});
    EXPECT_EQ(car().PushToPassCount, 10);
    // FFFF means that there is no count, so it doesn't replace the ten, which were sent as A.
    take({.key = 2, .laps = 6, .elapsed = 3'600'000, .pushToPass = "FFFF"});
    EXPECT_EQ(car().PushToPassCount, 10);
}

TEST_F(TimeGearLaps, keepsWhatOthersKnowOfTheCarsStatus)
{
    setLines({u"SF", u"T1", u"T2"});
    // "Active" from a lap says less than what the track lines have told, so a car in the pits or
    // off the track stays there. "In Pit" from the feed does count, while an unknown or empty
    // status changes nothing.
    struct
    {
        const char16_t *before;
        const char *told;
        const char16_t *after;
        const char16_t *lastLine = u"T1";
    } const cases[] = {
        {u"In Pit", "Active", u"In Pit"},      {u"Off-Track", "Active", u"Off-Track"},
        {u"(Active)", "", u"(Active)"},        {u"(Active)", "IN PIT", u"IN PIT"},
        {u"Active", "Unknown", u"Active"},     {u"Stopped", "Active", u"Active"},
        {u"In Pit", "Active", u"Active", u""}, // nobody else tells that it is out again
    };
    for (const auto &c : cases) {
        // With a last line known, the lines will also tell when the car leaves the pits.
        car().Location.LastTimeLine = QString::fromUtf16(c.lastLine);
        car().Status = QString::fromUtf16(c.before);
        take({.status = c.told});
        EXPECT_EQ(car().Status, c.after) << c.told;
    }
}

TEST_F(TimeGearLaps, countsALongLapAsAStopWhereNoLineTellsOfIt)
{
    MaxTrackTime = 3min;
    // 200 seconds are more than the three minutes of MaxTrackTime. The second record is a repeat
    // and must not count another stop.
    take({.time = 2'000'000});
    take({.time = 2'000'000});
    EXPECT_EQ(car().PitStops, 1);
    EXPECT_EQ(car().LastPitLap, 5);
    EXPECT_EQ(car().LapList[5].LapStatus, u"P"_qs);

    // The feed's count replaces the guessed one. The list only gets the stop whose lap is told,
    // the one on lap 7.
    take({.key = 2, .laps = 8, .pitStops = "3|7"});
    take({.key = 3, .laps = 9, .pitStops = "3|7"});
    EXPECT_EQ(car().PitStops, 3);
    ASSERT_EQ(car().PitStopList.size(), 1);
    EXPECT_EQ(car().PitStopList[0].Lap, 7);
}

TEST_F(TimeGearLaps, goOnEndingStintsAfterARestartWhereNoCrossingsAreTold)
{
    setLines({u"SF", u"T1"});
    TrackRecord.ControlLine = u"SF"_qs;
    drive(4, 600'000);
    // The stint that was restored has to be the one that the stop on lap 5 ends, which leaves two
    // in all and not three.
    restoreCar(car());
    take({.key = 5, .lapStatus = "P", .status = "In Pit", .pitStops = "1|5"});
    take({.key = 6, .laps = 6, .elapsed = 4'200'000, .time = 1'200'000, .pitStops = "1|5"});
    ASSERT_EQ(car().StintList.size(), 2);
    EXPECT_EQ(car().StintList[0].EndLap, 5);
}

TEST_F(TimeGearLaps, tellAStopBeforeTheLapEnds)
{
    drive(2, 600'000);
    // The record only has the end of lap 2, at 120 seconds. The stop on lap 3 therefore gets the
    // session's time, 170 seconds.
    SessionRecord.ElapsedSeconds = 170;
    take({.key = 3,
          .laps = 2,
          .elapsed = 1'200'000,
          .time = 600'000,
          .status = "In Pit",
          .pitStops = "1|3"});
    ASSERT_EQ(car().PitStopList.size(), 1);
    EXPECT_EQ(car().PitStopList[0].ElapsedTime, 1'700'000);
}

TEST_F(TimeGearLaps, knowsTheSecondBestLap)
{
    const auto secondBest = [this](int lap, int time, int best, int bestLap) {
        // The key holds lap and time, so a corrected time is a new record: lap 4 has 4610 and then
        // 4640.
        take({.key = lap * 1000 + time / 1000,
              .laps = lap,
              .elapsed = lap * 600'000,
              .time = time,
              .best = best,
              .bestLap = bestLap});
        return car().SecondBestLapNumber;
    };
    EXPECT_EQ(secondBest(1, 620'000, 620'000, 1), 0);
    EXPECT_EQ(secondBest(2, 610'000, 610'000, 2), 1);
    EXPECT_EQ(secondBest(3, 630'000, 610'000, 2), 1);
    EXPECT_EQ(secondBest(4, 610'000, 610'000, 2), 4) << "the same time again";
    EXPECT_EQ(secondBest(4, 640'000, 610'000, 2), 1) << "corrected";
    // The key is the same as before, but the best lap has changed. Lap 2 was faster than the best
    // one told now, so it can't be valid, and the second best is lap 3 with 63 seconds instead.
    EXPECT_EQ(secondBest(4, 640'000, 620'000, 1), 3) << "the best one was taken away";
    EXPECT_EQ(car().BestLap.LapTime, 620'000);
    EXPECT_EQ(secondBest(5, 625'000, 620'000, 1), 5);
    EXPECT_EQ(car().SecondBestLapTime, 625'000);
}

TEST_F(TimeGearLaps, findsTheSmallestGapsOfALap)
{
    setLines({u"SF", u"X", u"T1"});
    int key = 1;
    // The lap runs from the gap at the end of lap 4, 800, over its crossings to the car's present
    // gap, 1000. The smallest of them counts, and 0 means that there is none.
    const auto measure = [&](int atT1) {
        TCompetitorInfo &own = car();
        own.LapList.growTo(6);
        own.LapList[4].GapOnTrack = 800;
        own.LapList[5].Crossings.growTo(3);
        for (TCrossingInfo &crossing : own.LapList[5].Crossings)
            crossing.ElapsedTime = 1;
        own.LapList[5].Crossings[0].GapOnTrack = 900;
        own.LapList[5].Crossings[2].GapOnTrack = atT1;
        own.GapOnTrack = 1000;
        take({.key = ++key});
        return std::pair(own.LapList[5].MinimumGap, own.LapList[5].MinGapOnStraights);
    };
    EXPECT_EQ(measure(700), std::pair(700, 700));
    EXPECT_EQ(measure(0), std::pair(800, 800));
    car().LapList[5].Crossings[1].GapOnTrack = 600;
    // The 600 at the line "X" is still there, since measure() sets only the first and the third
    // crossing. It counts for the lap but not for the straights.
    EXPECT_EQ(measure(0), std::pair(600, 800));
    EXPECT_EQ(
        rows(u"SELECT MinimumGap, MinGapOnStraights FROM SessionLog ORDER BY IDX DESC LIMIT 1"_qs),
        u"600|800"_qs);
}

TEST_F(TimeGearLaps, booksFuelByTheFlag)
{
    setLines({u"SF", u"PI", u"T2"});
    PitInLineIndex = 1;
    SessionRecord.TrackLength = 10;
    for (const char *number : {"7", "12"}) {
        // A lap of length 10 takes 10 / 5 = 2 under green and 10 / 10 = 1 under yellow.
        car(QString::fromLatin1(number)).GreenFuelEconomy = 5;
        car(QString::fromLatin1(number)).YellowFuelEconomy = 10;
    }
    take({.number = "7", .laps = 1, .elapsed = 600'000});
    take({.key = 2, .number = "7", .laps = 2, .elapsed = 1'200'000, .flag = "Y"});
    EXPECT_EQ(car(u"7"_qs).LapList[2].FuelUsed, 3);
    EXPECT_EQ(car(u"7"_qs).LapList[2].TrackStatus, u"Y"_qs);

    // Laps 1 and 2 were missed for this car, so they are booked by the flags that car 7 has told
    // for them: 2, then 3. Lap 3 ends under green, but takes only 1 more.
    take({.position = 2, .laps = 3, .elapsed = 1'900'000});
    EXPECT_EQ(car().LapList[1].FuelUsed, 2) << "laps that were missed";
    EXPECT_EQ(car().LapList[2].FuelUsed, 3);
    EXPECT_EQ(car().LapList[3].FuelUsed, 4) << "began under yellow";

    TSectionTimes &stop = car().PitStopList.append();
    stop.Lap = 4;
    stop.TrackStatus = u"R"_qs;
    take({.key = 4, .laps = 4, .elapsed = 2'500'000, .lapStatus = "P"});
    EXPECT_EQ(car().LapList[4].FuelUsed, 6) << "nobody refuels under red";
    // Lap 5 has no stop under red, so the tank is full again and the count starts anew.
    take({.key = 5, .laps = 5, .elapsed = 3'100'000, .lapStatus = "P"});
    EXPECT_EQ(car().LapList[5].FuelUsed, 0);
}

TEST_F(TimeGearLaps, noticesThatACarHasStopped)
{
    HideInactive = true;
    // The car ended its last lap of 45 seconds at 850. With three lines it is still active after
    // 134 seconds and stopped after 150; with two lines that already happens between 67 and 70. A
    // stop on its last lap excuses a longer wait.
    struct
    {
        int lines;
        double session; ///< seconds
        const char *pitStops;
        const char16_t *status;
    } const cases[] = {
        {3, 984, "0|0", u"Active"}, {3, 1000, "0|0", u"(Active)"}, {3, 1000, "1|5", u"Active"},
        {2, 917, "0|0", u"Active"}, {2, 920, "0|0", u"(Active)"},
    };
    for (const auto &c : cases) {
        TrackRecord.TimeLines = DynArray<TTimeLine>(c.lines);
        SessionRecord.ElapsedSeconds = c.session;
        car().Status = u"Active"_qs;
        // The stop of one case would otherwise excuse the car in the next.
        car().LastPitLap = 0;
        take({.elapsed = 8'500'000, .time = 450'000, .best = 450'000, .pitStops = c.pitStops});
        EXPECT_EQ(car().Status, c.status) << c.lines << " lines at " << c.session;
    }
}

TEST_F(TimeGearLaps, takesTheFeedsRanksWhereNoSeriesRecordTellsThem)
{
    SessionRecord.RunType = u"P"_qs;
    // Turning off one or two of these boxes isn't enough: the rank is taken only after the third.
    for (const auto box : {TTimeGear::FilterSeriesOverall, TTimeGear::FilterSeriesQualifying,
                           TTimeGear::FilterSeriesHeartbeat}) {
        take({.overall = "3|927C0"});
        EXPECT_NE(car().OverallRank, 3);
        m_timegear.InputFilters[box].checked = false;
    }
    take({.overall = "FFFF|927C0"});
    EXPECT_NE(car().OverallRank, 0xFFFF) << "which is none";
    take({.overall = "3|927C0"});
    EXPECT_EQ(car().OverallRank, 3);
    // Places count from 1, so third place needs four elements. Second place has no car yet.
    ASSERT_EQ(BestTimeOrder.size(), 4);
    EXPECT_EQ(BestTimeOrder[3].Index, 0);
    EXPECT_EQ(BestTimeOrder[2].Index, -1);
    // Outside races RaceLaps adds up the laps of the cars, 5 + 4.
    take({.number = "7", .laps = 4});
    EXPECT_EQ(SessionRecord.RaceLaps, 9) << "of all cars";
}

TEST_F(TimeGearLaps, keepTheirPlaceInTheClassOutsideRaces)
{
    SessionRecord.RunType = u"P"_qs;
    take({.position = 1, .number = "7", .laps = 1});
    take({.position = 2, .laps = 1});
    EXPECT_EQ(car().LapList[1].ClassPosition, 2);
    EXPECT_EQ(rows(u"SELECT Number, ClassRank FROM SessionLog"_qs), u"7|1, 12|2"_qs);
}

TEST_F(TimeGearLaps, correctsLaps)
{
    drive(6, 600'000);
    take({.key = 26, .laps = 26, .elapsed = 180'000});
    const auto marked = [] {
        return rows(u"SELECT Laps, Status FROM SessionLog WHERE Status <> 'Active'"_qs);
    };
    // "$I" finds the lap by the elapsed time at its end: 927C0 is the end of lap 1. An update does
    // nothing, and neither does 927C1, which no lap has.
    decode("$I|U|1|TST1|12|A1|927C0");
    decode("$I|N|1|TST1|12|A1|927C1");
    EXPECT_EQ(marked(), QString());
    decode("$I|N|1|TST1|12|A1|927C0");
    EXPECT_EQ(marked(), u"1|Invalidated"_qs);
    EXPECT_TRUE(IsStruck(car().LapList[1])) << "as after a restore";
    EXPECT_EQ(m_timegear.errorcount, 0);
    decode("$I|N|1|TST1|12|A1|none");
    EXPECT_EQ(m_timegear.errorcount, 1);

    // "$D" names the lap, 1A being 26, and for a deletion the time must match as well. Lap 2
    // survives because the 0 doesn't match, and then because "X" is no known kind, although 124F80
    // is its time.
    decode("$D|D||TST1|A1||12|1A|2BF20");
    decode("$D|D||TST1|A1||12|2|0");
    decode("$D|X||TST1|A1||12|2|124F80");
    EXPECT_EQ(marked(), u"1|Invalidated, 26|DELETED"_qs);
    EXPECT_TRUE(IsStruck(car().LapList[26]));
    EXPECT_FALSE(IsStruck(car().LapList[2]));
    take({.key = 25, .laps = 25, .elapsed = 170'000});
    // A lap that is told again counts again, both in the log and in memory.
    take({.key = 26, .laps = 26, .elapsed = 180'000}); // after all
    EXPECT_EQ(marked(), u"1|Invalidated"_qs);
    EXPECT_FALSE(IsStruck(car().LapList[26]));

    // Blanks around the kind are ignored. To invalidate a lap its number is enough, so the time of
    // 0 does no harm. A car or a lap that doesn't exist changes nothing and adds no car.
    decode("$D| I ||TST1|A1||12|3|0");
    decode("$D|I||TST1|A1||99|3|0");
    decode("$D|I||TST1|A1||12|FFFFFFFF|0");
    EXPECT_EQ(strikeOf(car().LapList[3]), Strike::ByFeed);
    EXPECT_FALSE(IsStruck(car().LapList[4]));
    EXPECT_EQ(CompetitorList.size(), 2);
}

TEST_F(TimeGearLaps, aStopThatTheUserHasDeletedDoesNotComeBack)
{
    // The session needs its own row with the run type, since it is loaded from the database below.
    SessionInfoTable.put({{"SessionCode", u"TST1"}}, {{"RunType", u"R"}});
    drive(4, 600'000);
    const auto stop = [](const TCompetitorInfo &car) {
        return std::tuple(car.PitStops, car.LastPitLap, car.PitStopList.size());
    };
    // The feed goes on telling its own count: one stop on lap 5, then two with the last on lap 7.
    const auto next = [this](int lap, const char *status = "T") {
        take({.key = lap,
              .laps = lap,
              .elapsed = lap * 600'000,
              .lapStatus = status,
              .bestLap = 1,
              .pitStops = lap < 5 ? "0|0"
                  : lap < 7       ? "1|5"
                                  : "2|7"});
    };
    next(5, "P");
    next(6);
    EXPECT_EQ(stop(car()), std::tuple(1, 5, 1));
    dropPitStop(car(), 5);
    // The feed still tells the stop on lap 5, which must stay deleted.
    next(6);
    EXPECT_EQ(stop(car()), std::tuple(0, 0, 0));
    next(7, "P");
    next(8);
    // The feed counts two, of which the user has deleted one.
    EXPECT_EQ(stop(car()), std::tuple(1, 7, 1));

    ClearModel();
    LoadSessionFromDatabase();
    EXPECT_EQ(car().LapList[5].LapStatus, u"T");
    // After loading, the deletion still has to be taken off the feed's count of two.
    next(9);
    EXPECT_EQ(car().PitStops, 1);
    EXPECT_EQ(car().LastPitLap, 7);
    dropPitStop(car(), 7);
    next(10);
    EXPECT_EQ(stop(car()), std::tuple(0, 0, 0));
}

TEST_F(TimeGearLaps, keepWhatElseIsToldOfTheirCar)
{
    SessionInfoTable.put({{"SessionCode", u"TST1"}}, {{"RunType", u"R"}});
    SessionRecord.Series = u"INDY"_qs;
    drive(1, 600'000);
    decode("$P|12|A1|5|7|0");
    for (const int lap : {2, 3})
        take({.key = lap, .laps = lap, .elapsed = lap * 600'000});
    decode("$P|12|W3|5|7|0");
    finishBurst();
    // Gives the type with the lap of its change, then the type of each lap from lap 0 on.
    // "W3,,,A,A" is W since lap 3, with laps 2 and 3 driven on A.
    const auto tires = [](const TCompetitorInfo &car) {
        QStringList tires{car.TireType + QString::number(car.TireChangeLap)};
        for (const TLapTimes &lap : car.LapList)
            tires += lap.TireType;
        return tires.join(u',');
    };
    QBuffer snapshot;
    snapshot.open(QIODevice::ReadWrite);
    ASSERT_TRUE(SaveSessionSnapshot(snapshot));
    // The database and the snapshot have to bring back the same tires.
    for (const bool isSnapshot : {false, true}) {
        ClearModel();
        if (isSnapshot && snapshot.seek(0))
            LoadSessionSnapshot(snapshot);
        else
            LoadSessionFromDatabase();
        EXPECT_EQ(tires(car()), u"W3,,,A,A"_qs) << isSnapshot;
        // Lap 2, the first one on A, ends at 120 seconds. So the replay knows no tire at 110
        // seconds, and A since lap 1 at 170.
        for (const auto &[time, shown] : {std::pair(1'100'000, u"0"_qs), {1'700'000, u"A1"_qs}}) {
            ShowReplayedMoment(time);
            EXPECT_EQ(tires(DisplayCompetitors()[0]).section(u',', 0, 0), shown) << isSnapshot;
        }
        ShowLiveSession();
    }
}

TEST_F(TimeGearLaps, struckLapsDoNotComeBackAsTheBestOne)
{
    SessionInfoTable.put({{"SessionCode", u"TST1"}}, {{"RunType", u"R"}});
    drive(2, 600'000);
    take(
        {.key = 3, .laps = 3, .elapsed = 0x19F0A0, .time = 500'000, .best = 500'000, .bestLap = 3});
    take(
        {.key = 4, .laps = 4, .elapsed = 0x1B7740, .time = 100'000, .best = 100'000, .bestLap = 4});
    // 19F0A0 is 1700000, the end of lap 3, and 1B7740 is 1800000, the end of lap 4. These are the
    // two fastest laps, and both are struck.
    decode("$I|N|1|TST1|12|A1|19F0A0");
    decode("$D|D||TST1|A1||12|4|1B7740");
    // Lap 4 is driven again, 61 seconds after the end of lap 3, and this one is valid.
    take({.key = 5, .laps = 4, .elapsed = 2'310'000, .time = 610'000, .bestLap = 1});
    decode("$D|I||TST1|A1||12|1|0");

    ClearModel();
    LoadSessionFromDatabase();
    // Laps 1 and 3 are struck, so 60 seconds on lap 2 are the best, although the feed last named
    // lap 1. The new lap 4 is second, not the deleted one with 10 seconds.
    EXPECT_EQ(car().BestLapTime, 600'000);
    EXPECT_EQ(car().BestLap.LapNumber, 2);
    EXPECT_EQ(car().SecondBestLapNumber, 4);
    EXPECT_EQ(car().LapList[4].LapTime, 610'000);
    EXPECT_TRUE(IsStruck(car().LapList[1]) && IsStruck(car().LapList[3]));
}
