/*
 * Checks charts from the data table and axis labels up to a whole window with mouse, editor,
 * printing, clipboard and CSV export. TestWindow builds simple level lines, records clicks and
 * counts builds; its change hook lets a test alter the chart or make the build fail. Since
 * positions are computed from the current plot area and lines are found by their reddish pixels,
 * the tests need no stored pictures. Work that runs in the background is waited for before its
 * result is compared.
 */
#include "ChartEditor.h"
#include "ChartTexts.h"
#include "ChartWindow.h"
#include "Host.h"
#include "Printing.h"
#include "ScriptedDialogs.h"
#include "TemporaryDataFolder.h"
#include "TextLiterals.h"

#include <QClipboard>
#include <QFile>
#include <QLineEdit>
#include <QTableWidget>
#include <QTest>
#include <QThreadPool>

#include <gtest/gtest.h>

namespace {

QString texts(const std::vector<AxisMark> &labels)
{
    QStringList all;
    for (const AxisMark &label : labels)
        all += label.text;
    return all.join(u' ');
}

// Stands in for the font measurement, so that the labels chosen do not depend on the fonts of the
// machine.
int tenPerLetter(const QString &text)
{
    return 10 * int(text.size());
}

class TestWindow : public ChartWindow
{
public:
    TestWindow() : ChartWindow(u"frmTest"_qs, u"Test"_qs)
    {
        // A fixed size keeps the pixel counts and distances in the tests meaningful.
        resize(600, 400);
        view().onClick = [this](const ChartClick &click) { clicks.push_back(click); };
    }
    using ChartWindow::takeNews;

    /// Series n is a level line at n, from 0 to 100.
    void buildChart() override
    {
        ++builds;
        chart().clear();
        chart().title = u"Lines"_qs;
        // The color 255 is drawn as red, which is what reddishPixels() looks for.
        for (int n = 0; n < count; ++n)
            chart().series.push_back({.title = u"Car with a long name %1"_qs.arg(n),
                                      .color = 255,
                                      .points = {{0, double(n)}, {100, double(n)}}});
        // Comes last, so a hook can replace the points made above, or throw when the series are
        // already in place.
        if (change)
            change(chart());
    }
    int tableDecimals() const override { return 1; }

    QPoint pixel(double x, double y)
    {
        // The area is asked for anew at each call because zooming and layout change it.
        const PlotArea area = view().canvas().area();
        return QPointF(area.bottom.pixel(x), area.left.pixel(y)).toPoint();
    }
    void click(QPoint place) { QTest::mouseClick(&view(), Qt::LeftButton, {}, place); }
    void drag(QPoint from, QPoint to)
    {
        QTest::mousePress(&view(), Qt::LeftButton, {}, from);
        QTest::mouseMove(&view(), to);
        QTest::mouseRelease(&view(), Qt::LeftButton, {}, to);
    }
    int reddishPixels(const QRect &rect)
    {
        const QImage image = view().grab(rect).toImage();
        int found = 0;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                found += qRed(image.pixel(x, y)) - qGreen(image.pixel(x, y)) > 80;
        return found;
    }

    int count = 3, builds = 0;
    std::function<void(Chart &)> change;
    std::vector<ChartClick> clicks;
};

} // namespace

TEST(ChartTable, HasARowPerXValueAndLosesNoPoint)
{
    Chart chart;
    // The second series is out of order and has two points at 2. The rows are sorted by x, and the
    // repeated 2 gets a row of its own with a blank for the other series.
    chart.series = {{.title = u"7"_qs, .points = {{1, 90.5}, {2, 91}, {4, 92}}},
                    {.title = u"12-\"Ace\""_qs, .points = {{4, 80}, {2, 81}, {2, 82}}}};
    EXPECT_EQ(chartTable(chart, 1, u',').replace(u"\r\n"_qs, u"|"_qs),
              u"#,\"7\",\"12-\"\"Ace\"\"\",|1,90.5, ,|2,91.0,81.0,|2, ,82.0,|4,92.0,80.0,|"_qs);

    chart.series = {{.title = u"7"_qs, .points = {{1.5, 3}}}};
    // Times are in days and a time of day drops the whole ones, so 1.5 is noon.
    chart.bottom.scale = ChartAxis::TimeOfDay;
    EXPECT_EQ(chartTable(chart, 0, u'\t'), u"#\t\"7\"\t\r\n12:00:00.000\t3\t\r\n"_qs);
}

