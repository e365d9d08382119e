/*
 * Decodes waiting feed lines in short bursts and turns their effects into announcements, log
 * entries and window refreshes. The regular timer starts a burst, and a second one continues at
 * once while lines are left. After a decoded feed line a snapshot of the global session and track
 * records is compared with the former one, which shows new runs, ended sessions and other tracks.
 * The resulting marks add up during the burst. They are acted on once after it, and the windows
 * hear of them as a single set of changes.
 */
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
#include "SessionFlags.h"
#include "TextLiterals.h"
#include "WindowKinds.h"

#include <QListWidget>
#include <QScopedValueRollback>

namespace {

constexpr int MillisecondsPerTick = 125;
// Shorter than a tick, so that the event loop gets its turn between bursts even when lines keep
// coming.
constexpr int MillisecondsPerBurst = 50;

QString timeOfDay()
{
    return formatDateTime(u"h:nn:ss.zzz"_qs, now());
}

/// What follows the arrow of a status text; of one without an arrow all but its mark.
QString messageOf(const QString &status)
{
    const qsizetype arrow = status.indexOf(u"->"_qs);
    // In "A -> HOT" the arrow is at 2, and the text from 5 on is "HOT": the arrow and the blank
    // after it are left out.
    return status.mid(arrow < 0 ? 2 : arrow + 3);
}

} // namespace

InputLoop::InputLoop(MainParts &program)
    : m_program(program), m_pass(program.RMonDecoder, program.TimeGearDecoder)
{
    tmrProcessInput.setInterval(MillisecondsPerTick);
    tmrProcessInput.onTimer = [this] { ProcessInputBuffer(); };
    m_next.setSingleShot(true);
    QObject::connect(&m_next, &QTimer::timeout, [this] { ProcessInputBuffer(); });
}

// A copy by value, taken after each line to compare with the next. The three section counts are
// added up, so 3, 1 and 4 are kept as 8.
InputLoop::Run InputLoop::Run::present()
{
    const TSessionInfo &session = SessionRecord;
    const TTrackData &track = TrackRecord;
    return {session.RunNumber,   session.RunType,
            session.TrackStatus, track.IsOval,
            track.TrackName,     track.SectionCount + track.TrapCount + track.SplitSectionCount};
}

void InputLoop::ProcessInputBuffer()
{
    if (m_pauses > 0 || InputBuffer.unread() == 0)
        return;
    bool isDone = true;
    {
        // It lasts to the end of this block only: the burst is not to be entered a second time,
        // while the refreshing below comes after it.
        const Pause alone(*this);
        // Holds for one burst: beginRun sets it, and followRun hands it on with a new track
        // definition.
        m_isCleared = false;
        isDone = m_pass.run(MillisecondsPerBurst,
                            [this](const InputPass::Result &line) { react(line); });
    }
    m_program.logs.followSession();
    refreshWindows();
    if (!isDone)
        m_next.start(0);
}

// Both track filters are switched on for this one line, so that the definition is decoded whatever
// is ticked. The rollbacks put the former choice back on return. The line bypasses InputBuffer and
// none of the reactions below follow it.
void InputLoop::ProcessInputLine(const QString &line)
{
    bool &rmonitorTracks = m_program.RMonDecoder.InputFilters[TRMON::FilterTrack].checked;
    bool &timegearTracks = m_program.TimeGearDecoder.InputFilters[TTimeGear::FilterTrack].checked;
    const QScopedValueRollback rmonitor(rmonitorTracks, true);
    const QScopedValueRollback timegear(timegearTracks, true);
    m_pass.decode(toAnsi(line) + "\r\n");
}

void InputLoop::react(const InputPass::Result &line)
{
    if (line.format == LineFormat::Own || line.format == LineFormat::Unknown)
        return;
    // The run comes first, so that what the code adds, such as a queued car, belongs to the run
    // that is now present.
    followRun();
    reactToCode(line.format == LineFormat::TimeGear ? line.code : 0);
}

void InputLoop::followRun()
{
    const Run former = std::exchange(m_run, Run::present());
    // From 7 to 9 is another run; from 0 to 7 is merely the first one, and SameSession goes on
    // with what is there.
    const bool isOtherRun =
        former.number > 0 && m_run.number != SameSession && m_run.number != former.number;
    if (isOtherRun)
        beginRun();
    // Only the step from a running flag to a cold one ends a session. An unknown former flag
    // doesn't, nor does a cold flag that comes together with another run, which beginRun has dealt
    // with.
    const bool turnedCold = !former.flag.isEmpty() && !isCold(former.flag) && isCold(m_run.flag);
    if (turnedCold && !isOtherRun)
        endSession(former.flag);

    const bool isOtherType = !m_run.type.isEmpty() && m_run.type != former.type;
    // The marks are only added to, because a later line of the same burst would otherwise wipe out
    // what an earlier one found.
    m_layoutIsOld |= isOtherType || m_run.isOval != former.isOval;
    m_sectionsAreOld |= m_run.trackCounts != former.trackCounts;
    const bool isOtherTrack =
        m_run.trackName != former.trackName && !SessionRecord.EventName.isEmpty();
    if (isOtherTrack && (m_run.trackCounts != former.trackCounts || !TrackRecord.MapDefined)) {
        guarded("UpdateTrackDefinition",
                [this] { m_program.session.UpdateTrackDefinition(m_isCleared); });
        // The definition may have altered the track record. Without a fresh snapshot the next line
        // would take those alterations for changes from the feed.
        m_run = Run::present();
        m_changes |= Change::Track;
    }
    SessionNeedsSaving |= m_run.flag.startsWith(u'G') || m_run.flag.startsWith(u'Y');
}

