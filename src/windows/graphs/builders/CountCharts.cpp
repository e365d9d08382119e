// Passes and push-to-pass, per lap and per section.

#include "ChartBuilders.h"
#include "TextLiterals.h"

#include <ranges>

namespace {

using LapCount = std::optional<int> (*)(const TLapTimes &lap, const TLapTimes &before);

// Shared by the three per-lap builders, which differ only in `countOf`. It gets a lap and the one
// before it; an empty result leaves the lap without a point, whereas a zero is a value like
// others. The loop starts at 1, so lap 0 serves only as the predecessor of lap 1.
void chartPerLap(ChartRefreshContext &context, ChartSeries::Kind kind, const QString &title,
                 const QString &leftTitle, LapCount countOf)
{
    context.chart.title = title;
    context.chart.left = {leftTitle, ChartAxis::WholeNumber};
    context.useLapOrTimeAxis();
    for (const TCompetitorInfo *car : context.cars) {
        ChartSeries &series = kind == ChartSeries::Bars ? context.SetupCarBarSeries(*car)
                                                        : context.SetupCarLineSeries(*car);
        const std::span<const TLapTimes> laps = lapsOf(*car);
        for (size_t number = 1; number < laps.size(); ++number) {
            const std::optional<int> count = countOf(laps[number], laps[number - 1]);
            // On a time axis a lap without an elapsed time has no position. On a lap axis its
            // number is enough.
            const bool hasPlace = laps[number].ElapsedTime > 0 || !context.hasTimeAxis();
            if (count && hasPlace && context.isInRange(*count))
                series.points.push_back({context.x(int(number), laps[number]), double(*count)});
        }
    }
}

/// Of the sections with exactly these type letters, or of all.
void chartPerSection(ChartRefreshContext &context, const QString &title, const QString &leftTitle,
                     qint32 TSectionTimes::*count, const QString &type = {})
{
    Chart &chart = context.chart;
    chart.title = title;
    chart.left = {leftTitle, ChartAxis::WholeNumber};
    chart.bottom.title = u"Section"_qs;
    std::vector<int> indexes;
    for (int index = 0; index < TrackRecord.Sections.size(); ++index) {
        const TSectionData &section = TrackRecord.Sections[index];
        if (!type.isEmpty() && section.SectionType != type)
            continue;
        // Keeps the track's index of each charted section, while its place in this list gives the
        // position on the axis. If sections 0, 2 and 5 match, section 5 is read by index 5 but
        // drawn at 3. The mark below relies on the index having been added already.
        indexes.push_back(index);
        chart.bottom.marks.push_back({double(indexes.size()), captionOf(section)});
    }
    for (const TCompetitorInfo *car : context.cars) {
        // One sum per charted section, starting anew for each car. The loop skips lap 0, so that
        // only laps from 1 on are counted.
        std::vector<qint64> totals(indexes.size());
        for (const TLapTimes &lap : lapsOf(*car) | std::views::drop(1)) {
            for (size_t place = 0; place < indexes.size(); ++place) {
                if (lap.SectionTimes.has(indexes[place]))
                    totals[place] += lap.SectionTimes[indexes[place]].*count;
            }
        }
        ChartSeries &series = context.SetupCarBarSeries(*car);
        for (size_t place = 0; place < totals.size(); ++place) {
            if (context.isInRange(double(totals[place])))
                series.points.push_back({double(place + 1), double(totals[place])});
        }
    }
}

} // namespace

void BuildP2PRemainingChart(ChartRefreshContext &context)
{
    chartPerLap(context, ChartSeries::Line, u"P2P Remaining"_qs, u"P2P Remaining (s)"_qs,
                [](const TLapTimes &lap, const TLapTimes &) {
                    // A lap with nothing left gets no point, rather than one at zero.
                    return lap.OTRemain > 0 ? std::optional(lap.OTRemain) : std::nullopt;
                });
}

void BuildP2PUsedChart(ChartRefreshContext &context)
{
    chartPerLap(context, ChartSeries::Bars, u"P2P Usage"_qs, u"P2P Used (s)"_qs,
                [](const TLapTimes &lap, const TLapTimes &before) {
                    // What was used is the drop from one lap's remainder to the next: 120 before
                    // and 95 now make 25. If nothing was left before, there is no bar.
                    return before.OTRemain > 0 ? std::optional(before.OTRemain - lap.OTRemain)
                                               : std::nullopt;
                });
}

void BuildPassesPerLapChart(ChartRefreshContext &context)
{
    chartPerLap(context, ChartSeries::Bars, u"Passes Per Lap"_qs, u"Passes"_qs,
                [](const TLapTimes &lap, const TLapTimes &) { return std::optional(lap.Passes); });
}

void BuildP2PUsedPerSectionChart(ChartRefreshContext &context)
{
    // Takes only sections whose type is exactly "S". The chart of passes below gives no type and
    // so gets all sections.
    chartPerSection(context, u"P2P Usage Per Section"_qs, u"P2P Used (s)"_qs,
                    &TSectionTimes::OTUsed, u"S"_qs);
}

void BuildPassesPerSectionChart(ChartRefreshContext &context)
{
    chartPerSection(context, u"Passes Per Section"_qs, u"Passes"_qs, &TSectionTimes::Passes);
}