TEST(AxisLabels, AreRoundAndNeverRunIntoEachOther)
{
    const auto labels = [](const ChartAxis &axis, AxisRange range, int pixels) {
        return texts(axisLabels(axis, range, pixels, tenPerLetter));
    };
    // Steps of 0.1 would stand 300 / 8 = 37.5 pixels apart, too close for "-0.3" with its 40, so
    // the step becomes 0.2.
    EXPECT_EQ(labels({}, {-0.3, 0.5}, 300), u"-0.2 0.0 0.2 0.4"_qs);
    EXPECT_EQ(labels({.scale = ChartAxis::WholeNumber}, {0.9, 3.1}, 900), u"1 2 3"_qs);
    // The range runs from 22:48 to 25:12. An hour takes 125 pixels and a label 80, so full hours
    // fit and half hours do not. Time of day starts again at midnight, a duration counts on to 25.
    EXPECT_EQ(labels({.scale = ChartAxis::TimeOfDay}, {0.95, 1.05}, 300),
              u"23:00:00 0:00:00 1:00:00"_qs);
    EXPECT_EQ(labels({.scale = ChartAxis::Duration}, {0.95, 1.05}, 300),
              u"23:00:00 24:00:00 25:00:00"_qs);
    // At 10 pixels per unit, T1 would begin inside the 20 pixels of SF and is left out. T3 lies
    // outside the range.
    EXPECT_EQ(labels({.marks = {{0, u"SF"_qs}, {1, u"T1"_qs}, {5, u"T2"_qs}, {20, u"T3"_qs}}},
                     {0, 10}, 100),
              u"SF T2"_qs);
}

TEST(ChartView, TellsWhatWasClicked)
{
    TestWindow window;
    window.show();
    const QRect area = window.view().canvas().area().rect;
    // The line is hit between its two points, and the nearer one, at 100, is reported as point 1.
    window.click(window.pixel(80, 1));
    window.click(window.view().canvas().legend.entryRect(2).center());
    window.click(window.view().canvas().titleRect().center());
    window.click({area.left() - 8, area.center().y()});
    window.click({area.center().x(), area.bottom() + 8});
    // Halfway between two lines nothing is within reach, yet the click is still told.
    window.click(window.pixel(50, 0.5));
    using enum ChartClick::Part;
    std::vector<std::tuple<ChartClick::Part, int, int>> told;
    for (const ChartClick &click : window.clicks)
        told.emplace_back(click.part, click.series, click.point);
    EXPECT_EQ(told,
              (decltype(told){{Series, 1, 1},
                              {Legend, 2, -1},
                              {Title, -1, -1},
                              {LeftAxis, -1, -1},
                              {BottomAxis, -1, -1},
                              {Nothing, -1, -1}}));
}

TEST(ChartView, EverySeriesIsWithinReachOfTheLegendAndStaysSwitchedOff)
{
    TestWindow window;
    window.count = 70;
    window.show();
    ChartLegend &legend = window.view().canvas().legend;
    for (int series = 0; series < 70; ++series) {
        // An entry that is not on the visible part of the legend has an empty rectangle. A click
        // into the lower right corner moves the legend on, and one such click must be enough to
        // show the next entry.
        if (legend.entryRect(series).isEmpty())
            window.click(legend.rect().bottomRight() - QPoint(3, 3));
        ASSERT_TRUE(window.view().rect().contains(legend.entryRect(series))) << series;
        window.click(legend.entryRect(series).topLeft() + QPoint(4, 6));
    }
    // Builds the series anew, which must not switch them on again.
    window.refresh();
    EXPECT_EQ(window.chart().look.hidden.size(), 70);
    EXPECT_EQ(window.reddishPixels(window.view().canvas().area().rect), 0);
}

