#include "Restore.h"
#include "SessionStore.h"
#include "TextLiterals.h"

namespace {

double timeUnitsPerSecond()
{
    return 1000.0 * std::max(1, SessionRecord.TimeUnitFactor);
}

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

/// Some feeds tell the totals when a period begins. For others they are known when it ends: its own
/// row holds them then, and that of the last period none.
bool haveTotalsOfStart(const QString &sessionCode)
{
    Query last =
        FlagTimesTable.select(u"WHERE SessionCode = ? ORDER BY IDX DESC LIMIT 1"_qs, {sessionCode});
    return last.next() && StoredRow(last).has("GreenTime");
}

ArrayOfFlagInfo storedPeriods(const QString &sessionCode)
{
    const bool ofStart = haveTotalsOfStart(sessionCode);
    ArrayOfFlagInfo periods;
    TFlagInfo totals;
    Query rows = FlagTimesTable.select(u"WHERE SessionCode = ? ORDER BY IDX"_qs, {sessionCode});
    while (rows.next()) {
        const StoredRow row(rows);
        TFlagInfo &period = periods.append(totals);
        readTotals(row, ofStart ? period : totals);
        row.read("TrackStatus", period.TrackStatus);
        row.read("LeaderLap", period.LeaderLap);
        if (double seconds = 0; row.read("ElapsedTime", seconds))
            period.StartTime = qint32(seconds * timeUnitsPerSecond());
    }
    return periods;
}

} // namespace

void restoreFlagPeriods()
{
    ArrayOfFlagInfo periods = storedPeriods(SessionRecord.SessionCode);
    if (periods.isEmpty())
        return;
    // The session may have gone on since.
    const qint32 latest = periods.last().StartTime;
    for (const TFlagInfo &period : std::as_const(FlagPeriods))
        if (period.StartTime > latest)
            periods.append(period);
    FlagPeriods = periods;

    // As they were when the flag that is out came out.
    TSessionInfo &session = SessionRecord;
    const TFlagInfo &last = periods.last();
    session.FlagStartSeconds = last.StartTime / timeUnitsPerSecond();
    session.GreenTime = last.GreenTime / timeUnitsPerSecond();
    session.YellowTime = last.YellowTime / timeUnitsPerSecond();
    session.RedTime = last.RedTime / timeUnitsPerSecond();
    session.GreenLaps = last.GreenLaps;
    session.YellowLaps = last.YellowLaps;
    session.NumYellows = last.NumYellows;
    session.LeadChanges = last.LeadChanges;
    session.AverageSpeed = last.AverageSpeed;
    // The flag that is out has had the laps that the leader has completed since.
    const int laps = LiveOrder.size() > 1 ? LiveOrder[1].Lap - std::max(0, last.LeaderLap - 1) : 0;
    if (last.TrackStatus.startsWith(u'G'))
        session.GreenLaps += laps;
    else if (last.TrackStatus.startsWith(u'Y'))
        session.YellowLaps += laps;
}
