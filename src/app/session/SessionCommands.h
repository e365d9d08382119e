#pragma once

#include "InputLoop.h"
#include "Outcome.h"
#include "SessionLoad.h"
#include "SnapshotTaker.h"

#include <QTimer>

#include <list>
#include <optional>

class MainParts;

/// Starts, stores, restores and repairs a session.
class SessionCommands
{
public:
    explicit SessionCommands(MainParts &program);
    ~SessionCommands();

    void ClearData();
    /// The windows' part of it, when a decoder has emptied the session for a new run.
    void sessionCleared();
    /// The session is known now: it moves from the start-up database into one of its own.
    void UpdateTrackDefinition(bool EmptyTables);
    /// The session's snapshot, compressed. The user names the file, or it is named by the session
    /// and lies in the database folder. It takes a while, in which the feed waits.
    void SaveSessionStream(bool asksForFile = false);
    void finishSaving(); ///< at once

    /// The lines of a log follow: into an empty session, or on top of this one. Either way they go
    /// into another database than the real session's.
    void beginReplay(bool keepsSession);
    void endReplay(); ///< the live feed may follow
    /// An empty session with a database that did not exist. For as long as it is in memory, the
    /// lines of the feed are logged and wait.
    void beginImport(const QString &name);
    void endImport(bool isWhole);
    bool isImported() const { return bool(m_import); }
    /// The live session comes back in its place and catches up. Nothing when none is imported.
    void leaveImport();
    void beginReplacing(); ///< by a stored session; enableCommands() ends that
    /// Those that would take a session that is being loaded for a whole one.
    void enableCommands(bool enabled);
    /// A snapshot has become the session: it gets its database, and the windows show it.
    void adoptSnapshot(const std::function<void()> &done);
    /// From a file that the user chooses. Who shows the progress himself hides the alert.
    void restoreSession(bool HideProgressForm = false);
    /// The session with this start, or the latest one.
    void reloadFromDatabase(std::function<void(const Outcome &)> done, DateTime start = 0);

    void SetSessionCode(const QString &filter);

private:
    struct Import;

    void forgetImport();
    QString keepDatabase();
    void goOnInCopy(const QString &copy);
    void showOtherSession();
    void checkAhead(const QString &file, const std::function<void()> &open);
    void newDatabase();
    void copyDatabase();
    void beginRestore(const QString &file);
    void continueRestore();
    void endRestore();
    void setSessionFilter();
    void validateTimelines();
    void loadTelemetry();

    MainParts &m_program;
    std::list<InputLoop::Pause> m_checks; ///< one per database that a job is reading
    SnapshotTaker m_snapshots;
    std::unique_ptr<Import> m_import;
    /// A stored session being loaded; the feed waits.
    struct Restore
    {
        explicit Restore(InputLoop &input) : feedWaits(input) {}
        InputLoop::Pause feedWaits;
        std::optional<SessionLoad> load;
        std::function<void(const Outcome &)> done;
    };
    std::optional<Restore> m_restore;
    QTimer m_restoring;
};
