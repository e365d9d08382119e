#pragma once

#include "CarFilter.h"

#include <QHash>

/// The places and gaps of a list. One that shows all cars has those of the results. Where it leaves
/// cars out, whoever reads it sees only the others: gaps are those between them, and places those
/// among the listed classes. A car that merely lacks a check mark keeps its place.
class ListedCars
{
public:
    struct Standing
    {
        qint32 place = 0;
        QString gap; ///< to the car listed before this one
        QString difference; ///< to the first one
        bool isFirst = false; ///< it has neither
        const TCompetitorInfo *before = nullptr; ///< the car listed before this one
        const TCompetitorInfo *first = nullptr;
    };

    ListedCars() = default; ///< of a list of all cars
    explicit ListedCars(const CarFilter &filter);
    Standing of(const TCompetitorInfo &car) const;
    /// What a rank among all cars, 0 = none, is among the listed classes.
    qint32 rank(qint32 amongAll, qint32 TCompetitorInfo::*ofOthers) const;
    qint32 rank(const TCompetitorInfo &car, qint32 TCompetitorInfo::*rankOf) const
    {
        return rank(car.*rankOf, rankOf);
    }
    /// With its lap under way. Outside races all others stay where they are.
    qint32 projectedPlace(const TCompetitorInfo &car) const;

private:
    QHash<const TCompetitorInfo *, Standing> m_apart; ///< those with an unlisted car before them
    std::vector<const TCompetitorInfo *> m_ofOtherClasses; ///< than the listed ones
};
inline const ListedCars AllCars;
