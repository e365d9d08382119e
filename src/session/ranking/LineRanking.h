#pragma once

#include "CompetitorRecords.h"

/// The car's place at the time line that it crossed last, by qualifying total, among the cars that
/// crossed it in the same lap and under the same flag; -1 when the log has no such crossing.
int placeAtLastLine(const TCompetitorInfo &car);
