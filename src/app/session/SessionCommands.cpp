#include "SessionCommands.h"

#include "Alert.h"
#include "ClearSession.h"
#include "DatabaseFaults.h"
#include "DebugLog.h"
#include "Dialogs.h"
#include "DisplaySettings.h"
#include "DisplayView.h"
#include "FlagStamps.h"
#include "Guarded.h"
#include "Host.h"
#include "Imports.h"
#include "Job.h"
#include "LapCharts.h"
#include "LapStatistics.h"
#include "MainParts.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Passes.h"
#include "Paths.h"
#include "PrimaryMap.h"
#include "ReplayRemote.h"
#include "Replaying.h"
#include "RunEntries.h"
#include "RunIdentity.h"
#include "SessionClocks.h"
#include "SessionFiles.h"
#include "SessionFlags.h"
#include "SessionStore.h"
#include "SettingsFile.h"
#include "SnapshotLaps.h"
#include "SnapshotLoad.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "TextTools.h"
#include "Track.h"
#include "Turn.h"
#include "WindowKinds.h"

#include <QFileInfo>
#include <QListWidget>
#include <QPushButton>

namespace {

constexpr qint64 LargeDatabase = 5'000'000; ///< bytes: opening it takes more than 10 ms

/// As soon as the run has a name or a result. The name may come later.
bool needsOwnDatabase()
{
    const TSessionInfo &session = SessionRecord;
    const bool isStored = !isStartUpDatabase(SessionDatabase.file());
    if ((isStored && !isUnnamedDatabase(SessionDatabase.file())) || session.SessionCode == u"new")
        return false;
    // Between two runs a server tells the next one's cars under the name of the last.
    const bool isOver = session.RunNumber == SameSession && isRMonitor(session.SessionCode)
        && !isRunOn(session.TrackStatus);
    const bool isNamed = !QStringView(session.EventName).trimmed().isEmpty();
    return (isNamed && !isOver) || (!isStored && hasResults());
}

Outcome copyTablesInMemory(const QString &file)
{
    const bool isCopied =
        guarded("CopyDatabase", [&] { SessionDatabase.copyTo(file, u"temp"_qs); });
    return isCopied ? Outcome{true} : Outcome{false, u"The file can't be written"_qs};
}

} // namespace

/// Opening a database reads all of it for damage. For a large one another thread does that before,
/// while the feed waits.
struct SessionCommands::Check
{
    InputLoop::Pause feedWaits;
    RunFile file;
    int former; ///< the database that the run is in until then
    std::future<bool> isSound;
};

struct SessionCommands::LongWork
{
    InputLoop::Pause feedWaits;
    Host::Step step;
};

SessionCommands::SessionCommands(MainParts &program)
    : m_program(program), m_snapshots(program.input)
{
    MainMenu &menu = program.window.menu;
    menu.mnuNew.onClick = [this] { newSession(); };
    menu.mnuNewDatabase.onClick = [this] { newDatabase(); };
    menu.mnuCopyDatabase.onClick = [this] { copyDatabase(); };
    menu.mnuSaveStream.onClick = [this] { SaveSessionStream(true); };
    menu.mnuFilterSession.onClick = [this] { setSessionFilter(); };
    menu.mnuOptions.onClick = [&menu] {
        const QString filter = SessionFilter.isEmpty() ? u"disabled"_qs : SessionFilter;
        menu.mnuFilterSession.setCaption(u"Filter Session (%1)"_qs.arg(filter));
    };
    menu.mnuValidateTimelines.onClick = [this] { checkTimelines(); };
    menu.mnuRecalculatePasses.onClick = [this] {
        workInTurns([count = std::make_shared<PassCount>()] { return count->step(); });
    };
    menu.mnuPopulateLapData.onClick = [this] {
        RebuildLapChart(false);
        workInTurns([flags = FlagStamping()]() mutable { return flags.step(); });
    };
    menu.mnuLoadTelemetry.onClick = [this] { loadTelemetry(); };
    program.window.sgdSessionStatus->onDoubleClick = [&program](int column, int row) {
        if (row > 0) // the first of the two clicks has switched what the column shows
            program.window.sgdSessionStatus->onClick(column, row);
        SetSessionDuration(column);
    };
}

