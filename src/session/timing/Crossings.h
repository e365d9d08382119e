#pragma once

#include "CompetitorRecords.h"

#include <QSet>

/// From a car's time-line crossings to its section times, pit-lane visits, bests and stints.

/// The feed may tell the times of some sections itself. Then their rows come from its records.
void ProcessCrossing(TCompetitorInfo &Competitor, const TCrossingInfo &Crossing,
                     const QSet<PooledText> &ToldSections = {});
/// Full: every section time anew from the stored crossings; else the latest crossing once more.
void RebuildCompetitorCrossings(TCompetitorInfo &Competitor, bool FullRebuild);
/// Sets the section that the car is in from its last time line.
void UpdateCurrentTimeLine(TCompetitorInfo &Competitor);
