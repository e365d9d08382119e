#pragma once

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

    struct ChartedCar
    {
        QString number;
        bool inClass; ///< its position there, as chosen when it was added
    };
    std::vector<ChartedCar> m_cars;
};
