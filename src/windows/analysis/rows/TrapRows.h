#pragma once

#include "Participants.h"

/// The section indexes of the speed traps that have a length, in the order of the lap.
std::vector<int> speedTraps();
/// Over these traps, in mph or km/h; 0 without any.
double topSpeed(const AnalysisRow &row, const std::vector<int> &traps);

/// The fastest pass through each section, and the best lap. With the invalidated laps, those under
/// a red flag count too.
AnalysisTable trapTable(const Participants &who, bool withInvalidatedLaps, DriverBests &bests);
