/*
 * The tests print grids onto a paper that records each text with its box, fill and font size, and
 * then examine the pages. A job runs as begin, one print for each grid, and end. The fixture acts
 * as the shell that supplies session title and header. Some tests look at the prepared table
 * instead of the pages, or write a real PDF to see how files and failures are handled. Margins,
 * theme and clock are global, so whoever changes them has to put them back.
 */
#include "PrintJob.h"
#include "DataGrid.h"
#include "DateTimes.h"
#include "DisplaySettings.h"
#include "PrintedTable.h"
#include "Printing.h"
#include "RecordingPaper.h"
#include "ScriptedDialogs.h"
#include "Shell.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "Theme.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <map>

namespace {

class PrintJobTest : public testing::Test, protected Shell
{
protected:
    PrintJobTest() { setShell(this); }
    ~PrintJobTest() override
    {
        setShell(nullptr);
        // Done here rather than in the test, so that it also happens when an ASSERT ends the test
        // early.
        PrintMarginLeft = PrintMarginRight = 0;
    }
    QString sessionTitle() const override { return u"Race-Fuji"_qs; }
    QString printHeader() const override { return u"Header"_qs; }

    // Keeps the order of drawing, so front() and back() are the first and last text printed on the
    // page.
    static QStringList texts(const RecordingPaper::Page &page)
    {
        QStringList texts;
        for (const auto &each : page)
            texts += each.text;
        return texts;
    }

    RecordingPaper paper;
    PrintJob job;
    ScriptedDialogs dialogs;
};

// Each cell names its own place as column/row: "14/0" is the title of column 14, as row 0 holds
// the titles.
void fill(TStringGrid &grid, int columns, int rows)
{
    grid.setColumnCount(columns);
    grid.setRowCount(rows);
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column)
            grid.setText(column, row, u"%1/%2"_qs.arg(column).arg(row));
    }
}

} // namespace

TEST_F(PrintJobTest, aWideAndLongGridFillsTheMarginsOfSeveralPages)
{
    TStringGrid grid;
    fill(grid, 15, 400);
    CellLook look;
    // The lowest byte is red, so 255 is expected as pure red on paper.
    look.background = 255;
    grid.setLook(0, 1, look);
    look.background = Black;
    grid.setLook(1, 1, look);
    PrintMarginLeft = PrintMarginRight = 0.5;
    // Days since 1899-12-30, with the time as fraction: 45000.5 is noon of 2023-03-15, as in the
    // title below.
    setClockForTests(45000.5);

    ASSERT_TRUE(job.begin(paper));
    job.print(grid, printTitle(u"Results"_qs));
    job.end();
    setClockForTests();

    ASSERT_GE(paper.pages.size(), 2U);
    // The margins are in inches, so 0.5 is half the dots per inch.
    const int margin = paper.logicalDpiX() / 2;
    // Cells are found by their text. Titles recur on each page, so the box of the last page
    // replaces the earlier ones.
    std::map<QString, RecordingPaper::Text> cells;
    for (const RecordingPaper::Page &page : paper.pages) {
        const QStringList printed = texts(page);
        EXPECT_EQ(printed.count(u"Results Race-Fuji (Printed at:2023-03-15 12:00:00)"_qs), 1);
        EXPECT_EQ(printed.count(u"14/0"_qs), 1) << "the titles";
        for (const RecordingPaper::Text &cell : page) {
            EXPECT_LE(cell.box.bottom(), paper.height());
            cells[cell.text] = cell;
        }
    }
    for (int row = 0; row < 400; ++row) {
        // The first column starts at the left margin and the last one ends at the right margin, so
        // the table spans the whole width between them. Two dots are allowed for rounding.
        EXPECT_NEAR(cells[u"0/%1"_qs.arg(row)].box.left(), margin, 2);
        EXPECT_NEAR(cells[u"14/%1"_qs.arg(row)].box.right(), paper.width() - margin, 2);
    }
    EXPECT_EQ(texts(paper.pages.front()).front(), u"Header"_qs);
    EXPECT_EQ(texts(paper.pages.back()).back(), u"Header"_qs);
    EXPECT_EQ(cells[u"0/1"_qs].fill, QColor(Qt::red));
    EXPECT_EQ(cells[u"1/1"_qs].fill, QColor(Qt::white)) << "black on screen";
    EXPECT_EQ(cells[u"2/1"_qs].fill, QColor(Qt::white)) << "no colour of its own";
}

