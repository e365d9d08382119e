#pragma once

#include <vector>

/// Moves or removes cars of CompetitorList, and everything that holds a car's index follows:
/// orders, class leaders, the team car, the current qualifier, telemetry logs and so on.
/// newIndexes[old index] is the car's new place, -1 removes it.
void MoveCompetitors(const std::vector<int> &newIndexes);
