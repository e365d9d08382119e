#pragma once

#include "Database.h"
#include "FileLock.h"

#include <QHash>

#include <sqlite3.h>

constexpr int LongestWait = 1000; ///< milliseconds, for the lock of another program

inline bool isUnderWay(const std::future<void> &work)
{
    return work.valid() && work.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
}

/// Keeps a database file for one user. SQLite alone would let a second copy of the program open it,
/// and empty or move it.
struct DatabaseLock : FileLock
{
    explicit DatabaseLock(const QString &file) : FileLock(file)
    {
        if (isRefused())
            throw DatabaseError("the file is in use");
    }
};

/// What stands behind an open database. Only for the sources of Database.
struct DatabaseConnection
{
    struct Closer
    {
        void operator()(sqlite3 *handle) const
        {
            while (sqlite3_stmt *statement = sqlite3_next_stmt(handle, nullptr))
                sqlite3_finalize(statement);
            sqlite3_close(handle);
        }
    };

    std::unique_ptr<DatabaseLock> lock;
    std::unique_ptr<sqlite3, Closer> handle; ///< null when closed, with all its statements
    QHash<QString, sqlite3_stmt *> idle; ///< prepared queries that nobody reads, by their text
    std::future<void> writingBack; ///< of the write-ahead log, by another thread

    void open(const QByteArray &file, int flags);

    void check(int result) const
    {
        if (result != SQLITE_OK && result != SQLITE_ROW && result != SQLITE_DONE)
            throw DatabaseError(sqlite3_errmsg(handle.get()));
    }

    sqlite3_stmt *prepare(const QString &sql) const
    {
        const QByteArray text = sql.toUtf8();
        sqlite3_stmt *statement = nullptr;
        const char *rest = nullptr;
        check(sqlite3_prepare_v2(handle.get(), text, int(text.size()), &statement, &rest));
        if (!statement || !QByteArrayView(rest).trimmed().isEmpty()) {
            sqlite3_finalize(statement);
            throw DatabaseError("one SQL statement is expected");
        }
        return statement;
    }

    /// Runs any number of statements; the first value of the last row.
    QByteArray run(const QString &sql) const
    {
        QByteArray value;
        const auto keepValue = [](void *kept, int, char **values, char **) {
            *static_cast<QByteArray *>(kept) = values[0];
            return 0;
        };
        check(sqlite3_exec(handle.get(), sql.toUtf8(), keepValue, &value, nullptr));
        return value;
    }

    bool isWritingBack() const { return isUnderWay(writingBack); }

    void close()
    {
        writingBack = {}; // waits for its end
        idle.clear();
        handle.reset();
        lock.reset();
    }
};

/// A connection that has not read or written anything yet.
std::shared_ptr<DatabaseConnection> connectionTo(const QString &file);
void checkForDamage(const DatabaseConnection &connection);
