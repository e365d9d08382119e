#pragma once

#include "Chart.h"
#include "ChartColors.h"

#include <QHash>
#include <QImage>

class QPainter;

/// From the values of an axis to pixels.
struct AxisMap
{
    AxisMap() = default;
    AxisMap(AxisRange range, double pixelOfMin, double pixelOfMax)
        : m_factor((pixelOfMax - pixelOfMin) / range.size()), m_min(range.min), m_start(pixelOfMin)
    {
    }
    double pixel(double value) const { return m_start + (value - m_min) * m_factor; }
    double value(double pixel) const { return m_min + (pixel - m_start) / m_factor; }

private:
    double m_factor = 1, m_min = 0, m_start = 0;
};

/// The rectangle between the axes.
struct PlotArea
{
    QRect rect;
    AxisMap bottom, left, right;

    const AxisMap &verticalOf(const ChartSeries &series) const
    {
        return series.onRightAxis ? right : left;
    }
};

/// Draws the shapes of points from small pictures that it keeps: outlining each takes ten times as
/// long.
class MarkerPainter
{
public:
    /// For a painter with so many device pixels per pixel.
    const QImage &marker(const ChartSeries &series, int size, QColor color, double scale);
    static void draw(QPainter &painter, const QImage &marker, QPointF middle);
    static double scaleOf(const QPainter &painter);

private:
    QHash<size_t, QImage> m_markers;
};

/// Draws the series of a chart, and no more of them than pixels can show: a line keeps the extremes
/// of each pixel column, and a point that another one covers is left out.
void paintSeries(QPainter &painter, const Chart &chart, const PlotArea &area,
                 const ChartColors &colors, MarkerPainter &markers);

struct PointIndex
{
    int series = -1, point = -1;
};
/// The point at a place, or the nearer end of the line that passes there.
PointIndex pointAt(const Chart &chart, const PlotArea &area, QPoint place);
