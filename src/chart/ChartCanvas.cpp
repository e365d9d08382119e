#include "ChartCanvas.h"

#include "ChartTexts.h"
#include "DateTimes.h"
#include "Guarded.h"

#include <QVBoxLayout>

// The library is written with Qt's keywords, which we go without.
#define signals Q_SIGNALS
#define foreach Q_FOREACH
#include <qcustomplot.h>

namespace {

constexpr int Margin = 6;

/// Something that we draw ourselves, on a layer of the plot.
class Drawing : public QCPLayerable
{
public:
    Drawing(QCustomPlot *plot, const char *layer, std::function<void(QPainter &)> paint)
        : QCPLayerable(plot, QLatin1String(layer)), m_paint(std::move(paint))
    {
    }

protected:
    void applyDefaultAntialiasingHint(QCPPainter *) const override {}
    void draw(QCPPainter *painter) override
    {
        guarded("Chart", [&] { m_paint(*painter); });
    }

private:
    std::function<void(QPainter &)> m_paint;
};

/// With room for the points at an automatic end, and around a single value.
AxisRange padded(AxisRange range, const ChartAxis &axis, const AxisLimits &users, double least)
{
    const AxisLimits &limits = axis.limits.isAutomatic() ? users : axis.limits;
    if (range.size() <= 0) {
        const double around = axis.isTime() ? 60 / SecondsPerDay : 1;
        return {range.min - (range.min == 0 ? 0 : around), range.max + around};
    }
    const double room = std::max(least, range.size() / 60);
    return {range.min - (limits.min ? least : room), range.max + (limits.max ? least : room)};
}

} // namespace

class ChartCanvas::Plot : public QCustomPlot
{
public:
    Plot(const Chart &chart, ChartCanvas &canvas, QWidget &parent)
        : QCustomPlot(&parent), m_chart(chart), m_canvas(canvas)
    {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setFocusPolicy(Qt::NoFocus);
        axisRect()->setMinimumMargins({});
        new Drawing(this, "background", [this](QPainter &painter) { paintBands(painter); });
        new Drawing(this, "main", [this](QPainter &painter) { paintData(painter); });
        new Drawing(this, "legend", [this](QPainter &painter) { paintTexts(painter); });
        connect(this, &QCustomPlot::beforeReplot, this,
                [this] { guarded("Chart", [this] { arrange(size(), m_chart.look.background); }); });
    }

    QSize minimumSizeHint() const override { return {80, 60}; }

    void arrange(QSize size, ChartLook::Background background)
    {
        m_colors = ChartColors(background);
        setBackground(m_colors.background);
        const int line = fontMetrics().height();
        m_title =
            QRect(0, Margin, size.width(),
                  QFontMetrics(titleFont()).height() + (m_chart.subtitle.isEmpty() ? 0 : line));
        const int top = m_title.bottom() + Margin;
        m_legendWidth =
            m_canvas.legend.arrange(m_chart, font(), size.shrunkBy({0, top, 0, Margin}));
        plotLayout()->setMargins({Margin / 2, top, m_legendWidth + 2 * Margin, Margin / 2});

        // The axes' own lengths are known only once they have their labels.
        const int width = size.width() - m_legendWidth - 5 * line;
        const int height = size.height() - top - 4 * line;
        const Zoom &zoom = m_canvas.zoom;
        const ChartLook &look = m_chart.look;
        const bool hasBars = !m_chart.series.empty() && !m_chart.bottom.isTime()
            && m_chart.series.front().kind == ChartSeries::Bars;
        const AxisRange bottom = zoom.bottom
            ? *zoom.bottom
            : padded(m_chart.bottomRange(), m_chart.bottom, look.bottom, hasBars ? 0.5 : 0);
        setUp(*xAxis, m_chart.bottom, bottom, width);
        setUp(*yAxis, m_chart.left,
              zoom.left.value_or(
                  padded(m_chart.verticalRange(false, bottom), m_chart.left, look.left, 0)),
              height);
        setUp(*yAxis2, m_chart.right,
              zoom.right.value_or(
                  padded(m_chart.verticalRange(true, bottom), m_chart.right, look.right, 0)),
              height);
        yAxis2->setVisible(m_chart.usesRightAxis());
        yAxis2->grid()->setVisible(false);
    }

    PlotArea area() const
    {
        const auto mapOf = [](const QCPAxis *axis) {
            const QCPRange range = axis->range();
            return AxisMap({range.lower, range.upper}, axis->coordToPixel(range.lower),
                           axis->coordToPixel(range.upper));
        };
        return {axisRect()->rect(), mapOf(xAxis), mapOf(yAxis), mapOf(yAxis2)};
    }

