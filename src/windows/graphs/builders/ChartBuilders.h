#pragma once

#include "ChartRefreshContext.h"

/// Fills the chart as the options say: the builder of its kind, weather and caution bands.
void buildGraph(ChartRefreshContext &context);

// Each of these titles the chart and its axes, and appends its series.

void BuildGapChart(ChartRefreshContext &context);
void BuildGapOnTrackChart(ChartRefreshContext &context);
void BuildGapToLeaderChart(ChartRefreshContext &context); ///< also to the leader of the class
void BuildLapTimeChart(ChartRefreshContext &context);
void BuildLapTimeVsLspChart(ChartRefreshContext &context);
void BuildAverageLapTimeChart(ChartRefreshContext &context);
void BuildSectionChart(ChartRefreshContext &context);
void BuildTowChart(ChartRefreshContext &context);
void BuildLapDiffChart(ChartRefreshContext &context);
void BuildLapSectionChart(ChartRefreshContext &context);
void BuildP2PRemainingChart(ChartRefreshContext &context);
void BuildP2PUsedChart(ChartRefreshContext &context);
void BuildP2PUsedPerSectionChart(ChartRefreshContext &context);
void BuildPassesPerSectionChart(ChartRefreshContext &context);
void BuildPassesPerLapChart(ChartRefreshContext &context);
void BuildWeatherSeries(ChartRefreshContext &context); ///< of all chosen channels
