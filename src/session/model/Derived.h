#pragma once

#include <array>
#include <cstddef>

/// Results over the whole field that cost a pass over all cars. Whoever changes a lap or a crossing
/// marks them; whoever reads them, or the fields of a car that they write, asks for them first. So
/// a burst of the feed computes them once, and one line at a time gives the same values.
enum class Derived {
    TrackAndPitOrders, ///< UpdateTrackAndPitOrders
    TrackProgress, ///< SortByTrackProgress
    BestTimes, ///< SortByBestTime
    BestValidLaps, ///< SortByBestValidLap
    LastLaps, ///< SortByLastLap
    ClassPositions, ///< UpdateClassPositions: a row needs no more, and this builds no texts
    ClassLeaders, ///< UpdateClassLeaders, with the class gaps; marks ClassPositions too
    SectionRanks, ///< UpdateBestSections
    FuelWindows, ///< ProjectFuelWindows
    // Only for windows that ask: they go through all laps
    StintStatistics, ///< CalcStintStatistics of every car
    LapAverages, ///< AverageLapTime of every car
    Ways, ///< CollectWays
    Count
};

inline std::array<bool, std::size_t(Derived::Count)> ChangedResults{};

inline void MarkChanged(Derived what)
{
    ChangedResults[std::size_t(what)] = true;
    if (what == Derived::ClassLeaders)
        ChangedResults[std::size_t(Derived::ClassPositions)] = true;
    if (what == Derived::TrackAndPitOrders)
        ChangedResults[std::size_t(Derived::Ways)] = true;
}

/// A car has completed a lap, but its best time is the same.
inline void MarkLapCompleted()
{
    for (const Derived what :
         {Derived::TrackAndPitOrders, Derived::TrackProgress, Derived::BestValidLaps,
          Derived::LastLaps, Derived::ClassLeaders, Derived::FuelWindows})
        MarkChanged(what);
}
/// A car has completed a lap or got another total time: whatever ranks the cars follows.
inline void MarkResultsChanged()
{
    MarkLapCompleted();
    MarkChanged(Derived::BestTimes);
}

/// Computes it when it was marked since the last time, or when the windows show another session.
void Ensure(Derived what);
void EnsureAll(); ///< but for those that only windows need
