#pragma once

#include "TrackRecords.h"

// The sections that a feed describes the track with, and what both feeds make of them.

inline constexpr double InchesPerMile = 63360;

/// By the names that timing systems give their sections.
QString sectionType(QStringView name);

/// They take the place of the former ones, unless a track map has defined the track.
void takeSections(const DynArray<TSectionData> &sections);
/// The ways to the pit lane and from there are sections too. The user may have chosen some.
void addPitLaps();
/// To be called when the feed has described the track: all else follows from the sections.
void completeTrack();
