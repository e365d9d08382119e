#pragma once

#include "EveryWindow.h"

/// Where an item of a window's menus is. A click may free its window or rebuild its menu, so no
/// pointer is kept.
struct MenuPath
{
    QString form;
    size_t menu;
    std::vector<size_t> items = {};
};

/// In front, and open again when a command has closed it.
inline Form &openedForm(const TfrmMain &window, const QString &name)
{
    if (!Form::byName(name))
        openEveryWindow(window);
    Form *form = Form::byName(name);
    if (!form)
        throw std::runtime_error(name.toStdString() + " can't be opened again");
    form->bringUp();
    return *form;
}

/// Opens the menus on the way to the item, as the user does. Null behind the last item of a menu.
inline MenuItem *reach(const TfrmMain &window, const MenuPath &path)
{
    Menu &menu = *openedForm(window, path.form).menus[path.menu];
    if (menu.onPopup)
        menu.onPopup();
    MenuItem *item = &menu.root;
    for (const size_t index : path.items) {
        if (item->onClick)
            item->onClick(item);
        if (index >= item->items().size())
            return nullptr;
        item = item->items()[index];
    }
    return item;
}

/// Gives each item that can be clicked to the function, but for the one that ends the program.
template <class Click>
void forEachItem(const TfrmMain &window, MenuPath path, const Click &click)
{
    for (path.items.push_back(0); MenuItem *item = reach(window, path); ++path.items.back()) {
        if (!item->isVisible() || !item->isEnabled() || item->isSeparator()
            || item == &window.menu.mnuExit)
            continue;
        if (item->items().empty())
            click(path, *item);
        else
            forEachItem(window, path, click);
    }
}

/// The same for all menus of a window.
template <class Click>
void forEachItem(const TfrmMain &window, const QString &form, const Click &click)
{
    for (size_t menu = 0; menu < openedForm(window, form).menus.size(); ++menu)
        forEachItem(window, MenuPath{form, menu}, click);
}

/// The windows that are open. The main window comes last: its commands change the most.
inline QStringList openWindows()
{
    QStringList names;
    for (const Form *form : Form::all())
        if (!form->isHidden())
            names.prepend(form->name());
    return names;
}
