#pragma once

#include "Colors.h"
#include "SessionRecords.h"

#include <array>

/// What the menus say about the session's clocks.
struct StatusOptions
{
    bool sessionTime = false; ///< time since the start in place of the feed's elapsed time
    bool timedRace = false;
    bool timeDistanceRace = false;
    bool showsTimeToGo = false; ///< in a race, in place of the laps
    bool isReplay = false;
};

/// The session's clocks and flag as the main window shows them.
struct SessionStatus
{
    std::array<QString, 6> texts; ///< time of day, elapsed, to go, green, yellow, red
    bool tellsLaps = false; ///< to go, else the time
    QString flag;
    Color flagColor = White;
};
SessionStatus sessionStatus(const TSessionInfo &session, const StatusOptions &options);

/// The colour of a cell of the status line, from its column and text.
Color statusColor(int column, const QString &text);

/// Elapsed time and time to go by the computer's clock, for a feed without a heartbeat.
void followSystemClock(TSessionInfo &session);
/// Time to go from the stored elapsed time, while no feed tells it.
void followStoredClock(TSessionInfo &session);
