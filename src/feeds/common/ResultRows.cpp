#include "ResultRows.h"

#include "CorrectedRows.h"
#include "DateTimes.h"
#include "Derived.h"
#include "LapLog.h"
#include "LapStatistics.h"
#include "Model.h"
#include "Moments.h"
#include "OfDatabase.h"
#include "ResultGaps.h"
#include "SessionStore.h"
#include "StintRows.h"
#include "ToldValues.h"

#include <QHash>

#include <cmath>
#include <span>
#include <string>
#include <tuple>

namespace {

/// What the rows of the cars say, as far as they were written since the database was opened.
class KnownRows
{
public:
    bool contains(const TCompetitorInfo &car) { return rows().contains(car.Number); }
    void add(const TCompetitorInfo &car) { rows().insert(car.Number, {}); }
    void remove(const TCompetitorInfo &car) { rows().remove(car.Number); }
    void takeFrom(int generation) { m_rows.takeFrom(generation); }
    /// Calls the writer unless the car's row says this already.
    template <class Write>
    void update(const TCompetitorInfo &car, std::span<const Cell> cells, Write write)
    {
        m_text.clear();
        append(SessionRecord.SessionCode);
        append(car.TransponderID);
        for (const Cell &cell : cells)
            append(cell.value);
        std::string &known = rows()[car.Number];
        if (known == m_text)
            return;
        write();
        known = m_text;
    }

private:
    QHash<QString, std::string> &rows() { return m_rows.present(); }
    void append(const SqlValue &value)
    {
        const QStringView text = value.text();
        const qint64 number = text.isEmpty() ? value.integer() : text.size();
        m_text.append(reinterpret_cast<const char *>(&number), sizeof number);
        m_text.append(reinterpret_cast<const char *>(text.data()), size_t(text.size()) * 2);
    }

