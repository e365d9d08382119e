#include "BestTimes.h"

#include "Derived.h"
#include "DisplayView.h"
#include "LapStatistics.h"
#include "ModelSettings.h"
#include "PitLane.h"
#include "Registry.h"
#include "RunningOrders.h"
#include "SectionBests.h"
#include "SectionTimes.h"
#include "StruckLaps.h"

namespace {

int revision = 0;

/// The time lines at which a small gap to the car ahead means a tow. In the pit lane nobody is
/// ahead on the road.
struct TowLines
{
    std::vector<bool> counts; ///< by time-line index
    std::vector<bool> isInPits; ///< by section
    bool atControlLine;
};

TowLines towLines()
{
    TowLines tow;
    for (const TTimeLine &line : TrackRecord.TimeLines)
        tow.counts.push_back(isTowLine(line.Name));
    for (const TSectionData &section : TrackRecord.Sections)
        tow.isInPits.push_back(isPitSection(section));
    tow.atControlLine = TrackRecord.ControlLine.isEmpty() || isTowLine(TrackRecord.ControlLine);
    return tow;
}

/// Not the one in which the program joined, nor those of a feed that tells nothing between two
/// passages of the control line.
bool wasSeenWhole(const TLapTimes &lap, int number)
{
    const TTrackData &track = TrackRecord;
    bool hasCrossings = false, isWayTold = false;
    const int lines = std::min(lap.Crossings.size(), track.TimeLines.size());
    for (int line = 0; line < lines && !isWayTold; ++line) {
        const bool isTold = lap.Crossings[line].ElapsedTime > 0;
        hasCrossings |= isTold;
        isWayTold = isTold && line != track.ControlLineIndex && !isPitLine(line);
    }
    if (!hasCrossings) // the sections may have come on their own
        return std::ranges::any_of(lap.SectionTimes,
                                   [](const auto &section) { return section.GapOnTrack > 0; });
    return isWayTold
        && (number < 2 || crossingOf(lap, track.ControlLineIndex)
            || crossingOf(lap, track.PitControlLineIndex));
}

/// The smallest gaps to a car ahead in a lap, as a whole and where they mean a tow. A lap without
/// any was driven alone: the car ahead was at least a lap away.
void measureGaps(TCompetitorInfo &car, int number, const TowLines &tow)
{
    TLapTimesArray &laps = car.LapList;
    TLapTimes &lap = laps[number];
    lap.MinimumGap = lap.MinGapOnStraights = 0;
    lap.MinimumGapCar = PooledText();
    const auto take = [&](const auto &at, bool onStraights) {
        if (at.GapOnTrack > 0 && (lap.MinimumGap == 0 || at.GapOnTrack < lap.MinimumGap)) {
            lap.MinimumGap = qint32(at.GapOnTrack);
            lap.MinimumGapCar = at.PriorCar == car.Number ? PooledText() : at.PriorCar;
        }
        if (onStraights)
            takeSmallerGap(lap.MinGapOnStraights, at.GapOnTrack);
    };
    take(lap, tow.atControlLine);
    if (laps.has(number - 1))
        take(laps[number - 1], tow.atControlLine);
    const int sections = std::min(lap.SectionTimes.size(), int(tow.isInPits.size()));
    for (int section = 0; section < sections; ++section)
        if (!tow.isInPits[size_t(section)])
            take(lap.SectionTimes[section], false);
    const int lines = std::min(lap.Crossings.size(), int(tow.counts.size()));
    for (int line = 0; line < lines; ++line)
        if (!isPitLine(line))
            take(lap.Crossings[line], tow.counts[size_t(line)]);
    // The crossing that ends a lap is the first one of the next.
    const int controlLine = TrackRecord.ControlLineIndex;
    if (laps.has(number + 1) && laps[number + 1].Crossings.has(controlLine))
        take(laps[number + 1].Crossings[controlLine], tow.atControlLine);

    const auto aLapAway = qint32(HasTime(lap.LapTime) ? lap.LapTime : 0);
    if (lap.MinGapOnStraights == 0)
        lap.MinGapOnStraights = aLapAway;
    if (!wasSeenWhole(lap, number)) {
        lap.MinimumGap = 0;
        lap.MinimumGapCar = PooledText();
    } else if (lap.MinimumGap == 0) {
        lap.MinimumGap = aLapAway;
    }
}

/// The timekeepers don't always say which lap they have struck: a faster one than the best can only
/// be the latest, whose record is yet to come.
bool isWithdrawn(const TCompetitorInfo &car, int lap)
{
    return lap < car.Laps && HasTime(car.BestLapTime) && car.LapList[lap].LapTime < car.BestLapTime;
}

void takeValidLap(TCompetitorInfo &car, int lap)
{
    car.BestValidLapNumber = lap;
    car.BestValidLap = lap > 0 ? car.LapList[lap] : TLapTimes();
    car.BestValidLap.LapNumber = lap;
    car.BestValidLapTime = qint32(car.BestValidLap.LapTime);
    MarkChanged(Derived::BestValidLaps);
}

void measureGaps(TCompetitorInfo &car, const TowLines &tow)
{
    for (int lap = 1; lap <= std::min(car.Laps, car.LapList.size() - 1); ++lap)
        measureGaps(car, lap, tow);
}

void findBests(TCompetitorInfo &car)
{
    FindBestValidLap(car);
    car.NonTowRank = 0;
    if (const int best = FindBestLap(car))
        car.BestLap = car.LapList[best];
    car.OptimalLap.SectionTimes = DynArray<TSectionTimes>(TrackRecord.Sections.size());
    UpdateLapSectionTimes(car, -1);
}

void findAllBests()
{
    ++revision;
    const bool hasLaps = std::ranges::any_of(CompetitorList, &TCompetitorInfo::Laps);
    basisOfBestTimes = hasLaps ? BestTimesBasis::present() : BestTimesBasis();
    SessionOptimalLap.SectionTimes = DynArray<TSectionTimes>(TrackRecord.Sections.size());
    SessionOptimalLap.LapTime = 0;
    for (TClassLeader &group : ClassList)
        group.BestSectionsLap = {};
    for (TCompetitorInfo &car : CompetitorList)
        findBests(car);
    SortByBestValidLap();
    MarkChanged(Derived::ClassLeaders);
    MarkChanged(Derived::SectionRanks);
}

} // namespace

