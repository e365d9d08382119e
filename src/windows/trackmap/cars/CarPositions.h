#pragma once

#include "Model.h"

/// Where the cars are between two time lines, in metres from the control line. A crossing puts a
/// car's Location.LineDistance on its line, and the estimate moves it on from there.

struct EstimateRules
{
    double cautionSpeed = 50; ///< mph, of a car about which nothing better is known
    bool pitEntryOrder = false; ///< cars in the pit queue up in the pit section, wherever last seen
    double playbackSpeed = 1; ///< how much faster than life the feed comes
};

/// By the time that has passed since it was last moved, so it doesn't matter who asks how often. It
/// never passes a line before the feed says so.
void EstimateCarPosition(TCompetitorInfo &car, const EstimateRules &rules);
/// Every car that is shown.
void AdvanceCars(const EstimateRules &rules);

/// What keeps the markers of one map apart.
struct Spacing
{
    double onTrack = 0, inPit = 0; ///< metres
    bool freeFlow = false; ///< cars may pass between lines, except under yellow
};
/// Sets Location.EstimatedDistance of the cars of an order: their distance, held behind the car
/// ahead.
void UpdateCarPositions(const TArrayOfScoreboard &order, const Spacing &spacing);

/// Reported in the pit lane, or never seen running.
bool hasPitStatus(const TCompetitorInfo &car);
/// It has been in its section more than a second longer than `threshold` times the usual.
bool isSlowInSection(const TCompetitorInfo &car, double threshold);
