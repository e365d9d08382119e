/*
 * The tests drive a small grid window with three fixed cars through its menus, its mouse handling
 * and the clipboard. The fixture registers itself as the shell, then creates and shows the window,
 * and takes both down in the opposite order. Most checks compare the car numbers that remain after
 * a refresh, joined by blanks. Settings go to a temporary data folder, so a second window made
 * within a test finds what the first one stored and stands for a new start of the program.
 */
#include "GridWindow.h"
#include "DataGrid.h"
#include "Docking.h"
#include "Printing.h"
#include "ScriptedDialogs.h"
#include "SettingsSection.h"
#include "Shell.h"
#include "TemporaryDataFolder.h"
#include "TextLiterals.h"

#include <QClipboard>
#include <QFileInfo>
#include <QGuiApplication>
#include <QTest>

#include <gtest/gtest.h>

namespace {

/// The cars of the classes and ratings that the user wants to see.
class Cars : public GridWindow
{
public:
    Cars() : GridWindow(u"frmCars"_qs, u"Cars"_qs)
    {
        ppmMenu.build({&mnuRefresh,
                       &mnuHideColumn,
                       {ITEM(mnuClose), u"Close\tF8"},
                       &mnuClasses,
                       &mnuRatings,
                       &mnuDocking});
        m_cars.addColumn(u"Nr"_qs, ColumnType::Text);
        m_cars.addColumn(u"Class"_qs, ColumnType::Text);
        m_cars.addColumn(u"Rating"_qs, ColumnType::Text);
        showRecords(m_cars);
        setWindowPosition({10, 20, 500, 200});
    }

    // Refreshes before it reads, so the result follows the check marks and class names of this
    // moment. With all cars visible it gives "7 8 9".
    QString shown()
    {
        refresh();
        QStringList numbers;
        for (const int row : m_cars.rows())
            numbers += m_cars.text(row, "Nr");
        return numbers.join(u' ');
    }
    TDBGrid &table() { return static_cast<TDBGrid &>(grid()); }
    using GridWindow::fitTo;
    int laps = 3;

protected:
    // Clears the records first, since each refresh runs this again and would otherwise add the
    // same cars twice. A car is left out as soon as one of the two menus refuses it.
    void fillGrid() override
    {
        // Cars 7 and 8 differ only in the punctuation of class and rating, so menu items named
        // after them must be kept apart. Car 9 has no rating at all.
        static const QStringList cars[] = {{u"7"_qs, u"GT-3"_qs, u"Gold (A)"_qs},
                                           {u"8"_qs, u"GT_3"_qs, u"Gold [A]"_qs},
                                           {u"9"_qs, u"LMP2"_qs, QString()}};
        m_cars.clear();
        for (const QStringList &car : cars) {
            if (showsClass(car[1]) && mnuRatings.passes(car[2]))
                m_cars.insert({{"Nr", car[0]}, {"Class", car[1]}, {"Rating", car[2]}});
        }
    }
    // Grid rows count from 1 here and records from 0: row 2 is record 1, which is car 8.
    QString carAt(int row) const override { return m_cars.text(row - 1, "Nr"); }
    // The layout test expects a value of 12 saved in one window to turn up in the next.
    void keepOptions(const SettingsSection &section) override { section.keep(u"Laps"_qs, laps); }

private:
    RecordSet m_cars;
};

class GridWindowTest : public testing::Test, Shell
{
protected:
    GridWindowTest()
    {
        setShell(this);
        // The shell must be set by now, because it supplies the class names while the window is
        // built and shown.
        window = std::make_unique<Cars>();
        window->show();
    }
    ~GridWindowTest() override
    {
        // Members are destroyed only after this body, so without the reset the window would still
        // exist when its shell is gone.
        window.reset();
        setShell(nullptr);
    }
    QStringList classNames() const override { return classes; }
    void showTimeCard(const QString &number) override { cards += number; }

    // Has to return void for ASSERT_TRUE. A missing caption fails the test but ends only this
    // helper, not its caller.
    static void click(FilterMenu &menu, const QString &caption)
    {
        MenuItem *item = menu.findByCaption(caption);
        ASSERT_TRUE(item) << caption.toStdString();
        item->click();
    }

