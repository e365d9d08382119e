#include "FeedLogs.h"

#include "DateTimes.h"
#include "Dialogs.h"
#include "Guarded.h"
#include "Job.h"
#include "LogUpload.h"
#include "MainParts.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "ProgramTitle.h"
#include "ReplayLog.h"
#include "Replaying.h"
#include "RunIdentity.h"
#include "SessionFlags.h"
#include "TextLiterals.h"
#include "TextTools.h"
#include "Track.h"

#include <QScopedValueRollback>

namespace {

const QString DateAndTime = u"yyyy-MM-dd hh:mm:ss"_qs;

QString dateOf(DateTime day)
{
    return formatDateTime(u"yyyy-MM-dd"_qs, day);
}

/// As the user's system writes them, without a time zone.
QString localDateAndTime()
{
    const QLocale system;
    const QDateTime moment = fromDateTime(now());
    const QString time = system.timeFormat(QLocale::LongFormat).remove(u't').trimmed();
    return system.toString(moment.date(), QLocale::ShortFormat) + u' '
        + system.toString(moment.time(), time);
}

/// Decoding may not have reached the run: what its record doesn't tell is taken to stay as it is.
LoggedSession sessionOf(const AnnouncedRun &run, LoggedSession decoded)
{
    decoded.eventName = run.eventName;
    decoded.runName = run.runName;
    decoded.sessionCode = run.sessionCode;
    decoded.runNumber = run.number;
    return decoded;
}

bool isOfOtherRun(const QString &path, const AnnouncedRun &run)
{
    ReplayLog log;
    if (run.isNone() || !log.open(path))
        return false;
    const AnnouncedRun logged = log.firstRun().value_or(AnnouncedRun());
    return !logged.isNone() && logged.number != run.number;
}

} // namespace

QString LoggedSession::commonLog(DateTime day) const
{
    return folder + MakeSafeName(u"%1_%2.log"_qs.arg(ProgramTitle, dateOf(day)));
}

