#pragma once

#include "RunIdentity.h"

#include <memory>

class MainParts;

/// The run that the feed tells. Whatever else comes to the screen - a restored, loaded, imported or
/// played session - makes it wait: it stays in memory with its database open, while the feed is
/// logged and relayed. Then it comes back as it was, and catches up.
class LiveRun
{
public:
    explicit LiveRun(MainParts &program);
    ~LiveRun();

    bool isWaiting() const { return m_waiting != nullptr; } ///< another session is shown
    RunIdentity identity() const; ///< of the run, also while it waits
    QString databaseFile() const;

    /// Before another session takes its place. The model is empty then, and no session database is
    /// open. What it is, the user reads: "Restored session".
    void makeWay(const QString &other);
    /// In the place of whatever is shown.
    void comeBack();
    bool takeBack(); ///< the same without the windows; false when it is there already
    /// What is shown and how to return; empty when the run is.
    QString notice() const;
    /// The session has been read from its file: which of its laps are in a log only, since the
    /// program died while the run was waiting.
    void tellUnstoredLaps() const;

private:
    struct Waiting;
    bool ranksByLaps() const; ///< whatever the run is called
    void noteWaiting() const;
    void leaveShownSession();

    MainParts &m_program;
    std::unique_ptr<Waiting> m_waiting;
};
