/*
 * The tests check where forms end up on the desktop when they are first shown and when they grow.
 * The fixture provides a main window as large as the desktop, with the results grid starting 100
 * pixels from its top. The strip above the grid must stay uncovered by new windows, and these
 * should avoid each other as well.
 */
#include "Places.h"
#include "Form.h"
#include "Shell.h"
#include "StringGrid.h"
#include "TextLiterals.h"

#include <gtest/gtest.h>

namespace {

/// A main window that fills the desktop, with the results in its lower part.
class PlacesTest : public testing::Test, public Shell
{
protected:
    PlacesTest() : m_results(new TStringGrid)
    {
        setShell(this);
        m_main.setWindowPosition(desktopRect());
        // Makes the main form the owner, which deletes the grid, so the plain pointer needs no
        // cleanup.
        m_results->setParent(&m_main);
        m_results->move(0, 100);
        m_main.show();
    }
    ~PlacesTest() override { setShell(nullptr); }

    Form *mainForm() override { return &m_main; }
    const TStringGrid *resultsGrid() const override { return m_results; }

private:
    Form m_main{u"frmMain"_qs};
    TStringGrid *m_results;
};

} // namespace

TEST_F(PlacesTest, newWindowsHideNeitherEachOtherNorFlagAndClocks)
{
    const QSize frame(10, 10 + titleBarHeight());
    // Half of the area below the strip in each direction, less the frame. On a desktop of 1920 by
    // 1080 that is 960 by 490 with the frame, so four windows fit only without any gap.
    const QSize quarter = (desktopRect().size() - QSize(0, 100)) / 2 - frame;
    std::vector<std::unique_ptr<Form>> windows;
    QRegion taken(0, 0, desktopRect().width(), 100);
    for (int number = 1; number <= 4; ++number) {
        Form &window = *windows.emplace_back(std::make_unique<Form>(u"F%1"_qs.arg(number)));
        window.resize(quarter);
        window.show();
        EXPECT_FALSE(taken.intersects(window.frameGeometry())) << number;
        taken += window.frameGeometry();
    }
}

TEST_F(PlacesTest, aHighWindowLeavesFlagAndClocksFree)
{
    const int width = desktopRect().width(), height = desktopRect().height();
    Form left(u"F1"_qs), right(u"F2"_qs), high(u"F3"_qs);
    left.setWindowPosition({0, 100, width * 6 / 10, height / 4});
    right.setWindowPosition({width * 6 / 10, 100, width * 4 / 10, height / 2});
    // With its frame this window is as high as the desktop. It can't fit below the strip, yet its
    // top must not go above 100.
    high.resize(width * 7 / 10, height - 10 - titleBarHeight());
    for (Form *window : {&left, &right, &high}) {
        window->show();
        EXPECT_GE(window->frameGeometry().top(), 100);
    }
}

TEST_F(PlacesTest, aWindowInTheCornerGrowsUpAndToTheLeft)
{
    const QPoint corner(desktopRect().width(), desktopRect().height());
    const struct
    {
        QPoint place;
        QSize wanted, expected;
    } cases[] = {
        {corner - QPoint(210, 60 + titleBarHeight()), {300, 200}, {300, 200}},
        {corner - QPoint(100, 30), {300, 200}, {200, 50}}, // its user lets it hang over the edge
    };
    for (const auto &[place, wanted, expected] : cases) {
        Form window(u"F1"_qs);
        window.setWindowPosition({place, QSize(200, 50)});
        window.show();
        makeRoomToGrow(window, wanted);
        sizeWithinScreen(window, wanted);
        EXPECT_EQ(window.size(), expected);
        // A window that got its wanted size must have moved, and one that kept its old size must
        // not.
        EXPECT_EQ(window.pos() == place, expected != wanted);
    }
    Form high(u"F2"_qs);
    high.setWindowPosition({0, corner.y() - 100, 200, 50});
    high.show();
    makeRoomToGrow(high, {200, corner.y()});
    EXPECT_GE(high.frameGeometry().top(), 100); // flag and clocks stay free
}
