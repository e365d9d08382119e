#include "InputLoop.h"

#include "AnsiText.h"
#include "DateTimes.h"
#include "DebugLog.h"
#include "Derived.h"
#include "Guarded.h"
#include "LineBuffer.h"
#include "MainParts.h"
#include "Model.h"
#include "ModelSettings.h"
#include "PrimaryMap.h"
#include "RefreshTurns.h"
#include "SessionFlags.h"
#include "SessionStore.h"
#include "TextLiterals.h"
#include "TrackDefinition.h"
#include "WindowKinds.h"

#include <QListWidget>
#include <QScopedValueRollback>

namespace {

constexpr int MillisecondsPerTick = 125;
constexpr int MillisecondsPerBurst = 30; ///< a display cycle may follow in the same turn

QString timeOfDay()
{
    return formatDateTime(u"h:mm:ss.zzz"_qs, now());
}

/// The track is also cold before a session has begun, and when the program joins one that is over.
/// Closing it then would keep the run out of its log, or replace its snapshot by an empty one.
bool canEnd(const QString &flag)
{
    const bool hasBegun = flagLetter(flag) != u'U' || SessionRecord.ElapsedSeconds > 0;
    return !flag.isEmpty() && !isCold(flag) && hasBegun;
}

/// What follows the arrow of an announcement; all of one that has no arrow.
QString messageOf(const QString &text)
{
    const qsizetype arrow = text.indexOf(u"->"_qs);
    return arrow < 0 ? text : text.mid(arrow + 3);
}

} // namespace

InputLoop::InputLoop(MainParts &program)
    : m_program(program), m_pass(program.RMonDecoder, program.TimeGearDecoder)
{
    const auto decode = [this] { guarded("ProcessingInString", [this] { ProcessInputBuffer(); }); };
    tmrProcessInput.setInterval(MillisecondsPerTick);
    tmrProcessInput.onTimer = [this, decode] {
        pace(); // settings check the item without a click
        if (!m_next.isActive()) // two bursts in a row would keep the windows waiting
            decode();
    };
    m_next.setSingleShot(true);
    QObject::connect(&m_next, &QTimer::timeout, decode);
    QObject::connect(&m_joinSteps, &QTimer::timeout, [this] { continueJoining(); });
    program.window.menu.mnuUseThread.onClick = [this] { pace(); };
}

void InputLoop::pace()
{
    const bool isFast = m_program.window.menu.mnuUseThread.isChecked();
    tmrProcessInput.setInterval(isFast ? 10 : MillisecondsPerTick);
}

InputLoop::Run InputLoop::Run::present()
{
    const TTrackData &track = TrackRecord;
    const TSessionInfo &session = SessionRecord;
    return {session.RunNumber, session.Series,
            session.RunType,   session.TrackStatus,
            track.IsOval,      track.SectionCount + track.TrapCount + track.SplitSectionCount};
}

void InputLoop::ProcessInputBuffer()
{
    if (m_pauses > 0 || InputBuffer.unread() == 0)
        return;
    if (SessionDatabase.isWritingBack()) {
        m_next.start(5);
        return;
    }
    const RefreshesInTurn afterTheBurst;
    // What a command did to the session since the last burst is no news of the feed.
    m_isNewRun = false;
    m_run.flag = SessionRecord.TrackStatus;
    const bool isDone = m_pass.run(MillisecondsPerBurst, [this](const InputPass::Result &line) {
        const bool wasSlow = m_isNewRun; // a database was closed, and another will be made
        guarded("ProcessInput", [&] {
            react(line);
            afterLine();
        });
        return m_pauses == 0 && !wasSlow;
    });
    guarded("FindOwnDatabase", [this] { m_program.session.findOwnDatabase(); });
    m_program.logs.followSession();
    setFeedBacklog(!isDone);
    if (!isDone)
        m_next.start(1); // a timer that is due would come before keys and mouse
    refreshWindows();
}

void InputLoop::decodeSoon()
{
    if (!m_next.isActive())
        m_next.start(0);
}

void InputLoop::decodeRest()
{
    const QScopedValueRollback pauses(m_pauses);
    setRefreshes(Refreshes::None);
    for (qsizetype left = -1; left != InputBuffer.unread();) {
        left = InputBuffer.unread();
        m_program.session.finishJoining();
        m_program.session.finishSaving(); // of a run that ended among these lines
        m_pauses = 0;
        if (SessionDatabase.isOpen())
            SessionDatabase.begin(); // waits for what is being written back
        ProcessInputBuffer();
    }
}

bool InputLoop::isRetold() const
{
    return m_program.RMonDecoder.isRetelling() || m_program.TimeGearDecoder.isRetelling();
}

