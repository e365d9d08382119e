#include "Derived.h"
#include "DisplayView.h"
#include "LapStatistics.h"
#include "ModelSettings.h"
#include "Registry.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "StruckLaps.h"

#include <limits>

namespace {

/// The time lines at which a small gap to the car ahead means a tow.
struct TowLines
{
    std::vector<bool> counts; ///< by time-line index
    int controlLine; ///< -1 = does not count
};

TowLines towLines()
{
    TowLines tow;
    for (const TTimeLine &line : TrackRecord.TimeLines)
        tow.counts.push_back(isTowLine(line.Name));
    tow.controlLine = isTowLine(TrackRecord.ControlLine) ? TrackRecord.ControlLineIndex : -1;
    return tow;
}

/// A lap without any gap was driven alone: the car ahead was at least a lap away.
void measureGaps(TLapTimes &lap, const TLapTimes *next, qint32 aLapAway, const TowLines &tow)
{
    qint32 smallest = lap.GapOnTrack != 0 ? lap.GapOnTrack : aLapAway;
    qint32 onStraights = aLapAway;
    for (const TSectionTimes &section : lap.SectionTimes)
        takeSmallerGap(smallest, section.GapOnTrack);
    const int lines = std::min(lap.Crossings.size(), int(tow.counts.size()));
    const TCrossingInfo *crossing = lap.Crossings.begin();
    for (int line = 0; line < lines; ++line, ++crossing) {
        takeSmallerGap(smallest, crossing->GapOnTrack);
        if (tow.counts[size_t(line)])
            takeSmallerGap(onStraights, crossing->GapOnTrack);
    }
    // The crossing that ends a lap is the first one of the next.
    if (next && next->Crossings.has(tow.controlLine))
        takeSmallerGap(onStraights, next->Crossings[tow.controlLine].GapOnTrack);
    lap.MinimumGap = smallest;
    lap.MinGapOnStraights = onStraights;
}

/// By section index; null = none.
using SectionBests = std::vector<const TSectionTimes *>;

void takeSectionBests(const TLapTimes &lap, SectionBests &bests)
{
    static const PooledText timed(u"T"_qs);
    if (IsStruck(lap) || (IgnoreInLapSectionTimes && lap.LapStatus != timed))
        return;
    const int count =
        std::min({lap.SectionTimes.size(), ShortestSectionTimes.size(), int(bests.size())});
    const TSectionTimes *section = lap.SectionTimes.begin();
    const TSectionTimes *shortest = ShortestSectionTimes.begin();
    for (int index = 0; index < count; ++index, ++section, ++shortest) {
        const TSectionTimes *&best = bests[size_t(index)];
        const bool isTowed = TowFilter && section->GapOnTrack <= timeUnits(TowThreshold);
        if (HasTime(section->SectionTime) && section->SectionTime >= shortest->SectionTime
            && (!best || section->SectionTime < best->SectionTime) && !isTowed)
            best = section;
    }
}

void setOptimalLap(TCompetitorInfo &car, const SectionBests &bests)
{
    DynArray<TSectionTimes> sections(int(bests.size()));
    for (int index = 0; index < sections.size(); ++index) {
        const TSectionTimes *best = bests[size_t(index)];
        if (!best)
            continue;
        sections[index] = *best;
        TSectionTimes &ofSession = SessionOptimalLap.SectionTimes[index];
        if (ofSession.SectionTime == 0 || best->SectionTime < ofSession.SectionTime) {
            ofSession = *best;
            ofSession.Section = car.Number;
        }
    }
    car.OptimalLap.SectionTimes = sections;
    car.OptimalLap.LapTime = LapTimeOfSections(sections);
}

TLapTimes blankLap()
{
    TLapTimes lap;
    lap.SectionTimes.resize(TrackRecord.Sections.size());
    lap.Crossings.resize(TrackRecord.TimeLines.size());
    return lap;
}

void setBestLaps(TCompetitorInfo &car, int validLap)
{
    const TLapTimesArray &laps = car.LapList;
    car.BestValidLapNumber = validLap;
    car.BestValidLap = validLap > 0 ? laps[validLap] : blankLap();
    car.BestValidLap.LapNumber = validLap;
    car.BestValidLapTime = qint32(car.BestValidLap.LapTime);
    car.NonTowRank = 0;
    if (validLap == 0 && TowFilter) {
        car.BestLap.LapNumber = 0;
        car.BestLapTime = 0;
    }
    for (const int best : {car.BestLap.LapNumber, car.BestLapNumber})
        if (best > 0 && laps.has(best))
            car.BestLap = laps[best];
}

void recalculateBests(TCompetitorInfo &car, const TowLines &tow)
{
    TLapTimesArray &laps = car.LapList;
    // The tow filter had taken it away.
    if (car.BestLapTime == 0 && car.BestLapNumber > 0 && laps.has(car.BestLapNumber))
        car.BestLapTime = laps[car.BestLapNumber].LapTime;

    const auto aLapAway =
        qint32(std::min<qint64>(car.LastLapTime, std::numeric_limits<qint32>::max()));
    const bool isPlausible =
        car.LastLapTime > TrackRecord.MinimumLapTime && car.LastLapTime >= car.BestLapTime;
    int validLap = 0;
    SectionBests sections(size_t(TrackRecord.Sections.size()));
    const int last = std::min(car.Laps, laps.size() - 1);
    for (int number = 1; number <= last; ++number) {
        TLapTimes &lap = laps[number];
        measureGaps(lap, laps.has(number + 1) ? &laps[number + 1] : nullptr, aLapAway, tow);
        takeSectionBests(lap, sections);
        if (isPlausible && IsValidLap(lap)
            && (validLap == 0 || lap.LapTime <= laps[validLap].LapTime))
            validLap = number;
    }
    setOptimalLap(car, sections);
    setBestLaps(car, validLap);
}

} // namespace

bool IsValidLap(const TLapTimes &lap)
{
    static const PooledText towed(u"TOWLAP"_qs);
    return HasTime(lap.LapTime) && !IsStruck(lap) && lap.LapStatus != towed
        && lap.MinGapOnStraights > timeUnits(TowThreshold);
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

void RecalculateBestTimes()
{
    const LiveScope live; // a replayed moment is made from what is found here
    SessionOptimalLap.SectionTimes = DynArray<TSectionTimes>(TrackRecord.Sections.size());
    const TowLines tow = towLines();
    for (TCompetitorInfo &car : CompetitorList)
        recalculateBests(car, tow);
    SessionOptimalLap.LapTime = LapTimeOfSections(SessionOptimalLap.SectionTimes);
    SortByBestValidLap();
    MarkChanged(Derived::ClassLeaders);
    MarkChanged(Derived::SectionRanks);
}
