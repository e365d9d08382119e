#include "Projection.h"

#include "Derived.h"
#include "DisplayView.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "LineRanking.h"
#include "ModelSettings.h"
#include "PitLane.h"
#include "Rivals.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "StruckLaps.h"
#include "Track.h"
#include "Vocabulary.h"

#include <optional>
#include <utility>

namespace {

/// From the start of a recorded lap to a time line, 0 = not known.
qint64 timeToLine(const TLapTimes &lap, int line)
{
    const TCrossingInfo *crossing = crossingOf(lap, line);
    return crossing && HasTime(lap.LapTime) && lap.ElapsedTime > 0
        ? crossing->ElapsedTime - (lap.ElapsedTime - lap.LapTime)
        : 0;
}

/// Nor on the first way out of the pits.
bool isMeasured(const TCompetitorInfo &car)
{
    return knowsStartOfLap(car) && (car.Laps > 0 || isRace() || !isOnOutLap(car));
}

/// What other laps took to where the car is now in its lap, 0 = not known.
struct Sums
{
    std::optional<qint64> own; ///< the car's best lap, which takes no time to its own start
    qint64 reference = 0; ///< the best lap of the reference car
    qint64 standard = 0; ///< the track's default lap
};

Sums measureBySections(TCompetitorInfo &car, const TCompetitorInfo *other)
{
    Sums sums;
    if (!car.LapList.has(car.Laps + 1))
        return sums;
    if (LapTimeOfSections(car.BestLap.SectionTimes) > 0)
        sums.own = 0;
    const TLapTimes &lap = car.LapList[car.Laps + 1];
    qint64 behindOwn = 0;
    qint64 behindReference = 0;
    for (int index = 0; index < TrackRecord.Sections.size(); ++index) {
        const qint32 time = sectionTime(lap, index);
        if (time == 0 || TrackRecord.Sections[index].Name.isEmpty() || !CountsInLap(index))
            continue;
        car.TimeToLine += time;
        if (DefaultLap.LapTime > 0)
            sums.standard += sectionTime(DefaultLap, index);
        if (const qint32 best = sectionTime(car.BestLap, index); best > 0 && sums.own) {
            behindOwn += time - best;
            *sums.own += best;
        }
        if (const qint32 best = other ? sectionTime(other->BestLap, index) : 0; best > 0) {
            behindReference += time - best;
            sums.reference += best;
        }
    }
    car.BehindReference = qint32(behindReference);
    car.BehindOwnSections = qint32(behindOwn);
    return sums;
}

Sums measureByLines(TCompetitorInfo &car, const TCompetitorInfo *other)
{
    Sums sums;
    if (!knowsStartOfLap(car))
        return sums;
    const int line = car.Location.LastTimeLineIndex;
    car.TimeToLine = car.LastLineTime - car.LapStartTime;
    const TCrossingInfo *standard = crossingOf(DefaultLap, line); // this lap begins at 0
    sums.standard = standard ? standard->ElapsedTime : 0;
    if (crossingOf(car.BestLap, line) && car.BestLap.ElapsedTime > 0)
        sums.own = timeToLine(car.BestLap, line);
    sums.reference = other ? timeToLine(other->BestLap, line) : 0;
    if (sums.reference > 0)
        car.BehindReference = qint32(car.TimeToLine - sums.reference);
    return sums;
}

/// In which the car was last at the line where it is now.
int lapOfFormerPassage(const TCompetitorInfo &car)
{
    const int line = car.Location.LastTimeLineIndex;
    if (line != TrackRecord.ControlLineIndex)
        return car.Laps;
    // The lap that ends here may not have been counted yet.
    const TCrossingInfo *start = crossingOfLap(car, car.Laps + 1, line);
    return start && start->ElapsedTime < car.Location.LastCrossingTime ? car.Laps + 1 : car.Laps;
}

/// The time since the car was at the same line a lap ago. A car that follows itself on the road is
/// alone there, and its gap is its lap time.
void measureLineLap(TCompetitorInfo &car)
{
    const int line = car.Location.LastTimeLineIndex;
    const qint32 now = car.Location.LastCrossingTime;
    const TCrossingInfo *before = crossingOfLap(car, lapOfFormerPassage(car), line);
    car.LineLapTime = before && now > 0 ? qint32(now - before->ElapsedTime) : 0;
    const bool isAlone = car.PriorCar == car.Number && !isPitLine(line);
    if (car.LineLapTime <= 0 && car.GapOnTrack > 0 && isAlone)
        car.LineLapTime = car.GapOnTrack;
}

/// The parts of a lap that has ended at a time line: those behind the line are of the lap before.
void takeParts(TLapTimes &rolling, const TCompetitorInfo &car, int lap, int lastLine)
{
    rolling.SectionTimes = DynArray<TSectionTimes>(TrackRecord.Sections.size());
    for (int index = 0; index < rolling.SectionTimes.size(); ++index) {
        const TSectionTimes *section = sectionOfLap(car, lap, index);
        if (!section || section->SectionTime <= 0 || section->ElapsedTime > rolling.ElapsedTime)
            section = sectionOfLap(car, lap - 1, index);
        if (section)
            rolling.SectionTimes[index] = *section;
    }
    rolling.Crossings = DynArray<TCrossingInfo>(TrackRecord.TimeLines.size());
    for (int line = 0; line < rolling.Crossings.size(); ++line)
        if (const TCrossingInfo *crossing =
                crossingOfLap(car, line <= lastLine ? lap : lap - 1, line))
            rolling.Crossings[line] = *crossing;
}

/// Of the way round to this line on this lap. At the control line the lap has only begun.
bool usesStruckLap(const TCompetitorInfo &car, int lap, int line)
{
    const auto doesNotCount = [&car](int one) {
        return car.LapList.has(one) && IsStruck(car.LapList[one]);
    };
    return doesNotCount(lap - 1) || (line != TrackRecord.ControlLineIndex && doesNotCount(lap));
}

/// The best lap measured from any line to the same line.
void keepRollingLap(TCompetitorInfo &car)
{
    TLapTimes &best = car.BestRollingLapRecord;
    if (car.Laps <= 1 || car.LineLapTime <= 0
        || (best.LapTime != 0 && car.LineLapTime >= best.LapTime)
        || usesStruckLap(car, car.CurrentLap, car.Location.LastTimeLineIndex))
        return;
    Ensure(Derived::ClassPositions);
    best.Position = car.Position;
    best.ClassPosition = car.ClassPosition;
    best.LapNumber = car.CurrentLap;
    best.LapTime = car.LineLapTime;
    best.ElapsedTime = car.Location.LastCrossingTime;
    best.Driver = car.Driver;
    best.TrackStatus = car.TrackStatus;
    best.LapStatus = car.Status;
    best.GapOnTrack = car.GapOnTrack;
    best.MinimumGap = car.LapMinimumGap;
    best.MinGapOnStraights = car.LapMinGapOnStraights;
    best.PriorCar = car.PriorCar;
    best.MinimumGapCar = car.LapMinimumGapCar;
    takeParts(best, car, car.CurrentLap, car.Location.LastTimeLineIndex);
    MarkChanged(Derived::SectionRanks);
}

/// Before the first lap of a run that counts, on an oval whose feed tells them. The one that ends
/// just now isn't told yet.
bool wasWarmingUp(const TCompetitorInfo &car, int lap)
{
    const TLapTimesArray &run = car.QualifyingLapList; // its lap 0 is the one for warming up
    const bool hasWarmedUp = lap > car.Laps && run.has(0) && run[0].LapTime > 0;
    return car.QualifyingLaps == 0 && !hasWarmedUp && IsRankedBySeries();
}

/// In a race a stop, a caution or a red flag since the same line tells nothing of a green lap.
bool wasHeldUp(const TCompetitorInfo &car)
{
    return isFlag(SessionRecord.TrackStatus, u"GW") && HasTime(usualLapTime(car))
        && isFarSlower(car.LineLapTime, usualLapTime(car));
}

/// The time since the same line, 0 = the car wasn't at speed all the way: it was held up, has come
/// out of the pits, or was warming up.
qint32 lineLapAtSpeed(const TCompetitorInfo &car)
{
    if (isRace())
        return wasHeldUp(car) ? 0 : car.LineLapTime;
    const int lap = lapOfFormerPassage(car);
    const bool wasSlow = isOnOutLap(car) || !car.LapList.has(lap) || isOutLap(car.LapList, lap)
        || wasWarmingUp(car, lap);
    return wasSlow ? 0 : car.LineLapTime;
}

/// A lap that a flag has slowed, or the way into the pits, tells nothing of the next one. Whether
/// it was slow shows beside the best lap of another car, of its class if there is one.
bool isMeasure(const TCompetitorInfo &car, const TCompetitorInfo *other)
{
    const bool isOfThisRun = car.BestLapNumber > car.LastPitLap;
    if (isOfThisRun && wasWarmingUp(car, car.Laps))
        return false;
    const bool isRaced = !isFlag(car.BestLap.TrackStatus, u"RY") && !isPitLap(car.BestLap);
    if (isRaced || !other)
        return true;
    const qint64 ofClass =
        ClassList.has(car.ClassIndex) ? ClassList[car.ClassIndex].BestLapTime : 0;
    const bool isOthers = HasTime(ofClass) && ofClass < car.BestLapTime;
    return !isFarSlower(car.BestLapTime, isOthers ? ofClass : other->BestLapTime);
}

/// -1 without a lap that was measured up to here.
qint64 projectedTime(const TCompetitorInfo &car, const TCompetitorInfo *other, const Sums &sums)
{
    const bool isKnown = isMeasured(car);
    const bool hasBest = HasTime(car.BestLapTime) && isMeasure(car, other);
    if (isKnown && sums.own && HasTime(car.BestLap.LapTime))
        return car.BestLap.LapTime + car.BehindOwnBest;
    // A car that is slower than that of another lap is so all the way round.
    const auto inProportion = [&](qint64 lapTime, qint64 toLine) {
        return hasBest ? car.BestLapTime + car.TimeToLine - toLine * car.BestLapTime / lapTime
                       : lapTime * car.TimeToLine / toLine;
    };
    // By how much it is slower shows only after a part of the lap: tenths of a second soon after
    // the line would become seconds.
    const auto isTelling = [&](qint64 lapTime, qint64 toLine) {
        return HasTime(lapTime) && toLine > 0 && (hasBest || toLine * 10 >= lapTime * 3);
    };
    if (isKnown && other && isTelling(other->BestLap.LapTime, sums.reference))
        return inProportion(other->BestLap.LapTime, sums.reference);
    if (const qint32 lineLap = lineLapAtSpeed(car); lineLap > 0)
        return lineLap;
    if (isKnown && isTelling(DefaultLap.LapTime, sums.standard))
        return inProportion(DefaultLap.LapTime, sums.standard);
    return -1;
}

/// On an oval the sum of several laps counts.
void projectQualifying(TCompetitorInfo &car, qint32 longestLap)
{
    const int laps = SessionRecord.QualifyingLaps;
    const bool isRunning = car.ProjectedTime > 0 && car.ProjectedTime < longestLap;
    const qint64 sum = car.QualifyingTime + qint64(laps - car.QualifyingLaps) * car.ProjectedTime;
    const qint32 total = isRunning && std::in_range<qint32>(sum) ? qint32(sum) : 0;
    car.ProjectedQualifyingTotal = total;
    car.TrackProgressPosition = -1;
    if (total > 0) {
        const auto staysAhead = [&](int position) {
            const TCompetitorInfo *other = liveCarAt(QualifyingOrder, position);
            return other
                && (other->QualifyingDay < car.QualifyingDay || position == car.QualifyingPosition
                    || (other->QualifyingLaps == laps && other->QualifyingTime < total));
        };
        int position = 1;
        while (staysAhead(position))
            ++position;
        const bool passesItself = car.QualifyingPosition > 0 && car.QualifyingPosition < position;
        car.TrackProgressPosition = passesItself ? position - 1 : position;
    }
}

/// Compares what was measured at the car's last line with the best laps of now.
void projectLap(TCompetitorInfo &car)
{
    car.BehindReference = car.BehindOwnSections = car.BehindOwnBest = 0;
    car.TimeToLine = 0;
    const TCompetitorInfo *other = fastestFor(car);
    Sums sums = UseSectionTime ? measureBySections(car, other) : measureByLines(car, other);
    if (!isMeasure(car, other))
        sums.own.reset();
    if (sums.own > 0)
        car.BehindOwnBest = qint32(car.TimeToLine - *sums.own);
    if (car.BehindOwnBest == 0)
        car.BehindOwnBest = car.BehindOwnSections;
    car.ProjectedTime = qint32(projectedTime(car, other, sums));
    const qint32 best = qint32(car.BestLapTime);
    if (!sums.own)
        car.BehindOwnBest = car.ProjectedTime > 0 && HasTime(best) ? car.ProjectedTime - best : 0;
    car.TrackProgressKey =
        car.ProjectedTime > 0 && (best <= 0 || car.ProjectedTime < best) ? car.ProjectedTime : best;
    if (isRace())
        return;

    const qint32 longestLap = qint32(timeUnits(600000));
    if (const qint32 lineLap = lineLapAtSpeed(car);
        TrackRecord.IsOval && lineLap > 0 && lineLap < longestLap)
        car.ProjectedTime = lineLap;
    if (IsRankedBySeries())
        projectQualifying(car, longestLap);
}

} // namespace

