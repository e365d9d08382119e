#pragma once

#include "Model.h"
#include "ModelSettings.h"

/// Whom and what a car is held against, in the session as in every window. Where only its class
/// counts, nobody else does, and ranks are those in it.

/// -1 when all cars count, or the car has no class.
int comparedClass(const TCompetitorInfo &car, bool onlyClass = CompareWithClassLeader);
/// "P1"
const TCompetitorInfo *leaderFor(const TCompetitorInfo &car,
                                 bool onlyClass = CompareWithClassLeader);
/// Who leads a race isn't always the fastest.
const TArrayOfScoreboard &fastestFirst();
const TCompetitorInfo *fastestFor(const TCompetitorInfo &car);
/// The first of an order that has a time and isn't the car itself.
const TCompetitorInfo *carToBeat(const TCompetitorInfo &car, const TArrayOfScoreboard &order,
                                 bool onlyClass = CompareWithClassLeader);
/// Made of the best sections.
const TLapTimes &optimalLapFor(const TCompetitorInfo &car);
/// A lap such as the car's best one, with its places among those that count.
TLapTimes rankedLap(const TCompetitorInfo &car, TLapTimes TCompetitorInfo::*lap);

/// Null when none passes.
template <class Passes>
const TCompetitorInfo *firstCar(const TArrayOfScoreboard &order, Passes passes)
{
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    for (int place = 1; place < order.size(); ++place)
        if (const int index = order[place].Index; cars.has(index) && passes(cars[index]))
            return &cars[index];
    return nullptr;
}
