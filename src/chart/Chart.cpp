#include "Chart.h"

#include <limits>

namespace {

constexpr double Infinity = std::numeric_limits<double>::infinity();
constexpr AxisRange NoRange{Infinity, -Infinity};

void widen(AxisRange &range, double value)
{
    range.min = std::min(range.min, value);
    range.max = std::max(range.max, value);
}

AxisRange limited(AxisRange data, const AxisLimits &own, const AxisLimits &users)
{
    if (data.min > data.max)
        data = {};
    const AxisLimits &limits = own.isAutomatic() ? users : own;
    // The points may all lie beyond the only limit.
    const double min = limits.min.value_or(std::min(data.min, limits.max.value_or(Infinity)));
    return {min, std::max(min, limits.max.value_or(data.max))};
}

} // namespace

PointShape GetPointerStyle(int number)
{
    return PointShape(unsigned(number) % (unsigned(PointShape::Donut) + 1));
}

void Chart::clear()
{
    *this = Chart{.look = std::move(look)};
}

Color Chart::colorOf(const ChartSeries &one) const
{
    return look.series.value(one.name()).color.value_or(one.color);
}

int Chart::lineWidthOf(const ChartSeries &one) const
{
    return one.highlighted ? highlightWidth
                           : look.series.value(one.name()).lineWidth.value_or(one.lineWidth);
}

int Chart::pointSizeOf(const ChartSeries &one) const
{
    return one.highlighted && one.pointSize > 0 ? highlightPointSize : one.pointSize;
}

bool Chart::shows(const ChartSeries &one) const
{
    return !look.hidden.contains(one.name());
}

bool Chart::usesRightAxis() const
{
    return std::ranges::any_of(series, &ChartSeries::onRightAxis);
}

AxisRange Chart::bottomRange() const
{
    AxisRange data = NoRange;
    for (const ChartSeries &one : series) {
        if (!shows(one))
            continue;
        for (const ChartPoint &point : one.points)
            widen(data, point.x);
    }
    return limited(data, bottom.limits, look.bottom);
}

AxisRange Chart::verticalRange(bool rightAxis, AxisRange bottomRange) const
{
    AxisRange data = NoRange;
    std::vector<double> unusual;
    for (const ChartSeries &one : series) {
        if (one.onRightAxis != rightAxis || !shows(one))
            continue;
        if (one.kind == ChartSeries::Bars)
            widen(data, 0);
        for (const ChartPoint &point : one.points) {
            if (!bottomRange.contains(point.x))
                continue;
            if (point.isUnusual)
                unusual.push_back(point.y);
            else
                widen(data, point.y);
        }
    }
    // Those that lie close to the others take little room, and the fastest may be one of them.
    const double room = data.size() / 4;
    const AxisRange near = data.min <= data.max ? AxisRange{data.min - room, data.max + room}
                                                : AxisRange{-Infinity, Infinity};
    for (const double value : unusual)
        if (near.contains(value))
            widen(data, value);
    return rightAxis ? limited(data, right.limits, look.right)
                     : limited(data, left.limits, look.left);
}
