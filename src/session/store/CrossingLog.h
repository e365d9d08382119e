#pragma once

#include "CompetitorRecords.h"
#include "Database.h"

#include <QHash>

#include <optional>

/// Writes the crossings in memory that LineCrossingLog lacks. A day has a million of them, so it
/// goes in steps, between which the feed has to wait.
class CrossingLogWriter
{
public:
    bool step(); ///< works for some 20 ms; false when all are written

private:
    void readNextRow(const TCompetitorInfo &car);
    void saveLap(const TCompetitorInfo &car, int index);

    bool m_isNewLog = false; ///< it had no rows before
    int m_car = 0;
    int m_lap = -1; ///< of that car; -1 while its stored rows are being read
    std::optional<Query> m_stored;
    /// By time line and elapsed time. Before the start there is none: then by the time of day,
    /// below 0. Those that are to be completed; 0 = whole.
    QHash<std::pair<PooledText, qint64>, qint64> m_rows;
};
