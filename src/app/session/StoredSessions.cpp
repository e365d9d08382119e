#include "StoredSessions.h"

#include "Alert.h"
#include "ClearSession.h"
#include "CrossingLog.h"
#include "Dialogs.h"
#include "DisplaySettings.h"
#include "FlagPeriods.h"
#include "Host.h"
#include "Imports.h"
#include "Job.h"
#include "LapLog.h"
#include "LineBuffer.h"
#include "MainParts.h"
#include "MissingDatabase.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "Replaying.h"
#include "ResultRows.h"
#include "SessionFiles.h"
#include "SessionFlags.h"
#include "SessionStore.h"
#include "SnapshotLaps.h"
#include "TextLiterals.h"
#include "TextTools.h"

#include <QFileInfo>

namespace {

const QString PartEnding = u".part"_qs; ///< of a database that is being written

bool isSameFile(const QString &one, const QString &other)
{
    return QFileInfo(one) == QFileInfo(other);
}

/// Else the database has laps from an earlier start of the program.
bool areAllLapsInMemory()
{
    if (!SessionLogTable.isOpen())
        return false;
    Query stored =
        SessionDatabase.query(u"SELECT count(*) FROM SessionLog WHERE Laps > 0 AND LapTime > 0"_qs);
    return stored.next() && stored.integer(0) <= lapsOf(CompetitorList).size();
}

/// Of a snapshot that was taken earlier.
bool isFileAhead()
{
    bool isAhead = false;
    guarded("CompareSnapshot",
            [&isAhead] { isAhead = SessionLogTable.isOpen() && !areAllLapsInMemory(); });
    return isAhead;
}

} // namespace

/// Stores a session that lies only in memory, in steps: a day has a million sections and crossings.
/// Their logs get their indexes at the end.
class StoredSessions::SessionWriter
{
public:
    explicit SessionWriter(bool lacksResults = true) : m_hasResults(!lacksResults) {}
    bool step()
    {
        if (std::exchange(m_hasResults, true)) {
            const bool isUnderWay = m_laps.step() || m_crossings.step();
            if (!isUnderWay)
                CreateLogIndexes();
            return isUnderWay;
        }
        ImportSessionTables();
        SaveStints(false);
        storeFlagPeriodsInPlace();
        if (SectionLogTable.isOpen() && SectionLogTable.count() + LineCrossingLogTable.count() == 0)
            DropLogIndexes();
        else
            CreateLogIndexes(); // one that failed half-way has left them out
        return true;
    }

private:
    bool m_hasResults;
    LapLogWriter m_laps;
    CrossingLogWriter m_crossings;
};

StoredSessions::StoredSessions(MainParts &program) : m_program(program)
{
    MainMenu &menu = program.window.menu;
    menu.mnuRestoreSession.onClick = [this] { restoreSession(); };
    menu.mnuRestoreSession.hint = u"Restore stints and pit stops"_qs;
    QObject::connect(&m_restoring, &QTimer::timeout, [this] { continueRestore(); });
}

StoredSessions::~StoredSessions() = default;

void StoredSessions::beginReplacing()
{
    m_program.session.finishJoining();
    m_program.session.finishSaving();
    m_program.playback.ClosePlaybackFile();
    setReplacing(true);
}

void StoredSessions::setReplacing(bool isReplacing)
{
    m_isReplacing = isReplacing;
    MainMenu &menu = m_program.window.menu;
    for (MenuItem *item :
         {&menu.mnuNew, &menu.mnuNewDatabase, &menu.mnuCopyDatabase, &menu.mnuRestoreSession,
          &menu.mnuSaveStream, &menu.mnuPopulateLapData, &menu.mnuRecalculatePasses,
          &menu.mnuLoadSettings, &menu.mnuGetSession, &menu.mnuLoadStream, &menu.mnuLoadFile,
          &menu.mnuSaveCSV, &menu.mnuImport})
        item->setEnabled(!isReplacing);
}

void StoredSessions::feedGoesOn()
{
    if (m_program.live.isWaiting())
        return;
    m_program.RMonDecoder.sessionReplaced(InputBuffer);
    m_program.TimeGearDecoder.sessionReplaced(InputBuffer);
}

void StoredSessions::showSession()
{
    feedGoesOn();
    m_program.session.showSession();
    if (!m_program.feed.isRunning()) // else the windows stay as they are for the live run
        m_program.input.sessionShown();
}

// From a database

