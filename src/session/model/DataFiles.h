#pragma once

#include "SettingsFile.h"

/// A settings file of the data folder as it is on disk now. Only a changed file is read again, so
/// that look-ups may ask for it every time. Valid until the next call with the same name.
const SettingsFile &dataFile(const QString &name);

/// Writes what was changed in a file of the data folder; a failure is reported.
void updateDataFile(SettingsFile &file);
