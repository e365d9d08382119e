#pragma once

#include "OrderRecords.h"

#include <vector>

/// Appends a car and moves it towards the front as long as it goes ahead of the one before. The
/// tests of the orders treat missing values apart, so that A before B before C says nothing about A
/// and C: a sort with the same test would give another order, or never end.
template <class Car, class Test>
void place(std::vector<Car> &order, const Car &car, Test goesAhead)
{
    order.push_back(car);
    Car *at = &order.back();
    for (; at != order.data() && goesAhead(car, at[-1]); --at)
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
