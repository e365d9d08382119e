#include "Table.h"

#include "TextLiterals.h"

#include <QScopeGuard>
#include <QStringConverter>

#include <sqlite3.h>

#include <algorithm>

namespace {

/// "Laps, ElapsedTime DESC" with its names quoted.
QString quotedFields(const QString &fields)
{
    QStringList terms;
    for (const QString &field : fields.split(u',')) {
        const qsizetype descending = field.indexOf(u" DESC");
        terms.append(quoted(field.left(descending).trimmed())
                     + (descending < 0 ? QString() : u" DESC"_qs));
    }
    return terms.join(u", ");
}

QString typeName(const ColumnSchema &column)
{
    switch (column.type) {
    case ColumnType::AutoIncrement:
        return u"INTEGER PRIMARY KEY"_qs;
    case ColumnType::Text:
        return column.size ? u"TEXT(%1)"_qs.arg(column.size) : u"TEXT"_qs;
    case ColumnType::Int32:
        return u"INTEGER"_qs;
    case ColumnType::Int64:
        return u"BIGINT"_qs;
    case ColumnType::Float:
        return u"REAL"_qs;
    case ColumnType::Boolean:
        return u"BOOLEAN"_qs;
    case ColumnType::DateTime:
        return u"DATETIME"_qs;
    }
    return {};
}

QString declaration(const ColumnSchema &column)
{
    return quoted(column.name) + u' ' + typeName(column);
}

/// Texts are put behind one another into the buffer, where they stay until the statement has run.
void bind(sqlite3_stmt *statement, int number, const ColumnSchema &column, const SqlValue &value,
          char *&buffer)
{
    switch (value.kind()) {
    case SqlValue::Kind::Null:
        sqlite3_bind_null(statement, number);
        break;
    case SqlValue::Kind::Integer:
        sqlite3_bind_int64(statement, number, value.integer());
        break;
    case SqlValue::Kind::Real:
        sqlite3_bind_double(statement, number, value.real());
        break;
    case SqlValue::Kind::Text:
        QStringEncoder utf8(QStringConverter::Utf8, QStringConverter::Flag::Stateless);
        char *end =
            utf8.appendToBuffer(buffer, column.size == 1 ? value.text().left(1) : value.text());
        sqlite3_bind_text(statement, number, buffer, int(end - buffer), SQLITE_STATIC);
        buffer = end;
        break;
    }
}

} // namespace

struct Table::Statement
{
    struct Parameter
    {
        const ColumnSchema *column;
        bool bound; ///< not a key whose column gets another value
    };

    Action action;
    size_t keys;
    std::vector<Parameter> parameters; ///< the keys, then the values
    sqlite3_stmt *handle = nullptr;

    bool serves(Action wanted, Cells keyCells, Cells valueCells) const
    {
        // Equal literals mostly lie in one place.
        const auto sameName = [](const Cell &cell, const Parameter &parameter) {
            return cell.column == parameter.column->name
                || qstricmp(cell.column, parameter.column->name) == 0;
        };
        return action == wanted && keys == keyCells.size()
            && parameters.size() == keys + valueCells.size()
            && std::equal(keyCells.begin(), keyCells.end(), parameters.begin(), sameName)
            && std::equal(valueCells.begin(), valueCells.end(), parameters.begin() + keys,
                          sameName);
    }
};

struct Table::Opened
{
    QString schema; ///< "main", or "temp" for a table in memory
    int generation;
    std::vector<Statement> statements; ///< one for each action and sequence of columns
    std::vector<char> texts; ///< of the row that is written
};

Table::Table(Database &database, TableSchema schema)
    : m_database(database), m_schema(std::move(schema))
{
}

Table::~Table()
{
    close();
}

void Table::open(bool inMemory)
{
    close();
    const QString name = QString::fromUtf8(m_schema.name);
    m_database.execute(u"DROP TABLE IF EXISTS temp."_qs + quoted(name));
    const bool exists = !inMemory && m_database.hasTable(name);
    m_opened.reset(new Opened{inMemory ? u"temp"_qs : u"main"_qs, m_database.generation(), {}, {}});
    auto failed = qScopeGuard([this] { close(); });
    if (exists)
        addMissingColumns();
    else
        create();
    failed.dismiss();
}

