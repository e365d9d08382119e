#include "StintRows.h"

#include "Numbers.h"
#include "OfDatabase.h"
#include "Stints.h"
#include "StoredRow.h"
#include "Vocabulary.h"

#include <QHash>

#include <limits>

namespace {

struct StintRow
{
    StintRow(const TCompetitorInfo &car, const TStint &stint)
        : sessionCode(stint.SessionCode),
          number(car.Number),
          className(car.ClassName),
          driver(stint.DriverName),
          overruled(car.OverruledDriver),
          transponder(stint.TransponderID > 0 ? stint.TransponderID : car.TransponderID),
          startTime(stint.StartTime),
          startLap(stint.StartLap),
          startRank(stint.StartRank),
          startTOD(stint.StartTOD)
    {
    }
    bool operator==(const StintRow &) const = default;

    QString sessionCode, number, className, driver, overruled;
    qint32 transponder, startTime, startLap, startRank;
    double startTOD;
};

/// What the rows of running stints hold, by car number and transponder.
using RunningRows = QHash<std::pair<QString, qint32>, StintRow>;

RunningRows &runningRows()
{
    static OfDatabase<RunningRows> rows;
    return rows.present();
}

void write(qint64 row, const TCompetitorInfo &car, const TStint &stint)
{
    const StintRow values(car, stint);
    const bool runs = stint.EndTime == 0;
    const auto end = [runs](auto value) { return runs ? SqlValue() : SqlValue(value); };
    const auto start = [&stint](auto value) { // none when nobody has seen it
        return stint.StartTime == NotSeen ? SqlValue() : SqlValue(value);
    };
    const Cells cells = {{"SessionCode", values.sessionCode},
                         {"Number", values.number},
                         {"Class", values.className},
                         {"TransponderID", values.transponder},
                         {"DriverName", values.driver},
                         {"StartTime", start(values.startTime)},
                         {"StartLap", values.startLap},
                         {"StartTOD", start(values.startTOD)},
                         {"StartRank", start(values.startRank)},
                         {"EndTime", end(stint.EndTime)},
                         {"EndLap", end(stint.EndLap)},
                         {"EndTOD", end(stint.EndTOD)},
                         {"EndRank", end(stint.EndRank)},
                         {"Status", runs ? u"RUNNING" : u"COMPLETED"},
                         {"OverruledDriver", values.overruled}};
    if (row > 0)
        StintsTable.update(row, cells);
    else
        StintsTable.insert(cells);
    if (runs)
        runningRows().insert({values.number, values.transponder}, values);
}

qint64 findOpenRow(const StintRow &stint, qint32 startLap)
{
    return StintsTable.find({{"SessionCode", stint.sessionCode},
                             {"Number", stint.number},
                             {"TransponderID", stint.transponder},
                             {"StartLap", startLap},
                             {"EndLap", nullptr}});
}

/// None when nobody has seen it begin.
SqlValue startOf(const StintRow &stint)
{
    return stint.startTime == NotSeen ? SqlValue() : SqlValue(stint.startTime);
}

/// Stints of a car start at different times.
qint64 findRow(const StintRow &stint)
{
    return StintsTable.find({{"SessionCode", stint.sessionCode},
                             {"Number", stint.number},
                             {"TransponderID", stint.transponder},
                             {"StartTime", startOf(stint)}});
}

/// Until then nobody else has driven since the car was met.
qint32 endOf(const TStint &stint)
{
    return stint.EndTime > 0 ? stint.EndTime : std::numeric_limits<qint32>::max();
}

/// Of the first stint, when the row that runs at its end knows that.
void takeStoredStart(TCompetitorInfo &car)
{
    TStint &stint = car.StintList[0];
    const StintRow values(car, stint);
    Query rows = StintsTable.select(
        u"WHERE SessionCode = ? AND Number = ? AND TransponderID = ? AND StartTime < ? "
        "AND (EndTime IS NULL OR EndTime >= ?) ORDER BY StartTime DESC LIMIT 1"_qs,
        {values.sessionCode, values.number, values.transponder, endOf(stint), endOf(stint)});
    if (!rows.next())
        return;
    const StoredRow row(rows);
    row.read("StartTime", stint.StartTime);
    row.read("StartLap", stint.StartLap);
    row.read("StartTOD", stint.StartTOD);
    row.read("StartRank", stint.StartRank);
    stint.Duration = std::max(0, stint.EndTime - stint.StartTime);
    car.StintStartTime = car.StintList.last().StartTime;
}

/// Until then the car's stints are told.
qint32 endOfTold(const TCompetitorInfo &car)
{
    return std::max(roundToInt32(SessionRecord.ElapsedSeconds * unitsPerSecond()),
                    car.StintList.last().StartTime);
}

/// Of the stint that runs, when the file has seen it since.
void takeStoredEnd(TCompetitorInfo &car)
{
    TStint &stint = car.StintList.last();
    if (stint.EndTime > 0)
        return;
    const StintRow values(car, stint);
    Query rows = StintsTable.select(
        u"WHERE SessionCode = ? AND Number = ? AND TransponderID = ? "
        "AND coalesce(StartTime, 0) <= ? AND EndTime > ? ORDER BY StartTime DESC LIMIT 1"_qs,
        {values.sessionCode, values.number, values.transponder, endOfTold(car), endOfTold(car)});
    if (!rows.next())
        return;
    const StoredRow row(rows);
    row.read("EndTime", stint.EndTime);
    row.read("EndLap", stint.EndLap);
    row.read("EndTOD", stint.EndTOD);
    row.read("EndRank", stint.EndRank);
}

} // namespace

