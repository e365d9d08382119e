#pragma once

#include "GridWindow.h"
#include "LapChartCells.h"

class QLabel;

/// Who was where at the end of each lap of a race: a row per position, a column per lap.
class TfrmLapChart : public GridWindow
{
public:
    TfrmLapChart();

    void LoadSettings(const SettingsFile &settings) override;
    void ppmMenuPopup() override;

    TStringGrid &sgdResults;
    QLabel *labNr, *labDriver, *labLap, *labLapTime, *labElapsedTime;
    QLabel *labLeader, *labBehindLeader, *labCarInFront, *labGapBehind;

    MenuItem mnuUseClassColors, mnuExcludeOtherClasses, mnuCarColors, mnuDynamicHighlight,
        mnuHighlightTeamCars, mnuTireType, mnuHighlightP2PLaps, mnuAutoSize;
    /// Unlike other windows' "Classes", it begins with all of them in every run and may have none.
    MenuItem mnuChartedClasses, mnuAllClasses;

protected:
    void fillGrid() override;
    // With the letters for flags, stops and laps down
    void saveCsv() override;
    void copyToClipboard() override;
    void FormHide() override;
    void changeEvent(QEvent *event) override;

private:
    void buildMenu();
    QWidget *makeDetails();
    void offerChartedClasses();
    void toggleAllClasses();
    ChartedLaps chartedLaps() const;

    int latestLaps() const;
    void FillLapChart();
    void fillLap(int lap);
    void clearChart();
    void fitToGrid();
    LapChartCell cellAt(int column, int row) const;

    void showDetails(const LapDetails &details);
    void highlight(const QString &number);

    LapChartLookOptions m_look;
    ChartedLaps m_charted; ///< as the grid has them
    qint64 m_revision = 0; ///< of the laps in the grid
    std::vector<std::vector<LapChartCell>> m_laps; ///< the columns
};
