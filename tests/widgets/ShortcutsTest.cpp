/*
 * The tests send keys to forms and check which menu answers them. The main form and a second
 * window have menus of their own that share F5, and every item notes its caption when it runs, so
 * the two can be told apart. A key goes to the menu of the focused window first and then to that
 * of the main window, unless a text field needs it or a modal question is open.
 */
#include "Form.h"
#include "Menu.h"
#include "Printing.h"
#include "Shell.h"
#include "TextLiterals.h"

#include <QLineEdit>
#include <QTest>

#include <gtest/gtest.h>

namespace {

class ShortcutsTest : public testing::Test, Shell
{
protected:
    ShortcutsTest()
    {
        setShell(this);
        const auto note = [this](MenuItem *sender) { clicks += sender->caption(); };
        mainMenu.build({{ITEM(mnuRefresh), u"main refresh\tF5", note},
                        {ITEM(mnuQuickPrint), u"quick print\tCtrl+P", note},
                        {ITEM(mnuCopy), u"copy\tCtrl+C", note}});
        windowMenu.build({{ITEM(mnuWindowRefresh), u"window refresh\tF5", note},
                          {ITEM(mnuClasses), u"classes\tX", note}});
        main.mainMenu = &mainMenu;
        setPopupMenu(window, &windowMenu);
        edit.setParent(&window);
        // The window comes last, so it is the active one when a test begins.
        for (Form *form : {&main, &window}) {
            form->show();
            form->activateWindow();
        }
    }
    ~ShortcutsTest() override { setShell(nullptr); }
    Form *mainForm() override { return &main; }

    Form main{u"frmMain"_qs};
    Form window{u"F1"_qs};
    // Declared after the window, so it is destroyed first and leaves its parent. Otherwise the
    // window would try to delete a member.
    QLineEdit edit;
    Menu mainMenu, windowMenu;
    MenuItem mnuRefresh, mnuQuickPrint, mnuCopy, mnuWindowRefresh, mnuClasses;
    QStringList clicks;
};

TEST_F(ShortcutsTest, focusedWindowComesFirstThenTheMainMenu)
{
    window.setFocus();
    QTest::keyClick(&window, Qt::Key_F5);
    // Only the main menu knows Ctrl+P, so the key passes through the window to it.
    QTest::keyClick(&window, Qt::Key_P, Qt::ControlModifier);
    QTest::keyClick(&window, Qt::Key_X);
    EXPECT_EQ(clicks, (QStringList{u"window refresh"_qs, u"quick print"_qs, u"classes"_qs}));

    clicks.clear();
    main.activateWindow();
    main.setFocus();
    QTest::keyClick(&main, Qt::Key_F5);
    // The way back doesn't exist: X belongs to the other window's menu, so nothing is added.
    QTest::keyClick(&main, Qt::Key_X);
    EXPECT_EQ(clicks, QStringList{u"main refresh"_qs});
}

TEST_F(ShortcutsTest, aQuestionLetsNothingOpenBehindIt)
{
    Form question(u"frmImport"_qs);
    question.setWindowModality(Qt::ApplicationModal);
    question.show();
    // The question has no menu, and F5 must not fall through to the main one.
    QTest::keyClick(&question, Qt::Key_F5);
    EXPECT_TRUE(clicks.isEmpty());
}

TEST_F(ShortcutsTest, textFieldsKeepTheKeysThatEdit)
{
    edit.setFocus();
    // X would be a shortcut of the window and Ctrl+C one of the main menu, but the field types the
    // one and copies with the other. F5 edits nothing, so it still reaches the window's menu.
    QTest::keyClick(&edit, Qt::Key_X);
    QTest::keyClick(&edit, Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(edit.text(), u"x"_qs);
    EXPECT_TRUE(clicks.isEmpty());
    QTest::keyClick(&edit, Qt::Key_F5);
    EXPECT_EQ(clicks, QStringList{u"window refresh"_qs});
}

} // namespace
