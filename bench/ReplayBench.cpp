/*
 * Compares the time velorin-replay takes for a race log with the time bare SQLite takes to insert
 * the rows that the replay stored. The log comes from the command line or, without one, from
 * velorin-feed. The replay has to end first, because its database is then the source that
 * PlainInserts reads, both for the schema and for the rows. PlainInserts alternates between
 * reading a batch and writing it, and its clock runs for the writing alone. A failing program or a
 * failing SQLite call that goes through check() ends the benchmark with exit code 1.
 */
#include "Database.h"
#include "Help.h"
#include "TextLiterals.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>

#include <sqlite3.h>

#include <cstdio>
#include <cstdlib>

namespace {

constexpr char Use[] =
    R"(A 24-hour race of 60 cars through velorin-replay, against plain prepared inserts of the rows that
it stored: one by one, 2,000 to a transaction, into the same tables with the same indexes.
)";

// Also bounds the memory for a table, since copy() holds one transaction's rows at a time.
constexpr int RowsPerTransaction = 2'000;

// One deleter for three handle types: unique_ptr calls it with its own pointer type, which picks
// the overload. It isn't called for a null pointer.
struct Closer
{
    void operator()(sqlite3 *database) const { sqlite3_close(database); }
    void operator()(sqlite3_stmt *statement) const { sqlite3_finalize(statement); }
    void operator()(sqlite3_value *value) const { sqlite3_value_free(value); }
};
using Connection = std::unique_ptr<sqlite3, Closer>;
using Statement = std::unique_ptr<sqlite3_stmt, Closer>;
using Value = std::unique_ptr<sqlite3_value, Closer>;

// Starts a program that lies beside this executable and waits without a time limit, so the caller
// can use the program's output files as soon as this returns.
void run(const QString &program, const QStringList &arguments)
{
    QProcess process;
    process.setProcessChannelMode(QProcess::ForwardedChannels);
    process.start(QCoreApplication::applicationDirPath() + u'/' + program, arguments);
    process.waitForFinished(-1);
    if (process.exitStatus() != QProcess::NormalExit || process.exitCode() != 0)
        std::exit(1);
}

// SQLITE_ROW and SQLITE_DONE are the good results of sqlite3_step, SQLITE_OK that of the other
// calls, so one check serves them all. The message is read from the connection at once, before
// another call can replace it.
void check(sqlite3 *database, int result)
{
    if (result == SQLITE_OK || result == SQLITE_ROW || result == SQLITE_DONE)
        return;
    std::fprintf(stderr, "%s\n", sqlite3_errmsg(database));
    std::exit(1);
}

// Creates the file if it doesn't exist, which is how the target of the plain inserts comes into
// being.
Connection opened(const QString &file)
{
    sqlite3 *database = nullptr;
    check(database, sqlite3_open(file.toUtf8(), &database));
    return Connection(database);
}

Statement prepared(const Connection &database, const QString &sql)
{
    sqlite3_stmt *statement = nullptr;
    check(database.get(),
          sqlite3_prepare_v2(database.get(), sql.toUtf8(), -1, &statement, nullptr));
    return Statement(statement);
}

void execute(const Connection &database, const QString &sql)
{
    check(database.get(), sqlite3_exec(database.get(), sql.toUtf8(), nullptr, nullptr, nullptr));
}

// Keeps the type that the value was stored with. Text is bound without a copy (SQLITE_STATIC), so
// the value must live until the insert has been stepped. Columns count from 1.
void bind(sqlite3_stmt *insert, int column, sqlite3_value *value)
{
    switch (sqlite3_value_type(value)) {
    case SQLITE_TEXT:
        sqlite3_bind_text(insert, column, reinterpret_cast<const char *>(sqlite3_value_text(value)),
                          sqlite3_value_bytes(value), SQLITE_STATIC);
        break;
    case SQLITE_INTEGER:
        sqlite3_bind_int64(insert, column, sqlite3_value_int64(value));
        break;
    case SQLITE_FLOAT:
        sqlite3_bind_double(insert, column, sqlite3_value_double(value));
        break;
    default:
        sqlite3_bind_null(insert, column);
    }
}

class PlainInserts
{
public:
    PlainInserts(const QString &from, const QString &to) : m_from(opened(from)), m_to(opened(to))
    {
        // As SessionDatabase.
        execute(m_to,
                u"PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;"
                "PRAGMA wal_autocheckpoint = 4000; PRAGMA cache_size = -8192;"_qs);
    }