bool knowsStartOfLap(const TCompetitorInfo &car)
{
    return car.LapStartTime > 0 || (car.Laps == 0 && SessionRecord.JoinedSeconds == 0);
}

void UpdateQualifyingOrderFromCrossings(TCompetitorInfo &Car)
{
    if (isActive(Car)) {
        measureLineLap(Car);
        keepRollingLap(Car);
        projectLap(Car);
        if (!isRace() && IsRankedBySeries())
            Car.ProjectedPosition = placeAtLastLine(Car);
    } else {
        Car.TrackProgressPosition = Car.ProjectedTime = 0;
        if (Car.QualifyingLaps < SessionRecord.QualifyingLaps) // it has given its run up
            Car.ProjectedQualifyingTotal = 0;
        Car.BehindReference = Car.BehindOwnSections = Car.BehindOwnBest = 0;
        Car.TrackProgressKey = qint32(Car.BestLapTime);
    }
    MarkChanged(Derived::TrackProgress);
}

void ProjectLaps()
{
    if (ReplayState.Active)
        return;
    for (TCompetitorInfo &car : CompetitorList)
        if (isActive(car) && car.ProjectedTime != 0) // else no line has measured it
            projectLap(car);
}

qint32 projectedLapTime(const TCompetitorInfo &car)
{
    const bool isRunning = isActive(car) && !isOnOutLap(car) && !hasFinished(car);
    return isRunning && HasTime(car.ProjectedTime) ? car.ProjectedTime : 0;
}

