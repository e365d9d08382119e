#pragma once

#include "Colors.h"

#include <QMap>
#include <QSet>
#include <QString>

#include <optional>

/// An end without a limit follows the points.
struct AxisLimits
{
    std::optional<double> min, max;

    bool isAutomatic() const { return !min && !max; }
    bool admits(double value) const
    {
        return value >= min.value_or(value) && value <= max.value_or(value);
    }
    bool operator==(const AxisLimits &) const = default;
};

struct SeriesLook
{
    std::optional<Color> color;
    std::optional<int> lineWidth;

    bool operator==(const SeriesLook &) const = default;
};

/// What the user has made of a chart. It outlasts the chart's contents, and a template file keeps
/// it. Titles and series go by the texts that the builders give them, so that nothing meant for one
/// kind of chart shows on another.
struct ChartLook
{
    enum class Background { OfTheme, White, Black };

    Background background = Background::OfTheme;
    bool legend = true;
    bool grid = true;
    AxisLimits bottom, left, right;
    QMap<QString, QString> titles; ///< in the place of those of the chart and its axes
    QMap<QString, SeriesLook> series;
    QSet<QString> hidden; ///< series; for the moment only, no template keeps it

    QString title(const QString &built) const { return titles.value(built, built); }
    bool operator==(const ChartLook &) const = default;
};

std::optional<ChartLook> loadChartTemplate(const QString &file); ///< none: it is no template
bool saveChartTemplate(const ChartLook &look, const QString &file);
