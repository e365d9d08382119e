#pragma once

#include "Random.h"
#include "RunRecord.h"

namespace feed {

std::vector<QString> classNames(bool oval, int count);
/// An entry list with unique numbers, transponders and drivers, the classes one after the other.
std::vector<Entry> makeEntries(int cars, int classes, int driversPerCar, Random &random);

} // namespace feed
