#include "Playback.h"

#include "Archive.h"
#include "DateTimes.h"
#include "Dialogs.h"
#include "FeedConnection.h"
#include "FeedSettings.h"
#include "Flags.h"
#include "Host.h"
#include "InputLoop.h"
#include "Job.h"
#include "LineBuffer.h"
#include "MainMenu.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "Paths.h"
#include "RelayServer.h"
#include "Replaying.h"
#include "SessionFlags.h"
#include "SessionStore.h"
#include "StoredSessions.h"
#include "TimeText.h"

#include <QFileInfo>

namespace {

constexpr double UnpacedSpeed = 20; ///< from here on as fast as it goes
constexpr double FullSpeed = 99;

/// Between two refreshes of the windows; 0 = after every burst.
int refreshMilliseconds(double speed)
{
    return speed >= 50 ? 5000 : speed >= 40 ? 1000 : 0;
}

QString askForLog(const QString &folder)
{
    return dialogs().openFile(
        {.title = u"Open Replay File"_qs,
         .filter = u"Replay Files|*.log;*.txt|Zipped Files|*.zip|All Files|*.*"_qs,
         .folder = folder});
}

/// An archive may come from anywhere: only its logs are unpacked, into a folder of their own.
const QStringList PackedLogs{u"*.log"_qs, u"*.txt"_qs};

QString folderFor(const QString &archive)
{
    const QFileInfo file(archive);
    return folderPath(folderPath(file.absolutePath()) + file.completeBaseName() + u"_replay"_qs);
}

QString speedText()
{
    return QString::number(PlaybackSpeed).replace(u'.', decimalSeparator());
}

} // namespace

Playback::Playback(MainMenu &menu, InputLoop &input, RelayServer &relay, const FeedConnection &feed,
                   StoredSessions &stored)
    : m_menu(menu), m_input(input), m_relay(relay), m_feed(feed), m_stored(stored)
{
    menu.mnuLoadFile.onClick = [this] { LoadFile(); };
    menu.mnuPlay.onClick = [this] { replay(); };
    menu.mnuPlaybackSpeed.onClick = [this] { setPlaybackSpeed(); };
    menu.mnuCloseFile.onClick = [this] { ClosePlaybackFile(); };
    menu.mnuPlayUntil.onClick = [this] { SetReplayStopPoint(); };
    menu.mnuPlayUntil.hint = u"Process replay file up to defined point."_qs;
    menu.mnuJumpTo.onClick = [this] { JumpTo(); };
    menu.mnuJumpTo.hint = u"Skip processing of file up to defined point."_qs;
    menu.mnuDisableDB.onClick = [this] { showState(); };
    menu.mnuDisableDB.hint =
        u"Speeds up replay function by not logging results to session ABS file."_qs;
    m_timer.setInterval(10);
    m_timer.onTimer = [this] { tick(); };
    input.afterLine = [this] { afterLine(); };
}

Playback::~Playback()
{
    FeedIsReplayed = SkipRecords = false;
}

// The file

void Playback::LoadFile()
{
    const QString file = askForLog(PlaybackFolder);
    if (file.endsWith(u".zip", Qt::CaseInsensitive))
        unzip(file);
    else
        open(file);
}

void Playback::unzip(const QString &archive)
{
    const QString folder = folderFor(archive);
    runJob(
        this, [=] { return extractArchive(archive, folder, Limits::InflatedBytes, PackedLogs); },
        [=, this](const Outcome &extracted) {
            QStringList logs;
            for (const QString &mask : PackedLogs)
                logs += filesInArchive(archive, mask);
            if (extracted && !logs.isEmpty())
                return open(folder + logs.first());
            const QString reason = extracted ? u"It holds no log."_qs : extracted.reason;
            dialogs().message(u"Unable to open file:%1\r\n%2"_qs.arg(archive, reason));
        });
}

void Playback::open(const QString &file)
{
    if (file.isEmpty())
        return;
    PlaybackFolder = folderPath(QFileInfo(file).absolutePath());
    ClosePlaybackFile();
    if (!m_log.open(file))
        return dialogs().message(u"Unable to open file:"_qs + file);
    m_sinceStart.invalidate();
    m_refusedRun.reset();
    m_isRunAccepted = false;
    showState();
}

void Playback::ClosePlaybackFile()
{
    if (!isOpen())
        return;
    m_log.close();
    if (std::exchange(FeedIsReplayed, false))
        InputBuffer.clear();
    setState(State::Paused);
    followIndexes();
}

// The commands

void Playback::replay()
{
    if (isPlaying())
        setState(State::Paused);
    else if (takeOverSession())
        setState(State::Playing);
}

