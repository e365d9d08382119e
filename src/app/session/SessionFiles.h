#pragma once

#include "DateTimes.h"
#include "Dialogs.h"

/// The file of the session's own database: event and session code.
QString sessionDatabaseFile();
/// The file of its snapshot when the user gives no name.
QString sessionSnapshotFile();
/// The file, or for a replayed session "..._replay" in its place when it exists.
QString sparingRealSession(const QString &file);
Dialogs::FileRequest sessionFileRequest(const QString &title); ///< for a snapshot
/// "7.abs", or the first of "7_0.abs", "7_1.abs", ... that does not exist.
QString freeNumberedFile(const QString &file);
/// Puts the session into a database file of its own, with the rows that are stored already. An
/// existing one keeps its rows unless it is to be emptied.
void moveSessionDatabase(const QString &file, bool empty);

// For the announcements about these files
QString dateAndTime();
QString secondsSince(DateTime start);
