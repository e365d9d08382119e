#pragma once

#include "InputLoop.h"
#include "SessionLoad.h"

#include <QTimer>

#include <list>
#include <memory>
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

private:
    void continueSaving();
    void checkAhead(const QString &file, const std::function<void()> &open);
    void newDatabase();
    void copyDatabase();
    void restoreSession();
    void beginRestore(const QString &file);
    void continueRestore();
    void endRestore();
    void enableCommands(bool enabled);
    void setSessionFilter();
    void validateTimelines();
    void loadTelemetry();

    MainParts &m_program;
    std::list<InputLoop::Pause> m_checks; ///< one per database that a job is reading
    struct Saving;
    std::unique_ptr<Saving> m_saving;
    QTimer m_savingGoesOn;
    /// A stored session being loaded; the feed waits.
    struct Restore
    {
        explicit Restore(InputLoop &input) : feedWaits(input) {}
        InputLoop::Pause feedWaits;
        std::optional<SessionLoad> load;
    };
    std::optional<Restore> m_restore;
    QTimer m_restoring;
};
