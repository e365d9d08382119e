#include "SessionCommands.h"

#include "Alert.h"
#include "ClearSession.h"
#include "DebugLog.h"
#include "Dialogs.h"
#include "DisplaySettings.h"
#include "DisplayView.h"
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
#include "Replaying.h"
#include "SessionClocks.h"
#include "SessionFiles.h"
#include "SessionFlags.h"
#include "SessionStore.h"
#include "SettingsFile.h"
#include "SnapshotLoad.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "TextTools.h"
#include "Track.h"
#include "WindowKinds.h"

#include <QFileInfo>
#include <QListWidget>

namespace {

const QString DatabaseFilter = u"Database|*.abs|All Files|*.*"_qs;
constexpr qint64 LargeDatabase = 5'000'000; ///< bytes: opening it takes more than 10 ms

bool needsOwnDatabase()
{
    const QString &code = SessionRecord.SessionCode;
    // Between two runs a server tells the next one's cars under the name of the last.
    const bool isOver =
        SessionRecord.RunNumber == SameSession && QFileInfo::exists(sessionDatabaseFile());
    return !code.isEmpty() && code != u"new" && !isOver
        && QFileInfo(SessionDatabase.file()).fileName() == StartUpDatabase();
}

bool hasRealSession()
{
    return !SessionIsReplayed && !CompetitorList.isEmpty();
}

void storeSession(bool EmptyTables)
{
    if (needsOwnDatabase())
        moveSessionDatabase(sessionDatabaseFile(), EmptyTables);
    if (!TrackRecord.SectionsStored)
        guarded("SaveTrackToDatabase", [] { SaveTrackToDatabase(); });
}

Outcome copyTablesInMemory(const QString &file)
{
    const bool isCopied =
        guarded("CopyDatabase", [&] { SessionDatabase.copyTo(file, u"temp"_qs); });
    return isCopied ? Outcome{true} : Outcome{false, u"The file can't be written"_qs};
}

} // namespace

/// What an imported session has taken the place of.
struct SessionCommands::Import
{
    TSessionInfo session; ///< cleared: a feed need not tell its run, time unit and track again
    double trackLength;
    QString liveDatabase; ///< the run that the feed's lines go on with
    std::optional<InputLoop::Pause> feedWaits;
};

SessionCommands::SessionCommands(MainParts &program)
    : m_program(program), m_snapshots(program.input)
{
    MainMenu &menu = program.window.menu;
    menu.mnuNew.onClick = [this] { m_import ? leaveImport() : ClearData(); };
    menu.mnuNewDatabase.onClick = [this] { newDatabase(); };
    menu.mnuCopyDatabase.onClick = [this] { copyDatabase(); };
    menu.mnuRestoreSession.onClick = [this] { restoreSession(); };
    menu.mnuRestoreSession.hint = u"Restore stints and pit stops"_qs;
    menu.mnuSaveStream.onClick = [this] { SaveSessionStream(true); };
    menu.mnuFilterSession.onClick = [this] { setSessionFilter(); };
    menu.mnuOptions.onClick = [&menu] {
        const QString filter = SessionFilter.isEmpty() ? u"disabled"_qs : SessionFilter;
        menu.mnuFilterSession.setCaption(u"Filter Session (%1)"_qs.arg(filter));
    };
    menu.mnuValidateTimelines.onClick = [this] { validateTimelines(); };
    menu.mnuRecalculatePasses.onClick = [] {
        RecalculatePasses();
        announceChange(Change::Laps | Change::Positions | Change::Lines);
    };
    menu.mnuPopulateLapData.onClick = [] {
        RebuildLapChart(false);
        ApplyFlagPeriodsToCrossings();
        announceChange(Change::Laps | Change::Positions | Change::Lines);
    };
    menu.mnuLoadTelemetry.onClick = [this] { loadTelemetry(); };
    program.window.sgdSessionStatus->onDoubleClick = [](int column, int) {
        SetSessionDuration(column);
    };
    QObject::connect(&m_restoring, &QTimer::timeout, [this] { continueRestore(); });
}

SessionCommands::~SessionCommands() = default;

// A new session

void SessionCommands::ClearData()
{
    const InputLoop::Pause feedWaits(m_program.input);
    forgetImport();
    m_program.RMonDecoder.LastRunPacket.clear();
    ClearSession();
    sessionCleared();
    m_program.display.UpdateDisplays();
}

