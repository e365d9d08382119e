#pragma once

#include "CarFilter.h"
#include "ChartWindow.h"
#include "FilterMenu.h"

/// The positions of chosen cars, lap by lap.
class TfrmLapChartGraph : public ChartWindow
{
public:
    TfrmLapChartGraph();

    void onChange(Changes changes, int car) override;

    void AddToLapChart(const QString &number); ///< shows with the next refresh
    void AddCar();
    void AddAllCars();
    void ClearAllCars();

    Menu ppmMenu;
    MenuItem mnuChartEditor, mnuAddCar, mnuAllCars, mnuClearAll, mnuExcludeOtherClasses, mnuRefresh,
        mnuPrint, mnuCopyImageToClipboard, mnuCopyToClipboard;
    FilterMenu mnuClasses;

private:
    void buildChart() override;
    int tableDecimals() const override;
    CarFilter filter();
    void followFilter();

    QStringList m_cars;
};
