#pragma once

#include "FilterMenu.h"
#include "LiveCells.h"
#include "OrderRecords.h"

#include <QSet>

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
    MenuItem mnuMyClass;
    MenuItem mnuAllAsSpeed, mnuHideDeltas, mnuOnlyDeltas, mnuClearSectionsonNewLap, mnuHideSections,
        mnuLiveSectionsByTrackPosition, mnuLiveSectionsbyProjRank, mnuUseProjTimeForP1,
        mnuIncludeProjTimes;
    MenuItem mnuVsBS, mnuVsBL, mnuVsP1, mnuVsCarBestSplits, mnuvsCarBestLap;

    GridOptions options;
    std::function<void()> onColumns; ///< titles, widths or font changed
    std::function<void()> onFill; ///< the rows are up to date

    void RefreshLiveSections();
    /// For another track: all columns anew, unless the user keeps his.
    void trackChanged();
    void sessionCleared(); ///< likewise
    void setFont(const QFont &font);
    const std::vector<LiveColumn> &columns() const { return m_columns; }
    LiveOptions::Reference reference() const; ///< of the differences
    void loadColumns(const SettingsFile &settings);
    void saveColumns(SettingsFile &settings) const;

private:
    void buildMenu();
    void applyOption(MenuItem *sender);
    void resetColumns();
    void ResetSectionColumns();
    void setColumns(const QStringList &titles, const std::vector<int> &widths);
    void keepColumns(bool (*isKept)(const LiveColumn &));
    void addMissingSections();
    /// Columns come and go with the options, the track and the kind of session. Those that stay
    /// keep the place and the width that the user gave them, also when that is none.
    void SetLiveSectionsColumnWidths();
    bool isWanted(const LiveColumn &column) const; ///< by the options
    bool isSectionWanted(const LiveColumn &column) const;
    int defaultWidth(const LiveColumn &column) const;
    void applySpeedTitles();
    void showAsSpeed();
    void hideCompetitor();
    void followSession();
    void columnsChanged();
    void showTitles();
    int timeWidth() const;

    CarFilter filter();
    std::vector<const TCompetitorInfo *> cars();
    void fillRows(const std::vector<const TCompetitorInfo *> &cars);

    Form &m_owner;
    std::vector<LiveColumn> m_columns;
    QSet<QString> m_unwanted; ///< columns without a width for an option's sake, not the user's
    QStringList m_madeFor; ///< the kind of session and the sections
    int m_popupColumn = -1;
    int m_popupRow = -1;
    QString m_popupNumber; ///< of the car that was there: the rows change places
    QStringList m_numbers; ///< by row, of the cars in them
    QStringList m_hiddenCars; ///< by the user
};
