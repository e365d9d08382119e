#include "Crossings.h"
#include "Derived.h"
#include "Drivers.h"
#include "LapNumbers.h"
#include "LapResults.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "Limits.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "Numbers.h"
#include "PitStops.h"
#include "RaceGap.h"
#include "Registry.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "Silence.h"
#include "StalledCars.h"
#include "Stints.h"
#include "StruckLaps.h"
#include "TextLiterals.h"
#include "TimeGearCars.h"
#include "TimeGearDecoder.h"
#include "TimeGearFields.h"
#include "TimeGearLap.h"
#include "TimeGearSession.h"
#include "TimeGearStart.h"

#include <array>
#include <stdexcept>

namespace {

/// The fields of "$C".
enum Field {
    Record,
    Kind, ///< "U" = the car's state has changed, not its lap
    Key,
    Session,
    Position,
    Number,
    Transponder,
    Laps,
    Elapsed,
    LapTime,
    LapStatus,
    BestTime,
    BestLap,
    TimeToLeader,
    LapsToLeader,
    TimeToAhead,
    LapsToAhead,
    OverallRank,
    OverallBest,
    Status,
    Flag,
    PitStops,
    LastPitLap,
    StartPosition,
    LapsLed,
    Driver,
    PushToPass,
    FieldCount
};
using Fields = std::array<QStringView, FieldCount>;

constexpr int LongestTime = 15; ///< characters; a longer text is no time

qint32 timeOf(QStringView text)
{
    return text.size() > LongestTime ? 0 : hexInteger(text);
}

/// A negative time, as -1, is none.
TimeGearLap::Gap gapOf(QStringView time, QStringView laps)
{
    TimeGearLap::Gap gap{optionalHex(time), optionalHex(laps).value_or(0)};
    if (gap.time)
        gap.time = std::max(0, *gap.time);
    return gap;
}

/// Reads the whole record before anything is changed: a damaged one throws.
TimeGearLap lapOf(const Fields &fields)
{
    TimeGearLap lap;
    lap.key = fields[Key];
    lap.session = sessionCodeOf(fields[Session]);
    lap.number = fields[Number].trimmed().toString();
    toHexInteger(fields[Transponder].trimmed(), lap.transponder);
    lap.position = hexInteger(fields[Position]);
    lap.laps = hexInteger(fields[Laps]);
    lap.elapsed = timeOf(fields[Elapsed]);
    lap.time = timeOf(fields[LapTime]);
    lap.lapStatus = fields[LapStatus];
    lap.bestTime = hexInteger(fields[BestTime]);
    lap.bestLap = lapCount(hexInteger(fields[BestLap])).value_or(0);
    lap.toLeader = gapOf(fields[TimeToLeader], fields[LapsToLeader]);
    lap.toAhead = gapOf(fields[TimeToAhead], fields[LapsToAhead]);
    lap.overallBest = optionalHex(fields[OverallBest]);
    lap.status = fields[Status].isEmpty() ? QStringView(CarStatus::Active) : fields[Status];
    lap.flag = toldFlag(fields[Flag], lap.elapsed);
    lap.pitStops = lapCount(optionalHex(fields[PitStops])).value_or(0);
    lap.lastPitLap = lapCount(optionalHex(fields[LastPitLap])).value_or(0);
    lap.startPosition = optionalHex(fields[StartPosition]);
    lap.lapsLed = lapCount(hexInteger(fields[LapsLed])).value_or(0);
    lap.driver = fields[Driver].trimmed();
    lap.pushToPass = optionalHex(fields[PushToPass]);
    if (!Limits::within(lap.laps, Limits::Laps))
        throw std::out_of_range("lap " + std::to_string(lap.laps));
    return lap;
}

/// The lap was told before. A server may tell all laps again when the line to it was lost, or go
/// back to one when the next is taken away. A restored car knows its laps, but not their keys.
bool isKnownLap(const TCompetitorInfo &car, const TimeGearLap &lap)
{
    const bool isLatest = car.Laps == lap.laps && !car.LastLapRecordKey.isEmpty();
    if (isLatest || !car.LapList.has(lap.laps))
        return false;
    const TLapTimes &known = car.LapList[lap.laps];
    const bool comesBack = car.Laps < lap.laps && strikeOf(known) == Strike::ByFeed;
    return !comesBack && known.LapTime == lap.time
        && known.ElapsedTime == (lap.hasStarted() ? lap.elapsed : -1);
}

/// Until then only crossings have counted its laps.
bool isFirstCount(const TCompetitorInfo &car, const TimeGearLap &lap)
{
    const auto isTold = [](const TLapTimes &known) { return known.ElapsedTime > 0; };
    return lap.laps > 0 && lap.hasStarted()
        && (car.Laps == 0
            || (car.LastLapRecordKey.isEmpty()
                && std::none_of(car.LapList.begin(), car.LapList.end(), isTold)));
}

/// A repeated record tells nothing new. Before the start the feed has a time, but the car none.
bool isNewLap(const TCompetitorInfo &car, const TimeGearLap &lap)
{
    return !isKnownLap(car, lap)
        && (car.Laps < lap.laps || car.LastLapRecordKey != lap.key || car.LastLapTime != lap.time
            || (lap.hasStarted() && car.ElapsedTime < lap.elapsed));
}

void takePosition(int index, const TimeGearLap &lap)
{
    TCompetitorInfo &car = CompetitorList[index];
    if (lap.isCompleted)
        car.PreviousPosition = positionBefore(car);
    const bool isPlace = lap.position >= 1 && lap.position <= Limits::OrderPlaces;
    if (isPlace)
        moveToPlace(index, lap.position, lap.laps);
    else
        car.Position = 0;
    if (car.QualifyingStatus.isEmpty()) // else the series ranks it, or tells that it has no rank
        car.QualifyingPosition = car.Position;
}

/// Without a time of its own in the record, the overall best follows the best lap.
void takeBests(TCompetitorInfo &car, const TimeGearLap &lap)
{
    const qint64 formerOverall = car.OverallBestTime;
    const bool isOwn = formerOverall < 1 || formerOverall == car.BestLapTime;
    car.BestLapTime = lap.bestTime;
    car.BestLapNumber = lap.bestLap;
    PassOverStruckLap(car, car.BestLapNumber, car.BestLapTime);
    if (lap.overallBest)
        car.OverallBestTime = *lap.overallBest == lap.bestTime ? car.BestLapTime : *lap.overallBest;
    else if (isOwn || (car.BestLapTime > 0 && car.BestLapTime < formerOverall))
        car.OverallBestTime = car.BestLapTime;
    if (!lap.overallRank && (car.OverallBestTime != formerOverall || car.OverallBestTime < 1))
        MarkChanged(Derived::BestTimes);
}

void takeSpeeds(TCompetitorInfo &car)
{
    car.LastLapSpeed = LapSpeed(car.LastLapTime);
    car.BestLapSpeed = LapSpeed(car.BestLapTime);
}

qint32 lapsDown(const TCompetitorInfo &car)
{
    const TCompetitorInfo *leader = liveLeader();
    return leader ? GapBehind(car, *leader).laps : 0;
}

void takeTimes(TCompetitorInfo &car, const TimeGearLap &lap)
{
    TSessionInfo &session = SessionRecord;
    if (!lap.hasStarted()) {
        car.ElapsedTime = -1;
        car.TOD = session.FeedTimeOfDay;
        car.CurrentLap = 0;
        return;
    }
    const int before = car.Laps - 1; // two laps should have told the start
    if (before > 0 && car.LapList.has(before) && car.LapList[before].LapTime > 0)
        settleStartByClock();
    car.ElapsedTime = lap.elapsed;
    car.LapStartTime = std::max(car.LapStartTime, car.ElapsedTime); // where no crossing has told it
    car.TOD = ifStartKnown(timeOfDayAt(lap.elapsed)); // it may be told again
    car.CurrentLap = car.Laps + 1;
    if (!isRace(session)) {
        session.LeaderLaps = std::max(session.LeaderLaps, car.CurrentLap);
        car.LapsBehindLeader = 0;
    } else if (car.Position == 1) {
        session.LeaderLaps = car.CurrentLap;
        car.LapsBehindLeader = 0;
    } else {
        car.LapsBehindLeader = lapsDown(car);
    }
    car.TimeBehindLeader = lap.toLeader.time.value_or(qint32(car.TimeBehindLeader));
    car.TimeBehindAhead = lap.toAhead.time.value_or(qint32(car.TimeBehindAhead));
}

/// A lap that is told anew may have ended in the pit lane, which the car has left since.
bool hasGoneOn(const TCompetitorInfo &car, const TimeGearLap &lap)
{
    return isActive(car) && lap.elapsed > 0
        && car.Location.LastCrossingTime > lap.elapsed + samePassage();
}

/// That a stalled or parked car runs again is told by its crossings.
void takeStatus(TCompetitorInfo &car, const TimeGearLap &lap)
{
    const QStringView status = lap.status;
    if (hasGoneOn(car, lap) && status.compare(CarStatus::InPits, Qt::CaseInsensitive) == 0)
        return;
    const bool isKept = isFollowedRoundLap(car)
        && (car.Status == CarStatus::Stalled || car.Status == u"Off-Track" || isInPits(car));
    if (status != u"Unknown" && !(status == CarStatus::Active && isKept))
        car.Status = status.toString();
}

/// Of a stop before the latest lap no more is known than its own lap tells.
void addPitStop(TCompetitorInfo &car, bool wasSeen)
{
    TSectionTimes &stop = car.PitStopList.append();
    stop.Lap = qint32(car.LastPitLap);
    if (stop.Lap < car.Laps) {
        if (!car.LapList.has(stop.Lap) || car.LapList[stop.Lap].ElapsedTime < 1)
            return;
        const TLapTimes &lap = car.LapList[stop.Lap];
        stop.ElapsedTime = qint32(lap.ElapsedTime);
        stop.TOD = lap.TOD;
        stop.TrackStatus = lap.TrackStatus;
        return;
    }
    if (!wasSeen)
        return;
    // The car may stand in the pit lane before its lap ends.
    const qint64 in = stop.Lap > car.Laps ? elapsedNow() : car.ElapsedTime;
    stop.ElapsedTime = qint32(std::max<qint64>(0, in));
    stop.TOD = ifStartKnown(timeOfDayAt(in));
    stop.Status = car.Status;
    stop.TrackStatus = SessionRecord.TrackStatus;
}

void takePitStops(TCompetitorInfo &car, TimeGearLap &lap)
{
    if (lap.pitStops != 0) {
        car.PitStops = countedStops(car, lap.pitStops);
    } else {
        countLongStop(car, car.Laps, car.LastLapTime, timeUnits(MaxTrackTime));
        if (car.Laps > 0 && car.LastPitLap == car.Laps)
            lap.lapStatus = u"P";
    }
    if (!lap.lapStatus.isEmpty() && !hasGoneOn(car, lap))
        car.LapStatus = lap.lapStatus.toString();

    // After the checkered flag cars come in without a stop.
    const bool isStop = isRunOn(lap.flag) || lap.lastPitLap < lap.laps;
    if (lap.lastPitLap == 0 || !isStop || isStopDeleted(car, lap.lastPitLap))
        return;
    car.LastPitLap = lap.lastPitLap;
    if (car.PitStops > 0
        && (car.PitStopList.isEmpty() || car.PitStopList.last().Lap < car.LastPitLap))
        addPitStop(car, lap.wasSeen);
}

void takeStanding(TCompetitorInfo &car, const TimeGearLap &lap)
{
    constexpr qint32 NoCount = 65535;
    if (lap.startPosition && Limits::within(*lap.startPosition, Limits::Positions)) {
        car.StartPosition = *lap.startPosition;
        if (car.StartPosition > 0)
            NotePosition(car, qint32(car.StartPosition));
    }
    car.LapsLed = lap.lapsLed;
    MostLapsLed = std::max(MostLapsLed, lap.lapsLed);
    if (!lap.driver.isEmpty() && !isOverruled(car, lap.driver) && car.Driver != lap.driver)
        setDriver(car, lap.driver.toString());
    if (lap.pushToPass && Limits::within(*lap.pushToPass, NoCount - 1))
        car.PushToPassCount = *lap.pushToPass;
    if (hasNotBeenOut(car)) {
        car.Location.CurrentSectionIndex = GetSectionIndex(PitSectionName);
        car.Location.LastTimeLineIndex = std::max(0, PitInLineIndex);
    } else if (car.Location.LastTimeLine.isEmpty()) {
        UpdateCurrentTimeLine(car);
    }
}

/// Between two laps. Cars that race get their gaps at the line.
void takeGaps(TCompetitorInfo &car, const TimeGearLap &lap)
{
    if (isRace() && isActive(car))
        return;
    if (lap.toLeader.isInLaps())
        car.LapsBehindLeader = lap.toLeader.laps;
    else
        car.TimeBehindLeader = lap.toLeader.time.value_or(0);
    if (lap.toAhead.isInLaps())
        car.LapsBehindAhead = lap.toAhead.laps;
    car.TimeBehindAhead = lap.toAhead.time.value_or(0);
}

void keepLapRecord(TLapTimes &record, const TCompetitorInfo &car, int section)
{
    const TSectionTimes *time = sectionOfLap(car, car.Laps, section);
    if (time && HasTime(time->SectionTime))
        record = car.LapList[car.Laps];
}

/// In its last lap, and under our eyes.
bool hasPassedEveryLine(const TCompetitorInfo &car)
{
    return car.LastLapTime > 0 && car.ElapsedTime - car.LastLapTime >= LatestSilence.end
        && !isPitLap(car.LapList[car.Laps]) && !isOutLap(car.LapList, car.Laps);
}

} // namespace

