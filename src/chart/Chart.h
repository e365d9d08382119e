#pragma once

#include "ChartLook.h"

#include <QByteArray>
#include <QStringList>

#include <functional>
#include <utility>
#include <vector>

// A chart as plain values: builders fill it, tests read it, ChartView draws it.

/// As the colour of a point: that of its series.
inline constexpr Color SeriesColor = 536870912;

struct ChartPoint
{
    double x = 0, y = 0;
    Color color = SeriesColor; ///< also of the line that leads to it
    bool isUnusual = false; ///< an automatic axis is scaled for the others
    bool startsAnew = false; ///< no line leads to it
};

/// Settings keep a shape by its number.
enum class PointShape {
    Circle,
    Triangle,
    DownTriangle,
    LeftTriangle,
    RightTriangle,
    Diamond,
    Rectangle,
    Hexagon,
    Donut
};
PointShape GetPointerStyle(int number); ///< the shapes in turn

struct ChartSeries
{
    enum Kind { Line, Points, Bars };

    Kind kind = Line;
    QString title;
    QString lastingName; ///< where the title changes, as with the driver
    QString owner; ///< whose values these are; one may have several series
    Color color = Black;
    int lineWidth = 1;
    int pointSize = 0; ///< pixels from the middle to the edge; 0: a bare line
    PointShape shape = PointShape::Circle;
    QByteArray picture; ///< a picture file, drawn in place of the shape
    bool onRightAxis = false;
    bool transparent = false;
    bool standsOut = false; ///< above the others, and bold
    bool highlighted = false; ///< by the user
    std::vector<ChartPoint> points;
    bool isInterrupted = false; ///< the point that is added next starts anew, whichever it is

    void add(ChartPoint point)
    {
        point.startsAnew |= std::exchange(isInterrupted, false);
        points.push_back(point);
    }
    /// What the user's choices go by, from one refresh to the next.
    const QString &name() const { return lastingName.isEmpty() ? title : lastingName; }
};

struct AxisRange
{
    double min = 0, max = 0;

    double size() const { return max - min; }
    bool contains(double value) const { return value >= min && value <= max; }
    bool operator==(const AxisRange &) const = default;
};

struct AxisMark
{
    double value;
    QString text;
};

struct ChartAxis
{
    /// Times count in days.
    enum Scale { Number, WholeNumber, TimeOfDay, Duration };

    QString title;
    Scale scale = Number;
    int labelAngle = 0;
    bool inverted = false;
    AxisLimits limits; ///< they hold over those of the user
    std::vector<AxisMark> marks; ///< ascending: named places, labelled in place of round values
    std::function<QString(double)> label; ///< for values that are more than a number

    bool isTime() const { return scale == TimeOfDay || scale == Duration; }
};

struct Chart
{
    QString title, subtitle;
    ChartAxis bottom, left, right;
    std::vector<ChartSeries> series;
    std::vector<AxisRange> bands; ///< stretches of the bottom axis under caution
    std::optional<double> marker; ///< a place on the bottom axis
    std::optional<Color> zeroLine;
    int highlightWidth = 4, highlightPointSize = 6;
    ChartLook look;

    void clear(); ///< all but the look

    // A series as it is drawn
    Color colorOf(const ChartSeries &one) const;
    int lineWidthOf(const ChartSeries &one) const;
    int pointSizeOf(const ChartSeries &one) const;
    bool shows(const ChartSeries &one) const;
    bool usesRightAxis() const;

    /// What an axis spans: its limits, and where it has none, the points.
    AxisRange bottomRange() const;
    AxisRange verticalRange(bool rightAxis, AxisRange bottomRange) const;
};
