/*
 * Lays the series out as a grid of equal cells, filled column by column and split into pages when
 * the room is short. arrange() settles the cell size, rows, columns and page, and paint() the
 * corner. The rectangles and the hit test are worked out from these fields, so they fit the screen
 * once both have run, in this order.
 */
#include "ChartLegend.h"

#include "TextLiterals.h"

#include <QPainter>

namespace {

constexpr int BoxWidth = 13, SampleWidth = 20, Gap = 5;

QFont bold(QFont font)
{
    font.setBold(true);
    return font;
}

void paintCheckBox(QPainter &painter, QPoint middle, bool checked, const ChartColors &colors)
{
    painter.setPen(colors.faint());
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(QRect(middle - QPoint(4, 4), QSize(8, 8)));
    if (checked)
        painter.fillRect(QRect(middle - QPoint(2, 2), QSize(5, 5)), colors.faint());
}

} // namespace

int ChartLegend::arrange(const Chart &chart, const QFont &font, QSize room)
{
    m_font = font;
    // A legend that is switched off counts no entries, which leaves rect() empty and at() without
    // a hit.
    m_count = chart.look.legend ? int(chart.series.size()) : 0;
    // Measured in bold, as marked series are painted, so that marking one does not move the
    // columns.
    const QFontMetrics metrics(bold(font));
    int widest = 0;
    for (const ChartSeries &series : chart.series)
        widest = std::max(widest, metrics.horizontalAdvance(series.title));
    const int mostWidth = room.width() * 2 / 5;
    m_entry = {std::max(1, std::min(BoxWidth + SampleWidth + widest + 2 * Gap, mostWidth)),
               metrics.height()};

    // At least two rows, so that one is left when the last goes to the pager and perPage() does
    // not become zero.
    const int mostRows = std::max(2, room.height() / m_entry.height());
    const int neededColumns = std::max(1, (m_count + mostRows - 1) / mostRows);
    // 50 series with 20 rows need 3 columns. If just 2 fit, they get 19 rows each, which makes 38
    // entries per page and 2 pages. 30 series would fit on one page, in 2 columns of 15.
    m_columns = std::clamp(mostWidth / m_entry.width(), 1, neededColumns);
    m_rows = m_columns < neededColumns ? mostRows - 1 // the last one turns the pages
                                       : std::max(1, (m_count + m_columns - 1) / m_columns);
    // The page shown may be gone after series were removed or the room has grown.
    m_page = std::clamp(m_page, 0, std::max(0, pageCount() - 1));
    return rect().width();
}

QRect ChartLegend::rect() const
{
    if (m_count == 0)
        return {};
    return {m_corner,
            QSize(m_columns * m_entry.width(), (m_rows + (pageCount() > 1)) * m_entry.height())};
}

QRect ChartLegend::entryRect(int series) const
{
    const int place = series - m_page * perPage();
    if (series >= m_count || place < 0 || place >= perPage())
        return {};
    // With 19 rows, place 25 is in the second column at row 6, counted from 0.
    return {m_corner + QPoint(place / m_rows * m_entry.width(), place % m_rows * m_entry.height()),
            m_entry};
}

QRect ChartLegend::pagerRect() const
{
    return pageCount() > 1 ? rect().adjusted(0, m_rows * m_entry.height(), 0, 0) : QRect();
}

void ChartLegend::turnPage(int pages)
{
    // The second remainder keeps the page from going negative: from page 0 of 2, one back is (-1 +
    // 2) % 2 = 1.
    if (const int count = pageCount(); count > 1)
        m_page = ((m_page + pages) % count + count) % count;
}

ChartLegend::Hit ChartLegend::at(QPoint place) const
{
    if (pagerRect().contains(place))
        return {Hit::Pager};
    for (int series = 0; series < m_count; ++series) {
        if (const QRect entry = entryRect(series); entry.contains(place))
            return {place.x() < entry.left() + BoxWidth ? Hit::CheckBox : Hit::Title, series};
    }
    return {};
}

void ChartLegend::paint(QPainter &painter, QPoint corner, const Chart &chart,
                        const ChartColors &colors, MarkerPainter &markers)
{
    // Set first, since entryRect() builds on it.
    m_corner = corner;
    painter.setRenderHint(QPainter::Antialiasing, false);
    for (int index = 0; index < int(chart.series.size()); ++index) {
        const QRect entry = entryRect(index);
        if (entry.isEmpty())
            continue;
        const ChartSeries &series = chart.series[size_t(index)];
        const bool isMarked = series.standsOut || series.highlighted;
        const QColor color = colors.readable(chart.colorOf(series));
        const int middle = entry.center().y(), sample = entry.left() + BoxWidth;
        if (isMarked)
            painter.fillRect(entry.adjusted(BoxWidth - 1, 0, -2, 0), colors.grid());
        paintCheckBox(painter, {entry.left() + 5, middle}, chart.shows(series), colors);

        // The bar lies around middle + 1: 2 pixels start at middle, 4 at middle - 1 and 9 at
        // middle - 3.
        const int thickness = series.kind == ChartSeries::Bars ? 9 : isMarked ? 4 : 2;
        if (series.kind != ChartSeries::Points)
            painter.fillRect(sample, middle + 1 - thickness / 2, SampleWidth, thickness, color);
        if (series.kind != ChartSeries::Bars && series.pointSize > 0)
            MarkerPainter::draw(painter,
                                markers.marker(series, 4, color, MarkerPainter::scaleOf(painter)),
                                QPointF(sample + SampleWidth / 2.0, middle + 1));

        const QRect text = entry.adjusted(BoxWidth + SampleWidth + Gap - 1, 0, -Gap + 2, 0);
        painter.setFont(isMarked ? bold(m_font) : m_font);
        painter.setPen(chart.shows(series) ? colors.text : colors.faint());
        // The cell may be narrower than the title, as arrange() caps it at two fifths of the room.
        painter.drawText(
            text, Qt::AlignVCenter,
            painter.fontMetrics().elidedText(series.title, Qt::ElideRight, text.width()));
    }
    if (pageCount() > 1) {
        painter.setFont(bold(m_font));
        painter.setPen(colors.text);
        painter.drawText(pagerRect(), Qt::AlignCenter,
                         u"‹  %1 / %2  ›"_qs.arg(m_page + 1).arg(pageCount()));
    }
}
