#pragma once

#include "Numbers.h"

#include <chrono>

/// A duration that the user sets. Variables and files hold it in milliseconds, whatever the feed
/// counts in; where it meets times of the session, timeUnits() makes it one of them.
using Milliseconds = std::chrono::milliseconds;
using namespace std::chrono_literals;

inline double inSeconds(Milliseconds duration)
{
    return double(duration.count()) / 1000;
}
/// As far as a settings file can hold it.
inline Milliseconds durationOf(double seconds)
{
    return Milliseconds(roundToInt32(seconds * 1000));
}