void Playback::setPlaybackSpeed()
{
    const QString prompt = u"Rate to playback replay files:\r\n>20, fast as possible\r\n"
                           ">39, update 1/second\r\n>49 update 1/5 seconds."_qs;
    const QString answer = dialogs().inputBox(u"Playback Speed"_qs, prompt, speedText()).trimmed();
    if (userNumber(answer, PlaybackSpeed) || feedNumber(answer, PlaybackSpeed))
        followSettings();
}

void Playback::followSettings()
{
    if (!(PlaybackSpeed > 0))
        PlaybackSpeed = 1;
    m_menu.mnuPlaybackSpeed.setCaption(u"Speed [%1x]"_qs.arg(speedText()));
    m_due = 0;
    showState();
}

void Playback::SetReplayStopPoint()
{
    const QString prompt = u"Enter the Elapsed Time ([h:]mm:ss), Time of Day (TOD=h:mm:ss), "
                           "Lap (n), or flag ('G','Y','K','R','C') to pause replay."_qs;
    if (QString point = m_stops.text();
        dialogs().inputQuery(u"Set Replay Stop Point"_qs, prompt, point))
        m_stops.set(point);
}

void Playback::JumpTo()
{
    const QString prompt = u"Enter the Elapsed Time ([h:]mm:ss), Time of Day (TOD=h:mm:ss), "
                           "or flag ('G','Y','K','R','C') to start replay.\r\n"
                           "NOTE: Jump To ignores any data skipped."_qs;
    QString point = m_stops.text();
    if (ReplayStops::kindOf(point) == ReplayStops::Lap)
        point.clear();
    if (!dialogs().inputQuery(u"Jump to Point"_qs, prompt, point) || point.isEmpty())
        return;
    const ReplayStops::Kind kind = ReplayStops::kindOf(point);
    if (kind == ReplayStops::Lap)
        dialogs().refuse(u"Laps are skipped, too. Enter a time or a flag to jump to."_qs);
    // A log is read forwards. The clock goes on behind the finish; once it stands, the point may
    // lie in the next run.
    const TSessionInfo &session = SessionRecord;
    const bool isClockOn = isRunOn(session.TrackStatus) || isFlag(session.TrackStatus, u"K");
    if (kind == ReplayStops::Elapsed && FeedIsReplayed && isClockOn
        && readTimeText(point).value_or(session.ElapsedSeconds) < session.ElapsedSeconds)
        dialogs().refuse(u"The replay is already behind that time. To go back, use "
                         "Replay > Remote Control, or load the file again."_qs);
    if (!takeOverSession())
        return;
    // The point is looked for in what is still to come.
    m_stops.set(point);
    if (kind == ReplayStops::TimeOfDay)
        SessionRecord.FeedTimeOfDay = 0;
    else if (kind == ReplayStops::Elapsed
             && readTimeText(point).value_or(0) < session.ElapsedSeconds) // it is of the next run
        SessionRecord.ElapsedSeconds = 0;
    else if (kind == ReplayStops::Flag)
        SessionRecord.TrackStatus = u"U"_qs;
    setState(State::Jumping);
}

// The session that is there

/// Before the first line of a log. False: there is none to play.
bool Playback::takeOverSession()
{
    if (isOpen() && !std::exchange(FeedIsReplayed, true))
        m_stored.beginReplay();
    return isOpen();
}

bool Playback::mayClear(const AnnouncedRun &next)
{
    if (CompetitorList.isEmpty() || m_menu.mnuIgnoreNewSessionPrompt.isChecked())
        return true;
    return dialogs().ask({u"New Session Starting (%1), okay to clear previous session (%2)?"_qs.arg(
               next.title(), AnnouncedRun::present().title())})
        == Answer::Yes;
}

/// Only the clock may tell that it is another one than the session's.
AnnouncedRun Playback::announcedRun() const
{
    return readRun(m_log.line()).value_or(AnnouncedRun::present());
}

bool Playback::mayBeginRun()
{
    if (!FeedIsReplayed || m_isRunAccepted)
        return true;
    if (announcedRun().number == m_refusedRun)
        return false;
    if (CompetitorList.isEmpty())
        return true;
    const State former = m_state;
    setState(State::Paused);
    QTimer::singleShot(0, this,
                       [=, this] { guarded("ProcessInput", [=, this] { askForNewRun(former); }); });
    return false;
}

/// After the burst. The line that has announced the run is still the last one.
void Playback::askForNewRun(State former)
{
    const AnnouncedRun run = announcedRun();
    const bool clears = mayClear(run);
    if (!FeedIsReplayed)
        return;
    if (!clears) {
        m_refusedRun = run.number;
        return;
    }
    m_isRunAccepted = true;
    InputBuffer.append(m_log.line());
    setState(former);
}

