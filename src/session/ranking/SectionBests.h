#pragma once

#include "CompetitorRecords.h"

#include <functional>

/// The best sections of cars, classes and the session.

// One test decides, on whatever way the time of a section comes into the bests.

/// Not those of a struck lap or of the way home, nor, if the user wants it so, of an in-lap.
bool givesSectionBests(const TCompetitorInfo &car, int lap);
/// A plausible time that was not driven under red nor, with the tow filter, behind another car.
bool mayBeBest(const TSectionTimes &section, int index);

/// To be written to: a section of a lap that holds bests or references. The lap may have been
/// copied from one of a car and then must not change that one.
TSectionTimes &ownSection(TLapTimes &lap, int section);

/// The car has just completed a section of that lap: is it the car's best?
void takeSectionBest(TCompetitorInfo &car, int lap, int section);
/// The car's best time of a section over its laps, -1 = of every section. Who knows that only one
/// lap changed since the last time names it: the others are then left alone while the best stands.
void UpdateLapSectionTimes(TCompetitorInfo &Competitor, int SectionIndex, int ChangedLap = -1);
/// Carries the car's best time of a section into the session's and the class's bests.
void UpdateSectionBest(TCompetitorInfo &Competitor, int SectionIndex);
/// The lap that the best sections of some cars make; 0 = none.
qint64 optimalTimeOf(const std::function<bool(const TCompetitorInfo &)> &takesPart);
