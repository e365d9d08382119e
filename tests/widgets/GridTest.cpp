/*
 * Tests the string grid as a widget: cell geometry, scrolling, repainting, mouse and keyboard, and
 * the picture of the whole grid. The fixture shows a grid of 8 by 30 cells that does not fit its
 * window, so scrolling matters. Tests change it by calls or simulated input and, where the grid
 * defers work, let the event loop run before they check. Positions follow from the one-pixel line
 * behind each cell, which makes a column 51 pixels and a row 21.
 */
#include "GridOutput.h"
#include "Printing.h"
#include "StringGrid.h"
#include "TextLiterals.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPaintEvent>
#include <QScrollBar>
#include <QTest>

#include <gtest/gtest.h>

namespace {

/// Columns of 50 pixels and rows of 20, each with a line behind it, titled "A", "B", ...
class GridTest : public testing::Test
{
protected:
    GridTest()
    {
        grid.setColumnCount(8);
        grid.setRowCount(30);
        grid.setDefaultColumnWidth(50);
        grid.setDefaultRowHeight(20);
        for (int column = 0; column < 8; ++column) {
            grid.setText(column, 0, QChar(u'A' + column));
            // Row 3 carries the original column numbers, so a test can tell where a moved column
            // has gone.
            grid.setText(column, 3, QString::number(column));
        }
        grid.resize(300, 200);
        grid.show();
        // Carries out the pending layout and painting, so that the tests start from a settled
        // grid.
        QApplication::processEvents();
    }

    void drag(QPoint from, QPoint to)
    {
        QTest::mousePress(grid.viewport(), Qt::LeftButton, {}, from);
        QTest::mouseMove(grid.viewport(), to);
        QTest::mouseRelease(grid.viewport(), Qt::LeftButton, {}, to);
    }

    TStringGrid grid;
};

/// Sums up what a widget repaints.
class PaintWatch : public QObject
{
public:
    explicit PaintWatch(QWidget *widget) { widget->installEventFilter(this); }
    // Lets pending paints happen, then returns the region gathered since the last call and empties
    // it.
    QRegion painted()
    {
        QApplication::processEvents();
        return std::exchange(m_region, {});
    }

private:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::Paint)
            m_region += static_cast<QPaintEvent *>(event)->region();
        // Lets the event through, so the widget still paints itself.
        return false;
    }
    QRegion m_region;
};

} // namespace

TEST_F(GridTest, textsAndSizesSurviveAShrink)
{
    grid.setColumnWidth(6, 90);
    grid.setColumnCount(2);
    grid.setRowCount(2);
    EXPECT_EQ(grid.text(6, 3), u""_qs);
    // Outside the present size, as is the next call: both are ignored. The old "6" and the width
    // of 90 are kept through the shrink and come back.
    grid.setText(6, 3, u"lost"_qs);
    grid.setText(-1, 99, u"lost"_qs);
    grid.setColumnCount(8);
    grid.setRowCount(30);
    EXPECT_EQ(grid.text(6, 3), u"6"_qs);
    EXPECT_EQ(grid.columnWidth(6), 90);
    EXPECT_EQ(grid.columnWidth(5), 50);
}

TEST_F(GridTest, knowsWhereItsCellsAre)
{
    grid.setFixed(1, 1);
    grid.setColumnWidth(2, 0);
    grid.setLeftColumn(3);
    grid.setTopRow(10);
    EXPECT_EQ(grid.cellRect(0, 0), QRect(0, 0, 50, 20));
    EXPECT_EQ(grid.cellRect(3, 10), QRect(51, 21, 50, 20));
    EXPECT_TRUE(grid.cellRect(1, 10).isEmpty()) << "scrolled away";
    EXPECT_TRUE(grid.cellRect(3, 29).isEmpty()) << "further down";
    EXPECT_EQ(grid.cellAt({60, 30}), QPoint(3, 10));
    EXPECT_EQ(grid.cellAt({60, 5}), QPoint(3, 0));

    grid.setLeftColumn(0);
    EXPECT_TRUE(grid.cellRect(2, 10).isEmpty()) << "hidden";
    // Columns 0 and 1 take 2 * 51 = 102 pixels; the hidden column 2 takes none, not even its line.
    EXPECT_EQ(grid.cellRect(3, 10).left(), 102);

    // Three fixed columns push the first scrollable one to 3; once they are free again, the view
    // must return to column 0.
    grid.setFixed(3, 1);
    QApplication::processEvents();
    grid.setFixed(0, 1);
    EXPECT_EQ(grid.leftColumn(), 0) << "nobody has scrolled";

    grid.setTopRow(1000);
    EXPECT_EQ(grid.topRow(), grid.rowCount() - grid.visibleRowCount());
    grid.setRowCount(3);
    // Three rows end at 3 * 21 = 63, so there is no cell at y = 150.
    EXPECT_EQ(grid.cellAt({60, 150}), QPoint(-1, -1));
}

TEST_F(GridTest, aNoteHidesNoRow)
{
    grid.setNote(u"Why columns are empty"_qs);
    const auto isLastRowFree = [this] {
        const QRect row = grid.cellRect(0, 29);
        // The note takes two lines of text at the bottom, and the last row must end above them.
        // This is checked after the scroll bar, setTopRow and the End key, which reach the end by
        // different ways.
        return !row.isEmpty() && row.bottom() <= grid.viewport()->height() - 2 * grid.textHeight();
    };
    grid.verticalScrollBar()->setValue(grid.verticalScrollBar()->maximum());
    EXPECT_TRUE(isLastRowFree());
    grid.setTopRow(1000);
    grid.viewport()->grab();
    EXPECT_TRUE(isLastRowFree());
    QTest::keyClick(&grid, Qt::Key_Home);
    QTest::keyClick(&grid, Qt::Key_End);
    EXPECT_TRUE(isLastRowFree());
}