void ProjectPlaces()
{
    const TSessionInfo &session = ShownSession();
    if (isRace(session) || IsRankedBySeries())
        return;
    std::vector<qint64> bestLaps;
    for (const TCompetitorInfo &car : DisplayCompetitors())
        if (HasTime(car.BestLapTime) && !hasNoPlace(car.Number))
            bestLaps.push_back(car.BestLapTime);
    std::ranges::sort(bestLaps);
    const bool isStopped = isFlag(session.TrackStatus, u"R");
    for (TCompetitorInfo &car : ChangeableCompetitors()) {
        const qint64 lap = car.ProjectedTime;
        const bool improves = !isStopped && (!HasTime(car.BestLapTime) || lap < car.BestLapTime);
        const auto faster = std::ranges::upper_bound(bestLaps, lap) - bestLaps.begin();
        car.TrackProgressPosition = !HasTime(lap) ? 0
            : improves                            ? qint32(faster + 1)
                                                  : car.Position;
    }
}

void FindBestRollingLap(TCompetitorInfo &Car)
{
    // Two laps are completed before one is measured. The passage of the control line comes before
    // the record of the lap that it ends.
    const auto first = [](int line) { return line == TrackRecord.ControlLineIndex ? 4 : 3; };
    const TLapTimesArray &laps = Car.LapList;
    const TCrossingInfo *end = nullptr;
    qint64 time = 0;
    int lastLine = 0;
    for (int lap = first(-1); lap < laps.size(); ++lap) {
        for (int line = 0; line < laps[lap].Crossings.size(); ++line) {
            const TCrossingInfo *now = crossingOf(laps[lap], line);
            const TCrossingInfo *before = now ? crossingOf(laps[lap - 1], line) : nullptr;
            const qint64 between = before ? now->ElapsedTime - before->ElapsedTime : 0;
            if (between <= 0 || (time > 0 && between >= time) || lap < first(line)
                || usesStruckLap(Car, lap, line))
                continue;
            time = between;
            end = now;
            lastLine = line;
        }
    }
    if (!end)
        return;
    TLapTimes &best = Car.BestRollingLapRecord;
    best = laps[end->Lap - 1];
    best.LapNumber = end->Lap;
    best.LapTime = time;
    best.ElapsedTime = end->ElapsedTime;
    best.GapOnTrack = qint32(end->GapOnTrack);
    best.PriorCar = end->PriorCar;
    takeParts(best, Car, end->Lap, lastLine);
    MarkChanged(Derived::SectionRanks);
}
