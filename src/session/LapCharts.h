#pragma once

/// The lap chart: for every lap the cars in the order in which they completed it.

void BuildLapChart(int Lap); ///< from the laps' elapsed times; -1 = every lap
void RebuildLapChart(bool Full);
void UpdateLapClassPositions(int Lap);
