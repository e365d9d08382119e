/*
 * Holds a pointer to the registered main window and looks up its menu items by name. While none is
 * registered, a plain Shell with its empty defaults answers, so callers get a usable reference.
 */
#include "Shell.h"

#include "Form.h"
#include "Menu.h"
#include "StartUp.h"

static Shell *current = nullptr;

Shell &shell()
{
    static Shell none;
    return current ? *current : none;
}

void setShell(Shell *shell)
{
    current = shell;
}

MenuItem *Shell::mainItem(const QString &name)
{
    // The first match wins when two menus hold an item of the same name.
    if (const Form *main = mainForm())
        for (Menu *menu : main->menus)
            if (MenuItem *item = menu->root.findByName(name))
                return item;
    return nullptr;
}

bool Shell::isChecked(const QString &mainItemName)
{
    const MenuItem *item = mainItem(mainItemName);
    return item && item->isChecked();
}

QString Shell::layoutFile() const
{
    return MainSettingsFile();
}
