#pragma once

class QString;

/// The user's commands that strike laps of a car in the live session and give them back. They ask
/// for what is unknown, have it confirmed, and bring all windows up to date.

void invalidateLap(const QString &number, int lap); ///< a lap below 1 is asked for
/// While the tow filter is on, the best lap without a tow is struck as towed.
void invalidateFastLap(const QString &number);
void resetInvalidatedLaps(const QString &number); ///< by the tow filter, too
void resetLapsOfUser(const QString &number); ///< whatever the filter
