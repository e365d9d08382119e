#pragma once

#include "Flags.h"
#include "Vocabulary.h"

/// What crossings, best sections and reference times share.

/// How far back a lap may lie to matter for the section that a car is in. Without an end, a section
/// that is never started or never driven at speed would cost a walk over the whole race each time.
inline constexpr int LapsLookedBack = 50;

/// A car's section of a lap, or null.
inline const TSectionTimes *sectionOfLap(const TCompetitorInfo &car, int lap, int section)
{
    if (!car.LapList.has(lap) || !car.LapList[lap].SectionTimes.has(section))
        return nullptr;
    return &car.LapList[lap].SectionTimes[section];
}

/// The crossing of a time line in a lap, null when there was none.
inline const TCrossingInfo *crossingOf(const TLapTimes &lap, int line)
{
    return lap.Crossings.has(line) && lap.Crossings[line].ElapsedTime > 0 ? &lap.Crossings[line]
                                                                          : nullptr;
}
inline const TCrossingInfo *crossingOfLap(const TCompetitorInfo &car, int lap, int line)
{
    return car.LapList.has(lap) ? crossingOf(car.LapList[lap], line) : nullptr;
}

/// The gap to the car ahead on the road, where nobody is who passes a pit line. 0 = none.
qint32 gapOnRoad(const TCrossingInfo &crossing);
/// The smallest gap to another car so far, 0 = none.
inline void takeSmallerGap(qint32 &smallest, qint64 gap)
{
    if (gap > 0 && (smallest <= 0 || gap < smallest))
        smallest = qint32(gap);
}