void SessionCommands::sessionCleared()
{
    TfrmMain &window = m_program.window;
    window.lstAnnouncements->clear();
    window.sections.sessionCleared();
    window.menu.mnuOverRideAverageLaptime.setCaption(u"OverRide Average Laptime"_qs);
    m_program.templates.followTrackKind();
    announceChange(Change::Cleared);
}

void SessionCommands::UpdateTrackDefinition(bool EmptyTables)
{
    TSessionInfo &session = SessionRecord;
    EmptyTables |= SessionIsReplayed; // an earlier replay may have left its rows
    if (const QString warning = checkControlLines(); !warning.isEmpty()) {
        m_program.window.setWindowTitle(warning);
        DebugLog.write(warning);
    }
    if (session.SessionCode.isEmpty() && session.Series != u"Series")
        session.SessionCode = session.Series + u'_' + session.RunName;
    // After a restart in a long race its file is there already.
    const QString file = sessionDatabaseFile();
    if (needsOwnDatabase() && !EmptyTables && QFileInfo(file).size() > LargeDatabase)
        checkAhead(file, [file] {
            if (file == sessionDatabaseFile()) // else the user has cleared it meanwhile
                storeSession(false);
        });
    else
        storeSession(EmptyTables);
}

// Its files

/// Opening a database reads all of it for damage. A job does that before, while the feed waits.
/// What is wrong with a file that isn't sound, opening it tells.
void SessionCommands::checkAhead(const QString &file, const std::function<void()> &open)
{
    const auto feedWaits = m_checks.emplace(m_checks.end(), m_program.input);
    runJob(
        &m_program.window, [file] { return Database::isSound(file); },
        [this, feedWaits, file, open](bool isSound) {
            m_checks.erase(feedWaits);
            if (isSound)
                SessionDatabase.trust(file);
            open();
        });
}

void SessionCommands::newDatabase()
{
    if (!SessionDatabase.isOpen())
        return;
    const QString file = SessionDatabase.file();
    const QString numbered = freeNumberedFile(file);
    SessionDatabase.commit();
    SessionDatabase.close();
    OpenSessionDatabase(Database::moveFile(file, numbered) ? file : numbered, true);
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
         .extension = u".abs"_qs});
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
    if (file.isEmpty() || m_restore || SnapshotLoad::isRebuilding()) // half a session
        return;
    const auto tell = [this, file, start = now()](const Outcome &written) {
        m_program.input.SessionNeedsSaving |= !written;
        const QString result =
            written ? u"Session Saved"_qs : written.reason + u": Session NOT Saved"_qs;
        m_program.window.addAnnouncement(
            u"%1 %2 (%3) @ %4"_qs.arg(result, file, secondsSince(start), dateAndTime()));
    };
    m_snapshots.take([this, file, tell](std::shared_ptr<ByteQueue> bytes) {
        if (!bytes)
            return tell({false, u"ERROR"_qs});
        const auto write = [file, bytes] {
            const Outcome written = writeSnapshotFile(file, *bytes);
            return written ? written : Outcome{false, u"COMPRESS ERROR"_qs};
        };
        runJob(&m_program.window, write, tell);
    });
    m_program.input.SessionNeedsSaving = false;
}

void SessionCommands::finishSaving()
{
    m_snapshots.finish();
}

// Another session in the place of this one

void SessionCommands::beginReplay(bool keepsSession)
{
    if (keepsSession) {
        const bool isReal = hasRealSession();
        forgetImport();
        SessionIsReplayed = true;
        m_program.RMonDecoder.forgetNextRun();
        if (isReal && SessionDatabase.isOpen())
            goOnInCopy(sparingRealSession(SessionDatabase.file()));
        return;
    }
    // A log is decoded as by a program that has just started.
    m_program.RMonDecoder.forgetFeed();
    m_program.TimeGearDecoder.forgetFeed();
    TSessionInfo &session = SessionRecord;
    session.RunNumber = 0;
    session.EventName = session.RunName = session.RunType = session.Series = QString();
    keepDatabase();
    ClearData();
    m_program.RMonDecoder.ToggleFilters(TRMON::LapRank); // results may come before the run's name
}

