#include "Derived.h"
#include "FlagPeriods.h"
#include "FlagSeconds.h"
#include "Model.h"
#include "Numbers.h"
#include "RunIdentity.h"
#include "SessionFlags.h"
#include "SessionStore.h"
#include "Stints.h"
#include "TimeGearDecoder.h"
#include "TimeGearFields.h"
#include "TimeGearSession.h"
#include "TimeText.h"
#include "Vocabulary.h"

#include <cmath>

namespace {

/// What a flag record tells: seconds and laps up to now, with the flag that is out.
struct FlagTotals
{
    std::optional<double> green;
    std::optional<qint32> greenLaps;
    std::optional<double> yellow;
    std::optional<qint32> yellowLaps;
    std::optional<double> red;
    std::optional<qint32> cautions;
    QString leader;
    std::optional<qint32> leadChanges;
    std::optional<double> averageSpeed;
};

std::optional<double> nextSeconds(TimeGearFields &fields)
{
    const std::optional<qint32> time = fields.nextOptionalHex();
    return time ? std::optional(*time / unitsPerSecond()) : std::nullopt;
}

FlagTotals readTotals(TimeGearFields &fields)
{
    FlagTotals totals;
    totals.green = nextSeconds(fields);
    totals.greenLaps = fields.nextLapCount();
    totals.yellow = nextSeconds(fields);
    totals.yellowLaps = fields.nextLapCount();
    totals.red = nextSeconds(fields);
    totals.cautions = fields.nextLapCount();
    totals.leader = fields.next().trimmed().toString();
    totals.leadChanges = fields.nextLapCount();
    if (double speed = 0; feedNumber(fields.next().trimmed(), speed))
        totals.averageSpeed = speed;
    return totals;
}

template <class Value>
void take(Value &value, const std::optional<Value> &told)
{
    value = told.value_or(value);
}

/// The session keeps the totals without the period that lasts.
void takeTotals(const FlagTotals &totals, QChar flag)
{
    TSessionInfo &session = SessionRecord;
    const double running = secondsOfFlag(session);
    const auto takeTime = [&](double &time, std::optional<double> told, QChar colour) {
        if (told)
            time = *told - (flag == colour ? running : 0);
    };
    takeTime(session.GreenTime, totals.green, u'G');
    takeTime(session.YellowTime, totals.yellow, u'Y');
    takeTime(session.RedTime, totals.red, u'R');
    take(session.GreenLaps, totals.greenLaps);
    take(session.YellowLaps, totals.yellowLaps);
    take(session.NumYellows, totals.cautions);
    take(session.LeadChanges, totals.leadChanges);
    take(session.AverageSpeed, totals.averageSpeed);
}

QStringView flagName(QChar letter)
{
    static constexpr std::pair<QChar, QStringView> names[] = {
        {u'U', u"UNFLAGGED"}, {u'G', u"GREEN"}, {u'K', u"CHECKERED"},
        {u'R', u"RED"},       {u'W', u"WHITE"}, {u'Y', u"YELLOW"}};
    for (const auto &[flag, name] : names)
        if (flag == letter)
            return name;
    return {};
}

/// Until that time of the session. Its clock may stand under the red flag; the time of day goes on.
double durationOf(qint64 row, double end)
{
    Query period = FlagTimesTable.select(u"WHERE IDX = ?"_qs, {row});
    if (!period.next())
        return 0;
    const double duration = end - period.real("ElapsedTime");
    if (!isFlag(period.text("TrackStatus"), u"R") || period.isNull("TOD"))
        return duration;
    return std::max(duration,
                    std::round((sessionMoment(end).real() - period.real("TOD")) * SecondsPerDay));
}

/// The latest row is that of the period; the one before it ends where this one starts.
void storePeriod(const TFlagInfo &period, bool isNew)
{
    if (!FlagTimesTable.isOpen())
        return;
    const TSessionInfo &session = SessionRecord;
    const double start = session.FlagStartSeconds;
    qint64 row = isNew ? 0 : FlagTimesTable.findLast({{"SessionCode", session.SessionCode}});
    if (row == 0)
        row = addFlagRow(period, start);
    if (!isStartKnown(period)) {
        FlagTimesTable.update(row, {{"TOD", nullptr}, {"ElapsedTime", nullptr}});
    } else {
        // Right after a restart the feed hasn't told yet when the session began: what is stored
        // stays.
        if (session.StartDateTime > 0 && (isNew || !isFlag(period.TrackStatus, u"R")))
            FlagTimesTable.update(row, {{"TOD", sessionMoment(start)}});
        FlagTimesTable.update(row, {{"ElapsedTime", start}});
        FlagTimesTable.update(row, {{"Duration", durationOf(row, session.ElapsedSeconds)}});
    }
    storeFlagTotals(row, period);
    if (!period.LeaderNumber.isEmpty())
        FlagTimesTable.update(row, {{"Leader", period.LeaderNumber}});
    Query former =
        FlagTimesTable.select(u"WHERE SessionCode = ? AND IDX < ? ORDER BY IDX DESC LIMIT 1"_qs,
                              {session.SessionCode, row});
    if (former.next() && !former.isNull("ElapsedTime") && former.real("ElapsedTime") <= start)
        FlagTimesTable.update(former.integer("IDX"),
                              {{"Duration", durationOf(former.integer("IDX"), start)}});
}

} // namespace

