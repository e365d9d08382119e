#pragma once

#include "BestSplits.h"
#include "Menu.h"

class Form;
class LiveSections;
class TStringGrid;

/// The best splits stand above the live sections, with the same columns.
class BestSplitsGrid
{
public:
    BestSplitsGrid(Form &owner, LiveSections &live);

    TStringGrid *sgdFastestSplits;
    Menu ppmFastestSplits;
    MenuItem mnuCopyFastestSplitsToClipboard, mnuCopyFastestSplitsGraphicToClipboard;
    MenuItem mnuvsOptimal, mnuvsP1Optimal, mnuHideTeamCar, mnuHideDeltaRank, mnuHideLiveTeam,
        mnuShowLoss, mnuFLTAsPercentage;

    bool isHidden = false; ///< "Hide Fastest Splits" of the main menu

    void FillFastestSplits();

private:
    void buildMenu();
    void pnlSplitsResize();
    void SetFastestSplitsColumns();
    void followScrolling();
    void setMinimumSectionTime(int column, int row);
    void updateBests(bool fromLaps);
    void askForMinimum(const QString &section);

    LiveSections &m_live;
    std::vector<LiveColumn> m_columns;
};
