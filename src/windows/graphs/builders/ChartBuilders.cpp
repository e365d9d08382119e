#include "ChartBuilders.h"

#include "LapLeaders.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

#include <map>

namespace {

struct Builder
{
    void (*build)(ChartRefreshContext &);
    const char16_t *withoutCars = u"No cars selected.";
};

void buildLapTimes(ChartRefreshContext &context)
{
    if (context.options.xAxis == XAxis::LapsSincePit)
        BuildLapTimeVsLspChart(context);
    else
        BuildLapTimeChart(context);
}

void titleWeather(ChartRefreshContext &context)
{
    context.chart.title = u"Weather"_qs;
}

const Builder &builderOf(ChartKind kind)
{
    using enum ChartKind;
    static const std::map<ChartKind, Builder> builders = {
        {Gap, {BuildGapChart, u"Gap Analysis - no cars selected."}},
        {GapOnTrack, {BuildGapOnTrackChart, u"Gap On Track Analysis - no cars selected."}},
        {GapToLeader, {BuildGapToLeaderChart, u"Gap To Leader Analysis - no cars selected."}},
        {GapToClassLeader,
         {BuildGapToLeaderChart, u"Gap To Class Leader Analysis - no cars selected."}},
        {LapDiff, {BuildLapDiffChart, u"Lap Diff Analysis - no cars selected."}},
        {LapSections, {BuildLapSectionChart, u"Lap Analysis - no cars selected."}},
        {AverageLapTimes, {BuildAverageLapTimeChart}},
        {Tow, {BuildTowChart, u"Tow Analysis - no cars selected."}},
        {Section, {BuildSectionChart}},
        {LapTimes, {buildLapTimes, u"Lap Time Analysis - no cars selected."}},
        {P2PRemaining, {BuildP2PRemainingChart}},
        {P2PUsed, {BuildP2PUsedChart}},
        {P2PUsedPerSection, {BuildP2PUsedPerSectionChart}},
        {PassesPerSection, {BuildPassesPerSectionChart}},
        {PassesPerLap, {BuildPassesPerLapChart}},
        {Weather, {titleWeather, u"Weather"}},
    };
    return builders.at(kind);
}

/// A lap under caution colours the axis from the lap before it to the lap after it.
void addCautionBands(ChartRefreshContext &context)
{
    // Where the axis counts each car's own laps, the flag is that of our car's lap, or else of the
    // leader of its class. Times, and the laps of the gaps on the road, are the overall leaders'.
    const ChartKind kind = context.options.kind;
    const bool byTime = context.hasTimeAxis();
    const bool isOurs = !byTime && kind != ChartKind::GapOnTrack && kind != ChartKind::GapToLeader;
    ClassLapLeaders classLeaders;
    const LapLeaders &overall = classLeaders.of(-1);
    const LapLeaders &leaders = classLeaders.of(isOurs ? teamClass() : -1);
    const auto isUnderCaution = [&](int number) {
        const TLapTimes *lap = isOurs ? lapOf(TeamCarRecord(), number) : nullptr;
        if (!lap || lap->TrackStatus.isEmpty())
            lap = leaders.lap(number);
        return lap && isCautionLap(*lap);
    };
    const auto placeOf = [&](int number) -> std::optional<double> {
        if (!byTime)
            return std::max(number, 1);
        if (number == 0)
            return context.xAt(0, {});
        const TLapTimes *lap = leaders.lap(std::min(number, leaders.lastLap()));
        return lap ? std::optional(context.x(number, *lap)) : std::nullopt;
    };
    std::vector<AxisRange> &bands = context.chart.bands;
    for (int number = 1; number <= overall.lastLap(); ++number) {
        if (!isUnderCaution(number))
            continue;
        const std::optional<double> from = placeOf(number - 1), to = placeOf(number + 1);
        if (!from || !to)
            continue;
        if (!bands.empty() && bands.back().max >= *from)
            bands.back().max = *to;
        else
            bands.push_back({*from, *to});
    }
}

bool showsCautions(const ChartRefreshContext &context)
{
    const GraphOptions &options = context.options;
    const bool isByLap =
        !options.sorted && !options.excludeTow && options.xAxis != XAxis::LapsSincePit;
    return options.lapStatus && context.isRace() && (options.kind == ChartKind::Gap || isByLap);
}

} // namespace

void buildGraph(ChartRefreshContext &context)
{
    const GraphOptions &options = context.options;
    Chart &chart = context.chart;
    chart.highlightWidth = 4 * options.GraphLineWidth;
    chart.highlightPointSize = 2 * options.GraphPointSize;
    const Builder &builder = builderOf(options.kind);
    if (!context.cars.empty()) {
        builder.build(context);
    } else {
        chart.title = QString::fromUtf16(builder.withoutCars);
        if (options.kind != ChartKind::Weather)
            chart.subtitle = u"Mark cars in the results' column CK, or right-click > My Class"_qs;
    }
    if (!chart.series.empty() && showsCautions(context))
        addCautionBands(context);
    if (options.xAxis == XAxis::TimeOfDay && (chart.series.empty() || chart.bottom.isTime()))
        BuildWeatherSeries(context);
}
