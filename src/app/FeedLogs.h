#pragma once

#include "RawLog.h"

class MainParts;

/// Which log the feed is written to, when a session's log ends, and its upload.
class FeedLogs
{
public:
    explicit FeedLogs(MainParts &program);

    RawLog log;
    /// The log of the session that runs now, or the one between sessions.
    void OpenNewLogFile();
    /// Ends the logged session: snapshot, final name, upload.
    void CloseSession(bool rename);

private:
    void upload(const QString &file);

    MainParts &m_program;
};
