#pragma once

#include "Changes.h"

#include <QString>

#include <functional>
#include <optional>
#include <vector>

class Form;
class SettingsFile;

/// A kind of window. The program keeps one list of them: menus, start-up, settings, templates and
/// refreshes walk it, so a new window is one new row.
struct WindowKind
{
    /// For a kind whose menu item opens one more each time. Name and section are then followed by
    /// the window's Tag, which counts from 0.
    struct Numbered
    {
        QString countSection, countKey; ///< where the settings say how many there are
        bool savesHidden = false; ///< else those that the user has closed are forgotten
        bool reusesHidden = true; ///< the menu item shows one again before it makes another
        bool endsWithCloseAll = false; ///< "Close All Popups" frees them, also the docked ones
        bool needsSection = false; ///< a layout that counts it, but has none, doesn't bring it
        int firstNumber = 0; ///< in name and section, for the Tag 0
        bool followsLayout = false; ///< a new one reads the layout in use, not the program settings
        /// A file that users write for the window with that Tag. It is read each time that it
        /// opens.
        std::function<QString(int tag)> ownFile = {};
    };

    QString name; ///< component name of its form
    QString menuItem; ///< the main menu's item that shows it
    bool prints = false; ///< Quick Print offers it under that item's caption, also while closed
    bool isInLayouts = false; ///< although it has no menu item
    bool toggles = true; ///< its item and a layout may hide it; else only the user does
    bool comesBack = true; ///< with a layout; else only the user opens it
    bool atStart = true; ///< a single window is created at start, else on demand
    bool isAlwaysShown = false; ///< it needs no item; layouts say only where it is
    std::optional<Numbered> numbered;
    QString section; ///< in the settings; empty = its name
    Changes changes;
    std::function<Form *()> create;
};

/// Windows add themselves where the program is put together.
std::vector<WindowKind> &windowKinds();
const WindowKind *windowKind(const QString &nameOrMenuItem); ///< null when there is none
/// The single window that a name or an item of the main menu stands for; made when it is missing.
/// Null when there is no such kind.
Form *windowFor(const QString &nameOrMenuItem);

/// The windows of a kind that exist, by their Tag.
std::vector<Form *> windowsOf(const WindowKind &kind);
/// Shows one more window of a numbered kind: one that was closed, as it was, or a new one with what
/// the settings have under its number.
Form *openNumbered(const WindowKind &kind);
void freeWindows(const WindowKind &kind);

/// Every window writes its section. Numbered ones close their gaps first, and are counted.
void saveAllWindows(SettingsFile &settings);
/// Shows, hides, docks and sets up the windows of a kind as the settings have them. Numbered ones
/// are freed and made anew. Settings that no window was ever saved in leave them as they are.
void loadLayoutOf(const WindowKind &kind, const SettingsFile &settings);
