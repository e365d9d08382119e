#pragma once

#include "CompetitorRecords.h"
#include "NamedColors.h"

/// A car on the linear map: its colour says who it is, its shape how it stands, and flashing is an
/// alarm.

struct MarkerOptions
{
    bool highlightTeamCars = false;
    bool highlightSlowCars = false;
    bool highlightSlowInSection = false;
    bool flashLeader = false; ///< under caution
    bool showOvertake = false;
    bool tireType = false; ///< the outline is left as the car has it
    double SlowThreshold = 1.5;
    Color clLeader = Lime;
    Color clSlowCar = Yellow;
    bool flashIsOn = false; ///< at this moment
};

struct GapMarker
{
    enum Shape { Circle, Square, Diamond, LargeDiamond } shape = Circle;
    Color fill = 0, outline = 0, text = 0;

    auto operator<=>(const GapMarker &) const = default;
};
GapMarker gapMarker(const TCompetitorInfo &car, const MarkerOptions &options);
