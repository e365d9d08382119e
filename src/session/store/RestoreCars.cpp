#include "LapStatistics.h"
#include "Laps.h"
#include "ModelSettings.h"
#include "PitLane.h"
#include "PitStops.h"
#include "Registry.h"
#include "Restore.h"
#include "RunIdentity.h"
#include "SectionBests.h"
#include "SectionTimes.h"
#include "Stints.h"
#include "StruckLaps.h"
#include "Track.h"

namespace {

bool isCrossed(const TCrossingInfo &crossing)
{
    return crossing.TOD > 0;
}

bool isAtLine(const TCrossingInfo &crossing)
{
    return !crossing.TimeLine.isEmpty();
}

bool isOnTrack(const TCrossingInfo &crossing)
{
    const int line = FindOrAddTimeLine(crossing.TimeLine, false);
    return isCrossed(crossing) && line >= 0 && !isPitLine(line);
}

/// The car's newest crossing of the kind, null when there is none. A late one may stand in the lap
/// before.
const TCrossingInfo *latestCrossing(const TCompetitorInfo &car,
                                    bool (*isWanted)(const TCrossingInfo &) = isCrossed)
{
    const TCrossingInfo *latest = nullptr;
    int lapsWithCrossings = 0;
    for (int lap = car.LapList.size() - 1; lap >= 0 && lapsWithCrossings < 2; --lap) {
        const DynArray<TCrossingInfo> &crossings = car.LapList[lap].Crossings;
        lapsWithCrossings += std::any_of(crossings.begin(), crossings.end(), isWanted);
        for (const TCrossingInfo &crossing : crossings)
            if ((!latest || crossing.TOD > latest->TOD) && isWanted(crossing))
                latest = &crossing;
    }
    return latest;
}

/// The car is in one of these, while others lie beside them.
bool isPartOfWay(int section)
{
    return TrackRecord.Sections[section].SectionType == u"S" || section == PitSectionIndex
        || section == TrackRecord.OutLapSectionIndex;
}

/// The section that the car has entered last, -1 when it was seen in none.
int latestSection(const TCompetitorInfo &car)
{
    int latest = -1;
    qint64 entered = 0;
    for (const int lap : {car.CurrentLap - 1, car.CurrentLap}) {
        if (!car.LapList.has(lap))
            continue;
        for (const TCrossingInfo &crossing : car.LapList[lap].Crossings) {
            for (const int section : SectionsAtLine(crossing.TimeLine).starts) {
                if (crossing.TOD <= entered || !isPartOfWay(section))
                    continue;
                entered = crossing.TOD;
                latest = section;
            }
        }
    }
    return latest;
}

double secondOfDay(const TCrossingInfo &crossing)
{
    return double(crossing.TOD % timeUnits(MillisecondsPerDay)) / unitsPerSecond();
}

/// Before the first flag an RMonitor car stays in the pits, whatever passes their exit.
bool isBeforeStart(const TCrossingInfo &latest)
{
    return latest.TimeLine == PitOutLine && latest.Lap < 1 && !isFlag(latest.TrackStatus, u"GY")
        && isRMonitor(SessionRecord.SessionCode);
}

/// Some feeds store results at the end of laps only. The car may have been in the pits since.
void restoreWhatFollowed(TCompetitorInfo &car, const TCrossingInfo &latest)
{
    const bool isInLane = latest.TimeLine != PitOutLine && !isOnTrack(latest);
    if ((isActive(car) || car.Status == CarStatus::Stalled) && isInLane) {
        car.Status = CarStatus::InPits;
    } else if (!isInLane && !isBeforeStart(latest)) {
        if (isInPits(car))
            car.Status = CarStatus::Active;
        if (TrackRecord.ControlLine != TrackRecord.PitControlLine)
            car.LapStatus = u"T"_qs;
    }
    const bool isNewer = latest.ElapsedTime > car.ElapsedTime; // than what the last lap has told
    if (latest.OTRemain > 0 && (isNewer || car.PushToPassCount == 0))
        car.PushToPassCount = latest.OTRemain;
    const bool isFollowing = isRace();
    const TCrossingInfo *following = latestCrossing(car, isFollowing ? isCrossed : isOnTrack);
    if (car.GapOnTrack >= 0 || !following)
        return;
    car.GapOnTrack = !isFollowing && isPitLine(latest.TimeLine) ? 0 : gapOnRoad(*following);
    car.PriorCar = following->PriorCar;
}

void restoreLocation(TCompetitorInfo &car)
{
    if (const TCrossingInfo *latest = latestCrossing(car)) {
        restoreWhatFollowed(car, *latest);
        putAtLine(car, *latest);
        // The session is as old as its latest crossing: it may be in its first lap.
        double &elapsed = SessionRecord.ElapsedSeconds;
        elapsed = std::max(elapsed, double(latest->ElapsedTime) / unitsPerSecond());
    } else if (!tellsTotals() && !latestCrossing(car, isAtLine)) {
        putAtEndOfLap(car); // TimeGear cars are at a line only when it tells so
    }
    car.GapOnTrack = std::max(0, car.GapOnTrack);
    if (car.Laps > 0) {
        car.CurrentLap = isRace() && hasFinished(car) && isRMonitor(SessionRecord.SessionCode)
            ? car.Laps
            : std::max(car.CurrentLap, car.Laps + 1);
        car.LapStartTime = std::max(car.LapStartTime, endOfLatestLap(car));
    }
    for (const int line : {TrackRecord.ControlLineIndex, TrackRecord.PitControlLineIndex})
        if (const TCrossingInfo *start = crossingOfLap(car, car.Laps + 1, line))
            car.LapStartTime = std::max(car.LapStartTime, start->ElapsedTime);
}

bool isControlLine(PooledText line)
{
    return line == TrackRecord.ControlLine || line == TrackRecord.PitControlLine;
}

/// The smallest gap since the car began its lap. The passage of a control line belongs to the lap
/// that ends there, whose gap counts until the next line.
void restoreMinimumGap(TCompetitorInfo &car)
{
    const auto take = [&car](const TCrossingInfo &crossing) {
        const auto gap = qint32(crossing.GapOnTrack);
        if (gap > 0 && (car.LapMinimumGap == 0 || gap < car.LapMinimumGap))
            car.LapMinimumGap = gap;
    };
    const bool hasEnded = isControlLine(car.Location.LastTimeLine);
    if (const int lap = car.CurrentLap - hasEnded; car.LapList.has(lap))
        for (const TCrossingInfo &crossing : car.LapList[lap].Crossings)
            if (!isControlLine(crossing.TimeLine))
                take(crossing);
    if (const TCrossingInfo *latest = latestCrossing(car); latest && hasEnded)
        take(*latest);
}

/// The sections that the car has entered and not left. Their end may come from the feed, and that
/// of a pit stop.
void beginSections(TCompetitorInfo &car, int number)
{
    TLapTimes &lap = car.LapList[number];
    for (const TCrossingInfo &crossing : lap.Crossings) {
        if (isFlag(crossing.TrackStatus, u"U"))
            continue; // nothing is measured before the first flag
        for (const int index : SectionsAtLine(crossing.TimeLine).starts) {
            lap.SectionTimes.growTo(TrackRecord.Sections.size());
            TSectionTimes &section = lap.SectionTimes[index];
            const SectionKind &kind = SectionKinds()[size_t(index)];
            if (section.SectionTime > 0 || kind.name == u"LAP")
                continue;
            section.Lap = number;
            section.Section = kind.name;
            section.StartTOD = qint32(crossing.TOD);
            if (kind.name != PitSectionName || !isRunOn(crossing.TrackStatus)
                || isStopDeleted(car, number))
                continue;
            TSectionTimes &stop = car.PitStopList.append(section);
            stop.TrackStatus = crossing.TrackStatus;
            stop.StartDateTime = crossing.DateTime;
            countKnownStops(car);
        }
    }
}

} // namespace

