#pragma once

#include "Grid.h"

#include <QStringList>

/// A grid that keeps a text and a look per cell. The fill sets both; setting what is there already
/// costs nothing, a change repaints that cell. Row 0 often holds the columns' codes or titles.
class TStringGrid : public Grid
{
    Q_OBJECT

public:
    explicit TStringGrid(QWidget *parent = nullptr); ///< 5 by 5

    /// Texts and sizes survive a shrink and come back when the grid grows.
    void setColumnCount(int columns) { setCounts(columns, rowCount()); }
    void setRowCount(int rows) { setCounts(columnCount(), rows); }

    /// Outside the current size a text is empty, and writing is harmless.
    const QString &text(int column, int row) const;
    void setText(int column, int row, const QString &text);
    const CellLook &look(int column, int row) const;
    void setLook(int column, int row, const CellLook &look);
    /// What is shown may differ from the text: a title's alias, a time without its markers.
    void setCell(int column, int row, const QString &text, const CellLook &look);
    void setCell(int column, int row, const QString &text, const CellLook &look,
                 const QString &shownText);

    int columnTitled(const QString &title) const; ///< in any case; the first one, or -1
    QStringList rowTexts(int row) const;
    void setRowTexts(int row, const QStringList &texts);
    void clearBelowTitles();

    /// Changes text and look when a cell is painted: for looks that follow the selection or the
    /// options, in a grid too large to set them all.
    std::function<void(int column, int row, CellView &cell)> onCell;

    void moveColumn(int from, int to) override;
    CellView cell(int column, int row) const override;

private:
    struct Cell
    {
        QString text;
        QString shownText;
        CellLook look;
    };
    const Cell &at(int column, int row) const;
    Cell *find(int column, int row); ///< null outside the current size

    std::vector<std::vector<Cell>> m_cells;
};
