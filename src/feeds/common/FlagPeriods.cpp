#include "FlagPeriods.h"

#include "DateTimes.h"
#include "FlagSeconds.h"
#include "Model.h"
#include "Moments.h"
#include "Numbers.h"
#include "SessionStore.h"
#include "Vocabulary.h"

TFlagInfo newFlagPeriod(const QString &flag, double start)
{
    const TSessionInfo &session = SessionRecord;
    const auto units = [](double seconds) { return roundToInt32(seconds * unitsPerSecond()); };
    TFlagInfo period;
    period.TrackStatus = flag;
    period.StartTime = units(start);
    if (const TCompetitorInfo *leader = liveLeader())
        period.LeaderLap = leader->CurrentLap;
    period.GreenTime = units(session.GreenTime);
    period.YellowTime = units(session.YellowTime);
    period.RedTime = units(session.RedTime);
    period.GreenLaps = session.GreenLaps;
    period.YellowLaps = session.YellowLaps;
    period.NumYellows = session.NumYellows;
    period.LeadChanges = session.LeadChanges;
    period.AverageSpeed = session.AverageSpeed;
    return period;
}

SqlValue sessionMoment(double second)
{
    return SessionRecord.StartDateTime > 0
        ? SqlValue(MomentOf(roundToInt(second * unitsPerSecond())))
        : SqlValue();
}

namespace {

/// On the session's clock; null when nobody has seen it.
SqlValue startOf(const TFlagInfo &period)
{
    return isStartKnown(period) ? SqlValue(period.StartTime / unitsPerSecond()) : SqlValue();
}

/// 0 = none
qint64 rowOf(const TFlagInfo &period)
{
    return FlagTimesTable.find({{"SessionCode", SessionRecord.SessionCode},
                                {"TrackStatus", period.TrackStatus},
                                {"ElapsedTime", startOf(period)}});
}

/// Of the time that the periods tell, from the first row on that has it otherwise.
void removeDifferentRows(double end)
{
    Query rows = FlagTimesTable.select(
        u"WHERE SessionCode = ? AND (ElapsedTime IS NULL OR ElapsedTime BETWEEN ? AND ?) "
        "ORDER BY IDX"_qs,
        {SessionRecord.SessionCode, startOf(FlagPeriods[0]), end});
    for (int index = 0; rows.next(); ++index) {
        const qint64 row = rows.integer("IDX");
        if (FlagPeriods.has(index) && rowOf(FlagPeriods[index]) == row)
            continue;
        SessionDatabase.begin();
        SessionDatabase
            .query(u"DELETE FROM FlagTimes WHERE SessionCode = ? AND IDX >= ? "
                   "AND coalesce(ElapsedTime, 0) <= ?"_qs,
                   {SessionRecord.SessionCode, row, end})
            .next();
        return;
    }
}

/// What the file has seen since stays, and the last period ends there.
void putLaterRowsBehind(double end)
{
    const QString &code = SessionRecord.SessionCode;
    SessionDatabase.begin();
    SessionDatabase
        .query(u"UPDATE FlagTimes SET IDX = IDX + (SELECT max(IDX) FROM FlagTimes) "
               "WHERE SessionCode = ? AND ElapsedTime > ?"_qs,
               {code, end})
        .next();
    SessionDatabase
        .query(u"UPDATE FlagTimes SET Duration = (SELECT min(ElapsedTime) FROM FlagTimes "
               "WHERE SessionCode = ? AND ElapsedTime > ?) - ElapsedTime "
               "WHERE IDX = ? AND Duration IS NULL"_qs,
               {code, end, rowOf(FlagPeriods.last())})
        .next();
}

} // namespace

qint64 addFlagRow(const TFlagInfo &period, double moment)
{
    return FlagTimesTable.insert(
        {{"SessionCode", SessionRecord.SessionCode},
         {"TOD", isStartKnown(period) ? sessionMoment(moment) : SqlValue()},
         {"ElapsedTime", startOf(period)},
         {"TrackStatus", period.TrackStatus},
         {"LeaderLap", period.LeaderLap > 0 ? SqlValue(period.LeaderLap) : SqlValue()},
         {"Leader", SessionRecord.LeaderNumber}});
}

void storeFlagTotals(qint64 row, const TFlagInfo &period)
{
    FlagTimesTable.update(row, {{"AverageSpeed", period.AverageSpeed}});
    if (!tellsTotals() && SessionRecord.JoinedSeconds > 0)
        return; // they count since then
    // The total that is told may hold a part of the period itself.
    const auto before = [&period](QStringView flag, qint32 time) {
        return isStartKnown(period) || !isFlag(period.TrackStatus, flag) ? SqlValue(time)
                                                                         : SqlValue();
    };
    FlagTimesTable.update(row,
                          {{"GreenTime", before(u"G", period.GreenTime)},
                           {"GreenLaps", period.GreenLaps},
                           {"YellowTime", before(u"Y", period.YellowTime)},
                           {"YellowLaps", period.YellowLaps},
                           {"RedTime", before(u"R", period.RedTime)},
                           {"NumYellows", period.NumYellows},
                           {"LeadChanges", period.LeadChanges}});
}

void storeFlagPeriodsAgain()
{
    if (!FlagTimesTable.isOpen())
        return;
    const auto secondOf = [](int index) { return FlagPeriods[index].StartTime / unitsPerSecond(); };
    for (int index = 0; index < FlagPeriods.size(); ++index) {
        const TFlagInfo &period = FlagPeriods[index];
        if (rowOf(period) > 0)
            continue;
        const qint64 row = addFlagRow(period, secondOf(index));
        FlagTimesTable.update(row, {{"Leader", period.LeaderNumber}});
        if (tellsTotals())
            storeFlagTotals(row, period);
        if (index == 0)
            continue;
        const qint64 former = rowOf(FlagPeriods[index - 1]);
        if (isStartKnown(FlagPeriods[index - 1]))
            FlagTimesTable.update(former, {{"Duration", secondOf(index) - secondOf(index - 1)}});
        if (!tellsTotals()) // they are counted until the next period begins
            storeFlagTotals(former, period);
    }
}

void storeFlagPeriodsInPlace()
{
    if (!FlagTimesTable.isOpen() || FlagPeriods.isEmpty())
        return;
    const double end =
        std::max(SessionRecord.ElapsedSeconds, FlagPeriods.last().StartTime / unitsPerSecond());
    if (isStartKnown(FlagPeriods[0])) // one that has joined late knows less than the file may do
        removeDifferentRows(end);
    storeFlagPeriodsAgain();
    putLaterRowsBehind(end);
}