    TemporaryDataFolder folder;
    ScriptedDialogs dialogs;
    // Tests change this list to let the window see other classes at its next refresh.
    QStringList classes{u"GT-3"_qs, u"GT_3"_qs, u"LMP2"_qs};
    QStringList cards;
    std::unique_ptr<Cars> window;
};

} // namespace

TEST_F(GridWindowTest, uncheckedClassesAreLeftOut)
{
    EXPECT_EQ(window->shown(), u"7 8 9"_qs);
    click(window->mnuClasses, u"GT-3"_qs);
    EXPECT_EQ(window->shown(), u"8 9"_qs);
    Cars next; // as after a new start
    next.show();
    EXPECT_EQ(next.shown(), u"8 9"_qs) << "GT_3 has a state of its own";

    // GT-3 is still unchecked, so these two clicks leave no class checked. The filter then lets
    // all cars through instead of none.
    click(window->mnuClasses, u"GT_3"_qs);
    click(window->mnuClasses, u"LMP2"_qs);
    EXPECT_EQ(window->shown(), u"7 8 9"_qs) << "without any class there is nothing to see";
    click(window->mnuClasses, u"LMP2"_qs);
    click(window->mnuClasses, u"All"_qs);
    EXPECT_EQ(window->shown(), u"7 8 9"_qs);

    // LMP2 is unchecked when it becomes the only class. Its stored state no longer counts, so even
    // car 9 is shown.
    click(window->mnuClasses, u"LMP2"_qs);
    classes = {u"LMP2"_qs};
    EXPECT_EQ(window->shown(), u"7 8 9"_qs) << "a single class is no choice";
    EXPECT_FALSE(window->mnuClasses.isVisible());
}

TEST_F(GridWindowTest, aNewWindowBeginsWithTheClassesOfTheMainWindow)
{
    // Only the section of the main window is written. The new window takes over that LMP2 is off
    // and leaves out car 9.
    SettingsFile(DataFolder + u"ClassMenus.ini"_qs, SettingsFile::Direct)
        .setBoolean(u"frmMain"_qs, u"mnuLMP2"_qs, false);
    Cars next;
    next.show();
    EXPECT_EQ(next.shown(), u"7 8"_qs);
}

TEST_F(GridWindowTest, ratingsCountOnceNotAllPass)
{
    // Car 7 stays although its rating is now unchecked, because "All" is still checked and passes
    // everything.
    click(window->mnuRatings, u"Gold (A)"_qs);
    EXPECT_EQ(window->shown(), u"7 8 9"_qs);
    // With "All" off the single ratings decide: car 7 goes, 8 and 9 stay. "Not Rated" stands for
    // the empty rating, so the next click removes car 9.
    click(window->mnuRatings, u"All"_qs);
    EXPECT_EQ(window->shown(), u"8 9"_qs);
    click(window->mnuRatings, u"Not Rated"_qs);
    EXPECT_EQ(window->shown(), u"8"_qs);
    const SettingsFile stored(DataFolder + u"Drivers.txt"_qs);
    // Both gold ratings turn into mnuGold_A_, so the second gets a 1 appended. The empty rating
    // leaves just "mnu".
    EXPECT_EQ(stored.keys(u"frmCars"_qs).join(u' '),
              u"mnuAllRatings mnuGold_A_ mnuGold_A_1 mnu"_qs);
}

TEST_F(GridWindowTest, comesBackAsItWasLeft)
{
    window->laps = 12;
    // Nr goes from the first to the third place, which makes it field 2 in the checks below.
    window->table().moveColumn(0, 2);
    window->setWindowPosition({30, 40, 400, 100});
    window->mnuSavelayout.click();
    // Comes after saving, so that loading the layout further down has an order to bring back.
    window->table().setDefaultColumns();

    Cars next;
    // The stored values must be there after FormCreate alone, without the window being shown.
    next.FormCreate();
    EXPECT_EQ(next.laps, 12);
    EXPECT_EQ(next.WindowPosition(), QRect(30, 40, 400, 100));
    EXPECT_EQ(next.table().field(2), u"Nr"_qs);
    window->mnuLoadLayout.click();
    EXPECT_EQ(window->table().field(2), u"Nr"_qs);
    window->mnuResetColumns.click();
    EXPECT_EQ(window->table().field(0), u"Nr"_qs);
}

