#pragma once

#include "Colors.h"
#include "FuelPlan.h"

#include <QWidget>

class CellFont;
class Grid;

/// The laps along the chart.
struct LapAxis
{
    int start = 0;
    int end = 20;

    double pixelsPerLap(int width) const;
    int x(int lap, int width) const;
    int labelStep(int width, int labelWidth) const; ///< laps from one label to the next
    bool operator==(const LapAxis &) const = default;
};
/// For the shown session. Without the past it begins shortly before our car's lap; zoomed in, it
/// has a few tanks around that lap.
LapAxis lapAxis(bool withPast, bool zoomsIn);

/// What the chart shows of a car.
struct CarBars
{
    QString number;
    Color background = 0; ///< of the row
    Color windowColor = 0;
    Color stintColor = 0; ///< where the tyres give none
    std::vector<StintBar> stints;
    std::vector<StopWindow> windows;
    int lap = 0; ///< where its marker stands
    Color markerColor = 0;
    int lastLap = 0; ///< as projected, 0 = no mark

    bool operator==(const CarBars &) const = default;
};

/// Stints, stops and fuel windows on a lap axis, each car at the height of its row in a grid. Only
/// rows that have changed are painted again.
class PitWindowsChart : public QWidget
{
public:
    struct Look
    {
        LapAxis axis;
        std::vector<int> cautionLaps;
        bool tires = true;
        bool drivers = false;
        bool stopLaps = false; ///< on the stop markers, instead of the car's number
        bool stintLengths = true;
        Color alternateTires = 0;

        bool operator==(const Look &) const = default;
    };

    explicit PitWindowsChart(Grid &rows);
    void show(const Look &look, std::vector<CarBars> cars);
    const std::vector<CarBars> &cars() const { return m_cars; }

protected:
    void paintEvent(QPaintEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    QRect rowRect(int row) const; ///< empty when it is out of view

    Grid &m_rows;
    Look m_look;
    std::vector<CarBars> m_cars;
    int m_rowHeight = 0;
};
