#pragma once

#include "Changes.h"

#include <QString>

#include <functional>
#include <vector>

class Form;

/// A kind of window. The program keeps one list of them: menus, start-up, settings, templates and
/// refreshes walk it, so a new window is one new row.
struct WindowKind
{
    QString name; ///< component name of its form, or of the first of them
    QString menuItem; ///< the main menu's item that shows it
    bool atStart = true; ///< created at start, else on demand
    bool numbered = false; ///< there can be several
    QString section; ///< in the settings; empty = its name
    Changes changes;
    std::function<Form *()> create;
};

/// Windows add themselves where the program is put together.
std::vector<WindowKind> &windowKinds();
/// A new window of the kind, which has read its settings.
Form *makeWindow(const WindowKind &kind);
/// The window that a name or an item of the main menu stands for; made when it is missing. Null
/// when there is no such kind.
Form *windowFor(const QString &nameOrMenuItem);
