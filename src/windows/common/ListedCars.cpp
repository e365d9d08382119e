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
    qint32 place = 0;
    bool isApart = false;
    for (int at = 1; at < DisplayOrder().size(); ++at) {
        const TCompetitorInfo *car = carAtPlace(DisplayOrder(), at);
        if (!car || !isRaceCar(*car))
            continue;
        if (filter.passesClass(car->ClassName))
            ++place;
        else
            m_ofOtherClasses.push_back(car);
        if (!filter.passes(*car)) {
            isApart = true;
            continue;
        }
        first = first ? first : car;
        if (!isApart)
            place = qint32(car->Position); // a safety car may have one, too
        else
            m_apart[car] = before
                ? Standing{place, gapInList(*car, *before), gapInList(*car, *first), false, before,
                           first}
                : Standing{.place = place, .isFirst = true, .first = car};
        before = car;
    }
}

ListedCars::Standing ListedCars::of(const TCompetitorInfo &car) const
{
    const auto apart = m_apart.constFind(&car);
    if (apart != m_apart.cend())
        return *apart;
    // In a replay our car's record is a copy.
    return {rank(car, &TCompetitorInfo::Position),
            car.GapToAhead,
            car.GapToLeader,
            car.Position == 1,
            carAtPlace(DisplayOrder(), int(car.Position) - 1),
            carAtPlace(DisplayOrder(), 1)};
}

qint32 ListedCars::rank(qint32 amongAll, qint32 TCompetitorInfo::*ofOthers) const
{
    const auto isAhead = [=](const TCompetitorInfo *other) {
        return other->*ofOthers > 0 && other->*ofOthers < amongAll;
    };
    return amongAll - qint32(std::ranges::count_if(m_ofOtherClasses, isAhead));
}

qint32 ListedCars::projectedPlace(const TCompetitorInfo &car) const
{
    return rank(car.TrackProgressPosition,
                isRace(ShownSession()) ? &TCompetitorInfo::TrackProgressPosition
                                       : &TCompetitorInfo::Position);
}
