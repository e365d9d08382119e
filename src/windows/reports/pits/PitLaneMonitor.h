#pragma once

#include "Durations.h"
#include "NamedColors.h"
#include "ReportWindow.h"
#include "TextLiterals.h"
#include "TickTimer.h"

struct PitLaneRow;

/// The cars in the pit lane, with the time that they have been there and a countdown of the
/// required stop; below them the last stops of the others.
class TfrmPitLaneMonitor : public ReportWindow
{
public:
    TfrmPitLaneMonitor();

    MenuItem mnuUndo, mnuPause, mnuShowDetails, mnuShowDriver, mnuShadedRows, mnuHideInactive;
    MenuItem mnuSortbyPitInTime, mnuShowAllCars, mnuShowLastStop, mnuTimedRefreshes;
    MenuItem mnuSetMinimumPitStopTime, mnuSetPitBoxtoPitOutTime;
    TStringGrid &sgdResults;
    /// A car that came in less than this behind another has its gap in that colour. Time units.
    Milliseconds GapThreshold{};
    Color PassAroundColor = Red;

    void FormCreate() override;
    void SetupColumns(bool reset); ///< else with the titles of the column file

protected:
    QString feedNote() const override { return missingLinesNote(); }
    void fillGrid() override;
    void updateItems() override;
    void keepOptions(const SettingsSection &section) override;
    void resetColumns() override;
    void forget() override;
    QString carAt(int row) const override { return m_cars.value(row - 1); }

private:
    void buildMenu();
    void setWidths();
    void saveTitles() const;
    void undoMove();
    void fillRow(int number, const PitLaneRow &row);
    void askForRefreshRate();
    void askForPitTime(const MenuItem &item, Milliseconds &time);

    TSVATimer tmrUpdate{u"tmrUpdate"_qs};
    QStringList m_cars; ///< of the rows
    std::vector<std::pair<int, int>> m_moves; ///< of columns, from and to
    QStringList m_hidden; ///< the titles that options hide
};
