#pragma once

#include <QStringList>

class Form;

/// What windows need of the main window. Without one, nothing happens.
class Shell
{
public:
    virtual ~Shell() = default;

    virtual Form *mainForm() { return nullptr; }
    virtual void addAnnouncement(const QString &) {}
    /// Opens the time card of a car, or brings it into view.
    virtual void openTimeCard(const QString & /*number*/) {}
    virtual QString sessionTitle() const { return {}; } ///< names of event and track, for titles
    virtual QString printHeader() const { return {}; }
    virtual QStringList classNames() const { return {}; }
    virtual bool showsMinutes() const { return false; } ///< times as minutes and seconds
    virtual int timeDigits() const { return 3; }
};

Shell &shell();
/// The shell stays its owner's; null when the main window goes.
void setShell(Shell *shell);
