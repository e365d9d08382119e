#pragma once

#include <QFlags>

/// What a window wants to hear of. A hidden one hears of it when it is shown again, unless the
/// change says otherwise.
enum class Change {
    Laps = 1,
    Positions = 2,
    Splits = 4,
    Lines = 8,
    CarCrossed = 16, ///< with its car, as soon as the line is decoded, also while hidden
    CarResult = 32, ///< likewise: the car has a new lap, best time or place
    Classes = 64,
    Selection = 128,
    TeamCar = 256,
    Track = 512,
    Options = 1024,
    Cleared = 2048, ///< also while hidden
    Tick = 4096,
    Closing = 8192, ///< the program, before it saves; also while hidden
    MapInFront = 16384, ///< a track map, maybe of the clocks that lie on it
};
Q_DECLARE_FLAGS(Changes, Change)
Q_DECLARE_OPERATORS_FOR_FLAGS(Changes)

/// Tells the windows that listen to one of the changes, for one car or all (-1). Those that want a
/// refresh get it in their turn: for the feed and for timers.
void announceInTurn(Changes changes, int car = -1);
/// For a command: the windows are up to date when this returns.
void announceChange(Changes changes, int car = -1);
