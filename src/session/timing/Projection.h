#pragma once

#include "CompetitorRecords.h"

/// After every crossing: measures the lap in progress against the references and projects its time
/// and the car's place.
void UpdateQualifyingOrderFromCrossings(TCompetitorInfo &Car);
/// The car's best lap from any time line to the same one, out of its crossings.
void FindBestRollingLap(TCompetitorInfo &Car);