TEST_F(PrintJobTest, whatWouldBeTooSmallToReadGoesOnWithFurtherColumns)
{
    TStringGrid grid;
    fill(grid, 60, 5);
    grid.setText(1, 0, u"Nr"_qs);
    for (int row = 1; row < 5; ++row) {
        // The first three columns are equal in all rows, so column 3 is the first that tells the
        // rows apart. Column 30 has a title but no values.
        for (const int column : {0, 1, 2}) // one car's laps
            grid.setText(column, row, u"7"_qs);
        grid.setText(30, row, {});
    }
    ASSERT_TRUE(job.begin(paper));
    job.print(grid, u"Laps"_qs);
    job.end();
    ASSERT_EQ(paper.pages.size(), 1U);
    for (const RecordingPaper::Text &cell : paper.pages.front()) {
        EXPECT_LE(cell.box.right(), paper.width());
        // The limit is 6 points, with a little room for rounding.
        EXPECT_GE(cell.pointSize, 5.99);
    }
    QStringList titles = texts(paper.pages.front()).filter(QRegularExpression(u"/0$|^Nr$"_qs));
    const auto parts = titles.count(u"Nr"_qs);
    EXPECT_GT(parts, 1);
    EXPECT_EQ(titles.count(u"0/0"_qs), parts) << "place and number tell whose row it is";
    EXPECT_EQ(titles.count(u"3/0"_qs), parts) << "and the first column that differs which one";
    EXPECT_FALSE(titles.contains(u"30/0"_qs)) << "it is empty";
    // Of 60 columns the empty one is dropped, and columns 0, 1 and 3 are repeated in each part.
    // The other 56 appear once, so two parts would give 56 + 6 = 62 titles.
    EXPECT_EQ(titles.size(), 56 + 3 * parts);
    EXPECT_EQ(titles.last(), u"59/0"_qs);
}

TEST_F(PrintJobTest, theDarkThemeStaysOffThePaper)
{
    TStringGrid grid;
    fill(grid, 5, 2);
    setTheme(Theme::Dark);
    // The five cells cover a dark shade, the window colours of the theme, light text without a
    // background, a flag colour and its darkened form. On paper each needs a light background and
    // dark text.
    grid.setLook(0, 1, {.background = 0x202020, .text = WindowTextColor}); // a shaded row
    grid.setLook(1, 1, {.background = WindowColor, .text = WindowTextColor});
    grid.setLook(2, 1, {.text = 0xF0F0F0});
    const Color caution = themeColors().yellowFlag;
    grid.setLook(3, 1, {.background = caution});
    grid.setLook(4, 1, {.background = DarkenColorByPercent(caution, 25)});
    const PrintedTable table = printedTable(grid, {}, paper);
    for (int column = 0; column < grid.columnCount(); ++column) {
        const PrintedCell cell = table.cell(column, 1);
        EXPECT_GT(toQColor(cell.background).lightness(), 130) << column;
        EXPECT_LT(toQColor(cell.color).lightness(), 60) << column;
    }
    setTheme(Theme::Light);
}

TEST_F(PrintJobTest, rowsAreAsHighWhateverFontOurCarHas)
{
    TStringGrid grid;
    fill(grid, 3, 2);
    const int height = printedTable(grid, {}, paper).rowHeight;
    // Row height must not depend on this setting. It is global, hence the reset at the end.
    GrowFont = 6;
    EXPECT_EQ(printedTable(grid, {}, paper).rowHeight, height);
    ResetDisplaySettings();
}

