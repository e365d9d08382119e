#pragma once

#include "DateTimes.h"

/// What several records tell of the session.

/// The flag of a record that tells this time of the session. Some servers call the track cold until
/// the green flag: it is unflagged then, and cold is only a track whose run is over.
QStringView toldFlag(QStringView flag, double elapsed);
/// This flag is out from now on; the same one again changes nothing.
void changeFlag(const QString &flag);
/// Brings the period of the flag that is out, and its row, up to date. A new flag begins one.
void updateFlagPeriod(qint32 run = 0, const QString &leader = {});
void setSessionStatus(QChar flag);

/// The feed's clock, in seconds since 1970, and what it shows at the track.
void setFeedClock(qint32 clock, int offsetHours = 0);
void showTimeOfDay(qint32 clock, int offsetHours);
void showTimeToGo();
/// Heartbeats come every second; one of them is missing after five.
bool isCurrent(DateTime heartbeat);
