/*
 * Feeds section records ($S) and line crossings ($L) to the decoder and checks what reaches the
 * laps, the log tables and the start of the run. A crossing tells elapsed time while a section
 * record tells the time of day, so the tests pair the two to find when the run began or how long
 * its clock stood still. The fixture declares a ring and car 7, and each test sets the clocks
 * before it decodes. The session state is global, so a test that repeats a scenario has to reset
 * it by hand.
 */
#include "ClearSession.h"
#include "DateTimes.h"
#include "Registry.h"
#include "SessionLoad.h"
#include "TimeGearTest.h"
#include "Track.h"

namespace {

constexpr qint32 Second = 10'000; ///< in time units
constexpr qint32 Start = 36'000 * Second; ///< ten o'clock

// Times and laps go out as upper-case hexadecimal: 30 s are 300000 units, sent as 493E0.
QByteArray hex(qint64 number)
{
    return QByteArray::number(number, 16).toUpper();
}

QByteArray crossing(const QByteArray &line, int elapsed)
{
    return "$L|N|1|TST1|7||" + line + "|A|" + hex(elapsed) + "|G|";
}

/// The end of a section, so long after the start.
QByteArray section(const QByteArray &name, int elapsed, int time, int laps = 0)
{
    // The end is sent as a time of day and wraps at midnight: 14 hours and 30 s after ten o'clock
    // goes out as 30 s. The laps are those completed before, so 0 means a section of lap 1.
    return "$S|N|1|TST1|7||" + name + '|' + hex((Start + elapsed) % (86'400 * Second)) + '|'
        + hex(time) + '|' + hex(laps);
}

} // namespace

class TimeGearSections : public TimeGearTest
{
protected:
    void SetUp() override
    {
        TimeGearTest::SetUp();
        // Each section has four fields: name, length in inches, first line, last line. Twice 63360
        // inches make the 2 miles of the lap.
        decode("$T|N|1|TST1|Ring|R|2|3|S1|63360|SF|T2|S2|63360|T2|SF|PIT|0|P2|P1");
        SessionRecord.RunType = u"R"_qs;
        SessionRecord.TrackStatus = u"G"_qs;
        SessionRecord.StartDate = 45822;
        SessionRecord.RunNumber = 1;
        FindOrAddCompetitor(u"7"_qs, -1, true);
    }

    /// The clocks of the last heartbeat.
    static void setClock(double elapsedSeconds, qint32 start = Start)
    {
        // With 31 s elapsed and the default start the date becomes day 45822, 10:00:31. A later
        // `start` with the same elapsed time imitates a race clock that stood still.
        SessionRecord.ElapsedSeconds = elapsedSeconds;
        SessionRecord.CurrentDateTime =
            45822 + (double(start) / Second + elapsedSeconds) / SecondsPerDay;
    }
    static TCompetitorInfo &car() { return CompetitorList[0]; }
    static const TSectionTimes &stored(int lap, const QString &name)
    {
        return car().LapList[lap].SectionTimes[GetSectionIndex(name)];
    }
};

TEST_F(TimeGearSections, giveTheSameWhicheverRecordComesFirst)
{
    setClock(31);
    // T2 at 30 s elapsed and the end of S1 at 10:00:30 are the same moment, which puts the start
    // at 10:00:00 in either order.
    for (const bool crossingFirst : {true, false}) {
        SCOPED_TRACE(crossingFirst);
        decode(crossing("SF", 5 * Second));
        for (const bool isCrossing : {crossingFirst, !crossingFirst})
            decode(isCrossing ? crossing("T2", 30 * Second)
                              : section("S1", 30 * Second, 25 * Second));
        EXPECT_EQ(SessionRecord.StartTimeOfDay, Start);
        EXPECT_EQ(SessionRecord.StartDate, 45822);
        const TSectionTimes &s1 = stored(1, u"S1"_qs);
        EXPECT_EQ(s1.SectionTime, 25 * Second);
        EXPECT_EQ(s1.ElapsedTime, 30 * Second);
        // S1 ended at 30 s and took 25 s, so it began with the SF crossing at 5 s.
        EXPECT_EQ(s1.StartTOD, Start + 5 * Second);
        EXPECT_EQ(car().OptimalLap.SectionTimes[GetSectionIndex(u"S1"_qs)].SectionTime,
                  25 * Second);
        EXPECT_EQ(rows(u"SELECT Section, Lap, SectionTime, Status FROM SectionLog "
                       "WHERE Lap > 0"_qs),
                  u"S1|1|250000|Active"_qs);
        // Sent again on purpose: the log below must still hold S1 once.
        decode(section("S1", 30 * Second, 25 * Second));

        setClock(61);
        decode(section("S2", 60 * Second, 30 * Second)); // begun while the start was not known
        decode(crossing("SF", 60 * Second));
        EXPECT_EQ(stored(1, u"S2"_qs).SectionTime, 30 * Second);
        EXPECT_EQ(rows(u"SELECT Section, SectionTime FROM SectionLog WHERE Lap > 0"_qs),
                  u"S1|250000, S2|300000"_qs);

        // The second round needs a car without laps, but with its number, so that the records find
        // it instead of adding another.
        car() = {};
        car().Number = car().DisplayNumber = u"7"_qs;
        car().TransponderID = -1;
        SectionLogTable.clear();
        SessionRecord.StartTimeOfDay = 0;
        SessionRecord.StartDateTime = 0;
        setClock(31);
        // The same elapsed times come again in the next round, so no line may still remember them.
        for (TTimeLine &line : TrackRecord.TimeLines)
            line.LastCrossingElapsed = 0;
    }
}

TEST_F(TimeGearSections, stayInTheirLapWhenItsBeginIsToldLate)
{
    setClock(31);
    decode(crossing("SF", 5 * Second));
    decode(crossing("T2", 30 * Second));
    decode(section("S1", 30 * Second, 25 * Second));
    // C350 is 50000 units: lap 0 ended at 5 s, with the SF crossing. The record comes after S1 of
    // lap 1, which must not be moved or lost by it.
    decode("$C|N|1|TST1|1|7||0|C350|0|T|0|0|0|0|0|0|||Active|G|0|0|1|0|Ann Lee|A");
    EXPECT_EQ(stored(1, u"S1"_qs).SectionTime, 25 * Second);
}

TEST_F(TimeGearSections, tellWhenTheLapBeganInWhichTheProgramJoined)
{
    SessionRecord.JoinedSeconds = 20;
    setClock(31);
    decode(crossing("T2", 30 * Second));
    decode(section("S1", 30 * Second, 25 * Second));
    // S1 shows that the lap began at 30 - 25 = 5 s, before the joining at 20 s, so P2 is 45 s into
    // the lap. T2 was logged before this was known and stays blank.
    decode(crossing("P2", 50 * Second));
    EXPECT_EQ(rows(u"SELECT TimeLine, TimeToLine, QTimeToLine FROM LineCrossingLog"_qs),
              u"T2||, P2|450000|450000"_qs);
}

TEST_F(TimeGearSections, ofNoKnownCarAreIgnored)
{
    struct
    {
        const char *version;
        const char *record;
        int cars;
        int errors;
    } const cases[] = {
        {"1.2", "$S|N|1|TST1|9|1F|S1|100|10|0", 1, 0},
        {"1.3", "$S|R|1|TST1|9|1F|S1|100|10|0", 1, 0},
        {"1.3", "$S|N|1|TST1|9|1F|S1|100|0|0", 1, 0},
        {"1.3", "$S|N|1|TST1|9|1F|S1|100|10|0", 2, 0},
        {"1.3", "$S|N|1|TST1|9|1F|S1|100|1x|0", 2, 1},
        {"1.3", "$S|N|1|TST1|9|1F|S1|100|10|FFFFFF", 2, 2},
    };
    // The counts run on from case to case: car 7 is there already, the fourth record adds car 9,
    // and each of the two damaged ones adds an error.
    for (const auto &[version, record, cars, errors] : cases) {
        m_timegear.SoftwareVersion = QString::fromLatin1(version);
        decode(record);
        EXPECT_EQ(CompetitorList.size(), cars) << record;
        EXPECT_EQ(m_timegear.errorcount, errors) << record;
    }
    EXPECT_EQ(SectionLogTable.count(), 1);
}

TEST_F(TimeGearSections, tellHowLongTheClockStoodStill)
{
    SessionRecord.StartTimeOfDay = Start;
    setClock(101);
    decode(crossing("SF", 100 * Second));
    // This end is 10:06:40, but the clock shows only 10:01:41.
    decode(section("S2", 400 * Second, 30 * Second));
    EXPECT_EQ(SessionRecord.ElapsedOffset, 0) << "that is not now";
    setClock(101, Start + 300 * Second);
    SessionRecord.RedTime = 300;
    // Now the clock shows 10:06:41 at 101 s elapsed. The end is 400 s after the start by time of
    // day and 100 s by the race clock, hence the offset of 300 s.
    decode(section("S2", 400 * Second, 30 * Second, 1));
    EXPECT_EQ(SessionRecord.ElapsedOffset, 300 * Second);
    EXPECT_EQ(stored(2, u"S2"_qs).ElapsedTime, 100 * Second);

    SessionRecord.RedTime = 0;
    setClock(101, Start + 900 * Second); // the race was started again
    decode(section("S2", 1000 * Second, 30 * Second, 2));
    EXPECT_EQ(stored(3, u"S2"_qs).ElapsedTime, 100 * Second);
}

TEST_F(TimeGearSections, tellAStartAtMidnight)
{
    constexpr qint32 day = 86'400 * Second;
    setClock(6, 0);
    decode(crossing("SF", 5 * Second));
    setClock(31, 0);
    decode(section("S1", day - Start + 30 * Second, 25 * Second)); // comes before its crossing
    decode(crossing("T2", 30 * Second));
    decode(section("S2", day - Start + 60 * Second, 30 * Second));
    EXPECT_EQ(SessionRecord.StartDate, 45821);
    // Midnight is kept as 24:00 of the day before, so it differs from the 0 that the first test
    // sets for a start not yet known. Later times count on from there: SF is logged at 864000000 +
    // 50000.
    EXPECT_EQ(SessionRecord.StartTimeOfDay, day);
    EXPECT_EQ(SessionRecord.StartDateTime, 45822);
    EXPECT_EQ(rows(u"SELECT Section, ElapsedTime FROM SectionLog WHERE Lap > 0"_qs),
              u"S1|300000, S2|600000"_qs);
    EXPECT_EQ(rows(u"SELECT TimeLine, TOD FROM LineCrossingLog"_qs),
              u"SF|864050000, T2|864300000"_qs);
}

TEST_F(TimeGearSections, areStoredOnceAlthoughTheProgramWasRestarted)
{
    setClock(31);
    decode("$R|N|1|TST1|Spring Cup|SC|Race|R|65920080");
    feed({"$E|N|1|TST1|7|A1|Ann Lee|1|1|GT|"});
    decode(crossing("SF", 5 * Second));
    decode(crossing("T2", 30 * Second));
    decode(section("S1", 30 * Second, 25 * Second));
    const QString stored = rows(u"SELECT Section, Lap, SectionTime FROM SectionLog"_qs);
    SaveTrackToDatabase();
    ClearModel();
    LoadSessionFromDatabase();
    setClock(32);
    // Only what was loaded from the database can show that this section is already stored.
    decode(section("S1", 30 * Second, 25 * Second));
    EXPECT_EQ(rows(u"SELECT Section, Lap, SectionTime FROM SectionLog"_qs), stored);
}

TEST_F(TimeGearSections, ofThePitLaneAreStops)
{
    SessionRecord.StartTimeOfDay = Start;
    SessionRecord.TrackLength = 2;
    MinimumPitStopTime = 30s;
    setClock(500);
    // The car leaves the lane at 490 s. After 40 s in it, it came in at 450 s, before the joining,
    // so the flag is not known; after 20 s it came in at 470 s and the flag is.
    SessionRecord.JoinedSeconds = 460;
    struct
    {
        int time;
        double fuelUsed;
        QString flagAtPitIn;
    } const cases[] = {
        {40 * Second, 0, {}}, {20 * Second, 1.5, u"G"_qs}, {20 * Second, 1.5, u"W"_qs}};
    for (const auto &[time, fuelUsed, flagAtPitIn] : cases) {
        SessionRecord.TrackStatus = flagAtPitIn.isEmpty() ? u"G"_qs : flagAtPitIn;
        car().PitStopList.clear();
        car().LapList = TLapTimesArray(5);
        car().Laps = 4;
        car().GreenFuelEconomy = 4;
        for (TLapTimes &lap : car().LapList) {
            lap.TrackStatus = u"G"_qs;
            lap.ElapsedTime = 1;
        }
        // A stop below the minimum of 30 s lets the fuel count run on: 1 + 2 miles / 4 = 1.5. The
        // stop of 40 s sets it to 0.
        car().LapList[3].FuelUsed = 1;
        decode(section("PIT", 490 * Second, time, 3));
        ASSERT_EQ(car().PitStopList.size(), 1);
        EXPECT_EQ(car().PitStopList[0].Lap, 4);
        EXPECT_EQ(car().PitStopList[0].SectionTime, time);
        EXPECT_EQ(car().PitStopList[0].TrackStatus, flagAtPitIn);
        EXPECT_EQ(car().LastPitLap, 4);
        EXPECT_EQ(car().LapList[4].FuelUsed, fuelUsed);
    }
}
