#pragma once

#include "CompetitorRecords.h"

/// Where the cars are between two time lines, in metres from the control line. A crossing puts a
/// car's Location.LineDistance on its line, and the estimate moves it on from there.

/// Moves every car that is shown on to now, by the time that has passed since it was last moved: it
/// doesn't matter who asks how often. The display tick does; a window that is faster asks itself.
/// No car passes a line before the feed says so.
void AdvanceCars(double playbackSpeed); ///< how much faster than life the feed comes
/// Those that wait for a line drive on. It stops cars again once one has crossed it.
void UnstickCars();

/// It has been in its section more than a second longer than `threshold` times the usual.
bool isSlowInSection(const TCompetitorInfo &car, double threshold);
