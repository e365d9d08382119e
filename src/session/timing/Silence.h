#pragma once

#include "DateTimes.h"

/// A feed tells the session's clock every second or so. When it jumps, the cars have driven on
/// where nobody saw them, or for longer than since they were told of.

/// From when to when the feed told nothing the last time, as while the connection was lost. In
/// elapsed times of the session.
struct Silence
{
    qint64 start = 0, end = 0;
};
inline Silence LatestSilence;
/// The latest one in which a car may have made a stop. Some servers leave out a few heartbeats each
/// minute, which hides none.
inline Silence LatestLongSilence;

void setElapsedSeconds(double seconds);

/// The session's clock beside ours.
struct ClockReading
{
    double elapsed = 0; ///< seconds
    DateTime at = 0;
};
inline ClockReading LatestClockReading;

/// Since the last call it has gone on by seconds more than ours: the feed has told at once what
/// happened one after the other, as when the program joins a race.
bool hasCaughtUp();
