#pragma once

#include "ChartCanvas.h"

#include <QWidget>

class QRubberBand;

struct ChartClick
{
    enum Part { Nothing, Title, LeftAxis, BottomAxis, Legend, Series };

    Part part = Nothing;
    int series = -1; ///< in the legend or the chart
    int point = -1;
    Qt::MouseButton button = Qt::LeftButton;
    Qt::KeyboardModifiers keys;
};

/// A chart on the screen. A drag to the right zooms in on its rectangle and one to the left shows
/// everything again; the wheel zooms the bottom axis, with Shift the left one, and turns the pages
/// of the legend.
class ChartView : public QWidget
{
public:
    ChartView();

    Chart chart;
    /// Nothing is drawn anew until this says so.
    void chartChanged() { m_canvas.redraw(); }
    void undoZoom();

    /// A right click is told before the popup menu opens.
    std::function<void(const ChartClick &)> onClick;
    std::function<void()> onDoubleClick;

    ChartCanvas &canvas() { return m_canvas; }

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    void click(const QMouseEvent &event);
    bool operateLegend(QPoint place);
    ChartClick partAt(QPoint place) const;
    void zoomTo(const QRect &rect);
    void zoomBottomAxis(double x, bool inwards);
    void zoomLeftAxis(double y, bool inwards);

    ChartCanvas m_canvas;
    QRubberBand *m_band;
    std::optional<QPoint> m_pressed;
};
