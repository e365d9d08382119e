/*
 * Opens database files and checks, copies, moves and deletes them whole. DatabaseLock guards the
 * names being changed and throws when one is in use: isSound(), copyFile() and moveFile() turn
 * that error into a result, copyTo() passes it on. Replacing a file ends in moveFile(): copyFile()
 * builds a part file first, and discard() renames the file to a name that another thread then
 * deletes.
 */
#include "DatabaseConnection.h"

#include "TextLiterals.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QScopeGuard>

#include <filesystem>

void DatabaseConnection::open(const QByteArray &file, int flags)
{
    // Memory statistics would cost a lock for every block.
    [[maybe_unused]] static const int configured = sqlite3_config(SQLITE_CONFIG_MEMSTATUS, 0);
    sqlite3 *opened = nullptr;
    const int result = sqlite3_open_v2(file, &opened, flags | SQLITE_OPEN_NOMUTEX, nullptr);
    // Owned before the check: a failed opening mostly leaves a handle too, which has the error
    // message and must be closed.
    handle.reset(opened);
    check(result);
    sqlite3_busy_timeout(opened, LongestWait);
    const std::pair<int, int> options[] = {
        // Files are passed on between teams: nothing that stands in one runs.
        {SQLITE_DBCONFIG_ENABLE_TRIGGER, 0},
        {SQLITE_DBCONFIG_ENABLE_VIEW, 0},
        {SQLITE_DBCONFIG_TRUSTED_SCHEMA, 0},
        {SQLITE_DBCONFIG_DEFENSIVE, 1},
        // A misspelt column in double quotes is an error, not a text.
        {SQLITE_DBCONFIG_DQS_DML, 0},
        {SQLITE_DBCONFIG_DQS_DDL, 0},
    };
    for (const auto &[option, value] : options)
        sqlite3_db_config(opened, option, value, nullptr);
}

std::shared_ptr<DatabaseConnection> connectionTo(const QString &file)
{
    auto connection = std::make_shared<DatabaseConnection>();
    // The lock comes first: when it throws, SQLite has neither opened nor created the file.
    connection->lock = std::make_unique<DatabaseLock>(file);
    connection->open(file.toUtf8(), SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE);
    return connection;
}

void checkForDamage(const DatabaseConnection &connection)
{
    if (const QByteArray fault = connection.run(u"PRAGMA quick_check(1)"_qs); fault != "ok")
        throw DatabaseError(fault.toStdString());
}

bool Database::isSound(const QString &file)
{
    // connectionTo() would create a missing file, and an empty database passes the check.
    if (!QFileInfo::exists(file))
        return false;
    try {
        checkForDamage(*connectionTo(file));
        return true;
    } catch (const DatabaseError &) {
        return false;
    }
}

bool Database::isInUse(const QString &file)
{
    static const QRegularExpression besideIt(u"-(wal|shm)$"_qs);
    // "a.db-wal" becomes "a.db", whose name the lock goes by.
    const QString path = QFileInfo(file).absoluteFilePath().remove(besideIt);
    return QFileInfo::exists(path + FileLock::Ending) && FileLock(path).isRefused();
}

