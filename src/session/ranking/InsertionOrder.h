#pragma once

#include "OrderRecords.h"

#include <vector>

/// What an order's test says about a car and the one just before it.
enum class Move {
    Ahead, ///< exchange the two and go on
    Stay ///< the car has found its place
};

inline Move aheadIf(bool goesAhead)
{
    return goesAhead ? Move::Ahead : Move::Stay;
}

/// Appends a car and moves it towards the front, pair by pair. The tests of the orders treat
/// missing values apart, so that A before B before C says nothing about A and C: a sort with the
/// same test would give another order, or never end.
template <class Car, class Test>
void place(std::vector<Car> &order, const Car &car, Test test)
{
    order.push_back(car);
    Car *at = &order.back();
    for (; at != order.data() && test(car, at[-1]) == Move::Ahead; --at)
        *at = at[-1];
    *at = car;
}

/// Writes the cars' indexes into an order, from position 1 on.
template <class Car>
void fill(TArrayOfScoreboard &order, const std::vector<Car> &cars)
{
    order.resize(int(cars.size()) + 1);
    TScoreboard *entry = order.begin();
    *entry = {};
    for (const Car &car : cars)
        *++entry = {car.index, 0};
}
