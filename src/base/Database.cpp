/*
 * Keeps a SQLite file open, moves on to another one and runs queries. Rows are written inside a
 * transaction that begin() opens and commit() renews. Tasks with connections of their own bring
 * the write-ahead log into the file; their futures are kept in writingBack and m_leaving, and
 * clearing such a future waits for its task, which is how tasks and transactions stay in order. A
 * Query shares the connection, hands its statement back for reuse when it goes and throws when it
 * is used after the database was closed.
 */
#include "DatabaseConnection.h"

#include "Guarded.h"
#include "TextLiterals.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QScopeGuard>

#include <cstring>

namespace {

constexpr int MostIdleQueries = 100;

// Each number is given out once in the whole program, whichever thread or Database asks.
int nextGeneration()
{
    static std::atomic<int> last = 0;
    return ++last;
}

constexpr int LongLog = 4000; ///< pages

/// Brings the rows that are committed from the write-ahead log into the file. That waits for the
/// disk, so another thread does it, after the statements that were left to it.
void writeBack(const QByteArray &file, const QByteArray &statements = {})
{
    DatabaseConnection connection;
    connection.open(file, SQLITE_OPEN_READWRITE);
    sqlite3_exec(connection.handle.get(), statements.constData(), nullptr, nullptr, nullptr);
    sqlite3_exec(connection.handle.get(), "PRAGMA wal_checkpoint", nullptr, nullptr, nullptr);
}

// SQLite calls this after a commit with the number of pages in the log. The hook takes the place
// of the automatic checkpoint, which would run on the committing thread.
int afterCommit(void *connection, sqlite3 *handle, const char *, int pages)
{
    if (pages >= LongLog)
        guarded("write back", [=] {
            // If an earlier task is still at work, this assignment waits for its end.
            static_cast<DatabaseConnection *>(connection)->writingBack =
                std::async(std::launch::async, writeBack,
                           QByteArray(sqlite3_db_filename(handle, "main")), QByteArray());
        });
    return SQLITE_OK;
}

std::shared_ptr<DatabaseConnection> connected(const QString &file, const QString &table,
                                              bool isChecked)
{
    // Has to be asked before connecting, which may create the file. Only a file that wasn't there
    // may be removed after a failure.
    const bool isNew = !QFileInfo::exists(file);
    auto connection = connectionTo(file);
    auto leavesNothing = qScopeGuard([&] {
        if (!isNew)
            return;
        // The file is closed first, since Windows refuses to remove one that is open.
        connection->handle.reset();
        for (const QString &ending : {QString(), u"-wal"_qs, u"-shm"_qs})
            QFile::remove(file + ending);
    });
    // Nothing is written before it is clear that the file is sound and ours.
    if (!isChecked)
        checkForDamage(*connection);
    const QString tables = u"SELECT count(*) FROM sqlite_schema WHERE type = 'table'"_qs;
    // The name is compared without regard to case, as SQLite does with table names. When it is
    // missing, a second count tells an empty database from one with other tables.
    if (!table.isEmpty()
        && connection->run(tables + u" AND name = '%1' COLLATE NOCASE"_qs.arg(table)) == "0")
        throw DatabaseError(connection->run(tables) == "0" ? "the file holds no tables"
                                                           : "the file holds other data");
    // The change to WAL can already write to the file, hence its place after the checks. The empty
    // transaction at the end takes the write lock once, so a file that can't be written is noticed
    // here and not at the first row.
    connection->run(
        u"PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;"
        "PRAGMA cache_size = -8192; PRAGMA temp_store = MEMORY; PRAGMA secure_delete = OFF;"
        "BEGIN IMMEDIATE; COMMIT"_qs);
    sqlite3_wal_hook(connection->handle.get(), afterCommit, connection.get());
    leavesNothing.dismiss();
    return connection;
}

/// "SELECT TOP 3 Lap FROM ..." as "SELECT Lap FROM ... LIMIT 3", also in sub-queries.
QString withLimits(const QString &sql)
{
    // Strings, quoted names and comments are matched only to be passed over: a "TOP 3", a
    // parenthesis or a semicolon inside them must not count. Only the last alternative fills the
    // groups 1 and 2.
    static const QRegularExpression token(
        u"'[^']*'|\"[^\"]*\"|\\[[^\\]]*\\]|`[^`]*`|--[^\\n]*|/\\*.*?\\*/|[();]|"
        "(\\bSELECT(?:\\s+(?:DISTINCT|ALL))?)\\s+TOP\\s+(\\d+)\\b"_qs,
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    QString result;
    QStringList limits{QString()}; // of the statement and of every parenthesis that is open
    qsizetype copied = 0;
    for (auto matches = token.globalMatch(sql); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        result += sql.mid(copied, match.capturedStart() - copied);
        copied = match.capturedStart();
        if (match.capturedLength(2) > 0) {
            result += match.capturedView(1);
            copied = match.capturedEnd();
            // Kept until its statement or parenthesis ends: "SELECT TOP 3 a FROM (SELECT TOP 5 a
            // FROM b)" gets LIMIT 5 before the ")" and LIMIT 3 at the end. The line break keeps a
            // "--" comment at the end from swallowing the limit.
            limits.last() = u"\nLIMIT "_qs + match.captured(2);
        } else if (match.capturedView() == u"(") {
            // Each level has its own entry, empty as long as no TOP was seen there.
            limits.append(QString());
        } else if (match.capturedView() == u")" && limits.size() > 1) {
            // The first entry belongs to the statement itself, so a ")" too many takes nothing
            // away.
            result += limits.takeLast();
        } else if (match.capturedView() == u";") {
            result += std::exchange(limits.last(), QString());
        }
    }
    return result + sql.mid(copied) + limits.last();
}

int allowReading(void *, int action, const char *, const char *, const char *, const char *)
{
    const bool reads = action == SQLITE_SELECT || action == SQLITE_READ || action == SQLITE_FUNCTION
        || action == SQLITE_RECURSIVE;
    return reads ? SQLITE_OK : SQLITE_DENY;
}

} // namespace

// A quote inside the name is doubled: a"b becomes "a""b".
QString quoted(QAnyStringView name)
{
    return u'"' + name.toString().replace(u'"', u"\"\""_qs) + u'"';
}

Database::~Database()
{
    if (!isOpen())
        return;
    // sqlite3_exec() reports a failure, such as a COMMIT without a transaction, in its return
    // value, so this step throws nothing out of the destructor.
    sqlite3_exec(handle(), "COMMIT", nullptr, nullptr, nullptr);
    m_connection->close();
}

// Connects to the new file while the former one is still open, and leaves that only after success,
// so a failure keeps the former database in use. The exception is opening the same file again: it
// is closed first and stays closed if that fails.
bool Database::open(const QString &file, QString *reason, const QString &table)
{
    const QString path = QFileInfo(file).absoluteFilePath();
    // What trust() noted counts for one call, even if that call is for another file.
    const bool isTrusted = std::exchange(m_trusted, {}) == path;
    try {
        // The rows of the former file are committed here because leave() doesn't do it, and
        // closing a connection rolls an open transaction back.
        endTransaction();
        const bool wasOpen = path == m_file;
        if (wasOpen)
            close();
        // An earlier leave() may still be writing to this very file.
        waitUntilLeft(path);
        const auto next = connected(path, table, wasOpen || isTrusted);
        // Before the two assignments, since it ends in disconnect(), which clears both members.
        leave();
        m_connection = next;
        m_file = path;
        return true;
    } catch (const DatabaseError &error) {
        if (reason)
            *reason = QString::fromUtf8(error.what());
        return false;
    }
}

// Failures are thrown here, not returned as in open(). An empty name gives a database in memory,
// which takeMemoryTables() can fill.
void Database::openForReading(const QString &file, const std::atomic<bool> *stop)
{
    close();
    auto connection = std::make_shared<DatabaseConnection>();
    if (file.isEmpty())
        connection->open(":memory:", SQLITE_OPEN_READWRITE);
    else
        connection->open(file.toUtf8(), SQLITE_OPEN_READONLY);
    constexpr int StepsBetweenLooks = 1000;
    const auto isStopped = [](void *flag) { return int(*static_cast<std::atomic<bool> *>(flag)); };
    // SQLite looks at the flag every 1000 steps and breaks the running statement off once it is
    // set. The handler keeps the pointer, so the flag must live as long as the connection is used.
    if (stop)
        sqlite3_progress_handler(connection->handle.get(), StepsBetweenLooks, isStopped,
                                 const_cast<std::atomic<bool> *>(stop));
    m_connection = connection;
    m_file = file;
}

// Temporary tables can be seen by their own connection alone. As bytes they can go to another one,
// where takeMemoryTables() makes them the main database.
QByteArray Database::memoryTables() const
{
    sqlite3_int64 size = 0;
    const std::unique_ptr<unsigned char, void (*)(void *)> bytes(
        sqlite3_serialize(handle(), "temp", &size, 0), sqlite3_free);
    return bytes ? QByteArray(reinterpret_cast<char *>(bytes.get()), size) : QByteArray();
}

void Database::takeMemoryTables(const QByteArray &tables)
{
    // The memory must come from SQLite: with FREEONCLOSE it owns the bytes and frees them itself,
    // even when sqlite3_deserialize() fails. So nothing is freed here.
    auto *bytes = static_cast<unsigned char *>(sqlite3_malloc64(quint64(tables.size())));
    if (!bytes)
        throw DatabaseError("there is no room for the tables");
    std::ranges::copy(tables, bytes);
    connection().check(sqlite3_deserialize(handle(), "main", bytes, tables.size(), tables.size(),
                                           SQLITE_DESERIALIZE_FREEONCLOSE));
}

void Database::trust(const QString &file)
{
    m_trusted = QFileInfo(file).absoluteFilePath();
}

void Database::close()
{
    m_leaving = {}; // waits for its end
    if (!isOpen())
        return;
    // Disconnects even if the last commit throws.
    const auto closed = qScopeGuard([this] { disconnect(); });
    endTransaction();
}

/// As close(), but another thread brings the last rows from the write-ahead log into the file.
void Database::leave()
{
    if (!isOpen())
        return;
    // Otherwise closing the last connection would bring the log into the file on this thread.
    sqlite3_db_config(handle(), SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
    // The task takes the earlier futures along and waits for them first, so m_leaving alone stands
    // for all files that were left. The name is copied before disconnect() clears it.
    auto finish = [file = m_file.toUtf8(), formerFile = std::move(m_leaving),
                   earlierRows = std::move(m_connection->writingBack)]() mutable {
        formerFile = {};
        earlierRows = {};
        writeBack(file);
    };
    m_left.insert(m_file);
    disconnect();
    m_leaving = std::async(std::launch::async, std::move(finish));
}

// One future stands for the whole chain, so a file that was left earlier counts as leaving until
// the last task has ended.
bool Database::isLeaving(const QString &file) const
{
    return m_left.contains(file) && isUnderWay(m_leaving);
}

void Database::waitUntilLeft(const QString &file)
{
    if (m_left.contains(file))
        m_leaving = {};
}

void Database::disconnect()
{
    m_connection->close();
    m_connection = nullptr;
    m_file.clear();
    m_generation = nextGeneration();
}

// The generation goes with its connection; a side that ends up closed gets a new one. m_leaving,
// m_left and m_trusted stay where they are.
void Database::exchange(Database &other)
{
    std::swap(m_connection, other.m_connection);
    std::swap(m_file, other.m_file);
    std::swap(m_generation, other.m_generation);
    for (Database *database : {this, &other})
        if (!database->isOpen())
            database->m_generation = nextGeneration();
}

DatabaseConnection &Database::connection() const
{
    if (!isOpen())
        throw DatabaseError("the database is closed");
    return *m_connection;
}

sqlite3 *Database::handle() const
{
    return connection().handle.get();
}

sqlite3_stmt *Database::prepare(const QString &sql) const
{
    return connection().prepare(sql);
}

void Database::execute(const QString &sql)
{
    connection().run(sql);
}

void Database::begin()
{
    // Autocommit is off exactly while a transaction is open, so a second call does nothing.
    if (!sqlite3_get_autocommit(handle()))
        return;
    // Only a transaction that begins when all is in the file can begin the log anew.
    connection().writingBack = {};
    // Another program may keep its lock for long. The first row waits for it, and no other one.
    auto refused = qScopeGuard([this] { sqlite3_busy_timeout(handle(), 0); });
    // IMMEDIATE takes the write lock now. A plain BEGIN would take it at the first change, and the
    // refusal would come in the middle of the work.
    connection().run(u"BEGIN IMMEDIATE"_qs);
    refused.dismiss();
    sqlite3_busy_timeout(handle(), LongestWait);
}

void Database::commit()
{
    if (!isOpen() || sqlite3_get_autocommit(handle()))
        return;
    endTransaction();
    // The commit may just have started a write-back through afterCommit(). begin() would wait for
    // it, so the next transaction is then left to a later call.
    if (!isWritingBack())
        begin();
}

bool Database::isWritingBack() const
{
    return isOpen() && m_connection->isWritingBack();
}

void Database::executeInBackground(const QString &sql)
{
    // The task writes through another connection, which couldn't get the write lock while a
    // transaction is open here.
    endTransaction();
    // These settings belong to a connection, not to the file, so the task's own connection needs
    // them again.
    const QString setUp = u"PRAGMA synchronous = NORMAL;"
                          "PRAGMA temp_store = MEMORY; PRAGMA secure_delete = OFF;"_qs;
    std::future<void> &work = connection().writingBack;
    // With the earlier future moved into the task, the assignment below has nothing to wait for;
    // the task does the waiting, and the statements run in the order of the calls.
    auto next = [file = m_file.toUtf8(), statements = (setUp + sql).toUtf8(),
                 earlier = std::move(work)]() mutable {
        earlier = {};
        writeBack(file, statements);
    };
    work = std::async(std::launch::async, std::move(next));
}

void Database::endTransaction()
{
    if (isOpen() && !sqlite3_get_autocommit(handle()))
        connection().run(u"COMMIT"_qs);
}

QStringList Database::tables() const
{
    QStringList names;
    Query rows = query(u"SELECT name FROM sqlite_schema WHERE type = 'table'"_qs);
    while (rows.next())
        names.append(rows.text(0));
    return names;
}

bool Database::hasTable(const QString &name) const
{
    return tables().contains(name, Qt::CaseInsensitive);
}

// Shares the connection object, so that a query that outlives close() finds the handle gone
// instead of using a statement of a closed database.
struct Query::State
{
    std::shared_ptr<DatabaseConnection> connection;
    sqlite3_stmt *statement;
    QString sql; ///< empty when it is not kept
    bool ended = false;
    std::vector<std::pair<std::string, int>> asked; ///< columns by name

    State(std::shared_ptr<DatabaseConnection> used, sqlite3_stmt *prepared, const QString &text)
        : connection(std::move(used)), statement(prepared), sql(text)
    {
    }
    State(const State &) = delete;
    ~State()
    {
        if (!connection->handle)
            return;
        auto &idle = connection->idle;
        // Two queries with the same text can be alive at once. The first to go leaves its
        // statement for reuse, the other one is finalized.
        if (sql.isEmpty() || idle.contains(sql)) {
            sqlite3_finalize(statement);
            return;
        }
        // A full store is emptied as a whole, and the statement at hand becomes its first entry.
        if (idle.size() == MostIdleQueries) {
            for (sqlite3_stmt *other : std::as_const(idle))
                sqlite3_finalize(other);
            idle.clear();
        }
        // The reset ends the reading, which could otherwise hold up a checkpoint. It keeps the
        // bound values, so these are cleared separately.
        sqlite3_reset(statement);
        sqlite3_clear_bindings(statement);
        idle.insert(sql, statement);
    }

    /// The statement, which goes when the file changes.
    sqlite3_stmt *open() const
    {
        if (!connection->handle)
            throw DatabaseError("the database was closed");
        return statement;
    }
};

Query Database::query(const QString &sql, std::initializer_list<SqlValue> values) const
{
    return query(sql, std::span(values.begin(), values.size()));
}

Query Database::query(const QString &sql, std::span<const SqlValue> values) const
{
    DatabaseConnection &used = connection();
    // Taken out, not just looked up: a second query with the same text must not move the rows of
    // the first.
    sqlite3_stmt *statement = used.idle.take(sql);
    if (!statement)
        statement = used.prepare(sql);
    // From here on the query owns the statement, so it isn't lost when a value can't be bound.
    Query query(std::make_unique<Query::State>(m_connection, statement, sql));
    int number = 0;
    for (const SqlValue &value : values) {
        // SQLite counts parameters from 1.
        ++number;
        const QByteArray text = value.text().toUtf8();
        switch (value.kind()) {
        case SqlValue::Kind::Null:
            used.check(sqlite3_bind_null(statement, number));
            break;
        case SqlValue::Kind::Integer:
            used.check(sqlite3_bind_int64(statement, number, value.integer()));
            break;
        case SqlValue::Kind::Real:
            used.check(sqlite3_bind_double(statement, number, value.real()));
            break;
        case SqlValue::Kind::Text:
            // SQLITE_TRANSIENT makes SQLite copy the bytes, since `text` ends with this round of
            // the loop.
            used.check(
                sqlite3_bind_text(statement, number, text, int(text.size()), SQLITE_TRANSIENT));
            break;
        }
    }
    return query;
}

Query Database::readOnlyQuery(const QString &sql) const
{
    // Rights are checked while a statement is prepared, so the authorizer is needed only until
    // this method returns.
    sqlite3_set_authorizer(handle(), allowReading, nullptr);
    const auto allowAll =
        qScopeGuard([this] { sqlite3_set_authorizer(handle(), nullptr, nullptr); });
    sqlite3_stmt *statement = m_connection->prepare(withLimits(sql));
    // Without a text the statement is finalized and not kept for query(). It has its owner before
    // the check below, which may throw.
    Query query(std::make_unique<Query::State>(m_connection, statement, QString()));
    // Nobody is asked about VACUUM, which can write any file.
    if (!sqlite3_stmt_readonly(statement))
        throw DatabaseError("not authorized");
    return query;
}

Query::Query(std::unique_ptr<State> state) : m_state(std::move(state)) {}
Query::Query(Query &&) noexcept = default;
Query::~Query() = default;

bool Query::next()
{
    sqlite3_stmt *statement = m_state->open();
    // Stepping on after the end would start the statement again from its first row.
    if (m_state->ended)
        return false;
    const int result = sqlite3_step(statement);
    // Set before the result is checked, so a query that failed has ended as well.
    m_state->ended = result != SQLITE_ROW;
    m_state->connection->check(result);
    return !m_state->ended;
}

// Gives -1 for an unknown name, where found() throws. Case doesn't matter, and the first of
// several equal names wins. The list of known names is compared exactly, so "Lap" and "lap" get an
// entry each.
int Query::column(const char *name) const
{
    // Loops over many rows ask for the same few names.
    for (const auto &[asked, column] : m_state->asked) {
        if (std::strcmp(asked.data(), name) == 0)
            return column;
    }
    for (int column = 0; column < columnCount(); ++column) {
        if (qstricmp(sqlite3_column_name(m_state->statement, column), name) == 0) {
            m_state->asked.emplace_back(name, column);
            return column;
        }
    }
    return -1;
}

int Query::found(const char *name) const
{
    const int column = this->column(name);
    if (column < 0)
        throw DatabaseError(std::string("no such column: ") + name);
    return column;
}

int Query::columnCount() const
{
    return sqlite3_column_count(m_state->open());
}

QString Query::columnName(int column) const
{
    return QString::fromUtf8(sqlite3_column_name(m_state->open(), column));
}

// Empty for a column that is an expression, as SQLite knows a declared type only for columns of
// tables.
QString Query::columnDeclaration(int column) const
{
    return QString::fromUtf8(sqlite3_column_decltype(m_state->open(), column));
}

// The type is that of the value in this row, not of the column. NULL and blobs both give an empty
// value.
SqlValue Query::value(int column) const
{
    sqlite3_stmt *statement = m_state->open();
    switch (sqlite3_column_type(statement, column)) {
    case SQLITE_INTEGER:
        return sqlite3_column_int64(statement, column);
    case SQLITE_FLOAT:
        return sqlite3_column_double(statement, column);
    case SQLITE_TEXT: {
        const auto *text = static_cast<const char16_t *>(sqlite3_column_text16(statement, column));
        // The size is in bytes, the view counts units of two: "Lap" has 6 bytes and 3 units. It
        // must be asked after the text, which may be converted to UTF-16 first.
        return QStringView(text, sqlite3_column_bytes16(statement, column) / 2);
    }
    default:
        return {};
    }
}

bool Query::isNull(int column) const
{
    return sqlite3_column_type(m_state->open(), column) == SQLITE_NULL;
}

// SQLite converts what isn't an integer: NULL gives 0, so only isNull() tells the two apart. The
// same goes for real().
qint64 Query::integer(int column) const
{
    return sqlite3_column_int64(m_state->open(), column);
}

double Query::real(int column) const
{
    return sqlite3_column_double(m_state->open(), column);
}

QString Query::text(int column) const
{
    sqlite3_stmt *statement = m_state->open();
    // Fetched before its length, in a statement of its own: the call may convert the value, and
    // the order in which arguments are evaluated isn't fixed. NULL gives an empty text.
    const auto *text = reinterpret_cast<const char *>(sqlite3_column_text(statement, column));
    return QString::fromUtf8(text, sqlite3_column_bytes(statement, column));
}
