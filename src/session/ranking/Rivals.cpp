#include "Rivals.h"

#include "Derived.h"
#include "Vocabulary.h"

int comparedClass(const TCompetitorInfo &car, bool onlyClass)
{
    return onlyClass && !car.Number.isEmpty() && ClassList.has(car.ClassIndex) ? car.ClassIndex
                                                                               : -1;
}

const TCompetitorInfo *leaderFor(const TCompetitorInfo &car, bool onlyClass)
{
    const int group = comparedClass(car, onlyClass);
    const int index = group >= 0    ? ClassList[group].LeaderIndex
        : DisplayOrder().size() > 1 ? DisplayOrder()[1].Index
                                    : -1;
    return DisplayCompetitors().has(index) ? &DisplayCompetitors()[index] : nullptr;
}

const TArrayOfScoreboard &fastestFirst()
{
    if (!isRace(ShownSession()))
        return DisplayOrder();
    Ensure(Derived::BestTimes);
    return BestTimeOrder.size() > 1 ? BestTimeOrder : DisplayOrder();
}

const TCompetitorInfo *fastestFor(const TCompetitorInfo &car)
{
    return firstCar(fastestFirst(), [group = comparedClass(car)](const TCompetitorInfo &other) {
        return group < 0 || other.ClassIndex == group;
    });
}

const TCompetitorInfo *carToBeat(const TCompetitorInfo &car, const TArrayOfScoreboard &order,
                                 bool onlyClass)
{
    return firstCar(order,
                    [&, group = comparedClass(car, onlyClass)](const TCompetitorInfo &other) {
                        return other.Number != car.Number && HasTime(other.BestLapTime)
                            && (group < 0 || other.ClassIndex == group);
                    });
}

const TLapTimes &optimalLapFor(const TCompetitorInfo &car)
{
    const int group = comparedClass(car);
    return group < 0 ? SessionOptimalLap : ClassList[group].BestSectionsLap;
}

TLapTimes rankedLap(const TCompetitorInfo &car, TLapTimes TCompetitorInfo::*lap)
{
    TLapTimes ranked = car.*lap;
    const int group = comparedClass(car);
    if (group < 0)
        return ranked;
    ranked.SectionTimes = ranked.SectionTimes.clone(); // the car's places stay
    const auto rank = [&](qint32 &place, auto placeOf) {
        const qint32 amongAll = place;
        for (const TCompetitorInfo &other : DisplayCompetitors())
            if (other.ClassIndex != group && placeOf(other.*lap) < amongAll)
                --place;
    };
    rank(ranked.Position, [](const TLapTimes &of) { return of.Position; });
    for (int section = 0; section < ranked.SectionTimes.size(); ++section)
        rank(ranked.SectionTimes[section].TrackPosition, [section](const TLapTimes &of) {
            return of.SectionTimes.has(section) ? of.SectionTimes[section].TrackPosition
                                                : std::numeric_limits<qint32>::max();
        });
    return ranked;
}
