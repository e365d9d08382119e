/*
 * Checks scoreboards and clock windows by working their menus in the running program. One test
 * compares a saved CSV with the simulation's own record of the race, in both feed formats; the
 * others close, reload, hide and move windows and look at what comes back. Windows are found by
 * menu item and index, and file dialogs take the name laid out in m_dialogs beforehand.
 */
#include "ClockWindow.h"
#include "FeedSource.h"
#include "PrimaryMap.h"
#include "ProgramTest.h"
#include "Scoreboard.h"
#include "StringGrid.h"
#include "TimeText.h"
#include "WindowKinds.h"

// The parameter picks the feed's encoder. Tests made with TEST_F have none and must not call
// GetParam.
class TimingWindowsTest : public ProgramTest, public testing::WithParamInterface<bool>
{
protected:
    // The index counts the windows of that kind that are there now, so it shifts when an earlier
    // one closes. A missing window or one of another class throws.
    template <class Window>
    static Window &window(const char16_t *menuItem, size_t tag = 0)
    {
        return dynamic_cast<Window &>(
            *windowsOf(*windowKind(QString::fromUtf16(menuItem))).at(tag));
    }
    void loadFields(TF7 &board, const QByteArray &titles)
    {
        QFile file(DataFolder + u"chosen.txt"_qs);
        // The flush matters: the file is still open here when the menu item has the board read it.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(titles) > 0 && file.flush());
        m_dialogs.files = {file.fileName()};
        board.mnuLoadFields.click();
    }

    ScriptedDialogs m_dialogs;
};

TEST_P(TimingWindowsTest, aScoreboardsCsvTellsHowTheRaceReallyEnded)
{
    feed::FeedSource race({.runs = {feed::RunKind::Race}, .cars = 20, .minutes = 60},
                          feed::makeEncoder(GetParam()));
    program();
    while (!race.isOver())
        InputBuffer.append(race.next());
    decodeInput();
    program().window.menu.mnuScoreboard.click();
    ShowMinutes = true;
    TF7 &board = window<TF7>(u"mnuScoreboard");
    loadFields(board, "Nr\nP\nLaps\nLapTime\nFastTime\nFL\nElapsedTime\n");
    m_dialogs.files = {DataFolder + u"board.csv"_qs};
    board.mnuSaveCSV.click();

    const feed::RunRecord &truth = race.simulation().run();
    const auto time = [](int ms) {
        return FormatSeconds(ms / 1000.0, true, SessionRecord.Decimals);
    };
    QStringList expected{u"Nr,P,Laps,LapTime,FastTime,FL,ElapsedTime"_qs};
    // The lap number indexes lapList directly, so laps gives the last lap and bestLap the fastest.
    // Car numbers are padded on the left to three places, so 7 gets two spaces.
    for (const int index : truth.order) {
        const feed::Car &car = truth.cars[size_t(index)];
        expected += QStringList{car.entry.number.rightJustified(3),
                                QString::number(car.position),
                                QString::number(car.laps),
                                time(car.lapList[size_t(car.laps)].time),
                                time(car.lapList[size_t(car.bestLap)].time),
                                QString::number(car.bestLap),
                                time(car.elapsed())}
                        .join(u',');
    }
    QFile csv(DataFolder + u"board.csv"_qs);
    ASSERT_TRUE(csv.open(QIODevice::ReadOnly | QIODevice::Text));
    // Asterisks in the saved file are dropped before the comparison.
    EXPECT_EQ(csv.readAll().replace("*", "").toStdString(),
              expected.join(u'\n').toStdString() + '\n');
}

INSTANTIATE_TEST_SUITE_P(BothFormats, TimingWindowsTest, testing::Bool());

TEST_F(TimingWindowsTest, columnSetsAndClocksComeBackThroughATemplate)
{
    MainMenu &menu = program().window.menu;
    for (int count = 0; count < 2; ++count) {
        menu.mnuScoreboard.click();
        menu.mnuAddCustom.click();
    }
    // The second of each kind is set up and the first closed, so the template holds one board and
    // one clock.
    window<TF7>(u"mnuScoreboard", 1).mnuAutoDisplayMode.click();
    loadFields(window<TF7>(u"mnuScoreboard", 1), "P\nNr\nPits\n");
    auto &clock = window<TfrmCustomWindow>(u"mnuAddCustom", 1);
    clock.mnuType.findByName(u"mnuLapTimer"_qs)->click();
    clock.mnuHideBorders.click();
    clock.setWindowPosition({40, 50, 300, 90});
    window<TF7>(u"mnuScoreboard").mnuClose.click();
    window<TfrmCustomWindow>(u"mnuAddCustom").mnuExit.click();
    const QString file = DataFolder + u"wall.ini"_qs;
    m_dialogs.files = {file};
    menu.mnuSaveTemplate.click();

    // Changes the remaining board after saving, so the titles expected below can only come from
    // the template.
    loadFields(window<TF7>(u"mnuScoreboard"), "P\nNr\nLaps\n");
    menu.mnuCloseAllPopups.click();
    m_dialogs.files = {file};
    menu.mnuLoadTemplate.click();
    // Has to come before the checks, as the menu click alone need not complete the load.
    program().templates.finishLoading();
    EXPECT_EQ(window<TF7>(u"mnuScoreboard").sgdResults.rowTexts(0).join(u'|'), u"P|Nr|Pits"_qs);
    const auto &loaded = window<TfrmCustomWindow>(u"mnuAddCustom");
    EXPECT_EQ(&loaded.type(), clockType(u"mnuLapTimer"));
    EXPECT_EQ(loaded.borderStyle(), BorderStyle::None);
    EXPECT_EQ(loaded.WindowPosition(), QRect(40, 50, 300, 90));
    EXPECT_EQ(windowsOf(*windowKind(u"mnuAddCustom"_qs)).size(), 1u);
}

TEST_F(TimingWindowsTest, aLinkedClockMovesHidesAndComesBackWithTheMap)
{
    MainMenu &menu = program().window.menu;
    Form &map = *windowFor(u"frmCarTracker"_qs);
    map.Undock();
    map.setWindowPosition({100, 100, 400, 300});
    map.show();
    menu.mnuAddCustom.click();
    auto &clock = window<TfrmCustomWindow>(u"mnuAddCustom");
    clock.setWindowPosition({120, 130, 200, 60});
    clock.mnuLinktoTrackMap.click();
    // Distance on screen from the clock to the map image. A linked clock brings it back to the
    // same value after the map moves, though with a delay, hence the waits.
    const auto offset = [&clock] {
        return primaryMapImage()->mapToGlobal(QPoint()) - clock.mapToGlobal(QPoint());
    };
    const QPoint linked = offset();

    map.move(180, 150);
    EXPECT_NE(offset(), linked);
    EXPECT_TRUE(waitFor([&] { return offset() == linked; }, 2000));
    primaryMapImage()->hide(); // as behind another tab
    EXPECT_TRUE(waitFor([&] { return clock.isHidden(); }, 2000));
    // The clock is hidden with its map at this moment, and must still be saved.
    menu.mnuSaveSettings.click();
    EXPECT_TRUE(SettingsFile(MainSettingsFile()).hasSection(u"Clock_0"_qs))
        << "or it would be gone";
    primaryMapImage()->show();
    EXPECT_TRUE(waitFor([&] { return clock.isVisible() && offset() == linked; }, 2000));
}
