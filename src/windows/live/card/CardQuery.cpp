#include "CardQuery.h"

#include "Job.h"
#include "Laps.h"
#include "RecordQuery.h"
#include "SessionStore.h"
#include "ShownCars.h"
#include "TextLiterals.h"

#include <QRegularExpression>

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
    std::vector<std::pair<QString, std::shared_ptr<RecordSet>>> lapLists; ///< by name
    std::shared_ptr<std::atomic<bool>> stop;
};

/// Those raced under green from beginning to end, or the others. The flag of a lap, which the
/// card's table has, is only the one at its end.
std::shared_ptr<RecordSet> lapsByFlag(bool areGreen)
{
    auto laps = std::make_shared<RecordSet>();
    laps->addColumn(u"Car"_qs, ColumnType::Text);
    laps->addColumn(u"Lap"_qs, ColumnType::Int32);
    for (const TCompetitorInfo &car : DisplayCompetitors()) {
        for (int number = 1; number < car.LapList.size(); ++number) {
            const TLapTimes &lap = car.LapList[number];
            const bool isGreen = isGreenLap(car.LapList, number) && !hadCaution(lap);
            if (!lap.TrackStatus.isEmpty() && isGreen == areGreen)
                laps->insert({{0, car.Number}, {1, number}});
        }
    }
    return laps;
}

/// Not as the end of a longer one.
bool hasWord(const QString &sql, const QString &word)
{
    return sql.contains(
        QRegularExpression(u"\\b%1\\b"_qs.arg(word), QRegularExpression::CaseInsensitiveOption));
}

CardQuery::Result execute(const Task &task)
{
    try {
        Database database;
        database.openForReading(task.file, task.stop.get());
        if (!task.memoryTables.isEmpty())
            database.takeMemoryTables(task.memoryTables);
        if (task.table)
            copyToTable(*task.table, database, task.tableName, {{"FastLaps", "Car, LapTime"}});
        for (const auto &[name, laps] : task.lapLists)
            copyToTable(*laps, database, name);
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
    for (const auto &[name, areGreen] :
         {std::pair(u"GreenLaps"_qs, true), {u"NonGreenLaps"_qs, false}})
        if (hasWord(sql, name))
            task.lapLists.emplace_back(name, lapsByFlag(areGreen));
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
