#pragma once

#include "RunningOrderCells.h"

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
/// Gives the grid the titles and the widths. Later columns that a file lacks take the first places
/// that it leaves empty.
void layOutOrderColumns(TStringGrid &grid, QStringList titles, const ShownOrderColumns &shown);
/// Room for a text in any row.
int orderColumnWidth(const TStringGrid &grid, const QString &text);
