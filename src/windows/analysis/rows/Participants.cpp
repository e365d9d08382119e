#include "Participants.h"

std::vector<const TCompetitorInfo *> Participants::runningCars() const
{
    std::vector<const TCompetitorInfo *> running;
    for (const TCompetitorInfo &car : DisplayCompetitors()) {
        if (hasRunLaps(car) && (byDriver || car.Position > 0) && cars.passes(car))
            running.push_back(&car);
    }
    return running;
}

std::vector<AnalysisRow> Participants::driverRows(const TCompetitorInfo &car,
                                                  const DriverBests &bests) const
{
    std::vector<AnalysisRow> rows;
    for (DriverBests::Bests &ofDriver : bests.of(car)) {
        AnalysisRow row = rowOfCar(car, cars);
        row.driver = ofDriver.driver;
        row.rating = ratings.of(row.driver);
        row.lap = ofDriver.lap;
        row.lapTime = row.fastestLap = ofDriver.lapTime;
        row.sections = std::move(ofDriver.sections);
        if (showsRating(row.rating))
            rows.push_back(std::move(row));
    }
    return rows;
}
