#pragma once

#include "OrderRecords.h"

#include <vector>

/// What keeps the markers of one map apart.
struct Spacing
{
    double onTrack = 0, inPit = 0; ///< metres
    bool freeFlow = false; ///< cars may pass between lines, except under yellow
};

/// Where to draw the cars of an order, by car index: at their distances, but held behind the car
/// ahead.
void holdApart(const TArrayOfScoreboard &order, const Spacing &spacing,
               std::vector<double> &distances);