void StoredSessions::restoreSession(bool HideProgressForm)
{
    TfrmAlert &alert = TfrmAlert::instance();
    alert.HideAlert();
    // After a restart in mid-race it has the earlier laps.
    const QString run = m_program.live.databaseFile();
    const QString file = dialogs().openFile({.title = u"Open Session to load"_qs,
                                             .filter = DatabaseFilter,
                                             .name = isStartUpDatabase(run) ? QString() : run,
                                             .folder = DatabaseLoadFolder,
                                             .isForDatabase = true});
    if (file.isEmpty())
        return;

    m_restore.emplace(m_program.input);
    beginReplacing();
    m_program.window.setCursor(Qt::WaitCursor);
    alert.setColor(White);
    alert.AlertText =
        u"Loading Session \r\n"_qs + QFileInfo(file).completeBaseName().replace(u'_', u' ');
    alert.setVisible(!HideProgressForm);
    m_program.window.setWindowTitle(u"Restoring Session "_qs + file);
    if (isSameFile(file, m_program.live.databaseFile())) {
        m_program.live.comeBack();
        return load();
    }
    runJob(
        &m_program.window, [file] { return examineDatabase(file); },
        [this, file](const StoredRun &stored) {
            // The feed must not wait for ever, as for a full disk.
            if (!guarded("RestoreSession", [&] { beginRestore(file, stored); }))
                endRestore();
        });
}

void StoredSessions::beginRestore(const QString &file, const StoredRun &stored)
{
    if (!stored.run) {
        host().message(u"Could not open database %1: %2"_qs.arg(file, stored.reason));
        return endRestore();
    }
    LiveRun &live = m_program.live;
    const bool isLive = isSameRun(*stored.run, live.identity());
    if (isLive)
        live.comeBack();
    SessionDatabase.trust(file);
    const int laps = SessionLogTable.isOpen() ? SessionLogTable.count() : 0; // on a full disk
    const bool isFuller = !areSessionTablesInMemory() && stored.laps > laps;
    if (isLive && isFuller) { // it has what an earlier start stored
        if (m_program.input.joinRun(file, [this] { load(); }))
            return;
        moveSessionDatabase({file, true});
        return load();
    }
    live.makeWay(u"Restored session"_qs);
    if (OpenSessionDatabase(file, false, DatabaseFileKind::Chosen))
        return load();
    live.comeBack();
    endRestore();
}

void StoredSessions::reloadFromDatabase(std::function<void(const Outcome &)> done, DateTime start)
{
    CommitSession(); // an error ends it here, when nothing waits yet
    const auto stored = SessionDatabase.isOpen() ? RunIdentity::in(SessionDatabase, start)
                                                 : std::optional<RunIdentity>();
    if (!stored)
        return done({false, u"It holds no session."_qs});
    beginReplacing();
    m_restore.emplace(m_program.input);
    m_restore->done = std::move(done);
    if (m_program.live.isWaiting() || isSameRun(*stored, m_program.live.identity()))
        return load(start);
    // The live run goes on in this file. Of the other one a copy is shown.
    const QString file = SessionDatabase.file();
    const QString copy = changeExtension(file, u"_copy.abs"_qs);
    runJob(
        &m_program.window, [=] { return Database::copyFile(file, copy); },
        [this, copy, start](const Outcome &copied) {
            if (copied) {
                m_program.live.makeWay(u"Stored session"_qs);
                SessionDatabase.trust(copy);
                OpenSessionDatabase(copy, false);
                return load(start);
            }
            const auto tell = std::move(m_restore->done);
            endRestore();
            tell(copied);
        });
}

void StoredSessions::load(DateTime start)
{
    m_restore->load.emplace(start);
    m_restoring.start(0);
}

void StoredSessions::continueRestore()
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
    showSession();
    m_program.live.tellUnstoredLaps();
    if (done)
        done({isSound, u"A part of it can't be read."_qs});
    else if (!isSound)
        m_program.window.addAnnouncement(u"Session NOT restored completely: "_qs
                                         + SessionDatabase.file());
}

void StoredSessions::finishRestore()
{
    m_program.session.finishJoining();
    while (writeSnapshot()) {
    }
    m_restoring.stop();
    if (!m_restore || !m_restore->load)
        return;
    guarded("LoadSessionFromDatabase", [this] {
        while (!m_program.live.isWaiting() && m_restore->load->step()) {
        }
    });
    m_restore->load.reset();
}

void StoredSessions::endRestore()
{
    m_restore.reset();
    TfrmAlert::instance().HideAlert();
    m_program.window.unsetCursor();
    endReplacing();
}

// From a snapshot

