/*
 * Turns mouse, wheel and key events into selection, scrolling, resizing and column moves, and
 * tells the handlers. A left press stores in m_drag what dragAt() finds, mouse moves act on it,
 * and the release takes it out and finishes the click or the column move. Keys go through
 * moveSelection(), which selects, scrolls and then calls onSelect. Handlers run inside guarded(),
 * mostly by way of call().
 */
#include "Grid.h"

#include "Guarded.h"
#include "ToolTips.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScrollBar>
#include <QToolTip>

// What the user does with a grid

namespace {

constexpr int SmallestSize = 8; ///< a column that is dragged smaller would be lost

// An unset handler is skipped, as calling an empty std::function would throw.
template <class Handler, class... Arguments>
void call(const Handler &handler, const Arguments &...arguments)
{
    if (handler)
        guarded("Grid", [&] { handler(arguments...); });
}

} // namespace

Grid::Drag Grid::dragAt(QPoint position) const
{
    // Columns are resized in the fixed rows, and rows in the fixed columns. In the corner where
    // both meet, the first test wins, so only column borders count there.
    const int column = m_columns.at(position.x()), row = m_rows.at(position.y());
    if (row >= 0 && row < m_rows.fixed) {
        if (const int border = m_columns.borderAt(position.x()); border >= 0)
            return {Drag::ResizeColumn, {border, row}};
    } else if (column >= 0 && column < m_columns.fixed) {
        if (const int border = m_rows.borderAt(position.y()); border >= 0)
            return {Drag::ResizeRow, {column, border}};
    }
    return {Drag::Click, cellAt(position)};
}

void Grid::mousePressEvent(QMouseEvent *event)
{
    const QPoint position = event->position().toPoint();
    const QPoint cell = cellAt(position);
    if (event->button() == Qt::LeftButton)
        m_drag = dragAt(position);
    // The right one, too: the menu's commands are meant for what lies under the pointer.
    if (cell.x() >= 0 && !isFixed(cell.x(), cell.y())) {
        // select() comes first so that onSelect finds the new selection in place. Pressing the
        // selected cell again calls onSelect too, although select() then does nothing.
        select(cell.x(), cell.y());
        call(onSelect, cell.x(), cell.y());
    }
    call(onMouseDown, cell.x(), cell.y(), event->button());
}

void Grid::mouseMoveEvent(QMouseEvent *event)
{
    const QPoint position = event->position().toPoint();
    if (m_drag.kind == Drag::None) {
        const Drag::Kind kind = dragAt(position).kind;
        viewport()->setCursor(kind == Drag::ResizeColumn    ? Qt::SplitHCursor
                                  : kind == Drag::ResizeRow ? Qt::SplitVCursor
                                                            : Qt::ArrowCursor);
        call(onMouseOver, cellAt(position).x(), cellAt(position).y());
        return;
    }
    const auto [column, row] = std::pair(m_drag.cell.x(), m_drag.cell.y());
    if (m_drag.kind == Drag::ResizeColumn) {
        // The size is measured from the start of the column, not from where the button went down.
        // With a start of 100, the pointer at 150 gives 50, and at 103 it gives the smallest, 8.
        const int start = m_columns.span(column, viewport()->width()).start;
        setColumnWidth(column, std::max(position.x() - start, SmallestSize));
    } else if (m_drag.kind == Drag::ResizeRow) {
        const int start = m_rows.span(row, viewport()->height()).start;
        setRowHeight(row, std::max(position.y() - start, SmallestSize));
    } else if (movesColumns && row >= 0 && row < m_rows.fixed && column >= m_columns.fixed) {
        // The kind stays MoveColumn once the pointer has left the column. Coming back sets the
        // target to -1, so that letting go there neither moves the column nor counts as a click on
        // its title.
        const int target = m_columns.at(position.x());
        if (target != column)
            m_drag.kind = Drag::MoveColumn;
        m_drag.target = target == column || target < m_columns.fixed ? -1 : target;
        viewport()->update();
    }
}

void Grid::mouseReleaseEvent(QMouseEvent *event)
{
    const QPoint cell = cellAt(event->position().toPoint());
    // The drag is taken out before any handler runs, so a handler that lets further mouse events
    // in finds none under way. Another button's release leaves a left drag as it is.
    const Drag drag = event->button() == Qt::LeftButton ? std::exchange(m_drag, {}) : Drag();
    if (drag.kind == Drag::ResizeColumn) {
        // The width was set while the mouse moved; only the news of it is left to give.
        call(onColumnResized, drag.cell.x());
    } else if (drag.kind == Drag::MoveColumn) {
        // A refresh may have taken columns away meanwhile.
        if (drag.target >= 0 && std::max(drag.cell.x(), drag.target) < columnCount()) {
            moveColumn(drag.cell.x(), drag.target);
            call(onColumnMoved, drag.cell.x(), drag.target);
        }
        viewport()->update();
    } else if (drag.kind == Drag::Click && cell.x() >= 0 && cell == drag.cell) {
        if (cell.y() < m_rows.fixed)
            titleClicked(cell.x());
        else
            call(onClick, cell.x(), cell.y());
    }
    call(onMouseUp, cell.x(), cell.y(), event->button());
}

