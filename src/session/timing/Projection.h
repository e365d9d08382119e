#pragma once

#include "CompetitorRecords.h"

/// Not when the feed was joined in the middle of the lap. The first one may begin with the session.
bool knowsStartOfLap(const TCompetitorInfo &car);
/// After every crossing: measures the lap in progress against the references and projects its time.
void UpdateQualifyingOrderFromCrossings(TCompetitorInfo &Car);
/// Projects the laps in progress of the live session anew: a best lap may have come since.
void ProjectLaps();
/// Of the lap in progress, 0 = none: in the pits, on the way out of them, or on the way home after
/// the finish.
qint32 projectedLapTime(const TCompetitorInfo &car);
/// Outside races: where the laps in progress would put their cars.
void ProjectPlaces();
/// The car's best lap from any time line to the same one, out of its crossings.
void FindBestRollingLap(TCompetitorInfo &Car);
