#include "LapStatistics.h"

#include <vector>

/// Gives the name a new array: others that share the laps keep their order.
void SortLapTimes(TLapTimesArray &Laps)
{
    const TLapTimesArray &laps = Laps;
    std::vector<std::pair<qint64, int>> order; // equal times stay in the order of the laps
    order.reserve(size_t(laps.size()));
    for (const TLapTimes &lap : laps)
        order.emplace_back(lap.LapTime, int(order.size()));
    if (std::is_sorted(order.begin(), order.end()))
        return;
    std::sort(order.begin(), order.end());
    TLapTimesArray sorted(laps.size());
    TLapTimes *place = sorted.begin();
    for (const auto &[time, index] : order)
        *place++ = laps[index];
    Laps = std::move(sorted);
}

void UpdateSortedLaps(TCompetitorInfo &Car)
{
    Car.SortedLaps = Car.LapList;
    SortLapTimes(Car.SortedLaps);
}
