#pragma once

#include "CarFilter.h"
#include "RecordSet.h"
#include "TextLiterals.h"

#include <vector>

/// What every pit stop cost: a row per stop with the way in, the pit lane, the way out, the laps
/// around it, and the time lost against a base lap.

/// Before a section's name, for its time on the lap of the stop and on the next one.
inline const QStringList SectionWays{u"IN-"_qs, u"OUT-"_qs};

struct PitStopOptions
{
    bool againstLeader = false; ///< the base lap of a race is the leader's, not the car's own
    CarFilter listed; ///< nobody else leads
    bool lapsBefore = true;
    bool lapsAfter = true;
    bool stopAtChecker = true; ///< a row for the stint that the finish ends
    std::vector<int> sections; ///< get columns with their times on the laps in and out
};

/// Builds the table anew. A car that fails is reported and has no further rows.
void fillPitStops(RecordSet &table, const std::vector<const TCompetitorInfo *> &cars,
                  const PitStopOptions &options = {});

/// Gives every stop on that lap this base lap, by hand: each then counts as a stop over two laps.
void setBaseLap(RecordSet &table, int chosenRow, double seconds);