void Grid::titleClicked(int column)
{
    call(onTitleClick, column);
}

void Grid::mouseDoubleClickEvent(QMouseEvent *event)
{
    const QPoint position = event->position().toPoint();
    // Qt sends this in place of the second press. No drag is stored here, so the release that
    // follows makes no second click. A double click on a border that can be dragged is left out.
    if (event->button() == Qt::LeftButton && dragAt(position).kind == Drag::Click)
        call(onDoubleClick, cellAt(position).x(), cellAt(position).y());
}

void Grid::wheelEvent(QWheelEvent *event)
{
    if (!wheelRows || !event->angleDelta().y()) {
        QAbstractScrollArea::wheelEvent(event);
        return;
    }
    // The rest is carried over: with 120 to a notch, three events of 50 add up to 150, which
    // scrolls one notch and keeps 30. Both division and remainder round towards zero, so scrolling
    // down works alike.
    m_wheelAngle += event->angleDelta().y(); // a touch pad sends parts of a notch
    const int notches = m_wheelAngle / QWheelEvent::DefaultDeltasPerStep;
    m_wheelAngle %= QWheelEvent::DefaultDeltasPerStep;
    setTopRow(topRow() - notches * wheelRows);
}

void Grid::select(int column, int row)
{
    // Neither scrolls to the cell nor calls onSelect; that is up to the callers.
    if (m_selected == QPoint(column, row))
        return;
    m_selected = {column, row};
    viewport()->update();
}

void Grid::setSelectsRows(bool wholeRows)
{
    m_selectsRows = wholeRows;
    viewport()->update();
}

void Grid::keyPressEvent(QKeyEvent *event)
{
    // At least 1, so that paging still moves when no row fits in completely.
    const int page = std::max(visibleRowCount(), 1);
    QPoint step;
    switch (event->key()) {
    case Qt::Key_Up:
        step = {0, -1};
        break;
    case Qt::Key_Down:
        step = {0, 1};
        break;
    case Qt::Key_Left:
        step = {-1, 0};
        break;
    case Qt::Key_Right:
        step = {1, 0};
        break;
    case Qt::Key_PageUp:
        step = {0, -page};
        break;
    case Qt::Key_PageDown:
        step = {0, page};
        break;
    case Qt::Key_Home:
        // Further than needed from any row; moveSelection() cuts it to the first or last one.
        step = {0, -rowCount()};
        break;
    case Qt::Key_End:
        step = {0, rowCount()};
        break;
    default:
        // Stays false when there is no handler or it has no use for the text. The event is then
        // ignored, and Qt offers the key to the parent widget.
        bool isTaken = false;
        if (onTyped && !event->text().isEmpty())
            guarded("Grid", [&] { isTaken = onTyped(event->text()); });
        event->setAccepted(isTaken);
        return;
    }
    moveSelection(step);
}

void Grid::moveSelection(QPoint step)
{
    // Cuts the target to the cells that aren't fixed, then walks on in the same direction over
    // hidden ones. From 5 by 1 with 6 hidden it gives 7. When only hidden ones are left that way,
    // the old index stays.
    const auto moved = [](const GridAxis &axis, int index, int by) {
        int target = std::clamp(index + by, axis.fixed, axis.count - 1);
        while (target >= axis.fixed && target < axis.count && axis.size(target) == 0)
            target += by < 0 ? -1 : 1;
        return target >= axis.fixed && target < axis.count ? target : index;
    };
    // Without this, std::clamp in moved() could get a lower bound above its upper one.
    if (m_rows.count <= m_rows.fixed || m_columns.count <= m_columns.fixed)
        return;
    // The first key only puts the selection into the top left cell in view, whatever step it
    // stands for.
    if (m_selected.y() < 0) {
        m_selected = {leftColumn(), topRow()};
        step = {};
    }
    select(moved(m_columns, m_selected.x(), step.x()), moved(m_rows, m_selected.y(), step.y()));
    // Both axes may have scrolled, so the scroll bars follow after them. Rows get only the room
    // that the note leaves.
    m_columns.reveal(m_selected.x(), viewport()->width());
    m_rows.reveal(m_selected.y(), roomForRows());
    updateScrollBars();
    call(onSelect, m_selected.x(), m_selected.y());
}

bool Grid::viewportEvent(QEvent *event)
{
    if (event->type() != QEvent::ToolTip || !toolTip)
        return QAbstractScrollArea::viewportEvent(event);
    const auto *help = static_cast<QHelpEvent *>(event);
    const QPoint cell = cellAt(help->pos());
    QString text;
    if (cell.x() >= 0)
        guarded("Grid", [&] { text = toolTip(cell.x(), cell.y()); });
    constexpr int MillisecondsToRead = 60'000;
    // An empty text, as outside the cells, makes Qt hide the tip. The rectangle makes it go when
    // the pointer leaves the cell.
    QToolTip::showText(help->globalPos(), forToolTip(text), viewport(),
                       cellRect(cell.x(), cell.y()), MillisecondsToRead);
    return true;
}
