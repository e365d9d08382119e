#pragma once

#include "DisplayView.h"

/// Has the windows show the session as it stood at an elapsed time, in time units, until
/// ShowLiveSession(). The live session stays as it is, and the feed goes on writing it.
///
/// A replayed car shares its LapList with the live one: the laps beyond its Laps lie in its future.
/// The result is the number of a car that had laps to come but was not seen at any line, or empty.
QString ShowReplayedMoment(qint64 Time);
