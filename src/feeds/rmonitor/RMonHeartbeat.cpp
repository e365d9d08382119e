#include "AnsiText.h"
#include "CompetitorIndexes.h"
#include "FieldReader.h"
#include "FlagSeconds.h"
#include "LineBuffer.h"
#include "Model.h"
#include "Numbers.h"
#include "RMonDecoder.h"
#include "RMonStart.h"
#include "RunIdentity.h"
#include "SessionFlags.h"
#include "Silence.h"
#include "StalledCars.h"
#include "Stints.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "Vocabulary.h"

#include <cmath>

/// What "$F" tells.
struct RMonHeartbeat
{
    qint32 lapsToGo = 0;
    bool hasLapsToGo = false;
    QString timeToGo;
    QString timeOfDay;
    QString raceTime;
    QString flag;
    QString status; ///< what stands for that flag in the model
    double clock = 0; ///< seconds of the day
    double elapsed = 0; ///< seconds of the race, 0 without a flag
    bool isEmpty = false; ///< it tells nothing but the time of day
};

namespace {

constexpr int MostLapsToGo = 9998; // beyond it the run goes by time
constexpr double Year = 365 * SecondsPerDay;

constexpr qint64 ClockJitter = 2000; ///< both clocks are cut off at the second
const QString NoRaceTime = u"00:00:00"_qs;

/// From one time of day to another, the short way round.
qint64 stepOf(qint64 from, qint64 to)
{
    return roundToInt(std::remainder(double(to - from), double(MillisecondsPerDay)));
}

/// The track's clock was corrected, as at the end of summer time. Who crosses a line next was seen
/// there before, all the same.
void followClock(qint64 timeOfDay, qint64 elapsed)
{
    const TSessionInfo &session = SessionRecord;
    const qint64 sinceLast = elapsed - roundToInt(session.ElapsedSeconds * 1000);
    const double former = std::fmod(session.CurrentDateTime, 1); // also of a restored session
    const qint64 step = stepOf(roundToInt(former * MillisecondsPerDay), timeOfDay);
    const qint64 change = step - sinceLast;
    // Else it is the race clock that was corrected, or stands.
    const bool isChanged = sinceLast > 0 && (step < 0 || change > 0);
    if (session.StartTimeOfDay <= 0 || session.CurrentDateTime <= 0 || !isChanged
        || std::abs(change) <= ClockJitter)
        return;
    for (TCompetitorInfo &car : CompetitorList)
        if (car.Location.LastCrossingDateTime > 0)
            car.Location.LastCrossingDateTime += double(change) / MillisecondsPerDay;
    for (TTimeLine &line : TrackRecord.TimeLines)
        if (line.LastCrossingTOD > 0)
            line.LastCrossingTOD += change;
}

/// Clocks of the feed may have fractions of a second, which count for nothing here.
void setTimeOfDay(const QString &clock)
{
    TSessionInfo &session = SessionRecord;
    session.TimeOfDayText = clock.left(clock.indexOf(u'.'));
    session.FeedTimeOfDay = TimeTextToMilliseconds(session.TimeOfDayText);
}

/// The start of the session from the two clocks of a heartbeat.
void setStart()
{
    const TSessionInfo &session = SessionRecord;
    SessionDateIsGuessed = session.StartDate <= 0;
    const int day = SessionDateIsGuessed ? int(now()) : session.StartDate;
    const qint64 start = session.FeedTimeOfDay - roundToInt(session.ElapsedSeconds * 1000);
    correctSessionStart(day * MillisecondsPerDay + start);
}

/// By the clocks the session may have begun at another time than it seemed.
void correctStart()
{
    const TSessionInfo &session = SessionRecord;
    const qint64 start = session.FeedTimeOfDay - roundToInt(session.ElapsedSeconds * 1000);
    const qint64 late = stepOf(session.StartTimeOfDay, start);
    if (std::abs(late) > ClockJitter)
        correctSessionStart(session.StartDate * MillisecondsPerDay + session.StartTimeOfDay + late);
}

void setTimeToGo(const QString &clock, QStringView flag)
{
    TSessionInfo &session = SessionRecord;
    const auto showTimeToGo = [&session] {
        session.TimeToGoText = FormatSeconds(session.TimeToGoSeconds, true, 0);
    };
    if (clock == u"00:00:00" || clock == u"59:59:59") { // the feed has none
        session.TimeToGoSeconds = std::max(0.0, session.TimeLimitSeconds - session.ElapsedSeconds);
        return showTimeToGo();
    }
    session.TimeToGoText = clock;
    session.TimeToGoSeconds = TimeTextToSeconds(clock);
    if (isFlag(flag, u"U") || (isFlag(flag, u"K") && session.TimeToGoSeconds > Year)) {
        session.TimeToGoSeconds = 0;
        return;
    }
    showTimeToGo();
    session.TimeLimitSeconds = session.ElapsedSeconds > 0
        ? std::trunc(session.ElapsedSeconds + session.TimeToGoSeconds)
        : session.TimeToGoSeconds;
}

void setLapsToGo(qint32 laps)
{
    TSessionInfo &session = SessionRecord;
    const qint32 leader = session.LeaderLaps;
    session.RaceLaps = laps > MostLapsToGo ? 0 : leader == 0 ? laps : leader + laps - 1;
    const bool isBelow = session.RaceLaps > 0 && session.RaceLaps < laps;
    session.LapsToGo = std::max(0, isBelow ? session.RaceLaps - leader + 1 : laps);
    if (session.RaceLaps == 0)
        session.LapsToGo = NoLapsToGo;
}

void setRaceTime(const QString &raceTime, QStringView flag)
{
    TSessionInfo &session = SessionRecord;
    const bool isUnflagged = isFlag(flag, u"U");
    // A finished run stays finished until a flag comes out.
    const bool isOver =
        isUnflagged && session.SessionStatus.compare(u"FINISHED", Qt::CaseInsensitive) == 0;
    if (raceTime != session.RaceTimeText && TimeTextToMilliseconds(raceTime) > 0 && !isOver)
        session.SessionStatus = u"In Progress"_qs;
    if (!isUnflagged)
        session.RaceTimeText = raceTime;
    setElapsedSeconds(TimeTextToMilliseconds(session.RaceTimeText) / 1000.0);
    const bool isRunning = !isUnflagged && session.ElapsedSeconds > 0;
    // The race begins with the green flag: cars cross lines while the clock still tells 0.
    if (session.StartTimeOfDay <= 0 && (isRunning || isFlag(flag, u"G")))
        setStart();
    else if (isRunning && isFlag(session.TrackStatus, u"GY"))
        correctStart();
    const double sinceFirstMidnight = session.StartTimeOfDay / 1000.0 + session.ElapsedSeconds;
    session.CurrentDateTime = session.StartDate + std::floor(sinceFirstMidnight / SecondsPerDay)
        + double(session.FeedTimeOfDay) / unitsPerSecond() / SecondsPerDay;
}

/// What stands for a flag of the feed in the model: a letter, or the text of a rarer flag.
QString flagStatus(const QString &flag)
{
    const QChar letter = flagLetter(flag);
    if (letter.isNull() || flag.compare(u"NONE", Qt::CaseInsensitive) == 0)
        return u"U"_qs;
    if (letter == u'F') // Finish
        return u"K"_qs;
    return QStringView(u"GKUY").contains(letter) ? QString(letter) : flag;
}

/// Where nothing runs, some servers tell the time at which the run was stopped, or another one's.
bool isRaceClockRunning(const RMonHeartbeat &beat)
{
    const TSessionInfo &session = SessionRecord;
    const qint64 since =
        TimeTextToMilliseconds(beat.raceTime) - roundToInt(session.ElapsedSeconds * 1000);
    const double former = std::fmod(session.CurrentDateTime, 1);
    const qint64 step =
        stepOf(roundToInt(former * MillisecondsPerDay), roundToInt(beat.clock * 1000));
    return since > 0 && std::abs(step - since) <= ClockJitter;
}

/// Behind a session from a file the server has told the entries again, maybe each car's first
/// driver before the present one.
void bookDriverChanges()
{
    for (TCompetitorInfo &car : CompetitorList)
        if (!car.Driver.isEmpty() && !car.StintList.isEmpty()
            && car.StintList.last().DriverName != car.Driver)
            UpdatePitDriverChange(car);
}

} // namespace

