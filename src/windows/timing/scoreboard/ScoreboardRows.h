#pragma once

#include "CarFilter.h"
#include "ScoreboardFields.h"

#include <vector>

/// Which cars a scoreboard lists, and in which order.

/// Field codes, with " DESC" behind them for the largest first.
struct ScoreboardSort
{
    QString SortField = QStringLiteral("P");
    QString PreviousSortField; ///< decides among equals

    /// Sorts by a column; by the same one again, the other way round.
    void choose(const QString &title);
    bool isBy(const QString &title) const;
    bool descends() const;
};

using ScoreboardRows = std::vector<const TCompetitorInfo *>;

/// The entries that have a place and pass the filter, each once, in the order of the car list.
ScoreboardRows scoreboardEntries(const CarFilter &filter, const TSessionInfo &session);
/// Those from a place on (0 or less: all), sorted.
ScoreboardRows sortedRows(ScoreboardRows rows, int topRow, const ScoreboardSort &sort,
                          const ScoreboardContext &context);
/// The car that crossed the line last; null for none.
const TCompetitorInfo *lastToCross(const ScoreboardRows &rows);
