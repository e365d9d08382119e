#include "AnalysisTable.h"

#include "CarFilter.h"
#include "Derived.h"
#include "LapStatistics.h"

namespace {

struct Timed
{
    qint64 time, elapsed;
    AnalysisRow *row;

    /// Of equal times the one that was set first is the better one; none is the worst.
    bool operator<(const Timed &other) const
    {
        if (time != other.time)
            return other.time == 0 || (time != 0 && time < other.time);
        return std::tie(elapsed, row->number, row->driver)
            < std::tie(other.elapsed, other.row->number, other.row->driver);
    }
};

} // namespace

void AnalysisTable::rankSections()
{
    sectionReferences.assign(size_t(TrackRecord.Sections.size()), 0);
    std::vector<Timed> order;
    for (size_t index = 0; index < sectionReferences.size(); ++index) {
        order.clear();
        for (AnalysisRow &row : rows) {
            if (const SectionValue &value = row.sections[index]; value.time > 0)
                order.push_back({value.time, value.elapsed, &row});
        }
        std::sort(order.begin(), order.end());
        int rank = 0;
        for (const Timed &timed : order)
            timed.row->sections[index].rank = ++rank;
        sectionReferences[index] = order.empty() ? 0 : order.front().time;
    }
}

void AnalysisTable::rankLaps()
{
    std::vector<Timed> order;
    for (AnalysisRow &row : rows)
        order.push_back({row.lapTime, row.elapsed, &row});
    std::sort(order.begin(), order.end());
    int rank = 0;
    for (const Timed &timed : order)
        timed.row->rank = ++rank;
    lapReference = order.empty() ? 0 : order.front().time;
}

const AnalysisRow *AnalysisTable::rowOf(const QString &number) const
{
    const AnalysisRow *best = nullptr;
    for (const AnalysisRow &row : rows) {
        if (row.number == number && (!best || row.rank < best->rank))
            best = &row;
    }
    return best;
}

qint64 timeOrNone(qint64 time)
{
    return HasTime(time) ? time : 0;
}

SectionValue sectionValue(const TSectionTimes &section)
{
    if (!HasTime(section.SectionTime))
        return {};
    return {section.SectionTime, section.Lap, section.ElapsedTime, section.TOD};
}

std::vector<SectionValue> sectionValues(const TLapTimes &lap)
{
    std::vector<SectionValue> values(size_t(TrackRecord.Sections.size()));
    for (int index = 0; index < std::min(lap.SectionTimes.size(), int(values.size())); ++index)
        values[size_t(index)] = sectionValue(lap.SectionTimes[index]);
    return values;
}

bool hasRunLaps(const TCompetitorInfo &car)
{
    return isRaceCar(car) && car.Laps > 0;
}

AnalysisRow rowOfCar(const TCompetitorInfo &car, const CarFilter &filter)
{
    Ensure(Derived::ClassPositions);
    AnalysisRow row;
    row.rank = filter.placeOf(car);
    row.number = car.Number;
    row.className = car.ClassName;
    row.engine = car.Engine;
    row.sections.resize(size_t(TrackRecord.Sections.size()));
    return row;
}

QString driverText(const TCompetitorInfo &car)
{
    const bool needsBoth =
        car.LastName.isEmpty() || car.FirstName.contains(u'/') || car.LastName.contains(u'/');
    return needsBoth ? car.FirstName + u' ' + car.LastName : car.LastName;
}

QString fullName(const TCompetitorInfo &car)
{
    return (car.FirstName + u' ' + car.LastName).trimmed();
}