QStringView toldFlag(QStringView flag, double elapsed)
{
    const TSessionInfo &session = SessionRecord;
    const bool isBeforeStart = isCold(flag) && elapsed <= 0 && session.ElapsedSeconds <= 0
        && !isFlag(session.TrackStatus, u"GYRWKC") && !hasResults();
    return isBeforeStart ? QStringView(u"U") : flag;
}

void changeFlag(const QString &flag)
{
    TSessionInfo &session = SessionRecord;
    const QChar former = flagLetter(session.TrackStatus);
    const QChar next = flagLetter(flag);
    if (former != next) {
        if (former == u'G' || former == u'Y')
            session.PreviousTrackStatus = session.TrackStatus;
        if (session.ElapsedSeconds > 0 && (next == u'C' || (former == u'K' && next == u'U'))) {
            Ensure(Derived::TrackProgress); // it stays as it is now
            MarkChanged(Derived::ClassLeaders); // who is a lap down stays so
            EndAllStints();
        }
        const auto isRacing = [](const QString &flag) { return isFlag(flag, u"GYR"); };
        if (isRacing(session.PreviousTrackStatus) && !isRacing(session.TrackStatus)
            && isRacing(flag))
            session.RaceLaps = session.ScheduledLaps; // its end was a mistake
        session.FlagStartSeconds = session.ElapsedSeconds;
        if (isRace(session) && (next == u'G' || next == u'Y'))
            session.PitLaneStatus = next == u'G' ? u'U' : u'C';
    }
    session.TrackStatus = flag;
}

void setSessionStatus(QChar flag)
{
    if (QStringView(u"RGKWY").contains(flag))
        SessionRecord.SessionStatus = u"In Progress"_qs;
    else if (flag == u'C')
        SessionRecord.SessionStatus = u"FINISHED"_qs;
}

void updateFlagPeriod(qint32 run, const QString &leader)
{
    const TSessionInfo &session = SessionRecord;
    TFlagInfo period = newFlagPeriod(session.TrackStatus, session.FlagStartSeconds);
    const bool isNew = FlagPeriods.isEmpty()
        || flagLetter(FlagPeriods.last().TrackStatus) != flagLetter(period.TrackStatus);
    if (isNew)
        FlagPeriods.append();
    else
        period.LeaderLap = FlagPeriods.last().LeaderLap;
    TFlagInfo &last = FlagPeriods.last();
    period.RunNumber = run > 0 ? run : last.RunNumber;
    period.LeaderNumber = leader.isEmpty() ? last.LeaderNumber : leader;
    last = period;
    storePeriod(last, isNew);
}

void TTimeGear::DecodeFlag(const QString &packet)
{
    TimeGearFields fields(packet);
    fields.skip(1);
    if (fields.next() == u"R" || isGridToCome())
        return;
    const qint32 run = fields.nextHex(0);
    fields.skip(1);
    QString flag = fields.next().trimmed().toString();
    if (flag.isEmpty())
        return;
    fields.skip(1);
    const FlagTotals totals = readTotals(fields);

    TSessionInfo &session = SessionRecord;
    // No record tells of the cold track: a server that repeats its last one still says "K".
    const bool isOver = isFlag(flag, u"K") && isCold(session.TrackStatus) && !FlagPeriods.isEmpty();
    const QString name = flagName(flag[0]).toString();
    if (name.isEmpty() || isOver)
        flag = session.TrackStatus;
    if (flagLetter(flag) != flagLetter(session.TrackStatus)) {
        News.status +=
            u"%1 Flag at: %2 (%3) "_qs.arg(name, session.RaceTimeText, session.TimeOfDayText);
        const double duration = session.ElapsedSeconds - session.FlagStartSeconds;
        News.status += u"%1 Flag at Lap: %2 %3 (%4 %5 time)"_qs.arg(
            name, QString::number(session.LeaderLaps),
            FormatSeconds(session.ElapsedSeconds, false, 3), FormatSeconds(duration, false, 3),
            session.TrackStatus);
        changeFlag(flag);
        m_isFlagNew = true; // the next heartbeat may be a moment behind
    }
    takeTotals(totals, flagLetter(flag));
    if (!isOver || isCold(FlagPeriods.last().TrackStatus)) // only a race has a cold period
        updateFlagPeriod(run, totals.leader);
}
