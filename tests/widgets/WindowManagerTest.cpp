#include "WindowManager.h"
#include "DesktopMap.h"
#include "Places.h"
#include "Printing.h"
#include "ScriptedDialogs.h"
#include "TextLiterals.h"

#include <QTest>

#include <gtest/gtest.h>

namespace {

TEST(DesktopMap, scalesTheWholeDesktopIntoItsArea)
{
    DesktopMap map;
    map.resize(635, 337);
    const QRect right(1920, 0, 1920, 1080);
    map.refresh({0, 0, 3840, 1080}, {{0, 0, 1920, 1080}, right});
    EXPECT_DOUBLE_EQ(map.scale(), 635.0 / 3840);
    EXPECT_EQ(map.toMap(right), QRect(318, 0, 317, 179));

    // a monitor left of the main one
    map.refresh({-1920, 0, 3840, 1080}, {{0, 0, 1920, 1080}, {-1920, 0, 1920, 1080}});
    EXPECT_EQ(map.toMap({-1920, 0, 1920, 1080}).left(), 0);
    EXPECT_EQ(map.toMap({0, 0, 1920, 1080}).left(), 318);
}

TEST(DesktopMap, draggedPictureMovesItsWindow)
{
    Form form(u"F1"_qs);
    form.setWindowPosition({403, 201, 400, 400});
    form.show();
    DesktopMap map;
    map.resize(480, 270);
    map.refresh({0, 0, 1920, 1080}, {});

    const auto drag = [&](Qt::MouseButton button, QPoint distance) {
        const QPoint grip = map.toMap(form.geometry()).center();
        QTest::mousePress(&map, button, {}, grip);
        QTest::mouseRelease(&map, button, {}, grip + distance);
    };
    drag(Qt::LeftButton, {10, 0});
    EXPECT_EQ(form.pos(), QPoint(443, 201));
    drag(Qt::RightButton, {10, 0});
    drag(Qt::LeftButton, {0, 0});
    EXPECT_EQ(form.pos(), QPoint(443, 201));
}

class WindowManagerTest : public testing::Test
{
protected:
    WindowManagerTest()
    {
        for (Form *form : {&a, &b, &c}) {
            form->setWindowPosition({100, 30, 201, 151});
            form->show();
        }
        manager.show();
    }

    Form a{u"F1"_qs}, b{u"F2"_qs}, c{u"F3"_qs};
    TfrmWindowManager manager;
    QRect desktop = desktopRect();
};

TEST_F(WindowManagerTest, placesAllWindowsThatAreNotMaximized)
{
    Form main(u"frmMain"_qs);
    main.showMaximized();
    manager.mnuStackWindows.click();
    EXPECT_EQ(b.pos(), QPoint(100, desktop.height() / 3));
    EXPECT_EQ(c.pos(), QPoint(100, desktop.height() / 3 * 2));
    manager.mnuCascadeWindows.click();
    EXPECT_EQ(c.pos(), desktop.topLeft() + QPoint(100, 100));
    manager.mnuCenterWindows.click();
    EXPECT_EQ(a.pos(), QPoint((desktop.width() - 201) / 2, (desktop.height() - 151) / 2));
    EXPECT_TRUE(main.isMaximized());
}

TEST_F(WindowManagerTest, doubleClickFillsTheMonitorAndGivesTheBorderBack)
{
    manager.ToggleFullScreenMode(a);
    EXPECT_EQ(a.geometry(), desktop);
    EXPECT_EQ(a.borderStyle(), BorderStyle::None);
    EXPECT_TRUE(a.isVisible());
    manager.ToggleFullScreenMode(a);
    EXPECT_EQ(a.geometry(), desktop);
    EXPECT_EQ(a.borderStyle(), BorderStyle::Sizeable);
}

TEST_F(WindowManagerTest, everyWindowCanBeChosenInTheMenu)
{
    a.hide();
    manager.RefreshDisplay();
    Form later(u"F4"_qs);
    later.show();
    later.showMinimized();
    manager.RefreshDisplay();
    ASSERT_EQ(manager.mnuWindows.newItems().size(), 4U);
    manager.mnuWindows.findByCaption(u"F4"_qs)->click();
    EXPECT_FALSE(later.isMinimized());
    later.hide();
    manager.mnuWindows.findByCaption(u"F4"_qs)->click();
    EXPECT_TRUE(later.isVisible());
}

TEST_F(WindowManagerTest, asksForTheRateWhenItIsSwitchedOn)
{
    ScriptedDialogs user;
    user.texts = {u" 250 "_qs, u"fast"_qs};
    manager.mnuRefreshDisplay.click();
    EXPECT_EQ(manager.tmrRefreshDisplay.interval(), 250);
    manager.mnuRefreshDisplay.click();
    EXPECT_FALSE(manager.tmrRefreshDisplay.isEnabled());
    manager.mnuRefreshDisplay.click();
    EXPECT_EQ(manager.tmrRefreshDisplay.interval(), 250);
    EXPECT_TRUE(manager.tmrRefreshDisplay.isEnabled());
}

} // namespace
