/*
 * The tests build one menu with commands, a check item, two radio groups and a hidden submenu, and
 * watch what happens to check marks, names and shortcuts. Handlers append to a list of clicks,
 * which shows which of them ran and in which state. Most tests click the items directly; the last
 * ones go through the QMenu and QMenuBar that Qt would show, and check that both sides stay in
 * step.
 */
#include "Menu.h"
#include "Guarded.h"
#include "Printing.h"
#include "TextLiterals.h"

#include <QMenu>
#include <QMenuBar>
#include <QTest>

#include <gtest/gtest.h>

namespace {

// Must stay where it was built: the handlers capture this, and the menu refers to the item members
// themselves.
struct Options
{
    Options()
    {
        using enum MenuRow::Kind;
        // Reads the check mark when the handler runs. Since the toggle comes first, the first
        // click on the heat map notes "mnuHeatMap+" and the second "mnuHeatMap-".
        const MenuHandler note = [this](MenuItem *sender) {
            clicks += sender->name + (sender->isChecked() ? u"+"_qs : u"-"_qs);
        };
        // The two Vs. items share the default radio group, while the 2 puts Full Name into another
        // one. That is why all three rows can be given without a clash of two checked items.
        menu.build({
            {ITEM(mnuPrint), u"Print\tCtrl+P", note},
            {},
            {ITEM(mnuHeatMap), u"Heat Map", Check, note},
            {ITEM(mnuVsOptimal), u"Vs. Optimal", Radio | On, note},
            {ITEM(mnuVsP1), u"Vs. P1", Radio, note},
            {ITEM(mnuFullName), u"Full Name", Radio | On, note, 2},
            {ITEM(mnuClasses), u"Classes", {{ITEM(mnuAll), u"All", Command, note}}, Hidden},
        });
    }

