#include "ShadowCar.h"

#include "CarFigures.h"
#include "LapStatistics.h"
#include "Rivals.h"
#include "Road.h"
#include "SectionTimes.h"
#include "ShownCars.h"
#include "TrackDistances.h"

SecondShadow SecondPostPitCar;

namespace {

/// Goes round the lap by the times of a reference lap.
class Walk
{
public:
    explicit Walk(const TLapTimes &reference) : m_reference(reference) {}

    double timeIn(int section) const { return sectionTime(m_reference, section); }

    /// Where a car was so long before it was here; where it will be, for a negative time.
    std::optional<double> back(int section, double distance, double time) const
    {
        const double lap = lapMetres();
        double way = distance - m_sections[section].StartDistance;
        way += way < -1 ? lap : 0;
        double spent = metres(section) > 0 ? way / metres(section) * timeIn(section) - time : 0;
        // The time may be anything that was typed.
        for (int steps = 0; spent < 0 || spent > timeIn(section); ++steps) {
            const int next = neighbour(section, spent < 0 ? -1 : 1);
            if (next < 0 || steps > 10 * m_sections.size())
                return std::nullopt;
            spent += spent < 0 ? timeIn(next) : -timeIn(section);
            section = next;
        }
        const double found =
            m_sections[section].StartDistance + metres(section) * spent / timeIn(section);
        return found > lap ? found - lap : found;
    }

private:
    double metres(int section) const { return m_sections[section].Length * MetresPerMile; }

    /// The section of the lap that joins this one in that direction, -1 = none.
    int neighbour(int section, int direction) const
    {
        const int count = m_sections.size();
        const TSectionData &from = m_sections[section];
        for (int step = 1; step <= count; ++step) {
            const int index = (section + direction * step + count) % count;
            const TSectionData &other = m_sections[index];
            const bool joins =
                direction < 0 ? other.EndLine == from.StartLine : other.StartLine == from.EndLine;
            if (joins && other.FromFeed && other.SectionType.contains(u'S') && timeIn(index) > 0)
                return index;
        }
        return -1;
    }

    const TLapTimes &m_reference;
    const DynArray<TSectionData> &m_sections = TrackRecord.Sections;
};

/// From where the car is now.
std::optional<RejoinRange> wayBack(const TCompetitorInfo &car, double time, qint64 range)
{
    const bool isGreen = isFlag(ShownSession().TrackStatus, u"G");
    const int section = car.Location.CurrentSectionIndex;
    // Early in a run the car's own lap has gaps.
    for (const Walk &walk :
         {Walk(isGreen ? car.GreenReferenceLap : CautionLap), Walk(DefaultLap)}) {
        if (!TrackRecord.Sections.has(section) || walk.timeIn(section) <= 0)
            continue;
        const auto back = [&](qint64 more) {
            return walk.back(section, car.Location.LineDistance, time + double(more));
        };
        const auto from = back(std::max<qint64>(range, 0)), to = back(std::min<qint64>(range, 0));
        if (from && to)
            return RejoinRange{*from, *to};
    }
    return std::nullopt;
}

} // namespace

std::optional<RejoinRange> rejoinRange(const TCompetitorInfo &car, qint64 time, qint64 range)
{
    if (!isFlag(ShownSession().TrackStatus, u"GY") || !isActive(car)
        || !TrackRecord.Sections.has(car.Location.CurrentSectionIndex))
        return std::nullopt;
    const double loss = double(time) + (time >= 0 ? refuellingSeconds(car) * unitsPerSecond() : 0);
    std::vector<const TCompetitorInfo *> others;
    for (const TCompetitorInfo &other : DisplayCompetitors())
        if (isActive(other) && other.Number != car.Number)
            others.push_back(&other);
    // Behind whoever comes by last, which is where the other windows show it.
    const Rejoin place = placeAfterStop(car, qint64(loss), others);
    const auto way = wayBack(*place.ahead, double(place.gap), range);
    return way ? way : wayBack(car, loss, range);
}

const TCompetitorInfo *SecondShadow::competitor() const
{
    const TCompetitorInfo *leader = nullptr;
    if (car == u"P1")
        leader = leaderOf(DisplayOrder());
    else if (car == u"CP1" && !TeamCarRecord().Number.isEmpty())
        leader = leaderFor(TeamCarRecord(), true);
    return leader ? leader : shownCar(car);
}