TEST(ChartView, AZoomOutlastsNewDataUntilItIsUndone)
{
    TestWindow window;
    window.show();
    const auto firstShown = [&] {
        const PlotArea area = window.view().canvas().area();
        return area.bottom.value(area.rect.left());
    };
    // Dragging to the lower right zooms in, dragging to the left undoes it. Neither may be
    // reported as a click.
    window.drag(window.pixel(40, 1.5), window.pixel(60, 0.5));
    window.refresh();
    EXPECT_NEAR(firstShown(), 40, 0.5);
    EXPECT_GT(window.reddishPixels(window.view().canvas().area().rect), 200)
        << "the line through it";
    window.drag(window.pixel(55, 1.2), window.pixel(45, 0.8));
    EXPECT_LE(firstShown(), 0);
    EXPECT_TRUE(window.clicks.empty());
}

TEST(ChartView, ThinningKeepsASingleSpike)
{
    TestWindow window;
    window.count = 1;
    window.change = [](Chart &chart) {
        // In a window 600 pixels wide, more than 160 points share a pixel column, so most have to
        // be left out when drawing. The two spikes are one point each and go in opposite
        // directions, so both the highest and the lowest value of a column must survive.
        chart.series[0].points.clear();
        for (int x = 0; x < 100'000; ++x)
            chart.series[0].points.push_back({double(x),
                                              x == 50'017       ? 10.0
                                                  : x == 70'003 ? -10.0
                                                                : 0});
    };
    window.show();
    for (const QPoint place : {window.pixel(50'017, 9), window.pixel(70'003, -9)})
        EXPECT_GT(window.reddishPixels({place - QPoint(3, 3), QSize(7, 7)}), 0);
    // The space between the spikes must stay empty.
    EXPECT_EQ(window.reddishPixels({window.pixel(60'000, 9), window.pixel(65'000, 1)}), 0);
}

TEST(ChartWindow, PaintsAgainAfterABuilderFailed)
{
    TestWindow window;
    window.change = [](Chart &) { throw std::runtime_error("no such lap"); };
    window.show();
    // The window reports the failure in its title and must still paint the lines added before the
    // hook threw.
    EXPECT_EQ(window.windowTitle(), u"Error in frmTest"_qs);
    EXPECT_GT(window.reddishPixels(window.view().canvas().area().rect), 0);
}

TEST(ChartWindow, TakesAFloodOfNewsAsTwoRefreshes)
{
    TestWindow window;
    window.show();
    window.builds = 0;
    window.takeNews();
    // The first news is waited for on its own; otherwise the flood could merge with it into a
    // single build. The 20 that follow must give exactly one more.
    ASSERT_TRUE(QTest::qWaitFor([&] { return window.builds == 1; }));
    for (int lap = 0; lap < 20; ++lap)
        window.takeNews();
    QTest::qWait(1200);
    EXPECT_EQ(window.builds, 2) << "the last news must not get lost";
}

TEST(ChartWindow, WhatTheEditorChangesGoesIntoATemplate)
{
    const TemporaryDataFolder folder;
    TestWindow window;
    window.show();
    window.showChartEditor();
    auto *editor = window.findChild<QDialog *>();
    // Fields are found by their order in the dialog: the first holds the title, the last the upper
    // end of the vertical axis. Moving them in the editor breaks this test.
    const QList<QLineEdit *> edits = editor->findChildren<QLineEdit *>();
    edits.first()->setText(u"Mine"_qs);
    edits.last()->setText(u"1.5"_qs);
    editor->findChild<QTableWidget *>()->item(1, 2)->setData(Qt::EditRole, 5);
    editor->accept();

    const Chart &chart = window.chart();
    EXPECT_EQ(chart.look.title(chart.title), u"Mine"_qs);
    EXPECT_EQ(chart.verticalRange(false, chart.bottomRange()), (AxisRange{0, 1.5}));
    EXPECT_EQ(chart.lineWidthOf(chart.series[1]), 5);
    // Only the series that was changed gets an entry of its own.
    EXPECT_EQ(chart.look.series.size(), 1);
    ASSERT_TRUE(saveChartTemplate(chart.look, DataFolder + u"a.tee"_qs));
    EXPECT_EQ(loadChartTemplate(DataFolder + u"a.tee"_qs), chart.look);
    // The test program itself serves as a file that exists but is no template.
    EXPECT_FALSE(loadChartTemplate(QCoreApplication::applicationFilePath()));
}

TEST(ChartWindow, PrintsItsChartAndStaysAsItWas)
{
    const TemporaryDataFolder folder;
    ScriptedDialogs dialogs;
    TestWindow window;
    window.show();
    const QRect area = window.view().canvas().area().rect;
    dialogs.files = {DataFolder + u"chart.pdf"_qs};
    window.print();
    QFile printed(DataFolder + u"chart.pdf"_qs);
    ASSERT_TRUE(printed.open(QIODevice::ReadOnly));
    // The chart goes into the PDF as an image.
    EXPECT_TRUE(printed.readAll().contains("/Subtype /Image"));
    EXPECT_EQ(window.view().canvas().area().rect, area);
}

TEST(ChartWindow, TheClipboardKeepsWhatWasCopiedLast)
{
    QClipboard &clipboard = *QGuiApplication::clipboard();
    const auto finishCopying = [] {
        // The order matters: first the workers finish, then the events they posted to this thread
        // are handled, which put the text on the clipboard.
        QThreadPool::globalInstance()->waitForDone();
        QCoreApplication::processEvents();
    };
    TestWindow large, small;
    // 2000 series take far longer than one, so the older copy is likely to finish last and must
    // not replace the newer.
    large.count = 2000;
    small.count = 1;
    large.show();
    small.show();

    large.copyData();
    small.copyData();
    finishCopying();
    EXPECT_EQ(clipboard.text(),
              u"#\t\"Car with a long name 0\"\t\r\n0\t0.0\t\r\n100\t0.0\t\r\n"_qs);

    // A change made by someone else while the copy is being prepared also counts as newer.
    large.copyData();
    clipboard.setText(u"copied elsewhere"_qs);
    finishCopying();
    EXPECT_EQ(clipboard.text(), u"copied elsewhere"_qs);
    EXPECT_EQ(large.cursor().shape(), Qt::ArrowCursor) << "nothing is under way";
}

TEST(ChartWindow, TellsWhetherItsCsvWasSaved)
{
    const TemporaryDataFolder folder;
    const Host before = host();
    QStringList announced;
    host().announce = [&](const QString &text) { announced += text; };
    ScriptedDialogs dialogs;
    // The second path lies in a folder that does not exist, so that save fails.
    dialogs.files = {DataFolder + u"chart.csv"_qs, DataFolder + u"missing/chart.csv"_qs};
    {
        TestWindow window;
        window.count = 1;
        window.show();
        window.saveCsv();
        window.saveCsv();
    }
    // The window is already gone when the saves are waited for, yet both outcomes must still be
    // told. Three dialogs are expected: two for the file names and one for the failure.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !announced.empty() && dialogs.asked.size() == 3; }));
    // The hook refers to the local list, so the old host returns before that list is destroyed.
    host() = before;
    EXPECT_EQ(announced, QStringList(u"CSV Saved "_qs + DataFolder + u"chart.csv"_qs));
    QFile saved(DataFolder + u"chart.csv"_qs);
    ASSERT_TRUE(saved.open(QIODevice::ReadOnly));
    EXPECT_EQ(saved.readAll(), "#,\"Car with a long name 0\",\r\n0,0.0,\r\n100,0.0,\r\n");
}
