#pragma once

#include <QString>

/// The file that couldn't be opened, while the session has no database for that: the disk is full,
/// or the folder can't be written. Empty: that isn't so.
QString missingSessionDatabase();
/// Tries to open it again; the user has been told already.
bool reopenSessionDatabase();