/// By an empty heartbeat. Without a checkered flag it takes some of them. One that tells what is
/// left closes nothing: the run may have been stopped.
bool TRMON::takeEmpty(const RMonHeartbeat &empty)
{
    constexpr double Pause = 10; ///< seconds
    const bool hasLimit =
        empty.timeToGo != u"00:00:00" || (empty.lapsToGo != 0 && empty.lapsToGo <= MostLapsToGo);
    if (!m_emptySince || hasLimit)
        m_emptySince = empty.clock;
    const QString &flag = SessionRecord.TrackStatus;
    return isFlag(flag, u"K") || (isRunOn(flag) && std::abs(empty.clock - *m_emptySince) >= Pause);
}

void TRMON::sessionReplaced(const LineBuffer &waiting)
{
    if (RunNr != SameSession)
        LastRunPacket.clear();
    m_corrections.clear(); // its laps were others
    m_retelling.sessionReplaced();
    if (isFlag(SessionRecord.TrackStatus, u"KC"))
        CheckeredTime = m_retelling.lastLive();
    const QString next = fromAnsi(waiting.find("$F"));
    FieldReader fields(next, m_delimiter);
    fields.skip(3);
    const double clock = TimeTextToMilliseconds(fields.next().toString()) / 1000.0;
    if (clock > 0)
        m_retelling.lookAhead(clock, TimeTextToMilliseconds(fields.next().toString()) / 1000.0);
}

