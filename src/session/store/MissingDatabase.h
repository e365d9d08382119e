#pragma once

#include <QString>

/// The file that couldn't be opened, while the session has no database for that: the disk is full,
/// or the folder can't be written. Empty: that isn't so.
QString missingSessionDatabase();
/// The same becomes of the open database when somebody has deleted its file, or moved it away. True
/// when that was so.
bool leaveLostDatabase();
/// The open database can't be read to its end. It stays as it is, and a new one beside it takes its
/// place.
void leaveDamagedDatabase();
/// Tries to open it again; the user has been told already.
bool reopenSessionDatabase();
