#include "DateTimes.h"
#include "Derived.h"
#include "LapLog.h"
#include "Model.h"
#include "Moments.h"
#include "SessionStore.h"
#include "StruckLaps.h"
#include "TimeGearLap.h"

namespace {

/// The one that the record told, else that of the times.
qint32 overallRank(const TCompetitorInfo &car, const TimeGearLap &told)
{
    if (!told.overallRank)
        Ensure(Derived::BestTimes);
    return told.overallRank.value_or(car.OverallRank);
}

void markLaps(const TCompetitorInfo &car, const QString &session, const QString &which,
              std::initializer_list<SqlValue> values, QStringView status)
{
    std::vector<SqlValue> all{status, car.Number, session, car.TransponderID};
    all.insert(all.end(), values);
    SessionDatabase.begin();
    SessionDatabase
        .query(u"UPDATE SessionLog SET Status = ? WHERE Number = ? AND SessionCode = ? "
               "AND TransponderID = ? AND "_qs
                   + which,
               all)
        .next();
}

/// The last word on a lap counts. A lap that was taken back may be told again.
void correctFormerLaps(const TCompetitorInfo &car, const TimeGearLap &told)
{
    const std::initializer_list<SqlValue> lap = {car.Laps, car.ElapsedTime, car.LastLapTime};
    if (told.laps < told.lapsBefore)
        markLaps(car, told.session, u"Laps > ?"_qs, {car.Laps}, DeletedByFeed);
    if (told.isCompleted && told.wasWritten)
        markLaps(car, told.session, u"Laps = ? AND NOT (ElapsedTime = ? AND LapTime = ?)"_qs, lap,
                 DeletedByFeed);
    else if (!told.isCompleted && told.laps > told.lapsBefore)
        markLaps(car, told.session,
                 u"Laps = ? AND ElapsedTime = ? AND LapTime = ? AND Status = 'DELETED'"_qs, lap,
                 told.status);
}

} // namespace

void storeResult(const TCompetitorInfo &car, const TimeGearLap &told)
{
    if (!isWritten(SessionTable))
        return;
    const Cells result = {{"Class", car.ClassName},
                          {"Rank", car.Position},
                          {"Laps", car.Laps},
                          {"ElapsedTime", car.ElapsedTime},
                          {"TOD", ifStartKnown(timeOfDayAt(car.ElapsedTime))},
                          {"LapTime", car.LastLapTime},
                          {"LapStatus", told.lapStatus.isEmpty() ? car.LapStatus : told.lapStatus},
                          {"FastTime", car.BestLapTime},
                          {"FastLap", car.BestLapNumber},
                          {"TimeBLeader", told.toLeader.time.value_or(0)},
                          {"LapsBLeader", told.toLeader.laps},
                          {"TimeBPrec", told.toAhead.time.value_or(0)},
                          {"LapsBPrec", told.toAhead.laps},
                          {"OverallRank", overallRank(car, told)},
                          {"OverallBestTime", car.OverallBestTime},
                          {"Status", told.status},
                          {"TrackStatus", car.TrackStatus},
                          {"PitStops", car.PitStops},
                          {"LastPitLap", car.LastPitLap},
                          {"StartPosition", car.StartPosition},
                          {"LapsLed", car.LapsLed},
                          {"TimeStamp", now()}};
    SessionTable.put({{"SessionCode", told.session},
                      {"Number", car.Number},
                      {"TransponderID", car.TransponderID}},
                     result);
    if (!SessionLogTable.isOpen())
        return;
    correctFormerLaps(car, told);
    if (!told.isCompleted)
        return;
    const Cells keys = {{"SessionCode", told.session},        {"Number", car.Number},
                        {"TransponderID", car.TransponderID}, {"Laps", car.Laps},
                        {"ElapsedTime", car.ElapsedTime},     {"LapTime", car.LastLapTime}};
    // An earlier start of the program has seen more of the lap than this one.
    if (!told.wasWritten && SessionLogTable.find(keys) > 0)
        return;
    if (!told.wasSeen) {
        SessionLogTable.put(keys,
                            {{"Class", car.ClassName},
                             {"TOD", ifStartKnown(timeOfDayAt(car.ElapsedTime))},
                             {"LapStatus", told.lapStatus},
                             {"TrackStatus", car.TrackStatus},
                             {"PitStops", car.PitStops},
                             {"LastPitLap", car.LastPitLap},
                             {"TimeStamp", now()}});
        return;
    }
    const qint64 row = SessionLogTable.put(keys, result);
    const qint32 classRank = car.LapList[car.Laps].ClassPosition;
    SessionLogTable.update(row,
                           {{"Driver", car.Driver},
                            {"ClassRank", isRace() ? SqlValue() : SqlValue(classRank)},
                            {"LeaderLap", car.LapList[car.Laps].LeaderLap},
                            {"GapOnTrack", car.GapOnTrack},
                            {"PriorCar", car.PriorCar},
                            {"MinimumGap", car.LapMinimumGap},
                            {"MinGapOnStraights", car.LapMinGapOnStraights},
                            {"CarValues", car.LapList[car.Laps].CarValues}});
    storeLapWeather(row, car.LapList[car.Laps]);
}
