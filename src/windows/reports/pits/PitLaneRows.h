#pragma once

#include "CompetitorRecords.h"

#include <functional>
#include <optional>
#include <vector>

/// Who is in the pit lane, for how long, and when he may leave his box.

struct PitLaneRow
{
    const TCompetitorInfo *car;
    bool isInLane; ///< else the row tells of its last stop
    const TSectionTimes *stop = nullptr; ///< null for a car that wasn't seen coming in
    // Time units
    std::optional<qint64> in; ///< elapsed time
    std::optional<qint64> time; ///< in the lane, so far
    std::optional<qint64> gap; ///< of a car in the lane: it came in so much after the one before
    std::optional<qint64> countDown; ///< until it may leave its box; 0 from then on
};

struct PitLaneOptions
{
    bool withLastStops = true; ///< of the cars that are out again, below the others
    bool byPitIn = false; ///< else by position
    std::function<bool(const TCompetitorInfo &)> shows;
};
std::vector<PitLaneRow> pitLaneRows(const PitLaneOptions &options);

const QStringList &pitLaneTitles();
/// Empty under a title that is none of these. The first row has the number 1.
QString pitLaneText(const QString &title, const PitLaneRow &row, int number);
