#pragma once

#include "Model.h"

/// A gap is shown as a time or in laps. Only its text tells which: "2L", or as a feed has sent it.
inline bool isInLaps(const QString &gap)
{
    return gap.contains(u'L') || gap.contains(u'<');
}

/// What the tables hold of a gap.
struct ResultGap
{
    qint64 time = 0;
    qint32 laps = 0;
};

/// Of a live car to the one at that place, with the gap as it is shown and the time behind it.
inline ResultGap gapTo(int place, const TCompetitorInfo &car, const QString &shown, qint64 time)
{
    if (!isInLaps(shown))
        return {shown.isEmpty() ? 0 : time, 0};
    return {0, LiveOrder.has(place) ? LiveOrder[place].Lap - car.Laps : 0};
}
