#pragma once

#include "CompetitorRecords.h"

/// Gaps to the first team car, below 0 for a car that is ahead of it. Empty without a team car.

/// By the results.
QString FormatGapToUs(const TCompetitorInfo &car);
/// On the road: the live gaps between the cars, or at the latest time line that both have passed.
QString FormatTrackGapToUs(const TCompetitorInfo &car, bool live);
/// How far the car is in front of ours on the road, and how far behind it: together a lap.
QString FormatAheadUs(const TCompetitorInfo &car);
QString FormatBehindUs(const TCompetitorInfo &car);
