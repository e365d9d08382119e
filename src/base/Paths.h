#pragma once

#include <QString>

/// Paths as texts, with the separators of this platform. Stored settings may come from another
/// one, so that "\" separates folders as "/" does.

QString filePath(const QString &text);
/// A folder ends in a separator: a file name can follow at once. An empty text stays empty.
QString folderPath(const QString &text);
/// Puts ".ini" in the place of the extension, or behind a name that has none. An extension begins
/// with a letter: "velorin-1.2" has none.
QString changeExtension(const QString &path, const QString &extension);
