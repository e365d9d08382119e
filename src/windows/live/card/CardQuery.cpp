#include "CardQuery.h"

#include "Job.h"
#include "RecordQuery.h"
#include "SessionStore.h"
#include "TextLiterals.h"

namespace {

/// More than any table has; what makes more never ends.
constexpr int MostRows = 2'000'000;

/// What the job takes along from the UI thread.
struct Task
{
    QString sql;
    QString file;
    QByteArray memoryTables; ///< in place of the file
    std::shared_ptr<RecordSet> table;
    QString tableName;
    std::shared_ptr<std::atomic<bool>> stop;
};

CardQuery::Result execute(const Task &task)
{
    try {
        Database database;
        database.openForReading(task.file, task.stop.get());
        if (!task.memoryTables.isEmpty())
            database.takeMemoryTables(task.memoryTables);
        if (task.table)
            copyToTable(*task.table, database, task.tableName, {{"FastLaps", "Car, LapTime"}});
        auto rows = std::make_shared<RecordSet>();
        fill(*rows, database.readOnlyQuery(task.sql), MostRows);
        return {rows, {}};
    } catch (const DatabaseError &error) {
        return {nullptr, QString::fromUtf8(error.what())};
    }
}

} // namespace

void CardQuery::run(const QString &sql, const RecordSet &table, const QString &tableName,
                    std::function<void(const Result &)> done)
{
    stop();
    m_stop = std::make_shared<std::atomic<bool>>(false);
    Task task{.sql = sql, .tableName = tableName, .stop = m_stop};
    if (sql.contains(tableName, Qt::CaseInsensitive))
        task.table = table.clone();
    else if (SessionDatabase.isOpen() && SessionDatabase.hasTable(u"SessionLog"_qs))
        task.file = SessionDatabase.file();
    else if (SessionDatabase.isOpen())
        task.memoryTables = SessionDatabase.memoryTables();
    runJob(
        this, [task] { return execute(task); },
        [this, stopped = m_stop, done = std::move(done)](const Result &result) {
            if (*stopped)
                return;
            m_stop.reset();
            done(result);
        });
}

void CardQuery::stop()
{
    if (const auto running = std::exchange(m_stop, nullptr))
        *running = true;
}
