#pragma once

#include "CompetitorRecords.h"
#include "SessionRecords.h"

#include <optional>

/// What a car's laps cost, and how far its fuel takes it. Fuel is in gallons; a lap holds what was
/// used since the car was last refuelled, 0 on the lap of that stop.

double FuelPerLap(const TCompetitorInfo &Car, bool IsGreen); ///< 0 while its economy is not known
/// Whether the lap was driven under green; no value while nobody knows. Of a lap that nobody saw,
/// the others' tell it.
std::optional<bool> wasRaced(const TCompetitorInfo &car, int lap);
/// The laps that the run's file has of the car. Of those that aren't in memory, as after a restart,
/// it tells which were raced, and whether a stop may be missing.
void noteStoredLaps(const TCompetitorInfo &car, const TLapTimesArray &stored);
/// What the lap took. Lap 0 is the pace laps of a race.
double FuelOnLap(const TCompetitorInfo &Car, int Lap);
/// Whether the car made a stop on that lap that counts as a refuelling: not when it is known to
/// have been too short, when it began under the red flag, or when the user says so.
bool WasRefuelled(const TCompetitorInfo &Car, int Lap);
/// Works out the fuel used on each lap from that one on. Whoever changes a lap, a stop or what fuel
/// depends on calls this and books nothing himself. Laps just before that nobody saw are included.
void BookFuelFrom(TCompetitorInfo &Car, int Lap = 0);
void bookFuelOfAllCars(); ///< and their planned stops follow
int lastRefuelling(const TCompetitorInfo &car); ///< its lap, 0 = none

/// The lap on which the race ends, or on which it is projected to end for this car.
qint32 LastLapOfRace(const TCompetitorInfo &Car, const TSessionInfo &Session, bool OwnProjection);
double LapsPerTank(const TCompetitorInfo &Car); ///< under green; 0 while that is not known
/// The earliest laps for its stops from which the car still gets to the last lap, ascending.
DynArray<qint32> PlannedStopLaps(const TCompetitorInfo &Car, qint32 LastLap);
/// All laps since the last known stop are in memory or in the run's file.
bool isUsedFuelKnown(const TCompetitorInfo &car);
std::optional<double> FuelLeft(const TCompetitorInfo &Car);
/// What fills the tank. A car that stands in the pit lane still lacks it, wherever the line lies.
double FuelToAdd(const TCompetitorInfo &Car);
qint32 NextPitLap(const TCompetitorInfo &Car); ///< the last that its fuel lasts for, or 0

/// Fills the car's PitWindowLaps; the laps that a tank lasts.
double ProjectFuelWindow(TCompetitorInfo &Car);
void ProjectFuelWindows(); ///< and the PlannedPitLap, of every car
/// The car takes its figures from "FuelEconomy.ini"; its planned stops and its stints follow.
void getFuelEconomy(TCompetitorInfo &Car);
