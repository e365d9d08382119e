#pragma once

#include "CompetitorRecords.h"

/// The car has missed so many laps that it must have stopped. One that is only late IsOverdue().
bool hasStalled(const TCompetitorInfo &car);
/// It is marked so, by the user or the program, or had stopped before the program joined. It may
/// come round again.
bool isHidden(const TCompetitorInfo &car);
/// With HideInactive, marks these cars.
void MarkStalledCars();

/// The car's crossings tell where it is. Without them only its laps do.
bool isFollowedRoundLap(const TCompetitorInfo &car);
/// With each heartbeat: marks cars that could have driven three laps since they were seen, and ends
/// their stints. Their own records no longer come.
void findStoppedCars();
