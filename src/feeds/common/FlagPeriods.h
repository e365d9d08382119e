#pragma once

#include "SessionRecords.h"
#include "SqlValue.h"

/// A flag period with the session's totals up to now. It starts at this second of the session.
TFlagInfo newFlagPeriod(const QString &flag, double start);

/// Adds the row of a period; the moment is a second of the session, too.
qint64 addFlagRow(const TFlagInfo &period, double moment);
void storeFlagTotals(qint64 row, const TFlagInfo &period);
/// The database has lost rows: adds those of the periods that have none.
void storeFlagPeriodsAgain();
/// They come from another copy: in the place of the rows that tell the same time otherwise. Those
/// of what has happened since stay.
void storeFlagPeriodsInPlace();
/// The date and time of a second of the session; null while its start is unknown.
SqlValue sessionMoment(double second);
