#pragma once

#include "Chart.h"

#include <QHash>

class ChartRefreshContext;
struct TCompetitorInfo;

/// The gap on track at every line of every lap. A long race has a million of them, too many to read
/// at each refresh or even in one go: the points of the chart before are taken over as far as
/// their laps are the same, and each refresh adds a share of the rest.
class LineGaps
{
public:
    /// A refresh of any kind of chart begins; the chart had these series before.
    void beginRefresh(std::vector<ChartSeries> former);
    void fill(const ChartRefreshContext &context, const TCompetitorInfo &car, ChartSeries &series);
    bool isComplete() const { return m_isComplete; } ///< else another refresh has to follow

private:
    struct Lap
    {
        size_t print; ///< of all that its points depend on
        size_t firstPoint;
    };
    struct Car
    {
        size_t series = 0;
        std::vector<Lap> laps; ///< from lap 1 on
    };

    std::vector<ChartSeries> m_former;
    /// In the former chart, and in this one. Another car in the same place has other laps.
    QHash<const TCompetitorInfo *, Car> m_known, m_filled;
    qint64 m_revision = 0;
    qint64 m_linesLeft = 0;
    bool m_isComplete = true;
};
