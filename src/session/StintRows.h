#pragma once

#include "CompetitorRecords.h"

/// The rows of the Stints table follow the stints in memory. A running stint's row has no end.

/// A stint was opened. What still stands open in the table from before ends with its start.
void insertStintRow(const TCompetitorInfo &car, const TStint &stint);
/// The running stint may have changed; without news this costs no query. A stint of which the table
/// knows an earlier part, since the program was started again, goes on behind that.
void updateStintRow(const TCompetitorInfo &car, TStint &stint, qint32 formerStartLap);
/// A stint was closed.
void closeStintRow(const TCompetitorInfo &car, const TStint &stint, qint32 formerStartLap);
