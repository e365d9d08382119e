/*
 * Shows a scrolling table whose texts and looks are asked for cell by cell, through cell(), while
 * painting. Two GridAxis objects, one for columns and one for rows, hold sizes, fixed counts and
 * the scroll position, so both directions share the same arithmetic. Setters change an axis and
 * call layoutChanged, which repaints and posts an event; when that arrives, the scroll bars are
 * fitted to the axes. In the other direction, a moved bar sets the axis in scrollContentsBy.
 * Painting goes through the damaged pieces, then puts selection, note and drag mark on top.
 */
#include "Grid.h"

#include "CellFont.h"
#include "DisplaySettings.h"
#include "Guarded.h"
#include "Theme.h"

#include <QApplication>
#include <QPaintEvent>
#include <QPainter>
#include <QPainterPath>
#include <QScrollBar>

namespace {

constexpr int Margin = 4; ///< between the text and the sides of its cell
// letterWidth() is the width of all twenty zeros together, not of one, so the ratio in
// adaptedWidth loses little to rounding.
const QString LetterSample(20, u'0');

// Filled with the colour of the painter's pen, which must be set before. Smoothing is switched off
// again for what is drawn next.
void drawTriangle(QPainter &painter, const QRectF &rect, bool pointsDown)
{
    const qreal base = pointsDown ? rect.top() : rect.bottom();
    const qreal point = pointsDown ? rect.bottom() : rect.top();
    QPainterPath path(QPointF(rect.left(), base));
    path.lineTo(rect.right(), base);
    path.lineTo(rect.center().x(), point);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillPath(path, painter.pen().color());
    painter.setRenderHint(QPainter::Antialiasing, false);
}

/// Lines along the sides of a cell, inside it.
void drawEdges(QPainter &painter, const QRect &rect, Qt::Edges edges, int width,
               const QColor &color)
{
    // QRect's bottom() and right() are the last pixels inside, hence the + 1: with top 0, height
    // 20 and width 2, the lower line starts at 18 and covers 18 and 19.
    if (edges & Qt::TopEdge)
        painter.fillRect(rect.left(), rect.top(), rect.width(), width, color);
    if (edges & Qt::BottomEdge)
        painter.fillRect(rect.left(), rect.bottom() + 1 - width, rect.width(), width, color);
    if (edges & Qt::LeftEdge)
        painter.fillRect(rect.left(), rect.top(), width, rect.height(), color);
    if (edges & Qt::RightEdge)
        painter.fillRect(rect.right() + 1 - width, rect.top(), width, rect.height(), color);
}

} // namespace

Grid::Grid(QWidget *parent) : QAbstractScrollArea(parent)
{
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::StrongFocus);
    viewport()->setMouseTracking(true);
    // Qt no longer clears the background, so paintEvent has to fill every piece itself.
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
    m_rows.fixed = 1;
    followFont();
}

Grid::~Grid() = default;

// Columns and rows

void Grid::setCounts(int columns, int rows)
{
    if (columns == m_columns.count && rows == m_rows.count)
        return;
    m_columns.count = std::max(columns, 0);
    m_rows.count = std::max(rows, 0);
    layoutChanged();
}

void Grid::setFixed(int columns, int rows)
{
    if (columns == m_columns.fixed && rows == m_rows.fixed)
        return;
    m_columns.setFixed(columns);
    m_rows.setFixed(rows);
    layoutChanged();
}

// Sets the two palette colours that drawCell reads for fixed cells; the text colour is chosen to
// contrast with the background.
void Grid::setFixedColor(Color color)
{
    QPalette colors;
    colors.setColor(QPalette::Button, toQColor(color));
    colors.setColor(QPalette::ButtonText, toQColor(ContrastingTextColor(color, Black)));
    viewport()->setPalette(colors); // not the grid's, which its scroll bars would take too
}

void Grid::setColumnWidth(int column, int pixels)
{
    if (pixels == m_columns.size(column))
        return;
    m_columns.setSize(column, pixels);
    layoutChanged();
}

void Grid::setDefaultColumnWidth(int pixels)
{
    if (m_columns.setDefaultSize(pixels))
        layoutChanged();
}

