#pragma once

#include "CompetitorRecords.h"

/// The rows of the Stints table follow the stints in memory. A running stint's row has no end.

/// Lets the car's first stint begin where its last one in the table does, or behind it when that is
/// over: the program was started again.
void continueStoredStints(const TCompetitorInfo &car, TStint &stint);
/// The same for the driver whom the user has named, unless the feed tells another one than then. To
/// be asked before it tells the first one.
void recallNamedDriver(TCompetitorInfo &car);
/// A stint was opened. What still stands open in the table from before ends with its start.
void insertStintRow(const TCompetitorInfo &car, const TStint &stint);
/// The running stint may have changed; without news this costs no query. When the program was
/// started again during the session, the car's first stint goes on where the table ends.
void followStintRow(const TCompetitorInfo &car, TStint &stint, qint32 formerStartLap);
/// A stint was closed.
void closeStintRow(const TCompetitorInfo &car, const TStint &stint, qint32 formerStartLap);
/// Whatever happened to the stint since, its row says the same now.
void saveStintRow(const TCompetitorInfo &car, const TStint &stint);
/// Those that an earlier start of the program left open end with their car's last stored lap.
void closeForgottenStintRows();
/// The rows of the former stints give way to those that the car has now. Rows of other sessions,
/// and those from before a restart of the program, stay.
void replaceStintRows(const TCompetitorInfo &car, const DynArray<TStint> &former);
