#pragma once

#include "CompetitorRecords.h"

#include <functional>
#include <vector>

/// Moves or removes cars of CompetitorList, and everything that holds a car's index follows:
/// orders, class leaders, the team car, the current qualifier, telemetry logs and so on.
/// newIndexes[old index] is the car's new place, -1 removes it.
void MoveCompetitors(const std::vector<int> &newIndexes);
/// Removes entries that turned out to be no cars. One that has laps always stays.
void RemoveCompetitors(const std::function<bool(const TCompetitorInfo &)> &isNoCar);
/// The indexes of all cars, in the order of their numbers.
std::vector<int> CarsInNumberOrder();
