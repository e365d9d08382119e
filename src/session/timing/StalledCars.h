#pragma once

#include "CompetitorRecords.h"

/// The car has missed so many laps that it must have stopped. One that is only late IsOverdue().
bool hasStalled(const TCompetitorInfo &car);
/// It is marked so, by the user or the program, or had stopped before the program joined. It may
/// come round again.
bool isHidden(const TCompetitorInfo &car);
/// With HideInactive, marks these cars.
void MarkStalledCars();
