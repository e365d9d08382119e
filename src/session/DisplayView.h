#pragma once

#include "CompetitorRecords.h"

/// Takes the session that the windows show, live or replayed, and projects the laps that the car,
/// and behind a leader the whole field, still has to run.
void UpdateDisplaySnapshot(TCompetitorInfo &Car);
