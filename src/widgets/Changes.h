#pragma once

#include <QFlags>

/// What a window wants to hear of.
enum class Change {
    Laps = 1,
    Positions = 2,
    Splits = 4,
    Lines = 8,
    CarCrossed = 16,
    Classes = 32,
    Selection = 64,
    TeamCar = 128,
    Track = 256,
    Options = 512,
    Cleared = 1024,
    Tick = 2048,
};
Q_DECLARE_FLAGS(Changes, Change)
Q_DECLARE_OPERATORS_FOR_FLAGS(Changes)

/// Tells the visible windows that listen to one of the changes, for one car or all (-1). Hidden
/// ones do no work.
void announceChange(Changes changes, int car = -1);