TEST_F(GridWindowTest, fitsUntilTheUserGivesItASizeOfHisOwn)
{
    window->fitTo({300, 150});
    EXPECT_EQ(window->size(), QSize(300, 150));
    // Only the width changes, so only the width becomes the user's own. The next fit to 310 by 160
    // therefore gives 250 by 160, and after saving, a new window keeps the 250 too.
    window->resize(250, 150);
    window->fitTo({310, 160});
    EXPECT_EQ(window->size(), QSize(250, 160));
    window->mnuSavelayout.click();

    Cars next;
    next.FormCreate();
    next.show();
    next.fitTo({320, 170});
    EXPECT_EQ(next.size(), QSize(250, 170));
}

TEST_F(GridWindowTest, aRightClickChoosesTheColumnToHide)
{
    TDBGrid &grid = window->table();
    EXPECT_FALSE(window->mnuHideColumn.isEnabled());
    // Taken before the column is hidden, in coordinates of the viewport. The arguments are row and
    // column, both from 0, so this is the class of car 8.
    const QPoint inClass = grid.cellRect(1, 1).center();
    QTest::mouseClick(grid.viewport(), Qt::RightButton, {}, inClass);
    // A click on a disabled item does nothing, so the hidden column also shows that the right
    // click enabled the item.
    window->mnuHideColumn.click();
    EXPECT_EQ(grid.columnWidth(1), 0);
    EXPECT_GT(grid.columnWidth(0), 0);
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, inClass);
    EXPECT_FALSE(window->mnuHideColumn.isEnabled());
}

TEST_F(GridWindowTest, aDoubleClickOpensTheTimeCard)
{
    TDBGrid &grid = window->table();
    // Row 1, column 0 is the number of car 8 and opens its card. The second double click hits the
    // rating in the same row and must add nothing.
    QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, grid.cellRect(1, 0).center());
    QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, grid.cellRect(1, 2).center());
    EXPECT_EQ(cards, QStringList(u"8"_qs));
}

TEST_F(GridWindowTest, printsCopiesAndSavesWhatItShows)
{
    const QString page = DataFolder + u"cars.pdf"_qs, csv = DataFolder + u"cars.csv"_qs;
    // The dialogs hand out these names in turn: one for printing, one for the first CSV. The third
    // request finds none left, which counts as cancelling.
    dialogs.files = {page, csv};
    window->mnuPrint.click();
    window->mnuSaveCSV.click();
    window->mnuSaveCSV.click(); // cancelled
    EXPECT_GT(QFileInfo(page).size(), 1000);
    EXPECT_GT(QFileInfo(csv).size(), 30);

    window->mnuCopyToClipboard.click();
    // Section 0 is the line of titles, so section 1 is the first car.
    EXPECT_EQ(QGuiApplication::clipboard()->text().section(u"\r\n"_qs, 1, 1),
              u"7\tGT-3\tGold (A)"_qs);
    window->mnuCopyImageToClipboard.click();
    EXPECT_EQ(QGuiApplication::clipboard()->image().size(), window->table().wholeSize());
}

TEST_F(GridWindowTest, columnsFollowTheChosenFont)
{
    QFont large = window->font();
    // QFontInfo gives the size really used, while QFont::pointSize() is -1 for a font set in
    // pixels.
    large.setPointSize(2 * QFontInfo(large).pointSize());
    dialogs.fonts = {large};
    const int former = window->table().columnWidth(0);
    window->mnuSetFont.click();
    EXPECT_EQ(window->table().font().pointSize(), large.pointSize());
    // Glyph widths don't double exactly, hence a tolerance of a fifth of the former width.
    EXPECT_NEAR(window->table().columnWidth(0), 2 * former, former / 5);
}

TEST_F(GridWindowTest, closeLeavesADockedWindowAlone)
{
    Form main(u"frmMain"_qs);
    TabSite pgMaster(u"pgMaster"_qs, {}, &main);
    window->dockInto(pgMaster);
    window->mnuClose.click();
    EXPECT_FALSE(window->isHidden());
    window->Undock();
    window->mnuClose.click();
    EXPECT_TRUE(window->isHidden());
}
