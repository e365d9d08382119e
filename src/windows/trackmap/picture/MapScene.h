#pragma once

#include "MapGeometry.h"
#include "MapLook.h"
#include "MapMenu.h"

/// What the user has typed for "Compare 2 cars" and "Compare 2 Laps".
struct ComparedCars
{
    QString RegNr1, RegNr2;
    QString CompareLap1, CompareLap2; ///< a lap number, "BL", "OPT" or "RL"
};

/// All that a picture of the map depends on, beside the session.
struct MapScene
{
    const MapMenu &menu;
    const MapLook &look;
    const MapGeometry &geometry;
    const ComparedCars &compared;
};
