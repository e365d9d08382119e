#pragma once

#include <QString>

class MainParts;

/// Starts, stores, restores and repairs a session.
class SessionCommands
{
public:
    explicit SessionCommands(MainParts &program);

    void ClearData();
    void UpdateTrackDefinition(bool emptyTables);
    void RecalculateRollingLapQualifying();
    /// The session's snapshot, compressed: the user names the file, or it gets the session's name
    /// in the database folder.
    bool SaveSessionStream(bool asksForFile = false);

private:
    MainParts &m_program;
};