SessionCommands::~SessionCommands() = default;

// A new session

void SessionCommands::newSession()
{
    if (m_program.live.isWaiting())
        return m_program.live.comeBack();
    if (ReplayState.Active)
        return static_cast<TfrmReplayRemote *>(windowFor(u"frmReplayRemote"_qs))->btnLive->click();
    const QString question = u"The feed is running. Clear the laps that it has told so far? "
                             "During a run, places, best times and stops stay."_qs;
    if (!m_program.feed.isRunning() || CompetitorList.isEmpty()
        || dialogs().ask({.text = question, .proposed = Answer::No}) == Answer::Yes)
        ClearData();
}

void SessionCommands::ClearData()
{
    const InputLoop::Pause feedWaits(m_program.input);
    m_program.stored.leaveRun();
    const std::optional<RunEntries> told =
        m_program.feed.isRunning() ? std::optional<RunEntries>(std::in_place) : std::nullopt;
    const bool wasUnderWay = hasResults();
    ClearSession();
    m_program.stored.feedGoesOn();
    m_program.RMonDecoder.LastRunPacket.clear();
    if (wasUnderWay)
        m_program.input.beginAnew();
    if (told)
        guarded("Keep entries", [&told] { told->giveBack(); });
    sessionCleared();
    m_program.display.UpdateDisplays();
}

void SessionCommands::sessionCleared()
{
    m_program.window.lstAnnouncements->clear();
    m_program.templates.followTrackKind();
    sessionLeft();
}

void SessionCommands::sessionLeft()
{
    m_program.window.showStatus({}); // what the feed announced last was of that session
    m_program.window.sections.sessionCleared();
    announceChange(Change::Cleared);
}

void SessionCommands::UpdateTrackDefinition()
{
    TSessionInfo &session = SessionRecord;
    if (const QString warning = checkControlLines(); !warning.isEmpty()) {
        m_program.window.setWindowTitle(warning);
        DebugLog.write(warning);
    }
    if (session.SessionCode.isEmpty() && session.Series != u"Series")
        session.SessionCode = session.Series + u'_' + session.RunName;
    findOwnDatabase();
    if (!TrackRecord.SectionsStored)
        guarded("SaveTrackToDatabase", [] { SaveTrackToDatabase(); });
}

// Its files

void SessionCommands::findOwnDatabase(bool mustDecide)
{
    constexpr double LongestOpening = 3 / SecondsPerDay; ///< of a feed, until it has told its run
    constexpr double BetweenTries = 2 / SecondsPerDay;
    InputLoop &input = m_program.input;
    const auto decided = qScopeGuard([&] {
        if (mustDecide)
            finishJoining();
    });
    const bool isStored = m_program.live.isWaiting() && !SessionIsReplayed;
    if (isStored || m_check || input.isJoining() || !needsOwnDatabase())
        return m_lockedDatabase.clear();
    if (!m_lockedDatabase.isEmpty() && !mustDecide && std::abs(now() - m_lastTry) < BetweenTries)
        return;
    if (m_unnamedDatabase != SessionDatabase.generation())
        m_unnamedSince = now();
    m_unnamedDatabase = SessionDatabase.generation();
    const std::optional<RunFile> file =
        findRunFile(mustDecide || now() - m_unnamedSince > LongestOpening);
    if (!file)
        return;
    const bool isLocked =
        file->isJoined && !SessionDatabase.isLeaving(file->path) && isLockedByOthers(file->path);
    m_lockedDatabase = isLocked ? file->path : QString();
    m_lastTry = now();
    if (isLocked && !mustDecide)
        return; // the rows go on in the present file until it is joined
    const qint64 size = QFileInfo(file->path).size() + QFileInfo(file->path + u"-wal"_qs).size();
    if (file->isJoined && size >= LargeDatabase)
        checkAhead(*file);
    else
        openRunFile(*file);
}