// Playing

double Playback::speed() const
{
    return isPlaying() ? PlaybackSpeed : SessionIsReplayed ? 0 : 1;
}

bool Playback::isAtFullSpeed() const
{
    return m_state == State::Jumping || (isPlaying() && PlaybackSpeed == FullSpeed);
}

void Playback::setState(State state)
{
    m_state = state;
    m_timer.setEnabled(isPlaying());
    if (isPlaying()) {
        if (!m_sinceStart.isValid())
            m_sinceStart.start();
        m_sinceResumed.start();
        m_sinceRefresh.start();
        m_due = 0;
    }
    showState();
    // A replay stops within a burst, whose end still writes rows.
    QTimer::singleShot(0, this,
                       [this] { guarded("CreateLogIndexes", [this] { followIndexes(); }); });
}

/// In the menu, and to all who go by it.
void Playback::showState()
{
    for (MenuItem *item : {&m_menu.mnuPlay, &m_menu.mnuCloseFile, &m_menu.mnuJumpTo,
                           &m_menu.mnuPlayUntil, &m_menu.mnuDisableDB})
        item->setEnabled(isOpen());
    m_menu.mnuPlay.setCaption(isPlaying() ? u"Pause"_qs : u"Play"_qs);
    const QString sign = isPlaying() ? u">"_qs : u"||"_qs;
    m_menu.mnuReplay.setCaption(isOpen() ? u"Replay [%1] (%2)"_qs.arg(sign, m_log.progress())
                                         : u"Replay"_qs);
    m_sinceCaption.start();

    SkipRecords = m_state == State::Jumping;
    DatabaseEnabled = !FeedIsReplayed || !m_menu.mnuDisableDB.isChecked();
    using enum InputLoop::Refreshes;
    m_input.setRefreshes(isAtFullSpeed()                        ? None
                             : refreshMilliseconds(speed()) > 0 ? OnDemand
                                                                : AfterBurst);
}

/// At full speed the long logs go without their indexes, which would cost most of the time.
void Playback::followIndexes()
{
    const bool isLeftOut = isAtFullSpeed() && DatabaseEnabled && !SkipRecords && !m_isRunAccepted;
    const int database = isLeftOut ? SessionDatabase.generation() : -1;
    if (std::exchange(m_withoutIndexes, database) == database)
        return;
    if (isLeftOut)
        DropLogIndexes();
    else
        CreateLogIndexes();
}

void Playback::tick()
{
    followIndexes();
    feedLine();
    if (InputBuffer.unread() > 0)
        m_input.decodeSoon();
    else if (m_log.atEnd())
        return endOfLog();
    if (m_sinceCaption.hasExpired(500))
        showState();
    const int interval = refreshMilliseconds(PlaybackSpeed);
    if (interval > 0 && !isAtFullSpeed() && m_sinceRefresh.hasExpired(interval)) {
        m_sinceRefresh.start();
        m_input.tellWindows();
    }
}

void Playback::afterLine()
{
    if (!FeedIsReplayed)
        return;
    m_isRunAccepted = false;
    if (const std::optional<QString> stop = m_stops.reached()) {
        host().message(u"%1. %2."_qs.arg(*stop, timeTaken()));
        setState(State::Paused);
    }
    feedLine();
}

void Playback::feedLine()
{
    const bool isPaced = m_state == State::Playing && PlaybackSpeed < UnpacedSpeed;
    if (!isPlaying() || (isPaced && double(m_sinceResumed.elapsed()) < m_due) || m_log.atEnd()
        || InputBuffer.unread() > 0)
        return;
    const QByteArrayView line = m_log.next();
    InputBuffer.append(line);
    if (m_state == State::Playing && !m_feed.isRunning()) // else the clients follow that one
        m_relay.send(line);
    // A run that is told again came all at once, and shows nothing.
    if (isPaced && m_log.isNewSecond() && !m_input.isRetold()) {
        // A late tick is made up for, a long wait is not.
        const double second = 1000 / PlaybackSpeed;
        m_due = std::max(m_due, double(m_sinceResumed.elapsed()) - second / 2) + second;
    }
}

void Playback::endOfLog()
{
    if (m_state == State::Jumping) {
        setState(State::Paused);
        return host().message(u"Jump To Point not found. %1."_qs.arg(timeTaken()));
    }
    ClosePlaybackFile();
    host().message(u"Replay took: "_qs
                   + FormatSeconds(double(m_sinceStart.elapsed()) / 1000, true, 3));
}

QString Playback::timeTaken() const
{
    return formatDateTime(u"h:mm:ss.zzz"_qs, double(m_sinceResumed.elapsed()) / MillisecondsPerDay);
}
