#pragma once

#include "CompetitorRecords.h"
#include "DateTimes.h"
#include "Durations.h"

#include <optional>

/// A car's passes through the pit lane, which stand in its PitStopList. They are timed by the
/// session's clock, as laps are: it may stand under the red flag.

/// Whoever stops takes at least so much longer.
inline constexpr Milliseconds ShortestStop = 25s;

/// The stop that the car is making, or null. It has no time yet.
const TSectionTimes *stopUnderWay(const TCompetitorInfo &car);
/// The elapsed time at which the car came in; none when nobody saw it.
std::optional<qint64> pitInTime(const TSectionTimes &stop);
/// The same as a date-time, 0 = none.
DateTime pitInMoment(const TSectionTimes &stop);
/// The time in the pit lane, of a stop under way so far.
std::optional<qint64> timeInPitLane(const TSectionTimes &stop);
/// The lap of the car's last stop before this lap, 0 = it had none; no value: nobody knows.
std::optional<int> lastStopBefore(const TCompetitorInfo &car, int lap);

/// After one more in the PitStopList, which lacks those before a late join.
inline void countKnownStops(TCompetitorInfo &car)
{
    car.PitStops = std::max<qint64>(car.PitStops, car.PitStopList.size());
}
/// What the user has deleted of a stop: TLapTimes::IsStopDeleted.
enum class StopDeletion : quint8 { None, Whole, Refuelling };
/// As if the car had stayed out on that lap: it got no fuel there. Whatever the feed goes on
/// telling, it stays deleted.
void dropPitStop(TCompetitorInfo &car, int lap);
bool isStopDeleted(const TCompetitorInfo &car, qint64 lap);
/// The car has stopped on that lap, but got no fuel.
void deleteRefuelling(TCompetitorInfo &car, int lap);
/// The number of stops that a feed tells, without those that the user has deleted.
qint64 countedStops(const TCompetitorInfo &car, qint64 told);
/// Deletes the stops of every car that have no time in the pit lane.
void DeleteEmptyPitStops();