RMonHeartbeat TRMON::readHeartbeat(const QString &packet)
{
    RMonHeartbeat beat;
    FieldReader fields(packet, m_delimiter);
    fields.next();
    const QStringView laps = fields.next();
    beat.hasLapsToGo = toInteger(laps.trimmed(), beat.lapsToGo);
    if (!beat.hasLapsToGo && !laps.isEmpty())
        reportInvalid(u"LapsToGo", laps);
    beat.timeToGo = fields.next().toString();
    beat.timeOfDay = fields.next().toString();
    beat.raceTime = fields.next().toString();
    const QStringView flag = fields.next();
    beat.flag = (flag.isEmpty() ? fields.rest() : flag).toString().remove(u'"').trimmed();
    beat.status = flagStatus(beat.flag);
    beat.clock = TimeTextToMilliseconds(beat.timeOfDay) / 1000.0;
    if (!isFlag(beat.status, u"U"))
        beat.elapsed = TimeTextToMilliseconds(beat.raceTime) / 1000.0;
    if (!beat.flag.isEmpty())
        return beat;

    const bool hasDistance = beat.lapsToGo != 0 || beat.timeToGo != u"00:00:00";
    // In mid-run also one that tells a distance: it may be the next run's.
    const bool isMidRun = isRunOn(SessionRecord.TrackStatus) && (hasResults() || m_followsInit);
    if (beat.raceTime.startsWith(u"00:59:59") || (isMidRun && !isRaceClockRunning(beat)))
        beat.raceTime = NoRaceTime;
    beat.isEmpty = beat.raceTime == NoRaceTime && (!hasDistance || isMidRun);
    return beat;
}

void TRMON::DecodeHeartbeat(const QString &packet)
{
    const RMonHeartbeat beat = readHeartbeat(packet);
    if (beat.isEmpty)
        News.status += u"Empty Heartbeat @"_qs + beat.timeOfDay;
    if (beat.clock == 0 || !followRun(beat))
        return;
    if (!isFlag(beat.status, u"U"))
        followClock(roundToInt(beat.clock * 1000), roundToInt(beat.elapsed * 1000));
    setTimeOfDay(beat.timeOfDay);
    if (beat.isEmpty) {
        if (takeEmpty(beat)) // so a server closes its run
            endRun(SessionRecord.RaceTimeText);
        return;
    }
    m_emptySince.reset();
    if (!m_awaitsNextRun)
        followRace(beat);
}

bool TRMON::followRun(const RMonHeartbeat &beat)
{
    const bool isFromFile = m_retelling.mayBeBehind();
    if (!m_awaitsNextRun && m_retelling.takeClocks(beat.clock, beat.elapsed)) {
        if (RunNr != SameSession)
            m_nextRun.clear(); // it was this run's grid
        return false;
    }
    if (isNextRun(beat.status, beat.clock, beat.elapsed) && !beginNextRun())
        return false;
    if (m_isInitMissing && !isFieldSetBack())
        decodeKeptRecords(); // it was a correction
    if (m_followsInit && RunNr != SameSession && isFlag(SessionRecord.TrackStatus, u"U")
        && isRunOn(beat.status))
        decodeKeptRecords(); // the run has begun: a clock that is set back later is its own
    m_setBack.clear();
    if (isFromFile)
        bookDriverChanges();
    followUnnumberedRun(beat.status);
    return true;
}

void TRMON::followRace(const RMonHeartbeat &beat)
{
    TSessionInfo &session = SessionRecord;
    if (session.CurrentDateTime <= 0 && beat.elapsed > LateStart)
        session.JoinedSeconds = beat.elapsed - 1; // as flags are dated
    const DateTime formerStart = session.StartDateTime;
    setRaceTime(beat.raceTime, beat.status);
    if (session.StartDateTime != formerStart)
        UpdateElapsedTime();
    setTimeToGo(beat.timeToGo, beat.status);
    takeFlag(beat);
    if (beat.hasLapsToGo)
        setLapsToGo(beat.lapsToGo);
    offerRaceRanking();
    findStoppedCars();

    if (std::exchange(m_validateCompetitors, false))
        RemoveCompetitors([](const TCompetitorInfo &car) {
            return car.Status == u"***" && QStringView(car.FirstName).trimmed().isEmpty()
                && QStringView(car.LastName).trimmed().isEmpty();
        });
}

void TRMON::takeFlag(const RMonHeartbeat &beat)
{
    const TSessionInfo &session = SessionRecord;
    if (flagLetter(beat.status) == flagLetter(session.TrackStatus)
        || (isFlag(beat.status, u"U") && isCold(session.TrackStatus)))
        return;
    changeFlag(beat.status, beat.flag, beat.raceTime);
    const bool hasLimit = beat.lapsToGo <= MostLapsToGo || session.TimeLimitSeconds > 0;
    const bool wasOut = !isFlagStartKnown(session.FlagStartSeconds);
    if (isFlag(beat.status, u"K") && (hasLimit || wasOut))
        finishWinner();
}
