#pragma once

#include "CompetitorRecords.h"

/// A car's results in the tables. The feeds repeat their records for the whole field again and
/// again: a row that says the same already stays as it is.

/// The feed told a result of the car, so it has a row in the Session table from now on.
void addResultRow(const TCompetitorInfo &car);
/// Brings these rows up to date, at the end of a burst: places and gaps depend on all cars.
void updateResultRows();
/// Puts the start of the session into its row, as far as the feed has told it.
void updateStartOfSession();
/// Adds a row to SessionLog for the lap that the car has just completed. The same lap told anew
/// changes its row.
void storeLap(const TCompetitorInfo &car);
/// Puts the best lap, and outside races the place, into the SessionLog row of the car's latest lap.
void storeBestLap(const TCompetitorInfo &car);
