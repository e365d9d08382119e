#pragma once

#include "CompetitorRecords.h"

/// Positions, leaders and gaps within the classes.

void UpdateClassLeaders();
/// Also writes the car's ClassLapsDown.
QString FormatGapToClassLeader(TCompetitorInfo &Car);
QString FormatIntervalInClass(const TCompetitorInfo &Car);
/// The gap on the road to the car ahead, with "*", "+" or "**" when it is close.
void FormatIntervalAhead(TCompetitorInfo &Car);

/// Sorts the car list by number, without entries that are no cars, and takes the orders from the
/// positions that the feed gave.
void UpdateClassRank();
