/*
 * Turns mouse and wheel events into a change to the legend, a change to the zoom, or a click
 * reported through a callback. A left press is just remembered; whether it was a click or a drag
 * is settled on release, by whether the rubber band is showing. Hit tests use the places from the
 * last drawing. Changes go into the chart's look or the canvas, and the event handlers then call
 * chartChanged().
 */
#include "ChartView.h"

#include "Guarded.h"

#include <QApplication>
#include <QMouseEvent>
#include <QRubberBand>

namespace {

AxisRange between(const AxisMap &axis, double onePixel, double otherPixel)
{
    // The ends may come in either order, since on a vertical axis the upper pixel can hold the
    // larger value.
    const double one = axis.value(onePixel), other = axis.value(otherPixel);
    return {std::min(one, other), std::max(one, other)};
}

/// Finer than this, a double no longer tells the pixels apart.
bool canShow(AxisRange range)
{
    return range.size() > 1e-6;
}

} // namespace

ChartView::ChartView()
    : m_canvas(chart, *this), m_band(new QRubberBand(QRubberBand::Rectangle, this))
{
    setFocusPolicy(Qt::StrongFocus);
    m_band->hide();
}

void ChartView::undoZoom()
{
    m_canvas.zoom = {};
}

void ChartView::changeEvent(QEvent *event)
{
    QWidget::changeEvent(event);
    if (isVisible()
        && (event->type() == QEvent::PaletteChange || event->type() == QEvent::FontChange))
        chartChanged();
}

// Clicks

void ChartView::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        m_pressed = event->pos();
    else if (event->button() == Qt::RightButton)
        click(*event);
}

void ChartView::mouseMoveEvent(QMouseEvent *event)
{
    const QRect area = m_canvas.area().rect;
    if (!m_pressed || !area.contains(*m_pressed))
        return;
    // span() takes the corners in either direction, and the band is cut to the plot, however far
    // the mouse goes.
    m_band->setGeometry(QRect::span(*m_pressed, event->pos()) & area);
    // Going back to the start hides the band again, which makes the release a click.
    m_band->setVisible((event->pos() - *m_pressed).manhattanLength()
                       >= QApplication::startDragDistance());
}

void ChartView::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton || !m_pressed)
        return;
    // Cleared at once, so that later moves without a press draw no band.
    const QPoint start = *std::exchange(m_pressed, std::nullopt);
    if (m_band->isHidden())
        return click(*event);
    m_band->hide();
    if (event->pos().x() < start.x())
        undoZoom();
    else
        zoomTo(m_band->geometry());
    chartChanged();
}

// Qt sends this in place of the second press. In the plot m_pressed stays empty, so the release
// that follows does nothing.
void ChartView::mouseDoubleClickEvent(QMouseEvent *event)
{
    // In the legend, these are two clicks in quick succession.
    if (event->button() != Qt::LeftButton || m_canvas.legend.rect().contains(event->pos()))
        mousePressEvent(event);
    else if (onDoubleClick)
        guarded("Chart", onDoubleClick);
}

void ChartView::click(const QMouseEvent &event)
{
    if (event.button() == Qt::LeftButton && operateLegend(event.pos()))
        return chartChanged();
    ChartClick click = partAt(event.pos());
    click.button = event.button();
    click.keys = event.modifiers();
    if (onClick)
        guarded("Chart", [&] { onClick(click); });
}

bool ChartView::operateLegend(QPoint place)
{
    ChartLegend &legend = m_canvas.legend;
    const ChartLegend::Hit hit = legend.at(place);
    if (hit.part == ChartLegend::Hit::Pager) {
        legend.turnPage(place.x() < legend.rect().center().x() ? -1 : 1);
        return true;
    }
    if (hit.part != ChartLegend::Hit::CheckBox)
        return false;
    const QString &name = chart.series[size_t(hit.series)].name();
    // remove() tells whether the name was there, which makes this a toggle.
    if (!chart.look.hidden.remove(name))
        chart.look.hidden.insert(name);
    return true;
}

