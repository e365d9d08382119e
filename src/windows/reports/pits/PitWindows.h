#pragma once

#include "ReportWindow.h"
#include "TextLiterals.h"
#include "TickTimer.h"

class PitWindowsChart;
struct CarBars;
struct FuelPlan;
struct PitRow;

/// For every car its stops, its fuel and the lap by which it must come in; beside that the same on
/// a lap axis, with the windows for its further stops.
class TfrmPitWindows : public ReportWindow
{
public:
    TfrmPitWindows();

    MenuItem mnuDrawAllPitStops, mnuDrawTireType, mnuDrawDriver, mnuDrawPitLap;
    MenuItem mnuIncludeStintlength, mnuShowAllPitWindows, mnuUseIndividualMaxLaps, mnuShadeRows;
    MenuItem mnuFullName, mnuPitWindowsExcludeOtherClasses, mnuPitStopsMyClass, mnuZoomInPitWindows;
    MenuItem mnuCopyCharttoClipboard, mnuDeletePitStop, mnuDeleteLastPitStops;
    MenuItem mnuSetMinimumPitStopTime, mnuRecalculate;
    TStringGrid &sgdPitStops;
    PitWindowsChart &imgPitWindows;

    void LoadSettings(const SettingsFile &settings) override;

protected:
    void fillGrid() override;
    QString feedNote() const override;
    void updateItems() override;

private:
    void buildMenu();
    std::vector<const TCompetitorInfo *> listedCars(const CarFilter &filter);
    void fillRow(int row, const PitRow &cells, const RowLook &colors);
    CarBars barsOf(const TCompetitorInfo &car, const FuelPlan &plan, const RowLook &colors) const;
    void FormatColumns(int count);
    void setRowHeight();
    void showChart(std::vector<CarBars> cars);

    void SetFuelEconomy(const QString &number);
    void DeletePitStop();
    void deleteLastPitStops();
    void SetMinimumPitStopTime();
    void RecalculatePitWindows();

    TSVATimer tmrDisplay{u"tmrDisplay"_qs};
    std::vector<int> m_widths; ///< as they were given; the user may have changed a column
    /// In the selected cell when the menu was opened, or else the car's newest.
    struct
    {
        QString number;
        int lap = 0;
    } m_chosenStop;
};
