#pragma once

#include "CompetitorRecords.h"
#include "GridColors.h"
#include "LiveCells.h"

#include <array>

/// What the menus say about the best splits.
struct SplitsOptions
{
    LiveOptions::Reference reference = LiveOptions::OwnBestLap; ///< of the live split
    bool vsSessionOptimal = false; ///< not the leader's own best sections
    bool asDifferences = true; ///< the team car's times
    bool withLossShare = false;
    bool fltAsPercentage = false;
};

/// The cells of the best splits: the laps that the team works against, and its own car against
/// them. Made for a refresh.
class BestSplits
{
public:
    enum Row { Title, Optimal, TeamOptimal, OptimalRank, Best, TeamBest, BestRank, Live, RowCount };
    using Cells = std::array<CellView, RowCount>;

    BestSplits(const SplitsOptions &options, const GridOptions &grid);

    /// Below a column of the live sections.
    Cells column(const LiveColumn &column) const;
    static QString title(const LiveColumn &column);

private:
    /// Times of a section or of the whole lap, 0 for none.
    struct Times
    {
        qint64 optimal = 0, best = 0; ///< to be beaten
        qint64 teamOptimal = 0, teamBest = 0, live = 0;
        double miles = 0; ///< above 0: shown as speeds
    };

    void findLaps();
    qint64 liveSplit(int section) const;
    void writeTimes(Cells &cells, const Times &times) const;
    void writeSection(Cells &cells, const LiveColumn &column) const;
    void writeOrigin(Cells &cells, const LiveColumn &column) const;
    void writeLap(Cells &cells, const LiveColumn &column) const;
    void writeNames(Cells &cells) const;
    void writeNumbers(Cells &cells, const LiveColumn &column) const;
    void writeComparison(Cells &cells, const LiveColumn &column) const;
    QString rank(int rank, qint64 loss, qint64 lapLoss) const;

    const SplitsOptions &m_options;
    const TCompetitorInfo &m_team; ///< an empty record when there is none
    const TCompetitorInfo *m_reference = nullptr;
    const TLapTimes *m_optimal;
    const TLapTimes *m_best;
    TLapTimes m_optimalDelta; ///< the team car's lap minus that one
    TLapTimes m_bestDelta;
    std::array<RowLook, RowCount> m_looks;
};
