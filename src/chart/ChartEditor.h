#pragma once

#include "Chart.h"

#include <QDialog>

class QCheckBox;
class QComboBox;
class QGridLayout;
class QLineEdit;
class QTableWidget;

/// Lets the user change the look of a chart: its titles, the limits of its axes, and its series. It
/// takes what it shows when it opens, since the chart goes on changing behind it.
class ChartEditor : public QDialog
{
public:
    ChartEditor(const Chart &chart, QWidget *parent);

    ChartLook look() const; ///< as edited

private:
    struct AxisRow
    {
        AxisLimits ChartLook::*limits;
        bool isTime;
        QLineEdit *min, *max;
    };
    struct SeriesRow
    {
        QString name;
        Color color;
        int lineWidth;
    };

    QLineEdit *titleEdit(const QString &built);
    void addAxis(QGridLayout &grid, const QString &name, const ChartAxis &axis,
                 AxisLimits ChartLook::*limits);
    QTableWidget *seriesTable(const Chart &chart);
    void chooseColor(int row);

    ChartLook m_look;
    std::vector<std::pair<QString, QLineEdit *>> m_titles;
    std::vector<AxisRow> m_axes;
    std::vector<SeriesRow> m_series; ///< as built
    QComboBox *m_background;
    QCheckBox *m_legend, *m_grid;
    QTableWidget *m_table;
};
