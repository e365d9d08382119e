#pragma once

#include <QString>

#include <vector>

class MainParts;
class MenuItem;
class SettingsFile;

/// Layout templates: settings files that hold where every window is and how the main window looks,
/// one for each kind of session and track, and others that the user names.
class LayoutTemplates
{
public:
    explicit LayoutTemplates(MainParts &program);

    /// The template of a layout item, one that the user chooses ("Load"), or the program settings
    /// (null).
    void LoadTemplate(MenuItem *sender);
    /// A file that the user names ("Save"); else the checked layout's template, with the program
    /// settings.
    void SaveTemplate(MenuItem *sender);

    void loadCheckedLayout(); ///< at the start of the program
    /// A feed that doesn't tell whether the track is an oval leaves that to the chosen layout.
    void followTrackKind();

private:
    struct Layout
    {
        MenuItem *item;
        char16_t runType;
    };
    std::vector<Layout> layouts() const;
    QString fileToLoad(MenuItem *sender); ///< empty when the user cancels
    QString templateOf(const MenuItem &item) const;
    /// The checked layout's template, or the program settings.
    QString currentFile() const;
    void loadWindows(const SettingsFile &settings);

    MainParts &m_program;
};