TEST_F(GridTest, aRefreshKeepsTheUsersPlace)
{
    grid.setTopRow(12);
    // A refresh may empty the grid and fill it again before events are processed. Such a brief
    // shrink must not move the view; the lasting one to 15 rows below does, to the last full page.
    grid.setRowCount(2);
    grid.setRowCount(40);
    QApplication::processEvents();
    EXPECT_EQ(grid.topRow(), 12);

    grid.setRowCount(15);
    QApplication::processEvents();
    EXPECT_EQ(grid.topRow(), 15 - grid.visibleRowCount());
}

TEST_F(GridTest, repaintsOnlyWhatChanged)
{
    PaintWatch watch(grid.viewport());
    CellLook lime;
    lime.background = 65280;
    grid.setCell(1, 3, u"1*"_qs, lime, u"1"_qs);
    EXPECT_EQ(watch.painted(), QRegion(grid.cellRect(1, 3)));
    // The stored text changes but the shown "1" does not, so nothing is painted. The calls that
    // follow set an equal text, a cell out of view, an equal width and an equal row count.
    grid.setCell(1, 3, u"1**"_qs, lime, u"1"_qs);
    grid.setText(2, 3, u"2"_qs);
    grid.setText(2, 29, u"out of view"_qs);
    grid.setColumnWidth(1, 50);
    grid.setRowCount(30);
    EXPECT_TRUE(watch.painted().isEmpty());
    EXPECT_EQ(grid.text(1, 3), u"1**"_qs);
}

TEST_F(GridTest, theUserDragsColumnsAndBorders)
{
    QStringList events;
    grid.onColumnMoved = [&](int from, int to) {
        events += u"%1 to %2, now %3"_qs.arg(from).arg(to).arg(grid.rowTexts(0).join(QString()));
    };
    grid.onColumnResized = [&](int column) { events += u"resized %1"_qs.arg(column); };
    grid.onTitleClick = [&](int column) { events += u"clicked %1"_qs.arg(column); };
    grid.setColumnWidth(0, 70);

    // Column 0 is 70 wide, so column 1 starts at 71 and column 2 at 122: x = 150 lies in column 2.
    // The width of 70 moves along with the column.
    drag({30, 10}, {150, 10});
    EXPECT_EQ(grid.rowTexts(3).join(QString()), u"12034567"_qs);
    EXPECT_EQ(grid.columnWidth(2), 70);
    EXPECT_EQ(grid.columnWidth(0), 50);
    // Column 0 is now 50 wide, so x = 50 is its border, and 30 pixels further make it 80.
    drag({50, 10}, {80, 10});
    EXPECT_EQ(grid.columnWidth(0), 80);
    // Stays within one title, away from the border, so it counts as a click.
    drag({20, 10}, {25, 10});
    EXPECT_EQ(events, QStringList({u"0 to 2, now BCADEFGH"_qs, u"resized 0"_qs, u"clicked 0"_qs}));
}

TEST_F(GridTest, aDoubleClickFollowsTheRelease)
{
    QStringList events;
    grid.onMouseUp = [&](int column, int row, Qt::MouseButton) {
        events += u"up %1 %2"_qs.arg(column).arg(row);
    };
    grid.onDoubleClick = [&](int column, int row) {
        events += u"double %1 %2"_qs.arg(column).arg(row);
    };
    // 60 / 51 and 30 / 21 both give 1: column 1, row 1.
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, {60, 30});
    QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, {60, 30});
    ASSERT_GE(events.size(), 2);
    EXPECT_EQ(events[0], u"up 1 1"_qs);
    EXPECT_TRUE(events.contains(u"double 1 1"_qs));
    EXPECT_EQ(grid.selectedRow(), 1);
}

TEST_F(GridTest, keysMoveTheSelectionPastHiddenRows)
{
    // Height 0 hides row 2, so Down goes from 1 straight to 3.
    grid.setRowHeight(2, 0);
    grid.setFocus();
    grid.select(1, 1);
    QTest::keyClick(&grid, Qt::Key_Down);
    EXPECT_EQ(grid.selectedRow(), 3);
    QTest::keyClick(&grid, Qt::Key_End);
    EXPECT_EQ(grid.selectedRow(), 29);
    EXPECT_FALSE(grid.cellRect(1, 29).isEmpty());
}

TEST_F(GridTest, thePictureShowsAllCells)
{
    CellLook red;
    // Red is the lowest byte of a colour value, hence 255; the 65280 used for lime above is the
    // byte after it.
    red.background = 255;
    grid.setLook(7, 29, red);
    CopyImageToClipboard(&grid);
    const QImage picture = QGuiApplication::clipboard()->image();
    // 408 by 630 pixels, more than the widget of 300 by 200 shows. The pixel checked next lies 2
    // inside the last cell, which starts at 357, 609.
    EXPECT_EQ(picture.size(), QSize(8 * 51, 30 * 21));
    EXPECT_EQ(picture.pixelColor(7 * 51 + 2, 29 * 21 + 2), QColor(Qt::red));
}