void Grid::setRowHeight(int row, int pixels)
{
    if (pixels == m_rows.size(row))
        return;
    m_rows.setSize(row, pixels);
    layoutChanged();
}

// Zero or less makes the rows follow the font: a text height of 16 gives rows of 20. The flag is
// kept, so that followFont works the height out again after a change of font.
void Grid::setDefaultRowHeight(int pixels)
{
    m_rowsFollowFont = pixels <= 0;
    if (m_rows.setDefaultSize(m_rowsFollowFont ? textHeight() + 4 : pixels))
        layoutChanged();
}

void Grid::setGridLineWidth(int pixels)
{
    // Both axes get the same width, so comparing one of them is enough.
    if (pixels == m_rows.lineWidth)
        return;
    m_columns.lineWidth = m_rows.lineWidth = std::max(pixels, 0);
    layoutChanged();
}

void Grid::moveColumn(int from, int to)
{
    m_columns.move(from, to);
    layoutChanged();
}

// Scrolling

/// The scroll bars follow later: a refresh may shorten the grid and lengthen it again, and the
/// user stays where he was.
void Grid::layoutChanged()
{
    // Handled when control is back in the event loop, by event(). Qt owns the posted event and
    // deletes it.
    QApplication::postEvent(this, new QEvent(QEvent::LayoutRequest));
    viewport()->update();
}

void Grid::updateScrollBars()
{
    const QSize all(m_columns.extent(), m_rows.extent());
    const QSize note(0, noteHeight()), most = maximumViewportSize() - note;
    // Measured as if there were no scroll bars. Otherwise a bar that is no longer needed would
    // take away room and so justify itself and the other one.
    const bool fits = all.width() <= most.width() && all.height() <= most.height();
    const QSize room = fits ? most : viewport()->size() - note;
    // The bars count shown columns or rows, not pixels; scrollContentsBy turns the count back into
    // an index with nthShown.
    const auto update = [](GridAxis &axis, QScrollBar *bar, int room) {
        axis.scrollTo(axis.first(), room);
        // Taken before the range is set: a shorter range can move the bar, which calls
        // scrollContentsBy and changes the axis. setValue then restores the intended position.
        const int value = axis.shownBefore(axis.first());
        bar->setRange(0, axis.shownBefore(axis.lastFirst(room)));
        bar->setPageStep(std::max(axis.fullyVisible(room), 1));
        bar->setValue(value);
    };
    update(m_columns, horizontalScrollBar(), room.width());
    update(m_rows, verticalScrollBar(), room.height());
}

// Qt's distances only tell which bar moved; the new position is read from the bar. Everything is
// repainted, since fixed columns and rows don't move along with the rest.
void Grid::scrollContentsBy(int dx, int dy)
{
    if (dx)
        m_columns.scrollTo(m_columns.nthShown(horizontalScrollBar()->value()), viewport()->width());
    if (dy)
        m_rows.scrollTo(m_rows.nthShown(verticalScrollBar()->value()), roomForRows());
    viewport()->update();
    if (onScrolled)
        guarded("Grid scrolled", onScrolled);
}

// The axis limits the row to what the room allows. If the bar's value changes with it,
// scrollContentsBy does the repainting.
void Grid::setTopRow(int row)
{
    m_rows.scrollTo(row, roomForRows());
    updateScrollBars();
}

void Grid::setLeftColumn(int column)
{
    m_columns.scrollTo(column, viewport()->width());
    updateScrollBars();
}

int Grid::visibleRowCount() const
{
    return m_rows.fullyVisible(roomForRows());
}

int Grid::visibleColumnCount() const
{
    return m_columns.fullyVisible(viewport()->width());
}

QRect Grid::cellRect(int column, int row) const
{
    const GridAxis::Span x = m_columns.span(column, viewport()->width());
    const GridAxis::Span y = m_rows.span(row, viewport()->height());
    return x.size && y.size ? QRect(x.start, y.start, x.size, y.size) : QRect();
}

QPoint Grid::cellAt(QPoint position) const
{
    const QPoint cell(m_columns.at(position.x()), m_rows.at(position.y()));
    // Outside the cells in one direction counts as outside in both, so a caller may test either
    // coordinate.
    return cell.x() < 0 || cell.y() < 0 ? QPoint(-1, -1) : cell;
}

