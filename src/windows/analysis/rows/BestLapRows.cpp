#include "BestLapRows.h"

#include "Derived.h"
#include "LapStatistics.h"
#include "Rivals.h"
#include "RunningOrders.h"
#include "StoredTimes.h"

namespace {

/// The fastest of the listed cars, or the leader of those of our class.
const TCompetitorInfo *referenceCar(const CarFilter &filter)
{
    const auto isListed = [&filter](const TCompetitorInfo &car) { return filter.passes(car); };
    const bool isRankedByMoreThanBestLap = isRace() || IsRankedBySeries();
    if (filter.excludeOtherClasses || !isRankedByMoreThanBestLap)
        return firstCar(DisplayOrder(), isListed);
    Ensure(Derived::BestTimes);
    return firstCar(BestTimeOrder, isListed);
}

int bestLapNumber(const TCompetitorInfo &car)
{
    return TowFilter ? car.BestValidLapNumber : FindBestLap(car);
}

void takeLap(AnalysisRow &row, const TLapTimes &lap)
{
    row.elapsed = lap.ElapsedTime;
    row.timeOfDay = lap.TOD;
    row.gapOnStraights = lap.MinGapOnStraights;
    row.sections = sectionValues(lap);
}

std::vector<const TCompetitorInfo *> placedCars(const CarFilter &filter)
{
    std::vector<const TCompetitorInfo *> cars;
    for (const TCompetitorInfo &car : DisplayCompetitors()) {
        if (isRaceCar(car) && car.Position > 0 && filter.passes(car))
            cars.push_back(&car);
    }
    return cars;
}

std::vector<AnalysisRow> rowsOfCars(const Participants &who)
{
    // Feeds tell only who drives now. Where cars change drivers, a lap from before the feed was
    // there may be another one's.
    const bool changeDrivers =
        std::ranges::any_of(DisplayCompetitors(),
                            [](const TCompetitorInfo &car) { return car.TeamDrivers.size() > 1; });
    std::vector<AnalysisRow> rows;
    for (const TCompetitorInfo *car : placedCars(who.cars)) {
        const TLapTimes &lap = bestLapOf(*car);
        AnalysisRow &row = rows.emplace_back(rowOfCar(*car, who.cars));
        row.driver =
            (lap.Driver.isEmpty() && !changeDrivers ? car->Driver : lap.Driver.text()).trimmed();
        row.lap = bestLapNumber(*car);
        if (row.lap == 0 && !TowFilter) // driven before the feed was there
            row.lap = car->BestLapNumber;
        takeLap(row, lap);
        row.lapTime = bestTimeOf(*car);
    }
    return rows;
}

std::vector<AnalysisRow> rowsOfDrivers(const Participants &who, DriverBests &bests)
{
    const std::vector<const TCompetitorInfo *> cars = placedCars(who.cars);
    bests.update(cars, {.withoutTows = TowFilter});
    std::vector<AnalysisRow> rows;
    for (const TCompetitorInfo *car : cars) {
        for (AnalysisRow &row : who.driverRows(*car, bests)) {
            if (row.lap > 0)
                takeLap(row, car->LapList[row.lap]);
            rows.push_back(std::move(row));
        }
    }
    return rows;
}

std::vector<AnalysisRow> storedRows(const Participants &who)
{
    std::vector<AnalysisRow> rows = storedTimes().entries(who.cars, who.byDriver);
    for (AnalysisRow &row : rows) {
        storedTimes().takeBestLap(row, who.byDriver);
        row.rating = who.ratings.of(row.driver);
    }
    return rows;
}

} // namespace

const TLapTimes &bestLapOf(const TCompetitorInfo &car)
{
    static const TLapTimes none;
    // The car's own copy lacks the sections that came after the lap.
    const int number = bestLapNumber(car);
    return number > 0 && car.LapList.has(number) ? car.LapList[number] : none;
}

qint64 bestTimeOf(const TCompetitorInfo &car)
{
    const qint64 time = timeOrNone(bestLapOf(car).LapTime);
    return time > 0 || TowFilter ? time : timeOrNone(car.BestLapTime);
}

AnalysisTable bestLapTable(const Participants &who, const BestLapOptions &options,
                           DriverBests &bests)
{
    AnalysisTable table;
    table.rows = options.useDatabase ? storedRows(who)
        : who.byDriver               ? rowsOfDrivers(who, bests)
                                     : rowsOfCars(who);
    std::erase_if(table.rows, [](const AnalysisRow &row) { return row.lapTime == 0; });

    table.rankSections();
    const bool ranksByLap = options.useDatabase || who.byDriver || TowFilter;
    if (ranksByLap) // places go by other laps
        table.rankLaps();

    const TCompetitorInfo *car = ranksByLap ? nullptr : referenceCar(who.cars);
    std::vector<SectionValue> reference;
    if (car && bestTimeOf(*car) > 0) {
        table.lapReference = bestTimeOf(*car);
        reference = sectionValues(bestLapOf(*car));
    } else if (!table.rows.empty()) {
        const auto key = [](const AnalysisRow &row) { return std::pair(row.lapTime, row.elapsed); };
        const AnalysisRow &fastest = *std::ranges::min_element(table.rows, {}, key);
        table.lapReference = fastest.lapTime;
        reference = fastest.sections;
    }
    for (size_t index = 0; index < reference.size() && !options.versusBestSections; ++index) {
        if (const qint64 time = reference[index].time)
            table.sectionReferences[index] = time;
    }
    return table;
}