    // Creates the whole schema before the first row is copied, so that the inserts pay for keeping
    // the indexes up to date, as the replay does.
    void run()
    {
        const Statement schema =
            prepared(m_from, u"SELECT sql, name, type = 'table' FROM sqlite_schema"_qs);
        QStringList tables;
        while (sqlite3_step(schema.get()) == SQLITE_ROW) {
            const auto text = [&schema](int column) {
                return QString::fromUtf8(
                    reinterpret_cast<const char *>(sqlite3_column_text(schema.get(), column)));
            };
            // An automatic index has NULL in place of its SQL. That becomes an empty text here,
            // for which sqlite3_exec does nothing.
            execute(m_to, text(0));
            if (sqlite3_column_int(schema.get(), 2))
                tables += text(1);
        }
        for (const QString &table : tables)
            copy(table);
    }

    // Both are totals over all tables, complete once run() has returned.
    int rows = 0;
    double seconds = 0; ///< without the reading

private:
    void copy(const QString &table)
    {
        const Statement select = prepared(m_from, u"SELECT * FROM "_qs + quoted(table));
        const int columns = sqlite3_column_count(select.get());
        // One placeholder for each column: three columns give "?" and twice ",?", thus VALUES
        // (?,?,?).
        const Statement insert = prepared(
            m_to,
            u"INSERT INTO %1 VALUES (?%2)"_qs.arg(quoted(table), u",?"_qs.repeated(columns - 1)));
        std::vector<Value> values;
        // The end shows only when a step finds no further row. A table of exactly 2,000 rows fills
        // the first batch, and the second pass then writes an empty transaction; an empty table
        // does the same in its single pass.
        for (bool isLast = false; !isLast;) {
            values.clear();
            while (int(values.size()) < columns * RowsPerTransaction && !isLast) {
                isLast = sqlite3_step(select.get()) != SQLITE_ROW;
                // A column's value is valid until the next step of the select, so the batch keeps
                // copies that it owns.
                for (int column = 0; column < columns && !isLast; ++column)
                    values.emplace_back(
                        sqlite3_value_dup(sqlite3_column_value(select.get(), column)));
            }
            insertRows(insert.get(), values, columns);
        }
    }

    void insertRows(sqlite3_stmt *insert, const std::vector<Value> &values, int columns)
    {
        QElapsedTimer timer;
        timer.start();
        execute(m_to, u"BEGIN"_qs);
        // The inner loop moves value on by one row's columns; rows goes up once for each row.
        for (size_t value = 0; value < values.size(); ++rows) {
            for (int column = 1; column <= columns; ++column)
                bind(insert, column, values[value++].get());
            check(m_to.get(), sqlite3_step(insert));
            // Makes the statement ready for new values. The old bindings stay, but each column is
            // bound again for the next row.
            sqlite3_reset(insert);
        }
        execute(m_to, u"COMMIT"_qs);
        seconds += double(timer.nsecsElapsed()) / 1e9;
    }

    // The statements are locals of the methods and are finalized before these close; sqlite3_close
    // refuses a connection that still has statements.
    Connection m_from, m_to;
};

} // namespace

int main(int argc, char **argv)
{
    if (asksForHelp(argc, argv, Use))
        return 0;
    const QCoreApplication application(argc, argv);
    // Declared before the connections in plain, so these are closed before the folder is removed.
    const QTemporaryDir folder;
    QString log = application.arguments().value(1);
    if (log.isEmpty()) {
        log = folder.filePath(u"day.log"_qs);
        run(u"velorin-feed"_qs,
            {u"--log"_qs, log, u"--session"_qs, u"race"_qs, u"--hours"_qs, u"24"_qs, u"--cars"_qs,
             u"60"_qs, u"--lines"_qs, u"25"_qs});
    }
    const QString database = folder.filePath(u"replay.abs"_qs);
    QElapsedTimer timer;
    timer.start();
    run(u"velorin-replay"_qs, {log, database});
    // Includes the start of the process. A replay of 45 s against 30 s of plain inserts is printed
    // as 1.50.
    const double replay = double(timer.elapsed()) / 1000;
    PlainInserts plain(database, folder.filePath(u"plain.abs"_qs));
    plain.run();
    std::printf("%d rows stored; plain inserts of them take %.2f s\n"
                "the replay takes %.2f times as long\n",
                plain.rows, plain.seconds, replay / plain.seconds);
}
