#include "LapLog.h"

#include "Model.h"
#include "ModelSettings.h"
#include "ResultGaps.h"
#include "SessionStore.h"
#include "StruckLaps.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

#include <QElapsedTimer>

namespace {

constexpr int StepTime = 20; ///< milliseconds

KnownRows rowsIn(const QString &log, const QString &columns, const TCompetitorInfo &car)
{
    KnownRows known;
    Query rows = SessionDatabase.query(
        u"SELECT %1 FROM %2 WHERE SessionCode = ? AND Number = ? AND TransponderID = ?"_qs.arg(
            columns, log),
        {SessionRecord.SessionCode, car.Number, car.TransponderID});
    while (rows.next())
        known.insert({rows.integer(0), PooledText(rows.text(1))});
    return known;
}

void insertSections(const TCompetitorInfo &car, int number, const KnownRows &known = {})
{
    const TLapTimes &lap = car.LapList[number];
    for (const TSectionTimes &section : lap.SectionTimes)
        if (section.SectionTime > 0 && section.Section != u"LAP"
            && !known.contains({number, section.Section}))
            SectionLogTable.insert(
                {{"SessionCode", SessionRecord.SessionCode},
                 {"Number", car.Number},
                 {"TransponderID", car.TransponderID},
                 {"Lap", number},
                 {"Section", section.Section},
                 {"SectionTime", section.SectionTime},
                 {"ElapsedTime", section.ElapsedTime > 0 ? section.ElapsedTime : lap.ElapsedTime},
                 {"TOD", section.EndTOD},
                 {"Driver", lap.Driver},
                 {"LapStatus", lap.LapStatus},
                 {"TrackStatus", section.TrackStatus},
                 {"Status", section.Status},
                 {"GapOnTrack", section.GapOnTrack},
                 {"PriorCar", section.PriorCar}});
}

} // namespace

qint64 insertLapRow(const TCompetitorInfo &car, int number)
{
    const TLapTimes &lap = car.LapList[number];
    const ResultGap toLeader = gapOf(lap.GapToLeader), toAhead = gapOf(lap.GapToAhead);
    const auto ifAny = [](qint64 gap) { return gap > 0 ? SqlValue(gap) : SqlValue(); };
    const qint64 row = SessionLogTable.insert({{"SessionCode", SessionRecord.SessionCode},
                                               {"Number", car.Number},
                                               {"TransponderID", car.TransponderID},
                                               {"Class", car.ClassName},
                                               {"Laps", number},
                                               {"LapTime", lap.LapTime},
                                               {"ElapsedTime", lap.ElapsedTime},
                                               {"TOD", lap.TOD},
                                               {"Driver", lap.Driver},
                                               {"LapStatus", lap.LapStatus},
                                               {"TrackStatus", lap.TrackStatus},
                                               {"Rank", lap.Position},
                                               {"ClassRank", lap.ClassPosition},
                                               {"TimeBLeader", ifAny(toLeader.time)},
                                               {"LapsBLeader", ifAny(toLeader.laps)},
                                               {"TimeBPrec", ifAny(toAhead.time)},
                                               {"LapsBPrec", ifAny(toAhead.laps)},
                                               {"LeaderLap", lap.LeaderLap},
                                               {"ClassLeaderLap", lap.ClassLeaderLap},
                                               {"GapOnTrack", lap.GapOnTrack},
                                               {"MinimumGap", lap.MinimumGap},
                                               {"MinGapOnStraights", lap.MinGapOnStraights},
                                               {"PriorCar", lap.PriorCar},
                                               {"CarValues", lap.CarValues}});
    storeLapWeather(row, lap);
    return row;
}

bool hasWeather(const TLapTimes &lap)
{
    return lap.AmbTemp != 0 || lap.TrackTemp != 0 || lap.Pressure > 0;
}

void storeLapWeather(qint64 row, const TLapTimes &lap)
{
    if (hasWeather(lap))
        SessionLogTable.update(row,
                               {{"TrackTemp", lap.TrackTemp},
                                {"AmbTemp", lap.AmbTemp},
                                {"Humidity", lap.Humidity},
                                {"Pressure", lap.Pressure},
                                {"WindSpeed", lap.WindSpeed},
                                {"WindDirection", lap.WindDirection}});
}

void insertLapRows(const TCompetitorInfo &car, int number)
{
    insertLapRow(car, number);
    insertSections(car, number);
}

