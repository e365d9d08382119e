#pragma once

#include "CompetitorRecords.h"

#include <vector>

/// Positions, leaders and gaps within the classes.

/// Positions and class leaders without the gap texts.
void UpdateClassPositions();
void UpdateClassLeaders();
/// Also writes the car's ClassLapsDown. UpdateClassPositions has found the leader.
QString FormatGapToClassLeader(TCompetitorInfo &Car);
QString FormatIntervalInClass(const TCompetitorInfo &Car);
/// The field is frozen now: every car keeps how many laps it is down in its class.
void NoteLapsDownAtCaution();
/// The gap on the road to the car ahead, as text.
void FormatIntervalAhead(TCompetitorInfo &Car);

/// Drops entries that are no cars, and takes the orders from the positions that the feed gave.
void TakeOrdersFromPositions();
/// Sorts the car list by number before that.
void UpdateClassRank();

/// Counts the cars of every class. A "GTA" car also takes a place in "GT".
class ClassPlaces
{
public:
    ClassPlaces();
    /// The car's place in its class, 0 when it has no class.
    int next(const TCompetitorInfo &car);

private:
    std::vector<int> m_cars;
    int m_gt; ///< the index of "GT"
};
