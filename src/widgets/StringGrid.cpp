/*
 * Stores a text, a shown text and a look per cell, in rows that are allocated when first written
 * to. Reading goes through at(), which has an empty cell for whatever is not stored; writing goes
 * through find(), which makes room. The setters all end in the longest setCell(), which repaints
 * only when the visible part changes. cell() hands out the view, after onCell had its chance to
 * alter it.
 */
#include "StringGrid.h"

TStringGrid::TStringGrid(QWidget *parent) : Grid(parent)
{
    setCounts(5, 5);
}

const TStringGrid::Cell &TStringGrid::at(int column, int row) const
{
    // Static, because callers get a reference that outlives this call.
    static const Cell empty;
    const bool inside = column >= 0 && row >= 0 && column < columnCount() && row < rowCount()
        && size_t(row) < m_cells.size() && size_t(column) < m_cells[size_t(row)].size();
    return inside ? m_cells[size_t(row)][size_t(column)] : empty;
}

TStringGrid::Cell *TStringGrid::find(int column, int row)
{
    if (column < 0 || row < 0 || column >= columnCount() || row >= rowCount())
        return nullptr;
    // Storage grows here and is not cut when the grid shrinks. In a new 5 by 5 grid, writing to
    // row 3 makes five rows, but only row 3 gets its five cells.
    if (size_t(row) >= m_cells.size())
        m_cells.resize(size_t(rowCount()));
    std::vector<Cell> &cells = m_cells[size_t(row)];
    if (size_t(column) >= cells.size())
        cells.resize(size_t(columnCount()));
    return &cells[size_t(column)];
}

const QString &TStringGrid::text(int column, int row) const
{
    return at(column, row).text;
}

const CellLook &TStringGrid::look(int column, int row) const
{
    return at(column, row).look;
}

void TStringGrid::setText(int column, int row, const QString &text)
{
    // The shown text becomes the text itself, so an alias set earlier is replaced; setLook() keeps
    // it.
    setCell(column, row, text, look(column, row));
}

void TStringGrid::setLook(int column, int row, const CellLook &look)
{
    setCell(column, row, text(column, row), look, at(column, row).shownText);
}

void TStringGrid::setCell(int column, int row, const QString &text, const CellLook &look)
{
    setCell(column, row, text, look, text);
}

void TStringGrid::setCell(int column, int row, const QString &text, const CellLook &look,
                          const QString &shownText)
{
    Cell *cell = find(column, row);
    if (!cell)
        return;
    // Compared before anything is overwritten. A text that changes behind the same shown text is
    // stored below, but needs no repaint.
    const bool changed = cell->shownText != shownText || cell->look != look;
    cell->text = text;
    if (!changed)
        return;
    cell->shownText = shownText;
    cell->look = look;
    updateCell(column, row);
}

CellView TStringGrid::cell(int column, int row) const
{
    const Cell &cell = at(column, row);
    CellView view{cell.shownText, cell.look};
    if (onCell)
        onCell(column, row, view);
    return view;
}

int TStringGrid::columnTitled(const QString &title) const
{
    for (int column = 0; column < columnCount(); ++column) {
        if (text(column, 0).compare(title, Qt::CaseInsensitive) == 0)
            return column;
    }
    return -1;
}

QStringList TStringGrid::rowTexts(int row) const
{
    QStringList texts;
    for (int column = 0; column < columnCount(); ++column)
        texts += text(column, row);
    return texts;
}

void TStringGrid::setRowTexts(int row, const QStringList &texts)
{
    // value() gives an empty string past the end of the list, so a short list clears the remaining
    // columns.
    for (int column = 0; column < columnCount(); ++column)
        setText(column, row, texts.value(column));
}

void TStringGrid::clearBelowTitles()
{
    for (int row = 1; row < rowCount(); ++row) {
        for (int column = 0; column < columnCount(); ++column)
            setCell(column, row, {}, {});
    }
}

void TStringGrid::moveColumn(int from, int to)
{
    for (int row = 0; row < rowCount(); ++row) {
        // Rows are allocated lazily, and moveElement() needs both positions to exist; asking for
        // the last column fills the row.
        find(columnCount() - 1, row); // the row now has a cell for every column
        moveElement(m_cells[size_t(row)], from, to);
    }
    Grid::moveColumn(from, to);
}