void Table::create()
{
    QStringList columns;
    for (const ColumnSchema &column : m_schema.columns)
        columns.append(declaration(column));
    m_database.execute(u"CREATE TABLE %1 (%2)"_qs.arg(quotedName(), columns.join(u", ")));
    m_database.execute(createIndexesSql());
}

void Table::addMissingColumns()
{
    QStringList present;
    Query columns = m_database.query(u"SELECT name FROM pragma_table_info(?, ?)"_qs,
                                     {QString::fromUtf8(m_schema.name), m_opened->schema});
    while (columns.next())
        present.append(columns.text(0));
    for (const ColumnSchema &column : m_schema.columns)
        if (!present.contains(QLatin1String(column.name), Qt::CaseInsensitive))
            m_database.execute(
                u"ALTER TABLE %1 ADD COLUMN %2"_qs.arg(quotedName(), declaration(column)));
}

void Table::resume(bool inMemory)
{
    close();
    m_opened.reset(new Opened{inMemory ? u"temp"_qs : u"main"_qs, m_database.generation(), {}, {}});
}

void Table::close()
{
    // The statements on another file went with it.
    if (m_opened && m_opened->generation == m_database.generation()) {
        for (const Statement &statement : m_opened->statements)
            sqlite3_finalize(statement.handle);
    }
    m_opened.reset();
}

bool Table::isOpen() const
{
    return m_opened && m_database.isOpen();
}

Table::Opened &Table::opened() const
{
    if (!isOpen())
        throw DatabaseError(std::string("table ") + m_schema.name + " is closed");
    return *m_opened;
}

QString Table::quotedName() const
{
    return opened().schema + u'.' + quoted(m_schema.name);
}

qint64 Table::insert(Cells values, Cells more)
{
    run(Action::Insert, values, more);
    return sqlite3_last_insert_rowid(m_database.handle());
}

void Table::update(qint64 row, Cells values)
{
    run(Action::Update, {}, values, row);
}

qint64 Table::put(Cells keys, Cells values)
{
    const qint64 row = find(keys);
    if (row == 0) {
        run(Action::Insert, keys, values);
        return sqlite3_last_insert_rowid(m_database.handle());
    }
    if (values.size() > 0)
        update(row, values);
    return row;
}

qint64 Table::find(Cells keys) const
{
    return run(Action::Find, keys, {});
}

qint64 Table::findLast(Cells keys) const
{
    return run(Action::FindLast, keys, {});
}

int Table::remove(Cells keys)
{
    run(Action::Remove, keys, {});
    return sqlite3_changes(m_database.handle());
}

void Table::clear()
{
    remove({});
}

int Table::count() const
{
    Query rows = m_database.query(u"SELECT count(*) FROM "_qs + quotedName());
    rows.next();
    return int(rows.integer(0));
}

Query Table::select(const QString &rest, std::initializer_list<SqlValue> values) const
{
    const QString rows = u"SELECT * FROM "_qs + quotedName() + u' ';
    if (!rest.isEmpty())
        return m_database.query(rows + rest, values);
    QString order;
    for (const IndexSchema &index : m_schema.indexes) {
        if (qstrcmp(index.name, m_schema.defaultIndex) == 0)
            order = quotedFields(QString::fromUtf8(index.fields)) + u", "_qs;
    }
    return m_database.query(rows + u"ORDER BY "_qs + order + u"rowid"_qs);
}

QString Table::dropIndexesSql() const
{
    QString sql;
    for (const IndexSchema &index : m_schema.indexes)
        sql +=
            u"DROP INDEX IF EXISTS %1.%2;"_qs.arg(opened().schema, quoted(indexName(index.name)));
    return sql;
}

QString Table::createIndexesSql() const
{
    QString sql;
    for (const IndexSchema &index : m_schema.indexes)
        sql += createIndexSql(index.name, quotedFields(QString::fromUtf8(index.fields)));
    return sql;
}

