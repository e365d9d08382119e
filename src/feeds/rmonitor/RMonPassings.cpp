#include "ClassRanks.h"
#include "DateTimes.h"
#include "Derived.h"
#include "FieldReader.h"
#include "FlagSeconds.h"
#include "Fuel.h"
#include "LapCharts.h"
#include "LapNumbers.h"
#include "LapResults.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "Limits.h"
#include "Model.h"
#include "Moments.h"
#include "Numbers.h"
#include "PitLane.h"
#include "PitStops.h"
#include "RMonDecoder.h"
#include "RMonLap.h"
#include "RMonStart.h"
#include "RedFlags.h"
#include "Registry.h"
#include "ResultRows.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "SessionFlags.h"
#include "Stints.h"
#include "TextLiterals.h"
#include "TimeText.h"

namespace {

constexpr qint64 Day = 86'400'000;
constexpr qint64 PitLapTimeThreshold = 1'800'000; ///< a longer lap holds a stop

/// A time of the race as a time of day. While the start is not known that is the feed's clock, or
/// none for a lap of the standings.
qint64 timeOfDay(qint64 elapsed, bool isOld)
{
    const TSessionInfo &session = SessionRecord;
    if (session.StartTimeOfDay < 1)
        return isOld ? 0 : session.FeedTimeOfDay;
    return timeOfDayNow(elapsed) % Day;
}

/// The lap time that the record tells, or else the total times; 0 = none. Only in a race the first
/// lap begins with the clock, unless the way to the line came before it: who joins later can't
/// know.
qint64 lapTimeOf(const TCompetitorInfo &car, const RMonLap &lap)
{
    if (isLapTime(lap.time))
        return lap.time;
    const int before = lap.number - 1;
    const qint64 recorded = car.LapList.has(before) ? car.LapList[before].ElapsedTime : 0;
    const bool isRecorded = recorded > 0 && before > 0; // without time penalties
    const qint64 start = car.Laps == before && !isRecorded ? car.ElapsedTime : recorded;
    const bool hasStart =
        start > 0 || (before == 0 && isRace() && SessionRecord.JoinedSeconds == 0);
    const qint64 time = lap.elapsed - std::max<qint64>(0, start);
    return hasStart && isLapTime(time) ? time : 0;
}

void takeLapTime(TCompetitorInfo &car, qint64 time, qint64 former)
{
    car.PassingMark = time > 0 && time < former ? u'+' : u'-';
    if (time > 0)
        car.LastLapTime = time;
    car.LastLapSpeed = LapSpeed(car.LastLapTime);
}

/// The lap ended in the pit lane, or the car stopped in it. While the feed was silent it may have
/// driven a further one: then its stop belongs to the lap before.
bool endsInPits(const TCompetitorInfo &car, const RMonLap &lap)
{
    if (lap.number < 1 || isStopDeleted(car, lap.number))
        return false;
    const TTrackData &track = TrackRecord;
    const bool wasSeenThere = !track.PitControlLine.isEmpty()
        && track.PitControlLine != track.ControlLine
        && car.Location.LastTimeLine == track.PitControlLine;
    const qint64 seen = car.Location.LastCrossingTime;
    const bool hasDrivenOn = lap.elapsed > seen + samePassage()
        && lap.elapsed - lap.time > seen - samePassage(); // all of the lap lies behind it
    return car.LastPitLap == lap.number || ((hasComeIn(car) || wasSeenThere) && !hasDrivenOn);
}

/// A car that passes the line runs, unless it was seen in the pit lane.
void setRunning(TCompetitorInfo &car)
{
    const QString &status = car.Status;
    const bool wasInPits =
        isInPits(car) && car.PitStops == 0 && !isPitLine(car.Location.LastTimeLine);
    if (status.isEmpty() || wasInPits || status == CarStatus::Stalled
        || status.compare(u"Grid", Qt::CaseInsensitive) == 0)
        car.Status = CarStatus::Active;
}

/// A lap that is the best one is not the second best.
void takeSecondBest(TCompetitorInfo &car, const RMonLap &lap)
{
    if (car.OverallBestTime < 1 || lap.time <= car.OverallBestTime
        || (car.SecondBestLapTime > 0 && lap.time >= car.SecondBestLapTime))
        return;
    car.SecondBestLapTime = lap.time;
    car.SecondBestLapNumber = lap.number;
}

/// A passing of the control line, as the laps tell it.
struct Passing
{
    TCompetitorInfo *car = nullptr;
    qint64 elapsed = 0;
};

/// The other cars' passings next to that time.
std::pair<Passing, Passing> passingsAround(const TCompetitorInfo &car, qint64 elapsed)
{
    Passing before, behind;
    for (TCompetitorInfo &other : CompetitorList) {
        for (int lap = &other == &car ? -1 : other.LapList.size() - 1; lap >= 0; --lap) {
            const qint64 end = other.LapList[lap].ElapsedTime;
            if (end > elapsed && (!behind.car || end < behind.elapsed))
                behind = {&other, end};
            if (end <= 0 || end > elapsed)
                continue;
            if (end > before.elapsed)
                before = {&other, end};
            break;
        }
    }
    return {before, behind};
}

/// Without the red flags that have ended since.
qint32 timeSince(qint64 before, qint64 elapsed)
{
    return qint32(std::max<qint64>(0, elapsed - before - RedFlags().between(before, elapsed)));
}

void measureGap(TCompetitorInfo &car, const TTimeLine &line, qint64 elapsed)
{
    const bool isKnown = !line.LastCrossingNumber.isEmpty() && !line.IsPitLine;
    car.GapOnTrack = isKnown ? timeSince(line.LastCrossingElapsed, elapsed) : 0;
    car.PriorCar = line.LastCrossingNumber;
    if (isKnown && elapsed < line.LastCrossingElapsed) { // told late
        const auto [before, behind] = passingsAround(car, elapsed);
        car.GapOnTrack = before.car ? timeSince(before.elapsed, elapsed) : 0;
        car.PriorCar = before.car ? before.car->Number : QString();
        if (behind.car && behind.car->LastLineTime == behind.elapsed) {
            behind.car->GapOnTrack = timeSince(elapsed, behind.elapsed);
            behind.car->PriorCar = car.Number;
        }
    }
    if (car.Location.LastCrossingDateTime == 0)
        return; // how close it came on the way isn't told
    if (car.LapMinimumGap == 0 || car.Location.LastTimeLine == line.Name
        || (car.GapOnTrack > 0 && car.GapOnTrack < car.LapMinimumGap))
        car.LapMinimumGap = car.GapOnTrack;
}

void leavePassage(const TCompetitorInfo &car, TTimeLine &line, qint64 elapsed)
{
    if (line.LastCrossingElapsed >= elapsed)
        return;
    line.LastCrossingNumber = car.Number;
    // Without a start the gap of the next car isn't known.
    line.LastCrossingTOD = SessionRecord.StartTimeOfDay > 0 ? timeOfDayNow(elapsed) : 0;
    line.LastCrossingElapsed = qint32(elapsed);
    line.LastCrossingDateTime = now();
    line.MissCount = 0;
    line.Enabled = true;
}

/// Where no "$L" told of the crossing, the passing does. Of one long ago, which the standings tell,
/// nobody knows whom the car followed.
void crossControlLine(TCompetitorInfo &car, qint64 elapsed, bool isOld)
{
    TTrackData &track = TrackRecord;
    TTelemetryData &location = car.Location;
    const QString &last = location.LastTimeLine;
    const bool isTold = !last.isEmpty()
        && (last == track.ControlLine || last == track.PitControlLine)
        && elapsed < car.LastLineTime + samePassage();
    if (isTold || elapsed <= car.LastLineTime)
        return;
    const int index =
        FindOrAddTimeLine(isPitLine(last) ? track.PitControlLine : track.ControlLine, false);
    if (index >= 0 && !isOld)
        measureGap(car, track.TimeLines[index], elapsed);
    if (location.LastCrossingDateTime > 0)
        return; // its "$L" comes next, and begins the lap
    car.LastLineTime = elapsed;
    location.LastCrossingTime = qint32(elapsed);
    location.CrossingTrackStatus = SessionRecord.TrackStatus;
    if (index < 0)
        return;
    TTimeLine &line = track.TimeLines[index];
    leavePassage(car, line, elapsed);
    location.LastTimeLine = line.Name;
    location.LastTimeLineIndex = location.LastTrackLineIndex = index;
    location.LastCrossingSecondOfDay = double(timeOfDayNow(elapsed)) / 1000;
    location.LastLineDistance = location.LineDistance = line.Distance;
    location.LastMovedDateTime = now();
    location.CurrentSectionIndex = -1; // nobody will say when it leaves one
    FormatIntervalAhead(car);
}

/// At its mean pace the car should have come round twice since the standings' lap. When the session
/// is over its clock may be gone, but not the leader's time.
bool hasLongStopped(const RMonLap &lap)
{
    const TCompetitorInfo *leader = liveLeader();
    const qint64 present = std::max(elapsedNow(), leader ? leader->ElapsedTime : 0);
    return lap.number > 0 && present - lap.elapsed > 2 * lap.elapsed / lap.number;
}

/// On a lap of the standings. Nobody takes the checkered flag before the winner does.
QString flagThen(qint64 elapsed)
{
    const TSessionInfo &session = SessionRecord;
    if (!isRace() || !isFlag(session.TrackStatus, u"KC"))
        return session.TrackStatus;
    const TCompetitorInfo *leader = liveLeader();
    return leader && elapsed < endOfLatestLap(*leader) ? session.PreviousTrackStatus : u"K"_qs;
}

void passLine(TCompetitorInfo &car, qint64 elapsed, bool isOld)
{
    car.TrackStatus = isOld ? flagThen(elapsed) : SessionRecord.TrackStatus;
    car.LapStartTime = elapsed;
    setRunning(car);
    crossControlLine(car, elapsed, isOld);
}

void recordLap(TCompetitorInfo &car, const RMonLap &told, bool isOld)
{
    static const PooledText timed(u"T"_qs);
    static const PooledText inPits(u"P"_qs);
    car.LapList.growTo(told.number + 1);
    TLapTimes &lap = car.LapList[told.number];
    lap.LapNumber = told.number;
    lap.LapTime = told.time;
    lap.ElapsedTime = told.elapsed;
    lap.TOD = car.TOD = timeOfDay(told.elapsed, isOld);
    lap.Struck = 0;
    if (!isOld || isFlag(car.TrackStatus, u"K")) {
        lap.LapStatus = endsInPits(car, told) ? inPits : timed;
        lap.TrackStatus = car.TrackStatus;
        takeCarValues(lap, car);
    }
    lap.SectionTimes.growTo(TrackRecord.Sections.size());
    car.LapStatus = lap.LapStatus;
    LapChanged(told.number);
}

// The checkered flag

void finish(TCompetitorInfo &car, int lap, qint64 elapsed, int position)
{
    car.TrackStatus = u"K"_qs;
    if (hasRunningStint(car))
        CloseStint(car, qint32(elapsed), lap, position);
}

void finishWithLastLap(TCompetitorInfo &car, int position)
{
    finish(car, car.Laps, endOfLatestLap(car), position);
    car.LapList[car.Laps].TrackStatus = car.TrackStatus;
    LapChanged(car.Laps);
    storeFormerLap(car, car.Laps);
}

/// The car's place with this lap, which the race record may not have told yet.
int placeWithLap(const TCompetitorInfo &car, int lap)
{
    const int index = int(&car - CompetitorList.begin());
    int place = 1;
    while (LiveOrder.has(place) && LiveOrder[place].Index != index && LiveOrder[place].Lap >= lap)
        ++place;
    return place;
}

/// The flag may have come out before the feed said so: then those who finished in front of this
/// place have taken it too. Nobody takes it before the leader does, who may have crossed the line
/// within the second of the flag.
void finishCarsAhead(int place)
{
    qint64 flagTime = roundToInt(SessionRecord.FlagStartSeconds * 1000);
    if (place > 1 && CompetitorList.has(LiveOrder[1].Index))
        flagTime = std::max(flagTime, endOfLatestLap(CompetitorList[LiveOrder[1].Index]));
    while (--place > 0) {
        if (!CompetitorList.has(LiveOrder[place].Index))
            continue;
        TCompetitorInfo &car = CompetitorList[LiveOrder[place].Index];
        if (isFlag(car.TrackStatus, u"K") || endOfLatestLap(car) < flagTime
            || !car.LapList.has(car.Laps))
            continue;
        finishWithLastLap(car, place);
    }
}

/// The car takes the checkered flag, or drives on.
void followFlag(TCompetitorInfo &car, const RMonLap &lap)
{
    if (isFlag(car.TrackStatus, u"K")) {
        const int place = isRace() ? placeWithLap(car, lap.number) : car.Position;
        finish(car, lap.number, lap.elapsed, place);
        if (isRace())
            finishCarsAhead(place);
    } else if (isActive(car) && !isCold(car.TrackStatus)
               && (!hasRunningStint(car) || car.Location.LastCrossingDateTime == 0)) {
        followDriver(car, lap.number); // else its crossing does
    }
}

/// The number of the lap that ends with a passing: the next one, unless nobody saw the car at the
/// end of that. Then its crossings have begun a further one, and the lap time tells whether the
/// timekeepers count that, too.
int numberOfLap(TCompetitorInfo &car, qint64 time, qint64 elapsed)
{
    const int next = car.Laps + 1, ended = lapsByCrossings(car, elapsed);
    if (car.Laps < 1 || !isLapTime(time))
        return next;
    if (ended > next && elapsed - time > endOfLatestLap(car) + samePassage())
        return ended;
    joinUncountedLap(car, next, elapsed);
    return next;
}

} // namespace

