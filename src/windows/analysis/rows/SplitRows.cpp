#include "SplitRows.h"

#include "Rivals.h"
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

StoredTimes::Wanted storedSections(const SplitOptions &options, bool byDriver)
{
    const double count = options.mode == Average ? options.averageCount : 0;
    if (options.useDatabase)
        return {.count = count, .byDriver = byDriver};
    return {.count = count, .needsLap = false, .session = PooledText(ShownSession().SessionCode)};
}

std::vector<AnalysisRow> storedRows(const Participants &who, const SplitOptions &options)
{
    std::vector<AnalysisRow> rows = storedTimes().entries(who.cars, who.byDriver);
    for (AnalysisRow &row : rows) {
        storedTimes().takeSections(row, storedSections(options, who.byDriver));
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
        AnalysisRow &row = rows.emplace_back(rowOfCar(*car, who.cars));
        row.driver = driverText(*car);
        row.fastestLap = timeOrNone(car->BestLapTime);
        if (const auto lap = options.lapOfCars(false)) {
            row.lapTime = timeOrNone((car->*lap).LapTime);
            row.sections = sectionValues(car->*lap);
        } else {
            storedTimes().takeSections(row, storedSections(options, false));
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
        other = firstCar(DisplayOrder(), [&](const TCompetitorInfo &car) {
            return who.cars.passesClass(car.ClassName);
        });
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

/// The chosen car may be of another class. Then its drivers aren't among the rows.
void compareRows(AnalysisTable &table, const SplitOptions &options, bool byDriver)
{
    using enum SplitOptions::Reference;
    for (AnalysisRow &row : table.rows)
        row.lapTime = theoreticalLap(row);
    table.rankLaps();
    AnalysisRow unlisted{.number = options.compareCar,
                         .sections = std::vector<SectionValue>(table.sectionReferences.size())};
    const AnalysisRow *other = nullptr;
    if (options.reference == Leader && table.lapReference > 0) {
        other = &*std::ranges::find(table.rows, 1, &AnalysisRow::rank);
    } else if (options.reference == Car && shownCar(options.compareCar)) {
        other = table.rowOf(options.compareCar);
        if (!other && !byDriver) {
            storedTimes().takeSections(unlisted, storedSections(options, false));
            unlisted.lapTime = theoreticalLap(unlisted);
        }
        other = other ? other : &unlisted;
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
        compareRows(table, options, who.byDriver);
    return table;
}