void InputLoop::setRefreshes(Refreshes refreshes)
{
    if (std::exchange(m_refreshes, refreshes) != refreshes)
        tellWindows();
}

void InputLoop::ProcessInputLine(const QString &line)
{
    const QScopedValueRollback rmonitor(
        m_program.RMonDecoder.InputFilters[TRMON::FilterTrack].checked, true);
    const QScopedValueRollback timegear(
        m_program.TimeGearDecoder.InputFilters[TTimeGear::FilterTrack].checked, true);
    noteChanges(m_pass.decode(toAnsi(line)).news);
    m_sectionsAreOld = true;
    refreshWindows();
}

void InputLoop::sessionCleared()
{
    m_isNewRun = true;
    m_trackName.clear();
    m_trackCounts = -1;
    m_classes = -1; // the next session may have as many, of other names
}

void InputLoop::sessionShown()
{
    m_run = Run::present();
    if (SessionRecord.QualifyingLaps == 0) // no table tells them
        setQualifyingLaps();
    m_layoutIsOld = m_program.window.menu.mnuAutoTemplate.isChecked();
    refreshWindows();
}

bool InputLoop::joinRun(const QString &file, std::function<void()> done)
{
    if (!m_pass.canJoinRun())
        return false;
    m_joining.reset(new Joining{Pause(*this), file, std::move(done)});
    m_joinSteps.start(0);
    return true;
}

void InputLoop::continueJoining()
{
    guarded("Join run", [this] {
        if (const QString file = std::exchange(m_joining->file, {}); !file.isEmpty()) {
            m_joining->isMapped = TrackRecord.MapDefined;
            return m_pass.joinRun(file);
        }
        const auto step = [this] {
            const QScopedValueRollback busy(m_isInJoinStep, true);
            return m_pass.joinStep();
        };
        if (step())
            return;
        m_joinSteps.stop();
        const std::unique_ptr<Joining> run = std::move(m_joining);
        followKind(std::exchange(m_run, Run::present())); // the file may know that it's a race
        if (run->isMapped)
            readTrackMapAgain();
        m_program.options.setTeamCar();
        m_program.session.showSession();
        run->done();
    });
}

void InputLoop::finishJoining()
{
    // A line that is told again may begin the next run, which wants to know where this one lies.
    while (m_joining && !m_isInJoinStep)
        continueJoining();
}

void InputLoop::react(const InputPass::Result &line)
{
    noteChanges(line.news);
    if (SkipRecords || line.format == LineFormat::Own || line.format == LineFormat::Unknown)
        return;
    followRun();
    followTrack();
    tell(line.news);
}

void InputLoop::followRun()
{
    const Run former = std::exchange(m_run, Run::present());
    if (std::exchange(m_isNewRun, false))
        beginRun();
    else if (isCold(m_run.flag) && canEnd(former.flag))
        endSession(former.flag);
    const bool isRunning = isFlag(m_run.flag, u"GY");
    if (isRunning && m_run.flag != former.flag)
        m_program.logs.runGoesOn();
    SessionNeedsSaving |= isRunning;

    m_sectionsAreOld |= m_run.trackCounts != former.trackCounts;
    followKind(former);
}

void InputLoop::followKind(const Run &former)
{
    const bool isOtherType = !m_run.type.isEmpty() && m_run.type != former.type;
    const bool isOtherKind = isOtherType || m_run.isOval != former.isOval;
    if (isOtherKind || m_run.series != former.series || SessionRecord.QualifyingLaps == 0)
        setQualifyingLaps();
    m_layoutIsOld |= isOtherKind && m_program.window.menu.mnuAutoTemplate.isChecked();
}

QString InputLoop::sessionFinished(const QString &formerFlag) const
{
    return u"Session Finished - %1 %2 to COLD ***"_qs.arg(m_program.logs.sessionTitle(),
                                                          formerFlag);
}

/// The decoder has closed the former session and begun the new one. Logs and windows follow.
void InputLoop::beginRun()
{
    m_program.logs.runBegins();
    m_program.session.sessionCleared();
    m_run.isOval = TrackRecord.IsOval; // the layout tells it, when the feed doesn't
    announce(u"Clear Data - New Session found. "_qs + timeOfDay());
}

void InputLoop::endSession(const QString &formerFlag)
{
    finishBurst(); // the snapshot is taken now
    m_program.logs.followSession(); // it may have begun in this burst
    const QString ended = sessionFinished(formerFlag);
    m_program.logs.writeComment(u"*** "_qs + ended);
    DebugLog.write(u"CloseSession - Session COLD @ %1 - %2"_qs.arg(timeOfDay(), ended));
    m_program.logs.CloseSession(false);
}

