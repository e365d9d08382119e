#pragma once

/// The folder of the map files; it ends in a separator.
extern QString MapsFolder;

/// The one that the settings name; else the one that the user chose last, in whatever copy of the
/// program; else "Maps" beside the program.
QString findMapsFolder(const QString &ofSettings);
void rememberMapsFolder();
