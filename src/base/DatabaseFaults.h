#pragma once

#include "Database.h"

// What others do to the files of databases

/// Somebody has deleted the open file, or given its name to another one.
bool hasLostFile(const Database &database);
/// Another program holds the file, as a database editor does with a change that isn't saved.
/// Another copy of this one would keep it all day: that is no such lock.
bool isLockedByOthers(const QString &file);
