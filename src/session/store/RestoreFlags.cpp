#include "DateTimes.h"
#include "FlagStamps.h"
#include "Moments.h"
#include "Restore.h"
#include "SessionStore.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "Vocabulary.h"

namespace {

void readTotals(const StoredRow &row, TFlagInfo &period)
{
    row.read("GreenTime", period.GreenTime);
    row.read("GreenLaps", period.GreenLaps);
    row.read("YellowTime", period.YellowTime);
    row.read("YellowLaps", period.YellowLaps);
    row.read("RedTime", period.RedTime);
    row.read("NumYellows", period.NumYellows);
    row.read("LeadChanges", period.LeadChanges);
    row.read("AverageSpeed", period.AverageSpeed);
}

/// Some feeds tell the totals all the time. For others they are known when a period ends: its own
/// row holds them then, and that of the last period none.
bool areTotalsTold(const QString &sessionCode)
{
    Query last =
        FlagTimesTable.select(u"WHERE SessionCode = ? ORDER BY IDX DESC LIMIT 1"_qs, {sessionCode});
    return last.next() && (StoredRow(last).has("GreenTime") || StoredRow(last).has("GreenLaps"));
}

ArrayOfFlagInfo storedPeriods(const QString &sessionCode, bool areTold)
{
    ArrayOfFlagInfo periods;
    TFlagInfo totals;
    int yellows = 0;
    Query rows = FlagTimesTable.select(u"WHERE SessionCode = ? ORDER BY IDX"_qs, {sessionCode});
    while (rows.next()) {
        const StoredRow row(rows);
        TFlagInfo &period = periods.append(totals);
        readTotals(row, areTold ? period : totals);
        row.read("TrackStatus", period.TrackStatus);
        yellows += isFlag(period.TrackStatus, u"Y");
        if (!areTold) // the row has the count of the moment at which the next one began
            period.NumYellows = yellows;
        row.read("LeaderLap", period.LeaderLap);
        double start = 1;
        if (!row.read("ElapsedTime", start)) // the program had joined under this flag
            SessionRecord.JoinedSeconds = start;
        period.StartTime = qint32(start * unitsPerSecond());
    }
    return periods;
}

/// The laps may be in memory or not.
TLapInfo leaderOf(int lap)
{
    if (LapChart.has(lap) && LapChart[lap].size() > 1 && !LapChart[lap][1].Number.isEmpty())
        return LapChart[lap][1];
    TLapInfo leader;
    Query rows = SessionLogTable.select(
        u"WHERE Laps = ? AND +Rank = 1 AND SessionCode = ? ORDER BY IDX DESC LIMIT 1"_qs,
        {lap, SessionRecord.SessionCode});
    if (rows.next()) {
        const StoredRow row(rows);
        row.read("Number", leader.Number);
        row.read("ElapsedTime", leader.ElapsedTime);
    }
    return leader;
}

/// The totals, as they were when the last period was stored.
void restoreTotals(const TFlagInfo &last)
{
    TSessionInfo &session = SessionRecord;
    session.FlagStartSeconds = last.StartTime / unitsPerSecond();
    session.ElapsedSeconds = std::max(session.ElapsedSeconds, session.FlagStartSeconds);
    session.GreenTime = last.GreenTime / unitsPerSecond();
    session.YellowTime = last.YellowTime / unitsPerSecond();
    session.RedTime = last.RedTime / unitsPerSecond();
    session.GreenLaps = last.GreenLaps;
    session.YellowLaps = last.YellowLaps;
    session.NumYellows = last.NumYellows;
    session.LeadChanges = last.LeadChanges;
    session.AverageSpeed = last.AverageSpeed;
}

/// What the race has added to them since its last flag came out.
void countSince(const TFlagInfo &last)
{
    TSessionInfo &session = SessionRecord;
    const TCompetitorInfo *leader = liveLeader();
    if (!isRace(session) || !leader || isCold(last.TrackStatus))
        return;
    const int laps = leader->Laps - std::max(0, last.LeaderLap - 1);
    const bool goesOn = isFlag(last.TrackStatus, u"W") && FlagPeriods.size() > 1;
    const QString &flag =
        goesOn ? FlagPeriods[FlagPeriods.size() - 2].TrackStatus : last.TrackStatus;
    if (isFlag(flag, u"Y"))
        session.YellowLaps += laps;
    else if (!isFlag(flag, u"R"))
        session.GreenLaps += laps;
    for (int lap = std::max(2, last.LeaderLap); lap <= leader->Laps; ++lap)
        session.LeadChanges += leaderOf(lap).Number != leaderOf(lap - 1).Number;
    if (leader->Laps > 0 && leader->ElapsedTime > 0)
        session.AverageSpeed = leader->Laps * session.TrackLength * 3600 * unitsPerSecond()
            / double(leader->ElapsedTime);
}

/// -1 = nobody yet
int firstFinisher()
{
    int first = -1;
    const ArrayOfCompetitors &cars = CompetitorList;
    for (int index = 0; index < cars.size(); ++index)
        if (cars[index].Laps > 0 && isFlag(cars[index].TrackStatus, u"K")
            && (first < 0 || cars[index].ElapsedTime < cars[first].ElapsedTime))
            first = index;
    return first;
}

/// The end of the leader's first lap under the latest caution.
void findCaution()
{
    for (const TFlagInfo &period : FlagPeriods)
        if (isFlag(period.TrackStatus, u"Y"))
            SessionRecord.CautionStartTime = leaderOf(period.LeaderLap).ElapsedTime;
}

} // namespace

