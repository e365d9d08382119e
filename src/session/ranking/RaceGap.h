#pragma once

#include "CompetitorRecords.h"

#include <optional>

/// How far a car is behind one that leads it in a race, at the last lap that both have completed.
/// Every window tells gaps by this rule.
struct RaceGap
{
    qint32 laps = 0; ///< whole ones
    /// Less than a lap behind; none while nobody knows, as when the car was overtaken since then.
    std::optional<qint64> time;
};

RaceGap GapBehind(const TCompetitorInfo &Car, const TCompetitorInfo &Leading);
QString raceGapText(const RaceGap &gap, int decimals); ///< "2L" or "12.345"

/// How far a car is behind one that a list has before it: in a race as above, else between the
/// times that rank them. Empty when nobody knows.
QString gapInList(const TCompetitorInfo &car, const TCompetitorInfo &before);
