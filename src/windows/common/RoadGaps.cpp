#include "RoadGaps.h"

#include "Vocabulary.h"

qint64 RoadGaps::add(const TCompetitorInfo &car)
{
    const qint64 last = m_places.empty() ? -car.GapOnTrack : m_places.back().behind;
    // Who is further ahead in the round has been in the pits since, and is behind this car now.
    const qint64 halfLap = (HasTime(car.LastLapTime) ? car.LastLapTime : NoLapTime()) / 2;
    const auto prior = std::find_if(m_places.rbegin(), m_places.rend(), [&](const Place &place) {
        return place.number == car.PriorCar && last - place.behind < halfLap;
    });
    const bool isKnown = !car.PriorCar.isEmpty() && prior != m_places.rend();
    const qint64 start = isKnown ? prior->behind : last;
    if (!isKnown)
        m_places.push_back({car.PriorCar, start});
    m_places.push_back({car.Number, std::max<qint64>(0, start + car.GapOnTrack)});
    return m_places.back().behind;
}