Outcome StoredSessions::beginSnapshot(const SnapshotParts &parts, const SnapshotOrigin &origin)
{
    constexpr double Slack = 5 / SecondsPerDay; ///< the other copy may be a moment behind
    LiveRun &live = m_program.live;
    RunIdentity run = RunIdentity::of(parts.session);
    run.noted = origin.taken;
    m_isOtherRun = true;
    if (isSameRun(run, live.identity())) {
        live.comeBack();
        const SnapshotLaps told = lapsOf(parts.cars), own = lapsOf(CompetitorList);
        // Behind the safety car, or under a red flag, minutes pass without a lap.
        const bool isOlder = run.moment > 0 && run.moment + Slack < SessionRecord.CurrentDateTime;
        m_isOtherRun = told.size() < own.size() || (told.size() == own.size() && isOlder);
        if (m_isOtherRun && m_program.feed.isRunning())
            return {false,
                    u"It knows less of this run (%1 laps until %2, not %3 until %4)"_qs.arg(
                        QString::number(told.size()), parts.session.TimeOfDayText,
                        QString::number(own.size()), SessionRecord.TimeOfDayText)};
        guarded("BeginSnapshot", [&] {
            if (!m_isOtherRun && holdsAll(told, own) && areAllLapsInMemory())
                m_outdoneDatabase = SessionDatabase.file();
        });
    } else if (origin.isOfFeed) { // the next run, which no line has begun here
        live.comeBack();
        m_program.session.ClearData();
        return {true};
    }
    if (m_isOtherRun)
        live.makeWay(u"Loaded session"_qs);
    return {true};
}

void StoredSessions::snapshotFailed()
{
    m_outdoneDatabase.clear();
    if (std::exchange(m_isOtherRun, false))
        m_program.live.comeBack();
}

void StoredSessions::adoptSnapshot(const std::function<void()> &done)
{
    bool isStored = false;
    guarded("LoadSessionSnapshot", [&] {
        const bool isOtherRun = std::exchange(m_isOtherRun, false);
        isStored = (isOtherRun || !m_outdoneDatabase.isEmpty()) && openDatabaseOfSnapshot();
        m_program.options.setTeamCar();
    });
    m_isUnnamed = true;
    if (!isStored)
        m_writer = std::make_unique<SessionWriter>();
    host().byAndBy([=, this] {
        if (SessionDatabase.isWritingBack() || writeSnapshot())
            return true;
        if (!m_program.live.isWaiting() && isFileAhead()) {
            ClearModel();
            m_restore.emplace(m_program.input);
            m_restore->done = [done](const Outcome &) { done(); };
            load();
            return false;
        }
        showSession();
        done();
        return false;
    });
}

/// A step; false when all is written.
bool StoredSessions::writeSnapshot()
{
    if (!m_writer) {
        if (!std::exchange(m_isUnnamed, false))
            return false;
        guarded("Name database", [this] { nameDatabase(); });
        return true;
    }
    bool isUnderWay = false;
    isIncomplete |= !guarded("StoreSession", [&] { isUnderWay = m_writer->step(); });
    if (!isUnderWay)
        m_writer.reset();
    return true;
}

/// The new database is whole, and gets its name. A copy that has joined late knows only parts of
/// laps, stints and flag periods, and may not have known the run's name when it began its file.
/// That goes now.
void StoredSessions::nameDatabase()
{
    const QString outdone = std::exchange(m_outdoneDatabase, {});
    const QString file = SessionDatabase.file();
    if (isIncomplete)
        return;
    const bool isLeft = !outdone.isEmpty() && !isSameFile(file, outdone);
    const bool isReplaced =
        isLeft && !areSessionTablesInMemory() && isSameFile(outdone, sessionDatabaseFile());
    QStringList names;
    if (file.endsWith(PartEnding))
        names += file.chopped(PartEnding.size());
    if (isReplaced)
        names += outdone;
    if (!names.isEmpty()) {
        CommitSession();
        SessionDatabase.close();
        QString named = file;
        for (const QString &name : names)
            if (Database::moveFile(named, name))
                named = name;
        SessionDatabase.trust(named);
        OpenSessionDatabase(named, false);
    }
    if (isLeft && !isReplaced)
        SessionDatabase.discard(outdone);
}

/// True when it has the whole run already: another session's file stays as it is. A new one gets
/// its name when it is whole. If the program died before, the live run would go on in it.
bool StoredSessions::openDatabaseOfSnapshot()
{
    const RunFile file = *findRunFile(true);
    const bool isPart = !file.isJoined && !DatabaseInMemory;
    OpenSessionDatabase(isPart ? file.path + PartEnding : file.path, !file.isJoined);
    return file.isJoined && SessionLogTable.isOpen()
        && SessionLogTable.count() >= lapsOf(CompetitorList).size();
}