/// The flag is told by hand, a little after the winner has crossed the line. Who joins under it
/// hears of it later still.
void TRMON::finishWinner()
{
    const TSessionInfo &session = SessionRecord;
    const TCompetitorInfo *leader = liveLeader();
    if (!isRace(session) || !leader)
        return;
    const qint64 end = endOfLatestLap(*leader);
    const bool isLongAgo = double(end + samePassage()) < session.ElapsedSeconds * 1000;
    // A race that ends by its distance, or is cut short, may have time to go.
    const bool isTimeUp = session.TimeToGoSeconds * 1000 <= double(samePassage());
    if (leader->Laps < 1 || (isLongAgo && isFlagStartKnown(session.FlagStartSeconds))
        || (isTimeUp && double(end) < session.TimeLimitSeconds * 1000))
        return;
    for (TCompetitorInfo &car : CompetitorList)
        if (endOfLatestLap(car) >= end && car.Laps > 0 && car.LapList.has(car.Laps))
            finishWithLastLap(car, car.Position);
}

/// The crossing gives the time of day, the passing the time since the start.
void TRMON::settleStart(const TCompetitorInfo &car, const RMonLap &lap)
{
    const TSessionInfo &session = SessionRecord;
    const TTelemetryData &location = car.Location;
    const qint64 crossing = roundToInt(location.LastCrossingDateTime * Day);
    const qint64 sinceCrossing = (session.FeedTimeOfDay - crossing % Day + Day) % Day;
    const bool isThisOne = sinceCrossing < samePassage() || sinceCrossing > Day / 2;
    if (crossing <= 0 || !isThisOne || location.LastTimeLine != TrackRecord.ControlLine
        || !isFlag(session.TrackStatus, u"GY"))
        return;
    const qint32 former = session.StartTimeOfDay;
    if (!correctSessionStart(crossing - lap.elapsed))
        return;
    const qint32 timeOfDay = session.StartTimeOfDay;
    const auto text = [](qint64 time) { return FormatSeconds(double(time) / 1000, true, 3); };
    if (former > 0)
        DebugLog.write(
            u"Start Time reset at SFT ($J) from %1 to %2 (%3) Car %4 Lap %5, %6-%7"_qs.arg(
                text(former), text(timeOfDay), text(former - timeOfDay), car.Number,
                QString::number(car.Laps),
                formatDateTime(u"hh:mm:ss.zzz"_qs, location.LastCrossingDateTime),
                QString::number(lap.elapsed)));
    News.announcement += former > 0 ? u" UpdateElapsedTime new StartTime $J Car #"_qs
                                    : u" UpdateElapsedTime set StartTime $J Car #"_qs;
    News.announcement = u"%1%2 (%3)"_qs.arg(News.announcement.trimmed(), car.Number,
                                            QString::number(double(lap.elapsed), 'f', 3));
    UpdateElapsedTime();
}

