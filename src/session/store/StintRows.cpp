#include "StintRows.h"

#include "DateTimes.h"
#include "Drivers.h"
#include "ModelSettings.h"
#include "OfDatabase.h"
#include "SectionTimes.h"

#include <QHash>

#include <limits>

namespace {

bool isStored()
{
    return DatabaseEnabled && StintsTable.isOpen();
}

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
    const Cells cells = {
        {"SessionCode", values.sessionCode},  {"Number", values.number},
        {"Class", values.className},          {"TransponderID", values.transponder},
        {"DriverName", values.driver},        {"StartTime", values.startTime},
        {"StartLap", values.startLap},        {"StartTOD", values.startTOD},
        {"StartRank", values.startRank},      {"EndTime", end(stint.EndTime)},
        {"EndLap", end(stint.EndLap)},        {"EndTOD", end(stint.EndTOD)},
        {"EndRank", end(stint.EndRank)},      {"Status", runs ? u"RUNNING" : u"COMPLETED"},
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

/// Stints of a car start at different times.
qint64 findRow(const StintRow &stint)
{
    return StintsTable.find({{"SessionCode", stint.sessionCode},
                             {"Number", stint.number},
                             {"TransponderID", stint.transponder},
                             {"StartTime", stint.startTime}});
}

/// A stint that began before this one and still stands open; 0 = none.
qint64 findForgottenRow(const StintRow &stint)
{
    Query rows = StintsTable.select(
        u"WHERE SessionCode = ? AND Number = ? AND TransponderID = ? AND EndLap IS NULL "
        "AND StartTime < ?"_qs,
        {stint.sessionCode, stint.number, stint.transponder, stint.startTime});
    return rows.next() ? rows.integer("IDX") : 0;
}

/// The last stint that the car has begun by now; a query without a row when there is none. Where
/// the feed tells the run again, the table has some that are yet to come. An entry may come without
/// its transponder at first.
Query lastBegun(const TCompetitorInfo &car, qint64 now)
{
    return StintsTable.select(
        u"WHERE SessionCode = ?1 AND Number = ?2 AND (?3 < 0 OR TransponderID = ?3) "
        "AND StartTime <= ?4 ORDER BY StartTime DESC LIMIT 1"_qs,
        {SessionRecord.SessionCode, car.Number, car.TransponderID, now});
}

/// 0 = the clock isn't known yet.
qint64 elapsedNow(const TCompetitorInfo &car)
{
    return std::max<qint64>({timeUnits(qint64(SessionRecord.ElapsedSeconds * 1000)),
                             car.Location.LastCrossingTime, car.LapStartTime});
}

/// Laps may tell another driver than the entry, which is repeated all the same.
bool isToldAsBefore(const TCompetitorInfo &car, const QString &overruled)
{
    Query entry = CompetitorsTable.select(u"WHERE SessionCode = ? AND Number = ?"_qs,
                                          {SessionRecord.SessionCode, car.Number});
    return car.Driver == overruled
        || (entry.next() && car.Driver == entry.text("FirstName") + u' ' + entry.text("LastName"));
}

} // namespace

void continueStoredStints(const TCompetitorInfo &car, TStint &stint)
{
    if (!isStored())
        return;
    const qint64 now = elapsedNow(car);
    Query last = lastBegun(car, now);
    if (!last.next())
        return;
    if (last.isNull("EndLap") || last.integer("EndTime") >= now) {
        stint.StartLap = qint32(last.integer("StartLap"));
        stint.StartTime = qint32(last.integer("StartTime"));
        stint.StartTOD = last.real("StartTOD");
        stint.StartRank = qint32(last.integer("StartRank"));
    } else if (last.integer("EndTime") > stint.StartTime) {
        stint.StartLap = qint32(last.integer("EndLap")) + 1;
        stint.StartTime = qint32(last.integer("EndTime"));
        stint.StartTOD = last.real("EndTOD");
        stint.StartRank = qint32(last.integer("EndRank"));
    }
}

void recallNamedDriver(TCompetitorInfo &car)
{
    if (!isStored())
        return;
    const qint64 now = elapsedNow(car);
    Query last = lastBegun(car, now > 0 ? now : std::numeric_limits<qint64>::max());
    const QString overruled = last.next() ? last.text("OverruledDriver") : QString();
    if (overruled.isEmpty() || (!car.Driver.isEmpty() && !isToldAsBefore(car, overruled)))
        return;
    const PooledText told(car.Driver);
    setDriver(car, last.text("DriverName"));
    car.OverruledDriver = overruled;
    for (int lap = int(last.integer("StartLap")); car.LapList.has(lap); ++lap)
        if (car.LapList[lap].Driver == told) // the feed has told some already
            car.LapList[lap].Driver = car.Driver;
}

void insertStintRow(const TCompetitorInfo &car, const TStint &stint)
{
    if (!isStored())
        return;
    const StintRow values(car, stint);
    if (const qint64 row = stint.StartLap > 0 ? findForgottenRow(values) : 0) {
        StintsTable.update(row,
                           {{"Class", car.ClassName},
                            {"EndTime", stint.StartTime},
                            {"EndLap", stint.StartLap},
                            {"EndTOD", stint.StartTOD},
                            {"EndRank", stint.StartRank},
                            {"Status", u"COMPLETE"}});
    }
    if (findRow(values) == 0)
        write(0, car, stint);
}

void followStintRow(const TCompetitorInfo &car, TStint &stint, qint32 formerStartLap)
{
    if (!isStored())
        return;
    const StintRow values(car, stint);
    const auto known = runningRows().constFind({values.number, values.transponder});
    if (known != runningRows().cend() && *known == values)
        return;
    // It has moved to the start of a stored one, which is the same stint told again.
    if (known != runningRows().cend() && known->startTime != values.startTime
        && findRow(values) > 0)
        StintsTable.remove({{"IDX", findRow(*known)}, {"EndLap", nullptr}});
    qint64 row = findOpenRow(values, formerStartLap);
    if (row == 0 && car.StintList.size() == 1) {
        continueStoredStints(car, stint);
        row = findOpenRow(values, stint.StartLap);
    }
    write(row > 0 ? row : findRow(StintRow(car, stint)), car, stint);
}

void closeStintRow(const TCompetitorInfo &car, const TStint &stint, qint32 formerStartLap)
{
    if (!isStored())
        return;
    const StintRow values(car, stint);
    const qint64 row = findOpenRow(values, formerStartLap);
    write(row > 0 ? row : findRow(values), car, stint);
}

void saveStintRow(const TCompetitorInfo &car, const TStint &stint)
{
    if (isStored())
        write(findRow(StintRow(car, stint)), car, stint);
}

void closeForgottenStintRows()
{
    if (!isStored())
        return;
    SessionDatabase.begin();
    SessionDatabase
        .query(u"UPDATE Stints SET Status = 'COMPLETED', (EndTime, EndLap, EndTOD, EndRank) = ("
               "SELECT max(StartTime, coalesce(max(ElapsedTime), 0)), "
               "max(StartLap, coalesce(Laps, 0)), "
               "StartTOD + max(0, coalesce(ElapsedTime, 0) - StartTime) / ?, Rank "
               "FROM SessionLog WHERE Number = Stints.Number AND SessionCode = Stints.SessionCode) "
               "WHERE SessionCode = ? AND EndLap IS NULL"_qs,
               {double(timeUnits(MillisecondsPerDay)), SessionRecord.SessionCode})
        .next();
}

void replaceStintRows(const TCompetitorInfo &car, const DynArray<TStint> &former)
{
    if (!isStored())
        return;
    for (const TStint &stint : former) {
        const StintRow row(car, stint);
        StintsTable.remove({{"SessionCode", row.sessionCode},
                            {"Number", row.number},
                            {"TransponderID", row.transponder},
                            {"StartTime", row.startTime}});
        runningRows().remove({row.number, row.transponder});
    }
    for (const TStint &stint : car.StintList)
        write(0, car, stint);
    CommitSession();
}