void SessionCommands::openRunFile(const RunFile &file)
{
    const auto tellLaps = [this] {
        if (SessionLogTable.isOpen() && SessionLogTable.count() > lapsOf(CompetitorList).size())
            host().announce(
                u"Earlier laps of this run are stored: File > Restore Session (Ctrl+R)"_qs);
        m_program.live.tellUnstoredLaps();
    };
    if (file.isJoined && m_program.input.joinRun(file.path, tellLaps))
        return;
    moveSessionDatabase(file);
    if (file.isJoined)
        tellLaps();
}

void SessionCommands::checkAhead(const RunFile &file)
{
    m_check.reset(
        new Check{.feedWaits = InputLoop::Pause(m_program.input),
                  .file = file,
                  .former = SessionDatabase.generation(),
                  .isSound = std::async(std::launch::async, Database::isSound, file.path)});
    host().byAndBy([this] {
        const bool isUnderWay = m_check
            && m_check->isSound.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
        if (!isUnderWay)
            openChecked();
        return isUnderWay;
    });
}

/// What is wrong with a file that isn't sound, opening it tells.
void SessionCommands::openChecked()
{
    const std::unique_ptr<Check> check = std::move(m_check);
    if (!check)
        return;
    if (check->isSound.get())
        SessionDatabase.trust(check->file.path);
    if (check->former == SessionDatabase.generation()) // else the user has cleared it meanwhile
        openRunFile(check->file);
}

void SessionCommands::finishJoining()
{
    guarded("FindOwnDatabase", [this] { openChecked(); });
    m_program.input.finishJoining();
}

void SessionCommands::newDatabase()
{
    finishJoining();
    if (!SessionDatabase.isOpen())
        return;
    const QString file = SessionDatabase.file();
    const QString numbered = freeNumberedFile(file);
    SessionDatabase.commit();
    SessionDatabase.close();
    OpenSessionDatabase(Database::moveFile(file, numbered) ? file : numbered, true);
    storeEntries(); // some feeds tell the run and its cars only once
}

void SessionCommands::copyDatabase()
{
    const QFileInfo database(SessionDatabase.file());
    const QString file = dialogs().saveFile(
        {.title = u"Save Session Database"_qs,
         .filter = DatabaseFilter,
         .name = u"%1_%2.abs"_qs.arg(database.fileName(),
                                     formatDateTime(u"yyyy_MM_dd_hh-mm-ss"_qs, now())),
         .folder = database.path(),
         .extension = u".abs"_qs,
         .isForDatabase = true});
    if (file.isEmpty())
        return;
    const auto tell = [this, file](const Outcome &copied) {
        if (!copied)
            return dialogs().message(u"Database NOT copied to %1: %2"_qs.arg(file, copied.reason));
        m_program.window.addAnnouncement(u"Database copied to %1 @ %2"_qs.arg(file, dateAndTime()));
    };
    CommitSession();
    if (areSessionTablesInMemory()) // no other thread can read them
        return tell(copyTablesInMemory(file));
    runJob(
        &m_program.window,
        [source = SessionDatabase.file(), file] { return Database::copyFile(source, file); }, tell);
}

void SessionCommands::SaveSessionStream(bool asksForFile)
{
    const QString file = asksForFile ? dialogs().saveFile(sessionFileRequest(u"Save Session"_qs))
                                     : sessionSnapshotFile();
    if (file.isEmpty() || SessionLoad::isRunning() || SnapshotLoad::isRebuilding()) // half a one
        return;
    finishWork();
    const auto saved = std::make_shared<std::promise<Outcome>>();
    const auto former = std::exchange(m_saved, saved->get_future().share());
    const SnapshotLaps laps = asksForFile ? SnapshotLaps() : lapsOf(CompetitorList);
    const std::shared_ptr<DeflatingDevice> snapshot = m_snapshots.take();
    const auto write = [=] {
        if (former.valid())
            former.wait(); // a later one replaces an earlier one, not the other way round
        const WrittenSnapshot written = asksForFile
            ? WrittenSnapshot{file, writeSnapshotFile(file, *snapshot)}
            : keepSnapshot(file, laps, *snapshot);
        saved->set_value(written.outcome);
        return written;
    };
    const auto tell = [this, start = now(), snapshot](const WrittenSnapshot &written) {
        m_program.input.SessionNeedsSaving |= !written.outcome;
        const QString error = snapshot->isBroken() ? u"ERROR"_qs : u"COMPRESS ERROR"_qs;
        const QString result =
            written.outcome ? u"Session Saved"_qs : error + u": Session NOT Saved"_qs;
        m_program.window.addAnnouncement(
            u"%1 %2 (%3) @ %4"_qs.arg(result, written.file, secondsSince(start), dateAndTime()));
    };
    runJob(&m_program.window, write, tell);
    m_program.input.SessionNeedsSaving = false;
}