bool Grid::event(QEvent *event)
{
    if (event->type() == QEvent::LayoutRequest)
        updateScrollBars();
    return QAbstractScrollArea::event(event);
}

void Grid::resizeEvent(QResizeEvent *)
{
    updateScrollBars();
}

// Fonts

void Grid::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::FontChange)
        followFont();
    viewport()->update();
    QAbstractScrollArea::changeEvent(event);
}

// The kept fonts derive from the former font. They must go first, because setting the row height
// measures the text through cellFont.
void Grid::followFont()
{
    m_fonts.clear();
    if (m_rowsFollowFont)
        setDefaultRowHeight(0);
}

const CellFont &Grid::cellFont(const CellLook &look) const
{
    // Bold and italic take the values 0 to 3 within each step of growth, so keys don't collide:
    // growth 2 and bold give 10, growth -1 with both gives -1.
    const int key = look.fontGrowth * 4 + look.bold * 2 + look.italic;
    const auto known = m_fonts.find(key);
    if (known != m_fonts.end())
        return known->second;
    QFont own = font();
    // QFontInfo also knows the points of a font that was set in pixels, where the font itself
    // answers -1. The result stays at 1 point or more.
    if (look.fontGrowth)
        own.setPointSizeF(std::max(1.0, QFontInfo(own).pointSizeF() + look.fontGrowth));
    own.setBold(own.bold() || look.bold);
    own.setItalic(own.italic() || look.italic);
    return m_fonts.emplace(key, own).first->second;
}

// Measures with the growth and boldness from the display settings, so a column sized by it has
// room for emphasised text. A negative growth counts as 0.
int Grid::textWidth(const QString &text) const
{
    return cellFont({.fontGrowth = qint8(std::max(0, GrowFont)), .bold = BoldFont}).width(text);
}

int Grid::letterWidth() const
{
    return textWidth(LetterSample);
}

// Scales a width that was chosen for another font: 100 at a former sample width of 140 becomes 120
// when the sample now takes 168. Without a former width, the plain cell font stands in. The
// product is formed in 64 bits, and the divisor is at least 1.
int Grid::adaptedWidth(int width, int letterWidth) const
{
    const int former = letterWidth > 0 ? letterWidth : cellFont({}).width(LetterSample);
    return int(qint64(width) * this->letterWidth() / std::max(1, former));
}

int Grid::textHeight() const
{
    return cellFont({}).height();
}

// The text alone, in the cell's own font; margins, picture and sort mark are not included.
int Grid::contentWidth(int column, int row) const
{
    const CellView view = cell(column, row);
    return cellFont(view.look).width(view.text);
}

// Painting

bool Grid::isFixed(int column, int row) const
{
    return column < m_columns.fixed || row < m_rows.fixed;
}

void Grid::updateCell(int column, int row)
{
    // For a cell that is out of view the rectangle is empty, and Qt then repaints nothing.
    if (viewport()->isVisible())
        viewport()->update(cellRect(column, row));
}

void Grid::setSortMark(int column, bool descending)
{
    if (column == m_sortColumn && descending == m_sortsDescending)
        return;
    m_sortColumn = column;
    m_sortsDescending = descending;
    viewport()->update();
}

void Grid::paintEvent(QPaintEvent *event)
{
    // A refresh may have left fewer rows than the scroll bars know of.
    m_columns.scrollTo(m_columns.first(), viewport()->width());
    m_rows.scrollTo(m_rows.first(), roomForRows());

    QPainter painter(viewport());
    for (const QRect &piece : event->region()) {
        // One rectangle to clip to instead of hundreds: twice as fast.
        if (event->region().rectCount() > 1)
            painter.setClipRect(piece);
        // Also covers the space beyond the last column and row, which no cell paints.
        painter.fillRect(piece, palette().color(QPalette::Window));
        const auto columns = m_columns.spans(piece.left(), piece.right());
        const auto rows = m_rows.spans(piece.top(), piece.bottom());
        for (const GridAxis::Span &y : rows) {
            for (const GridAxis::Span &x : columns) {
                const QRect rect(x.start, y.start, x.size, y.size);
                // Must come before the cell, which covers all of it but the strips to the right
                // and below.
                drawLines(painter, rect, x.index, y.index);
                drawCell(painter, rect, x.index, y.index);
            }
        }
    }
    // Selection, note and drag mark may reach across several pieces, so the clip to the last one
    // has to go first.
    painter.setClipping(false);
    drawSelection(painter);
    drawNote(painter);
    if (m_drag.kind == Drag::MoveColumn && m_drag.target >= 0) {
        const GridAxis::Span target = m_columns.span(m_drag.target, viewport()->width());
        // The mark stands where the column will land: behind the target when moving right, before
        // it when moving left. Dragging column 1 onto 4 marks the end of 4, dragging 3 onto 1 the
        // start of 1.
        const int x = m_drag.target > m_drag.cell.x() ? target.end() : target.start;
        painter.fillRect(x - 1, 0, 3, viewport()->height(), palette().color(QPalette::Link));
    }
}

