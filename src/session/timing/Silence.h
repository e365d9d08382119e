#pragma once

#include <QtGlobal>

/// From when to when the feed told nothing the last time, as while the connection was lost: the
/// cars have passed lines where nobody saw them. In elapsed times of the session.
struct Silence
{
    qint64 start = 0, end = 0;
};
inline Silence LatestSilence;

/// Sets the clock of the session. A feed tells it every second or so.
void setElapsedSeconds(double seconds);