/// The lines wait until the rows so far are in that file. If they can't be, it begins empty.
void SessionCommands::goOnInCopy(const QString &copy)
{
    if (areSessionTablesInMemory()) // no other thread can read them
        return moveSessionDatabase(copy, true);
    CommitSession();
    const auto feedWaits = m_checks.emplace(m_checks.end(), m_program.input);
    runJob(
        &m_program.window,
        [file = SessionDatabase.file(), copy] { return Database::copyFile(file, copy); },
        [this, feedWaits, copy, database = SessionDatabase.generation()](const Outcome &copied) {
            m_checks.erase(feedWaits);
            if (database != SessionDatabase.generation()) // the user has cleared the session
                return;
            if (copied)
                SessionDatabase.trust(copy);
            OpenSessionDatabase(copy, !copied);
        });
}

void SessionCommands::endReplay()
{
    m_program.RMonDecoder.forgetNextRun();
    m_program.input.rejoinFeed();
}

void SessionCommands::beginImport(const QString &name)
{
    if (!CompetitorList.isEmpty() && m_program.input.SessionNeedsSaving)
        SaveSessionStream();
    beginReplacing();
    const QString former = keepDatabase();
    std::unique_ptr<Import> import = std::move(m_import); // one may follow another
    ClearData();
    if (!import) {
        import.reset(new Import{SessionRecord, TrackRecord.TrackLength});
        if (m_program.feed.isRunning()) {
            import->feedWaits.emplace(m_program.input);
            import->liveDatabase = areSessionTablesInMemory() ? QString() : former;
        }
    }
    m_import = std::move(import);
    const QString file = folderPath(DatabaseFolder) + MakeSafeName(name + u"_CSV.abs"_qs);
    OpenSessionDatabase(QFileInfo::exists(file) ? freeNumberedFile(file) : file, true);
}

void SessionCommands::endImport(bool isWhole)
{
    enableCommands(true);
    if (!isWhole)
        return leaveImport();
    m_program.options.setTeamCar();
    showOtherSession();
}

void SessionCommands::leaveImport()
{
    const std::unique_ptr<Import> import = std::move(m_import);
    if (!import)
        return;
    SessionRecord = import->session;
    TrackRecord.TrackLength = import->trackLength;
    ClearData();
    if (import->liveDatabase.isEmpty())
        return;
    m_restore.emplace(m_program.input);
    enableCommands(false);
    checkAhead(import->liveDatabase, [this, file = import->liveDatabase] { beginRestore(file); });
}

/// Another session takes the place of an imported one. The run of the lines that wait is not new.
void SessionCommands::forgetImport()
{
    if (std::exchange(m_import, nullptr))
        m_program.input.rejoinFeed();
}

/// Where the session in memory stays stored when it is cleared; empty when it is no real one.
QString SessionCommands::keepDatabase()
{
    if (!hasRealSession() || !SessionDatabase.isOpen())
        return {};
    const QString file = SessionDatabase.file();
    if (QFileInfo(file).fileName() != StartUpDatabase())
        return file;
    const QString numbered = freeNumberedFile(file);
    newDatabase(); // it never got a file of its own, and this one is about to be emptied
    return QFileInfo::exists(numbered) ? numbered : QString();
}

void SessionCommands::beginReplacing()
{
    finishSaving();
    m_program.playback.ClosePlaybackFile();
    enableCommands(false);
}

void SessionCommands::adoptSnapshot(const std::function<void()> &done)
{
    forgetImport();
    SessionIsReplayed = false;
    const QString file = sessionDatabaseFile();
    const bool isOpen =
        SessionDatabase.isOpen() && QFileInfo(file) == QFileInfo(SessionDatabase.file());
    const auto adopt = [=, this] {
        guarded("LoadSessionSnapshot", [&] {
            CommitSession();
            if (!isOpen)
                OpenSessionDatabase(file, false);
            SaveStints(false);
            m_program.options.setTeamCar();
        });
        showOtherSession();
        done();
    };
    if (isOpen)
        adopt();
    else
        checkAhead(file, adopt);
}

