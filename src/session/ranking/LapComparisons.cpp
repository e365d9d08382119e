#include "Derived.h"
#include "DisplayView.h"
#include "InsertionOrder.h"
#include "LapStatistics.h"
#include "ModelSettings.h"
#include "Rivals.h"
#include "Track.h"

namespace {

/// Places the cars by a time, the fastest first; cars without one come last, and equal ones in the
/// order of the list.
template <class Time, class SetPlace>
void rankCars(Time time, SetPlace setPlace)
{
    std::vector<std::pair<qint64, int>> order;
    order.reserve(size_t(DisplayCompetitors().size()));
    for (int index = 0; index < DisplayCompetitors().size(); ++index) {
        const qint64 ofCar = time(DisplayCompetitors()[index]);
        order.emplace_back(HasTime(ofCar) ? ofCar : std::numeric_limits<qint64>::max(), index);
    }
    std::sort(order.begin(), order.end());
    int place = 0;
    for (const auto &[ofCar, index] : order)
        setPlace(ChangeableCompetitors()[index], ++place);
}

void rankCars(TLapTimes TCompetitorInfo::*record)
{
    const int sections = TrackRecord.Sections.size();
    for (TCompetitorInfo &car : ChangeableCompetitors())
        (car.*record).SectionTimes.resize(sections); // no longer shared: the places are its own
    for (int section = 0; section < sections; ++section)
        rankCars([=](auto &car) { return (car.*record).SectionTimes[section].SectionTime; },
                 [=](auto &car, int place) {
                     (car.*record).SectionTimes[section].TrackPosition = place;
                 });
    rankCars([=](auto &car) { return (car.*record).LapTime; },
             [=](auto &car, int place) { (car.*record).Position = place; });
}

/// The last sections of a lap may come after it has been taken as the best one.
void completeBestLap(TCompetitorInfo &car)
{
    const int best = car.BestLap.LapNumber;
    if (best > 0 && car.LapList.has(best) && !car.LapList[best].SectionTimes.isEmpty()
        && car.LapList[best].LapTime == car.BestLap.LapTime)
        car.BestLap.SectionTimes = car.LapList[best].SectionTimes;
}

/// What a section of the first lap loses against the second.
struct Loss
{
    int index;
    SectionKind kind;
    bool hasTime;
    bool mayLead; ///< can stand before a smaller loss
    double loss;
};

bool isLarger(const Loss &section, const Loss &prev)
{
    return section.mayLead && section.loss > prev.loss;
}

bool byLoss(const Loss &section, const Loss &prev)
{
    return section.kind.counts
        && (!prev.kind.counts || prev.kind.hasParts || !prev.hasTime || isLarger(section, prev));
}

} // namespace

void RecalculateBestLaps()
{
    UpdateBestSections();
    for (TCompetitorInfo &car : ChangeableCompetitors())
        UpdateCompetitorBestLaps(car);
}

void UpdateBestSections()
{
    for (TCompetitorInfo &car : ChangeableCompetitors())
        completeBestLap(car);
    rankCars(&TCompetitorInfo::BestLap);
    rankCars(&TCompetitorInfo::OptimalLap);
    rankCars(&TCompetitorInfo::BestRollingLapRecord);
}

void UpdateCompetitorBestLaps(TCompetitorInfo &Car)
{
    const TCompetitorInfo &team = TeamCarRecord();
    CompareLapSections(Car.OptimalLapDeltaToBest, Car.OptimalLap, optimalLapFor(team),
                       RankSectionsByRatio);
    Ensure(Derived::ClassPositions);
    const TCompetitorInfo *reference =
        comparedClass(team) >= 0 ? leaderFor(team) : fastestFor(team); // as snapshots have it
    if (!reference)
        return;
    CompareLapSections(Car.BestLapDelta, Car.BestLap, reference->BestLap, RankSectionsByRatio);
    CompareLapSections(Car.OptimalLapDelta, Car.OptimalLap, reference->OptimalLap,
                       RankSectionsByRatio);
    CompareLapSections(Car.BestRollingLapDelta, Car.BestRollingLapRecord,
                       reference->BestRollingLapRecord, RankSectionsByRatio);
}

void CompareLapSections(TLapTimes &Delta, const TLapTimes &LapA, const TLapTimes &LapB,
                        bool ByRatio)
{
    const std::vector<SectionKind> &kinds = SectionKinds();
    Delta.SectionTimes.resize(int(kinds.size()));
    int index = 0;
    for (TSectionTimes &delta : Delta.SectionTimes) {
        const qint32 timeA = sectionTime(LapA.SectionTimes, index);
        const qint32 timeB = sectionTime(LapB.SectionTimes, index);
        delta.Section = kinds[size_t(index)].name;
        delta.SectionTime = timeA > 0 && timeB > 0 ? timeA - timeB : 0;
        ++index;
    }
    Delta.LapTime =
        HasTime(LapA.LapTime) && HasTime(LapB.LapTime) ? LapA.LapTime - LapB.LapTime : 0;
    RankLapSections(Delta.SectionTimes, LapA.SectionTimes, ByRatio);
}

void RankLapSections(DynArray<TSectionTimes> &Delta, const DynArray<TSectionTimes> &LapA,
                     bool ByRatio)
{
    const std::vector<SectionKind> &kinds = SectionKinds();
    const int count = std::min(Delta.size(), int(kinds.size()));
    std::vector<Loss> all, custom;
    all.reserve(size_t(count));
    for (int index = 0; index < count; ++index) {
        const qint32 time = sectionTime(LapA, index);
        const qint32 delta = Delta[index].SectionTime;
        const double loss = !ByRatio ? delta : time > 0 ? double(delta) / time : 0;
        const Loss section{index, kinds[size_t(index)], time > 0, ByRatio ? time > 0 : delta > 0,
                           loss};
        place(all, section, byLoss);
        if (section.kind.isCustom)
            place(custom, section, isLarger);
    }
    for (const std::vector<Loss> *ranking : {&all, &custom}) {
        int rank = 0;
        for (const Loss &section : *ranking)
            Delta[section.index].TrackPosition = ++rank;
    }
}