void Database::copyTo(const QString &file, const QString &schema)
{
    // The BEGIN below would fail inside an open transaction.
    endTransaction();
    const QString path = QFileInfo(file).absoluteFilePath();
    waitUntilLeft(path);
    const DatabaseLock lock(path);
    const bool isNew = !QFileInfo::exists(path);
    bool copied = false;
    query(u"ATTACH ? AS target"_qs, {path}).next();
    // Runs on every way out, before the lock is released. After an exception ROLLBACK undoes the
    // drops and copies; after COMMIT it fails without effect. DETACH needs the transaction ended.
    const auto detach = qScopeGuard([&] {
        sqlite3_exec(handle(), "ROLLBACK", nullptr, nullptr, nullptr);
        sqlite3_exec(handle(), "DETACH target", nullptr, nullptr, nullptr);
        if (isNew && !copied)
            QFile::remove(path);
    });

    if (isNew) // nothing can be lost, and opening it waits for the disk anyway
        execute(u"PRAGMA target.synchronous = OFF"_qs);

    struct Item
    {
        QString type, name, sql;
    };
    std::vector<Item> items;
    // Tables come first, since an index needs its table. Indexes that SQLite makes for constraints
    // have no sql and come with their table.
    Query rows = query(u"SELECT type, name, sql FROM %1.sqlite_schema WHERE sql NOT NULL "
                       "AND type IN ('table', 'index') AND name NOT LIKE 'sqlite!_%' ESCAPE '!' "
                       "ORDER BY type = 'index'"_qs.arg(schema));
    while (rows.next())
        items.push_back({rows.text(0), quoted(rows.text(1)), rows.text(2)});

    execute(u"BEGIN"_qs);
    for (Item &item : items) {
        execute(u"DROP %1 IF EXISTS target.%2"_qs.arg(item.type, item.name));
        // In "CREATE TABLE a (b)" the keyword is at 7, so "target." goes in at 7 + 5 + 1 = 13,
        // before the name.
        const qsizetype keyword = item.sql.indexOf(item.type, 0, Qt::CaseInsensitive);
        execute(item.sql.insert(keyword + item.type.size() + 1, u"target."_qs));
    }
    // With the same indexes on both sides SQLite copies the records as they are.
    for (const Item &item : items) {
        if (item.type == u"table")
            execute(u"INSERT INTO target.%1 SELECT * FROM %2.%1"_qs.arg(item.name, schema));
    }
    execute(u"COMMIT"_qs);
    // Only after COMMIT: if that throws, the guard still removes a new file.
    copied = true;
}

Outcome Database::copyFile(const QString &from, const QString &to)
{
    const QString path = QFileInfo(to).absoluteFilePath();
    const QString part = path + u".part"_qs;
    try {
        // Finds out before the long copy whether the target is in use. The lock ends with this
        // statement, as moveFile() takes it again.
        if (const DatabaseLock lock(path); !QFileInfo::exists(from))
            return {false, from + u" is missing"_qs};
        // VACUUM INTO refuses a file that has content, such as the rest of an interrupted copy.
        QFile::remove(part);
        DatabaseConnection source;
        source.open(from.toUtf8(), SQLITE_OPEN_READONLY);
        source.run(u"VACUUM INTO '%1'"_qs.arg(QString(part).replace(u'\'', u"''"_qs)));
        if (moveFile(part, path))
            return {true};
        QFile::remove(part);
        return {false, u"The file can't be replaced"_qs};
    } catch (const DatabaseError &error) {
        QFile::remove(part);
        return {false, QString::fromUtf8(error.what())};
    }
}

bool Database::moveFile(const QString &from, const QString &to)
{
    try {
        const DatabaseLock source(from), target(to);
        std::error_code failed;
        std::filesystem::rename(from.toStdU16String(), to.toStdU16String(), failed);
        if (failed)
            return false;
        // What a crash left in the write-ahead log belongs to its file.
        const QString log = u"-wal"_qs;
        // QFile::rename() doesn't overwrite, so the target's old log has to go first.
        QFile::remove(to + log);
        QFile::rename(from + log, to + log);
        return true;
    } catch (const DatabaseError &) {
        return false;
    }
}

void Database::discard(const QString &file)
{
    const QString path = QFileInfo(file).absoluteFilePath();
    const QString old = path + u".old"_qs;
    waitUntilLeft(path);
    if (!moveFile(path, old))
        return;
    // The task takes over the former future. Assigning to m_leaving would otherwise wait here
    // until the earlier work ends; now the new thread waits for it.
    m_leaving = std::async(std::launch::async, [old, earlier = std::move(m_leaving)]() mutable {
        earlier = {};
        QFile::remove(old);
        QFile::remove(old + u"-wal"_qs);
    });
}
