#include "FeedLogs.h"

#include "AnsiText.h"
#include "DateTimes.h"
#include "Dialogs.h"
#include "FieldReader.h"
#include "Guarded.h"
#include "Job.h"
#include "LogUpload.h"
#include "MainParts.h"
#include "Model.h"
#include "ModelSettings.h"
#include "ProgramTitle.h"
#include "RunDescription.h"
#include "TextLiterals.h"
#include "TextTools.h"
#include "Track.h"

namespace {

const QString DateAndTime = u"yyyy-mm-dd hh:nn:ss"_qs;

QString today()
{
    return formatDateTime(u"yyyy-mm-dd"_qs, now());
}

QString commonLogName()
{
    return MakeSafeName(u"%1_%2.log"_qs.arg(ProgramTitle, today()));
}

QString localDateAndTime()
{
    return QLocale().toString(fromDateTime(now()), QLocale::ShortFormat);
}

} // namespace

QString LoggedSession::logName() const
{
    if (eventName.isEmpty())
        return commonLogName();
    const QString code = sessionCode.isEmpty() ? series : u'(' + sessionCode + u')';
    return MakeSafeName(
        u"%1(%2)-%3_%4_%5.log"_qs.arg(eventName, trackName, runName, code, today()));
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

void FeedLogs::followSession()
{
    const TSessionInfo &now = SessionRecord;
    const QMutexLocker lock(&m_lock);
    m_session = {now.EventName, TrackRecord.TrackName, now.RunName, now.SessionCode,
                 now.Series,    now.TrackStatus};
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

QString FeedLogs::sessionTitle() const
{
    return session().fullTitle();
}

void FeedLogs::open(const LoggedSession &session)
{
    const QString tail = u"%1 (%2 @%3"_qs.arg(session.title(), serverTitle(), localDateAndTime());
    log.open(LogFolder + session.logName(), u"*** New Session - "_qs + tail,
             u"*** New Session (append failed) - "_qs + tail);
}

void FeedLogs::beginRun(const QString &from, const QString &to, QByteArrayView record)
{
    LoggedSession run = session();
    log.writeLine(u"*** New RunNr: %1->%2, CloseSession @ %3 - Session Finished - %4 ***"_qs.arg(
        from, to, formatDateTime(u"h:nn:ss.zzz"_qs, now()), run.fullTitle()));

    const QString text = fromAnsi(record);
    FieldReader fields(text, text.contains(u'\t') ? u'\t' : u',');
    fields.next();
    fields.next();
    run.eventName = fields.next().toString().remove(u'"').trimmed();
    run.runName = RunDescription(run.eventName).type;
    run.sessionCode = u"RMON"_qs;
    const QString finished = log.fileName();
    open(run);
    const QMutexLocker lock(&m_lock);
    if (std::exchange(m_holdsSession, true))
        m_finishedLogs += finished;
}

void FeedLogs::runChanged()
{
    const QMutexLocker lock(&m_lock);
    if (!m_finishedLogs.isEmpty())
        m_finishedLogs.removeFirst();
}

void FeedLogs::OpenNewLogFile()
{
    followSession();
    const LoggedSession present = session();
    if (present.sessionCode == u"new")
        return;
    open(present);
    const QMutexLocker lock(&m_lock);
    m_holdsSession = true;
}

QString FeedLogs::endLog(const LoggedSession &ended)
{
    QMutexLocker lock(&m_lock);
    const bool isConnected = m_program.feed.state() == FeedConnection::State::Connected;
    if (!m_finishedLogs.isEmpty()) // the next run's log is open already
        return isConnected ? moveLog(m_finishedLogs.first(), LogFolder + ended.logName())
                           : QString();
    const QString file = log.fileName();
    const bool heldSession = std::exchange(m_holdsSession, false);
    lock.unlock();
    if (!log.isOpen())
        return {};

    log.writeLine(u"*** Close Session - %1 %2 %3 @%4"_qs.arg(ended.title(), ProgramTitle,
                                                             ProgramVersion(), localDateAndTime()));
    log.close();
    if (!isConnected)
        return {};
    const QString final = heldSession ? moveLog(file, LogFolder + ended.logName()) : QString();
    const QString comment = u"*** Log Intersession - %1 ***"_qs.arg(ended.fullTitle());
    log.open(LogFolder + commonLogName(), comment, comment);
    return final;
}

void FeedLogs::CloseSession(bool Rename)
{
    followSession();
    LoggedSession ended = session();
    if (Rename) {
        SessionRecord.RunName +=
            u'(' + formatDateTime(u"yyyy-mm-dd_hnnss"_qs, SessionRecord.StartDateTime) + u')';
        ended.runName = SessionRecord.RunName;
    }
    // The log ends first: what arrives from now on belongs behind it.
    const QString file = endLog(ended);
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
    runJob(
        &m_program.window, [=] { return uploadLog(file, server, onCommand); },
        [this](const QString &result) {
            if (!result.isEmpty())
                m_program.window.addAnnouncement(result);
        });
}

void FeedLogs::commandNewLogfile()
{
    if (m_program.feed.state() == FeedConnection::State::Closed && !log.isOpen())
        return;
    if (log.isOpen()) {
        const LoggedSession present = session();
        log.writeLine(u"*** CloseFile in NewLogFile - %1 Track:%2 %3 %4 @%5"_qs.arg(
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
