#include "LineGaps.h"

#include "ChartRefreshContext.h"
#include "LapCharts.h"

namespace {

constexpr int LinesPerRefresh = 150'000;

size_t printOf(const ChartRefreshContext &context, const TLapTimes &lap)
{
    return qHashMulti(0, lap.LapTime, lap.ElapsedTime, lap.TOD, lap.LeaderLap,
                      context.pointColor(lap), quintptr(lap.Crossings.begin()),
                      int(context.options.xAxis), TrackRecord.TimeLines.size(),
                      context.session.TimeUnitFactor);
}

void addPoints(const ChartRefreshContext &context, const TLapTimes &lap, ChartSeries &series)
{
    std::vector<ChartPoint> &points = series.points;
    const int lines = TrackRecord.TimeLines.size();
    const Color color = context.pointColor(lap);
    const size_t first = points.size();
    for (int line = 0; line < std::min(lines, lap.Crossings.size()); ++line) {
        if (const TCrossingInfo &crossing = lap.Crossings[line];
            crossing.GapOnTrack > 0 && isGapOnRoad(crossing.GapOnTrack, lap))
            points.push_back({context.xAt(lap.LeaderLap + double(line) / (lines - 1),
                                          {crossing.TOD, crossing.ElapsedTime}),
                              context.seconds(crossing.GapOnTrack), color});
    }
    // The lines of the pit lane stand behind those of the track, whenever they are crossed.
    const std::span added = std::span(points).subspan(first);
    if (!std::ranges::is_sorted(added, {}, &ChartPoint::x))
        std::ranges::sort(added, {}, &ChartPoint::x);
    if (!added.empty())
        added.front().startsAnew = std::exchange(series.isInterrupted, false);
}

} // namespace

void LineGaps::beginRefresh(std::vector<ChartSeries> former)
{
    m_former = std::move(former);
    m_known = std::exchange(m_filled, {});
    if (LapChangedSince(-1, std::exchange(m_revision, LapRevision())))
        m_known.clear();
    m_linesLeft = LinesPerRefresh;
    m_isComplete = true;
}

void LineGaps::fill(const ChartRefreshContext &context, const TCompetitorInfo &car,
                    ChartSeries &series)
{
    constexpr size_t UnsettledLaps = 2; // a crossing may be told late
    const std::span<const TLapTimes> laps = lapsOf(car);
    const int lines = TrackRecord.TimeLines.size();
    std::vector<ChartPoint> &points = series.points;
    Car known = m_known.take(&car);
    if (known.laps.empty())
        points.reserve(laps.size() * size_t(lines));
    else
        points = std::move(m_former[known.series].points);

    size_t same = 0;
    while (same < known.laps.size() && same + UnsettledLaps + 1 < laps.size()
           && known.laps[same].print == printOf(context, laps[same + 1]))
        ++same;
    if (same < known.laps.size())
        points.resize(known.laps[same].firstPoint);
    known.laps.resize(same);
    // The laps without a point had left it to the next one.
    for (size_t lap = same; lap > 0 && known.laps[lap - 1].firstPoint == points.size(); --lap)
        series.isInterrupted |= followsUnseenLap(laps, int(lap));

    for (size_t number = same + 1; number < laps.size(); ++number) {
        // Only settled laps count against the share, so every refresh gets further.
        if (number + UnsettledLaps < laps.size() && (m_linesLeft -= lines) < 0) {
            m_isComplete = false;
            break;
        }
        known.laps.push_back({printOf(context, laps[number]), points.size()});
        series.isInterrupted |= followsUnseenLap(laps, int(number));
        addPoints(context, laps[number], series);
    }
    known.series = size_t(&series - context.chart.series.data());
    m_filled.insert(&car, std::move(known));
}
