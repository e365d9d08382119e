#pragma once

#include "ResultsWriters.h"
#include "RowColors.h"

/// Places that the cars have gained since the start, ascending; empty unless a column shows them.
extern DynArray<qint32> PositionsGainedList;

/// What the main menu says about the grids.
struct GridOptions : RowOptions
{
    bool borders = true;
    bool heatMap = false; ///< of the results popup
    bool sortScoreboard = false;
};

/// Here only number, name and class are bold, and a car that is off the track is in italics.
RowLook gridRowLook(const TCompetitorInfo *car, int row, const RowOptions &options);
/// In an oval qualifying the cars on their run, and those that wait for it, stand out.
RowLook resultsRowLook(const TCompetitorInfo &car, int row, const GridOptions &options);

/// A cell as it is painted: its text without marks.
struct ShownCell
{
    QString text;
    CellLook look;
};
ShownCell resultsCellLook(const ResultsColumn &column, const QString &text, const RowLook &row,
                          const GridOptions &options);

/// Number, name and place stand in the colours of class, team and car.
CellLook identityLook(const QString &title, const RowLook &row);
