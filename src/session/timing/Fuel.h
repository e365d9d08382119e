#pragma once

#include "CompetitorRecords.h"
#include "SessionRecords.h"

#include <optional>

/// How far a car's fuel takes it. Fuel is in gallons; a lap holds what was used since the car was
/// last refuelled, 0 on the lap of that stop.

/// The lap on which the race ends, or on which it is projected to end for this car.
qint32 LastLapOfRace(const TCompetitorInfo &Car, const TSessionInfo &Session, bool OwnProjection);
double LapsPerTank(const TCompetitorInfo &Car); ///< under green; 0 while that is not known
/// What the lap took. Behind a lap that was missed nobody knows whether it was raced: that counts
/// as a caution.
double FuelOnLap(const TCompetitorInfo &Car, int Lap);
/// The earliest laps for its stops from which the car still gets to the last lap, ascending.
DynArray<qint32> PlannedStopLaps(const TCompetitorInfo &Car, qint32 LastLap);
std::optional<double> FuelLeft(const TCompetitorInfo &Car);
/// What fills the tank. A car that stands in the pit lane still lacks it, wherever the line lies.
double FuelToAdd(const TCompetitorInfo &Car);
qint32 NextPitLap(const TCompetitorInfo &Car); ///< the last that its fuel lasts for, or 0

/// The newest stop that took this long and filled the tank, or null.
const TSectionTimes *LastRefuelling(const TCompetitorInfo &Car, qint64 MinimumTime = 0);
/// Works the fuel used out anew from that lap on, as if the car had not been refuelled since.
void BookFuelFrom(TCompetitorInfo &Car, int Lap);
/// The car takes its figures from "FuelEconomy.ini"; its planned stops and its stint follow.
void getFuelEconomy(TCompetitorInfo &Car);
/// Whether a pit lap counts as a refuelling: not when its stop is known to have been too short, nor
/// when it began under the red flag.
bool WasRefuelled(const TCompetitorInfo &Car, int Lap);
/// Stops shorter than MinimumPitStopTime since the car's last long one gave no fuel.
void ApplyMinimumPitStopTime(TCompetitorInfo &Car);
void ApplyMinimumPitStopTime();
