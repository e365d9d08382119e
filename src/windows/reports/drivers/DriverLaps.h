#pragma once

#include "CompetitorRecords.h"
#include "LapWatch.h"

#include <QHash>

#include <optional>
#include <vector>

/// Drivers compared by the mean of their best laps. How many those are is a "count": above 1 a
/// number of laps, otherwise a share of the driver's laps, so that 1 is all of them. Only laps at
/// speed are in a mean.

struct DriverLaps
{
    int laps = 0;
    int greenLaps = 0;
    double best = 0; ///< seconds, as the means
    double meanA = 0; ///< 0 with fewer laps at speed than the count
    double meanB = 0;
};

/// Keeps the figures of a car's drivers until its laps change.
class DriverComparison
{
public:
    /// Before each round of questions, about the shown cars.
    void follow(double countA, double countB);
    /// None without a timed lap, or when both counts come to no lap.
    std::optional<DriverLaps> of(const QString &number, const QString &driver);

private:
    struct Lap
    {
        PooledText driver;
        qint64 time; ///< 0 = none that counts
        bool isGreen;
        bool isAtSpeed;

        bool operator==(const Lap &) const = default;
    };
    struct Car
    {
        std::vector<Lap> laps; ///< the completed ones, from lap 1
        qint64 bestLapTime = 0; ///< no lap that counts is shorter
        QHash<QString, std::optional<DriverLaps>> drivers;
    };
    void follow(Car &kept, const TCompetitorInfo &car) const;
    std::optional<DriverLaps> workOut(const std::vector<Lap> &laps, const PooledText &driver) const;

    QHash<QString, Car> m_cars; ///< by number
    LapWatch m_watch;
    double m_countA = 0;
    double m_countB = 0;
};

QString lapCountText(double count); ///< "3" or "50%"
/// "5" is five laps; "50%", "50." and "0.5" are half of them. False leaves the count alone.
bool readLapCount(QString text, double &count);

/// The numbers in "12,7" or "12,CLASS=GTD"; those of all cars for an empty text.
QStringList enteredCars(const QString &text);
