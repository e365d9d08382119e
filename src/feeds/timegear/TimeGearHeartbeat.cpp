#include "AnsiText.h"
#include "ClockWarning.h"
#include "Guarded.h"
#include "Limits.h"
#include "LineBuffer.h"
#include "Model.h"
#include "RunIdentity.h"
#include "SessionFlags.h"
#include "Silence.h"
#include "StalledCars.h"
#include "TextLiterals.h"
#include "TimeGearDecoder.h"
#include "TimeGearFields.h"
#include "TimeGearSession.h"
#include "TimeGearStart.h"
#include "TimeText.h"
#include "Vocabulary.h"

#include <QLocale>

#include <cmath>

namespace {

constexpr int MostRaceLaps = 6000; // beyond it the run goes by time

struct Heartbeat
{
    qint32 run = 0;
    QString session;
    QString flag;
    qint32 clock = 0; ///< seconds since 1970, 0 = not told
    QString elapsedText;
    std::optional<double> elapsed; ///< seconds
    qint32 lapsToGo = 0;
    std::optional<double> timeToGo; ///< seconds
};

std::optional<double> toSeconds(std::optional<qint32> time)
{
    return time ? std::optional(*time / unitsPerSecond()) : std::nullopt;
}

/// Reads the whole record before anything is changed: a damaged one throws.
Heartbeat readHeartbeat(const QString &packet)
{
    TimeGearFields fields(packet);
    fields.skip(2);
    Heartbeat beat;
    beat.run = fields.nextHex(SessionRecord.HeartbeatRun);
    beat.session = fields.next().trimmed().toString();
    const QStringView flag = fields.next().trimmed();
    beat.clock = fields.nextHex(0);
    const QStringView elapsed = fields.next().trimmed();
    beat.elapsedText = elapsed.toString();
    if (!elapsed.isEmpty())
        beat.elapsed = toSeconds(hexInteger(elapsed));
    beat.flag = toldFlag(flag, beat.elapsed.value_or(0)).toString();
    beat.lapsToGo = fields.nextLapCount().value_or(0);
    beat.timeToGo = toSeconds(fields.nextOptionalHex());
    return beat;
}

QString clockWarning(DateTime feedTime)
{
    const auto dateText = [](DateTime time) {
        return QLocale().toString(fromDateTime(time).date(), QLocale::ShortFormat);
    };
    return u"System Clock (%1) does not match data feed (%2), please check system clock."_qs.arg(
        dateText(now()), dateText(feedTime));
}

/// A heartbeat and the leader's crossing may pass each other: one lap more or less says nothing
/// about the length of the race. More than that, and it was shortened or prolonged.
void setLapsToGo(qint32 laps)
{
    TSessionInfo &session = SessionRecord;
    session.LapsToGo = laps;
    if (laps > MostRaceLaps || session.RaceLaps > MostRaceLaps)
        session.RaceLaps = 0;
    if (laps == 0 || laps > MostRaceLaps)
        return;
    const bool hasLeader = LiveOrder.size() > 1 && LiveOrder[1].Index >= 0;
    const qint32 total = laps + (hasLeader ? LiveOrder[1].Lap : 0);
    if (session.RaceLaps + 1 < total || (hasLeader && total + 1 < session.RaceLaps))
        session.RaceLaps = total;
    session.RaceLaps = std::max(session.RaceLaps, laps);
}

void setTimeToGo(const Heartbeat &beat)
{
    TSessionInfo &session = SessionRecord;
    const bool isOver = session.ElapsedSeconds > session.TimeLimitSeconds;
    if (beat.timeToGo) {
        session.TimeToGoSeconds = *beat.timeToGo;
        if (*beat.timeToGo > 0 || beat.flag.isEmpty() || beat.flag == u"F")
            session.TimeLimitSeconds = session.ElapsedSeconds + *beat.timeToGo;
        return;
    }
    if (isOver && session.LapsToGo > 0) // it goes by laps
        session.TimeLimitSeconds = 0;
    session.TimeToGoSeconds = std::max(0.0, session.TimeLimitSeconds - session.ElapsedSeconds);
}

/// Crossings and sections tell the start. Who joins when hardly a car is on the road hears of none
/// for long, and of none at all once the run is over.
bool isStartOverdue(const Heartbeat &beat)
{
    constexpr double Patience = 60;
    const TSessionInfo &session = SessionRecord;
    return session.JoinedSeconds > 0
        && (isCold(beat.flag) || session.ElapsedSeconds > session.JoinedSeconds + Patience);
}

void followFlag(const Heartbeat &beat)
{
    TSessionInfo &session = SessionRecord;
    const QChar former = flagLetter(session.TrackStatus);
    setSessionStatus(flagLetter(beat.flag));
    if ((isRace(session) && (former == u'G' || former == u'R'))
        || (former != u'Y' && session.PitLaneStatus == u'C'))
        session.PitLaneStatus = u'U';
    changeFlag(beat.flag);
    if (isRace(session) && former != flagLetter(beat.flag))
        updateFlagPeriod(beat.run);
}

} // namespace

