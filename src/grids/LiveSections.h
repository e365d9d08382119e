#pragma once

#include "FilterMenu.h"
#include "LiveCells.h"
#include "OrderRecords.h"

class Form;
class SettingsFile;
class TStringGrid;

/// The live sections: a row per car with its time in each section of the lap in progress, and the
/// difference to a reference lap.
class LiveSections
{
public:
    explicit LiveSections(Form &owner);

    TStringGrid *sgdLiveSections;
    Menu ppmLiveSections;
    MenuItem mnuCopyLiveSectionsToClipboard, mnuCopyLiveSectionsGraphicToClipboard,
        mnuSetLiveSectionFont;
    MenuItem mnuResetLiveSectionColumns, mnuResetSectionColumns, mnuShowColumnAsSpeed,
        mnuHideColumn, mnuFreezeColumns, mnuHideCompetitor;
    MenuItem mnuSnTn, mnuIn, mnuLn, mnuPn, mnuSpeedSections, mnuCustomSections, mnuBasicFieldsOnly,
        mnuResetonNewSession, mnuShowAllLiveSections, mnuLiveSectionsExcludeOtherClasses;
    FilterMenu mnuLiveSectionClasses;
    MenuItem mnuAllAsSpeed, mnuHideDeltas, mnuOnlyDeltas, mnuClearSectionsonNewLap, mnuHideSections,
        mnuLiveSectionsByTrackPosition, mnuLiveSectionsbyProjRank, mnuUseProjTimeForP1,
        mnuIncludeProjTimes;
    MenuItem mnuVsBS, mnuVsBL, mnuVsP1;

    GridOptions options;
    bool holdsLastSpeed = false; ///< of the results: "Show As Speed"
    std::function<void()> onColumns; ///< titles or widths changed
    std::function<void()> onFill; ///< the rows are up to date

    void RefreshLiveSections();
    /// For another track: all columns anew, unless the user keeps his.
    void trackChanged();
    void loadColumns(const SettingsFile &settings);
    void saveColumns(SettingsFile &settings) const;

private:
    void buildMenu();
    void applyOption(MenuItem *sender);
    void SetLiveSectionsColumns();
    void SetLiveSectionsColumnWidths(bool fromTitles);
    void ResetSectionColumns();
    void applySpeedTitles();
    void showAsSpeed();
    void hideCompetitor();
    void columnsChanged();
    int timeWidth() const;

    const TArrayOfScoreboard &order() const;
    bool shows(const TCompetitorInfo &car);
    int fillRows();

    Form &m_owner;
    std::vector<LiveColumn> m_columns;
    int m_popupColumn = -1;
    int m_popupRow = -1;
};
