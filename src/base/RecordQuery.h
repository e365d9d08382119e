#pragma once

#include "RecordSet.h"
#include "Table.h"

/// Makes the record set hold what the query returns, with columns of its own.
/// Throws when there are more rows than the limit.
void fill(RecordSet &records, Query rows, int mostRows = std::numeric_limits<int>::max());

/// Copies all rows into a temporary table of the database, in place of an older one of that name,
/// so that a query can name it. It goes when another file stands behind the database.
void copyToTable(const RecordSet &records, Database &database, const QString &name,
                 const std::vector<IndexSchema> &indexes = {});

/// Shows the rows for which a condition holds that the user typed as in SQL, "PitLane > 30 AND
/// Flag = 'G'", or all when it is empty. False, and all rows, when it can't be understood.
bool filterRows(RecordSet &records, const QString &condition);
