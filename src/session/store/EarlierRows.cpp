#include "EarlierRows.h"

#include "Model.h"
#include "OfDatabase.h"
#include "TextLiterals.h"

namespace {

/// How far a log went when its file was opened.
struct LogEnd
{
    qint64 row = 0;
    qint64 elapsed = 0;
};

qint64 highest(const Table &log, const char *column)
{
    Query last = log.select(u"ORDER BY %1 DESC LIMIT 1"_qs.arg(QLatin1String(column)));
    return last.next() ? last.integer(column) : 0;
}

OfDatabase<std::map<const Table *, LogEnd>> logEnds;

const LogEnd &endOf(const Table &log)
{
    auto &known = logEnds.present();
    auto end = known.find(&log);
    if (end == known.end())
        end = known.insert({&log, {highest(log, "IDX"), highest(log, "ElapsedTime")}}).first;
    return end->second;
}

} // namespace

bool isEarlierRow(const Table &log, const QString &number, const char *column, const QString &name,
                  qint64 elapsed, qint64 timeOfDay)
{
    const LogEnd &end = endOf(log);
    if (end.row == 0 || elapsed > end.elapsed)
        return false;
    // A "+" keeps SQLite from the indexes that find far more rows. Before the start only the time
    // of day tells rows apart.
    return log
        .select(u"WHERE ElapsedTime = ? AND +Number = ? AND +%1 = ? AND SessionCode = ? "
                "AND (ElapsedTime > 0 OR TOD = ?) AND +IDX <= ?"_qs.arg(QLatin1String(column)),
                {elapsed, number, name, SessionRecord.SessionCode, timeOfDay, end.row})
        .next();
}

void rowsMoved(int fromGeneration)
{
    logEnds.takeFrom(fromGeneration);
}

void noteEarlierRows()
{
    endOf(SectionLogTable);
    endOf(LineCrossingLogTable);
}

qint64 lastEarlierRow(const Table &log)
{
    return endOf(log).row;
}
