#pragma once

#include "ColumnType.h"
#include "Database.h"

#include <vector>

struct ColumnSchema
{
    const char *name;
    ColumnType type;
    int size = 0; ///< of a text; one of size 1 takes the first letter, others are stored whole
};

struct IndexSchema
{
    const char *name;
    const char *fields; ///< as in SQL: "Laps, ElapsedTime DESC"
};

struct TableSchema
{
    const char *name;
    std::vector<ColumnSchema> columns;
    std::vector<IndexSchema> indexes;
    const char *defaultIndex = nullptr;
};

/// A value for one column.
struct Cell
{
    const char *column;
    SqlValue value;
};
using Cells = std::initializer_list<Cell>;

/// A table of a database. Rows are written by column name through statements that are prepared
/// once:
///     Stints.put({{"SessionCode", code}, {"Number", number}}, {{"EndLap", 12}});
/// Columns that are not named are left as they are, or empty in a new row. A null key matches
/// null. Row keys are above 0.
class Table
{
public:
    Table(Database &database, TableSchema schema);
    ~Table();
    Table(const Table &) = delete;

    /// Creates the table when it is missing, or the columns that a former version's table lacks;
    /// one in memory is always new and empty.
    void open(bool inMemory = false);
    /// Goes on with the one that the database has already, in memory or not.
    void resume(bool inMemory);
    void close();
    bool isOpen() const;
    const TableSchema &schema() const { return m_schema; }

    qint64 insert(Cells values, Cells more = {});
    void update(qint64 row, Cells values);
    /// Edits the first row with these keys, or inserts one that holds keys and values.
    qint64 put(Cells keys, Cells values);
    qint64 find(Cells keys) const; ///< the first such row, 0 when there is none
    qint64 findLast(Cells keys) const; ///< the one inserted last
    int remove(Cells keys);
    void clear();
    int count() const;

    /// SELECT * with what follows it: select("WHERE Number = ? ORDER BY Lap", {number}). Without
    /// anything, all rows in the order of the default index.
    Query select(const QString &rest = {}, std::initializer_list<SqlValue> values = {}) const;

    /// The statements that leave the indexes out while many rows come, and create them again.
    QString dropIndexesSql() const;
    QString createIndexesSql() const;

private:
    enum class Action { Insert, Update, Find, FindLast, Remove };
    struct Statement;
    struct Opened;

    void create();
    void addMissingColumns();
    Opened &opened() const; ///< throws when the table is closed
    const ColumnSchema &column(const char *name) const;
    QString quotedName() const;
    QString indexName(const char *name) const;
    QString createIndexSql(const char *name, const QString &fields) const;
    qint64 run(Action action, Cells keys, Cells values, qint64 row = 0) const;
    const Statement &prepared(Action action, Cells keys, Cells values) const;
    Statement prepare(Action action, Cells keys, Cells values) const;

    Database &m_database;
    TableSchema m_schema;
    std::unique_ptr<Opened> m_opened;
};
