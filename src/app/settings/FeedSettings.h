#pragma once

#include <QString>

/// Program settings of the ways on which a feed or a session comes and goes, beside the connection.

inline QString RelayAddress = QStringLiteral("0.0.0.0"); ///< that the relay listens on
inline QString RelayPort = QStringLiteral("9000");
inline QString SessionServerAddress; ///< of the copy that Get Session asks
inline QString SessionServerPort;
inline QString PlaybackFolder; ///< of the log that was played last
inline double PlaybackSpeed = 1;
