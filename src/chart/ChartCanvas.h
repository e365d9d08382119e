#pragma once

#include "ChartLegend.h"

#include <QPixmap>

#include <memory>

class QWidget;

/// Draws a chart: titles, axes, grid, series and legend. It alone knows the plotting library, whose
/// header takes long to compile.
class ChartCanvas
{
public:
    /// Its widget fills the parent and leaves the mouse to it.
    ChartCanvas(const Chart &chart, QWidget &parent);
    ~ChartCanvas();

    /// What the user has zoomed in on; it holds over all limits.
    struct Zoom
    {
        std::optional<AxisRange> bottom, left, right;
    };
    Zoom zoom;
    ChartLegend legend;

    void redraw();
    /// With so many device pixels per pixel, on another background.
    QPixmap picture(QSize size, double scale, ChartLook::Background background);

    // As drawn last
    PlotArea area() const;
    QRect titleRect() const;

private:
    class Plot;
    std::unique_ptr<Plot> m_plot;
};