    /// By car number, the values one after the other.
    OfDatabase<QHash<QString, std::string>> m_rows;
    std::string m_text; ///< of the row at hand
};

KnownRows knownResults;
KnownRows knownBestLaps;
KnownRows knownCarValues;

qint64 putResult(const TCompetitorInfo &car, Cells values)
{
    return SessionTable.put({{"SessionCode", SessionRecord.SessionCode},
                             {"Number", car.Number},
                             {"TransponderID", car.TransponderID}},
                            values);
}

/// One lap has one row. Calls the action with its keys.
template <class Action>
auto withLapKeys(const TCompetitorInfo &car, int lap, Action action)
{
    return action(Cells{{"SessionCode", SessionRecord.SessionCode},
                        {"Number", car.Number},
                        {"TransponderID", car.TransponderID},
                        {"Laps", lap}});
}

qint64 findLap(const TCompetitorInfo &car, int lap)
{
    return withLapKeys(car, lap, [](Cells keys) { return SessionLogTable.find(keys); });
}

qint64 putLap(const TCompetitorInfo &car, int lap, Cells values)
{
    return withLapKeys(car, lap, [&](Cells keys) { return SessionLogTable.put(keys, values); });
}

/// The standings have told the lap to who joined late. A lap that was seen has a status.
bool wasNotSeen(const TCompetitorInfo &car, int lap)
{
    return lap > 1 && car.LapList.has(lap) && car.LapList[lap].LapNumber == lap
        && car.LapList[lap].LapStatus.isEmpty();
}

/// The flag on the car's last lap; before that the session's.
const QString &flagOf(const TCompetitorInfo &car)
{
    if (wasNotSeen(car, car.Laps))
        return car.LapList[car.Laps].TrackStatus.text();
    return car.TrackStatus.isEmpty() ? SessionRecord.TrackStatus : car.TrackStatus;
}

/// Of a count since the start, as far as it is one.
SqlValue sinceStart(const TCompetitorInfo &car, qint64 count)
{
    return AreCountsKnown(car) ? SqlValue(count) : SqlValue();
}

void updateResultRow(const TCompetitorInfo &car)
{
    const ResultGap toLeader = gapTo(1, car, car.GapToLeader, car.TimeBehindLeader);
    const ResultGap toAhead = gapTo(car.Position - 1, car, car.GapToAhead, car.TimeBehindAhead);
    const Cells result = {
        {"Class", car.ClassName},
        {"Rank", car.Position},
        {"ClassRank", car.ClassPosition},
        {"Laps", car.Laps},
        {"ElapsedTime", car.ElapsedTime},
        {"TOD", ifStartKnown(timeOfDayAt(car.ElapsedTime))},
        {"LapTime", car.LastLapTime},
        {"LapStatus", car.LapStatus},
        {"FastTime", car.BestLapTime},
        {"FastLap", car.BestLapNumber},
        {"TimeBLeader", toLeader.time},
        {"LapsBLeader", toLeader.laps},
        {"TimeBPrec", toAhead.time},
        {"LapsBPrec", toAhead.laps},
        {"OverallRank", car.OverallRank},
        {"OverallBestTime", car.OverallBestTime},
        {"Status", car.Status},
        {"TrackStatus", flagOf(car)},
        {"PitStops", sinceStart(car, car.PitStops)},
        {"LastPitLap", car.LastPitLap},
        {"StartPosition", car.StartPosition},
        {"LapsLed", sinceStart(car, car.LapsLed)},
        {"LeaderLap", car.LapList.has(car.Laps) ? car.LapList[car.Laps].LeaderLap : 0},
        {"GreenFlagStops", car.PlannedPitLap},
        {"PushToPass", car.PushToPassCount},
        {"TireType", car.TireType},
        {"GapOnTrack", car.GapOnTrack},
        {"PriorCar", car.PriorCar},
        {"TimeStamp", now()}};
    const std::span withoutTimeStamp(result.begin(), result.size() - 1);
    knownResults.update(car, withoutTimeStamp, [&] { putResult(car, result); });
}

void updateCarValues(const TCompetitorInfo &car)
{
    const QString values = toldValues(car);
    if (values.isEmpty() && !knownCarValues.contains(car))
        return; // the row may know more from an earlier start of the program
    const Cells cells = {{"CarValues", values}};
    knownCarValues.update(car, cells, [&] { putResult(car, cells); });
}

/// Else its place is that of a practice, as of before a restart.
bool isInLapChart(const TCompetitorInfo &car, int lap)
{
    const int place = car.LapList[lap].Position;
    return place > 0 && LapChart.has(lap) && LapChart[lap].has(place)
        && LapChart[lap][place].Number == car.Number;
}

} // namespace

void addResultRow(const TCompetitorInfo &car)
{
    if (!isWritten(SessionTable) || knownResults.contains(car))
        return;
    putResult(car, {});
    knownResults.add(car);
}

void resultRowsMoved(int fromGeneration)
{
    for (auto *rows : {&knownResults, &knownBestLaps, &knownCarValues})
        rows->takeFrom(fromGeneration);
}

void updateResultRows()
{
    if (!isWritten(SessionTable))
        return;
    for (const TCompetitorInfo &car : CompetitorList) {
        if (knownResults.contains(car))
            updateResultRow(car);
        updateCarValues(car);
    }
}

