#pragma once

#include "SettingsFile.h"

#include <QTimer>

#include <optional>
#include <vector>

class MainParts;
class MenuItem;

/// Layout templates: settings files that hold where every window is and how the main window looks,
/// one for each kind of session and track, and others that the user names.
class LayoutTemplates
{
public:
    explicit LayoutTemplates(MainParts &program);

    /// The template of a layout item, or one that the user chooses ("Load").
    void LoadTemplate(MenuItem *sender);
    /// A session of another kind begins. Its layout comes when the user has saved one, a window per
    /// turn of the event loop. Else all stays as it is.
    void followSession(MenuItem &layout);
    void finishLoading(); ///< now: half a layout must not be saved
    /// A file that the user names ("Save"); else the checked layout's template, with the program
    /// settings.
    bool SaveTemplate(MenuItem *sender); ///< false: not all of it was written

    /// At the start, and after an import. A session that is under way keeps its kind.
    void loadCheckedLayout();
    /// While no layout is checked, program settings are the layout too.
    void loadSettingsAsLayout(const QString &file);
    /// A feed that doesn't tell whether the track is an oval leaves that to the chosen layout.
    void followTrackKind();
    MenuItem *checkedLayout() const; ///< null when there is none
    /// Its template; the program settings where there is none.
    QString fileInUse() const;

private:
    struct Layout
    {
        MenuItem *item;
        char16_t runType;
    };
    std::vector<Layout> layouts() const;
    QString fileToLoad(MenuItem *sender); ///< empty when the user cancels
    void choose(MenuItem &layout);
    QString templateOf(const MenuItem &item) const;
    QString templateOrSettings(const MenuItem &item) const; ///< it may never have been saved
    /// The checked layout's template, or the program settings.
    QString currentFile() const;
    void load(const QString &file); ///< at once
    void loadInSteps(const QString &file);
    void beginLoading(const QString &file);
    void continueLoading();

    MainParts &m_program;
    std::optional<SettingsFile> m_loading;
    size_t m_nextKind = 0; ///< in the list of windows
    QTimer m_steps;
};
