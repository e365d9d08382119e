#pragma once

#include <QString>

class MainParts;

/// Starts, stores, restores and repairs a session.
class SessionCommands
{
public:
    explicit SessionCommands(MainParts &program);

    void ClearData();
    /// The windows' part of it, when a decoder has emptied the session for a new run.
    void sessionCleared();
    void UpdateTrackDefinition(bool emptyTables);
    void RecalculateRollingLapQualifying();
    /// The session's snapshot, compressed: the user names the file, or it gets the session's name
    /// in the database folder.
    bool SaveSessionStream(bool asksForFile = false);

private:
    MainParts &m_program;
};
