#pragma once

#include "Menu.h"

#include <QStringList>

/// A submenu with an option for each class, or for each rating of drivers: what is unchecked is
/// left out. The states are kept in a file of the data folder.
class FilterMenu : public MenuItem
{
public:
    FilterMenu(const QString &name, const QString &caption, const QString &file);

    /// A command that checks all options or, when it checks itself, an option that lets all pass.
    MenuItem all;
    QString file; ///< in the data folder
    QString section; ///< in the file
    QString otherSection; ///< for a window that has none there yet
    bool onlyOne = false; ///< a click on an option unchecks the others
    std::function<void()> onFilter; ///< the user let others pass

    void offer(const QStringList &names); ///< hides the options of all others
    bool passes(const QString &name); ///< a new name gets an option
    void showOnly(const QString &name);

private:
    MenuItem &option(const QString &name);
    void clicked(const MenuItem &sender);
    void save();
};
