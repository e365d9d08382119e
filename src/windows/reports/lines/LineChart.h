#pragma once

#include "Form.h"
#include "Menu.h"
#include "Printable.h"

class LineChartGrid;
class QLabel;
class QLayout;
class QPushButton;
class TStringGrid;

/// The order of the cars at every time line of every lap. It follows the feed while the main
/// window's "Update LineChart" is checked.
class TfrmLineChart : public Form, public Printable
{
public:
    TfrmLineChart();

    Menu ppmMenu;
    MenuItem mnuUseClassColors, mnuDynamicHighlight, mnuHighlightCar, mnuLockTop;
    MenuItem mnuAddToLapTimeChart, mnuPrint, mnuSaveCSV, mnuDocking, mnuClose, mnuRefresh;
    LineChartGrid *sgdResults;
    TStringGrid *sgdIndex; ///< a row per block
    TStringGrid *sgdDetails; ///< the cars around the selected one

    void FormCreate() override;
    void onChange(Changes changes, int car) override;

protected:
    void FormShow() override;

private:
    void buildMenu();
    QLayout *makeDetailsPanel();
    void setUpGrids();
    void fillIndex();
    void showDetails(int column, int row);
    void highlight(const QString &car);
    QString selectedCar() const;
    void addToLapTimeChart();
    void print();
    void printInto(PrintJob &job, int fontSize) override;
    void saveCsv();

    QLabel *m_details;
    QLabel *m_timeOfDay;
    QPushButton *btnPause;
};
