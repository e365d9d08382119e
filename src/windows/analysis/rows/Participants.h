#pragma once

#include "CarFilter.h"
#include "DriverBests.h"
#include "DriverRatings.h"

/// Which cars and drivers an analysis is about.
struct Participants
{
    CarFilter cars;
    bool byDriver = false;
    std::function<bool(const QString &rating)> showsRating = [](const QString &) { return true; };
    DriverRatings ratings = {};

    /// Those that have completed a lap.
    std::vector<const TCompetitorInfo *> runningCars() const;
    /// A row for each of the car's drivers whose rating is shown, with the best lap and sections.
    std::vector<AnalysisRow> driverRows(const TCompetitorInfo &car, const DriverBests &bests) const;
};
