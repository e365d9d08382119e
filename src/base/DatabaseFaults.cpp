/*
 * Asks SQLite and the file system what others did to a database file; a refused trial transaction
 * shows a foreign lock.
 */
#include "DatabaseFaults.h"

#include "DatabaseConnection.h"

#include <QFile>

#include <cerrno>
#include <sys/stat.h>

bool hasLostFile(const Database &database)
{
    int hasMoved = 0;
    if (!database.isOpen()
        || sqlite3_file_control(database.handle(), "main", SQLITE_FCNTL_HAS_MOVED, &hasMoved)
            != SQLITE_OK
        || !hasMoved)
        return false;
    // SQLite says so, too, while a network drive doesn't answer.
    struct stat named;
    return stat(QFile::encodeName(database.file()), &named) == 0 || errno == ENOENT;
}

bool isLockedByOthers(const QString &file)
{
    if (Database::isInUse(file))
        return false;
    DatabaseConnection connection;
    connection.open(file.toUtf8(), SQLITE_OPEN_READWRITE);
    // Replaces the wait of LongestWait that open() has set: the answer comes at once.
    sqlite3_busy_timeout(connection.handle.get(), 0);
    // A lock obtained here ends with the connection, on return.
    return sqlite3_exec(connection.handle.get(), "BEGIN IMMEDIATE", nullptr, nullptr, nullptr)
        == SQLITE_BUSY;
}
