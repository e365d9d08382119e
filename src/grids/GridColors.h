#pragma once

#include "CellLook.h"
#include "ResultsWriters.h"

/// Places that the cars have gained since the start, ascending; empty unless a column shows them.
extern DynArray<qint32> PositionsGainedList;

/// What the main menu says about the grids.
struct GridOptions
{
    bool shadeRows = true;
    bool carColorRows = false;
    bool borders = true;
    bool heatMap = false; ///< of the results popup
    bool sortScoreboard = false;
};

/// What the cells of a row share, worked out once per refresh.
struct RowLook
{
    const TCompetitorInfo *car = nullptr; ///< as shown, live or replayed
    bool isTeamCar = false;
    bool isFirstTeamCar = false;
    Color classColor = CellLook::Unset;
    CellLook look; ///< of cells without colours of their own

    /// Colours of the team cars, which columns with a colour of their own take too.
    void markTeamCar(CellLook &cell) const;
};
RowLook rowLook(const TCompetitorInfo *car, int row, const GridOptions &options);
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
/// The title row: sections under their alias, when that is asked for.
QString shownTitle(const QString &title);
CellLook titleLook();
