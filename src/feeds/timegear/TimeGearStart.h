#pragma once

#include "LapRecords.h"

/// A car was at a time line at this time of day, and at this time of the session. So the start of
/// the session is known, and later how long its clock stood still, or when it began anew.
void settleStart(qint64 timeOfDay, qint64 elapsed);
/// The session's clock has fallen so many seconds behind the time of day: it stood still, or it was
/// set back.
void followClock(double behind, bool isSetBack);
/// To the second, by the clock of the heartbeat: for feeds without crossings or sections.
void settleStartByClock();
/// For feeds that tell the start themselves.
void setStart(qint32 timeOfDay);
/// Whether the feed told the section's end, while the start of the session is not known: crossings
/// know only the time of the session then.
bool isTold(const TSectionTimes &section);
/// The session's time at that time of day, 0 while its start is not known.
qint64 sessionTime(qint64 timeOfDay);
