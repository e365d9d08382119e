#pragma once

#include "CompetitorRecords.h"
#include "RecordSet.h"

#include <vector>

/// Builds a table with a row per stint of these cars: its laps, times, places and averages, and
/// what its driver had driven in the drive window, of that length, at its end.
void fillStints(RecordSet &table, const std::vector<const TCompetitorInfo *> &cars,
                qint32 driveWindow);