    Menu menu;
    MenuItem mnuPrint, mnuHeatMap, mnuVsOptimal, mnuVsP1, mnuFullName, mnuClasses, mnuAll;
    QStringList clicks;
};

TEST(Menu, clickTogglesFirstAndThenRunsTheHandler)
{
    Options options;
    options.mnuPrint.click();
    options.mnuHeatMap.click();
    options.mnuHeatMap.click();
    // Setting the mark by code runs no handler, and a click on a disabled item neither toggles nor
    // notes anything. So there are three notes for five actions, and the mark stays set.
    options.mnuHeatMap.setChecked(true);
    options.mnuHeatMap.setEnabled(false);
    options.mnuHeatMap.click();
    EXPECT_FALSE(MenuItem(u"mnuLater"_qs, u"Without a handler"_qs).isEnabled());
    EXPECT_EQ(options.clicks, (QStringList{u"mnuPrint-"_qs, u"mnuHeatMap+"_qs, u"mnuHeatMap-"_qs}));
    EXPECT_TRUE(options.mnuHeatMap.isChecked());
}

TEST(Menu, onlyOneItemOfARadioGroupIsChecked)
{
    Options options;
    options.mnuVsP1.click();
    EXPECT_TRUE(options.mnuVsP1.isChecked());
    EXPECT_FALSE(options.mnuVsOptimal.isChecked());
    EXPECT_TRUE(options.mnuFullName.isChecked()) << "another group";
    // A click on the checked radio item takes its mark away instead of keeping it.
    options.mnuVsP1.click();
    EXPECT_FALSE(options.mnuVsP1.isChecked()) << "none may be checked";
}

TEST(Menu, aCancelledCommandLeavesTheCheckMarksAsTheyWere)
{
    Options options;
    // The toggle has already happened when the handler throws, so click() must undo it and keep
    // the exception to itself. For Vs. P1 that includes giving the mark back to Vs. Optimal, which
    // had lost it to its neighbour.
    for (MenuItem *item : {&options.mnuHeatMap, &options.mnuVsP1, &options.mnuVsOptimal}) {
        item->onClick = [] { throw Cancelled(); };
        item->click();
        EXPECT_FALSE(options.mnuHeatMap.isChecked() || options.mnuVsP1.isChecked());
        EXPECT_TRUE(options.mnuVsOptimal.isChecked());
    }
}

TEST(Menu, itemsForClassesAndRatingsGetUsableNames)
{
    Options options;
    // Blanks are dropped, other characters that don't suit a name become underscores, and a number
    // is added if the name is taken anywhere in the menu. "GT-4 Am" and "GT_4Am" both lead to
    // mnuGT_4Am, so the second ends in 1.
    const auto nameFor = [&](const QString &text) {
        return options.mnuClasses.addOption(text).name;
    };
    EXPECT_EQ(nameFor(u"GT-4 Am"_qs), u"mnuGT_4Am"_qs);
    EXPECT_EQ(nameFor(u"GT_4Am"_qs), u"mnuGT_4Am1"_qs);
    EXPECT_EQ(nameFor(u"Gold (A)"_qs), u"mnuGold_A_"_qs);
    EXPECT_EQ(nameFor(u"Print"_qs), u"mnuPrint1"_qs) << "an option has that name";
    EXPECT_EQ(nameFor({}), u"mnu"_qs);

    // The five options added above are the new items; "All" came with the menu and isn't one.
    // Together they are six, and five once the found one is deleted.
    EXPECT_EQ(options.mnuClasses.newItems().size(), 5U);
    MenuItem *found = options.mnuClasses.findByCaption(u"gold (a)"_qs);
    ASSERT_TRUE(found);
    // A deleted item has to take itself out of its parent, or later searches would meet a dangling
    // pointer.
    delete found;
    EXPECT_EQ(options.mnuClasses.items().size(), 5U);
    EXPECT_FALSE(options.menu.root.findByName(u"mnuGold_A_"_qs));
}

TEST(Menu, keysOfHiddenItemsAndSubmenusAreNotTheirs)
{
    Options options;
    // "All" is visible itself but sits in the hidden submenu, so its key works only once the
    // submenu is shown.
    options.mnuAll.shortcut = QKeySequence(u"Ctrl+G"_qs);
    EXPECT_EQ(options.menu.itemFor(QKeySequence(u"Ctrl+P"_qs)), &options.mnuPrint);
    EXPECT_EQ(options.menu.itemFor(QKeySequence(u"Ctrl+G"_qs)), nullptr);
    options.mnuClasses.setVisible(true);
    EXPECT_EQ(options.menu.itemFor(QKeySequence(u"Ctrl+G"_qs)), &options.mnuAll);
    options.mnuPrint.setVisible(false);
    EXPECT_EQ(options.menu.itemFor(QKeySequence(u"Ctrl+P"_qs)), nullptr);
}

// Compares only the text before the tab, as the shortcut follows it. Gives null if no action
// matches.
QAction *actionFor(const QList<QAction *> &actions, const QString &caption)
{
    for (QAction *action : actions) {
        if (action->text().section(u'\t', 0, 0) == caption)
            return action;
    }
    return nullptr;
}

TEST(Menu, popupShowsTheItemsAsTheyAre)
{
    Options options;
    QWidget window;
    // Runs before the popup is filled, so the submenu made visible here and its new option appear
    // in it.
    options.menu.onPopup = [&] {
        options.mnuClasses.setVisible(true);
        options.mnuClasses.addOption(u"R&D"_qs, [&] { options.clicks += u"class"_qs; });
    };
    options.menu.popup(window, {});
    auto *shown = window.findChild<QMenu *>();
    ASSERT_TRUE(shown);

    QAction *optimal = actionFor(shown->actions(), u"Vs. Optimal"_qs);
    ASSERT_TRUE(optimal);
    EXPECT_TRUE(optimal->isChecked());
    optimal->trigger();
    EXPECT_FALSE(options.mnuVsOptimal.isChecked());

    QMenu *classes = actionFor(shown->actions(), u"Classes"_qs)->menu();
    ASSERT_TRUE(classes);
    // Stands for opening the submenu, whose actions are looked up only after this signal.
    Q_EMIT classes->aboutToShow();
    // Qt takes a single ampersand as the mark of a mnemonic, so it must be doubled to be seen.
    QAction *development = actionFor(classes->actions(), u"R&&D"_qs);
    ASSERT_TRUE(development);
    EXPECT_TRUE(development->isChecked() == false && development->isCheckable());
    delete options.mnuClasses.newItems().front(); // a feed goes on while a menu is open
    // The action has outlived its item. Triggering it must do nothing, so "class" never gets into
    // the clicks.
    development->trigger();
    EXPECT_EQ(options.clicks, QStringList{u"mnuVsOptimal-"_qs});
}

TEST(Menu, barFollowsItsItems)
{
    Options options;
    QWidget window;
    const QMenuBar *bar = options.menu.makeBar(&window);
    // The bar already exists, so changes of caption and visibility must reach its actions. A
    // hidden item has an action too, only an invisible one.
    options.mnuPrint.setCaption(u"Docking Unlocked"_qs);
    EXPECT_TRUE(actionFor(bar->actions(), u"Docking Unlocked"_qs));
    EXPECT_FALSE(actionFor(bar->actions(), u"Classes"_qs)->isVisible());
    options.mnuClasses.setVisible(true);
    EXPECT_TRUE(actionFor(bar->actions(), u"Classes"_qs)->isVisible());
}

} // namespace
