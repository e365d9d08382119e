#pragma once

#include "SeriesPainter.h"

#include <QFont>

/// The titles of the series, each with a check box and a sample of its look, in as many columns as
/// there is room for. What does not fit is on further pages.
class ChartLegend
{
public:
    /// Lays it out for a chart of this size, and tells its width.
    int arrange(const Chart &chart, const QFont &font, QSize room);
    void paint(QPainter &painter, QPoint corner, const Chart &chart, const ChartColors &colors,
               MarkerPainter &markers);

    struct Hit
    {
        enum { Nothing, CheckBox, Title, Pager } part = Nothing;
        int series = -1;
    };
    Hit at(QPoint place) const;
    QRect rect() const;
    QRect entryRect(int series) const; ///< empty when it is on another page
    void turnPage(int pages);

private:
    int perPage() const { return m_rows * m_columns; }
    int pageCount() const { return (m_count + perPage() - 1) / perPage(); }
    QRect pagerRect() const;

    QFont m_font;
    QPoint m_corner;
    QSize m_entry;
    int m_count = 0, m_rows = 1, m_columns = 1, m_page = 0;
};
