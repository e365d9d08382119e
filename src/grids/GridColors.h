#pragma once

#include "ResultsWriters.h"
#include "RowColors.h"

/// What the main menu says about the grids.
struct GridOptions : RowOptions
{
    bool borders = true;
};

/// Here only number, name and class are bold, and a car that is off the track is in italics.
RowLook gridRowLook(const TCompetitorInfo *car, int row, const RowOptions &options);
/// In an oval qualifying the cars on their run, and those that wait for it, stand out.
RowLook resultsRowLook(const TCompetitorInfo &car, int row, const GridOptions &options);

CellLook resultsCellLook(const ResultsColumn &column, const ResultsCell &cell, const RowLook &row,
                         const ResultsContext &context);

/// Number, name and place stand in the colours of class, team and car.
CellLook identityLook(const QString &title, const RowLook &row);
