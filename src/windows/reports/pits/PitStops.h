#pragma once

#include "CompetitorRecords.h"

#include <optional>

/// A car's passes through the pit lane, as all reports read them.

/// To change it: the car of the live session, also while the past is shown. Null when there is
/// none.
TCompetitorInfo *liveCar(const QString &number);

/// The elapsed time at which the car came in; none when nobody saw it.
std::optional<qint64> pitInTime(const TSectionTimes &stop);
/// The stop that the car is making at the shown time, or null.
const TSectionTimes *stopUnderWay(const TCompetitorInfo &car);
/// An empty one for a lap that the car lacks at the shown time.
const TLapTimes &lapOrNone(const TCompetitorInfo &car, int lap);

/// Takes the stops without a time in the pit lane from every car.
void DeleteEmptyPitStops();
/// As if the car had stayed out on that lap: it got no fuel there.
void deletePitStop(TCompetitorInfo &car, int lap);
