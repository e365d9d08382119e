#pragma once

#include <QString>

class MainParts;
class MenuItem;

/// Layout templates: settings files that hold where every window is, one per kind of session and
/// track, and others that the user names.
class LayoutTemplates
{
public:
    explicit LayoutTemplates(MainParts &program);

    /// The template of a menu item, of the program settings (null), or one that the user chooses.
    void LoadTemplate(MenuItem *sender);
    void SaveTemplate(MenuItem *sender);
    void LoadColumnSettings();
    /// The checked template's file, else the program settings.
    QString currentFile() const;

private:
    MainParts &m_program;
};