TEST_F(PrintJobTest, aGridThatFitsOnlyOnANewPageBeginsThere)
{
    TStringGrid grid;
    fill(grid, 3, 40);
    ASSERT_TRUE(job.begin(paper));
    job.print(grid, u"first"_qs);
    // One page holds either grid but not both. The second isn't split: its title opens page 2,
    // even ahead of any header.
    job.print(grid, u"second"_qs);
    job.end();
    ASSERT_EQ(paper.pages.size(), 2U);
    EXPECT_TRUE(texts(paper.pages[0]).contains(u"first"_qs));
    EXPECT_EQ(texts(paper.pages[1]).front(), u"second"_qs);
}

TEST_F(PrintJobTest, dataGridsPrintTheValuesOfTheirFields)
{
    RecordSet records;
    records.addColumn(u"TOD"_qs, ColumnType::Float);
    records.addColumn(u"TopSpeed"_qs, ColumnType::Float);
    records.addColumn(u"LapTime"_qs, ColumnType::Float);
    records.addColumn(u"Lap"_qs, ColumnType::Int32);
    records.addColumn(u"Duration"_qs, ColumnType::Float);
    records.insert(
        {{"TOD", 83.5}, {"TopSpeed", 201.5}, {"LapTime", 61}, {"Lap", 7}, {"Duration", 45}});
    // Duration is missing here, and both -1 values are to stay blank.
    records.insert({{"TOD", 0}, {"TopSpeed", -1}, {"LapTime", -1}, {"Lap", 8}});
    TDBGrid grid;
    grid.setRecords(&records);
    grid.setDefaultColumns();
    // Changes only the text of the cell, not the record. The printed "L7" shows that this text is
    // used, and "45" that it isn't turned into a time.
    grid.onCell = [](int, const QString &field, CellView &cell) {
        if (field == u"Lap")
            cell.text.prepend(u'L');
        if (field == u"Duration")
            cell.text = u"45"_qs; // as the plain value
    };

    ASSERT_TRUE(job.begin(paper));
    // With one digit, 83.5 seconds become 1:23.5 and 61 become 1:01.0, while the speed stays a
    // plain number. The second record prints just "L8" and "45".
    job.print(grid, u"Card"_qs, {.numbersAsTimes = true, .digits = 1, .blankMinusOne = true});
    job.end();
    EXPECT_EQ(
        texts(paper.pages.front()).join(u' '),
        u"Header Card TOD TopSpeed LapTime Lap Duration 1:23.5 201.500 1:01.0 L7 45 L8 45 Header"_qs);
}

TEST_F(PrintJobTest, printsWhereTheUserSays)
{
    const QTemporaryDir folder;
    TStringGrid grid;
    // No file name is prepared yet, which acts as a cancelled dialog: begin() fails without any
    // message.
    EXPECT_FALSE(job.begin(u"Results"_qs)) << "cancelled";
    EXPECT_TRUE(dialogs.asked.isEmpty());

    dialogs.files = {folder.filePath(u"out.pdf"_qs), folder.filePath(u"no/such/folder.pdf"_qs)};
    ASSERT_TRUE(job.begin(u"Results"_qs));
    job.print(grid, u"Results"_qs);
    job.end();
    EXPECT_GT(QFileInfo(folder.filePath(u"out.pdf"_qs)).size(), 1000);

    // Takes the second name, whose folder doesn't exist. Unlike cancelling, this failure is
    // reported to the user.
    EXPECT_FALSE(job.begin(u"Results"_qs));
    EXPECT_EQ(dialogs.asked, QStringList(u"Error Printing!"_qs));
}

TEST_F(PrintJobTest, theFirstMarginThatIsNoNumberEndsTheQuestions)
{
    // 0.25 becomes the top margin, and "wide" ends the questions. The "1" is never asked for, so
    // two questions are counted and the other margins stay 0.
    dialogs.texts = {u"0.25"_qs, u"wide"_qs, u"1"_qs};
    EditPrintMargins();
    EXPECT_EQ(PrintMarginTop, 0.25);
    EXPECT_EQ(PrintMarginLeft, 0);
    EXPECT_EQ(PrintMarginBottom, 0);
    EXPECT_EQ(dialogs.asked.size(), 2);
    // The fixture resets only the left and right margins.
    PrintMarginTop = 0;
}