void setFeedClock(qint32 clock, int offsetHours)
{
    TSessionInfo &session = SessionRecord;
    session.FeedTimeOfDay = timeUnits(qint64(clock) % 86400 * 1000);
    session.CurrentDateTime = UnixSecondsToDateTime(clock) + offsetHours / 24.0;
    if (session.StartDate == 0)
        session.StartDate = int(session.CurrentDateTime);
}

void showTimeOfDay(qint32 clock, int offsetHours)
{
    const DateTime time = UnixSecondsToDateTime(clock) + offsetHours / 24.0;
    SessionRecord.TimeOfDayText = formatDateTime(u"h:mm:ss"_qs, time);
}

void showTimeToGo()
{
    const double seconds = std::max(0.0, SessionRecord.TimeToGoSeconds);
    SessionRecord.TimeToGoText = FormatSeconds(seconds, true, 0);
}

bool isCurrent(DateTime heartbeat)
{
    return (now() - heartbeat) * SecondsPerDay <= 5;
}

void TTimeGear::setSessionClock(double seconds)
{
    constexpr double Slack = 1.5; // the time of day has whole seconds
    TSessionInfo &session = SessionRecord;
    const bool isFirst = m_clockLag == 0 && session.ElapsedSeconds == 0;
    // A flag that was told before has been out for an unknown time.
    const bool isFlagOlder = isFirst || (m_clockLag == 0 && m_isFlagNew);
    if (isFlagOlder)
        session.FlagStartSeconds = seconds;
    if (isFirst)
        session.JoinedSeconds = seconds > LateStart ? seconds : 0;
    const bool isSetBack = seconds + Slack < session.ElapsedSeconds;
    setElapsedSeconds(seconds);
    if (isFlagOlder && !FlagPeriods.isEmpty())
        updateFlagPeriod();
    const double lag = session.CurrentDateTime * SecondsPerDay - seconds;
    const double behind = lag - m_clockLag;
    if (session.StartDateTime > 0 && m_clockLag != 0) {
        if (std::abs(behind) <= Slack)
            return;
        followClock(behind, isSetBack);
    }
    m_clockLag = lag;
}

void TTimeGear::sessionReplaced(const LineBuffer &waiting)
{
    m_drivers.clear(); // the entries of the file tell what they were
    m_clockLag = 0; // before the start it was another one
    m_isFlagNew = false;
    m_retelling.sessionReplaced();
    const QByteArray next = waiting.find("$H\xA6");
    if (next.isEmpty())
        return;
    guarded("ProcessInput", [&] {
        const Heartbeat beat = readHeartbeat(fromAnsi(next.trimmed()));
        m_retelling.lookAhead(beat.clock % 86400, beat.elapsed.value_or(0));
    });
}

void TTimeGear::DecodeHeartbeat(const QString &packet)
{
    const Heartbeat beat = readHeartbeat(packet);
    if (beat.clock <= 0)
        return;
    TSessionInfo &session = SessionRecord;
    const bool isOfSession = beat.session.isEmpty() || beat.session == session.SessionCode;
    if (isOfSession && m_retelling.takeClocks(beat.clock % 86400, beat.elapsed.value_or(0)))
        return m_setBack.clear();
    const bool isIdle = isFlag(beat.flag, u"U") && beat.elapsed.value_or(0) <= 0
        && isRunOn(session.TrackStatus) && hasResults() && !isOfOtherRun(beat.run, beat.session);
    m_idleBeats = isIdle ? m_idleBeats + 1 : 0;
    takeSetBack();
    if (isGridToCome()) {
        LastHeartbeatTime = now();
        return;
    }
    if (m_clockLag != 0 && isStartOverdue(beat))
        settleStartByClock(); // of the heartbeat before, while the session's clock was running
    setFeedClock(beat.clock);
    if (!UseRPXTimes || !isCurrent(m_lastSeriesClock))
        showTimeOfDay(beat.clock, session.TODOffsetHours);
    const DateTime feedTime = session.CurrentDateTime;
    if (clockIsBehind(
            feedTime, [feedTime] { return clockWarning(feedTime); }, 3))
        return;
    if (!passesSessionFilter(beat.session)) {
        if (!isCurrent(LastHeartbeatTime)) // the session that is wanted has none
            session.TrackStatus = u"SESSION %1 FILTERED"_qs.arg(beat.session);
        return;
    }

    followRun(beat.run, beat.session);
    if (isRunToCome()) { // it says nothing of the one that is there
        LastHeartbeatTime = now();
        return;
    }
    if (!isCold(beat.flag) && beat.elapsed)
        setSessionClock(*beat.elapsed);
    session.HeartbeatRun = beat.run;
    session.RaceTimeText = FormatSeconds(session.ElapsedSeconds, true, 0);
    if (isRace(session))
        setLapsToGo(beat.lapsToGo);
    if (!UseRPXTimes || !isCurrent(LastSeriesHeartbeatTime))
        setTimeToGo(beat);
    showTimeToGo();
    if (beat.flag.isEmpty())
        session.TrackStatus.clear();
    else if (!std::exchange(m_isFlagNew, false)
             || flagLetter(beat.flag) == flagLetter(session.TrackStatus))
        followFlag(beat);
    findStoppedCars();
    LastHeartbeatElapsed = beat.elapsedText;
    LastHeartbeatTime = now();
    HasMLP = true;
}