/// Names of indexes are shared by all tables of a file.
QString Table::indexName(const char *name) const
{
    return QString::fromUtf8(m_schema.name) + u'_' + QString::fromUtf8(name);
}

QString Table::createIndexSql(const char *name, const QString &fields) const
{
    return u"CREATE INDEX IF NOT EXISTS %1.%2 ON %3 (%4);"_qs.arg(
        opened().schema, quoted(indexName(name)), quoted(m_schema.name), fields);
}

qint64 Table::run(Action action, Cells keys, Cells values, qint64 row) const
{
    const Statement &statement = prepared(action, keys, values);
    if (action != Action::Find && action != Action::FindLast)
        m_database.begin();

    qsizetype longest = 1;
    for (Cells cells : {keys, values}) {
        for (const Cell &cell : cells)
            longest += cell.value.text().size() * 3;
    }
    if (qsizetype(m_opened->texts.size()) < longest)
        m_opened->texts.resize(longest);
    char *buffer = m_opened->texts.data();
    int number = 0;
    auto parameter = statement.parameters.begin();
    for (Cells cells : {keys, values}) {
        for (const Cell &cell : cells) {
            if (parameter->bound)
                bind(statement.handle, ++number, *parameter->column, cell.value, buffer);
            ++parameter;
        }
    }
    if (action == Action::Update)
        sqlite3_bind_int64(statement.handle, ++number, row);

    const int result = sqlite3_step(statement.handle);
    const qint64 found = result == SQLITE_ROW ? sqlite3_column_int64(statement.handle, 0) : 0;
    if (sqlite3_reset(statement.handle) != SQLITE_OK)
        throw DatabaseError(sqlite3_errmsg(m_database.handle()));
    return found;
}

const Table::Statement &Table::prepared(Action action, Cells keys, Cells values) const
{
    Opened &table = opened();
    if (table.generation != m_database.generation()) {
        table.statements.clear();
        table.generation = m_database.generation();
    }
    for (const Statement &statement : table.statements) {
        if (statement.serves(action, keys, values))
            return statement;
    }
    return table.statements.emplace_back(prepare(action, keys, values));
}

const ColumnSchema &Table::column(const char *name) const
{
    for (const ColumnSchema &column : m_schema.columns) {
        if (qstricmp(column.name, name) == 0)
            return column;
    }
    throw DatabaseError(std::string("table ") + m_schema.name + " has no column named " + name);
}

Table::Statement Table::prepare(Action action, Cells keys, Cells values) const
{
    Statement statement{action, keys.size(), {}};
    QStringList names, conditions, changes;
    for (const Cell &key : keys) {
        const bool overruled = std::any_of(values.begin(), values.end(), [&](const Cell &value) {
            return qstricmp(value.column, key.column) == 0;
        });
        statement.parameters.push_back({&column(key.column), !overruled});
        conditions.append(quoted(key.column) + u" IS ?"_qs);
        if (!overruled)
            names.append(quoted(key.column));
    }
    for (const Cell &value : values) {
        statement.parameters.push_back({&column(value.column), true});
        changes.append(quoted(value.column) + u" = ?"_qs);
        names.append(quoted(value.column));
    }

    const QString table = quotedName();
    const QString where =
        conditions.isEmpty() ? QString() : u" WHERE "_qs + conditions.join(u" AND ");
    const auto sql = [&]() -> QString {
        switch (action) {
        case Action::Insert:
            return u"INSERT INTO %1 (%2) VALUES (?%3)"_qs.arg(table, names.join(u", "),
                                                              u", ?"_qs.repeated(names.size() - 1));
        case Action::Update:
            return u"UPDATE %1 SET %2 WHERE rowid = ?"_qs.arg(table, changes.join(u", "));
        case Action::Find:
            return u"SELECT rowid FROM %1%2 ORDER BY rowid LIMIT 1"_qs.arg(table, where);
        case Action::FindLast:
            return u"SELECT rowid FROM %1%2 ORDER BY rowid DESC LIMIT 1"_qs.arg(table, where);
        case Action::Remove:
            return u"DELETE FROM %1%2"_qs.arg(table, where);
        }
        return {};
    };
    statement.handle = m_database.prepare(sql());
    return statement;
}