void SessionCommands::showOtherSession()
{
    // The feed's run may be another one. Between two runs its records go on waiting for the next.
    if (TRMON &decoder = m_program.RMonDecoder; decoder.RunNr != SameSession)
        decoder.LastRunPacket.clear();
    m_program.RMonDecoder.sessionReplaced();
    m_program.TimeGearDecoder.sessionReplaced();
    guarded("RestoreSession", [this] {
        UpdateTrackDefinition(false);
        if (LiveOrder.size() > 1 && CompetitorList.has(LiveOrder[1].Index))
            UpdateDisplaySnapshot(CompetitorList[LiveOrder[1].Index]);
    });
    m_program.display.UpdateDisplays();
    announceInTurn(Change::Laps | Change::Positions | Change::Splits | Change::Lines
                   | Change::Classes | Change::Track);
}

// A stored session

void SessionCommands::restoreSession(bool HideProgressForm)
{
    m_restore.emplace(m_program.input);
    enableCommands(false);
    TfrmAlert &alert = TfrmAlert::instance();
    alert.HideAlert();
    const QString file = dialogs().openFile({.title = u"Open Session to load"_qs,
                                             .filter = DatabaseFilter,
                                             .folder = DatabaseLoadFolder});
    if (file.isEmpty())
        return endRestore();

    beginReplacing();
    m_program.window.setCursor(Qt::WaitCursor);
    alert.setColor(White);
    alert.AlertText =
        u"Loading Session \r\n"_qs + QFileInfo(file).completeBaseName().replace(u'_', u' ');
    alert.setVisible(!HideProgressForm);
    m_program.window.setWindowTitle(u"Restoring Session "_qs + file);
    checkAhead(file, [this, file] { beginRestore(file); });
}

void SessionCommands::beginRestore(const QString &file)
{
    bool isOpen = false;
    guarded("OpenSessionDatabase", [&] {
        CommitSession();
        isOpen = OpenSessionDatabase(file, false, DatabaseFileKind::Chosen);
    });
    if (!isOpen)
        return endRestore();
    forgetImport();
    SessionIsReplayed = false;
    m_restore->load.emplace();
    m_restoring.start(0);
}

void SessionCommands::reloadFromDatabase(std::function<void(const Outcome &)> done, DateTime start)
{
    if (!SessionDatabase.isOpen() || SessionInfoTable.count() == 0)
        return done({false, u"It holds no session."_qs});
    beginReplacing();
    m_restore.emplace(m_program.input);
    m_restore->done = std::move(done);
    m_restore->load.emplace(start);
    m_restoring.start(0);
}

void SessionCommands::continueRestore()
{
    bool isUnderWay = false;
    const bool isSound =
        guarded("LoadSessionFromDatabase", [&] { isUnderWay = m_restore->load->step(); });
    if (m_restore->load->hasLaps()) // the caption tells the rest
        TfrmAlert::instance().HideAlert();
    if (isUnderWay)
        return;
    m_restoring.stop();
    const auto done = m_restore->done;
    endRestore();
    showOtherSession();
    if (done)
        done({isSound, u"A part of it can't be read."_qs});
    else if (!isSound)
        m_program.window.addAnnouncement(u"Session NOT restored completely: "_qs
                                         + SessionDatabase.file());
}

void SessionCommands::endRestore()
{
    m_restore.reset();
    TfrmAlert::instance().HideAlert();
    m_program.window.unsetCursor();
    enableCommands(true);
}

void SessionCommands::enableCommands(bool enabled)
{
    MainMenu &menu = m_program.window.menu;
    for (MenuItem *item :
         {&menu.mnuNew, &menu.mnuNewDatabase, &menu.mnuCopyDatabase, &menu.mnuRestoreSession,
          &menu.mnuSaveStream, &menu.mnuPopulateLapData, &menu.mnuRecalculatePasses,
          &menu.mnuLoadSettings, &menu.mnuGetSession, &menu.mnuLoadStream, &menu.mnuLoadFile,
          &menu.mnuSaveCSV, &menu.mnuImport})
        item->setEnabled(enabled);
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

void SessionCommands::validateTimelines()
{
    TTimeGear &decoder = m_program.TimeGearDecoder;
    decoder.InputFilters[TTimeGear::MonitorTimelines].checked =
        m_program.window.menu.mnuValidateTimelines.isChecked();
    const qint32 start = SessionRecord.StartTimeOfDay;
    const bool hasLeader = LiveOrder.size() > 1 && CompetitorList.has(LiveOrder[1].Index);
    if (start <= 0)
        return;
    if (isRace() || (hasLeader && CompetitorList[LiveOrder[1].Index].Laps > 0))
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