void TRMON::completeLap(TCompetitorInfo &car, RMonLap lap)
{
    if (car.Laps == 0 && lap.number > 0 && !isTold(car, 1))
        followFirstCount(car, lap.number, lap.elapsed);
    if (!isRace() && car.BestLapNumber != lap.number) { // else it has moved the car already
        SortRunningOrder();
        car.PreviousPosition = car.Position;
    }
    if (lap.time < 1)
        lap.time = m_corrections.toldTime(car, lap.elapsed);
    lap.time = lapTimeOf(car, lap);
    const bool isOld = isOfStandings(car, lap);
    takeLapTime(car, lap.time, car.LastLapTime);
    if (lap.number > 1)
        countLongStop(car, lap.number, lap.time, PitLapTimeThreshold);
    settleStart(car, lap);
    takeSecondBest(car, lap);
    passLine(car, lap.elapsed, isOld);
    if (isOld && hasLongStopped(lap))
        car.Status.clear();
    recordLap(car, lap, isOld);
    BookFuelFrom(car, lap.number);
    if (!isOld || isFlag(car.TrackStatus, u"K"))
        followFlag(car, lap);
    TakeCompletedLap(car, lap.number);
    MarkResultsChanged();
}

void TRMON::DecodePassing(const QString &packet)
{
    FieldReader fields(packet, m_delimiter);
    fields.next();
    const QString registration = fields.next().toString();
    const qint64 lapTime = TimeTextToMilliseconds(fields.next());
    if (fields.atEnd())
        return; // cut off
    const qint64 elapsed = TimeTextToMilliseconds(fields.next());
    const QString &flag = SessionRecord.TrackStatus;
    const bool isUnflagged = m_emptySince || flag.isEmpty() || isFlag(flag, u"U");
    const int index = lapTime + elapsed < 1 && isUnflagged ? -1 : findCar(registration);
    if (index < 0 || isUnrelated(CompetitorList[index]))
        return;

    TCompetitorInfo &car = CompetitorList[index];
    // The race record of this passing may have come first.
    const bool isCounted = elapsed == car.ElapsedTime;
    const bool isStart = car.Laps == 0 && (lapTime < 1 || elapsed < lapTime);
    const RMonLap lap{isCounted || isStart ? car.Laps : numberOfLap(car, lapTime, elapsed), lapTime,
                      elapsed};
    if (lap.number > Limits::Laps)
        return;
    News.result = index;
    if (!m_corrections.takePassing(car, lap))
        return;
    if (car.Laps < 0) { // the lap that drives off a penalty has no place among the others
        takeLapTime(car, isLapTime(lapTime) ? lapTime : 0, car.LastLapTime);
        if (!isCounted) {
            passLine(car, elapsed, false);
            followFlag(car, lap);
        }
    } else if (!car.LapList.has(lap.number) || car.LapList[lap.number].ElapsedTime != elapsed) {
        completeLap(car, lap);
    }
}