// Into a database that couldn't be made before

/// False when nothing is missing in it, or it still can't be made.
bool StoredSessions::reopenDatabase(bool mustDecide)
{
    const QString file = SessionDatabase.file();
    if (!m_program.live.isWaiting() && leaveLostDatabase())
        host().announce(
            u"The database %1 was deleted or moved away. It is written anew."_qs.arg(file));
    const bool isMissing = !missingSessionDatabase().isEmpty();
    isIncomplete |= isMissing;
    if (!isIncomplete)
        return areLogsIncomplete() && !areRowsUnwritten();
    if (isMissing && !reopenSessionDatabase())
        return false;
    guarded("FindOwnDatabase", [=, this] { m_program.session.findOwnDatabase(mustDecide); });
    return true;
}

void StoredSessions::completeDatabase()
{
    constexpr double BetweenTries = 3 / SecondsPerDay;
    if (m_program.input.isPaused() || std::abs(now() - m_lastTry) < BetweenTries)
        return;
    m_lastTry = now();
    if (!m_program.session.lockedDatabase().isEmpty())
        guarded("FindOwnDatabase", [this] { m_program.session.findOwnDatabase(); });
    writeRowsAgain(); // the feed may be silent
    if (!reopenDatabase(false) || m_program.input.isPaused()) // the run joins its file first
        return;
    host().byAndBy([this, file = SessionDatabase.generation(),
                    writer = std::make_shared<SessionWriter>(isIncomplete),
                    feedWaits = std::make_shared<InputLoop::Pause>(m_program.input)] {
        if (file != SessionDatabase.generation()) // another session has taken its place
            return false;
        if (SessionDatabase.isWritingBack())
            return true;
        bool isUnderWay = false;
        const bool isSound = guarded("StoreSession", [&] { isUnderWay = writer->step(); });
        if (!isSound || isUnderWay)
            return isUnderWay;
        isIncomplete = false;
        logsCompleted();
        guarded("Name database", [this] { nameDatabase(); });
        return false;
    });
}

void StoredSessions::finishDatabase()
{
    writeRowsAgain();
    if (!reopenDatabase(true))
        return;
    isIncomplete = !guarded("StoreSession", [this] {
        for (SessionWriter writer(isIncomplete); writer.step();) {
        }
        logsCompleted();
    });
    guarded("Name database", [this] { nameDatabase(); });
}

void StoredSessions::leaveRun()
{
    m_program.session.findOwnDatabase(true);
    if (unwrittenDatabase().isEmpty())
        return;
    finishDatabase();
    const QString file = unwrittenDatabase();
    if (file.isEmpty())
        return;
    const QString text =
        u"The database %1 is not complete: it could not be written. The log %2 has the whole run "
        "(Replay > Load File)"_qs.arg(isStartUpDatabase(file) ? sessionDatabaseFile() : file,
                                      m_program.logs.logOfSession());
    host().byAndBy([text] { // the next run begins without announcements
        host().announce(text);
        return false;
    });
    isIncomplete = false;
}

QString StoredSessions::unwrittenDatabase() const
{
    for (const QString &file : {missingSessionDatabase(), m_program.session.lockedDatabase()})
        if (!file.isEmpty())
            return file;
    const bool lacksRows = isIncomplete || areRowsUnwritten() || areLogsIncomplete();
    return lacksRows ? SessionDatabase.file() : QString();
}

// From files that hold no session

void StoredSessions::beginImport(const QString &name)
{
    beginReplacing();
    m_program.live.makeWay(u"Imported session"_qs);
    const QString file = folderPath(DatabaseFolder) + MakeSafeName(name + u"_CSV.abs"_qs);
    OpenSessionDatabase(QFileInfo::exists(file) ? freeNumberedFile(file) : file, true);
}

void StoredSessions::endImport(bool isWhole)
{
    endReplacing();
    if (!isWhole) {
        const QString part = SessionDatabase.file();
        m_program.live.comeBack();
        if (!part.isEmpty())
            SessionDatabase.discard(part);
        return;
    }
    m_program.options.setTeamCar();
    showSession();
}

void StoredSessions::beginReplay()
{
    m_program.live.makeWay(u"Replay"_qs);
    SessionIsReplayed = true;
    OpenSessionDatabase(StartUpDatabase(), true);
    // Results may come before the run's name.
    m_program.RMonDecoder.ToggleFilters(TRMON::LapRank);
}
