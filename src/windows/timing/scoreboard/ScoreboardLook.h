#pragma once

#include "CellLook.h"
#include "CompetitorRecords.h"
#include "SessionRecords.h"

/// The colours and marks of a scoreboard's cells.

struct ScoreboardStyle
{
    const TSessionInfo &session;
    bool shadeRows = true;
    bool marksAdvancing = true; ///< the cars that would reach the next round of a qualifying
    Color background = CellLook::Unset;
    Color textColor = CellLook::Unset;
    const TCompetitorInfo *lastToCross = nullptr;
    int rowHeight = 20;
};

/// What cells without colours of their own have. Without a car the row is only shaded.
CellLook scoreboardRowLook(const TCompetitorInfo *car, int row, const ScoreboardStyle &style);

/// Beside the place: what the car is doing.
struct PlaceMark
{
    enum Shape { None, Crossed, Gained, Overdue, InPit } shape = None;
    Color color = 0;

    bool operator==(const PlaceMark &) const = default;
};
PlaceMark placeMark(const TCompetitorInfo &car, bool hasGained, const TSessionInfo &session);

/// Turns a cell that has its text and the look of its row into what is shown.
using CellRule = void (*)(CellView &cell, const TCompetitorInfo &car, const ScoreboardStyle &style);
CellRule scoreboardCellRule(const QString &title);
/// Some codes are shown under a shorter name.
QString scoreboardTitle(const QString &title, bool asSpeed);
