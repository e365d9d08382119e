#pragma once

#include "Outcome.h"
#include "SqlValue.h"

#include <QSet>
#include <QStringList>

#include <atomic>
#include <future>
#include <initializer_list>
#include <memory>
#include <span>
#include <stdexcept>

struct sqlite3;
struct sqlite3_stmt;
struct DatabaseConnection;

struct DatabaseError : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

class Query;

/// A name as SQL takes it, whatever it holds.
QString quoted(QAnyStringView name);

/// A database file behind a name that stays: tables keep working when the file behind the name
/// changes, and only a query that was being read ends with an error. The first row written opens a
/// transaction, and commit() brings its rows to disk, so that a burst of the feed is one
/// transaction. From then on other programs can read the file, not write it: the feed never waits
/// for them. Everything but open() throws DatabaseError.
class Database
{
public:
    Database() = default;
    ~Database();
    Database(const Database &) = delete;

    /// Opens the file, creating it when missing. False, with the reason, when it is no database,
    /// can't be written or is in use by another program; the former file then stays open. With a
    /// table's name, a file without that table is refused as well. The whole file is read for
    /// damage, which takes a second when it is large.
    bool open(const QString &file, QString *reason = nullptr, const QString &table = {});
    /// That reading, for a job. False also when the file is missing or in use.
    static bool isSound(const QString &file);
    /// By this program or another copy of it. That is also said of what SQLite has beside the file.
    static bool isInUse(const QString &file);
    /// isSound() has just said so: if the next open() is of this file, it won't read it again.
    void trust(const QString &file);
    /// For a job: reads the file as its last commit left it, while its writer goes on. Without a
    /// file there are only tables in memory. A query ends with an error once `stop` is set, which
    /// has to outlive the connection. Throws.
    void openForReading(const QString &file, const std::atomic<bool> *stop = nullptr);
    /// The tables in memory, and how a job's database without a file gets them.
    QByteArray memoryTables() const;
    void takeMemoryTables(const QByteArray &tables);
    void close();
    bool isOpen() const { return m_connection != nullptr; }
    const QString &file() const { return m_file; }

    void execute(const QString &sql);
    Query query(const QString &sql, std::initializer_list<SqlValue> values = {}) const;
    Query query(const QString &sql, std::span<const SqlValue> values) const;
    /// For SQL that the user typed: refuses whatever does more than read. Knows "SELECT TOP 3".
    Query readOnlyQuery(const QString &sql) const;

    /// Opens a transaction when none is open.
    void begin();
    /// Ends the transaction and begins the next.
    void commit();
    /// Now and then the rows of many commits are brought from a log into the file. The next row
    /// waits for that; who must not wait asks here first.
    bool isWritingBack() const;
    /// The last rows are still being brought into a file that was open before.
    bool isLeaving(const QString &file) const;
    /// Commits, and has another thread run statements that take long. That counts as writing back;
    /// reading goes on. Not for tables in memory.
    void executeInBackground(const QString &sql);

    QStringList tables() const;
    bool hasTable(const QString &name) const;
    /// Copies every table, with its rows and indexes, into another database file. Other tables
    /// there stay. The schema "temp" has the tables that are in memory.
    void copyTo(const QString &file, const QString &schema = QStringLiteral("main"));
    /// Copies a whole file, as its last commit left it, over an older one. For a job: whoever
    /// writes to the file goes on.
    static Outcome copyFile(const QString &from, const QString &to);
    /// Renames a database file, over an older one. False when either is in use.
    static bool moveFile(const QString &from, const QString &to);
    /// Takes another database file out of the way, unless it is in use. Another thread deletes it:
    /// dropping the tables of a large one would take far longer than a pause may.
    void discard(const QString &file);
    /// The two names change their files. Both stay open, with what is not committed yet.
    void exchange(Database &other);

    /// Another number for every file that was opened: whoever keeps what he knows of its rows can
    /// tell whether they are still the same.
    int generation() const { return m_generation; }
    sqlite3 *handle() const;
    /// One statement, which lives until the file changes.
    sqlite3_stmt *prepare(const QString &sql) const;

private:
    DatabaseConnection &connection() const; ///< throws when the database is closed
    void endTransaction();
    void leave();
    void waitUntilLeft(const QString &file);
    void disconnect();

    QString m_file;
    QString m_trusted;
    std::shared_ptr<DatabaseConnection> m_connection;
    QSet<QString> m_left; ///< files that were open before
    std::future<void> m_leaving; ///< what is still being written into them
    int m_generation = 0;
};

/// The rows of a SELECT, one after the other. Columns are found by name in any case.
class Query
{
public:
    Query(Query &&) noexcept;
    ~Query();

    bool next();
    int column(const char *name) const; ///< -1 when there is none
    int columnCount() const;
    QString columnName(int column) const;
    /// As in CREATE TABLE: "DATETIME"; empty for an expression.
    QString columnDeclaration(int column) const;

    /// In the type that it has in this row; a text holds until next().
    SqlValue value(int column) const;
    bool isNull(int column) const;
    qint64 integer(int column) const;
    double real(int column) const;
    QString text(int column) const;
    bool isNull(const char *name) const { return isNull(found(name)); }
    qint64 integer(const char *name) const { return integer(found(name)); }
    double real(const char *name) const { return real(found(name)); }
    QString text(const char *name) const { return text(found(name)); }

private:
    friend class Database;
    struct State;
    explicit Query(std::unique_ptr<State> state);
    int found(const char *name) const; ///< throws when there is none

    std::unique_ptr<State> m_state;
};
