#pragma once

#include "ListedCars.h"
#include "PitLane.h"

#include <optional>

/// Figures of a car that the results and the scoreboards have in common. Each writes them in its
/// own way.

std::optional<qint64> placesGained(const TCompetitorInfo &car); ///< only a race has a grid
/// Of the list; 0 but in a race.
qint32 lapsToLeader(const TCompetitorInfo &car, const TSessionInfo &session,
                    const ListedCars &listed);
/// None while the race runs on and nobody could work them out yet, as after joining in its middle.
std::optional<qint32> lapsToGo(const TCompetitorInfo &car, const TSessionInfo &session);
/// By how much the last lap was slower than another one.
std::optional<qint64> lastLapTo(qint64 reference, const TCompetitorInfo &car);
/// The lap of the leader that a car's last one is held against. His stop tells nothing of the pace
/// of others: who was at speed is compared with his latest lap at speed.
struct LeadersLap
{
    qint64 time;
    double speed; ///< in mph
};
LeadersLap leadersLapFor(const TCompetitorInfo &car, const TCompetitorInfo &leader);

/// In the championship, with those that it would get if the race ended now.
qint64 pointsWithRace(const TCompetitorInfo &car, const TSessionInfo &session);

qint64 lastPitLap(const TCompetitorInfo &car); ///< also while the car stands
qint64 lapsSincePit(const TCompetitorInfo &car);
double distanceSincePit(const TCompetitorInfo &car, const TSessionInfo &session); ///< miles or km
/// Whole ones; none while nobody has seen the stint begin.
std::optional<double> stintSeconds(const TCompetitorInfo &car, const TSessionInfo &session);

double refuellingSeconds(const TCompetitorInfo &car); ///< for what it is known to have used
/// What a stop would cost the car now, with refuelling.
qint64 timeLostInStop(const TCompetitorInfo &car);
/// A rejoin point doesn't show for how long a stop it stands.
void announceLengthOfStop(const TCompetitorInfo &car);

/// Lapped in a race, else on the way to a timed lap: the maps mark such cars.
bool isOffThePace(const TCompetitorInfo &car, const TSessionInfo &session);

/// The car behind on the road. Behind the last one comes the first one again.
const TCompetitorInfo *nextOnTrack(const TCompetitorInfo &car);

/// In groups and rounds, on a road course.
bool isKnockoutQualifying(const TSessionInfo &session);
double qualifyingSpeed(const TCompetitorInfo &car, const TSessionInfo &session); ///< of its run
