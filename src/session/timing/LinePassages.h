#pragma once

#include "CompetitorRecords.h"

/// A car has passed a time line. Its lap holds the crossing itself.
struct LinePassage
{
    qint64 elapsed;
    qint32 timeOfDay; ///< as sections are measured
    quint16 car;
    quint16 lap;
};

struct PassedLine
{
    PooledText name;
    DynArray<LinePassage> passages; ///< in the order of time
    int missed = 0; ///< so many cars were seen only behind it since it saw the last one
};

/// By time-line index who has passed it in the live session.
inline DynArray<PassedLine> passedLines;

/// The crossing behind a passage of that line. Null when the car has passed it once more on that
/// lap: only one of the two has its place there.
TCrossingInfo *crossingOf(const LinePassage &passage, int line);
/// Its flag, also without that crossing.
PooledText flagOf(const LinePassage &passage, int line);
