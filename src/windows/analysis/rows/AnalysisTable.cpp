#include "AnalysisTable.h"

#include "LapStatistics.h"

namespace {

/// Of equal times the one that was set first is the better one.
template <class Time, class Elapsed>
std::vector<AnalysisRow *> byTime(std::vector<AnalysisRow> &rows, Time time, Elapsed elapsed)
{
    std::vector<AnalysisRow *> order;
    order.reserve(rows.size());
    for (AnalysisRow &row : rows)
        order.push_back(&row);
    std::ranges::sort(order, {}, [&](const AnalysisRow *row) {
        return std::tuple<bool, qint64, qint64, QStringView, QStringView>(
            time(*row) == 0, time(*row), elapsed(*row), row->number, row->driver);
    });
    return order;
}

} // namespace

void AnalysisTable::rankSections()
{
    sectionReferences.assign(size_t(TrackRecord.Sections.size()), 0);
    for (size_t index = 0; index < sectionReferences.size(); ++index) {
        const auto time = [index](const AnalysisRow &row) { return row.sections[index].time; };
        const auto elapsed = [index](const AnalysisRow &row) {
            return row.sections[index].elapsed;
        };
        int rank = 0;
        for (AnalysisRow *row : byTime(rows, time, elapsed)) {
            if (time(*row) == 0)
                break;
            row->sections[index].rank = ++rank;
            if (rank == 1)
                sectionReferences[index] = time(*row);
        }
    }
}

void AnalysisTable::rankLaps()
{
    lapReference = 0;
    int rank = 0;
    for (AnalysisRow *row :
         byTime(rows, std::mem_fn(&AnalysisRow::lapTime), std::mem_fn(&AnalysisRow::elapsed))) {
        row->rank = ++rank;
        if (rank == 1)
            lapReference = row->lapTime;
    }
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

qint64 sectionTime(const TLapTimes &lap, int section)
{
    return lap.SectionTimes.has(section) ? timeOrNone(lap.SectionTimes[section].SectionTime) : 0;
}

bool isCompetitor(const QString &number)
{
    return !number.startsWith(u'P') && !number.startsWith(u"UN");
}

AnalysisRow rowOfCar(const TCompetitorInfo &car, bool placeInClass)
{
    AnalysisRow row;
    row.rank = placeInClass && car.ClassPosition > 0 ? car.ClassPosition : car.Position;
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
