#pragma once

#include "CompetitorRecords.h"

/// The times that sections usually take: those of each car, and those of the session under green
/// and in a caution.

/// The car has just completed the section.
void updateSectionReferences(TCompetitorInfo &car, int section);
/// Refreshes the green or caution reference time of a section from the latest laps.
void FindLastLapWithSection(TCompetitorInfo &Competitor, int SectionIndex);
void takeLeadersReferences(); ///< for the session: its own are gone when the track is rebuilt
/// After a load: the reference times that cars and track lack, out of the laps.
void RebuildSectionReferences();