void putAtLine(TCompetitorInfo &car, const TCrossingInfo &latest)
{
    const int index = FindOrAddTimeLine(latest.TimeLine, false);
    if (index < 0)
        return;
    const TTimeLine &line = TrackRecord.TimeLines[index];
    TTelemetryData &location = car.Location;
    car.CurrentLap = latest.Lap;
    car.LastLineTime = latest.ElapsedTime;
    location.LastTimeLine = latest.TimeLine;
    location.LastTimeLineIndex = index;
    location.LastTrackLineIndex = FindOrAddTimeLine(line.TrackLine, false);
    location.LastCrossingTime = qint32(latest.ElapsedTime);
    location.LastCrossingDateTime = location.LastMovedDateTime = latest.DateTime;
    location.LastCrossingSecondOfDay = secondOfDay(latest);
    location.LastLineDistance = location.LineDistance = line.Distance;
    location.CrossingTrackStatus = latest.TrackStatus;
    if (const int section = latestSection(car); section >= 0)
        location.CurrentSectionIndex = section;
}

void putAtEndOfLap(TCompetitorInfo &car)
{
    if (car.Laps < 1 || !car.LapList.has(car.Laps))
        return;
    const TLapTimes &lap = car.LapList[car.Laps];
    TCrossingInfo passing;
    passing.TimeLine = PooledText(TrackRecord.ControlLine);
    passing.Lap = car.Laps + 1;
    passing.ElapsedTime = lap.ElapsedTime;
    passing.TOD = lap.TOD;
    passing.TrackStatus = lap.TrackStatus;
    putAtLine(car, passing);
    car.GapOnTrack = lap.GapOnTrack;
    car.PriorCar = lap.PriorCar;
}

