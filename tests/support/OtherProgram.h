#pragma once

#include "TextLiterals.h"

#include <QProcess>

/// What another program, SQLite's own shell, reads in a database file.
inline QString readByOtherProgram(const QString &file, const QString &sql)
{
    QProcess shell;
    // The thread that finishes a former database locks it for a moment.
    shell.start(u"sqlite3"_qs, {u"-readonly"_qs, u"-cmd"_qs, u".timeout 5000"_qs, file, sql});
    shell.waitForFinished();
    return QString::fromUtf8(shell.readAllStandardOutput() + shell.readAllStandardError())
        .trimmed();
}
