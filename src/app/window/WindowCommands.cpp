#include "WindowCommands.h"

#include "Alert.h"
#include "DockHost.h"
#include "MainParts.h"
#include "TextLiterals.h"
#include "WindowKinds.h"
#include "WindowList.h"

namespace {

/// As the menu "Windows" lists it: "frmFlagTimes" is "FlagTimes".
QString shortName(const Form &form)
{
    const QString name = form.name();
    return name.startsWith(u"frm"_qs) ? name.mid(3) : name;
}

bool isFloating(const Form &form)
{
    return form.isVisible() && !form.isDocked();
}

void selectWindow(const QString &name)
{
    for (Form *form : Form::all())
        if (shortName(*form) == name) {
            form->bringUp();
            KeepFormOnScreen(*form);
        }
}

} // namespace

WindowCommands::WindowCommands(MainParts &program) : m_program(program)
{
    listWindows();
    MainMenu &menu = program.window.menu;
    for (const WindowKind &kind : windowKinds())
        if (MenuItem *item = menu.root.findByName(kind.menuItem))
            item->onClick = [this](MenuItem *sender) { togglePopUps(sender); };
    menu.mnuUndockAll.onClick = [this] { undockAll(); };
    menu.mnuCloseAllPopups.onClick = [this] { closeAllPopups(); };
    menu.mnuOpenAllPopups.onClick = [this] { openAllPopups(); };
    menu.mnuWindows.onClick = [this] { updateWindowsList(); };
    menu.mnuResetWindowLocations.onClick = [] {
        for (Form *form : Form::all())
            if (isFloating(*form))
                KeepFormOnScreen(*form);
    };
}

void WindowCommands::togglePopUps(MenuItem *sender)
{
    Form *form = windowFor(sender->name);
    if (!form)
        return;
    if (isFloating(*form) && !form->isMinimized())
        return form->setVisible(false);
    if (!form->isDocked() && form->WindowPosition().topLeft().isNull()) // never placed
        form->centerIn(m_program.window.frameGeometry());
    form->bringUp();
}

void WindowCommands::undockAll()
{
    for (Form *form : Form::all())
        if (form->isDocked())
            form->Undock();
}

void WindowCommands::closeAllPopups()
{
    for (Form *form : Form::all())
        if (form != &m_program.window && isFloating(*form))
            form->setVisible(false);
}

void WindowCommands::openAllPopups()
{
    for (const WindowKind &kind : windowKinds())
        if (Form *form = kind.menuItem.isEmpty() ? nullptr : windowFor(kind.name))
            form->bringUp();
}

void WindowCommands::updateWindowsList()
{
    MenuItem &menu = m_program.window.menu.mnuWindows;
    for (MenuItem *item : menu.newItems())
        delete item;
    for (Form *form : Form::all())
        if (isFloating(*form) && form != &m_program.window)
            menu.addCommand(shortName(*form), [name = shortName(*form)] { selectWindow(name); });
}
