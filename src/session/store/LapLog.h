#pragma once

#include "CompetitorRecords.h"

#include <QSet>

/// The rows of a lap and of its sections, for a session that has not come from a feed. A restore
/// and the analyses read them.
void insertLapRows(const TCompetitorInfo &car, int number);
qint64 insertLapRow(const TCompetitorInfo &car, int number); ///< the lap's alone
bool hasWeather(const TLapTimes &lap); ///< not every feed tells it
void storeLapWeather(qint64 row, const TLapTimes &lap);

/// The lap was struck, or counts again.
void storeLapStatus(const TCompetitorInfo &car, const TLapTimes &lap);

/// The laps from the first to the last have another driver, who is the same for all of them.
void storeDriver(const TCompetitorInfo &car, int first, int last);

/// Of the car's result, which no lap may write again.
void storeCarStatus(const TCompetitorInfo &car);

/// The user has taken the car's pit stop on that lap away.
void storeDeletedStop(const TCompetitorInfo &car, int lap);
/// The Status of the row that tells it.
inline constexpr QStringView DeletedStop = u"DELETED";

/// What a log has of a car: laps, and their sections.
using KnownRows = QSet<std::pair<qint64, PooledText>>;

/// Writes the laps in memory that the database lacks. A day has a million sections, so it goes in
/// steps, between which the feed has to wait.
class LapLogWriter
{
public:
    bool step(); ///< works for some 20 ms; false when all are written

private:
    void addMissingRows(const TCompetitorInfo &car, int lap) const;

    int m_car = 0;
    int m_lap = 0; ///< of that car
    bool m_isNewLog = false; ///< it had no rows before
    KnownRows m_laps, m_sections; ///< of that car
};
