#pragma once

#include "Participants.h"

struct BestLapOptions
{
    bool useDatabase = false; ///< storedTimes() has read it then
    bool versusBestSections = false; ///< otherwise against those of the reference lap
};

/// The best lap of each car or driver that has one, with its sections. While the tow filter is on,
/// that of a car is its best one without a tow.
AnalysisTable bestLapTable(const Participants &who, const BestLapOptions &options,
                           DriverBests &bests);
const TLapTimes &bestLapOf(const TCompetitorInfo &car);
/// Of a lap that was driven before the feed was there, only the time is known.
qint64 bestTimeOf(const TCompetitorInfo &car);
