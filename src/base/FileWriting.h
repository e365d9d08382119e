#pragma once

#include "Outcome.h"

#include <functional>

class QIODevice;

/// Writes a whole file. Until all of it is on the disk, the old one stays.
Outcome writeFile(const QString &path, const QByteArray &bytes);
/// The same for what is written piece by piece. A failure without a reason is one of the file.
Outcome writeFile(const QString &path, const std::function<Outcome(QIODevice &file)> &write);
/// A text for other programs to read: in the code page, or as UTF-8 with its mark where that would
/// lose a character.
Outcome writeTextFile(const QString &path, const QString &text);
