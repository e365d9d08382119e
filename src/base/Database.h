#pragma once

#include "SqlValue.h"

#include <QStringList>

#include <initializer_list>
#include <memory>
#include <stdexcept>

struct sqlite3;

struct DatabaseError : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

class Query;

/// A database file behind a name that stays: tables and queries keep working when the file behind
/// the name changes. The first row written opens a transaction; commit() ends it, so that a burst
/// of the feed is one transaction. Everything but open() throws DatabaseError.
class Database
{
public:
    explicit Database(const QString &alias);
    ~Database();
    Database(const Database &) = delete;
    /// The database of that name ("ZoR", "Weather"), or null.
    static Database *byAlias(const QString &alias);

    /// Opens the file, creating it when missing. False, with the reason, when it is no database,
    /// can't be written or is locked by another program; the former file then stays open.
    bool open(const QString &file, QString *reason = nullptr);
    void close();
    bool isOpen() const;
    const QString &alias() const { return m_alias; }
    const QString &file() const { return m_file; }

    void execute(const QString &sql);
    Query query(const QString &sql, std::initializer_list<SqlValue> values = {});

    /// Opens a transaction when none is open.
    void begin();
    void commit();

    QStringList tables() const;
    bool hasTable(const QString &name) const;
    /// Copies every table, with its rows and indexes, into another database file.
    void copyTo(const QString &file);

    /// Rises whenever another file stands behind the name.
    int generation() const { return m_generation; }
    sqlite3 *handle() const { return m_handle; }

private:
    QString m_alias;
    QString m_file;
    sqlite3 *m_handle = nullptr;
    int m_generation = 0;
    bool m_inTransaction = false;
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
    friend class Table;
    struct State;
    explicit Query(std::unique_ptr<State> state);
    int found(const char *name) const; ///< throws when there is none

    std::unique_ptr<State> m_state;
};
