#pragma once

#include "Outcome.h"

/// Writes a text for other programs to read: in the code page, or as UTF-8 with its mark where that
/// would lose a character. The file is either the old one or the new one.
Outcome writeTextFile(const QString &path, const QString &text);
