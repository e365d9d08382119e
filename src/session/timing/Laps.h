#pragma once

#include "Flags.h"
#include "Vocabulary.h"

/// What laps are asked everywhere: ask here, and never compare their texts.

/// It ended in the pits, or led through them. A struck lap still does.
inline bool isPitLap(const TLapTimes &lap)
{
    return lap.LapStatus == u"P";
}
/// It ended on the track; nothing is known yet of a lap under way.
inline bool isTimedLap(const TLapTimes &lap)
{
    return lap.LapStatus == u"T";
}
/// It began in the pits or on the grid, or nobody has seen where.
inline bool isOutLap(const TLapTimesArray &laps, int number)
{
    if (number < 2)
        return true;
    const TLapTimes &before = laps[number - 1];
    return isPitLap(before) || (before.ElapsedTime < 1 && before.LapTime < 1);
}
/// The car is on such a lap now: out of the pit lane, or on the way to the start.
bool isOnOutLap(const TCompetitorInfo &car);
/// The car has taken the checkered flag at the end of the lap before, and wins nothing any more.
inline bool isWayHome(const TCompetitorInfo &car, int lap)
{
    return lap > 1 && car.LapList.has(lap - 1) && isFlag(car.LapList[lap - 1].TrackStatus, u"K");
}
/// When the car's latest lap ended. Its total time may hold a time penalty as well.
inline qint64 endOfLatestLap(const TCompetitorInfo &car)
{
    const bool isKnown = car.LapList.has(car.Laps) && car.LapList[car.Laps].ElapsedTime > 0;
    return isKnown ? car.LapList[car.Laps].ElapsedTime : car.ElapsedTime;
}
/// The elapsed time at which the car was last seen: at a time line or, without any, at the end of a
/// lap. 0 = not yet.
inline qint32 timeLastSeen(const TCompetitorInfo &car)
{
    return std::max({0, car.Location.LastCrossingTime, qint32(endOfLatestLap(car))});
}
/// It was raced under green from its beginning to its end: the first lap after a caution wasn't,
/// nor one that a red flag stopped. What came before the start, or was never received, is no
/// caution.
bool isGreenLap(const TLapTimesArray &laps, int number);
/// Under a caution or a red flag, as far as flags are told.
inline bool wasSlowed(const TLapTimesArray &laps, int number)
{
    return isFlag(laps[number].TrackStatus, u"GYRWK") && !isGreenLap(laps, number);
}
/// A caution has begun during the lap. Where it has ended there, too, the lap is a green one that
/// tells nothing of the car's pace.
bool hadCaution(const TLapTimes &lap);
/// By more than a tenth: something has held the car up.
inline bool isFarSlower(qint64 time, qint64 than)
{
    return time * 10 > than * 11;
}
/// What the car usually needs: its average or, for as long as it has none, its best lap.
inline qint64 usualLapTime(const TCompetitorInfo &car)
{
    return car.RollingAverageTime > 0 ? car.RollingAverageTime : car.BestLapTime;
}
/// One or two laps far slower than those around them, as with a stop that nobody has told: it slows
/// the way in, too. Rain slows more than two, and a caution everybody.
bool standsOut(const TCompetitorInfo &car, int lap);
/// As far as the feed tells nothing has slowed it: no caution, no stop, no way out of the pits or
/// from the grid. Nor is it struck.
bool isCleanLap(const TCompetitorInfo &car, int lap);
/// It tells the car's pace. Whatever averages green laps asks this, and nothing else. Of the latest
/// lap it may show only with the next one.
bool wasAtSpeed(const TCompetitorInfo &car, int lap);

/// How a lap was struck: TLapTimes::Struck. It keeps its time, and stays out of the bests.
enum class Strike : quint8 {
    None,
    ByFeed,
    ByUser,
    AsTowed, ///< only out of the best lap without a tow
};
inline Strike strikeOf(const TLapTimes &lap)
{
    return Strike(lap.Struck);
}
inline bool IsStruck(const TLapTimes &Lap)
{
    return strikeOf(Lap) == Strike::ByFeed || strikeOf(Lap) == Strike::ByUser;
}

/// As long as the best lap that the feed tells: a first way out of the pits can be shorter.
inline bool isWholeLap(qint64 time, qint64 bestLapTime)
{
    return HasTime(time) && (!HasTime(bestLapTime) || time >= bestLapTime);
}
/// It may be the best one of its driver or stint.
inline bool mayBeBest(const TLapTimes &lap, const TCompetitorInfo &car)
{
    return !IsStruck(lap) && isWholeLap(lap.LapTime, car.BestLapTime);
}
