#pragma once

#include "AnnouncedRun.h"
#include "DateTimes.h"
#include "LineBuffer.h"
#include "RawLog.h"

#include <QList>

class MainParts;
struct LogFiles;

/// What the names of logs and the comments in them tell about a session.
struct LoggedSession
{
    QString folder; ///< of all logs
    QString eventName, trackName, runName, sessionCode, series, flag;
    qint32 runNumber = 0;

    // As they are called when they begin on that day
    QString commonLog(DateTime day = now()) const; ///< for what belongs to no session
    /// The common one while the event is unknown. One of that name may be another run's: then this
    /// one gets a free name.
    QString log(DateTime day = now()) const;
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
    void receive(QByteArrayView lines); ///< into the log first, then InputBuffer and relay
    /// The next line, which has this size, is the first of another run. False when that goes on in
    /// the same log.
    bool announceRun(const AnnouncedRun &former, const AnnouncedRun &run, qsizetype lineSize);
    bool takesSession(const QString &code) const; ///< the user's filter lets it through
    bool isBetweenRuns() const; ///< the former one was closed
    /// A record of the program in the form of the feed's: "Connected", "Closed", ...
    void writeStatus(const QString &status);
    /// The decoders hear of it in their turn, and so do those of the relay's clients.
    void connectionBegins();
    QString sessionTitle() const; ///< for the debug log

    // The UI thread
    /// While another session is shown than the feed's, its lines are logged and passed on, and wait
    /// to be decoded. What is decoded meanwhile changes no log.
    void holdLines();
    void releaseLines();
    void connectionStarts();
    void connectionEnded(); ///< by the user: what waits to be decoded is dropped
    /// The log of the present session, or the common one. A later run keeps the one that it has.
    void OpenNewLogFile();
    /// After a burst: the names in the logs follow the session.
    void followSession();
    /// Decoding has reached the next run. It gets its log now if the input thread didn't notice.
    void runBegins();
    /// The cars are running. A session that was closed too early gets its log back.
    void runGoesOn();
    QString logOfSession(); ///< of the one that is being decoded, or was closed last
    /// Into the log of the session that is being decoded, which the feed may have left already.
    void writeComment(const QString &text);
    /// Ends the logged session: its log gets its final name and is uploaded, its snapshot is saved.
    /// Both names tell the start of the session if the user ends it.
    void CloseSession(bool Rename);

private:
    /// A run whose log is open already, while the one before it is still being decoded.
    struct BegunRun
    {
        qint64 recordEnd; ///< of its first record, in bytes of the feed
        QString formerLog; ///< of that one; empty when it has none left to close
    };

    // With m_lock held
    LineBuffer &waitingLines() { return m_holdsLines ? m_heldLines : InputBuffer; }
    void passOn(QByteArrayView lines);
    qint64 decodedBytes();
    bool isFeedAhead(); ///< it has begun a run that decoding has not passed yet
    bool open(const LoggedSession &session, const QString &file);

    /// The finished log under its final name; empty when there is none, or no server that could
    /// send more.
    QString endLog(const LoggedSession &ended);
    void upload(const LogFiles &files, bool onCommand);
    void commandNewLogfile();
    void commandInsertMessage();
    LoggedSession session() const;
    QString serverTitle() const;

    MainParts &m_program;
    mutable QMutex m_lock; ///< of all below, and of the choice of the log
    LoggedSession m_session; ///< as the last burst left it
    QString m_closedLog; ///< the last one that ended, under its final name
    bool m_holdsSession = false; ///< the open log has one that was not closed
    qint64 m_receivedBytes = 0;
    bool m_holdsLines = false;
    LineBuffer m_heldLines;
    QList<BegunRun> m_begun;
    QString m_sessionFilter;
};
