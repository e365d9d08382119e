#pragma once

#include "Table.h"

/// A program that is started again in the middle of a run goes on in the run's file. It knows
/// nothing of the rows there, and the feed may tell all that again.

/// Whether the log of sections or crossings had this row when its file was opened. The column
/// names the section or the time line. To be asked before each new row.
bool isEarlierRow(const Table &log, const QString &number, const char *column, const QString &name,
                  qint64 elapsed, qint64 timeOfDay);
/// The rows have moved into a new file, from the one that had this generation: what this program
/// wrote there is no earlier row here.
void rowsMoved(int fromGeneration);
/// To be called before rows of this program are copied into the file: those aren't earlier ones.
void noteEarlierRows();
/// The key of the last row that the log had then; 0 = none.
qint64 lastEarlierRow(const Table &log);