void insertStintRow(const TCompetitorInfo &car, const TStint &stint)
{
    if (!isWritten(StintsTable))
        return;
    if (findRow(StintRow(car, stint)) == 0)
        write(0, car, stint);
}

void followStintRow(const TCompetitorInfo &car, const TStint &stint, qint32 formerStartLap)
{
    if (!isWritten(StintsTable))
        return;
    const StintRow values(car, stint);
    const auto known = runningRows().constFind({values.number, values.transponder});
    if (known != runningRows().cend() && *known == values)
        return;
    const qint64 row = findOpenRow(values, formerStartLap);
    write(row > 0 ? row : findRow(values), car, stint);
}

void closeStintRow(const TCompetitorInfo &car, const TStint &stint, qint32 formerStartLap)
{
    if (!isWritten(StintsTable))
        return;
    const StintRow values(car, stint);
    const qint64 row = findOpenRow(values, formerStartLap);
    write(row > 0 ? row : findRow(values), car, stint);
}

void saveStintRow(const TCompetitorInfo &car, const TStint &stint)
{
    if (isWritten(StintsTable))
        write(findRow(StintRow(car, stint)), car, stint);
}

void storeStintsInPlace(TCompetitorInfo &car)
{
    if (!isWritten(StintsTable) || car.StintList.isEmpty())
        return;
    const TStint &first = car.StintList[0];
    if (first.StartTime == NotSeen)
        takeStoredStart(car);
    takeStoredEnd(car);
    const StintRow values(car, first);
    const qint32 since = first.StartTime == NotSeen ? endOf(first) : first.StartTime;
    SessionDatabase.begin();
    SessionDatabase
        .query(u"DELETE FROM Stints WHERE SessionCode = ? AND Number = ? AND TransponderID = ? "
               "AND (EndTime IS NULL OR EndTime > ?) AND coalesce(StartTime, 0) <= ?"_qs,
               {values.sessionCode, values.number, values.transponder, since, endOfTold(car)})
        .next();
    runningRows().remove({values.number, values.transponder});
    for (const TStint &stint : car.StintList)
        write(findRow(StintRow(car, stint)), car, stint);
}

void replaceStintRows(const TCompetitorInfo &car, const DynArray<TStint> &former)
{
    if (!isWritten(StintsTable))
        return;
    for (const TStint &stint : former) {
        const StintRow row(car, stint);
        StintsTable.remove({{"SessionCode", row.sessionCode},
                            {"Number", row.number},
                            {"TransponderID", row.transponder},
                            {"StartTime", startOf(row)}});
        runningRows().remove({row.number, row.transponder});
    }
    for (const TStint &stint : car.StintList)
        write(0, car, stint);
    CommitSession();
}
