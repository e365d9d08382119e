#pragma once

#include "CompetitorRecords.h"

#include <QSet>

/// From a car's time-line crossings to its section times, pit-lane visits, bests and stints.

/// The feed may tell the times of some sections itself. Then their rows come from its records.
void ProcessCrossing(TCompetitorInfo &Competitor, const TCrossingInfo &Crossing,
                     const QSet<PooledText> &ToldSections = {});
/// After one more in the PitStopList, which lacks those before a late join.
inline void countKnownStops(TCompetitorInfo &car)
{
    car.PitStops = std::max<qint64>(car.PitStops, car.PitStopList.size());
}
/// Full: every section time anew from the stored crossings; else the latest crossing once more.
void RebuildCompetitorCrossings(TCompetitorInfo &Competitor, bool FullRebuild);
/// The car's best time of a section over its laps, -1 = of every section. Who knows that only one
/// lap changed since the last time names it: the others are then left alone while the best stands.
void UpdateLapSectionTimes(TCompetitorInfo &Competitor, int SectionIndex, int ChangedLap = -1);
/// Refreshes the green or caution reference time of a section from the latest laps.
void FindLastLapWithSection(TCompetitorInfo &Competitor, int SectionIndex);
/// After a load: the reference times that cars and track lack, out of the laps.
void RebuildSectionReferences();
/// Carries the car's best time of a section into the session's and the class's bests.
void UpdateSectionBest(TCompetitorInfo &Competitor, int SectionIndex);
/// Sets the section that the car is in from its last time line.
void UpdateCurrentTimeLine(TCompetitorInfo &Competitor);
