#pragma once

#include "Chart.h"

// The values of a chart as texts: on its axes, in hints and as a table

/// With at most so many decimals, and no zeros at the end.
QString plainNumber(double value, int decimals = 3);
/// A place on an axis as the user reads it: "12", "1:30:00", "S2".
QString axisText(const ChartAxis &axis, double value);

/// The labels of an axis that is so many pixels long: its marks or round values, as many as do not
/// run into each other. `extent` tells the pixels that a text needs along the axis.
std::vector<AxisMark> axisLabels(const ChartAxis &axis, AxisRange range, int pixels,
                                 const std::function<int(const QString &)> &extent);

/// A column per series and a row per X value, which is repeated where a series has several points
/// on it. Every cell ends with the separator.
QString chartTable(const Chart &chart, int decimals, QChar separator);
