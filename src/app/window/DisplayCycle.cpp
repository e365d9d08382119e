/*
 * Keeps the main window's title, status line, scoreboard, sections and warnings in step with the
 * session. One timer calls UpdateDisplays() every 500 ms, another does slower chores every second.
 * While a session is being imported, loaded or rebuilt, only the feed's state is shown, as the
 * cars and times are incomplete. Otherwise the cars are advanced first, then title, status line,
 * tables and warnings follow, and the other listeners are told last. A click on the status line
 * and the two refresh commands end in the same update.
 */
#include "DisplayCycle.h"

#include "CarPositions.h"
#include "ClassRanks.h"
#include "GridOutput.h"
#include "Guarded.h"
#include "LapStatistics.h"
#include "MainParts.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Places.h"
#include "ProgramTitle.h"
#include "Replaying.h"
#include "RunningOrders.h"
#include "SessionFlags.h"
#include "SessionLoad.h"
#include "SessionStatus.h"
#include "SessionStore.h"
#include "ShownCars.h"
#include "SnapshotLoad.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "WindowKinds.h"

#include <QLabel>

namespace {

// Columns of the status line
constexpr int Elapsed = 1;
constexpr int ToGo = 2;

constexpr double OldSession = 30; ///< days: the computer's clock says nothing about it

// With MLP and telemetry the result is " (MLP+$P)", its leading space included; with no mark it is
// empty, so the caller can append it unasked.
QString feedMarks(const FeedMarks &feed)
{
    QStringList marks;
    if (feed.hasMLP)
        marks += u"MLP"_qs;
    if (feed.hasRP)
        marks += u"RP"_qs;
    if (feed.hasTelemetry)
        marks += u"$P"_qs;
    return marks.isEmpty() ? QString() : u" (%1)"_qs.arg(marks.join(u'+'));
}

} // namespace

QString sessionCaption(const FeedMarks &feed)
{
    const TSessionInfo &session = SessionRecord;
    // One arg() call with all the texts fills the places in a single pass, so a "%1" inside a
    // track or run name is not taken for a place to fill.
    QString caption = u"%1 (V%2)%3 - %4 %5 (%6)"_qs.arg(
        ProgramTitle, ProgramVersion(), session.MetricUnits ? u" METRIC"_qs : QString(),
        TrackRecord.TrackName, session.RunName, session.SessionCode);
    // An empty server stands for a connection that nobody asked for, and its absence is not
    // reported.
    if (!feed.isConnected && !feed.server.isEmpty())
        caption += u"[%1 NOT CONNECTED]"_qs.arg(feed.server);
    else if (feed.isConnected && feed.server != DefaultFeedServer)
        caption += u" * Connected to: "_qs + feed.server;
    caption += feedMarks(feed);
    if (!feed.sessionFilter.isEmpty())
        caption.prepend(u"[ %1 ONLY ] "_qs.arg(feed.sessionFilter));
    // Being put in front after the filter, the replay mark stands first: "[Replay] [ ABC ONLY ]
    // ...".
    if (feed.isReplay)
        caption.prepend(u"[Replay] "_qs);
    if (TowFilter)
        caption +=
            u" Tow Filter Enabled (%1s )"_qs.arg(QString::number(inSeconds(TowThreshold), 'f', 2));
    return caption;
}

DisplayCycle::DisplayCycle(MainParts &program) : m_program(program)
{
    tmrDisplay.setInterval(500);
    tmrDisplay.onTimer = [this] { UpdateDisplays(); };
    tmrStatus.setInterval(1000);
    tmrStatus.onTimer = [this] {
        m_program.options.followTeamCar();
        m_program.stored.completeDatabase();
        m_program.settings.keepFigures();
    };

    TStringGrid &status = *program.window.sgdSessionStatus;
    status.setRowTexts(0, u"Time|Elapsed|To Go|Green|Yellow|Red"_qs.split(u'|'));
    status.onClick = [this](int column, int) { clickStatus(column); };

    program.window.menu.mnuRefresh.onClick = [this] { refreshGrids(); };
    program.window.menu.mnuRefreshAll.onClick = [this] {
        refreshGrids();
        AutoSizeStringGridColumns(*m_program.window.results.sgdSessionResults, 10, true, true);
        KeepFormOnScreen(m_program.window);
    };
}

