#include "Drivers.h"
#include "EntryColumns.h"
#include "LapStatistics.h"
#include "ModelSettings.h"
#include "Registry.h"
#include "Restore.h"
#include "RunningOrders.h"
#include "SessionStore.h"
#include "Stints.h"
#include "ToldValues.h"

#include <array>

namespace {

Query rowsOf(const Table &table, const StoredCar &car, const QString &order)
{
    return table.select(
        u"WHERE SessionCode = ? AND Number = ? AND coalesce(TransponderID, -1) = ? ORDER BY "_qs
            + order,
        {SessionRecord.SessionCode, car.first, car.second});
}

/// The name is stored as a whole, in parts, or both.
void restoreName(const StoredRow &row, TCompetitorInfo &car)
{
    if (QString name; row.read("FullName", name)) {
        const qsizetype blank = name.indexOf(u' ');
        car.FirstName = name.left(blank + 1);
        car.LastName = name.mid(std::max(qsizetype(0), blank), 80).trimmed();
    }
    row.read("FirstName", car.FirstName);
    row.read("LastName", car.LastName);
    if (car.FirstName.isEmpty() && car.LastName.isEmpty())
        row.read("ShortName", car.LastName);
}

QString entryName(const TCompetitorInfo &car)
{
    return (car.FirstName + u' ' + car.LastName).simplified();
}

/// Of a qualifying in which the sum of several laps counts.
void restoreQualifying(const StoredRow &row, int index)
{
    static constexpr std::array columns = {"WUTime", "L1Time", "L2Time", "L3Time", "L4Time"};
    TCompetitorInfo &car = CompetitorList[index];
    if (!row.readIndex("QRank", car.QualifyingPosition, Limits::Positions))
        return;
    row.readIndex("QLaps", car.QualifyingLaps, Limits::Laps);
    NoteLapsOfRun(car);
    row.read("QTime", car.QualifyingTime);
    car.QualifyingLapList.growTo(int(columns.size()));
    for (size_t lap = 0; lap < columns.size(); ++lap)
        row.read(columns[lap], car.QualifyingLapList[int(lap)].LapTime);
    PutIntoOrder(QualifyingOrder, car.QualifyingPosition, index, car.QualifyingLaps);
}

void restoreResult(const StoredRow &row, int index)
{
    restoreQualifying(row, index);
    TCompetitorInfo &car = CompetitorList[index];
    if (QString values; row.read("CarValues", values))
        takeToldValues(car, values);
    if (!row.has("Rank"))
        return;
    row.readIndex("Rank", car.Position, Limits::Positions);
    car.ToldPosition = isRace() ? car.Position : 0; // else it is one by best laps
    if (qint64 laps = 0; row.read("Laps", laps) && laps >= -Limits::Laps && laps <= Limits::Laps)
        car.Laps = qint32(laps); // below 0 with penalty laps
    car.LapsTold = car.Laps; // those laps have their rows
    PutIntoOrder(LiveOrder, car.Position, index, car.Laps);
    row.read("ElapsedTime", car.ElapsedTime);
    row.read("TrackStatus", car.TrackStatus);
    row.read("TOD", car.TOD);
    if (row.read("LapTime", car.LastLapTime))
        car.LastLapSpeed = LapSpeed(car.LastLapTime);
    if (row.read("FastTime", car.BestLapTime))
        car.BestLapSpeed = LapSpeed(car.BestLapTime);
    row.readIndex("FastLap", car.BestLapNumber, Limits::Laps);
    row.read("OverallRank", car.OverallRank);
    row.read("OverallBestTime", car.OverallBestTime);
    const auto beats = [&car](qint64 time) { return !HasTime(time) || car.OverallBestTime < time; };
    if (HasTime(car.OverallBestTime) && beats(car.BestLapTime) && beats(car.PrevBestTime))
        car.PrevBestTime = car.OverallBestTime; // of an earlier session
    else if (car.PrevBestTime < 1 && !isRace())
        car.PrevBestTime = NoLapTime(); // not to be looked for again
    row.read("Status", car.Status);
    row.read("PitStops", car.PitStops);
    row.read("LastPitLap", car.LastPitLap);
    row.readIndex("StartPosition", car.StartPosition, Limits::Positions);
    row.read("LapsLed", car.LapsLed);
    row.read("GreenFlagStops", car.PlannedPitLap);
    row.read("PushToPass", car.PushToPassCount);
    row.read("TireType", car.TireType);
    row.read("GapOnTrack", car.GapOnTrack);
    row.read("PriorCar", car.PriorCar);
    if (QString status; row.read("LapStatus", status) && (status == u"T" || status == u"P"))
        car.LapStatus = status; // an imported result has another one
    row.readIndex("LapsBLeader", car.LapsBehindLeader, Limits::Laps);
    row.readIndex("LapsBPrec", car.LapsBehindAhead, Limits::Laps);
    if (!IsRankedBySeries()) { // else they follow from the runs
        car.GapToLeader = storedGap(row, "LapsBLeader", "TimeBLeader", u" L"_qs, car.GapToLeader);
        car.GapToAhead = storedGap(row, "LapsBPrec", "TimeBPrec", u" L"_qs, car.GapToAhead);
    }
}

void restoreStints(const StoredCar &stored, TCompetitorInfo &car)
{
    Query rows = rowsOf(StintsTable, stored, u"StartTime, EndTime NULLS LAST"_qs);
    QString overruled;
    for (int index = 0; rows.next(); ++index) {
        const StoredRow row(rows);
        overruled.clear();
        row.read("OverruledDriver", overruled);
        car.StintList.growTo(index + 1);
        TStint &stint = car.StintList[index];
        row.read("SessionCode", stint.SessionCode);
        row.read("Number", stint.Number);
        row.read("TransponderID", stint.TransponderID);
        row.read("DriverName", stint.DriverName);
        row.read("StartLap", stint.StartLap);
        row.read("EndLap", stint.EndLap);
        if (!row.read("StartTime", stint.StartTime))
            stint.StartTime = NotSeen;
        row.read("EndTime", stint.EndTime);
        row.read("StartTOD", stint.StartTOD);
        row.read("EndTOD", stint.EndTOD);
        row.read("StartRank", stint.StartRank);
        row.read("EndRank", stint.EndRank);
        // It began right after a start of the program, when the car's lap was not yet known.
        if (index > 0 && stint.StartLap < car.StintList[index - 1].EndLap)
            stint.StartLap = car.StintList[index - 1].EndLap + 1;
        if (stint.StartTime != NotSeen)
            stint.Duration = std::max(0, stint.EndTime - stint.StartTime);
    }
    if (car.StintList.isEmpty())
        return;
    const TStint &last = car.StintList.last();
    car.StintStartTime = last.StartTime;
    // RMonitor tells who will drive next while the car stands in the pits.
    if (isRMonitor(SessionRecord.SessionCode) && last.EndTime > 0)
        car.Driver = entryName(car);
    if (car.Driver.isEmpty())
        car.Driver = last.DriverName;
    if (car.Driver == last.DriverName || car.Driver == overruled) {
        car.Driver = last.DriverName;
        car.OverruledDriver = overruled;
    }
}

} // namespace