QString LoggedSession::log(DateTime day) const
{
    if (eventName.isEmpty() || sessionCode == u"new")
        return commonLog(day);
    const QString code = sessionCode.isEmpty() ? series : u'(' + sessionCode + u')';
    const QString name = folder
        + MakeSafeName(u"%1(%2)-%3_%4_%5.log"_qs.arg(eventName, trackName, runName, code,
                                                     dateOf(day)));
    QString log = name;
    for (int number = 2; isOfOtherRun(log, {runNumber, sessionCode}); ++number)
        log = changeExtension(name, u"_%1.log"_qs.arg(number));
    return log;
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
    menu.mnuUploadLogfile.onClick = [this] { upload({log.fileName()}, true); };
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

void FeedLogs::holdLines()
{
    const QMutexLocker lock(&m_lock);
    m_heldLines.take(InputBuffer);
    m_holdsLines = true;
}

void FeedLogs::releaseLines()
{
    const QMutexLocker lock(&m_lock);
    InputBuffer.take(m_heldLines);
    m_holdsLines = false;
}

void FeedLogs::followSession()
{
    const TSessionInfo &now = SessionRecord;
    const QMutexLocker lock(&m_lock);
    // A run may lose its number before it is closed.
    const bool isNumbered = isRunNumber(now.RunNumber, now.SessionCode);
    const qint32 number = isNumbered ? now.RunNumber : m_session.runNumber;
    if (!m_holdsLines)
        m_session = {LogFolder,       now.EventName, TrackRecord.TrackName, now.RunName,
                     now.SessionCode, now.Series,    now.TrackStatus,       number};
    m_sessionFilter = SessionFilter;
}

QString FeedLogs::serverTitle() const
{
    const auto [address, port] = m_program.feed.server();
    return u"%1:%2) : %3 %4"_qs.arg(address, port, ProgramTitle, ProgramVersion());
}

void FeedLogs::writeStatus(const QString &status)
{
    log.writeLine(u"$V\u00A6N\u00A61\u00A6%1\u00A60\u00A60\u00A6%2 (%3 %4"_qs.arg(
        session().sessionCode, status, serverTitle(), localDateAndTime()));
}

void FeedLogs::connectionBegins()
{
    writeStatus(u"Connected"_qs);
    const QMutexLocker lock(&m_lock);
    passOn(RelayServer::Banner + "\r\n");
}

bool FeedLogs::open(const LoggedSession &session, const QString &file)
{
    const QString tail = u"%1 (%2 @%3"_qs.arg(session.title(), serverTitle(), localDateAndTime());
    return log.open(file,
                    {.ofNew = u"*** New Session - "_qs + tail,
                     .afterFailure = u"*** New Session (append failed) - "_qs + tail});
}

void FeedLogs::connectionStarts()
{
    if (log.isOpen())
        log.writeLine(u"*** Close Session from Thread.Execute - %1 (%2 @%3"_qs.arg(
            session().title(), serverTitle(), localDateAndTime()));
    OpenNewLogFile();
}

void FeedLogs::OpenNewLogFile()
{
    followSession();
    const QMutexLocker lock(&m_lock);
    if (log.isOpen() && (m_session.sessionCode == u"new" || isFeedAhead()))
        return;
    QString file = m_session.log();
    // After a new connection the run goes on where it began, which may have been yesterday: all of
    // that gets its name at the end.
    if (!log.isOpen() && m_holdsSession)
        for (const DateTime day : {now() - 1, now()})
            for (const QString &begun : {m_session.commonLog(day), m_session.log(day)})
                if (log.fileName() == log.ownName(begun))
                    file = begun;
    m_holdsSession = true;
    if (!open(m_session, file))
        m_program.window.addAnnouncement(u"The log %1 can't be written."_qs.arg(file));
}

bool FeedLogs::takesSession(const QString &code) const
{
    const QMutexLocker lock(&m_lock);
    return isRMonitor(code) || passesSessionFilter(code, m_sessionFilter);
}

bool FeedLogs::isBetweenRuns() const
{
    const QMutexLocker lock(&m_lock);
    return !m_holdsSession && !m_holdsLines;
}

void FeedLogs::receive(QByteArrayView lines)
{
    log.write(lines);
    const QMutexLocker lock(&m_lock);
    passOn(lines);
}

void FeedLogs::passOn(QByteArrayView lines)
{
    waitingLines().append(lines);
    m_receivedBytes += lines.size();
    m_program.relay.server.send(lines);
}

bool FeedLogs::announceRun(const AnnouncedRun &former, const AnnouncedRun &run, qsizetype lineSize)
{
    const QMutexLocker lock(&m_lock);
    log.writeLine(u"*** New RunNr: %1->%2, CloseSession @ %3 - Session Finished - %4 ***"_qs.arg(
        QString::number(former.number), QString::number(run.number),
        formatDateTime(u"h:mm:ss.zzz"_qs, now()), sessionOf(former, m_session).fullTitle()));
    const bool heldSession = std::exchange(m_holdsSession, true);
    const QString file = log.fileName();
    m_begun.append({m_receivedBytes + lineSize, heldSession ? file : QString()});
    const LoggedSession session = sessionOf(run, m_session);
    open(session, session.log());
    return log.fileName() != file;
}

qint64 FeedLogs::decodedBytes()
{
    return m_receivedBytes - waitingLines().unread();
}

bool FeedLogs::isFeedAhead()
{
    // Not every run record begins a session: the user may have told the decoder to ignore them.
    m_begun.removeIf([end = decodedBytes()](const BegunRun &run) { return run.recordEnd < end; });
    return !m_begun.isEmpty();
}

void FeedLogs::runBegins()
{
    if (m_holdsLines)
        return;
    {
        const QMutexLocker lock(&m_lock);
        if (isFeedAhead() && m_begun.first().recordEnd == decodedBytes())
            return m_begun.removeFirst();
    }
    if (log.isOpen())
        OpenNewLogFile();
}

void FeedLogs::runGoesOn()
{
    QMutexLocker lock(&m_lock);
    const bool wasClosed = !m_holdsSession && !m_holdsLines;
    lock.unlock();
    if (wasClosed && log.isOpen())
        OpenNewLogFile();
}

void FeedLogs::connectionEnded()
{
    const QMutexLocker lock(&m_lock);
    if (!m_holdsLines) {
        InputBuffer.clear();
        m_begun.clear();
    }
    log.close();
}

QString FeedLogs::logOfSession()
{
    const QMutexLocker lock(&m_lock);
    const QString log = isFeedAhead() ? m_begun.first().formerLog
        : m_holdsSession              ? this->log.fileName()
                                      : QString();
    return log.isEmpty() ? m_closedLog : log;
}

void FeedLogs::writeComment(const QString &text)
{
    const QMutexLocker lock(&m_lock);
    if (m_holdsLines)
        return;
    if (!isFeedAhead())
        return log.writeLine(text);
    if (const QString &file = m_begun.first().formerLog; !file.isEmpty())
        appendToLog(file, text);
}

QString FeedLogs::endLog(const LoggedSession &ended)
{
    writeComment(u"*** Close Session - %1 %2 %3 @%4"_qs.arg(ended.title(), ProgramTitle,
                                                            ProgramVersion(), localDateAndTime()));
    const QMutexLocker lock(&m_lock);
    const bool isConnected = m_program.feed.state() == FeedConnection::State::Connected;
    if (isFeedAhead()) {
        const QString file = std::exchange(m_begun.first().formerLog, QString());
        // A run of the same name may go on in it.
        const QString name = log.ownName(ended.log());
        const bool isInUse = log.fileName() == file || log.fileName() == name;
        const bool isRenamed = isConnected && !isInUse && !file.isEmpty();
        m_closedLog = isRenamed ? renameLog(file, name) : file;
        return isRenamed ? m_closedLog : QString();
    }
    if (!log.isOpen())
        return {};

    const QString comment = u"*** Log Intersession - %1 ***"_qs.arg(ended.fullTitle());
    const RawLog::FirstLine first{comment, comment, comment};
    const bool heldSession = std::exchange(m_holdsSession, false);
    if (heldSession)
        m_closedLog = log.fileName();
    if (isConnected && heldSession)
        return m_closedLog = log.openNext(ended.log(), ended.commonLog(), first);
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
            u'(' + formatDateTime(u"yyyy-MM-dd_hmmss"_qs, SessionRecord.StartDateTime) + u')';
    followSession();
    // The log ends first: what arrives from now on belongs behind it.
    const QString file = m_holdsLines ? QString() : endLog(session());
    guarded("SaveSessionStream", [this] {
        m_program.session.SaveSessionStream();
        if (!SessionIsReplayed)
            SaveDefaultLap();
    });
    if (m_program.window.menu.mnuAutoSaveCSV.isChecked())
        m_program.exports.SaveCSV(false, [this, file](const QString &csv) {
            upload({file, csv}, false);
        });
    else
        upload({file}, false);
}

void FeedLogs::upload(const LogFiles &files, bool onCommand)
{
    const LogServer server = readLogServer();
    if (files.log.isEmpty() || !server.isConfigured)
        return;
    runJob(
        &m_program.window, [=] { return uploadLog(files, server, onCommand); },
        [this](const QStringList &results) {
            for (const QString &result : results)
                m_program.window.addAnnouncement(result);
        });
}

void FeedLogs::commandNewLogfile()
{
    if (!m_program.feed.isRunning()) // a replay would go on in it
        return;
    if (log.isOpen()) {
        const LoggedSession present = session();
        writeComment(u"*** CloseFile in NewLogFile - %1 Track:%2 %3 %4 @%5"_qs.arg(
            present.title(), present.flag, ProgramTitle, ProgramVersion(), localDateAndTime()));
        CloseSession(true);
    }
    OpenNewLogFile();
}

void FeedLogs::commandInsertMessage()
{
    const QString message =
        dialogs().inputBox(u"Add Comment"_qs, u"Insert Message in Logfile"_qs, {});
    log.writeLine(u"*** Comment - %1 @%2 ***"_qs.arg(message, formatDateTime(DateAndTime, now())));
}
