/*
 * Tests how windows dock into tab sites, panels and the floating host, and how they come out
 * again. The fixture is itself the shell and owns a main window with one tab site, the host and
 * three windows to dock. The tests dock by call, by one window receiving another or by simulated
 * mouse drags, then read back tabs, geometry, visibility and stored settings. Shell, lock state
 * and data path are global, so the fixture sets them before a test and resets them afterwards.
 */
#include "DockHost.h"
#include "Printing.h"
#include "SettingsFile.h"
#include "Shell.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QTabBar>
#include <QTemporaryDir>
#include <QTest>
#include <QWindow>

#include <gtest/gtest.h>

namespace {

class Window : public Form
{
public:
    explicit Window(const QString &name, const QRect &place = {10, 20, 300, 200}) : Form(name)
    {
        setWindowTitle(name);
        setDockable(true);
        setWindowPosition(place);
    }
    int refreshes = 0;
    bool fails = false;

protected:
    // Counts the refreshes that reach the window, and throws on request after counting, so a
    // failed refresh is counted too.
    void FormShow() override
    {
        ++refreshes;
        if (fails)
            throw std::runtime_error("no laps");
    }
};

class DockingTest : public testing::Test, Shell
{
protected:
    // Members are built before this body runs, so the host and the windows already exist when the
    // shell and the data path are set. The page "Main" takes index 0 of pgMaster; the first window
    // docked there gets index 1.
    DockingTest()
    {
        DataFilePath = folder.filePath(u"velorin"_qs);
        setShell(this);
        setDockingLocked(false);
        main.setWindowPosition({0, 0, 600, 400});
        pgMaster.setGeometry(0, 0, 600, 400);
        pgMaster.addTab(new QWidget, u"Main"_qs);
        main.show();
    }
    ~DockingTest() override
    {
        // Deleted in the body, while the main window, its tab site and the test windows are still
        // alive; members are destroyed only after it.
        delete &host;
        setDockingLocked(true);
        setShell(nullptr);
        DataFilePath.clear();
    }
    Form *mainForm() override { return &main; }

