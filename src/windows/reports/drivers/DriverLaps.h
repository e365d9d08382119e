#pragma once

#include "CompetitorRecords.h"

#include <optional>

/// Drivers compared by the mean of their best laps. How many those are is a "count": above 1 a
/// number of laps, otherwise a share of the driver's laps, so that 1 is all of them.

struct DriverLaps
{
    int laps = 0;
    int greenLaps = 0;
    double best = 0; ///< seconds, as the means
    double meanA = 0; ///< 0 with fewer timed laps than the count
    double meanB = 0;
};
/// None without a timed lap, or when both counts come to no lap.
std::optional<DriverLaps> driverLaps(const TCompetitorInfo &car, const QString &driver,
                                     double countA, double countB);

QString lapCountText(double count); ///< "3" or "50%"
/// "5" is five laps; "50%", "50." and "0.5" are half of them. False leaves the count alone.
bool readLapCount(QString text, double &count);

/// The numbers in "12,7" or "12,CLASS=GTD"; those of all cars for an empty text.
QStringList enteredCars(const QString &text);
