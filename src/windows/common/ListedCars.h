#pragma once

#include "CarFilter.h"

#include <QHash>

/// The gaps of a list, and who leads it. One that shows all cars has those of the results. Where it
/// leaves cars out, whoever reads it sees only the others: gaps are those between them. Places stay
/// as they are.
class ListedCars
{
public:
    struct Standing
    {
        QString gap; ///< to the car listed before this one
        QString difference; ///< to the first one
        bool isFirst = false; ///< it has neither
        const TCompetitorInfo *before = nullptr; ///< the car listed before this one
        const TCompetitorInfo *first = nullptr;
    };

    ListedCars() = default; ///< of a list of all cars
    explicit ListedCars(const CarFilter &filter);
    Standing of(const TCompetitorInfo &car) const;

private:
    QHash<const TCompetitorInfo *, Standing> m_apart; ///< those with an unlisted car before them
};
inline const ListedCars AllCars;
