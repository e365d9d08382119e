#pragma once

#include "CellLook.h"

#include <vector>

/// What the lap chart shows: who held each position at the end of each lap.

struct LapChartCell
{
    QString number;
    QString letters; ///< the flag "Y", "R" or "K"; "P" for a pit lap; "-" for a lap down
};

/// By the index of a car, the last of its laps that the chart shows.
using ChartedLaps = std::vector<int>;
inline constexpr int NoLaps = -1; ///< the car is left out, and those behind it move up
inline constexpr int AllLaps = std::numeric_limits<int>::max();

/// From the leader down.
std::vector<LapChartCell> lapChartColumn(int lap, const ChartedLaps &charted);

struct LapChartLookOptions
{
    bool classColors = false;
    bool carColors = false;
    bool teamCars = false;
    QString highlightedCar;
};
CellLook lapChartLook(const LapChartCell &cell, int row, const LapChartLookOptions &options);

/// One car at the end of one lap. What isn't known is empty.
struct LapDetails
{
    QString number, driver, lap, lapTime, elapsedTime;
    QString leader, behindLeader, carInFront, behindCarInFront; ///< of the cars in the column
};
LapDetails lapDetails(const QString &number, int lap, const std::vector<LapChartCell> &column);