void updateStartOfSession()
{
    const TSessionInfo &session = SessionRecord;
    const std::tuple start(SessionDatabase.generation(), session.SessionCode,
                           session.StartTimeOfDay, session.StartDateTime,
                           std::round(session.TimeLimitSeconds), StartSetByUser);
    static std::tuple<int, QString, qint32, DateTime, double, qint32> known;
    if (!isWritten(SessionInfoTable) || session.SessionCode.isEmpty() || session.StartDateTime <= 0
        || start == known)
        return;
    const DateTime former = std::get<3>(std::exchange(known, start));
    const qint64 row = SessionInfoTable.put(
        {{"SessionCode", session.SessionCode}},
        {{"StartDate", session.StartDate}, {"StartTime", session.StartTimeOfDay}});
    if (session.TimeLimitSeconds > 0) // else the feed no longer tells it
        SessionInfoTable.update(row, {{"TimeLimit", std::get<4>(start)}});
    if (StartSetByUser > 0)
        SessionInfoTable.update(row, {{"StartSetByUser", StartSetByUser}});
    Query stored = SessionInfoTable.select(u"WHERE IDX = ?"_qs, {row});
    // A feed that tells the scheduled start has stored that one.
    if (stored.next() && (stored.isNull("StartDateTime") || stored.real("StartDateTime") == former))
        SessionInfoTable.update(row, {{"StartDateTime", session.StartDateTime}});
}

void storeLap(const TCompetitorInfo &car)
{
    if (!isWritten(SessionLogTable) || !car.LapList.has(car.Laps))
        return;
    const TLapTimes &lap = car.LapList[car.Laps];
    if (wasNotSeen(car, car.Laps)) {
        putLap(car, car.Laps,
               {{"ElapsedTime", lap.ElapsedTime},
                {"TOD", lap.TOD},
                {"Class", car.ClassName},
                {"LapTime", lap.LapTime},
                {"TimeStamp", now()}});
        return;
    }
    const ResultGap toLeader = gapTo(1, car, car.GapToLeader, car.TimeBehindLeader);
    const ResultGap toAhead = gapTo(car.Position - 1, car, car.GapToAhead, car.TimeBehindAhead);
    const qint64 row = putLap(car, car.Laps,
                              {{"ElapsedTime", lap.ElapsedTime},
                               {"Driver", lap.Driver},
                               {"TOD", lap.TOD},
                               {"GapOnTrack", lap.GapOnTrack},
                               {"PriorCar", car.PriorCar},
                               {"MinimumGap", lap.MinimumGap},
                               {"MinGapOnStraights", lap.MinGapOnStraights},
                               {"Class", car.ClassName},
                               {"LapTime", lap.LapTime},
                               {"LapsLed", sinceStart(car, car.LapsLed)},
                               {"TimeBLeader", toLeader.time},
                               {"LapsBLeader", toLeader.laps},
                               {"TimeBPrec", toAhead.time},
                               {"LapsBPrec", toAhead.laps},
                               {"Status", car.Status},
                               {"LapStatus", car.LapStatus},
                               {"PitStops", sinceStart(car, car.PitStops)},
                               {"LastPitLap", car.LastPitLap},
                               {"TrackStatus", car.TrackStatus},
                               {"OverallBestTime", car.OverallBestTime},
                               {"LeaderLap", lap.LeaderLap},
                               {"ClassLeaderLap", lap.ClassLeaderLap},
                               {"CarValues", lap.CarValues},
                               {"TimeStamp", now()}});
    if (isRace())
        SessionLogTable.update(row, {{"Rank", car.Position}, {"ClassRank", car.ClassPosition}});
}

void storeFormerLap(const TCompetitorInfo &car, int number)
{
    if (!isWritten(SessionLogTable))
        return;
    const qint64 row = findLap(car, number);
    if (row == 0)
        return SessionLogTable.update(insertLapRow(car, number), {{"TimeStamp", now()}});
    const TLapTimes &lap = car.LapList[number];
    SessionLogTable.update(row,
                           {{"ElapsedTime", lap.ElapsedTime},
                            {"TOD", lap.TOD},
                            {"LapTime", lap.LapTime},
                            {"TrackStatus", lap.TrackStatus}});
    CorrectedLapRows.push_back(row);
}

void removeLap(const TCompetitorInfo &car, int lap)
{
    if (isWritten(SessionLogTable))
        withLapKeys(car, lap, [](Cells keys) { return SessionLogTable.remove(keys); });
}

