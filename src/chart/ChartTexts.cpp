/*
 * Writes the values of a chart as text for its axes and for a table. Labels come either from the
 * axis's own marks, thinned out until they fit, or from a round step wide enough for the text. The
 * table merges the series by X. Places on a time axis are days and become whole milliseconds
 * before they are split into hours, minutes and seconds.
 */
#include "ChartTexts.h"

#include "Csv.h"
#include "DateTimes.h"
#include "Numbers.h"
#include "TextLiterals.h"

#include <cmath>
#include <limits>

namespace {

QString decimalText(double value, int decimals)
{
    return fixedText(value, 15, decimals);
}

QString timeText(const ChartAxis &axis, double days, bool withMilliseconds)
{
    // Rounded before the split, so that a value a hair short of a full minute shows that minute
    // and not the second before.
    qint64 time = roundToInt(days * MillisecondsPerDay);
    // Times of day wrap around midnight. The second remainder is for negative ones: -0.25 days
    // becomes 18:00:00.
    if (axis.scale == ChartAxis::TimeOfDay)
        time = (time % MillisecondsPerDay + MillisecondsPerDay) % MillisecondsPerDay;
    const qlonglong seconds = std::abs(time) / 1000;
    const QString text = QString::asprintf("%s%lld:%02lld:%02lld", time < 0 ? "-" : "",
                                           seconds / 3600, seconds / 60 % 60, seconds % 60);
    return withMilliseconds
        ? text + decimalSeparator() + QString::asprintf("%03d", int(std::abs(time) % 1000))
        : text;
}

/// The smallest of 1, 2, 5, 10, 20, ... and their tenths that is at least so large.
double roundStep(double least)
{
    // For 0.03 the power is 0.01, and 5 is the first factor to reach it, which gives 0.05. For 7
    // none does, which gives 10. The argument has to be above zero for the logarithm.
    const double power = std::pow(10, std::floor(std::log10(least)));
    for (const int factor : {1, 2, 5}) {
        if (factor * power >= least)
            return factor * power;
    }
    return 10 * power;
}

double stepOf(const ChartAxis &axis, double least)
{
    // A tenth of a day is 8640 seconds, so the step becomes 10800, three hours. Beyond 12 hours
    // the loop finds nothing, and the steps are whole days.
    if (axis.isTime()) {
        for (const int seconds :
             {1, 2, 5, 10, 15, 30, 60, 120, 300, 600, 900, 1800, 3600, 7200, 10800, 21600, 43200}) {
            if (seconds / SecondsPerDay >= least)
                return seconds / SecondsPerDay;
        }
    }
    return roundStep(axis.scale == ChartAxis::Number ? least : std::max(1.0, least));
}

std::vector<AxisMark> roundValues(const ChartAxis &axis, AxisRange range, double leastStep)
{
    constexpr int MostLabels = 200;
    const double step = stepOf(axis, leastStep);
    // A step of 0.05 needs 2 decimals and one of 20 none. The 1e-9 keeps a logarithm that lands
    // just above a whole number from adding a decimal.
    const int decimals = std::clamp(int(std::ceil(-std::log10(step) - 1e-9)), 0, 9);
    const double first = std::ceil(range.min / step);
    std::vector<AxisMark> labels;
    for (int i = 0; i < MostLabels && (first + i) * step <= range.max; ++i) {
        // Multiplied afresh each time, so that rounding errors do not add up.
        const double value = (first + i) * step;
        const bool isPlain = !axis.label && !axis.isTime();
        labels.push_back({value, isPlain ? decimalText(value, decimals) : axisText(axis, value)});
    }
    return labels;
}

QString cellText(const QString &text, QChar separator)
{
    return csvField(text, QStringView(&separator, 1)) + separator;
}

} // namespace

QString plainNumber(double value, int decimals)
{
    QString text = decimalText(value, decimals);
    // Zeros may go just behind a decimal separator; otherwise 100 would become 1.
    if (!text.contains(decimalSeparator()) || text.contains(u'E'))
        return text;
    while (text.endsWith(u'0'))
        text.chop(1);
    return text.endsWith(decimalSeparator()) ? text.chopped(1) : text;
}

QString axisText(const ChartAxis &axis, double value)
{
    if (axis.label)
        return axis.label(value);
    if (axis.isTime())
        return timeText(axis, value, false);
    const auto mark = std::ranges::find(axis.marks, value, &AxisMark::value);
    return mark == axis.marks.end() ? plainNumber(value, 4) : mark->text;
}

std::vector<AxisMark> axisLabels(const ChartAxis &axis, AxisRange range, int pixels,
                                 const std::function<int(const QString &)> &extent)
{
    // Put this way round, the first test also turns away NaN.
    if (!(range.size() > 0) || !std::isfinite(range.size()) || pixels < 1)
        return {};
    const double perPixel = range.size() / pixels;
    if (axis.marks.empty()) {
        constexpr int Air = 20;
        const int widest = std::max(extent(axisText(axis, std::round(range.max))),
                                    extent(axisText(axis, std::round(range.min))));
        // 0 to 100 on 500 pixels, with a widest text of 30, asks for a step of (30 + 20) * 0.2 =
        // 10. The text 0.00 is a lower bound, as the rounded ends may be shorter than labels with
        // decimals.
        return roundValues(axis, range, (std::max(widest, extent(u"0.00"_qs)) + Air) * perPixel);
    }
    std::vector<AxisMark> labels;
    double taken = std::numeric_limits<double>::lowest();
    for (const AxisMark &mark : axis.marks) {
        const double half = (extent(mark.text) / 2.0 + 2) * perPixel;
        // A mark is left out if its text would begin before the last one kept has ended, so the
        // marks have to come in rising order.
        if (range.contains(mark.value) && mark.value - half >= taken) {
            labels.push_back(mark);
            taken = mark.value + half;
        }
    }
    return labels;
}

QString chartTable(const Chart &chart, int decimals, QChar separator)
{
    const QString lineEnd = u"\r\n"_qs;
    QString text = u'#' + QString(separator);
    std::vector<std::vector<ChartPoint>> columns; // the next point is the last
    for (const ChartSeries &series : chart.series) {
        text += u'"' + QString(series.title).replace(u'"', u"\"\""_qs) + u'"' + separator;
        std::vector<ChartPoint> &column = columns.emplace_back(series.points);
        // Sorted stably and then reversed, so that the smallest X is at the back for pop_back()
        // and points on the same X keep their order.
        std::ranges::stable_sort(column, {}, &ChartPoint::x);
        std::ranges::reverse(column);
    }
    text += lineEnd;

    const QString blank = u' ' + QString(separator);
    for (;;) {
        std::optional<double> x;
        for (const std::vector<ChartPoint> &column : columns) {
            if (!column.empty() && (!x || column.back().x < *x))
                x = column.back().x;
        }
        if (!x)
            return text;
        text +=
            cellText(chart.bottom.isTime() ? timeText(chart.bottom, *x, true) : plainNumber(*x, 4),
                     separator);
        // A column gives at most one point per row: with X values 1, 1, 2 and 1, 2, the second row
        // has a blank for the second series.
        for (std::vector<ChartPoint> &column : columns) {
            if (column.empty() || column.back().x > *x) {
                text += blank;
                continue;
            }
            text += cellText(decimalText(column.back().y, decimals), separator);
            column.pop_back();
        }
        text += lineEnd;
    }
}
