/*
 * Checks a grid over a small set of laps: sorting by title clicks, keeping the current record,
 * surviving errors in a cell handler, and saving its columns to a file. Sort results are read as a
 * string of lap numbers, top row first.
 */
#include "DataGrid.h"
#include "Host.h"
#include "Printing.h"
#include "TextLiterals.h"

#include <QFile>
#include <QTemporaryDir>
#include <QTest>

#include <gtest/gtest.h>

namespace {

class DataGridTest : public testing::Test
{
protected:
    DataGridTest()
    {
        laps.addColumn(u"Lap"_qs, ColumnType::Int32);
        laps.addColumn(u"Driver"_qs, ColumnType::Text);
        laps.addColumn(u"LapTime"_qs, ColumnType::Float);
        // Laps 2 and 3 share a time, laps 1 and 3 a driver, so a sort by either column leaves a
        // tie for the second key to settle.
        laps.insert({{"Lap", 1}, {"Driver", u"Ann"}, {"LapTime", 91.5}});
        laps.insert({{"Lap", 2}, {"Driver", u"Bob"}, {"LapTime", 90.5}});
        laps.insert({{"Lap", 3}, {"Driver", u"Ann"}, {"LapTime", 90.5}});
        grid.setRecords(&laps);
        grid.setDefaultColumns();
        grid.resize(400, 200);
        grid.show();
    }

    void clickTitle(int column)
    {
        // Row 0 holds the titles, so without sorting record n is in row n + 1.
        const QPoint title = grid.cellRect(column, 0).center();
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, title);
    }
    QString shownLaps() const
    {
        QString texts;
        for (int row = 1; row < grid.rowCount(); ++row)
            texts += grid.cell(0, row).text;
        return texts;
    }

    // Declared before grid and so destroyed after it, as grid is given a pointer to it.
    RecordSet laps;
    TDBGrid grid;
};

} // namespace

TEST_F(DataGridTest, aTitleSortsWithTheFormerOrderAsSecondKey)
{
    clickTitle(1);
    EXPECT_EQ(shownLaps(), u"132"_qs);
    clickTitle(2);
    EXPECT_EQ(shownLaps(), u"321"_qs) << "by time, then by driver";
    // Only the time is reversed: lap 1 with 91.5, then still 3 (Ann) before 2 (Bob). Reversing the
    // driver as well would give 123.
    clickTitle(2);
    EXPECT_EQ(shownLaps(), u"132"_qs) << "the slowest first, still by driver";
    clickTitle(1);
    EXPECT_EQ(shownLaps(), u"132"_qs) << "by driver, then the slowest first";
    laps.insert({{"Lap", 4}});
    clickTitle(2);
    EXPECT_EQ(shownLaps(), u"3214"_qs) << "a lap without a time is at the end";
}

TEST_F(DataGridTest, theCurrentRecordStaysCurrent)
{
    grid.setCurrentRecord(1);
    EXPECT_EQ(grid.selectedRow(), 2);
    laps.setOrder(u"Lap DESC"_qs);
    laps.insert({{"Lap", 4}});
    // The rows become laps 4, 3, 2, 1, so record 1, which is lap 2, moves from row 2 to row 3 and
    // keeps its index.
    grid.refresh();
    EXPECT_EQ(grid.selectedRow(), 3);
    EXPECT_EQ(grid.currentRecord(), 1);
}

TEST_F(DataGridTest, anErrorInACellLeavesTheOthers)
{
    int failures = 0;
    host().failed = [&](const QString &, const QString &) { ++failures; };
    grid.onCell = [&](int record, const QString &, CellView &cell) {
        if (record == 0)
            throw std::runtime_error("no such car");
        cell.look.background = 255;
    };
    const QImage picture = grid.grab().toImage();
    // Takes the handler out before failures, which it refers to, goes out of scope.
    host() = Host();
    // Record 0 has three cells that throw; painting them more than once is allowed.
    EXPECT_GE(failures, 3);
    EXPECT_EQ(picture.pixelColor(grid.cellRect(0, 2).topLeft()), QColor(Qt::red));

    laps.clear(); // and is painted before the next refresh
    EXPECT_EQ(grid.cell(0, 1).text, u""_qs);
}

TEST_F(DataGridTest, theColumnFileKeepsTheColumns)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"frmTimeCard_dbgResults.dbg"_qs);
    grid.setColumns({{u"LapTime"_qs, u"Time \"s\"\r\n[x]=1"_qs, 80}, {u"Lap"_qs, u"Lap"_qs, 0}});
    ASSERT_TRUE(grid.saveColumns(file));
    // Goes back to the three default columns, so the two found after loading must come from the
    // file.
    grid.setDefaultColumns();
    ASSERT_TRUE(grid.loadColumns(file));
    ASSERT_EQ(grid.columnCount(), 2);
    EXPECT_EQ(grid.columns()[0].title, u"Time \"s\"\r\n[x]=1"_qs);
    EXPECT_EQ(grid.columnWidth(0), 80);
    EXPECT_EQ(grid.columnWidth(1), 0);

    QFile damaged(file);
    ASSERT_TRUE(damaged.resize(damaged.size() / 2));
    // Half a file is refused as a whole, and the columns loaded before stay in place.
    EXPECT_FALSE(grid.loadColumns(file));
    EXPECT_FALSE(grid.loadColumns(folder.filePath(u"missing"_qs)));
    EXPECT_EQ(grid.columnCount(), 2) << "as they were";
    EXPECT_FALSE(grid.saveColumns(folder.filePath(u"no/such/folder"_qs)));
}
