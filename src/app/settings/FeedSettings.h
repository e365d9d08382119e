#pragma once

#include <QString>

/// Program settings of the ways on which a feed or a session comes and goes, beside the connection.

inline QString RelayAddress = QStringLiteral("0.0.0.0"); ///< that the relay listens on
inline QString RelayPort = QStringLiteral("9000");
/// Of the copy that Get Session asks.
inline QString SessionServerAddress = QStringLiteral("192.168.1.20");
inline QString SessionServerPort = QStringLiteral("50005");
inline QString PlaybackFolder; ///< of the log that was played last
inline double PlaybackSpeed = 1;
