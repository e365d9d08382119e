#pragma once

#include "CompetitorRecords.h"

#include <vector>

/// The lap chart: for every lap the cars in the order in which they completed it.

/// From the laps' elapsed times, -1 = every lap; how many cars got another place.
int BuildLapChart(int Lap);
/// Places the cars at the positions that their laps hold. Only laps that changed since the last
/// call are done again, or with Full every lap from the elapsed times.
void RebuildLapChart(bool Full);
void UpdateLapClassPositions(int Lap);
/// By place, from 1 on: who completed the lap there. At a place that the chart has free it is the
/// car whose lap nobody has told, or -1.
std::vector<int> carsByPlace(int lap);

/// A place in the chart for a decoder to fill in at once; the chart grows to it. Null when there is
/// no such lap or place.
TLapInfo *LapChartPlace(int Lap, int Position);
TLapInfo LapChartEntry(const TCompetitorInfo &Car, int Lap);
/// To be called when the position, status, flag, lap time or elapsed time of any car's lap changed;
/// -1 = of many laps.
void LapChanged(int Lap);
/// For whoever keeps what it has worked out of the laps: it notes the revision, and later does only
/// those laps again that have changed since. Revision 0 is older than every lap.
qint64 LapRevision();
bool LapChangedSince(int Lap, qint64 Revision); ///< -1 = all at once, as with another session
