#pragma once

#include "Colors.h"

#include <QFont>
#include <QPointer>
#include <QSet>
#include <QWidget>

#include <functional>
#include <vector>

class QPaintDevice;
class TDBGrid;
class TStringGrid;
struct GridPrintOptions;

struct PrintedCell
{
    QString text;
    Color background = White;
    Color color = Black;
    Qt::Alignment alignment = Qt::AlignLeft;
};

/// A grid on its way to paper, in pixels of the printer.
struct PrintedTable
{
    struct Column
    {
        int index; ///< in the grid
        double width;
    };
    QString title;
    QFont font;
    std::vector<Column> columns; ///< without those that are hidden
    int rowCount = 0; ///< with the titles
    int rowHeight = 0;
    int padding = 0; ///< between a text and the sides of its box
    QPointer<const QWidget> grid; ///< that the cells are read from
    std::function<PrintedCell(int column, int row)> cell;
};

/// A table as the paper has room for it: without empty columns, smaller when it is too wide, and in
/// several tables that each tell whose row it is when the letters could no longer be read.
class FittedTable
{
public:
    FittedTable(PrintedTable table, int width);

    /// Looks at a row, as a long table has many. True while others have to be looked at.
    bool step();
    std::vector<PrintedTable> parts() const; ///< after that

private:
    using Column = PrintedTable::Column;
    bool findEmptyColumns();
    std::vector<Column> carsKeys() const;
    bool findKeys();
    std::vector<Column> keys() const; ///< that each part has
    bool fits() const;
    std::vector<PrintedTable> split(double scale) const;

    PrintedTable m_table;
    int m_width;
    int m_row = 1; ///< the next one
    std::vector<Column> m_empty; ///< in the rows before
    std::vector<Column> m_keys;
    size_t m_further = 0; ///< the place behind the keys of a column that may be one, too; 0 = none
    QSet<QString> m_seen; ///< the keys of the rows before
};

PrintedTable printedTable(const TStringGrid &grid, const GridPrintOptions &options,
                          const QPaintDevice &paper);
PrintedTable printedTable(const TDBGrid &grid, const GridPrintOptions &options,
                          const QPaintDevice &paper);