/// The decoder has emptied the session and begun the new one. The windows follow.
void InputLoop::beginRun()
{
    m_isCleared = true;
    m_program.logs.runChanged();
    announce(u"Clear Data - New Session found. "_qs + timeOfDay());
    m_program.session.sessionCleared();
    m_changes |= Change::Cleared;
}

void InputLoop::endSession(const QString &formerFlag)
{
    const QString ended =
        u"Session Finished - %1 %2 to COLD ***"_qs.arg(m_program.logs.sessionTitle(), formerFlag);
    // The line must be written before CloseSession, so that it stands at the end of the session it
    // tells about.
    m_program.logs.log.writeLine(u"*** "_qs + ended);
    DebugLog.write(u"CloseSession - Session COLD @ %1 - %2"_qs.arg(timeOfDay(), ended));
    m_program.logs.CloseSession(false);
}

void InputLoop::chooseLayout()
{
    MainMenu &menu = m_program.window.menu;
    // The mark is used up even when automatic templates are off, so ticking the item later doesn't
    // load a layout for an old change.
    if (!std::exchange(m_layoutIsOld, false) || !menu.mnuAutoTemplate.isChecked())
        return;
    struct Layout
    {
        char16_t runType;
        MenuItem &oval, &road;
    };
    const Layout layouts[] = {{u'P', menu.mnuPracticeOval, menu.mnuPracticeRoad},
                              {u'Q', menu.mnuQualifyingOval, menu.mnuQualifyingRoad},
                              {u'R', menu.mnuRaceOval, menu.mnuRaceRoad}};
    // Road courses and other series keep the number of laps they have.
    if (m_run.isOval && SessionRecord.Series == u"PRO")
        SessionRecord.QualifyingLaps = 2;
    else if (m_run.isOval && SessionRecord.Series == u"INDY")
        SessionRecord.QualifyingLaps = 4;
    for (const auto &[runType, oval, road] : layouts) {
        MenuItem &item = m_run.isOval ? oval : road;
        // A layout that is already checked is not loaded again, which leaves the windows where the
        // user has moved them.
        if (m_run.type == QChar(runType) && !item.isChecked())
            m_program.templates.LoadTemplate(&item);
    }
}

// The code tells what the line changed, and from 100 on also which car: 1012 stands for new
// results lines with car 12, 112 queues a time card for car 12. An index that is not in
// CompetitorList is ignored.
void InputLoop::reactToCode(int code)
{
    if (code == 0 || code == 2) {
        announce(m_program.RMonDecoder.StatsMessage);
        // Emptied at once, or the next line with code 0 would announce the same message again.
        m_program.RMonDecoder.StatsMessage.clear();
    }
    if (code == 2) {
        MarkChanged(Derived::TrackAndPitOrders);
        m_changes |= Change::Lines;
    } else if (code == 5) {
        announceStatus();
    } else if (code >= 1000 && CompetitorList.has(code - 1000)) {
        m_changes |= Change::Lines;
    } else if (code >= 100 && code < 1000 && CompetitorList.has(code - 100)) {
        const QString number = CompetitorList[code - 100].Number;
        // A car waits in the queue only once, however many results come in.
        if (!QueuedTimeCards.contains(number))
            QueuedTimeCards += number;
    }
}

void InputLoop::announceStatus()
{
    // Taking the text also empties it, so it is dealt with a single time, even when it is dropped
    // below.
    const QString status = std::exchange(AnnouncementText, QString());
    const QString message = messageOf(status);
    if (message.isEmpty() || message.contains(u"TEMP:") || message.startsWith(u'*')
        || !m_program.window.lstAnnouncements->findItems(status, Qt::MatchExactly).isEmpty())
        return;
    if (status.contains(u"PITS ARE OPEN", Qt::CaseInsensitive))
        SessionRecord.PitLaneStatus = u'O';
    else if (status.contains(u"PITS ARE CLOSED", Qt::CaseInsensitive))
        SessionRecord.PitLaneStatus = u'C';
    announce(status);
}

void InputLoop::announce(const QString &text)
{
    if (text.isEmpty())
        return;
    m_program.window.addAnnouncement(text);
    m_program.window.showStatus(text);
}

void InputLoop::refreshWindows()
{
    guarded("LoadTemplate", [this] { chooseLayout(); });
    if (std::exchange(m_sectionsAreOld, false)) {
        m_program.window.sections.trackChanged();
        m_changes |= Change::Track;
    }
    // Only the number of classes is compared.
    if (std::exchange(m_classes, ClassList.size()) != ClassList.size())
        m_changes |= Change::Classes;
    // These three are set or removed to match the global marks, which are reset in the same step.
    m_changes.setFlag(Change::Laps, std::exchange(LapsChanged, false));
    m_changes.setFlag(Change::Positions, std::exchange(PositionsChanged, false));
    m_changes.setFlag(Change::Splits, std::exchange(SplitsChanged, false));
    // The set is emptied before the windows are told, so changes that they cause are kept for the
    // next burst.
    if (const Changes changes = std::exchange(m_changes, {}))
        announceChange(changes);
}
