#pragma once

#include "CompetitorRecords.h"

#include <optional>
#include <vector>

/// A car's stops so far, and the laps between which it has to make the further ones.

struct StopWindow
{
    int first; ///< who stops earlier needs one stop more
    int last; ///< the tank is empty

    bool operator==(const StopWindow &) const = default;
};

struct FuelPlan
{
    int nextStop = 0; ///< the lap
    int stopsRequired = 0; ///< 0: the fuel lasts to the end
    std::vector<StopWindow> windows;
};
/// Each car may run to its own projected last lap instead of the leader's.
FuelPlan fuelPlan(const TCompetitorInfo &car, bool ownLastLap);

/// Laps on one set of tyres, up to a stop or up to now.
struct StintBar
{
    int firstLap = 0; ///< that of the stop before
    int laps = 0;
    QChar tire; ///< "P"rimary, "A"lternate, "W"et; none before the first lap
    int driver = -1; ///< among the car's drivers
    bool endsInStop = false;
    bool isRefuelled = false;

    bool operator==(const StintBar &) const = default;
};
/// The last one is the current stint, unless the car has never left the pits.
std::vector<StintBar> stintBars(const TCompetitorInfo &car, bool withFormer);

struct PitTableOptions
{
    bool fullName = true;
    bool stintLength = true;
};
enum PitColumn { PitPlace, PitNumber, PitName, PitTotal, PitFuel, PitNext, PitStop, PitTime };
QString pitColumnTitle(int column);

struct PitRow
{
    QStringList texts; ///< by PitColumn; older stops follow in pairs of lap and time
    bool isStopping = false; ///< the newest stop's time is running
    bool isOutOfFuel = false; ///< by its figures: it should have stopped
};
PitRow pitRow(const TCompetitorInfo &car, const FuelPlan &plan, const PitTableOptions &options);