void DisplayCycle::UpdateDisplays()
{
    if (!isSessionWhole()) {
        // An empty session blanks the status line.
        if (m_program.live.isWaiting()) // its clocks and flag would seem to be those of the moment
            showStatus({});
        return showFeedState();
    }
    // This stands before the test for visibility, so the cars move on while the main window is
    // hidden.
    AdvanceCars(m_program.playback.speed());
    TfrmMain &window = m_program.window;
    if (!window.isVisible())
        return;
    const FeedConnection &feed = m_program.feed;
    const TTimeGear &timegear = m_program.TimeGearDecoder;
    const bool isWanted = window.menu.mnuConnecttoTimingScoring.isChecked();
    window.setWindowTitle(sessionCaption({isWanted ? feed.server().address : QString(),
                                          feed.state() == FeedConnection::State::Connected,
                                          timegear.HasMLP, timegear.HasRP, timegear.HasTelemetry,
                                          SessionFilter, isReplaying() || ReplayState.Active})
                          + m_program.help.updateNotice());
    guarded("UpdateSessionInfo", [this] { UpdateSessionInfo(); });
    m_program.hideVersion();
    // At full speed the title and status line are still brought up to date, but the tables, the
    // warnings and the tick for other listeners are left out.
    if (m_program.playback.isAtFullSpeed())
        return;
    guarded("UpdateScoreboard", [&] { window.results.UpdateScoreboard(); });
    guarded("RefreshLiveSections", [&] { window.sections.RefreshLiveSections(); });
    showFeedState();
    announceInTurn(Change::Tick);
}

bool DisplayCycle::isSessionWhole() const
{
    return !isImporting && !SessionLoad::isRunning() && !SnapshotLoad::isRebuilding();
}

bool DisplayCycle::isReplaying() const
{
    // The remote's window may not exist, hence the test for null.
    const Form *remote = Form::byName(u"frmReplayRemote"_qs);
    return SessionIsReplayed || (remote && remote->isVisible());
}

QString DisplayCycle::checkWriting()
{
    QStringList unwritten;
    const auto check = [&](bool &was, bool is, const QString &name, const QString &file,
                           const QString &outlook) {
        // exchange() stores the new state and returns the old one, so only a change is announced.
        // From false to true the trouble is told once, further calls with true stay silent, and
        // the return to false tells that writing goes on. Without this the same announcement would
        // come twice a second.
        if (std::exchange(was, is) != is)
            m_program.window.addAnnouncement(
                is ? u"%1 can't be written. Is the disk full, or the file in use? %2"_qs.arg(
                    file, outlook)
                   : u"%1 is written again."_qs.arg(file));
        // Unlike the announcement, this entry is added on each call for as long as the trouble
        // lasts.
        if (is)
            unwritten += name;
    };
    RawLog &log = m_program.logs.log;
    if (log.replaceLostFile())
        m_program.window.addAnnouncement(
            u"The log %1 was deleted or moved away. It goes on under its name."_qs.arg(
                log.fileName()));
    check(m_logIsUnwritten, log.hasUnwrittenLines(), u"LOG"_qs, u"The log "_qs + log.fileName(),
          u"Its lines wait in memory until it can."_qs);
    const QString database = m_program.stored.unwrittenDatabase();
    // Once everything is written the first name is empty, and the announcement has to take the
    // database's name from SessionDatabase.
    check(m_rowsAreUnwritten, !database.isEmpty(), u"DATABASE"_qs,
          u"The database "_qs + (database.isEmpty() ? SessionDatabase.file() : database),
          u"What is missing follows as soon as it can."_qs);
    return unwritten.isEmpty()
        ? QString()
        : unwritten.join(u" AND ") + u" NOT WRITTEN - DISK FULL OR FILE IN USE?"_qs;
}

void DisplayCycle::showFeedState()
{
    constexpr int LongestSilence = 3; // seconds
    const FeedConnection &feed = m_program.feed;
    const bool isConnected = feed.state() == FeedConnection::State::Connected;
    const auto [address, port] = feed.server();
    QStringList warnings;
    // A feed that the user has switched off causes no warning. A connected one does after 3 whole
    // seconds without data.
    if (m_program.window.menu.mnuConnecttoTimingScoring.isChecked()
        && (!isConnected || feed.secondsIdle() >= LongestSilence))
        warnings +=
            isConnected ? u"NO DATA FEED (%1:%2)"_qs.arg(address, port) : u"NOT CONNECTED"_qs;
    if (const QString notice = m_program.live.notice(); !notice.isEmpty())
        warnings += notice;
    // checkWriting() also makes announcements and remembers what it has announced, so it must be
    // called here even when other warnings are already listed.
    if (const QString unwritten = checkWriting(); !unwritten.isEmpty())
        warnings += unwritten;
    // Several warnings share one line, such as "NOT CONNECTED - LOG NOT WRITTEN - DISK FULL OR
    // FILE IN USE?".
    if (!warnings.isEmpty())
        m_program.window.warnOfFeed(warnings.join(u" - "));
    else if (isSessionWhole())
        m_program.window.showPitLane();
}

