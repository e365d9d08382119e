#include "Moments.h"
#include "CrossingFixture.h"

namespace {

constexpr qint64 Minute = 60'000;
constexpr qint64 Hour = 60 * Minute;

/// A race from 23:00 whose clock stands for 20 minutes, two hours after the start.
class MomentsTest : public CrossingFixture
{
protected:
    MomentsTest()
    {
        setSessionStart(45'000 * 24 * Hour + 23 * Hour);
        TCompetitorInfo &leader = addCar(u"1"_qs);
        LiveOrder = {{}, {0, 150}};
        leader.LapList.resize(151);
        for (int lap = 1; lap <= 150; ++lap) {
            leader.LapList[lap].ElapsedTime = lap * 2 * Minute - 1000;
            leader.LapList[lap].TOD =
                23 * Hour + leader.LapList[lap].ElapsedTime + (lap > 60 ? 20 * Minute : 0);
        }
        leader.Laps = 150;
        SessionRecord.ElapsedSeconds = 5 * 3600;
        SessionRecord.ElapsedOffset = 20 * Minute;
        FlagPeriods.resize(3);
        FlagPeriods[0].TrackStatus = u"G"_qs;
        FlagPeriods[1].TrackStatus = u"R"_qs;
        FlagPeriods[1].StartTime = 2 * Hour;
        FlagPeriods[2].TrackStatus = u"G"_qs;
        FlagPeriods[2].StartTime = 2 * Hour + Minute; // the field had come in by then
    }
};

} // namespace

TEST_F(MomentsTest, aClockThatHasStoodChangesNothingBeforeThat)
{
    const qint64 stop = 2 * Hour + Minute;
    const std::pair<qint64, qint64> moments[] = {
        {0, 23 * Hour},
        {Hour, 24 * Hour},
        {stop - 1, 25 * Hour + Minute - 1},
        {stop, 25 * Hour + 21 * Minute},
        {4 * Hour, 27 * Hour + 20 * Minute},
        {6 * Hour, 29 * Hour + 20 * Minute}, // still to come
    };
    for (const auto &[elapsed, timeOfDay] : moments) {
        EXPECT_EQ(timeOfDayAt(elapsed), timeOfDay);
        EXPECT_EQ(elapsedAt(timeOfDay % (24 * Hour), elapsed + Hour), elapsed);
        EXPECT_DOUBLE_EQ(MomentOf(elapsed), 45'000 + double(timeOfDay) / (24 * Hour));
    }
    EXPECT_EQ(elapsedAt(25 * Hour + 10 * Minute, 0), stop) << "while it stood";
}

TEST_F(MomentsTest, aRedFlagChangesNoFormerMomentWhileItLasts)
{
    CompetitorList[0].Laps = 60;
    CompetitorList[0].LapList.resize(61);
    FlagPeriods.resize(2);
    SessionRecord.ElapsedSeconds = 2 * 3600 + 60;
    for (const qint64 stood : {0, 5, 10}) {
        SessionRecord.ElapsedOffset = qint32(stood * Minute);
        EXPECT_EQ(timeOfDayAt(2 * Hour), 25 * Hour);
        EXPECT_EQ(timeOfDayAt(2 * Hour + Minute), 25 * Hour + (stood + 1) * Minute);
    }
}

TEST_F(MomentsTest, twoStopsAreToldApartByWhoeverWasRunning)
{
    TCompetitorInfo &other = addCar(u"2"_qs);
    other.LapList = CompetitorList[0].LapList;
    CompetitorList[0].LapList.resize(31); // the best lap of a practice, say
    CompetitorList[0].LapList[20] = {}; // which the feed has left out
    for (int lap = 91; lap <= 150; ++lap)
        other.LapList[lap].TOD += 10 * Minute;
    SessionRecord.ElapsedOffset = 30 * Minute;
    FlagPeriods.resize(5);
    FlagPeriods[3].TrackStatus = u"R"_qs;
    FlagPeriods[3].StartTime = FlagPeriods[4].StartTime = 3 * Hour;
    for (const auto &[elapsed, stood] : {std::pair{0.5, 0}, {1.5, 0}, {2.5, 20}, {4.5, 30}}) {
        const qint64 time = qint64(elapsed * Hour);
        EXPECT_EQ(timeOfDayAt(time), 23 * Hour + time + stood * Minute) << elapsed;
    }
}

TEST_F(MomentsTest, theStartLiesOnTheDayThatTheClocksTell)
{
    struct Case
    {
        double present, elapsed; ///< hours since midnight, and since the start
        qint64 start;
        int day;
    };
    SessionRecord.ElapsedOffset = 0;
    for (const auto &[present, elapsed, start, day] :
         {Case{0.3, 1.6, 22, 44'999}, Case{0.3, 1.6, 23, 44'999}, Case{15, 1, 14, 45'000},
          Case{13.8, 0, 14, 45'000}, Case{0.3, 1.6, 11, 44'999}, Case{0.3, 1.6, 9, 44'999},
          Case{1, 1, 24, 44'999}}) {
        SessionRecord.CurrentDateTime = 45'000 + present / 24;
        SessionRecord.ElapsedSeconds = elapsed * 3600;
        setSessionStartTime(start * Hour);
        EXPECT_EQ(SessionRecord.StartDate, day) << present << ' ' << start;
        EXPECT_EQ(SessionRecord.StartTimeOfDay, start * Hour);
        EXPECT_DOUBLE_EQ(SessionRecord.StartDateTime, day + double(start) / 24);
    }
}
