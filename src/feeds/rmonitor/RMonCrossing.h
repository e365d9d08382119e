#pragma once

#include "CompetitorRecords.h"

inline constexpr qint64 MillisecondsPerDay = 86'400'000;

/// A car at a time line, as one record tells it.
struct RMonCrossing
{
    TCompetitorInfo &car;
    /// What the line is for: "SFT" control line, "SFP" the one in the pit lane, "PIP" pit in, "POP"
    /// pit out, "PIT" and "POT" beside them on the track.
    QStringView role;
    int line; ///< index of the time line
    qint32 timeOfDay;
    /// Its time of day goes on counting at midnight.
    TCrossingInfo record;
};