StoredCar storedCar(const StoredRow &row)
{
    StoredCar car{{}, -1};
    row.read("Number", car.first);
    row.read("TransponderID", car.second);
    return car;
}

void restoreClass(TCompetitorInfo &car)
{
    if (!Limits::within(car.ClassIndex, Limits::Classes - 1))
        car.ClassIndex = FindOrAddClass(car.ClassName, true);
    else if (!car.ClassName.isEmpty())
        NameClass(car.ClassIndex, car.ClassName);
}

QString storedGap(const StoredRow &row, const char *lapsColumn, const char *timeColumn,
                  const QString &lapsUnit, const QString &former)
{
    qint64 laps = 0;
    qint64 time = 0;
    if (isRace() && row.read(lapsColumn, laps) && laps > 0)
        return QString::number(laps) + lapsUnit;
    if (!row.read(timeColumn, time))
        return former;
    qint64 completed = 0;
    const bool isInFirstLap = row.read("Laps", completed) && completed == 0;
    // One feed tells the text, and none for 0; for the other one it is written as the user wants to
    // see it.
    const bool isTold = !isRMonitor(SessionRecord.SessionCode);
    if (time == 0 && (isTold || !isRace() || isInFirstLap))
        return {};
    return SessionTimeText(time, std::min(TimeDecimals, SessionRecord.Decimals),
                           !isTold && ShowMinutes);
}

int restoreEntry(const StoredRow &row)
{
    const StoredCar stored = storedCar(row);
    const int index = FindOrAddCompetitor(stored.first, -1, true, stored.second);
    if (index < 0)
        return -1;
    TCompetitorInfo &car = CompetitorList[index];
    if (car.TransponderID < 0)
        car.TransponderID = stored.second;
    restoreName(row, car);
    row.readIndex("StartPosition", car.StartPosition, Limits::Positions);
    car.HighestPosition = car.LowestPosition = qint32(car.StartPosition);
    row.read("ClassNr", car.ClassIndex);
    for (const EntryColumn &column : entryColumnsOf(SessionRecord.SessionCode))
        if (column.value)
            row.read(column.name, car.*column.value);
    restoreClass(car);
    if (isRMonitor(SessionRecord.SessionCode)) {
        const bool isOneMake = car.Engine == car.Chassis;
        car.Make = isOneMake ? car.Engine : (car.Engine + u' ' + car.Chassis).trimmed();
    }
    row.read("Points", car.Points);
    row.read("PrevBestTime", car.PrevBestTime);
    row.read("QualifyingPosition", car.QualifyingPosition);

    car.GapOnTrack = -1; // not told
    Query results = rowsOf(SessionTable, stored, u"IDX"_qs);
    if (results.next())
        restoreResult(StoredRow(results), index);
    restoreStints(stored, car);
    if (car.Driver.isEmpty())
        car.Driver = entryName(car);
    else if ((!isRMonitor(SessionRecord.SessionCode) || !car.OverruledDriver.isEmpty())
             && car.Driver != entryName(car))
        setDriver(car, car.Driver);
    return index;
}
