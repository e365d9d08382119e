#pragma once

#include "Colors.h"
#include "CompetitorRecords.h"

/// Colours that tell how much faster or slower a time is than a reference. Where one of the two is
/// missing, the colour is CellLook::Unset.

/// Both times in the same unit, whichever.
Color heatMapColor(double time, double reference);
/// A section of the car's BestLap or OptimalLap against that of the leader or, while the main
/// window excludes other classes, of the leader of the car's class.
Color heatMapColor(const TCompetitorInfo &car, TLapTimes TCompetitorInfo::*lap, int section);

/// Fills HeatMapColors with its steps.
void setHeatMapColors();
