#pragma once

#include "CellLook.h"
#include "CompetitorRecords.h"

/// The colours of a grid with a row per car. A look is worked out once per row and refresh.

struct RowOptions
{
    bool shadeRows = true;
    bool carColorRows = false;
    bool penIsOwnColor = false; ///< also on the usual car colour
};

/// What the cells of a row share.
struct RowLook
{
    const TCompetitorInfo *car = nullptr; ///< as shown, live or replayed
    bool isTeamCar = false;
    bool isFirstTeamCar = false;
    bool hasOwnColors = false;
    Color classColor = CellLook::Unset;
    /// Of cells without colours of their own: the car's colour, else the team's, else the shading.
    CellLook look;

    /// Of place, number, name and class: the team's colour, else that of the class.
    CellLook identityLook() const;
    /// Colour and font of the team cars; other cars leave the cell as it is.
    void markTeamCar(CellLook &cell) const;
    /// The colours that the user gave this car; without any the cell stays as it is.
    void markOwnColors(CellLook &cell) const;
};
/// Row 1 is the first one below the titles. Without a car it is only shaded.
RowLook rowLook(const TCompetitorInfo *car, int row, const RowOptions &options = {});

bool isShadedRow(int row);
bool hasOwnColors(const TCompetitorInfo &car);
/// Unset for a class without a colour, or one that the session doesn't have. Adds no class.
Color classColor(const QString &className);
/// Behind a whole row that ran under a green, yellow or red flag; unset for the others.
Color flagRowColor(const QString &flag);
/// The cell's text colour, or as near to it as can be read on its background.
Color readableText(const CellLook &look);

// The title row

CellLook titleLook();
/// Without "*", and a section under its alias when that is asked for.
QString shownTitle(const QString &title);