void TRMON::DecodeQualifyingPassing(const QString &packet)
{
    FieldReader fields(packet, m_delimiter);
    fields.next();
    const QString registration = fields.next().toString();
    const qint64 lapTime = TimeTextToMilliseconds(fields.next());
    fields.next();
    fields.next();
    const QString status = fields.next().toString();
    const QString flag = fields.next().toString();
    const qint64 elapsed = roundToInt(SessionRecord.ElapsedSeconds * 1000);
    const int index = lapTime + elapsed < 1 ? -1 : findCar(registration);
    if (index < 0 || isUnrelated(CompetitorList[index]))
        return;
    News.result = index;
    TCompetitorInfo &car = CompetitorList[index];
    const bool isCounted = elapsed == car.ElapsedTime;
    if (isCounted && isTold(car, car.Laps)) { // the race record came first
        if (car.Laps > 0)
            m_corrections.takePassing(car, {car.Laps, lapTime, elapsed});
        return;
    }
    if (!Limits::within(car.Laps, Limits::Laps - 1))
        return;

    const RMonLap lap{isCounted ? car.Laps : car.Laps + 1, isLapTime(lapTime) ? lapTime : 0,
                      elapsed};
    takeLapTime(car, lap.time, car.LastLapTime);
    car.Status = status;
    car.TrackStatus = flag;
    takeSecondBest(car, lap);
    car.Laps = lap.number;
    if (elapsed > 0) // else the session's clock stands still
        car.ElapsedTime = elapsed;
    recordLap(car, lap, false);
    storeLap(car);
    car.LapsTold = car.Laps; // the race record needn't store it again
    News.laps = true;
    MarkResultsChanged();
}