void storeLapStatus(const TCompetitorInfo &car, const TLapTimes &lap)
{
    if (!isWritten(SessionLogTable))
        return;
    SessionDatabase.begin();
    SessionDatabase
        .query(u"UPDATE SessionLog SET Status = ? "
               "WHERE Number = ? AND Laps = ? AND ElapsedTime = ? AND SessionCode = ?"_qs,
               {rowStatusOf(lap), car.Number, lap.LapNumber, lap.ElapsedTime,
                SessionRecord.SessionCode})
        .next();
}

void storeDriver(const TCompetitorInfo &car, int first, int last)
{
    if (!isWritten(SessionLogTable))
        return;
    SessionDatabase.begin();
    for (const auto &[log, lap] :
         {std::pair{u"SessionLog", u"Laps"}, {u"SectionLog", u"Lap"}, {u"LineCrossingLog", u"Lap"}})
        SessionDatabase
            .query(u"UPDATE %1 SET Driver = ? WHERE Number = ? AND +%2 BETWEEN ? AND ? "
                   "AND SessionCode = ? AND TransponderID = ?"_qs.arg(log, lap),
                   {car.LapList[first].Driver, car.Number, first, last, SessionRecord.SessionCode,
                    car.TransponderID})
            .next();
}

void storeCarStatus(const TCompetitorInfo &car)
{
    if (!isWritten(SessionTable))
        return;
    const qint64 row = SessionTable.find({{"SessionCode", SessionRecord.SessionCode},
                                          {"Number", car.Number},
                                          {"TransponderID", car.TransponderID}});
    if (row > 0)
        SessionTable.update(row, {{"Status", car.Status}});
}

void storeDeletedStop(const TCompetitorInfo &car, int lap)
{
    if (!isWritten(SessionLogTable) || !isWritten(SectionLogTable))
        return;
    const QString &session = SessionRecord.SessionCode;
    SessionDatabase.begin();
    SectionLogTable.put({{"SessionCode", session},
                         {"Number", car.Number},
                         {"TransponderID", car.TransponderID},
                         {"Section", PitSectionName},
                         {"Lap", lap}},
                        {{"Status", DeletedStop}});
    SessionDatabase
        .query(u"UPDATE SessionLog SET PitStops = max(0, PitStops - 1), "
               "LastPitLap = CASE LastPitLap WHEN ?1 THEN ?2 ELSE LastPitLap END, "
               "LapStatus = CASE Laps WHEN ?1 THEN 'T' ELSE LapStatus END "
               "WHERE Number = ?3 AND Laps >= ?1 AND SessionCode = ?4"_qs,
               {lap, car.LastPitLap, car.Number, session})
        .next();
    SessionDatabase
        .query(u"UPDATE Session SET PitStops = ?, LastPitLap = ? "
               "WHERE Number = ? AND SessionCode = ?"_qs,
               {car.PitStops, car.LastPitLap, car.Number, session})
        .next();
    CommitSession(); // the feed, whose bursts end with it, may be silent
}

bool LapLogWriter::step()
{
    if (!isWritten(SessionLogTable) || !isWritten(SectionLogTable))
        return false;
    QElapsedTimer timer;
    timer.start();
    if (m_car == 0 && m_lap == 0)
        m_isNewLog = SectionLogTable.count() + SessionLogTable.count() == 0;
    while (CompetitorList.has(m_car) && timer.elapsed() < StepTime) {
        const TCompetitorInfo &car = CompetitorList[m_car];
        if (m_lap == 0 && !m_isNewLog) {
            m_laps = rowsIn(u"SessionLog"_qs, u"Laps, ''"_qs, car);
            m_sections = rowsIn(u"SectionLog"_qs, u"Lap, Section"_qs, car);
        }
        if (car.LapList.has(m_lap)) {
            addMissingRows(car, m_lap++);
        } else {
            ++m_car;
            m_lap = 0;
        }
    }
    CommitSession();
    return CompetitorList.has(m_car);
}

void LapLogWriter::addMissingRows(const TCompetitorInfo &car, int lap) const
{
    if (car.LapList[lap].LapTime > 0 && !m_laps.contains({lap, PooledText()}))
        insertLapRow(car, lap);
    insertSections(car, lap, m_sections); // that of the lap in progress, too
}