BestTimesBasis basisOfBestTimes;

BestTimesBasis BestTimesBasis::present()
{
    return {TowTimeLines, TrackRecord.ControlLine, TrackRecord.TimeLines.size(), TowThreshold,
            TowFilter,    IgnoreInLapSectionTimes};
}

bool BestTimesBasis::measuresAs(const BestTimesBasis &other) const
{
    return towLines == other.towLines && controlLine == other.controlLine
        && timeLines == other.timeLines;
}

int FindBestLap(const TCompetitorInfo &Car)
{
    return FindBestLap(Car, Car.BestLapNumber, Car.BestLapTime);
}

int FindBestLap(const TCompetitorInfo &Car, int ToldLap, qint64 Time)
{
    const TLapTimesArray &laps = Car.LapList;
    if (ToldLap < 1 || !HasTime(Time))
        return 0;
    int lap = laps.has(ToldLap) && laps[ToldLap].LapTime == Time ? ToldLap : laps.size() - 1;
    while (lap > 0 && laps[lap].LapTime != Time)
        --lap;
    return std::max(0, lap);
}

bool IsValidLap(const TCompetitorInfo &Car, int Number)
{
    const TLapTimes &lap = Car.LapList[Number];
    return lap.LapTime > TrackRecord.MinimumLapTime && strikeOf(lap) == Strike::None
        && lap.MinGapOnStraights > timeUnits(TowThreshold) && !isOutLap(Car.LapList, Number)
        && isCleanLap(Car, Number);
}

bool isTowLine(const QString &line)
{
    return TowTimeLines.isEmpty() || TowTimeLines.contains(u',' + line + u',');
}

void UpdateOverallBest(TCompetitorInfo &Car)
{
    const bool isEarlier = HasTime(Car.PrevBestTime)
        && (!HasTime(Car.BestLapTime) || Car.PrevBestTime < Car.BestLapTime);
    const qint64 best = isEarlier ? Car.PrevBestTime : Car.BestLapTime;
    if (Car.OverallBestTime != best)
        MarkChanged(Derived::BestTimes);
    MarkChanged(Derived::StintStatistics); // no best lap of a stint is faster
    Car.OverallBestTime = best;
    Car.OverallBestLapNumber = isEarlier ? -1 : Car.BestLapNumber;
}

void UpdateDriversBest(TCompetitorInfo &Car, int Lap)
{
    const TLapTimes &lap = Car.LapList[Lap];
    if (lap.Driver.isEmpty() || lap.LapTime < 1 || IsStruck(lap))
        return;
    TTeamDriver &driver = Car.TeamDrivers[FindOrAddTeamDriver(lap.Driver, Car)];
    if (driver.BestLapTime > 0 && driver.BestLapTime <= lap.LapTime)
        return;
    driver.BestLapTime = qint32(lap.LapTime);
    driver.BestLapNumber = Lap;
    driver.BestLapUpdates += Lap > 1;
}

void FindDriversBests(TCompetitorInfo &Car)
{
    for (TTeamDriver &driver : Car.TeamDrivers)
        driver.BestLapTime = driver.BestLapNumber = driver.BestLapUpdates = 0;
    for (int lap = 1; lap < Car.LapList.size(); ++lap)
        if (mayBeBest(Car.LapList[lap], Car))
            UpdateDriversBest(Car, lap);
}

void FindBestValidLap(TCompetitorInfo &Car)
{
    const TLapTimesArray &laps = Car.LapList;
    int best = 0;
    for (int lap = 1; lap <= std::min(Car.Laps, laps.size() - 1); ++lap)
        if (IsValidLap(Car, lap) && !isWithdrawn(Car, lap)
            && (best == 0 || laps[lap].LapTime <= laps[best].LapTime))
            best = lap;
    takeValidLap(Car, best);
}

void TakeCompletedLap(TCompetitorInfo &Car, int Lap)
{
    if (basisOfBestTimes == BestTimesBasis()) // it is the first one
        basisOfBestTimes = BestTimesBasis::present();
    measureGaps(Car, Lap, towLines());
    UpdateDriversBest(Car, Lap);
    if (Lap < 1)
        return;
    if (IsValidLap(Car, Lap)
        && (Car.BestValidLapTime == 0 || Car.LapList[Lap].LapTime <= Car.BestValidLapTime))
        takeValidLap(Car, Lap);
    TakeLapBehindStruckOnes(Car, Lap);
    UpdateLapSectionTimes(Car, -1, Lap); // only now it is known how the lap ended
}

int BestsRevision()
{
    return revision;
}

void RecalculateBestTimes()
{
    const LiveScope live; // a replayed moment is made from what is found here
    const TowLines tow = towLines();
    for (TCompetitorInfo &car : CompetitorList)
        measureGaps(car, tow);
    findAllBests();
}

void BestTimesFollowOptions()
{
    const BestTimesBasis present = BestTimesBasis::present();
    if (present == basisOfBestTimes)
        return;
    if (!present.measuresAs(basisOfBestTimes))
        return RecalculateBestTimes();
    const LiveScope live;
    findAllBests();
}
