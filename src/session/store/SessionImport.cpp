#include "DateTimes.h"
#include "EntryColumns.h"
#include "Guarded.h"
#include "Imports.h"
#include "LapStatistics.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Registry.h"
#include "ResultGaps.h"
#include "SectionTimes.h"
#include "SessionStore.h"
#include "TimeText.h"
#include "ToldValues.h"

namespace {

bool openTable(Table &table)
{
    if (!table.isOpen() && SessionDatabase.isOpen())
        table.open();
    return table.isOpen();
}

/// The number of a class without a name.
QString className(const TCompetitorInfo &car)
{
    const QString name = GetClassName(car.ClassIndex);
    return name.isEmpty() ? QString::number(car.ClassIndex) : name;
}

/// The car's row. With TimeGear two cars may have the same number.
qint64 entryRow(const TCompetitorInfo &car)
{
    const QString &code = SessionRecord.SessionCode;
    if (isRMonitor(code))
        return CompetitorsTable.put({{"SessionCode", code}, {"Number", car.Number}},
                                    {{"TransponderID", car.TransponderID}});
    return CompetitorsTable.put(
        {{"SessionCode", code}, {"Number", car.Number}, {"TransponderID", car.TransponderID}}, {});
}

/// A snapshot may be older than the file.
bool isMoreStored(const TCompetitorInfo &car)
{
    return car.Laps > 0 && SessionTable.isOpen()
        && SessionTable
               .select(
                   u"WHERE SessionCode = ? AND Number = ? AND TransponderID = ? AND Laps > ?"_qs,
                   {SessionRecord.SessionCode, car.Number, car.TransponderID, car.Laps})
               .next();
}

void importEntry(const TCompetitorInfo &car)
{
    const QString name = (car.FirstName + u' ' + car.LastName).trimmed();
    const qint64 row = entryRow(car);
    CompetitorsTable.update(row,
                            {{"ShortName", name},
                             {"FirstName", car.FirstName.trimmed()},
                             {"LastName", car.LastName},
                             {"FullName", name},
                             {"ClassNr", car.ClassIndex}});
    for (const auto &[column, value] : {std::pair{"StartPosition", qint64(car.StartPosition)},
                                        {"Points", qint64(car.Points)},
                                        {"PrevBestTime", qint64(car.PrevBestTime)},
                                        {"QualifyingPosition", qint64(car.QualifyingPosition)}})
        if (value > 0) // else the row may know better
            CompetitorsTable.update(row, {{column, value}});
    for (const EntryColumn &column : entryColumnsOf(SessionRecord.SessionCode))
        if (column.value)
            CompetitorsTable.update(row, {{column.name, car.*column.value}});
    CompetitorsTable.update(row, {{"Class", className(car)}});
}

void importHeader()
{
    const TSessionInfo &session = SessionRecord;
    const TTrackData &track = TrackRecord;
    // In the words of its decoder: RMonitor tells no event, and the run's name in its place.
    const bool hasEvent = !isRMonitor(session.SessionCode);
    const QString &event = hasEvent ? session.EventName : track.TrackName;
    const qint64 row = SessionInfoTable.put(
        {{"SessionCode", session.SessionCode}},
        {{"EventName", event},
         {"EventShortName",
          hasEvent && !session.EventShortName.isEmpty() ? session.EventShortName : event},
         {"RunName", hasEvent ? session.RunName : session.EventName},
         {"RunNr", session.RunNumber},
         {"Series", session.Series},
         {"RunType", session.RunType},
         {"QLaps", session.PitLaps},
         {"PitLaps", session.PitLaps},
         {"TrackName", track.TrackName},
         {"Venue", track.Venue},
         {"TrackLength", track.TrackLength},
         {"Sections", track.SectionCount}});
    if (session.StartDateTime <= 0 && session.StartTimeOfDay <= 0) // the row may know better
        return;
    SessionInfoTable.update(row,
                            {{"StartTime", session.StartTimeOfDay},
                             {"StartDate", session.StartDate},
                             {"StartDateTime", session.StartDateTime}});
}

/// An imported car has the text alone.
ResultGap shownGap(int place, const TCompetitorInfo &car, const QString &shown)
{
    return gapTo(place, car, shown, timeUnits(TimeTextToMilliseconds(shown)));
}

/// From an earlier start of the program, which has seen more of the run.
bool hasResult(const TCompetitorInfo &car)
{
    return SessionTable.find({{"SessionCode", SessionRecord.SessionCode},
                              {"Number", car.Number},
                              {"TransponderID", car.TransponderID}})
        > 0;
}

void importResult(TCompetitorInfo &car)
{
    UpdateOverallBest(car);
    if (car.TrackStatus.isEmpty())
        car.TrackStatus = SessionRecord.TrackStatus;
    const ResultGap toLeader = shownGap(1, car, car.GapToLeader);
    const ResultGap toAhead = shownGap(car.Position - 1, car, car.GapToAhead);
    const TLapTimes *lap = car.LapList.has(car.Laps) ? &car.LapList[car.Laps] : nullptr;
    const bool isLapStored = SessionTable.find({{"SessionCode", SessionRecord.SessionCode},
                                                {"Number", car.Number},
                                                {"TransponderID", car.TransponderID},
                                                {"Laps", car.Laps}})
        > 0;
    const qint64 row = SessionTable.put({{"SessionCode", SessionRecord.SessionCode},
                                         {"Number", car.Number},
                                         {"TransponderID", car.TransponderID}},
                                        {{"Class", className(car)},
                                         {"Rank", car.Position},
                                         {"Laps", car.Laps},
                                         {"ElapsedTime", car.ElapsedTime},
                                         {"LapStatus", car.Status},
                                         {"FastTime", car.BestLapTime},
                                         {"FastLap", car.BestLapNumber},
                                         {"TimeBLeader", toLeader.time},
                                         {"LapsBLeader", toLeader.laps},
                                         {"TimeBPrec", toAhead.time},
                                         {"LapsBPrec", toAhead.laps},
                                         {"TimeStamp", now()},
                                         {"OverallRank", car.OverallRank},
                                         {"OverallBestTime", car.OverallBestTime},
                                         {"Status", car.Status},
                                         {"PitStops", car.PitStops},
                                         {"LastPitLap", car.LastPitLap},
                                         {"StartPosition", car.StartPosition},
                                         {"LapsLed", car.LapsLed},
                                         {"LeaderLap", lap ? lap->LeaderLap : 0},
                                         {"CarValues", toldValues(car)}});
    if (car.LastLapTime > 0 || !isLapStored) // who joins late may not be told its time
        SessionTable.update(row, {{"LapTime", car.LastLapTime}});
    if (!car.TrackStatus.isEmpty())
        SessionTable.update(row, {{"TrackStatus", car.TrackStatus}});
}

} // namespace

void storeEntries()
{
    if (!DatabaseEnabled || CompetitorList.isEmpty())
        return;
    if (openTable(CompetitorsTable))
        for (const TCompetitorInfo &car : CompetitorList)
            if (!isMoreStored(car))
                importEntry(car);
    guarded("ImportSessionInfo", [] {
        if (openTable(SessionInfoTable))
            importHeader();
    });
}

void ImportSessionTables()
{
    if (!DatabaseEnabled || CompetitorList.isEmpty())
        return;
    storeEntries();
    if (openTable(SessionTable))
        for (TCompetitorInfo &car : CompetitorList)
            if (!car.Number.isEmpty() && car.Position > 0 && !isMoreStored(car)
                && (car.Laps > 0 || !hasResult(car)))
                importResult(car);
    CommitSession();
}
