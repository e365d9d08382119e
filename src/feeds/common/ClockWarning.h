#pragma once

#include "DateTimes.h"

#include <functional>

/// Whether the computer's clock is more than some days behind the feed's. The user is told once,
/// and again only when the clock was right in between.
bool clockIsBehind(DateTime feedTime, const std::function<QString()> &warning, double days = 1);
