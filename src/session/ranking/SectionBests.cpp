#include "SectionTimes.h"

#include "Crossings.h"
#include "Derived.h"
#include "FeedNews.h"
#include "LapStatistics.h"
#include "ModelSettings.h"
#include "StruckLaps.h"

namespace {

void bestSectionsChanged(TLapTimes &bests)
{
    bests.LapTime = LapTimeOfSections(bests.SectionTimes);
    News.splits = true;
    MarkChanged(Derived::SectionRanks);
}

/// The section of that lap, when its time may be the car's best.
const TSectionTimes *candidate(const TCompetitorInfo &car, int lap, int index)
{
    const TSectionTimes *section = sectionOfLap(car, lap, index);
    if (!section || lap < 1 || lap > std::max(car.Laps, car.CurrentLap)
        || !HasTime(section->SectionTime) || IsStruck(car.LapList[lap])
        || (IgnoreInLapSectionTimes && car.LapList[lap].LapStatus != u"T")
        || (TowFilter && section->GapOnTrack <= timeUnits(TowThreshold))
        || !(section->TrackStatus.isEmpty() || isFlag(section->TrackStatus, u"CGKWY")))
        return nullptr;
    return section;
}

/// Whether the kept best is known to be the best of all laps but the one that changed.
bool stands(const TCompetitorInfo &car, int index, const TSectionTimes &kept)
{
    if (!HasTime(kept.SectionTime))
        return kept.SectionTime > 0; // no lap had one
    const TSectionTimes *section = candidate(car, kept.Lap, index);
    return section && section->SectionTime <= kept.SectionTime;
}

/// True when the car has another best than before.
bool findSectionBest(TCompetitorInfo &car, int index, int changedLap)
{
    TSectionTimes &kept = ownSection(car.OptimalLap, index);
    const TSectionTimes none;
    const TSectionTimes *best = &none;
    int bestLap = 0;
    const auto compare = [&](int lap) {
        const TSectionTimes *section = candidate(car, lap, index);
        if (section && (best == &none || section->SectionTime < best->SectionTime)) {
            best = section;
            bestLap = lap;
        }
    };
    if (changedLap > 0 && stands(car, index, kept)) {
        // The lap before may have got its status since.
        for (int lap : {kept.Lap, changedLap - 1, changedLap})
            compare(lap);
    } else {
        for (int lap = 1; lap < car.LapList.size() && lap <= std::max(car.Laps, car.CurrentLap);
             ++lap)
            compare(lap);
    }

    const qint32 time = best == &none ? qint32(timeUnits(3600000)) : best->SectionTime;
    if (time == kept.SectionTime && bestLap == kept.Lap)
        return false;
    kept.SectionTime = time;
    kept.Lap = bestLap;
    kept.ElapsedTime = best->ElapsedTime;
    kept.TOD = best->TOD;
    kept.Status = best->Status;
    kept.TrackStatus = best->TrackStatus;
    return true;
}

} // namespace

TSectionTimes &ownSection(TLapTimes &lap, int section)
{
    DynArray<TSectionTimes> &sections = lap.SectionTimes;
    sections.resize(std::max(sections.size(), TrackRecord.Sections.size())); // no longer shared
    return sections[section];
}

void takeIfBetter(TLapTimes &bests, int section, const TSectionTimes &time, const QString &number)
{
    bests.SectionTimes.growTo(TrackRecord.Sections.size());
    const qint32 kept = bests.SectionTimes[section].SectionTime;
    if (!HasTime(time.SectionTime) || (HasTime(kept) && kept <= time.SectionTime))
        return;
    TSectionTimes &best = ownSection(bests, section);
    best.Section = number;
    best.Lap = time.Lap;
    best.SectionTime = time.SectionTime;
    best.ElapsedTime = time.ElapsedTime;
    best.TOD = time.TOD;
    best.Status = time.Status;
    best.TrackStatus = time.TrackStatus;
    bestSectionsChanged(bests);
}

void takeSectionBest(TCompetitorInfo &car, int lap, int section)
{
    const TSectionTimes &time = car.LapList[lap].SectionTimes[section];
    if (lap >= 1 && isFlag(time.TrackStatus, u"GKWY")
        && (!IgnoreInLapSectionTimes || car.LapList[lap - 1].LapStatus == u"T"))
        takeIfBetter(car.OptimalLap, section, time, car.Number);
}

void UpdateLapSectionTimes(TCompetitorInfo &Competitor, int SectionIndex, int ChangedLap)
{
    const bool all = SectionIndex == -1;
    const int last = all ? TrackRecord.Sections.size() - 1 : SectionIndex;
    bool changed = false;
    for (int index = all ? 0 : SectionIndex; index <= last; ++index) {
        if (!findSectionBest(Competitor, index, ChangedLap))
            continue;
        changed = true;
        UpdateSectionBest(Competitor, index);
    }
    TLapTimes &bests = Competitor.OptimalLap;
    if (changed || (all && bests.LapTime != LapTimeOfSections(bests.SectionTimes)))
        bestSectionsChanged(bests);
}

void UpdateSectionBest(TCompetitorInfo &Competitor, int SectionIndex)
{
    const DynArray<TSectionTimes> &sections = Competitor.OptimalLap.SectionTimes;
    if (!sections.has(SectionIndex))
        return;
    const TSectionTimes &best = sections[SectionIndex];
    takeIfBetter(SessionOptimalLap, SectionIndex, best, Competitor.Number);
    const bool plausible = !ShortestSectionTimes.has(SectionIndex)
        || best.SectionTime > ShortestSectionTimes[SectionIndex].SectionTime;
    if (plausible && ClassList.has(Competitor.ClassIndex))
        takeIfBetter(ClassList[Competitor.ClassIndex].BestSectionsLap, SectionIndex, best,
                     Competitor.Number);
}
