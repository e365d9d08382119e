#include "Laps.h"

#include "SectionTimes.h"
#include "Stints.h"

namespace {

/// Whether such a flag period has begun during the lap.
template <class Fits>
bool hasBegunIn(const TLapTimes &lap, Fits fits)
{
    const auto isBefore = [&lap](const TFlagInfo &period) {
        return period.StartTime <= lap.ElapsedTime;
    };
    const auto end = std::partition_point(FlagPeriods.begin(), FlagPeriods.end(), isBefore);
    const qint64 start = lap.ElapsedTime - lap.LapTime;
    for (int period = int(end - FlagPeriods.begin()) - 1;
         period >= 0 && FlagPeriods[period].StartTime > start; --period)
        if (fits(period))
            return true;
    return false;
}

/// A red flag has ended during the lap.
bool wasStopped(const TLapTimes &lap)
{
    return hasBegunIn(lap, [](int period) {
        return period > 0 && isFlag(FlagPeriods[period - 1].TrackStatus, u"R");
    });
}

/// Outside races. Some feeds count the way out of the pits as no lap.
bool hasBegunFirstLap(const TCompetitorInfo &car)
{
    const QString &line = car.Location.LastTimeLine;
    return (!line.isEmpty() && line == TrackRecord.ControlLine)
        || crossingOfLap(car, car.CurrentLap, TrackRecord.ControlLineIndex);
}

/// From the grid or the pits. Some feeds count the way out of the pits as no lap: then the first
/// one of a practice is as fast as any other.
bool isFirstWayOut(const TCompetitorInfo &car)
{
    const qint64 time = car.LapList[1].LapTime;
    return isRace() || !HasTime(car.BestLapTime) || time < car.BestLapTime
        || isFarSlower(time, car.BestLapTime);
}

bool hasEnded(const TCompetitorInfo &car, int lap)
{
    return lap <= car.Laps && car.LapList.has(lap);
}

/// The last one before it that neither a caution nor a red flag has slowed: many stop as soon as
/// one has ended.
int usualLapBefore(const TLapTimesArray &laps, int lap)
{
    do
        --lap;
    while (lap > 0 && wasSlowed(laps, lap));
    return lap;
}

/// The first one from there on that neither a flag nor a stop has slowed. While there is none yet,
/// the next one that will end.
int usualLapFrom(const TCompetitorInfo &car, int lap)
{
    const TLapTimesArray &laps = car.LapList;
    while (hasEnded(car, lap)
           && (wasSlowed(laps, lap) || isPitLap(laps[lap]) || isOutLap(laps, lap)))
        ++lap;
    return lap;
}

/// A first way out of the pits may be nearly as short as a lap, and the way into a stop that nobody
/// has told nearly as fast as one: on a long track it costs a hundredth. An average can do without
/// a lap rather than bear such a one.
bool isBesideStop(const TCompetitorInfo &car, int lap)
{
    const TLapTimesArray &laps = car.LapList;
    const qint64 time = laps[lap].LapTime;
    const auto isSlowerThan = [&](qint64 usual, int percent) {
        return isWholeLap(usual, car.BestLapTime) && time * 100 > usual * percent;
    };
    if (lap == 1)
        return isSlowerThan(car.BestLapTime, 102);
    const int next = lap + 1;
    const bool hasNext = hasEnded(car, next);
    const bool isBeforeStop = hasNext && !isPitLap(laps[next])
        && isFarSlower(laps[next].LapTime, time) && standsOut(car, next);
    // Without a pit lane nobody knows it of the latest lap, nor of one before a caution.
    const bool mayBe = !tellsPitLane(car) && (!hasNext || wasSlowed(laps, next));
    return (isBeforeStop || mayBe) && isSlowerThan(laps[usualLapBefore(laps, lap)].LapTime, 101);
}

} // namespace

bool isOnOutLap(const TCompetitorInfo &car)
{
    if (car.Laps == 0)
        return isRace() || !hasBegunFirstLap(car);
    return car.Laps < car.LastPitLap
        || (car.Laps == car.LastPitLap && TrackRecord.PitControlLine != TrackRecord.ControlLine);
}

bool isGreenLap(const TLapTimesArray &laps, int number)
{
    const TLapTimes &lap = laps[number];
    // The white flag and the checkered one end laps that were raced.
    if (!isFlag(lap.TrackStatus, u"GWK"))
        return false;
    const QString &before = number > 0 ? laps[number - 1].TrackStatus.text() : QString();
    return (before.isEmpty() || isFlag(before, u"GWU")) && !wasStopped(lap);
}

bool hadCaution(const TLapTimes &lap)
{
    return hasBegunIn(lap,
                      [](int period) { return isFlag(FlagPeriods[period].TrackStatus, u"Y"); });
}

bool standsOut(const TCompetitorInfo &car, int lap)
{
    const TLapTimesArray &laps = car.LapList;
    const qint64 time = laps[lap].LapTime;
    const bool isUsual = HasTime(car.BestLapTime) && !isFarSlower(time, car.BestLapTime);
    if (isUsual || wasSlowed(laps, lap)) // so it is with nearly all laps
        return false;
    const auto isFarSlowerThan = [&](int other) { // a first way out of the pits may be short
        return laps.has(other) && isWholeLap(laps[other].LapTime, other == 1 ? car.BestLapTime : 0)
            && isFarSlower(time, laps[other].LapTime);
    };
    const int before = usualLapBefore(laps, lap);
    const bool isUnseen = lap > 1 && (before < 1 || laps[before].LapTime < 1);
    const bool isFirst = isUnseen || isFarSlowerThan(before); // of the slow ones, else the second
    // A single slow lap before a caution may be that of a car that was held up at the accident.
    const bool mayBeHeldUp = isFirst && hasEnded(car, lap + 1) && wasSlowed(laps, lap + 1);
    // Where it is the latest lap, or a caution follows, nobody knows whether it would have gone on
    // as slowly. In a race that tells stops, a lap that is only somewhat slower was wet then,
    // unless the car may have been held up, or it was dry behind the caution; in a practice the
    // driver has backed off.
    const auto isAsSlow = [&](int next) {
        if (hasEnded(car, next) && !wasSlowed(laps, next))
            return !isFarSlowerThan(next);
        const int usual = usualLapFrom(car, next);
        return isRace() && tellsPitLane(car) && time * 10 <= car.BestLapTime * 13
            && (hasEnded(car, usual) ? !isFarSlowerThan(usual) : !mayBeHeldUp);
    };
    if (isFirst)
        return !isAsSlow(lap + 1) || !isAsSlow(lap + 2);
    return isFarSlowerThan(usualLapBefore(laps, before)) && !isAsSlow(lap + 1);
}

bool isCleanLap(const TCompetitorInfo &car, int lap)
{
    const TLapTimesArray &laps = car.LapList;
    if (lap < 1 || !laps.has(lap) || !HasTime(laps[lap].LapTime) || IsStruck(laps[lap])
        || isPitLap(laps[lap]))
        return false;
    const bool isOut = lap == 1 ? isFirstWayOut(car) : isOutLap(laps, lap);
    return !isOut && !wasSlowed(laps, lap) && !hadCaution(laps[lap]);
}

bool wasAtSpeed(const TCompetitorInfo &car, int lap)
{
    return isCleanLap(car, lap) && !standsOut(car, lap) && !isBesideStop(car, lap);
}
