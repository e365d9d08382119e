#include "LapLeaders.h"

#include "ChartRefreshContext.h"

#include <QHash>

LapLeaders::LapLeaders(int classIndex) : m_leaders(1)
{
    const bool ofClass = ClassList.has(classIndex);
    QHash<PooledText, const TCompetitorInfo *> cars;
    int lastLap = 0;
    for (const TCompetitorInfo &car : DisplayCompetitors()) {
        if (car.Number.isEmpty() || (ofClass && car.ClassIndex != classIndex))
            continue;
        cars.insert(PooledText(car.Number), &car);
        lastLap = std::max(lastLap, car.Laps);
    }

    for (int number = 1; number <= lastLap && LapChart.has(number); ++number) {
        const DynArray<TLapInfo> &places = LapChart[number];
        const int end = ofClass ? places.size() : std::min(2, places.size());
        const TCompetitorInfo *first = nullptr;
        for (int place = 1; place < end && !first; ++place)
            first = cars.value(places[place].Number);
        const TLapTimes *lap = first ? lapOf(*first, number) : nullptr;
        m_leaders.push_back(lap && lap->ElapsedTime > 0 ? first : nullptr);
    }
    while (m_leaders.size() > 1 && !m_leaders.back())
        m_leaders.pop_back();

    m_times.resize(m_leaders.size());
    qint64 time = std::numeric_limits<qint64>::max();
    for (int number = this->lastLap(); number > 0; --number) {
        if (const TLapTimes *leading = lap(number))
            time = std::min(time, leading->ElapsedTime);
        m_times[size_t(number)] = time;
    }
}

const TCompetitorInfo *LapLeaders::car(qint64 lap) const
{
    return lap >= 0 && lap <= lastLap() ? m_leaders[size_t(lap)] : nullptr;
}

const TLapTimes *LapLeaders::lap(qint64 number) const
{
    const TCompetitorInfo *leader = car(number);
    return leader ? &leader->LapList[number] : nullptr;
}

int LapLeaders::lapAt(qint64 elapsed, int lap) const
{
    const int passed = int(std::ranges::upper_bound(m_times, elapsed) - m_times.begin()) - 1;
    return passed > 0 ? passed : lap;
}
