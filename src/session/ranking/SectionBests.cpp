#include "SectionBests.h"

#include "Derived.h"
#include "FeedNews.h"
#include "LapStatistics.h"
#include "ModelSettings.h"
#include "SectionTimes.h"
#include "StruckLaps.h"

namespace {

/// The feed tells a better lap than this one, but not its sections: the program has joined late.
bool hadBetterLap(const TCompetitorInfo &car, qint64 time)
{
    if (!HasTime(car.BestLapTime) || car.BestLapTime >= time)
        return false;
    const int lap = FindBestLap(car);
    return lap == 0 || LapTimeOfSections(car.LapList[lap].SectionTimes) == 0;
}

/// The lap that the car's best sections make; none that it has beaten itself.
qint64 optimalTime(const TCompetitorInfo &car)
{
    const qint64 time = LapTimeOfSections(car.OptimalLap.SectionTimes);
    return hadBetterLap(car, time) ? 0 : time;
}

void bestSectionsChanged(TLapTimes &bests, qint64 lapTime)
{
    bests.LapTime = lapTime;
    News.splits = true;
    MarkChanged(Derived::SectionRanks);
}

/// The section of that lap, when its time may be the car's best.
const TSectionTimes *candidate(const TCompetitorInfo &car, int lap, int index)
{
    const TSectionTimes *section = lap > 0 ? sectionOfLap(car, lap, index) : nullptr;
    return section && givesSectionBests(car, lap) && mayBeBest(*section, index) ? section : nullptr;
}

struct Best
{
    const TSectionTimes *section = nullptr; ///< null = none
    int lap = 0;

    bool isBeatenBy(const TSectionTimes &other) const
    {
        return !section || other.SectionTime < section->SectionTime;
    }
    void take(const TSectionTimes *other, int ofLap)
    {
        if (other && isBeatenBy(*other))
            *this = {other, ofLap};
    }
};

/// Of the sections from one to another, lap by lap as the times lie in memory.
std::vector<Best> bestsOfAllLaps(const TCompetitorInfo &car, int first, int last)
{
    std::vector<Best> bests(size_t(last - first + 1));
    const TLapTimesArray &laps = car.LapList;
    const int lastLap = std::min(std::max(car.Laps, car.CurrentLap), laps.size() - 1);
    for (int number = 1; number <= lastLap; ++number) {
        if (!givesSectionBests(car, number))
            continue;
        const DynArray<TSectionTimes> &sections = laps[number].SectionTimes;
        for (int index = first; index <= std::min(last, sections.size() - 1); ++index) {
            Best &best = bests[size_t(index - first)];
            if (best.isBeatenBy(sections[index]) && mayBeBest(sections[index], index))
                best = {&sections[index], number};
        }
    }
    return bests;
}

/// Whether the kept best is known to be the best of all laps but the one that changed.
bool stands(const TCompetitorInfo &car, int index, const TSectionTimes &kept)
{
    if (!HasTime(kept.SectionTime))
        return kept.SectionTime > 0; // no lap had one
    const TSectionTimes *section = candidate(car, kept.Lap, index);
    return section && section->SectionTime <= kept.SectionTime;
}

void keep(TSectionTimes &kept, const TSectionTimes &time, int lap, const QString &number)
{
    kept.Section = number;
    kept.Lap = lap;
    kept.SectionTime = time.SectionTime;
    kept.ElapsedTime = time.ElapsedTime;
    kept.TOD = time.TOD;
    kept.Status = time.Status;
    kept.TrackStatus = time.TrackStatus;
}

/// After a change of one lap most bests still stand.
Best bestAfterChange(const TCompetitorInfo &car, int index, int changedLap)
{
    const DynArray<TSectionTimes> &kept = car.OptimalLap.SectionTimes;
    if (!kept.has(index) || !stands(car, index, kept[index]))
        return bestsOfAllLaps(car, index, index).front();
    Best best;
    for (const int lap : {kept[index].Lap, changedLap})
        best.take(candidate(car, lap, index), lap);
    return best;
}

/// True when the car has another best than before.
bool keepBest(TCompetitorInfo &car, int index, const Best &best)
{
    TSectionTimes &kept = ownSection(car.OptimalLap, index);
    TSectionTimes none;
    none.SectionTime = qint32(timeUnits(3600000));
    const TSectionTimes &time = best.section ? *best.section : none;
    if (time.SectionTime == kept.SectionTime && best.lap == kept.Lap)
        return false;
    keep(kept, time, best.lap, car.Number);
    return true;
}

/// A section of a lap of best ones, each of which bears the number of its car.
bool takeIfBetter(TLapTimes &bests, int section, const TSectionTimes &time, const QString &number)
{
    bests.SectionTimes.growTo(TrackRecord.Sections.size());
    const qint32 kept = bests.SectionTimes[section].SectionTime;
    if (!HasTime(time.SectionTime) || (HasTime(kept) && kept <= time.SectionTime))
        return false;
    keep(ownSection(bests, section), time, time.Lap, number);
    return true;
}

/// The lap that the best sections of these cars make; none that one of them has beaten itself.
template <class TakesPart>
qint64 optimalTime(const TLapTimes &bests, TakesPart takesPart)
{
    const qint64 time = LapTimeOfSections(bests.SectionTimes);
    const bool isBeaten = std::ranges::any_of(DisplayCompetitors(), [&](const auto &car) {
        return takesPart(car) && hadBetterLap(car, time);
    });
    return isBeaten ? 0 : time;
}

/// Takes the car's best into one over several cars. That only ever improves, unless the car that
/// holds it has lost it: then it is found anew.
template <class TakesPart>
void followBest(TLapTimes &bests, const TCompetitorInfo &car, int index, TakesPart takesPart)
{
    bool hasChanged = false;
    const auto take = [&](const TCompetitorInfo &from) {
        if (from.OptimalLap.SectionTimes.has(index))
            hasChanged |=
                takeIfBetter(bests, index, from.OptimalLap.SectionTimes[index], from.Number);
    };
    const qint32 held = sectionTime(bests, index);
    const qint32 own = sectionTime(car.OptimalLap, index);
    if (held > 0 && (own == 0 || held < own) && bests.SectionTimes[index].Section == car.Number) {
        ownSection(bests, index) = {};
        hasChanged = true;
        for (const TCompetitorInfo &other : DisplayCompetitors())
            if (takesPart(other))
                take(other);
    }
    take(car);
    if (hasChanged)
        bestSectionsChanged(bests, optimalTime(bests, takesPart));
}

} // namespace

