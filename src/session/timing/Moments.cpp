#include "Moments.h"

#include "Flags.h"
#include "Numbers.h"
#include "Vocabulary.h"

#include <algorithm>
#include <cmath>

namespace {

qint64 day()
{
    return timeUnits(MillisecondsPerDay);
}

bool isTimed(const TLapTimes &lap)
{
    return lap.ElapsedTime > 0 && lap.TOD > 0;
}

/// How long the session's clock had stood at the end of the lap. Some times of day begin anew at
/// midnight, and some clocks lag a little.
qint64 stoodBy(const TLapTimes &lap)
{
    const qint64 slack = timeUnits(3'600'000);
    const qint64 stood = lap.TOD - lap.ElapsedTime - SessionRecord.StartTimeOfDay + slack;
    return (stood % day() + day()) % day() - slack;
}

/// How long the session's clock had stood before and behind an elapsed time, where it last stood.
struct ClockStop
{
    qint64 elapsed = 0;
    qint64 before = 0;
    qint64 after = SessionRecord.ElapsedOffset;

    qint64 stoodBy(qint64 time) const { return time < elapsed ? before : after; }
    /// Times are cut off, so that those of two laps may differ a little.
    bool hasStood() const { return std::abs(after - before) > timeUnits(1000); }
};

/// Between two laps, one that ended before the moment and one that didn't. Most often those of the
/// first car that was running tell that the clock hasn't stood between them.
template <class IsBefore>
ClockStop stopAround(IsBefore isBefore)
{
    if (SessionRecord.ElapsedOffset == 0)
        return {};
    ClockStop stop;
    qint64 end = elapsedNow();
    for (const TCompetitorInfo &car : CompetitorList) {
        const TLapTimesArray &laps = car.LapList;
        auto underWay = laps.end(); // the lap that has no time yet
        while (underWay != laps.begin() && !isTimed(underWay[-1]))
            --underWay;
        const auto next = std::partition_point(laps.begin(), underWay, [&](const auto &lap) {
            return !isTimed(lap) || isBefore(lap);
        });
        if (next != underWay && next->ElapsedTime < end) {
            end = next->ElapsedTime;
            stop.after = stoodBy(*next);
        }
        if (next != laps.begin() && isTimed(next[-1]) && next[-1].ElapsedTime > stop.elapsed) {
            stop.elapsed = next[-1].ElapsedTime;
            stop.before = stoodBy(next[-1]);
        }
        if (!stop.hasStood())
            return stop;
    }
    // It stands while the field does, and goes on with the flag that follows the red one.
    for (int index = FlagPeriods.size() - 1; index >= 0; --index) {
        const qint64 goesOn =
            FlagPeriods.has(index + 1) ? FlagPeriods[index + 1].StartTime : elapsedNow();
        if (isFlag(FlagPeriods[index].TrackStatus, u"R") && goesOn <= end)
            return {std::max(stop.elapsed, goesOn), stop.before, stop.after};
    }
    return stop;
}

} // namespace

qint64 elapsedNow(const TSessionInfo &session)
{
    return roundToInt(session.ElapsedSeconds * unitsPerSecond(session));
}

qint64 timeOfDayNow(qint64 elapsed)
{
    return elapsed + SessionRecord.StartTimeOfDay + SessionRecord.ElapsedOffset;
}

qint64 timeOfDayAt(qint64 elapsed)
{
    const ClockStop stop =
        stopAround([elapsed](const TLapTimes &lap) { return lap.ElapsedTime < elapsed; });
    return elapsed + SessionRecord.StartTimeOfDay + stop.stoodBy(elapsed);
}

qint64 ifStartKnown(qint64 timeOfDay)
{
    return SessionRecord.StartTimeOfDay > 0 ? timeOfDay : 0;
}

qint64 elapsedAt(qint64 timeOfDay, qint64 near)
{
    const double daysOff = double(timeOfDayAt(near) - timeOfDay) / double(day());
    return elapsedAt(timeOfDay + std::llround(daysOff) * day());
}

qint64 elapsedAt(qint64 timeOfDay)
{
    const qint64 sinceStart = timeOfDay - SessionRecord.StartTimeOfDay;
    const ClockStop stop = stopAround(
        [sinceStart](const TLapTimes &lap) { return lap.ElapsedTime + stoodBy(lap) < sinceStart; });
    const qint64 elapsed = sinceStart - stop.before;
    return elapsed < stop.elapsed ? elapsed : std::max(stop.elapsed, sinceStart - stop.after);
}

DateTime dateTimeAt(qint64 timeOfDay)
{
    const TSessionInfo &session = SessionRecord;
    const double start = double(session.StartTimeOfDay) / double(day());
    return (session.StartDateTime > 0 ? session.StartDateTime : start)
        + double(timeOfDay - session.StartTimeOfDay) / double(day());
}

DateTime MomentOf(qint64 elapsed)
{
    return dateTimeAt(timeOfDayAt(elapsed));
}

void findElapsedOffset()
{
    const TLapTimes *latest = nullptr;
    for (const TCompetitorInfo &car : CompetitorList)
        for (const TLapTimes &lap : car.LapList)
            if (isTimed(lap) && (!latest || lap.ElapsedTime > latest->ElapsedTime))
                latest = &lap;
    if (latest && SessionRecord.ElapsedOffset == 0)
        SessionRecord.ElapsedOffset = qint32(stoodBy(*latest));
}

void setSessionStart(qint64 start)
{
    TSessionInfo &session = SessionRecord;
    session.StartDate = qint32((start - 1) / day());
    session.StartTimeOfDay = qint32(start - session.StartDate * day());
    session.StartDateTime = double(start) / double(day());
}

void setSessionStartTime(qint64 timeOfDay)
{
    constexpr double Minute = 60 / SecondsPerDay;
    const TSessionInfo &session = SessionRecord;
    const double time = double(timeOfDay) / double(day());
    const double sinceStart = double(elapsedNow() + session.ElapsedOffset) / double(day());
    const DateTime present = session.CurrentDateTime;
    const DateTime start = present > 0 ? present - sinceStart
        : session.StartDateTime > 0    ? session.StartDateTime
                                       : now() - sinceStart;
    double date = std::round(start - time);
    if (sinceStart > 0 && present > 0 && date + time > present + Minute)
        --date; // it has begun
    setSessionStart(qint64(date) * day() + timeOfDay);
}

DateTime shownStart(const TSessionInfo &session)
{
    const double late = double(shownStartTime(session) - session.StartTimeOfDay) / double(day());
    return session.StartDateTime + std::remainder(late, 1); // midnight may lie between
}