void storePlacesOfRace()
{
    if (!isWritten(SessionLogTable))
        return;
    for (const TCompetitorInfo &car : CompetitorList)
        for (const TStint &stint : car.StintList)
            saveStintRow(car, stint);
    SessionDatabase.begin();
    SessionDatabase
        .query(u"UPDATE SessionLog SET Rank = NULL, ClassRank = NULL, TimeBLeader = NULL, "
               "LapsBLeader = NULL, TimeBPrec = NULL, LapsBPrec = NULL WHERE SessionCode = ?"_qs,
               {SessionRecord.SessionCode})
        .next();
    for (const TCompetitorInfo &car : CompetitorList)
        for (int number = 1; number < car.LapList.size(); ++number) {
            const TLapTimes &lap = car.LapList[number];
            const qint64 row = isInLapChart(car, number) ? findLap(car, number) : 0;
            if (row > 0)
                SessionLogTable.update(row,
                                       {{"Rank", lap.Position}, {"ClassRank", lap.ClassPosition}});
        }
}

void storeMissingLaps()
{
    if (!isWritten(SessionLogTable))
        return;
    for (const TCompetitorInfo &car : CompetitorList)
        for (int lap = 1; lap <= car.Laps && car.LapList.has(lap); ++lap)
            if (car.LapList[lap].LapTime > 0 && findLap(car, lap) == 0)
                storeFormerLap(car, lap);
}

void storeResultsAgain(qint64 since)
{
    if (!isWritten(SessionLogTable))
        return;
    for (const TCompetitorInfo &car : CompetitorList) {
        const bool isFollowed = knownResults.contains(car); // else its records write the row
        knownResults.remove(car);
        knownCarValues.remove(car);
        if (isFollowed || car.Laps > 0)
            updateResultRow(car);
        if (!isFollowed)
            knownResults.remove(car);
        for (int lap = std::min(car.Laps, car.LapList.size() - 1); lap > 0; --lap) {
            const qint64 end = car.LapList[lap].ElapsedTime;
            if (end > 0 && end < since)
                break;
            if (end > 0)
                storeFormerLap(car, lap);
        }
        for (const TStint &stint : car.StintList)
            saveStintRow(car, stint);
    }
}

void storeBestLap(const TCompetitorInfo &car)
{
    if (!isWritten(SessionLogTable) || car.Laps < 0)
        return;
    const QString &session = SessionRecord.SessionCode;
    const Cells best = {
        {"Laps", car.Laps}, {"FastTime", car.BestLapTime}, {"FastLap", car.BestLapNumber}};
    knownBestLaps.update(car, best, [&] {
        qint64 row = findLap(car, car.Laps);
        if (row == 0)
            row = putLap(car, car.Laps,
                         {{"Class", car.ClassName},
                          {"Driver", car.Driver},
                          {"ElapsedTime", car.ElapsedTime},
                          {"LapTime", car.LastLapTime},
                          {"LapStatus", car.LapStatus},
                          {"TrackStatus", flagOf(car)},
                          {"PitStops", car.PitStops},
                          {"LastPitLap", car.LastPitLap},
                          {"TimeStamp", now()}});
        SessionLogTable.update(row, best);
        if (isRace())
            return;
        const qint64 unranked = SessionLogTable.find({{"SessionCode", session},
                                                      {"Number", car.Number},
                                                      {"TransponderID", car.TransponderID},
                                                      {"Laps", car.Laps},
                                                      {"Rank", nullptr}});
        if (unranked == row) {
            Ensure(Derived::ClassPositions);
            SessionLogTable.update(
                row,
                {{"Rank", car.Position},
                 {"ClassRank", car.ClassPosition},
                 {"TimeBLeader", gapTo(1, car, car.GapToLeader, car.TimeBehindLeader).time},
                 {"TimeBPrec",
                  gapTo(car.Position - 1, car, car.GapToAhead, car.TimeBehindAhead).time}});
        }
    });
}