/// The track may be described before the event has a name.
void InputLoop::followTrack()
{
    const TTrackData &track = TrackRecord;
    // A map has told the track before the feed says what the session is to be stored under.
    if (!TrackMapFile.isEmpty() && track.TrackInfoText.isEmpty() && LiveOrder.size() < 2)
        return;
    if (track.TrackName == m_trackName || SessionRecord.EventName.isEmpty()
        || (m_run.trackCounts == m_trackCounts && track.MapDefined))
        return;
    m_trackName = track.TrackName;
    m_trackCounts = m_run.trackCounts;
    m_changes |= Change::Track;
    const bool isUpdated =
        guarded("UpdateTrackDefinition", [this] { m_program.session.UpdateTrackDefinition(); });
    if (!isUpdated)
        m_program.window.setWindowTitle(u"Error in UpdateTrackDefinition"_qs);
}

/// In these series a qualifying run on an oval counts as the average of its laps.
void InputLoop::setQualifyingLaps()
{
    if (m_run.isOval && SessionRecord.Series == u"PRO")
        SessionRecord.QualifyingLaps = 2;
    else if (m_run.isOval && SessionRecord.Series == u"INDY")
        SessionRecord.QualifyingLaps = 4;
}

void InputLoop::chooseLayout()
{
    MainMenu &menu = m_program.window.menu;
    if (!std::exchange(m_layoutIsOld, false))
        return;
    struct Layout
    {
        QStringView runTypes;
        MenuItem &oval, &road;
    };
    const Layout layouts[] = {
        {u"PTW", menu.mnuPracticeOval, menu.mnuPracticeRoad}, // tests and warm-ups are practice
        {u"Q", menu.mnuQualifyingOval, menu.mnuQualifyingRoad},
        {u"R", menu.mnuRaceOval, menu.mnuRaceRoad}};
    for (const auto &[runTypes, oval, road] : layouts) {
        MenuItem &item = m_run.isOval ? oval : road;
        if (!m_run.type.isEmpty() && runTypes.contains(m_run.type) && !item.isChecked())
            m_program.templates.followSession(item);
    }
}

/// The windows hear of them after the burst.
void InputLoop::noteChanges(const FeedNews &news)
{
    if (news.laps)
        m_changes |= Change::Laps;
    if (news.positions)
        m_changes |= Change::Positions;
    if (news.splits)
        m_changes |= Change::Splits;
    if (news.crossed >= 0 || news.result >= 0) // a feed may tell of no crossings
        m_changes |= Change::Lines;
    m_sectionsAreOld |= news.track;
}

void InputLoop::tell(const FeedNews &news)
{
    announceOnce(news.announcement);
    if (!news.controlLine.isEmpty())
        takeControlLines(news.controlLine, news.pitControlLine);
    if (news.crossed >= 0 && m_program.window.mnuMonitorSteering.isChecked())
        announceOnce(news.status);
    if (m_refreshes == Refreshes::None)
        return;
    if (news.crossed >= 0)
        announceInTurn(Change::CarCrossed, news.crossed);
    if (news.result >= 0)
        announceInTurn(Change::CarResult, news.result);
}

void InputLoop::announceOnce(const QString &text)
{
    const QString message = messageOf(text);
    if (message.isEmpty() || message.contains(u"TEMP:") || message.startsWith(u'*')
        || m_program.window.isAnnounced(text))
        return;
    followPitLane(text);
    announce(text);
}

void InputLoop::announce(const QString &text)
{
    m_program.window.addAnnouncement(text);
    m_program.window.showStatus(text);
}

bool InputLoop::placesChanged()
{
    const TArrayOfScoreboard &order = LiveOrder;
    if (std::ranges::equal(order, m_places, {}, &TScoreboard::Index))
        return false;
    m_places.clear();
    std::ranges::transform(order, std::back_inserter(m_places), &TScoreboard::Index);
    return true;
}

void InputLoop::refreshWindows()
{
    guarded("LoadTemplate", [this] { chooseLayout(); });
    if (std::exchange(m_sectionsAreOld, false)) {
        m_program.window.sections.trackChanged();
        m_changes |= Change::Track;
    }
    if (followControlLines())
        m_changes |= Change::Track;
    if (m_refreshes == Refreshes::AfterBurst)
        tellWindows();
}

void InputLoop::tellWindows()
{
    noteChanges(std::exchange(News, {})); // since the last line
    if (std::exchange(m_classes, ClassList.size()) != ClassList.size())
        m_changes |= Change::Classes;
    if (placesChanged())
        m_changes |= Change::Positions;
    if (const Changes changes = std::exchange(m_changes, {}))
        announceInTurn(changes);
}
