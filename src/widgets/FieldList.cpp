/*
 * Edits a column title in a box laid over the grid, and inserts or deletes columns. openOver fills
 * and places the box; a choice, Return or a loss of focus leads to finish, which hides it and
 * hands the text to onChosen. Being visible means that an edit is open, so leave can end it just
 * by hiding.
 */
#include "FieldList.h"

#include "Guarded.h"
#include "StringGrid.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QLineEdit>

FieldList::FieldList(TStringGrid &grid) : QComboBox(grid.viewport()), m_grid(grid)
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    hide();
    connect(this, &QComboBox::activated, this, &FieldList::finish);
    connect(lineEdit(), &QLineEdit::returnPressed, this, &FieldList::finish);
}

void FieldList::openOver(int column, const QStringList &codes)
{
    clear();
    addItems(codes);
    setEditText(m_grid.text(column, 0));
    m_isNewColumn = currentText().isEmpty();
    // A column scrolled out of view has no rectangle to open over, so it is scrolled in and
    // measured again.
    if (m_grid.cellRect(column, 0).isEmpty())
        m_grid.setLeftColumn(column);
    const QRect title = m_grid.cellRect(column, 0);
    const QSize size(std::max(title.width(), sizeHint().width()), sizeHint().height());
    // In a view 400 wide, a box of 120 over a title at 350 moves left to 280. If the box is wider
    // than the view, it starts at 0.
    const int rightmost = m_grid.viewport()->width() - size.width();
    setGeometry({{std::clamp(title.left(), 0, std::max(0, rightmost)), 0}, size});
    show();
    setFocus();
    lineEdit()->selectAll();
}

void FieldList::leave()
{
    hide();
}

/// Esc is the box's own key: menus of the window have one for it, too.
bool FieldList::event(QEvent *event)
{
    const bool isKey =
        event->type() == QEvent::ShortcutOverride || event->type() == QEvent::KeyPress;
    if (!isKey || static_cast<QKeyEvent *>(event)->key() != Qt::Key_Escape)
        return QComboBox::event(event);
    // Accepting the ShortcutOverride makes Qt deliver Esc as a key press here instead of
    // triggering a shortcut.
    event->accept();
    if (event->type() == QEvent::KeyPress && m_isNewColumn) {
        clearEditText(); // which takes the column away again
        finish();
    } else if (event->type() == QEvent::KeyPress) {
        leave();
    }
    return true;
}

void FieldList::focusOutEvent(QFocusEvent *event)
{
    QComboBox::focusOutEvent(event);
    if (event->reason() != Qt::ActiveWindowFocusReason && event->reason() != Qt::PopupFocusReason)
        finish();
}

void FieldList::finish()
{
    if (!isVisible() || view()->isVisible()) // the box has lost the focus to its own list
        return;
    // Hiding moves the focus and so calls finish again, which then stops at the visibility check:
    // one edit is reported once.
    hide();
    const int known = findText(currentText(), Qt::MatchFixedString);
    guarded("Edit Column",
            [&] { onChosen(known < 0 ? currentText() : itemText(known), known >= 0); });
}

int insertGridColumn(TStringGrid &grid, int column)
{
    // With three columns and column 1, the new one is made at 3, gets the width of column 1 and
    // moves to 1.
    const int last = grid.columnCount();
    grid.setColumnCount(last + 1);
    if (column < 0 || column > last)
        column = last;
    grid.setText(last, 0, {});
    grid.setColumnWidth(last, grid.columnWidth(column));
    grid.moveColumn(last, column);
    return column;
}

bool deleteGridColumn(TStringGrid &grid, int column)
{
    const int last = grid.columnCount() - 1;
    if (column < 0 || column > last || last < 1)
        return false;
    // Shrinking the count cuts off the last column, so the unwanted one goes there first.
    grid.moveColumn(column, last);
    grid.setColumnCount(last);
    return true;
}
