#include "ListedCars.h"

#include "RaceGap.h"
#include "RunningOrders.h"
#include "ShownCars.h"
#include "Vocabulary.h"

ListedCars::ListedCars(const CarFilter &filter)
{
    if (IsRankedBySeries()) // as told
        return;
    const TCompetitorInfo *first = nullptr, *before = nullptr;
    bool isApart = false;
    for (int at = 1; at < DisplayOrder().size(); ++at) {
        const TCompetitorInfo *car = carAtPlace(DisplayOrder(), at);
        if (!car || !isRaceCar(*car))
            continue;
        if (!filter.passes(*car)) {
            isApart = true;
            continue;
        }
        first = first ? first : car;
        if (isApart)
            m_apart[car] = before
                ? Standing{gapInList(*car, *before), gapInList(*car, *first), false, before, first}
                : Standing{.isFirst = true, .first = car};
        before = car;
    }
}

ListedCars::Standing ListedCars::of(const TCompetitorInfo &car) const
{
    const auto apart = m_apart.constFind(&car);
    if (apart != m_apart.cend())
        return *apart;
    return {car.GapToAhead, car.GapToLeader, car.Position == 1,
            carAtPlace(DisplayOrder(), int(car.Position) - 1), carAtPlace(DisplayOrder(), 1)};
}
