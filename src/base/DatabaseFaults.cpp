#include "DatabaseFaults.h"

#include "DatabaseConnection.h"

bool hasLostFile(const Database &database)
{
    int hasMoved = 0;
    return database.isOpen()
        && sqlite3_file_control(database.handle(), "main", SQLITE_FCNTL_HAS_MOVED, &hasMoved)
        == SQLITE_OK
        && hasMoved;
}

bool isLockedByOthers(const QString &file)
{
    if (Database::isInUse(file))
        return false;
    DatabaseConnection connection;
    connection.open(file.toUtf8(), SQLITE_OPEN_READWRITE);
    sqlite3_busy_timeout(connection.handle.get(), 0);
    return sqlite3_exec(connection.handle.get(), "BEGIN IMMEDIATE", nullptr, nullptr, nullptr)
        == SQLITE_BUSY;
}
