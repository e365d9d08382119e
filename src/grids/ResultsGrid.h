#pragma once

#include "FieldList.h"
#include "FilterMenu.h"
#include "GridColors.h"
#include "OrderRecords.h"
#include "ResultsWriters.h"

#include <optional>

class Form;
class SettingsFile;
class TStringGrid;

/// The table of the main window: a row per car, with the columns that the user chose. A column is
/// its title, which is the code of its writer, and its width.
class ResultsGrid
{
public:
    explicit ResultsGrid(Form &owner);

    TStringGrid *sgdSessionResults;
    FieldList *cbxFieldList; ///< over the title being edited
    Menu ppmSessionResults;
    MenuItem mnuEditColumn, mnuInsertColumn, mnuDeleteColumn, mnuAutoSizeColumns;
    MenuItem mnuSelectAll, mnuClearAll, mnuFindCar, mnuFont, mnuSetLapFactor;
    MenuItem mnuCopyToClipboard, mnuCopytoClipboardCSV, mnuCopyGraphicToClipboard, mnuPrintResults;
    MenuItem mnuSortColumnTitles, mnuSessionTime, mnuFullName, mnuResultsShowAsSpeed, mnuSortByNTR,
        mnuSortbyQRank, mnuIncludeTowCar, mnuFlipwithTrackMap, mnuHeatMap;
    MenuItem mnuLapTimeRemaining, mnuLTR_AverageLap, mnuLTR_BestLap, mnuLTR_LastLap,
        mnuLTR_P1AverageLap, mnuLTR_P1BestLap, mnuLTR_P1LastLap;
    FilterMenu mnuClasses;
    MenuItem mnuMyClass;

    GridOptions options;
    bool liveGapOnTrack = false;
    std::function<void(MenuItem *)> onOption; ///< the user changed one of the popup's options
    std::function<void()> onTeamCars; ///< the user changed the list of team cars
    std::function<void()> onFont; ///< there is another one

    void UpdateScoreboard();
    int activeCars() const { return m_activeCars; } ///< "Active" ones, shown or not

    void setFont(const QFont &font);
    void SetDefaultResultsColumns();
    void SetResultsColumnWidths();
    static QStringList fieldCodes(); ///< that the editors offer; any other one can be typed
    int InsertColumn(int before); ///< -1: at the end. The place of the new one, which has no field
    void DeleteColumn(int column);
    void changeResultsField(int column, const QString &code); ///< without a code the column goes
    void loadColumns(const SettingsFile &settings);
    void saveColumns(SettingsFile &settings) const;

private:
    void followSession();
    void fitRows();
    void followTitles();
    void followTextOptions();

    // The fill
    CarFilter filter();
    bool passesFilter(const TCompetitorInfo &car);
    void fillPlain();
    void fillRanked(const TArrayOfScoreboard &ranked);
    void addRow(const TCompetitorInfo &car);
    void addEmptyRow();
    void clearRow(int row);
    void fitPicture(int column, const QPixmap &picture);
    int usualWidth(const QString &title) const;
    void fitNames();

    // The popup's commands
    void buildMenu();
    void editColumn();
    void addColumnHere();
    void setLapFactor();
    void print();

    // Cars
    bool isTitled(int column, const QString &code) const;
    TCompetitorInfo *carAt(int row) const;
    void pressed(int column, int row, Qt::MouseButton button);
    void released(int column, int row, Qt::MouseButton button);
    void doubleClicked(int column, int row);
    void setTeamCars(const QStringList &numbers);
    void clickTeamCar(const QString &number, bool atEnd);
    void findCar();
    void mark(const std::vector<TCompetitorInfo *> &cars, bool marked);
    void markCars();
    void clearMarks();
    void askForClassColor(const QString &className);
    void setCarColors(const TCompetitorInfo &car);
    void changeStatus(const TCompetitorInfo &car);

    Form &m_owner;
    std::vector<ResultsColumn> m_columns; ///< of the present titles
    ResultsOptions m_textOptions;
    ListedCars m_listed; ///< of the present refresh
    QStringList m_numbers; ///< by row, of the cars in them
    int m_popupColumn = -1;
    int m_activeCars = 0;
    int m_nameWidth = 0; ///< as the names needed it
    QHash<QString, int> m_widths; ///< of the default columns of all kinds of sessions
};
