#pragma once

#include "InputLoop.h"
#include "Outcome.h"
#include "RunIdentity.h"
#include "SessionLoad.h"
#include "SnapshotLoad.h"

#include <QTimer>

#include <memory>
#include <optional>

class MainParts;

struct SnapshotOrigin
{
    DateTime taken;
    bool isOfFeed = false; ///< from the relay that the program follows
};

/// Brings sessions to the screen that the feed doesn't tell: from a database, a snapshot, a file of
/// lap times or a log. One that is the live run completes it; any other makes the live run wait.
class StoredSessions
{
public:
    explicit StoredSessions(MainParts &program);
    ~StoredSessions();

    /// From a file that the user chooses. Who shows the progress himself hides the alert.
    void restoreSession(bool HideProgressForm = false);
    /// From the open database: the session with this start, or the latest one.
    void reloadFromDatabase(std::function<void(const Outcome &)> done, DateTime start = 0);
    /// Before the program ends: the live run gets the rest at once, and so does the database of a
    /// snapshot. A restore of another session is left.
    void finishRestore();

    void feedGoesOn(); ///< with the session that is there now, when it is the live run

    /// A snapshot is about to become the session. It is refused while the run is under way and more
    /// is known of it here.
    Outcome beginSnapshot(const SnapshotParts &parts, const SnapshotOrigin &origin);
    /// It has: it gets its database, and the windows show it.
    void adoptSnapshot(const std::function<void()> &done);
    void snapshotFailed();

    /// To be called every second. While the session has no database, since the disk was full when
    /// it began, that is tried again; then all that is in memory is stored.
    void completeDatabase();
    void finishDatabase(); ///< the same at once
    /// Its place in memory will be cleared. What can't be stored even now, the user reads once.
    void leaveRun();
    QString unwrittenDatabase() const; ///< the file that lacks rows; empty when none does
    bool isIncomplete = false; ///< the database lacks what is in memory

    void beginImport(const QString &name); ///< into an empty session with a new database
    void endImport(bool isWhole);
    void beginReplay(); ///< the lines of a log follow, into an empty session

    /// Until the end the commands that would take the session for a whole one are disabled.
    void beginReplacing();
    void endReplacing() { setReplacing(false); }
    bool isReplacing() const { return m_isReplacing; }

private:
    class SessionWriter;
    /// A stored session being loaded; the feed waits.
    struct Restore
    {
        explicit Restore(InputLoop &input) : feedWaits(input) {}
        InputLoop::Pause feedWaits;
        std::optional<SessionLoad> load;
        std::function<void(const Outcome &)> done;
    };

    void setReplacing(bool isReplacing);
    void beginRestore(const QString &file, const StoredRun &stored);
    void load(DateTime start = 0);
    void continueRestore();
    void endRestore();
    bool openDatabaseOfSnapshot();
    bool writeSnapshot();
    void nameDatabase();
    bool reopenDatabase(bool mustDecide);
    void showSession();

    MainParts &m_program;
    bool m_isReplacing = false;
    std::optional<Restore> m_restore;
    QTimer m_restoring;
    std::unique_ptr<SessionWriter> m_writer; ///< of the snapshot that was loaded
    bool m_isUnnamed = false; ///< its database
    bool m_isOtherRun = false; ///< the snapshot that is being loaded
    /// The live run's file, while a snapshot that has more is written into another one.
    QString m_outdoneDatabase;
    DateTime m_lastTry = 0; ///< to complete it
};
