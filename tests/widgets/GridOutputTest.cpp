/*
 * Tests what leaves a grid as text, on the clipboard or in CSV files, and how columns are fitted
 * to their contents. The string grid of the fixture has a title row, two rows and a hidden last
 * column, while data grids are built over records inside the tests. Expected results are compared
 * as whole texts or bytes, including line ends, quoting and encoding.
 */
#include "GridOutput.h"
#include "DataGrid.h"
#include "Printing.h"
#include "ScriptedDialogs.h"
#include "StringGrid.h"
#include "TextLiterals.h"

#include <QClipboard>
#include <QFile>
#include <QGuiApplication>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

QByteArray content(const QString &fileName)
{
    QFile file(fileName);
    // A file that cannot be opened gives a text that no test expects, so the comparison fails and
    // shows why.
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("no file");
}

QString copied(Grid &grid, const QString &separator = {})
{
    // Without a separator the cells are parted by tabs.
    CopyGridToClipboard(grid, separator);
    return QGuiApplication::clipboard()->text();
}

void saveRecords(RecordSet &records, const QString &fileName)
{
    TDBGrid grid;
    grid.setRecords(&records);
    SaveDataSetToCSV(grid, fileName);
}

/// Two rows below the titles; the last column is hidden.
class GridOutputTest : public testing::Test
{
protected:
    GridOutputTest()
    {
        grid.setColumnCount(4);
        grid.setRowCount(3);
        grid.setRowTexts(0, {u"Nr"_qs, u"LapTime"_qs, u"Name"_qs, u"Hidden"_qs});
        grid.setRowTexts(1, {u"7T"_qs, u"1:23.456T"_qs, u"TP 7"_qs, u"x"_qs});
        grid.setRowTexts(2, {u"12"_qs, u"**TT1.5"_qs, u"=1,2"_qs, u"x"_qs});
        // Width 0 hides the column, so its "x" must not appear in any output.
        grid.setColumnWidth(3, 0);
    }

    TStringGrid grid;
    QTemporaryDir folder;
    ScriptedDialogs dialogs;
};

} // namespace

TEST_F(GridOutputTest, copiesAreWhatIsShown)
{
    CellLook pictured;
    pictured.picture = std::make_shared<const QPixmap>(1, 1);
    // The last argument is the text shown in place of the first. It is what gets copied; where it
    // is empty, as for the cell with the picture below, the first one is.
    grid.setCell(1, 1, u"*1:23.456"_qs, {}, u"1:23.456"_qs);
    grid.setCell(2, 2, u"Ostrand"_qs, pictured, {});
    EXPECT_EQ(copied(grid),
              u"Nr\tLapTime\tName\r\n"
              "7T\t1:23.456\tTP 7\r\n"
              "12\t**TT1.5\tOstrand"_qs);
    grid.setText(1, 1, u"83,456"_qs);
    grid.setText(2, 1, u"Ann \"Ace\" Lee"_qs);
    // Takes the second line alone. Fields holding the separator or a quote are quoted, and quotes
    // inside are doubled.
    EXPECT_EQ(copied(grid, u","_qs).section(u"\r\n"_qs, 1, 1),
              u"7T,\"83,456\",\"Ann \"\"Ace\"\" Lee\""_qs);

    RecordSet records;
    records.addColumn(u"Car"_qs, ColumnType::Text);
    records.addColumn(u"Gap"_qs, ColumnType::Int32);
    records.insert({{"Car", u"7"}, {"Gap", 1500}});
    TDBGrid data;
    data.setRecords(&records);
    data.setDefaultColumns();
    // Changes the cell as shown, not the record: 1500 stays stored while "1.500" is copied.
    data.onCell = [](int, const QString &field, CellView &cell) {
        if (field == u"Gap")
            cell.text = u"1.500"_qs;
    };
    EXPECT_EQ(gridText(data), u"Car\tGap\r\n7\t1.500"_qs);
}

TEST_F(GridOutputTest, csvFiles)
{
    const QString file = folder.filePath(u"laps"_qs);
    grid.setColumnWidth(0, 0);
    grid.setCell(1, 1, u"*1:23.456"_qs, {}, u"1:23.456"_qs);
    // Adds .csv to a name without an extension. The text that starts with = gets an apostrophe in
    // front, so that a spreadsheet does not run it as a formula.
    SaveGridToCSV(grid, file);
    EXPECT_EQ(content(file + u".csv"_qs),
              "LapTime,Name\r\n"
              "1:23.456,TP 7\r\n"
              "**TT1.5,\"'=1,2\"\r\n");

    RecordSet records;
    records.addColumn(u"Driver"_qs, ColumnType::Text);
    records.addColumn(u"TOD"_qs, ColumnType::Float);
    // TOD is written as a time of day: 12 * 3600 + 34 * 60 + 56.789 = 45296.789. The é is expected
    // as the single byte E9, as in Latin-1.
    records.insert({{"Driver", u"Pérez"}, {"TOD", 45296.789}});
    records.insert({{"Driver", u"Ann"}});
    saveRecords(records, file + u".txt"_qs);
    EXPECT_EQ(content(file + u".txt"_qs), "Driver,TOD,\r\nP\xE9rez,12:34:56.789,\r\nAnn,,\r\n");

    RecordSet report;
    report.addColumn(u"P"_qs, ColumnType::Text);
    report.addColumn(u"Top_A"_qs, ColumnType::Float);
    report.setLabel("Top_A", u"Top 3"_qs);
    report.insert({{"Top_A", 61.5}});
    report.insert({{"Top_A", -1}}); // as temperatures and differences are
    // Sets no P either, yet the file has 1, 2 and 3 there: the column is filled with the number of
    // the row.
    report.insert({});
    saveRecords(report, file);
    EXPECT_EQ(content(file + u".csv"_qs), "P,Top 3,\r\n1,61.5,\r\n2,-1,\r\n3,,\r\n");

    // Ł has no place in Latin-1, so this file is expected in UTF-8, like the literal below.
    records.insert({{"Driver", u"Łukasz"}});
    saveRecords(records, file);
    EXPECT_TRUE(content(file + u".csv"_qs).contains("Łukasz"));

    EXPECT_TRUE(dialogs.asked.isEmpty());
    SaveGridToCSV(grid, folder.filePath(u"no/such/folder"_qs));
    EXPECT_EQ(dialogs.asked.size(), 1);
}

TEST_F(GridOutputTest, columnsAsWideAsTheirContents)
{
    grid.setColumnWidth(3, 20);
    grid.setRowTexts(1, {u"7"_qs, u"1:23.456"_qs, u"Ann"_qs});
    grid.setRowTexts(2, {u"12"_qs, u"59.9"_qs, u"Bob"_qs});
    // The width is that of the widest text below the titles plus 10: "12" decides in column 0, and
    // "Nr" does not count.
    AutoSizeStringGridColumns(grid, 10, true, false);
    EXPECT_EQ(grid.columnWidth(0), grid.textWidth(u"12"_qs) + 10);
    EXPECT_EQ(grid.columnWidth(1), grid.textWidth(u"1:23.456"_qs) + 10);
    EXPECT_EQ(grid.columnWidth(3), 0) << "nothing in it";
    grid.setColumnWidth(0, 90);
    // With the flags the other way round a column may grow but not shrink, so 90 stays.
    AutoSizeStringGridColumns(grid, 10, false, true);
    EXPECT_EQ(grid.columnWidth(0), 90);
}
