#include "SplitRows.h"

#include "SectionBests.h"
#include "ShownCars.h"
#include "StoredTimes.h"
#include "Track.h"

#include <numeric>

using enum SplitOptions::Mode;

namespace {

/// 0 while one of the sections that count has no time.
qint64 theoreticalLap(const AnalysisRow &row)
{
    qint64 sum = 0;
    for (int index = 0; index < int(row.sections.size()); ++index) {
        if (!CountsInLap(index))
            continue;
        if (row.section(index).time == 0)
            return 0;
        sum += row.section(index).time;
    }
    return sum;
}

QString teamText(const TCompetitorInfo &car)
{
    if (car.TeamDrivers.size() < 2)
        return fullName(car);
    QStringList names;
    for (const TTeamDriver &driver : car.TeamDrivers)
        names += driver.Name;
    return names.join(u'/');
}

std::vector<AnalysisRow> storedRows(const Participants &who, const SplitOptions &options)
{
    std::vector<AnalysisRow> rows = storedTimes().entries(who.cars, who.byDriver);
    const double count = options.mode == Average ? options.averageCount : 0;
    for (AnalysisRow &row : rows) {
        storedTimes().takeSections(row, {.count = count, .byDriver = who.byDriver});
        row.rating = who.ratings.of(row.driver);
        if (const TCompetitorInfo *car = shownCar(row.number); car && row.driver.isEmpty())
            row.driver = teamText(*car);
    }
    return rows;
}

std::vector<AnalysisRow> rowsOfDrivers(const Participants &who, DriverBests &bests)
{
    const std::vector<const TCompetitorInfo *> cars = who.runningCars();
    std::vector<int> all(size_t(TrackRecord.Sections.size()));
    std::iota(all.begin(), all.end(), 0);
    bests.update(cars, {.sections = all});
    std::vector<AnalysisRow> rows;
    for (const TCompetitorInfo *car : cars)
        std::ranges::move(who.driverRows(*car, bests), std::back_inserter(rows));
    return rows;
}

std::vector<AnalysisRow> rowsOfCars(const Participants &who, const SplitOptions &options)
{
    std::vector<AnalysisRow> rows;
    for (const TCompetitorInfo *car : who.runningCars()) {
        AnalysisRow &row = rows.emplace_back(rowOfCar(*car, who.listed));
        row.driver = driverText(*car);
        row.fastestLap = timeOrNone(car->BestLapTime);
        if (const auto lap = options.lapOfCars(false)) {
            row.lapTime = timeOrNone((car->*lap).LapTime);
            row.sections = sectionValues(car->*lap);
        } else {
            storedTimes().takeSections(row,
                                       {.count = options.averageCount,
                                        .needsLap = false,
                                        .session = PooledText(ShownSession().SessionCode)});
        }
    }
    return rows;
}

/// The comparison stays empty where the reference has no time.
void compareWith(AnalysisTable &table, const std::vector<SectionValue> &sections)
{
    std::ranges::transform(sections, table.sectionReferences.begin(), &SectionValue::time);
}

/// A car to compare with needs no row of its own.
void compareCars(AnalysisTable &table, const Participants &who, const SplitOptions &options)
{
    const TCompetitorInfo *other = nullptr;
    if (options.reference == SplitOptions::Reference::Leader)
        other = who.cars.leaderOf(DisplayOrder());
    else if (options.reference == SplitOptions::Reference::Car)
        other = shownCar(options.compareCar);
    if (!other) {
        // Of the listed cars, as the references of the sections.
        table.lapReference =
            optimalTimeOf([&](const TCompetitorInfo &car) { return who.cars.passes(car); });
        return;
    }
    const TLapTimes &reference = other->*options.lapOfCars(false);
    table.lapReference = timeOrNone(reference.LapTime);
    compareWith(table, sectionValues(reference));
}

/// Without a row of the chosen car there is nothing to compare with: it may be of another class.
void compareRows(AnalysisTable &table, const SplitOptions &options)
{
    using enum SplitOptions::Reference;
    for (AnalysisRow &row : table.rows)
        row.lapTime = theoreticalLap(row);
    table.rankLaps();
    const AnalysisRow none{.sections = std::vector<SectionValue>(table.sectionReferences.size())};
    const AnalysisRow *other = nullptr;
    if (options.reference == Leader && table.lapReference > 0) {
        other = &*std::ranges::find(table.rows, 1, &AnalysisRow::rank);
    } else if (options.reference == Car && shownCar(options.compareCar)) {
        other = table.rowOf(options.compareCar);
        other = other ? other : &none;
    }
    if (!other)
        return;
    table.lapReference = other->lapTime;
    compareWith(table, other->sections);
}

} // namespace

bool SplitOptions::readsDatabase(bool byDriver) const
{
    return useDatabase || (mode == Average && !byDriver);
}

TLapTimes TCompetitorInfo::*SplitOptions::lapOfCars(bool byDriver) const
{
    if (byDriver || readsDatabase(byDriver))
        return nullptr;
    return mode == RollingLap ? &TCompetitorInfo::BestRollingLapRecord
                              : &TCompetitorInfo::OptimalLap;
}

AnalysisTable splitTable(const Participants &who, const SplitOptions &options, DriverBests &bests)
{
    AnalysisTable table;
    table.rows = options.useDatabase ? storedRows(who, options)
        : who.byDriver               ? rowsOfDrivers(who, bests)
                                     : rowsOfCars(who, options);
    table.rankSections();
    if (options.lapOfCars(who.byDriver))
        compareCars(table, who, options);
    else
        compareRows(table, options);
    return table;
}
