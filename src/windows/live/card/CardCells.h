#pragma once

#include "DataGrid.h"

/// How a time card's grid shows its table, or what a query has made of it.

struct CardColumnOptions
{
    bool trackSections = false;
    bool trapSections = false;
    bool pitSections = false;
    bool logicalSections = false;
    bool intermediateSections = false;
    bool customSections = false;
    bool weather = false;
    bool engine = false;
    bool team = false;
};
/// A column per field; those that the options leave out have no width.
std::vector<TDBGrid::Column> cardColumns(const RecordSet &records, const Grid &grid,
                                         const CardColumnOptions &options);
/// The grid's columns, as a layout gave them. Where it has none of those that an option asks for,
/// it is older than the option: they get their widths.
std::vector<TDBGrid::Column> withChosenColumns(const TDBGrid &grid,
                                               const CardColumnOptions &options);

struct CardCellOptions
{
    bool severalCars = false;
    bool carColorRows = false;
    bool asSpeeds = false;
    bool economy = false; ///< fuel per distance, not per lap
};
QString cardTitle(const QString &field, const CardCellOptions &options);
/// Gives a cell its text and look. `row` is where the grid has the record, from 1.
void showCardCell(const RecordSet &records, int record, int row, const QString &field,
                  const CardCellOptions &options, CellView &cell);