void Grid::setNote(const QString &note)
{
    // exchange returns the former note, so an equal one costs no repaint. The note takes room from
    // the rows, which is why the scroll bars are fitted again.
    if (std::exchange(m_note, note) == note)
        return;
    updateScrollBars();
    viewport()->update();
}

/// It stands below the rows, also below the last one.
int Grid::noteHeight() const
{
    return m_note.isEmpty() ? 0 : 2 * textHeight();
}

void Grid::drawNote(QPainter &painter) const
{
    if (m_note.isEmpty())
        return;
    const int height = noteHeight();
    // Right below the last row, or at the lower edge if the rows reach further. In a viewport of
    // 300 with a note of 40, rows of 100 put it at 100 and rows of 500 at 260. The inner max keeps
    // the limits in order when the viewport is lower than the note.
    const int top = std::clamp(m_rows.extent(), 0, std::max(0, viewport()->height() - height));
    const QRect line(0, top, viewport()->width(), height);
    painter.fillRect(line, palette().color(QPalette::Base));
    painter.setFont(font());
    painter.setPen(palette().color(QPalette::Text));
    painter.drawText(line, Qt::AlignCenter, m_note);
}

/// Behind and below a cell. There are thousands of them: they are fainter than other lines.
void Grid::drawLines(QPainter &painter, const QRect &rect, int column, int row) const
{
    const int width = m_rows.lineWidth;
    if (!width)
        return;
    QColor color = palette().color(QPalette::Mid);
    if (!isFixed(column, row)) {
        const QColor cell = palette().color(QPalette::Base);
        // Halfway between line and cell colour: 160 and 240 give 200. Lines of fixed cells keep
        // the full colour.
        color.setRgb((color.red() + cell.red()) / 2, (color.green() + cell.green()) / 2,
                     (color.blue() + cell.blue()) / 2);
    }
    painter.fillRect(rect.adjusted(0, 0, width, width), color);
}

void Grid::drawCell(QPainter &painter, const QRect &rect, int column, int row) const
{
    CellView view;
    // If cell() fails, the view stays empty and the cell is painted without text, while the others
    // follow.
    guarded("DrawCell", [&] { view = cell(column, row); });
    const CellLook &look = view.look;
    const bool fixed = isFixed(column, row);
    const bool ownBackground = look.background != CellLook::Unset;
    const QPalette &colors = viewport()->palette();
    painter.fillRect(rect,
                     ownBackground ? toQColor(look.background)
                                   : colors.color(fixed ? QPalette::Button : QPalette::Base));
    // The cell's own text colour comes first, then one that contrasts with its own background,
    // then the palette's. The sort mark uses this pen too.
    if (look.text != CellLook::Unset)
        painter.setPen(toQColor(look.text));
    else if (ownBackground)
        painter.setPen(toQColor(ContrastingTextColor(look.background, Black)));
    else
        painter.setPen(colors.color(fixed ? QPalette::ButtonText : QPalette::Text));

    QRect room = rect;
    if (row == 0 && column == m_sortColumn) {
        const int size = (rect.height() - 4) / 2;
        const QRect mark(rect.right() - size - 1, rect.top() + 2, size, size);
        drawTriangle(painter, mark, m_sortsDescending);
        // The text gives way to the mark only if it fits beside it with both margins. In a cell
        // 100 wide and 20 high the mark is 8 wide and starts at 90, so a title of up to 82 makes
        // room; a longer one keeps the whole cell and is drawn over the mark.
        if (cellFont(look).width(view.text) + 2 * Margin <= mark.left() - rect.left())
            room.setRight(mark.left() - 1);
    }
    drawContent(painter, room, view);
    if (look.frame != CellLook::Unset)
        drawEdges(painter, rect, look.frameEdges, look.frameWidth, toQColor(look.frame));
    // Drawn last, so it covers the upper edge of a frame.
    if (look.topLine != CellLook::Unset)
        drawEdges(painter, rect, Qt::TopEdge, 2, toQColor(look.topLine));
}

