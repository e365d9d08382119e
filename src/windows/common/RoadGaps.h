#pragma once

#include "CompetitorRecords.h"

#include <vector>

/// Adds up the gaps on the road, from one car on back to those behind it. Each car was measured
/// behind another one at its latest line. Since then, others may have come out of the pits in
/// between, or that one may have gone in; and a car that stands somewhere still has its last gap.
class RoadGaps
{
public:
    /// The next car in the order of the road: how far it is behind the first one, which has 0.
    qint64 add(const TCompetitorInfo &car);

private:
    struct Place
    {
        QString number;
        qint64 behind;
    };
    std::vector<Place> m_places;
};
