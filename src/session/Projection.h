#pragma once

#include "CompetitorRecords.h"

/// After every crossing: measures the lap in progress against the references and projects its time
/// and the car's place.
void UpdateQualifyingOrderFromCrossings(TCompetitorInfo &Car);