ChartClick ChartView::partAt(QPoint place) const
{
    const PlotArea area = m_canvas.area();
    const QRect &rect = area.rect;
    if (const int series = m_canvas.legend.at(place).series; series >= 0)
        return {ChartClick::Legend, series};
    if (m_canvas.titleRect().contains(place))
        return {ChartClick::Title};
    if (rect.contains(place)) {
        const auto [series, point] = pointAt(chart, area, place);
        return {series < 0 ? ChartClick::Nothing : ChartClick::Series, series, point};
    }
    if (place.y() > rect.bottom() && place.x() >= rect.left() && place.x() <= rect.right())
        return {ChartClick::BottomAxis};
    if (place.x() < rect.left() && place.y() >= rect.top() && place.y() <= rect.bottom())
        return {ChartClick::LeftAxis};
    return {};
}

// Zoom

void ChartView::zoomTo(const QRect &rect)
{
    // Both ranges are tested before the first is stored, so a refused zoom changes nothing. The +
    // 1 is there because QRect::right() and bottom() name the last pixel inside, not the edge
    // behind it.
    const PlotArea area = m_canvas.area();
    const AxisRange bottom = between(area.bottom, rect.left(), rect.right() + 1);
    const AxisRange left = between(area.left, rect.top(), rect.bottom() + 1);
    if (!canShow(bottom) || !canShow(left))
        return;
    m_canvas.zoom.bottom = bottom;
    if (rect.height() < QApplication::startDragDistance()) // a level drag picks laps, not values
        return;
    m_canvas.zoom.left = left;
    m_canvas.zoom.right = between(area.right, rect.top(), rect.bottom() + 1);
}

void ChartView::wheelEvent(QWheelEvent *event)
{
    const int turn = event->angleDelta().y();
    const QPointF place = event->position();
    if (turn == 0)
        return;
    if (m_canvas.legend.rect().contains(place.toPoint()))
        m_canvas.legend.turnPage(turn > 0 ? -1 : 1);
    else if (event->modifiers() & Qt::ShiftModifier)
        zoomLeftAxis(place.y(), turn > 0);
    else
        zoomBottomAxis(place.x(), turn > 0);
    chartChanged();
}

void ChartView::zoomBottomAxis(double x, bool inwards)
{
    const PlotArea area = m_canvas.area();
    // Both distances from the mouse are scaled alike, so the place beneath it stays: with the plot
    // from 100 to 500 and the mouse at 200, 0.8 leaves 120 to 440. 1.25 is the inverse of 0.8.
    const double factor = inwards ? 0.8 : 1.25;
    x = std::clamp<double>(x, area.rect.left(), area.rect.right());
    AxisRange range = between(area.bottom, x - (x - area.rect.left()) * factor,
                              x + (area.rect.right() + 1 - x) * factor);
    const AxisRange whole = chart.bottomRange();
    // Nothing is left to zoom out to, so the zoom of the vertical axes goes as well.
    if (range.size() >= whole.size())
        return undoZoom();
    // Pushes the range back inside: of a whole 0 to 50, 40 to 55 moves by -5 and becomes 35 to 50.
    // It is smaller than the whole by now, so at most one end sticks out.
    const double shift =
        std::max(0.0, whole.min - range.min) - std::max(0.0, range.max - whole.max);
    range = {range.min + shift, range.max + shift};
    if (canShow(range))
        m_canvas.zoom.bottom = range;
}

/// Each end moves by a tenth of its distance from the mouse, unless the mouse is close to it.
void ChartView::zoomLeftAxis(double y, bool inwards)
{
    const PlotArea area = m_canvas.area();
    const double top = area.rect.top() - 1, bottom = area.rect.bottom();
    // In a plot 400 pixels high, with the mouse 100 below the top and 300 above the bottom, the
    // ends move inwards by 10 and 30. Outwards the divisor is negative, which takes them beyond
    // the plot.
    const auto step = [&](double distance) {
        return distance > (bottom - top) / 10 ? distance / (inwards ? 10 : -10) : 0;
    };
    const AxisRange range = between(area.left, top + step(y - top), bottom - step(bottom - y));
    if (canShow(range))
        m_canvas.zoom.left = range;
}