void SessionCommands::workInTurns(Host::Step step)
{
    finishWork();
    m_work.reset(new LongWork{InputLoop::Pause(m_program.input), std::move(step)});
    host().byAndBy([this] { return work(); });
}

bool SessionCommands::work()
{
    bool isUnderWay = false;
    if (m_work)
        guarded("LongWork", [&] { isUnderWay = takeTurn(m_work->step); });
    if (isUnderWay)
        return true;
    if (std::exchange(m_work, nullptr))
        announceInTurn(Change::Laps | Change::Positions | Change::Lines);
    return false;
}

void SessionCommands::finishWork()
{
    while (work()) {
    }
}

void SessionCommands::finishSaving()
{
    finishWork();
    m_snapshots.finish();
}

Outcome SessionCommands::savedOutcome()
{
    Outcome outcome{true};
    if (m_saved.valid() && !guarded("SaveSession", [&] { outcome = m_saved.get(); }))
        outcome = {};
    return outcome;
}

void SessionCommands::showSession()
{
    guarded("RestoreSession", [this] {
        UpdateTrackDefinition();
        if (TCompetitorInfo *leader = liveLeader())
            UpdateDisplaySnapshot(*leader);
    });
    m_program.display.UpdateDisplays();
    announceInTurn(Change::Laps | Change::Positions | Change::Splits | Change::Lines
                   | Change::Classes | Change::Track);
}

// The feed and what was made of it

void SessionCommands::setSessionFilter()
{
    const QString prompt = u"Only process data for session (clear to disable filter):"_qs;
    QString filter = SessionFilter;
    if (dialogs().inputQuery(u"Session Filter"_qs, prompt, filter))
        SetSessionCode(filter);
}

void SessionCommands::SetSessionCode(const QString &filter)
{
    SessionFilter = filter.toUpper();
    SettingsFile settings(OwnSettingsFile());
    const QString question = u"Save SessionFilter (restore filter between sessions)?"_qs;
    if (SessionFilter.contains(u'*') && dialogs().ask({question}) == Answer::Yes)
        settings.setText(u"TimeGear"_qs, u"SessionFilter"_qs, SessionFilter);
    else
        settings.deleteKey(u"TimeGear"_qs, u"SessionFilter"_qs);
    settings.update();
}

void SessionCommands::checkTimelines()
{
    TTimeGear &decoder = m_program.TimeGearDecoder;
    decoder.InputFilters[TTimeGear::MonitorTimelines].checked =
        m_program.window.menu.mnuValidateTimelines.isChecked();
    const qint32 start = SessionRecord.StartTimeOfDay;
    if (start <= 0)
        return;
    const TCompetitorInfo *leader = liveLeader();
    if (isRace() || (leader && leader->Laps > 0))
        decoder.ValidateTimelines(0);
    decoder.ValidateTimelines(start);
}

void SessionCommands::loadTelemetry()
{
    const QString name = dialogs().openFile({.title = u"Load Telemetry"_qs});
    const DateTime start = now();
    QFile file(name);
    if (name.isEmpty())
        return;
    if (!file.open(QIODevice::ReadOnly))
        return dialogs().message(u"Could not open %1: %2"_qs.arg(name, file.errorString()));
    const int cars = LoadTelemetryLog(file);
    m_program.window.addAnnouncement(u"Session Telemetry Loaded %1 (%2) @ %3, %4 of %5 cars"_qs.arg(
        name, secondsSince(start), dateAndTime(), QString::number(cars),
        QString::number(CompetitorList.size())));
    m_program.options.setTeamCar();
}
