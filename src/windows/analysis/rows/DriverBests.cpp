#include "DriverBests.h"

#include "SectionBests.h"
#include "StruckLaps.h"
#include "Vocabulary.h"

#include <QDeadlineTimer>

namespace {

constexpr int MillisecondsPerStep = 25;
constexpr int FewLaps = 100;

/// With lap 0.
int completedLaps(const TCompetitorInfo &car)
{
    return std::min(car.Laps + 1, car.LapList.size());
}

} // namespace

DriverBests::SeenLap DriverBests::SeenLap::of(const TLapTimes &lap)
{
    return {lap.LapTime, lap.Driver, lap.LapStatus, lap.Struck, lap.MinGapOnStraights};
}

void DriverBests::update(const std::vector<const TCompetitorInfo *> &cars, const Rule &rule)
{
    if (!m_watch.look() || rule != m_rule || m_sectionCount != TrackRecord.Sections.size())
        clear();
    m_rule = rule;
    m_sectionCount = TrackRecord.Sections.size();
    // Cars that are not asked for would miss their corrections.
    QHash<QString, Car> former = std::exchange(m_cars, {});
    const QDeadlineTimer step(MillisecondsPerStep);
    m_isUnfinished = false;
    for (const TCompetitorInfo *car : cars) {
        Car &kept = m_cars[car->Number] = former.take(car->Number);
        if (!stands(kept, *car))
            kept = {};
        const bool isFarBehind = completedLaps(*car) - int(kept.laps.size()) > FewLaps;
        if (isFarBehind && step.hasExpired())
            m_isUnfinished = true;
        else
            goOn(kept, *car);
    }
}

/// Among the best laps.
bool DriverBests::counts(const TCompetitorInfo &car, int number) const
{
    const TLapTimes &lap = car.LapList[number];
    if (m_rule.withoutTows)
        return IsValidLap(car, number) && mayBeBest(lap, car);
    return m_rule.withStruckLaps ? HasTime(lap.LapTime) : mayBeBest(lap, car);
}

bool DriverBests::stands(const Car &kept, const TCompetitorInfo &car) const
{
    const int seen = int(kept.laps.size());
    const auto differs = [&](int lap) {
        return kept.laps[size_t(lap)] != SeenLap::of(car.LapList[lap]);
    };
    // A way out of the pits is known to be one when the first whole lap has followed.
    const auto isNone = [&](const Bests &bests) {
        return bests.lap > 0 && !counts(car, bests.lap);
    };
    return seen <= completedLaps(car) && !m_watch.anyLap(seen, differs)
        && std::ranges::none_of(kept.drivers, isNone);
}

std::vector<DriverBests::Bests> DriverBests::of(const TCompetitorInfo &car) const
{
    const auto kept = m_cars.constFind(car.Number);
    return kept == m_cars.constEnd() ? std::vector<Bests>() : kept->drivers;
}

/// To take a lap once more does no harm, so the latest ones are, with what has come of them since.
void DriverBests::goOn(Car &kept, const TCompetitorInfo &car) const
{
    const TLapTimesArray &laps = car.LapList;
    const int completed = completedLaps(car);
    const int seen = int(kept.laps.size());
    const int first = std::max(m_rule.withUntimedLaps ? 0 : 1, seen - LapWatch::UnsettledLaps);
    const int end = m_rule.withUntimedLaps && !ReplayState.Active ? laps.size() : completed;
    for (int lap = first; lap < end; ++lap)
        take(kept, car, lap);
    for (int lap = seen; lap < completed; ++lap)
        kept.laps.push_back(SeenLap::of(laps[lap]));
}

void DriverBests::take(Car &kept, const TCompetitorInfo &car, int number) const
{
    const TLapTimes &lap = car.LapList[number];
    const PooledText driver = m_rule.byDriver ? lap.Driver : PooledText();
    if ((IsStruck(lap) && !m_rule.withStruckLaps)
        || (m_rule.byDriver && QStringView(driver.text()).trimmed().isEmpty()))
        return;
    const auto known = std::ranges::find(kept.drivers, driver, &Bests::driver);
    Bests &bests = known != kept.drivers.end()
        ? *known
        : kept.drivers.emplace_back(
            Bests{driver, 0, 0, std::vector<SectionValue>(size_t(m_sectionCount))});
    if (number > 0 && counts(car, number) && (bests.lapTime == 0 || lap.LapTime < bests.lapTime)) {
        bests.lap = number;
        bests.lapTime = lap.LapTime;
    }
    const bool takesAll = m_rule.withStruckLaps;
    if (!takesAll && !givesSectionBests(car, number))
        return;
    for (const int index : m_rule.sections) {
        if (!lap.SectionTimes.has(index))
            continue;
        const TSectionTimes &section = lap.SectionTimes[index];
        SectionValue &best = bests.sections[size_t(index)];
        if ((best.time == 0 || section.SectionTime < best.time)
            && (takesAll ? HasTime(section.SectionTime) : mayBeBest(section, index)))
            best = {section.SectionTime, number, section.ElapsedTime, section.TOD};
    }
}
