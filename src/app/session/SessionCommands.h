#pragma once

#include "DateTimes.h"
#include "Host.h"
#include "InputLoop.h"
#include "Outcome.h"
#include "SessionFiles.h"
#include "SnapshotTaker.h"

#include <functional>
#include <future>

class MainParts;

/// Starts, stores and repairs a session.
class SessionCommands
{
public:
    explicit SessionCommands(MainParts &program);
    ~SessionCommands();

    void ClearData();
    /// The windows' part of it, when a decoder has emptied the session for a new run.
    void sessionCleared();
    void sessionLeft(); ///< another one follows, and this one may come back
    /// The windows show the session that has taken the place of another one.
    void showSession();
    void UpdateTrackDefinition();
    /// A run moves from the start-up database into one of its own, as soon as the feed has told
    /// which run it is. When it is about to end, that has to be decided.
    void findOwnDatabase(bool mustDecide = false);
    void finishJoining(); ///< of the file that was found, at once
    /// The run's file, while another program keeps the session from joining it.
    const QString &lockedDatabase() const { return m_lockedDatabase; }

    /// The session's snapshot, compressed. The user names the file, or it is named by the session
    /// and lies in the database folder. It takes a while, in which the feed waits.
    void SaveSessionStream(bool asksForFile = false);
    void finishSaving(); ///< at once
    Outcome savedOutcome(); ///< of the last snapshot; waits until its file is written

    void SetSessionCode(const QString &filter);

private:
    struct Check;
    struct LongWork;
    void openRunFile(const RunFile &file);
    void checkAhead(const RunFile &file);
    void openChecked();
    /// Works on all laps of the session in steps, until one returns false, and tells the windows.
    /// The feed waits meanwhile.
    void workInTurns(Host::Step step);
    bool work(); ///< for some milliseconds; false when nothing is left
    void finishWork(); ///< at once
    void newSession();
    void newDatabase();
    void copyDatabase();
    void setSessionFilter();
    void checkTimelines();
    void loadTelemetry();

    MainParts &m_program;
    std::unique_ptr<Check> m_check; ///< of the file that the run will join
    std::unique_ptr<LongWork> m_work;
    SnapshotTaker m_snapshots;
    std::shared_future<Outcome> m_saved; ///< of the latest snapshot
    int m_unnamedDatabase = -1; ///< that holds a run of which the feed has told little
    DateTime m_unnamedSince = 0;
    QString m_lockedDatabase;
    DateTime m_lastTry = 0; ///< to join it
};