    QRect titleRect() const { return m_title; }

private:
    QFont titleFont() const
    {
        QFont bold = font();
        bold.setBold(true);
        return bold;
    }

    void setUp(QCPAxis &shown, const ChartAxis &axis, AxisRange range, int pixels)
    {
        const QFontMetrics metrics = fontMetrics();
        const bool liesAlong = shown.orientation() == Qt::Horizontal && axis.labelAngle == 0;
        const auto extent = [&](const QString &text) {
            return liesAlong ? metrics.horizontalAdvance(text) : metrics.height();
        };
        const auto ticker = QSharedPointer<QCPAxisTickerText>::create();
        if (!m_chart.series.empty()) {
            for (const AxisMark &label : axisLabels(axis, range, pixels, extent))
                ticker->addTick(label.value, label.text);
        }
        shown.setTicker(ticker);
        shown.setRange(range.min, range.max);
        shown.setRangeReversed(axis.inverted);
        shown.setLabel(m_chart.look.title(axis.title));
        shown.setTickLabelRotation(-axis.labelAngle);
        shown.setLabelFont(font());
        shown.setTickLabelFont(font());
        shown.setLabelColor(m_colors.text);
        shown.setTickLabelColor(m_colors.text);
        shown.setBasePen(m_colors.faint());
        shown.setTickPen(m_colors.faint());
        shown.setTickLength(0, 3);
        shown.setTickLabelPadding(2);
        shown.setLabelPadding(3);
        shown.grid()->setVisible(m_chart.look.grid);
        shown.grid()->setPen(m_colors.grid());
        shown.grid()->setZeroLinePen(Qt::NoPen);
    }

    /// From the top to the bottom of the area, as far as it lies inside.
    static QRect column(const PlotArea &area, double left, double right)
    {
        const QRectF whole(QPointF(left, area.rect.top()),
                           QPointF(std::max(right, left + 1), area.rect.bottom() + 1));
        return whole.intersected(area.rect).toRect();
    }

    void paintBands(QPainter &painter) const
    {
        const PlotArea area = this->area();
        for (const AxisRange &band : m_chart.bands)
            painter.fillRect(column(area, area.bottom.pixel(band.min), area.bottom.pixel(band.max)),
                             m_colors.caution());
        if (!m_chart.marker)
            return;
        const double x = area.bottom.pixel(*m_chart.marker);
        painter.fillRect(column(area, x - 2, x + 3), Qt::white);
        painter.fillRect(column(area, x - 1, x + 2), Qt::black);
    }

    void paintData(QPainter &painter)
    {
        const PlotArea area = this->area();
        painter.setClipRect(area.rect);
        if (m_chart.zeroLine && yAxis->range().contains(0))
            painter.fillRect(area.rect.left(), qRound(area.left.pixel(0)) - 1, area.rect.width(), 2,
                             m_colors.readable(*m_chart.zeroLine));
        paintSeries(painter, m_chart, area, m_colors, m_markers);
    }

    void paintTexts(QPainter &painter)
    {
        const auto write = [&](const QString &text, const QFont &font, Qt::Alignment alignment) {
            painter.setFont(font);
            painter.drawText(
                m_title, Qt::AlignHCenter | alignment,
                painter.fontMetrics().elidedText(text, Qt::ElideRight, m_title.width()));
        };
        painter.setPen(m_colors.text);
        write(m_chart.look.title(m_chart.title), titleFont(), Qt::AlignTop);
        write(m_chart.subtitle, font(), Qt::AlignBottom);
        m_canvas.legend.paint(painter,
                              {viewport().width() - m_legendWidth, m_title.bottom() + Margin},
                              m_chart, m_colors, m_markers);
    }

    const Chart &m_chart;
    ChartCanvas &m_canvas;
    ChartColors m_colors;
    MarkerPainter m_markers;
    QRect m_title;
    int m_legendWidth = 0;
};

ChartCanvas::ChartCanvas(const Chart &chart, QWidget &parent)
    : m_plot(std::make_unique<Plot>(chart, *this, parent))
{
    auto *layout = new QVBoxLayout(&parent);
    layout->setContentsMargins({});
    layout->addWidget(m_plot.get());
}

ChartCanvas::~ChartCanvas() = default;

void ChartCanvas::redraw()
{
    m_plot->replot(QCustomPlot::rpQueuedRefresh);
}

QPixmap ChartCanvas::picture(QSize size, double scale, ChartLook::Background background)
{
    m_plot->arrange(size, background);
    const QPixmap picture = m_plot->toPixmap(size.width(), size.height(), scale);
    redraw();
    return picture;
}

PlotArea ChartCanvas::area() const
{
    return m_plot->area();
}

QRect ChartCanvas::titleRect() const
{
    return m_plot->titleRect();
}
