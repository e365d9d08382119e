/*
 * Switches the raw log from run to run and gives finished logs their names. A run matters twice:
 * when it is announced in the arriving lines, announceRun changes files at once; when decoding
 * gets there, endLog and runBegins deal with the file before it. Between these moments the run
 * waits in m_begun, while m_session still describes what was last decoded. m_lock guards both of
 * them and m_holdsSession, and code that holds it can't call session() or followSession(), which
 * take it themselves.
 */
#include "FeedLogs.h"

#include "DateTimes.h"
#include "Dialogs.h"
#include "Guarded.h"
#include "Job.h"
#include "LogUpload.h"
#include "MainParts.h"
#include "Model.h"
#include "ModelSettings.h"
#include "ProgramTitle.h"
#include "SessionFlags.h"
#include "TextLiterals.h"
#include "TextTools.h"
#include "Track.h"

#include <QScopedValueRollback>

namespace {

const QString DateAndTime = u"yyyy-mm-dd hh:nn:ss"_qs;

QString today()
{
    return formatDateTime(u"yyyy-mm-dd"_qs, now());
}

/// As the user's system writes them, without a time zone.
QString localDateAndTime()
{
    const QLocale system;
    const QDateTime moment = fromDateTime(now());
    // In Qt's time formats "t" is the time zone; trimming removes the space that it leaves behind.
    const QString time = system.timeFormat(QLocale::LongFormat).remove(u't').trimmed();
    return system.toString(moment.date(), QLocale::ShortFormat) + u' '
        + system.toString(moment.time(), time);
}

} // namespace

QString LoggedSession::commonLog() const
{
    // The day is that of the call, so the name changes at midnight; to learn which file is open,
    // ask log.fileName().
    return folder + MakeSafeName(u"%1_%2.log"_qs.arg(ProgramTitle, today()));
}

QString LoggedSession::log() const
{
    if (eventName.isEmpty() || sessionCode == u"new")
        return commonLog();
    // With the code "RAC3" the name has "_(RAC3)_" before the day; without a code the series
    // stands there bare.
    const QString code = sessionCode.isEmpty() ? series : u'(' + sessionCode + u')';
    return folder
        + MakeSafeName(u"%1(%2)-%3_%4_%5.log"_qs.arg(eventName, trackName, runName, code, today()));
}

QString LoggedSession::title() const
{
    return u"%1 (%2)"_qs.arg(eventName, sessionCode);
}

QString LoggedSession::fullTitle() const
{
    return u"%1 - %2 (%3) @%4"_qs.arg(eventName, runName, sessionCode,
                                      formatDateTime(DateAndTime, now()));
}

FeedLogs::FeedLogs(MainParts &program) : m_program(program)
{
    MainMenu &menu = program.window.menu;
    menu.mnuNewLogfile.onClick = [this] { commandNewLogfile(); };
    menu.mnuInsertMessage.onClick = [this] { commandInsertMessage(); };
    menu.mnuUploadLogfile.onClick = [this] { upload(log.fileName(), true); };
}

LoggedSession FeedLogs::session() const
{
    const QMutexLocker lock(&m_lock);
    return m_session;
}

QString FeedLogs::sessionTitle() const
{
    return session().fullTitle();
}

void FeedLogs::followSession()
{
    const TSessionInfo &now = SessionRecord;
    const QMutexLocker lock(&m_lock);
    m_session = {LogFolder,       now.EventName, TrackRecord.TrackName, now.RunName,
                 now.SessionCode, now.Series,    now.TrackStatus};
}

QString FeedLogs::serverTitle() const
{
    const auto [address, port] = m_program.feed.server();
    // The parenthesis closed here is opened in the texts of the callers, which put "(" before this
    // title.
    return u"%1:%2) : %3 %4"_qs.arg(address, port, ProgramTitle, ProgramVersion());
}

void FeedLogs::writeStatus(const QString &status)
{
    log.writeLine(u"$V\u00A6N\u00A61\u00A6%1\u00A60\u00A60\u00A6%2 (%3 %4"_qs.arg(
        session().sessionCode, status, serverTitle(), localDateAndTime()));
}

// Both callers hold m_lock, which is why the session is passed in instead of being fetched with
// session().
bool FeedLogs::open(const LoggedSession &session)
{
    const QString tail = u"%1 (%2 @%3"_qs.arg(session.title(), serverTitle(), localDateAndTime());
    return log.open(session.log(),
                    {.ofNew = u"*** New Session - "_qs + tail,
                     .afterFailure = u"*** New Session (append failed) - "_qs + tail});
}

void FeedLogs::connectionStarts()
{
    // The snapshot has not been renewed yet, so this line names the session that the open log was
    // written for.
    if (log.isOpen())
        log.writeLine(u"*** Close Session from Thread.Execute - %1 (%2 @%3"_qs.arg(
            session().title(), serverTitle(), localDateAndTime()));
    OpenNewLogFile();
}

void FeedLogs::OpenNewLogFile()
{
    // This has to come before the lock, because followSession takes m_lock and a QMutex is not
    // recursive by default.
    followSession();
    const QMutexLocker lock(&m_lock);
    // A session with the code "new" has no log name of its own, so it goes on in whatever is open.
    if (m_session.sessionCode == u"new" && log.isOpen())
        return;
    m_holdsSession = true;
    if (!open(m_session))
        m_program.window.addAnnouncement(u"The log %1 can't be written."_qs.arg(m_session.log()));
}

bool FeedLogs::takesSession(const QString &code) const
{
    const QMutexLocker lock(&m_lock);
    // "RMON" is taken whatever the filter says.
    return code == u"RMON" || passesSessionFilter(code, m_sessionFilter);
}

