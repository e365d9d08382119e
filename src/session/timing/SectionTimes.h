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
/// A small gap to the car ahead means a tow at this time line.
bool isTowLine(const QString &line);

/// To be written to: a section of a lap that holds bests or references. The lap may have been
/// copied from one of a car and then must not change that one.
TSectionTimes &ownSection(TLapTimes &lap, int section);

// One test decides, on whatever way the time of a section comes into the bests.

/// Not those of a struck lap or of the way home, nor, if the user wants it so, of an in-lap.
bool givesSectionBests(const TCompetitorInfo &car, int lap);
/// A plausible time that was not driven under red nor, with the tow filter, behind another car.
bool mayBeBest(const TSectionTimes &section, int index);

/// The car has just completed a section of that lap: is it the car's best?
void takeSectionBest(TCompetitorInfo &car, int lap, int section);
/// Refreshes the reference times of a section that the car has just completed.
void updateSectionReferences(TCompetitorInfo &car, int section);
