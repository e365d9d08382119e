#pragma once

#include <QString>

class Form;
class SettingsFile;

/// What windows need of the main window.
class Shell
{
public:
    virtual ~Shell() = default;

    virtual Form *mainForm() = 0;
    virtual void addAnnouncement(const QString &text) = 0;
    /// Opens the time card of a car, or brings it into view.
    virtual void openTimeCard(const QString &number) = 0;
    virtual QString sessionTitle() const = 0; ///< names of event and track, for titles
    virtual QString printHeader() const = 0;
};

Shell &shell();
void setShell(Shell *shell);
