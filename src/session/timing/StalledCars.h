#pragma once

#include "CompetitorRecords.h"

/// The car has missed so many laps that it must have stopped. One that is only late IsOverdue().
bool hasStalled(const TCompetitorInfo &car);
/// With HideInactive, marks these cars.
void MarkStalledCars();
