#include "TrapRows.h"

#include "Registry.h"
#include "ShownTimes.h"

std::vector<int> speedTraps()
{
    const TTrackData &track = TrackRecord;
    std::vector<int> traps;
    for (const TSectionData &trap : track.TrapSections) {
        const int index = trap.Name.isEmpty() ? -1 : GetSectionIndex(trap.Name);
        if (index >= 0 && track.Sections[index].Length > 0)
            traps.push_back(index);
    }
    return traps;
}

double topSpeed(const AnalysisRow &row, const std::vector<int> &traps)
{
    double top = 0;
    for (const int trap : traps) {
        const double miles = TrackRecord.Sections[trap].Length;
        top = std::max(top, resultsSpeed(miles, row.section(trap).time, ShownSession()));
    }
    return top;
}

AnalysisTable trapTable(const Participants &who, bool withInvalidatedLaps, DriverBests &bests)
{
    const std::vector<const TCompetitorInfo *> cars = who.runningCars();
    if (who.byDriver || withInvalidatedLaps)
        bests.update(cars,
                     {.sections = speedTraps(),
                      .byDriver = who.byDriver,
                      .withStruckLaps = withInvalidatedLaps,
                      .withUntimedLaps = true});
    AnalysisTable table;
    for (const TCompetitorInfo *car : cars) {
        if (who.byDriver) {
            std::ranges::move(who.driverRows(*car, bests), std::back_inserter(table.rows));
            continue;
        }
        AnalysisRow &row = table.rows.emplace_back(rowOfCar(*car, who.cars));
        row.driver = driverText(*car);
        row.lapTime = timeOrNone(car->BestLapTime);
        if (!withInvalidatedLaps)
            row.sections = sectionValues(car->OptimalLap);
        else if (const std::vector<DriverBests::Bests> all = bests.of(*car); !all.empty())
            row.sections = all.front().sections;
    }
    table.rankSections();
    return table;
}
