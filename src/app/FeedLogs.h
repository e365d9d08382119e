#pragma once

#include "RawLog.h"

#include <QStringList>

class MainParts;

/// What the names of logs and the comments in them tell about a session.
struct LoggedSession
{
    QString eventName, trackName, runName, sessionCode, series, flag;

    QString logName() const; ///< without folder; while the event is unknown the common log's
    QString title() const; ///< "event (code)"
    QString fullTitle() const; ///< "event - run (code) @date"
};

/// Decides which log the feed goes into. Each run has its own; between sessions there is a common
/// one. The input thread begins a run's log as soon as the run is announced, long before a backlog
/// is decoded up to there.
class FeedLogs
{
public:
    explicit FeedLogs(MainParts &program);

    RawLog log;

    // From any thread
    /// The run of this "$B" record is another one than before.
    void beginRun(const QString &from, const QString &to, QByteArrayView record);
    /// A record of the program in the form of the feed's: "Connected", "Closed", ...
    void writeStatus(const QString &status);
    QString sessionTitle() const; ///< for the debug log

    // The UI thread
    /// The log of the present session, or the common one.
    void OpenNewLogFile();
    /// Ends the logged session: its log gets its final name and is uploaded, its snapshot is saved.
    void CloseSession(bool Rename);
    /// After a burst: the names in the logs follow the session.
    void followSession();
    /// Decoding has reached the next run.
    void runChanged();

private:
    void open(const LoggedSession &session);
    /// The finished log under its final name; empty when there is none, or no server that could
    /// send more.
    QString endLog(const LoggedSession &ended);
    void upload(const QString &file, bool onCommand);
    void commandNewLogfile();
    void commandInsertMessage();
    LoggedSession session() const;
    QString serverTitle() const;

    MainParts &m_program;
    mutable QMutex m_lock;
    LoggedSession m_session; ///< as the last burst left it
    bool m_holdsSession = false; ///< the open log has one that was not closed
    QStringList m_finishedLogs; ///< of runs that decoding has not yet come to the end of
};