QString gapText(const TimeGearLap::Gap &gap)
{
    if (gap.isInLaps())
        return QString::number(gap.laps) + u" L"_qs;
    const qint32 time = gap.time.value_or(0);
    return time == 0 ? QString()
                     : fixedText(double(time) / unitsPerSecond(), 15,
                                 std::min(SessionRecord.Decimals, TimeDecimals));
}

void TTimeGear::DecodeCompletedLap(const QString &packet)
{
    TimeGearFields reader(packet);
    Fields fields;
    for (QStringView &field : fields)
        field = reader.next();
    if (fields[LapsLed].isEmpty())
        return;
    TimeGearLap lap = lapOf(fields);
    if (!InputFilters[FilterSeriesOverall].checked && !InputFilters[FilterSeriesQualifying].checked
        && !InputFilters[FilterSeriesHeartbeat].checked) // else those records tell it
        if (const auto rank = optionalHex(fields[OverallRank]);
            rank && Limits::within(*rank, Limits::OrderPlaces)) // "FFFF" is none
            lap.overallRank = rank;
    const int index = carOf(lap.number, lap.transponder);
    if (index < 0)
        return;

    TCompetitorInfo &car = CompetitorList[index];
    const int formerBest = car.BestLapNumber;
    lap.isCompleted = isNewLap(car, lap);
    lap.wasWritten = car.LapList.has(lap.laps) && car.LapList[lap.laps].LapTime > 0;
    lap.lapsBefore = car.Laps;
    const bool isFirst = isFirstCount(car, lap);
    lap.wasSeen = !isFirst || lap.laps < 2 || hasJustEnded(lap.elapsed);
    if (isFirst)
        followFirstCount(car, lap.laps, lap.elapsed);
    else if (lap.isCompleted && m_toldSections.isEmpty()) // "$S" has the right laps
        joinUncountedLap(car, lap.laps, lap.elapsed);
    takePosition(index, lap);
    car.LastLapRecordKey = lap.key.toString();
    car.Laps = lap.laps;
    car.LastLapTime = lap.time;
    takeBests(car, lap);
    takeSpeeds(car);
    takeTimes(car, lap);
    takeStatus(car, lap);
    takePitStops(car, lap);
    takeStanding(car, lap);
    if (!IsRankedBySeries() && (lap.isCompleted || !isRace() || !isActive(car))) {
        car.GapToLeader = gapText(lap.toLeader);
        car.GapToAhead = gapText(lap.toAhead);
    }
    if (lap.isCompleted) {
        completeLap(car, lap);
        if (isFirst && lap.laps > 1)
            CorrectFirstStint(car);
        followStintByLap(car);
    } else {
        takeGaps(car, lap);
        if (car.BestLapNumber != formerBest) // the timekeepers have taken it back
            takeBestLap(car);
    }
    updateSecondBest(car, formerBest);
    if (car.BestLapNumber != formerBest)
        FindDriversBests(car);

    if (lap.overallRank) {
        car.OverallRank = *lap.overallRank;
        PutIntoOrder(BestTimeOrder, car.OverallRank, index, car.Laps);
    }
    keepLapRecord(car.InLapRecord, car, TrackRecord.InLapSectionIndex);
    keepLapRecord(car.OutLapRecord, car, TrackRecord.OutLapSectionIndex);
    storeResult(car, lap);
    if (lap.isCompleted) // the next one begins with the gap at the line
        car.LapMinimumGap = car.LapMinGapOnStraights = car.GapOnTrack;
    if (HideInactive && isActive(car) && !isFlag(SessionRecord.TrackStatus, u"R")
        && car.LastPitLap < car.Laps && hasStalled(car))
        car.Status = CarStatus::Stalled;
    if (lap.isCompleted && hasPassedEveryLine(car))
        ValidateTimelines(startOfLastLap(car));
    News.result = index;
}
