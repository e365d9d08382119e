#pragma once

#include "ChartView.h"
#include "Form.h"
#include "Printable.h"

#include <QTimer>

/// The base of windows that show one chart: it has their docking, their outputs and the editor, and
/// keeps the feed from rebuilding the chart more often than anybody can look at it.
class ChartWindow : public Form, public Printable
{
public:
    ChartWindow(const QString &name, const QString &caption);

    void FormCreate() override;

    ChartView &view() const { return *m_view; }
    Chart &chart() const { return m_view->chart; }

    void showChartEditor();
    void print();
    void printInto(PrintJob &job, int fontSize) override;
    void copyImage();
    void copyData();
    void saveCsv();

protected:
    /// Empties the chart and fills it anew.
    virtual void buildChart() = 0;
    virtual int tableDecimals() const = 0;
    virtual void lookEdited() {}
    /// For news from the feed: at once, or half a second after the last time.
    void takeNews();
    virtual void refreshForFeed() { refreshSoon(); }

    void FormShow() override;
    QString editorTitle;

private:
    ChartView *m_view;
    QTimer m_rest; ///< after a refresh for the feed
    bool m_hasNews = false;
};