// Pictures shrink to the height but don't grow: 32 by 32 becomes 20 by 20 in a row of 20, while 16
// by 16 stays.
QSize Grid::pictureSize(const QPixmap &picture, int height)
{
    const QSize size = picture.deviceIndependentSize().toSize();
    return size.height() <= height ? size : size.scaled(size.width(), height, Qt::KeepAspectRatio);
}

void Grid::drawContent(QPainter &painter, const QRect &rect, const CellView &view) const
{
    const bool toRight = view.look.alignment & Qt::AlignRight;
    const bool centred = view.look.alignment & Qt::AlignHCenter;
    // The margin is on the side that the text leans on; centred text has none. Right wins if both
    // flags are set.
    QRect room = rect.adjusted(toRight || centred ? 0 : Margin, 0, toRight ? -Margin : 0, 0);
    if (const QPixmap *picture = view.look.picture.get()) {
        const QSize size = pictureSize(*picture, rect.height());
        // A picture without text is centred; with text it stands at the left, and the text's room
        // begins where it ends.
        const int x = view.text.isEmpty() ? rect.center().x() - size.width() / 2 : rect.left() + 2;
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawPixmap(QRect({x, rect.center().y() + 1 - size.height() / 2}, size), *picture);
        room.setLeft(x + size.width());
    }
    if (view.text.isEmpty())
        return;

    const CellFont &font = cellFont(view.look);
    QString text = view.text;
    int spare = room.width() - font.width(text);
    if (spare < 0) {
        // What is left of a number must not pass for a number.
        text = font.elided(text, room.width());
        // In a very narrow cell even the shortened text can be too wide. Zero then makes it start
        // at the left end of its room instead of before it.
        spare = std::max(room.width() - font.width(text), 0);
    }
    const int x = room.left() + (toRight ? spare : centred ? spare / 2 : 0);
    font.draw(painter, {x, rect.top() + (rect.height() - font.height()) / 2}, text);
}

/// A frame leaves the colours of the cells as they are.
void Grid::drawSelection(QPainter &painter) const
{
    QRect rect = cellRect(m_selected.x(), m_selected.y());
    if (m_selectsRows) {
        const auto row = m_rows.span(m_selected.y(), viewport()->height());
        const auto columns = m_columns.spans(0, viewport()->width());
        // The frame spans from the left edge to the end of the last column in view. With no
        // column, or a row without height, the rectangle is empty and nothing is drawn.
        rect = columns.empty() ? QRect() : QRect(0, row.start, columns.back().end(), row.size);
    }
    if (!rect.isEmpty())
        drawEdges(painter, rect, CellLook().frameEdges, 2, palette().color(QPalette::Link));
}

QSize Grid::wholeSize() const
{
    return {m_columns.extent(), m_rows.extent()};
}

// Draws a row onto any paint device, from the first column on and regardless of scrolling. Returns
// where the next row starts, so calls can be chained: y 0, height 20 and lines of 1 give 21. A row
// of no height returns y unchanged.
int Grid::drawRow(QPainter &painter, int y, int row) const
{
    const int height = rowHeight(row), width = painter.device()->width();
    if (!height)
        return y;
    // Stops at the first column that would start beyond the device; one that starts before its
    // edge is still drawn. Columns of no width take no space, not even for a line.
    for (int column = 0, x = 0; column < columnCount() && x < width; ++column) {
        const int cellWidth = columnWidth(column);
        if (!cellWidth)
            continue;
        const QRect rect(x, y, cellWidth, height);
        drawLines(painter, rect, column, row);
        drawCell(painter, rect, column, row);
        x += cellWidth + gridLineWidth();
    }
    return y + height + gridLineWidth();
}
