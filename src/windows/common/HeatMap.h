#pragma once

#include "Colors.h"
#include "CompetitorRecords.h"

/// Colours that tell how much faster or slower a time is than a reference. Where one of the two is
/// missing, the colour is CellLook::Unset.

/// Both times in the same unit, whichever.
Color heatMapColor(double time, double reference);
/// A section of the car's BestLap or OptimalLap against that of another car, if there is one.
Color heatMapColor(const TCompetitorInfo &car, const TCompetitorInfo *reference,
                   TLapTimes TCompetitorInfo::*lap, int section);

/// Fills HeatMapColors with its steps.
void setHeatMapColors();
