#include "AnsiText.h"
#include "CompetitorIndexes.h"
#include "Derived.h"
#include "FieldReader.h"
#include "FlagSeconds.h"
#include "LineBuffer.h"
#include "Model.h"
#include "Numbers.h"
#include "Passes.h"
#include "RMonDecoder.h"
#include "RMonStart.h"
#include "RunIdentity.h"
#include "SessionFlags.h"
#include "Stints.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "Vocabulary.h"

#include <cmath>

namespace {

constexpr int MostLapsToGo = 9998; // beyond it the run goes by time
constexpr int NoLapsToGo = 99999;
constexpr double Year = 365 * SecondsPerDay;

constexpr qint64 ClockJitter = 2000; ///< both clocks are cut off at the second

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

void setRaceTime(const QString &raceTime, bool isUnflagged)
{
    TSessionInfo &session = SessionRecord;
    // A finished run stays finished until a flag comes out.
    const bool isOver =
        isUnflagged && session.SessionStatus.compare(u"FINISHED", Qt::CaseInsensitive) == 0;
    if (raceTime != session.RaceTimeText && TimeTextToMilliseconds(raceTime) > 0 && !isOver)
        session.SessionStatus = u"In Progress"_qs;
    if (!isUnflagged)
        session.RaceTimeText = raceTime;
    session.ElapsedSeconds = TimeTextToMilliseconds(session.RaceTimeText) / 1000.0;
    const bool isRunning = !isUnflagged && session.ElapsedSeconds > 0;
    if (isRunning && session.StartTimeOfDay <= 0)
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

/// A car that could have driven three laps since it was seen has stopped. Its own records no longer
/// come. Behind a safety car a lap may take as long as that.
void findStoppedCars()
{
    if (!isFlag(SessionRecord.TrackStatus, u"GKW"))
        return;
    const qint64 now = roundToInt(SessionRecord.ElapsedSeconds * 1000);
    const qint64 restart = endOfLastPeriod(u"RY", now);
    const TCompetitorInfo *leader = liveLeader();
    const qint64 leadersLap = leader ? leader->LastLapTime : 0;
    for (TCompetitorInfo &car : CompetitorList) {
        if (!isActive(car) || hasFinished(car))
            continue;
        const qint64 ownLap = HasTime(car.BestLapTime) ? car.BestLapTime : car.LastLapTime;
        const qint64 lap = ownLap > 0 ? ownLap : leadersLap;
        const qint64 seen =
            std::max<qint64>({restart, car.ElapsedTime, car.Location.LastCrossingTime});
        if (lap < 1 || now - seen <= 3 * lap)
            continue;
        const bool wasSeen = hasRunningStint(car) || car.Location.LastCrossingDateTime > 0;
        car.Status = wasSeen ? CarStatus::Stalled : QString();
        EndStintAtLastLap(car);
        MarkChanged(Derived::TrackAndPitOrders);
        DebugLog.write(u"(Active) - Car %1 has stopped, last seen at %2"_qs.arg(
            car.Number, FormatSeconds(double(seen) / 1000, false, 3)));
    }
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

/// By a heartbeat that tells nothing but the time. Without a checkered flag it takes some of them.
/// One that tells what is left closes nothing: the run may have been stopped.
bool TRMON::isClosed(double timeOfDay, bool hasLimit)
{
    constexpr double Pause = 10; ///< seconds
    if (!m_emptySince || hasLimit)
        m_emptySince = timeOfDay;
    const QString &flag = SessionRecord.TrackStatus;
    return isFlag(flag, u"K")
        || (isFlag(flag, u"GYRW") && std::abs(timeOfDay - *m_emptySince) >= Pause);
}

void TRMON::sessionReplaced(const LineBuffer &waiting)
{
    if (RunNr != SameSession)
        LastRunPacket.clear();
    m_corrections.clear(); // its laps were others
    m_retelling.sessionReplaced();
    const QString next = fromAnsi(waiting.find("$F"));
    FieldReader fields(next, m_delimiter);
    fields.skip(3);
    const double clock = TimeTextToMilliseconds(fields.next().toString()) / 1000.0;
    if (clock > 0)
        m_retelling.lookAhead(clock, TimeTextToMilliseconds(fields.next().toString()) / 1000.0);
}

void TRMON::DecodeHeartbeat(const QString &packet)
{
    FieldReader fields(packet, m_delimiter);
    fields.next();
    const QStringView lapsText = fields.next();
    qint32 lapsToGo = 0;
    const bool hasLapsToGo = toInteger(lapsText.trimmed(), lapsToGo);
    if (!hasLapsToGo && !lapsText.isEmpty())
        reportInvalid(u"LapsToGo", lapsText);
    const QString timeToGo = fields.next().toString();
    const QString timeOfDay = fields.next().toString();
    QString raceTime = fields.next().toString();
    const QStringView flagText = fields.next();
    const QString flag =
        (flagText.isEmpty() ? fields.rest() : flagText).toString().remove(u'"').trimmed();

    const bool isWithoutClock = flag.isEmpty() && raceTime == u"00:00:00";
    const bool hasDistance = lapsToGo != 0 || timeToGo != u"00:00:00";
    // In mid-run also one that tells a distance: it may be the next run's.
    const bool isMidRun =
        isFlag(SessionRecord.TrackStatus, u"GYRW") && (hasResults() || m_followsInit);
    const bool isEmpty = isWithoutClock && (!hasDistance || isMidRun);
    if (isEmpty)
        News.status += u"Empty Heartbeat @"_qs + timeOfDay;
    if (TimeTextToMilliseconds(timeOfDay) == 0)
        return;
    const QString status = flagStatus(flag);
    const double elapsed = isFlag(status, u"U") ? 0 : TimeTextToMilliseconds(raceTime) / 1000.0;
    const double clock = TimeTextToMilliseconds(timeOfDay) / 1000.0;
    const bool isFromFile = m_retelling.mayBeBehind();
    if (!m_awaitsNextRun && m_retelling.isPast(clock, elapsed)) {
        if (RunNr != SameSession)
            m_nextRun.clear(); // it was this run's grid
        return;
    }
    if (isNextRun(status, clock, elapsed) && !beginNextRun())
        return;
    if (m_followsInit && RunNr != SameSession && isFlag(SessionRecord.TrackStatus, u"U")
        && isFlag(status, u"GYRW"))
        decodeKeptRecords(); // the run has begun: a clock that is set back later is its own
    m_setBack.clear();
    if (isFromFile)
        bookDriverChanges();
    followUnnumberedRun(status);
    if (!isEmpty && !isFlag(status, u"U"))
        followClock(roundToInt(clock * 1000), roundToInt(elapsed * 1000));
    setTimeOfDay(timeOfDay);
    const bool hasLimit = timeToGo != u"00:00:00" || (lapsToGo != 0 && lapsToGo <= MostLapsToGo);
    if (isEmpty && isClosed(clock, hasLimit)) // so a server closes its run
        endRun(SessionRecord.RaceTimeText);
    if (!isEmpty)
        m_emptySince.reset();
    if (isEmpty || m_awaitsNextRun)
        return;

    if (flag.isEmpty() && raceTime == u"00:59:59.999")
        raceTime = u"0"_qs;
    if (SessionRecord.CurrentDateTime <= 0 && elapsed > LateStart)
        SessionRecord.JoinedSeconds = elapsed - 1; // as flags are dated
    const DateTime formerStart = SessionRecord.StartDateTime;
    setRaceTime(raceTime, isFlag(status, u"U"));
    if (SessionRecord.StartDateTime != formerStart)
        UpdateElapsedTime();
    setTimeToGo(timeToGo, status);
    const QString former = SessionRecord.TrackStatus;
    if (flagLetter(status) != flagLetter(former) && !(isFlag(status, u"U") && isCold(former))) {
        changeFlag(status, flag, raceTime);
        const bool isTimed = lapsToGo > MostLapsToGo && SessionRecord.TimeLimitSeconds > 0;
        const bool wasOut = !isFlagStartKnown(SessionRecord.FlagStartSeconds);
        if (isFlag(status, u"K") && (lapsToGo == 0 || isTimed || wasOut))
            finishWinner();
    }
    if (hasLapsToGo)
        setLapsToGo(lapsToGo);
    offerRaceRanking();
    findStoppedCars();

    if (m_validateCompetitors)
        RemoveCompetitors([](const TCompetitorInfo &car) {
            return car.Status == u"***" && QStringView(car.FirstName).trimmed().isEmpty()
                && QStringView(car.LastName).trimmed().isEmpty();
        });
    m_validateCompetitors = false;
}
