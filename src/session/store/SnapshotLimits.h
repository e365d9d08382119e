#pragma once

#include "CompetitorRecords.h"
#include "SessionRecords.h"
#include "TrackRecords.h"

/// What a snapshot brings is held to the limits that the feeds keep. False: a count, a place or an
/// index lies beyond its limit, so the snapshot is damaged. Times and measures that no arithmetic
/// could bear become 0.

bool holdToLimits(TTrackData &track, TSessionInfo &session, ArrayOfFlagInfo &flagPeriods);
bool holdToLimits(TCompetitorInfo &car);
