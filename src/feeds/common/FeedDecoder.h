#pragma once

#include "FeedNews.h"

#include <QByteArrayView>

class LineBuffer;

/// A decoder takes a line of its format, changes the session and notes in News what has happened.
/// It never fails on a line: a damaged one is counted and logged.
class FeedDecoder
{
public:
    virtual ~FeedDecoder() = default;
    virtual void ProcessInput(QByteArrayView line) = 0;
    /// The server tells from now on what it has, which may be another run.
    virtual void connectionBegins() {}
    /// So does another server, which knows nothing of the runs that the former one has told.
    virtual void serverChanges() {}
    /// Its run is there, but from a file. The lines that wait may be of any moment that it has.
    virtual void sessionReplaced(const LineBuffer &) {}
};

enum class LineFormat {
    RMonitor,
    TimeGear,
    Own, ///< comments and status records that the program wrote into a log itself
    Unknown
};
LineFormat formatOf(QByteArrayView line);
/// With this a relay begins, and tells when its own server does.
inline constexpr char RelayBanner[] = "Velorin Relay Server";
/// That, or the note of a connection in a log.
bool beginsConnection(QByteArrayView line);