void restoreFlagPeriods()
{
    const bool areTold = areTotalsTold(SessionRecord.SessionCode);
    if (FlagTimesTable.find({{"SessionCode", SessionRecord.SessionCode}}) > 0)
        SessionRecord.JoinedSeconds = 0; // the rows tell it
    ArrayOfFlagInfo periods = storedPeriods(SessionRecord.SessionCode, areTold);
    if (periods.isEmpty())
        return;
    // The session may have gone on since.
    const qint32 latest = periods.last().StartTime;
    for (const TFlagInfo &period : FlagPeriods)
        if (period.StartTime > latest)
            periods.append(period);
    FlagPeriods = periods;
    restoreTotals(periods.last());
    if (!areTold)
        countSince(periods.last());
    findCaution();
}

void restoreSessionStatus()
{
    TSessionInfo &session = SessionRecord;
    const ArrayOfFlagInfo &periods = FlagPeriods;
    if (periods.size() > 1)
        session.PreviousTrackStatus = FlagOfPeriod(periods[periods.size() - 2]);
    if (!periods.isEmpty()) {
        session.TrackStatus = FlagOfPeriod(periods.last());
        session.SessionStatus =
            isFlag(session.TrackStatus, u"C") ? u"Finished"_qs : u"In Progress"_qs;
    }
    session.FirstFinisher = firstFinisher();
    if (const TCompetitorInfo *leader = liveLeader()) {
        session.LeaderNumber = leader->Number;
        session.LeaderLaps = std::max(session.LeaderLaps, leader->CurrentLap);
    }
    if (!isRace(session))
        for (const TCompetitorInfo &car : CompetitorList)
            session.LeaderLaps = std::max(session.LeaderLaps, car.CurrentLap);
    session.DifferentLeaders = int(
        std::count_if(CompetitorList.begin(), CompetitorList.end(),
                      [](const TCompetitorInfo &car) { return car.LapsLed > 0; })); // the leaders
    session.RaceTimeText = FormatSeconds(session.ElapsedSeconds, false, 0);
    if (session.StartDateTime <= 0)
        return;
    session.CurrentDateTime = MomentOf(elapsedNow());
    session.TimeOfDayText = formatDateTime(u"hh:mm:ss"_qs, session.CurrentDateTime);
}
