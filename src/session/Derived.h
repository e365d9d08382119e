#pragma once

/// Results over the whole field that cost a pass over all cars. Whoever changes a lap or a crossing
/// marks them; whoever reads them, or the fields of a car that they write, asks for them first. So
/// a burst of the feed computes them once, and one line at a time gives the same values.
enum class Derived {
    TrackAndPitOrders, ///< UpdateTrackAndPitOrders
    TrackProgress, ///< SortByTrackProgress
    BestTimes, ///< SortByBestTime
    BestValidLaps, ///< SortByBestValidLap
    LastLaps, ///< SortByLastLap
    ClassLeaders, ///< UpdateClassLeaders
    LapComparisons, ///< RecalculateBestLaps
    FuelWindows, ///< ProjectFuelWindows
    Count
};

void MarkChanged(Derived what);
/// Computes it when it was marked since the last time.
void Ensure(Derived what);
void EnsureAll();

/// How the pit lane is ordered in TrackAndPitOrders.
extern bool PitLaneByEntry;