void FeedLogs::announceRun(qint32 former, const AnnouncedRun &run)
{
    const QMutexLocker lock(&m_lock);
    log.writeLine(u"*** New RunNr: %1->%2, CloseSession @ %3 - Session Finished - %4 ***"_qs.arg(
        QString::number(former), QString::number(run.number),
        formatDateTime(u"h:nn:ss.zzz"_qs, now()), m_session.fullTitle()));
    // The former file is noted only if its session was not closed before; an empty name tells
    // endLog that there is nothing to rename. It must be read before open() moves on to the next
    // file.
    const bool heldSession = std::exchange(m_holdsSession, true);
    m_begun.append({run.number, heldSession ? log.fileName() : QString()});
    // Track, series and flag are carried over from the last decoded session. m_session itself
    // stays as it is, since decoding may still be in an earlier run.
    LoggedSession next = m_session;
    next.eventName = run.eventName;
    next.runName = run.runName;
    next.sessionCode = run.sessionCode;
    open(next);
}

void FeedLogs::runBegins()
{
    {
        // Runs that were passed over go too: with 8, 9 and 10 waiting, reaching 9 removes 8 and 9
        // and leaves 10. The log of a run found here was already opened by announceRun. The block
        // ends the lock before OpenNewLogFile takes it again.
        const QMutexLocker lock(&m_lock);
        for (int i = 0; i < m_begun.size(); ++i)
            if (m_begun[i].number == SessionRecord.RunNumber)
                return m_begun.remove(0, i + 1);
        if (!m_begun.isEmpty()) // the lines that arrive now belong to a later run
            return;
    }
    if (log.isOpen())
        OpenNewLogFile();
}

void FeedLogs::backlogDropped()
{
    const QMutexLocker lock(&m_lock);
    // The names of the former logs are forgotten with the queue, so endLog will not rename those
    // files any more.
    m_begun.clear();
}

QString FeedLogs::endLog(const LoggedSession &ended)
{
    const QMutexLocker lock(&m_lock);
    const bool isConnected = m_program.feed.state() == FeedConnection::State::Connected;
    // A later run already has the open log, so the ended session lies in the file noted with the
    // first waiting run. Taking the name out keeps a second call from renaming it again.
    if (!m_begun.isEmpty()) {
        const QString file = std::exchange(m_begun.first().formerLog, QString());
        const bool isInUse = file == log.fileName(); // a run of the same name goes on in it
        return isConnected && !isInUse && !file.isEmpty() ? renameLog(file, ended.log())
                                                          : QString();
    }
    if (!log.isOpen())
        return {};

    log.writeLine(u"*** Close Session - %1 %2 %3 @%4"_qs.arg(ended.title(), ProgramTitle,
                                                             ProgramVersion(), localDateAndTime()));
    const QString comment = u"*** Log Intersession - %1 ***"_qs.arg(ended.fullTitle());
    const RawLog::FirstLine first{comment, comment, comment};
    // Clearing the mark makes a second close without a new session fall through to the common log
    // instead of naming a file after the session again.
    const bool heldSession = std::exchange(m_holdsSession, false);
    if (isConnected && heldSession)
        return log.openNext(ended.log(), ended.commonLog(), first);
    if (m_program.feed.isRunning()) // the server may come back at any moment
        log.open(ended.commonLog(), first);
    else
        log.close();
    return {};
}

void FeedLogs::CloseSession(bool Rename)
{
    // Only the files carry it: the feed's next record would make another run of it.
    const QScopedValueRollback runName(SessionRecord.RunName);
    if (Rename)
        SessionRecord.RunName +=
            u'(' + formatDateTime(u"yyyy-mm-dd_hnnss"_qs, SessionRecord.StartDateTime) + u')';
    // This takes the extended run name into m_session, from where session() hands it to endLog for
    // the final file name.
    followSession();
    // The log ends first: what arrives from now on belongs behind it.
    const QString file = endLog(session());
    guarded("SaveSessionStream", [this] {
        m_program.session.SaveSessionStream();
        SaveDefaultLap();
    });
    if (!file.isEmpty())
        upload(file, false);
}

void FeedLogs::upload(const QString &file, bool onCommand)
{
    const LogServer server = readLogServer();
    if (file.isEmpty() || !server.isConfigured)
        return;
    // The job gets copies of the file name and the server, as the originals may be gone before it
    // ends.
    runJob(
        &m_program.window, [=] { return uploadLog(file, server, onCommand); },
        [this](const QStringList &results) {
            for (const QString &result : results)
                m_program.window.addAnnouncement(result);
        });
}

void FeedLogs::commandNewLogfile()
{
    if (log.isOpen()) {
        const LoggedSession present = session();
        log.writeLine(u"*** CloseFile in NewLogFile - %1 Track:%2 %3 %4 @%5"_qs.arg(
            present.title(), present.flag, ProgramTitle, ProgramVersion(), localDateAndTime()));
        CloseSession(true);
    }
    // CloseSession has restored the plain run name by now, so the new log is named without the
    // start time.
    OpenNewLogFile();
}

void FeedLogs::commandInsertMessage()
{
    const QString message =
        dialogs().inputBox(u"Add Comment"_qs, u"Insert Message in Logfile"_qs, {});
    // The message goes into the log that is open once the dialog is closed, which may be a later
    // one than when it was called up.
    log.writeLine(u"*** Comment - %1 @%2 ***"_qs.arg(message, formatDateTime(DateAndTime, now())));
}