    QTemporaryDir folder;
    Form main{u"frmMain"_qs};
    // Needs main as its parent, so it must be declared after it; in the same way tabs is taken
    // from host.
    TabSite pgMaster{u"pgMaster"_qs, u"Main Window"_qs, &main};
    TfrmDockHost &host = TfrmDockHost::instance();
    TabSite &tabs = *host.pgPageControl;
    Window a{u"F1"_qs, {50, 60, 320, 210}};
    Window b{u"F2"_qs};
    Window c{u"F3"_qs};
};

TEST_F(DockingTest, hostTakesThePlaceOfTheFirstWindowThatReceives)
{
    for (Window *window : {&a, &b, &c})
        window->show();
    host.receive(a, b);
    EXPECT_TRUE(host.isVisible());
    EXPECT_EQ(host.WindowPosition(), QRect(50, 60, 320, 210));
    EXPECT_EQ(tabs.formAt(0), &a);
    EXPECT_EQ(tabs.formAt(1), &b);

    Window d(u"F4"_qs);
    d.show();
    // The host is already on screen, so it stays at the place of a rather than moving to that of
    // d, and takes both windows: two tabs become four.
    host.receive(d, c);
    EXPECT_EQ(tabs.count(), 4);
    EXPECT_EQ(host.WindowPosition(), QRect(50, 60, 320, 210));
}

TEST_F(DockingTest, dockedWindowsAndLockedOnesReceiveNothing)
{
    a.dockInto(pgMaster);
    host.receive(a, b);
    EXPECT_FALSE(b.isDocked());
    setDockingLocked(true);
    host.receive(c, b);
    EXPECT_FALSE(b.isDocked() || c.isDocked());
}

TEST_F(DockingTest, onlyTheWindowOfTheChosenTabRefreshes)
{
    a.dockInto(pgMaster);
    b.dockInto(pgMaster);
    // Showing and docking may refresh as well, so the counts start again here. The window docked
    // last, b, has the current tab.
    a.refreshes = b.refreshes = 0;
    a.refresh();
    b.refresh();
    EXPECT_EQ(a.refreshes, 0);
    EXPECT_EQ(b.refreshes, 1);
    a.bringUp();
    EXPECT_EQ(a.refreshes, 1);
    EXPECT_EQ(pgMaster.formAt(pgMaster.currentIndex()), &a);
    // Being the current tab is not enough: with the main window hidden the count of a stays at 1.
    main.hide();
    a.refresh();
    EXPECT_EQ(a.refreshes, 1);
}

TEST_F(DockingTest, undockedWindowReturnsToItsPlaceWithABorder)
{
    main.setColor(0x804020);
    a.show();
    a.dockInto(pgMaster);
    // The borderless style set while docked does not last: undocking gives the window a sizeable
    // border again.
    a.setBorderStyle(BorderStyle::None);
    EXPECT_EQ(a.color(), main.color());
    a.Undock();
    EXPECT_TRUE(a.isVisible() && a.isWindow());
    // The transient parent ties the floating window to the main window for the window manager.
    EXPECT_EQ(a.windowHandle()->transientParent(), main.windowHandle());
    EXPECT_EQ(a.WindowPosition(), QRect(50, 60, 320, 210));
    EXPECT_EQ(a.borderStyle(), BorderStyle::Sizeable);
    EXPECT_EQ(pgMaster.count(), 1);
}

TEST_F(DockingTest, tabComesAndGoesWithItsWindow)
{
    a.dockInto(pgMaster);
    a.setWindowTitle(u"Best Splits"_qs);
    EXPECT_EQ(pgMaster.tabText(1), u"Best Splits"_qs);
    // Closing hides the tab but does not undock: the window keeps its index, and bringUp shows
    // both again.
    a.close();
    EXPECT_FALSE(pgMaster.isTabVisible(1));
    EXPECT_TRUE(a.isDocked());
    a.bringUp();
    EXPECT_TRUE(pgMaster.isTabVisible(1));
    EXPECT_TRUE(a.isVisible());
}

TEST_F(DockingTest, storedSitesThatDoNotFitAreTheMainWindowsTabs)
{
    PanelSite pnlRightSide(u"pnlRightSide"_qs, u"Right Side"_qs, &main);
    pnlRightSide.accepts = [this](const Form &form) { return &form == &b; };
    // Four ways to end at pgMaster: its own name, no name, an unknown name, and a site whose
    // accepts refuses the window. The same panel is found for b, which it accepts.
    for (const QString &name : {u"pgMaster"_qs, QString(), u"pgGone"_qs, pnlRightSide.name()})
        EXPECT_EQ(DockSite::byName(name, a), &pgMaster);
    EXPECT_EQ(DockSite::byName(pnlRightSide.name(), b), &pnlRightSide);
    EXPECT_EQ(DockSite::byName(u"pgPageControl"_qs, a), &tabs);
}

TEST_F(DockingTest, panelTakesRoomOnlyWhileItsWindowIsShown)
{
    PanelSite panel(u"pnlRightSide"_qs, u"Right Side"_qs, &main);
    EXPECT_TRUE(panel.isHidden());
    a.dockInto(panel);
    EXPECT_TRUE(a.isVisible());
    a.hide();
    EXPECT_TRUE(panel.isHidden());
    a.show();
    EXPECT_TRUE(a.isVisible());
    a.Undock();
    EXPECT_TRUE(panel.isHidden());
}

/// Drags the tab to a place on the screen, as the user does.
void dragTab(TabSite &site, int tab, QPoint to)
{
    QTabBar *bar = site.tabBar();
    const QPoint from = bar->tabRect(tab).center();
    QTest::mousePress(bar, Qt::LeftButton, {}, from);
    // A first short move away from the tab, so that the drag begins before the pointer arrives.
    // The target is in screen coordinates, whereas QTest expects positions within the bar.
    QTest::mouseMove(bar, from + QPoint(30, 30));
    QTest::mouseMove(bar, bar->mapFromGlobal(to));
    QTest::mouseRelease(bar, Qt::LeftButton, {}, bar->mapFromGlobal(to));
}

TEST_F(DockingTest, lastTabCanBeDraggedOutUnlessDockingIsLocked)
{
    a.dockInto(tabs);
    host.show();
    // To the right of the main window, which was placed from 0 to 600, so the drop hits no site
    // there.
    const QPoint nowhere(700, 50);
    setDockingLocked(true);
    dragTab(tabs, 0, nowhere);
    EXPECT_TRUE(a.isDocked());
    EXPECT_TRUE(host.isVisible());

    setDockingLocked(false);
    dragTab(tabs, 0, nowhere);
    EXPECT_FALSE(a.isDocked());
    EXPECT_TRUE(a.isVisible());
    EXPECT_FALSE(host.isVisible());
}

TEST_F(DockingTest, draggedTabDocksWhereItIsDropped)
{
    // Beside the main window, so that the two do not overlap and the drop at 300, 200 lands in
    // pgMaster.
    host.setWindowPosition({620, 0, 150, 150});
    a.dockInto(tabs);
    b.dockInto(tabs);
    host.show();
    dragTab(tabs, 0, main.mapToGlobal(QPoint(300, 200)));
    EXPECT_EQ(a.dockSite(), &pgMaster);
    EXPECT_EQ(pgMaster.formAt(pgMaster.currentIndex()), &a);
    EXPECT_TRUE(host.isVisible()) << "another tab is left";
}

TEST_F(DockingTest, closedHostKeepsItsTabsAndItsPlace)
{
    a.show();
    b.show();
    host.receive(a, b);
    const auto stored = [this](const QString &key) {
        // Opens the file anew on each call, so it sees what was stored at that moment. A missing
        // key gives -1, which can be taken for neither 0 nor 1.
        return SettingsFile(MainSettingsFile()).integer(host.name(), key, -1);
    };
    EXPECT_EQ(stored(u"Visible"_qs), 1);
    host.close();
    EXPECT_EQ(tabs.count(), 2);
    EXPECT_EQ(stored(u"Visible"_qs), 0);
    EXPECT_EQ(stored(u"Width"_qs), 320);

    // Moving the closed host does not change the stored place: FormCreate brings back 50, 60, 320,
    // 210 and, as Visible is 0, leaves it hidden.
    host.setWindowPosition({0, 0, 500, 500});
    host.FormCreate();
    EXPECT_EQ(host.WindowPosition(), QRect(50, 60, 320, 210));
    EXPECT_FALSE(host.isVisible());
}

TEST_F(DockingTest, hostIsNeverShownEmpty)
{
    SettingsFile(OwnSettingsFile(), SettingsFile::Direct)
        .setBoolean(host.name(), u"Visible"_qs, true);
    // Visible is stored as true, yet without a tab the host stays hidden; the same call shows it
    // once a is docked.
    host.FormCreate();
    EXPECT_FALSE(host.isVisible());
    a.dockInto(tabs);
    host.FormCreate();
    EXPECT_TRUE(host.isVisible());
    a.hide();
    EXPECT_FALSE(host.isVisible());
}

TEST_F(DockingTest, windowsOutliveTheirSite)
{
    auto *site = new TabSite(u"pgMain"_qs, {}, &main);
    a.dockInto(*site);
    // The windows are members of the fixture, so a site must let go of them and not delete them as
    // its children.
    delete site;
    EXPECT_FALSE(a.isDocked() || a.isVisible());
    a.show();
    EXPECT_TRUE(a.isWindow());
}

TEST_F(DockingTest, aWindowIsOnTopOnlyToLieOverOneThatStaysThere)
{
    const auto isOnTop = [](const Form &form) {
        return form.windowHandle()->flags().testFlag(Qt::WindowStaysOnTopHint);
    };
    a.setStaysOnTop(true);
    a.show();
    b.show();
    // Clear of a, which spans x 50 to 369 and y 60 to 269, while b at 10, 20 with 300 by 200
    // overlaps it.
    c.setWindowPosition({500, 400, 100, 100});
    c.show();
    EXPECT_TRUE(isOnTop(b) && isOnTop(c));
    main.bringUp();
    // The flag of c is dropped later, from the event loop, hence the wait. b keeps its flag
    // because it would otherwise vanish behind a, and loses it at once when a is hidden.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !isOnTop(c); }));
    EXPECT_TRUE(isOnTop(b));
    a.hide();
    EXPECT_FALSE(isOnTop(b));
}

TEST_F(DockingTest, errorInARefreshShowsInTheCaption)
{
    a.show();
    a.fails = true;
    // refresh() catches what FormShow throws and puts it in the caption; the next refresh that
    // succeeds restores the title.
    a.refresh();
    EXPECT_EQ(a.windowTitle(), u"Error in F1"_qs);
    a.fails = false;
    a.refresh();
    EXPECT_EQ(a.windowTitle(), u"F1"_qs);
}

} // namespace