TSectionTimes &ownSection(TLapTimes &lap, int section)
{
    DynArray<TSectionTimes> &sections = lap.SectionTimes;
    sections.resize(std::max(sections.size(), TrackRecord.Sections.size())); // no longer shared
    return sections[section];
}

bool givesSectionBests(const TCompetitorInfo &car, int number)
{
    const TLapTimes &lap = car.LapList[number];
    return !isWayHome(car, number) && !IsStruck(lap)
        && (!IgnoreInLapSectionTimes || isTimedLap(lap));
}

bool mayBeBest(const TSectionTimes &section, int index)
{
    const bool isTooFast = ShortestSectionTimes.has(index)
        && section.SectionTime < ShortestSectionTimes[index].SectionTime;
    return HasTime(section.SectionTime) && !isTooFast
        && (!TowFilter || section.GapOnTrack > timeUnits(TowThreshold))
        && (section.TrackStatus.isEmpty() || isFlag(section.TrackStatus, u"CGKWY"));
}

void takeSectionBest(TCompetitorInfo &car, int lap, int section)
{
    if (const TSectionTimes *time = candidate(car, lap, section))
        if (takeIfBetter(car.OptimalLap, section, *time, car.Number))
            bestSectionsChanged(car.OptimalLap, optimalTime(car));
}

void UpdateLapSectionTimes(TCompetitorInfo &Competitor, int SectionIndex, int ChangedLap)
{
    const bool all = SectionIndex == -1;
    const int first = all ? 0 : SectionIndex;
    const int last = all ? TrackRecord.Sections.size() - 1 : SectionIndex;
    std::vector<Best> found;
    if (ChangedLap < 1)
        found = bestsOfAllLaps(Competitor, first, last);
    else
        for (int index = first; index <= last; ++index)
            found.push_back(bestAfterChange(Competitor, index, ChangedLap));

    bool changed = false;
    for (int index = first; index <= last; ++index) {
        if (!keepBest(Competitor, index, found[size_t(index - first)]))
            continue;
        changed = true;
        UpdateSectionBest(Competitor, index);
    }
    if (!changed && !all)
        return;
    const qint64 time = optimalTime(Competitor);
    if (changed || Competitor.OptimalLap.LapTime != time)
        bestSectionsChanged(Competitor.OptimalLap, time);
}

void UpdateSectionBest(TCompetitorInfo &Competitor, int SectionIndex)
{
    const qint32 group = Competitor.ClassIndex;
    followBest(SessionOptimalLap, Competitor, SectionIndex,
               [](const TCompetitorInfo &) { return true; });
    if (ClassList.has(group))
        followBest(ClassList[group].BestSectionsLap, Competitor, SectionIndex,
                   [group](const TCompetitorInfo &car) { return car.ClassIndex == group; });
}

qint64 optimalTimeOf(const std::function<bool(const TCompetitorInfo &)> &takesPart)
{
    TLapTimes bests;
    for (const TCompetitorInfo &car : DisplayCompetitors()) {
        const DynArray<TSectionTimes> &sections = car.OptimalLap.SectionTimes;
        const int count =
            takesPart(car) ? std::min(sections.size(), TrackRecord.Sections.size()) : 0;
        for (int index = 0; index < count; ++index)
            takeIfBetter(bests, index, sections[index], car.Number);
    }
    return LapTimeOfSections(bests.SectionTimes);
}
