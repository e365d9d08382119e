#pragma once

#include <QStringList>

#include <vector>

/// Every timed lap of the session with its sections, as the lap-time CSV and the spreadsheet have
/// them. It shares nothing with the session, so a job can write it while the feed goes on.
struct LapTimesTable
{
    /// "Car", "Driver Name", "Lap", "LapTime" and "MPH"; the sections follow.
    static const QStringList LapTitles;
    static constexpr double KilometresPerMile = 1.609344;

    struct Lap
    {
        QString car, driver;
        int number;
        double seconds;
        double speed; ///< in the unit that is shown
        QString className = {};
        double raceSeconds = 0; ///< at its end; 0 = not told
    };

    /// A car of a classification, which tells no laps. 0 = not told.
    struct Result
    {
        QString car, driver, className;
        int place = 0, laps = 0;
        double seconds = 0, bestSeconds = 0;
    };

    std::vector<Result> results; ///< in place of laps, by place
    QStringList sections; ///< their names
    std::vector<Lap> laps; ///< car by car
    std::vector<qint32> sectionTimes; ///< lap by lap; 0 = none
    QStringList unknownTitles; ///< of columns in a file that nobody reads
    double unitsPerSecond = 1000;
    int timeDecimals = 3, speedDecimals = 3;

    double sectionSeconds(size_t lap, qsizetype section) const;
};

/// Basic: only the sections that count in the lap. With a number, of that car alone.
LapTimesTable lapTimesTable(bool basic, const QString &onlyCar = {});
/// Numbers have a decimal point, whatever the user's system writes.
QString lapTimesCsv(const LapTimesTable &table);
