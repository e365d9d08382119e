#pragma once

#include "DateTimes.h"
#include "Dialogs.h"

#include <optional>

inline const QString DatabaseFilter = QStringLiteral("Database|*.abs|All Files|*.*");

/// The file of the session's own database: event and session code.
QString sessionDatabaseFile();
bool isUnnamedDatabase(const QString &file); ///< its run had results before it had a name
/// The file of its snapshot when the user gives no name.
QString sessionSnapshotFile();
/// The file, or for a replayed session "..._replay" in its place when it exists.
QString sparingRealSession(const QString &file);
Dialogs::FileRequest sessionFileRequest(const QString &title); ///< for a snapshot
/// "7.abs", or the first of "7_0.abs", "7_1.abs", ... that does not exist.
QString freeNumberedFile(const QString &file);

/// Where a run is stored.
struct RunFile
{
    QString path;
    bool isJoined = false; ///< it holds the run already, from an earlier start or turn
};
/// That of the run in memory: its own, or a free one. What another run has stored stays. Nothing
/// while the feed may still tell which of the stored runs it is.
std::optional<RunFile> findRunFile(bool mustDecide);
/// Puts the session into a database file of its own, with the rows that are stored already.
void moveSessionDatabase(const RunFile &file);

// For the announcements about these files
QString dateAndTime();
QString secondsSince(DateTime start);
