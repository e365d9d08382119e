#pragma once

#include "DateTimes.h"

#include <functional>

/// Whether the computer's clock is more than a day behind the feed's. The user is told once, and
/// again only when the clock was right in between.
bool clockIsBehind(DateTime feedTime, const std::function<QString()> &warning);
