#pragma once

#include "RunningOrderCells.h"

#include <QHash>

class TStringGrid;

/// The columns of the running order's grid. Their titles say what they show, and a file keeps them
/// in the order that the user gave them.

QStringList defaultOrderTitles();
QStringList loadOrderTitles(); ///< the default ones without a file
void saveOrderTitles(const QStringList &titles);

/// Count for a title that is none of them.
OrderColumn orderColumn(const QString &title);

struct ShownOrderColumns
{
    bool frozen = false;
    bool details = false;
    bool toUs = false;
    bool driver = false;

    bool operator==(const ShownOrderColumns &) const = default;
};
/// By title; 0 = hidden by the user.
using OrderColumnWidths = QHash<QString, int>;
/// Those of the grid, without columns that no option asked for.
OrderColumnWidths orderColumnWidths(const TStringGrid &grid);
/// Gives the grid the titles and the widths, usual ones where none are kept. Later columns that a
/// file lacks take the first places that it leaves empty.
void layOutOrderColumns(TStringGrid &grid, QStringList titles, const ShownOrderColumns &shown,
                        const OrderColumnWidths &kept);
/// Room for a text in any row.
int orderColumnWidth(const TStringGrid &grid, const QString &text);
/// The user has made it narrower than usual.
bool isNarrowed(const TStringGrid &grid, int column);
