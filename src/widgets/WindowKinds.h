#pragma once

#include <QString>

#include <functional>
#include <vector>

class Form;

/// What a window wants to hear of.
enum class Change : unsigned {
    Laps = 1,
    Positions = 2,
    Splits = 4,
    Lines = 8,
    CarCrossed = 16,
    Classes = 32,
    Selection = 64,
    TeamCar = 128,
    Track = 256,
    Options = 512,
    Cleared = 1024,
    Tick = 2048,
};
constexpr unsigned operator|(Change a, Change b)
{
    return unsigned(a) | unsigned(b);
}
constexpr unsigned operator|(unsigned a, Change b)
{
    return a | unsigned(b);
}

/// A kind of window. The program keeps one list of them: menus, start-up, settings, templates and
/// refreshes walk it, so a new window is one new row.
struct WindowKind
{
    QString name; ///< component name of its form, or of the first of them
    QString menuItem; ///< the main menu's item that shows it
    bool atStart = true; ///< created at start, else on demand
    bool numbered = false; ///< there can be several
    QString section; ///< in the settings; empty = its name
    unsigned changes = 0;
    std::function<Form *()> create;
};

/// Windows add themselves where the program is put together.
std::vector<WindowKind> &windowKinds();
/// A new window of the kind, which has read its settings.
Form *makeWindow(const WindowKind &kind);
/// The window that a name or an item of the main menu stands for; made when it is missing. Null
/// when there is no such kind.
Form *windowFor(const QString &nameOrMenuItem);
/// Tells the visible windows that listen to one of the changes; hidden ones do no work.
void announceChange(unsigned changes, int car = -1);