void DisplayCycle::UpdateSessionInfo()
{
    MainMenu &menu = m_program.window.menu;
    const bool isConnected = m_program.feed.state() == FeedConnection::State::Connected;
    const bool isLive = !m_program.live.isWaiting() && !ReplayState.Active;
    const bool isByComputer = isLive && menu.mnuUseSystemClock.isChecked()
        && now() - ShownSession().StartDateTime < OldSession;
    // The stored clock is followed only when nothing else drives the time: neither the computer's
    // clock, nor a replay, nor a live connection.
    if (!isByComputer && !SessionIsReplayed && !ReplayState.Active && !(isLive && isConnected))
        followStoredClock(ShownSession());
    // The copy is taken after the stored clock has been followed, and followSystemClock() then
    // changes the copy alone.
    TSessionInfo session = ShownSession(); // by the session's own clock decoders judge cars
    if (isByComputer)
        followSystemClock(session);
    const bool isTimed = menu.mnuTimedRace.isChecked();
    // With the time used up and, say, 3 laps to go, the race type changes to time and distance.
    // This must come before showStatus(), which reads the menu items anew. On the next pass
    // mnuTimedRace is no longer ticked, so the switch isn't repeated.
    if (isTimed && isRace(session) && session.TimeToGoSeconds <= 0 && session.LapsToGo > 1)
        menu.mnuTimeDistanceRace.setChecked(true); // the time is up, the last laps count
    showStatus(session);
}

void DisplayCycle::showStatus(const TSessionInfo &session)
{
    const MainMenu &menu = m_program.window.menu;
    TStringGrid &grid = *m_program.window.sgdSessionStatus;
    const StatusOptions options{m_program.window.results.mnuSessionTime.isChecked(),
                                menu.mnuTimedRace.isChecked(), menu.mnuTimeDistanceRace.isChecked(),
                                m_showsTimeToGo, ReplayState.Active};
    const SessionStatus status = sessionStatus(session, options);
    // The headings in row 0 are set on each pass because their meaning changes with the options;
    // the values go into row 1 below them.
    grid.setText(Elapsed, 0, options.sessionTime ? u"Session"_qs : u"Elapsed"_qs);
    grid.setText(ToGo, 0, status.tellsLaps ? u"Laps To Go"_qs : u"Time To Go"_qs);
    for (int column = 0; column < int(status.texts.size()); ++column) {
        const QString &text = status.texts[size_t(column)];
        CellLook look;
        look.background = statusColor(column, text);
        look.alignment = Qt::AlignHCenter;
        grid.setCell(column, 1, text, look);
    }
    m_program.window.showFlag(status.flag, status.flagColor);
}

void DisplayCycle::clickStatus(int column)
{
    MenuItem &sessionTime = m_program.window.results.mnuSessionTime;
    if (column == Elapsed)
        sessionTime.setChecked(!sessionTime.isChecked());
    else if (column == ToGo)
        m_showsTimeToGo = !m_showsTimeToGo && isRace();
    // The click shows its effect at once and doesn't wait for the next tick.
    UpdateDisplays();
}

void DisplayCycle::refreshGrids()
{
    changeLiveSession([this] {
        if (!m_program.input.isPaused()) // else something goes through the cars by their places
            guarded("Refresh", UpdateClassRank);
        // The steps run in the order listed, each in a guarded call of its own.
        for (void (*step)() : {SortRunningOrder, SortByBestTime, UpdateClassLeaders,
                               RecalculateBestTimes, RecalculateBestLaps, SortByLastLap})
            guarded("Refresh", step);
    });
    // Listeners are told only after the block that changes the session has ended, so they read the
    // new orders and bests.
    announceInTurn(Change::Laps | Change::Positions | Change::Splits | Change::Lines);
    UpdateDisplays();
}
