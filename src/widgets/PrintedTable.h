#pragma once

#include "Colors.h"

#include <QFont>
#include <QString>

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
    std::vector<Column> columns; ///< without those that are hidden or have no text
    int rowCount = 0; ///< with the titles
    int rowHeight = 0;
    int padding = 0; ///< between a text and the sides of its box
    std::function<PrintedCell(int column, int row)> cell;

    /// Smaller when it is too wide, and in several tables that each tell whose row it is
    /// when the letters could no longer be read.
    std::vector<PrintedTable> fittedInto(int width) const;

private:
    std::vector<Column> keys() const;
    bool tellsRowsApart(const std::vector<Column> &some) const;
    std::vector<PrintedTable> split(double scale, int width, const std::vector<Column> &keys) const;
};

PrintedTable printedTable(const TStringGrid &grid, const GridPrintOptions &options,
                          const QPaintDevice &paper);
PrintedTable printedTable(const TDBGrid &grid, const GridPrintOptions &options,
                          const QPaintDevice &paper);
