#pragma once

#include "RunningOrderRows.h"

/// Orders that are kept beside the running one under a caution, and those made of the crossings of
/// one line in one lap.

// The order kept crossing by crossing. An empty one stays empty.

/// The car goes to the back. When it led, the car that has come furthest leads now.
void sendToBack(TRunningOrderArray &order, const TCompetitorInfo &car);
/// The car takes the row behind the car that is ahead of it on the road. False when that one has no
/// row.
bool blendIn(TRunningOrderArray &order, const TCompetitorInfo &car);
/// Turns the order until the car leads it.
void turnToLeader(TRunningOrderArray &order, const QString &number);
void removeCar(TRunningOrderArray &order, const QString &number);

// Orders at a time line

/// Null when the lap or the line is not there.
const TLineCrossings *crossingsAt(int lap, int line);
/// The first lap that was begun under a flag, -1 for none.
int findStartLap(int line);
/// The lap after the last one that was not begun under green, -1 for none.
int findRestartLap(int line);

enum class LineView {
    Freeze,
    StartGrid, ///< gaps to the first car; only under yellow
    Restart, ///< only under yellow
};
TRunningOrderArray orderAtLine(const TLineCrossings &line, LineView view,
                               const OrderOptions &options, const TRunningOrderArray &frozen = {});