void restoreCar(TCompetitorInfo &car)
{
    splitLapStatuses(car);
    PassOverStruckLap(car, car.BestLapNumber, car.BestLapTime);
    const bool hasStruckLap = std::ranges::any_of(
        car.LapList, [](const TLapTimes &lap) { return strikeOf(lap) == Strike::ByUser; });
    // Its best one may have been found while only the latest were known.
    for (int lap = 1; hasStruckLap && lap < car.LapList.size(); ++lap)
        if (!IsStruck(car.LapList[lap]))
            TakeLapBehindStruckOnes(car, lap);
    UpdateOverallBest(car);
    FindDriversBests(car);
    restoreLocation(car);
    restoreMinimumGap(car);
    if (car.LapList.has(car.Laps - 1))
        car.PreviousPosition = car.LapList[car.Laps - 1].Position;
    for (TSectionTimes &stop : car.PitStopList) {
        // Its row has the flag under which the car left.
        const TCrossingInfo *entry = crossingOfLap(car, stop.Lap, PitInLineIndex);
        if (entry && !entry->TrackStatus.isEmpty())
            stop.TrackStatus = entry->TrackStatus;
    }
    for (int lap = 0; lap < car.LapList.size(); ++lap)
        beginSections(car, lap);
    if (isStopDeleted(car, car.LastPitLap)) // a feed may have told it again before
        car.LastPitLap = car.PitStopList.isEmpty() ? 0 : car.PitStopList.last().Lap;
    std::stable_sort(car.PitStopList.begin(), car.PitStopList.end(),
                     [](const TSectionTimes &a, const TSectionTimes &b) { return a.Lap < b.Lap; });
}

void restoreSectionBests(TCompetitorInfo &car)
{
    UpdateLapSectionTimes(car, -1);
    for (int section = 0; section < TrackRecord.Sections.size(); ++section)
        UpdateSectionBest(car, section); // its class may be new
}

void restoreLapBests(TCompetitorInfo &car)
{
    MostLapsLed = std::max(MostLapsLed, qint32(car.LapsLed));
    findSecondBestLap(car);
}
