#pragma once

#include <QStringList>

#include <vector>

/// The logs are too long to be read twice, so their readers go on behind the last row that they
/// know. These lists tell them of older rows that have changed. They only grow: a reader remembers
/// how long they were.

inline std::vector<qint64> CorrectedLapRows; ///< the IDX of each in SessionLog
inline QStringList
    RenumberedCars; ///< whose rows in SectionLog have moved to other laps, or are gone
