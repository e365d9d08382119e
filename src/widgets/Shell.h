#pragma once

#include <QStringList>

class Form;
class MenuItem;
class TStringGrid;

/// What windows need of the main window. Without one, nothing happens.
class Shell
{
public:
    virtual ~Shell() = default;

    virtual Form *mainForm() { return nullptr; }
    /// Opens the time card of a car, or brings it into view.
    virtual void showTimeCard(const QString & /*number*/) {}
    /// Adds a car to the time card that was opened last; without one, opens the car's own.
    virtual void addToTimeCard(const QString & /*number*/) {}
    virtual QString sessionTitle() const { return {}; } ///< names of event and track, for titles
    virtual QString printHeader() const { return {}; }
    virtual QStringList classNames() const { return {}; }
    virtual bool showsMinutes() const { return false; } ///< times as minutes and seconds
    virtual int timeDigits() const { return 3; }

    /// An item of the main menu, or of a popup menu of the main window; null when there is none.
    MenuItem *mainItem(const QString &name);
    bool isChecked(const QString &mainItemName);
    /// Applies all options, after a check mark was set without a click.
    virtual void toggleMenuItem() {}
    /// TeamCarList was changed: looks the cars up and tells the windows.
    virtual void setTeamCar() {}

    /// The checked layout's template; the program settings while there is none.
    virtual QString layoutFile() const;
    /// For its font, its row height and its columns.
    virtual const TStringGrid *resultsGrid() const { return nullptr; }

    virtual double playbackSpeed() const { return 1; } ///< of a log that is playing
    /// Decodes a track definition that does not come from the feed.
    virtual void ProcessInputLine(const QString & /*line*/) {}
    /// It takes the place of the feed's track records; none when empty. False when it did already.
    virtual bool overrideTrackRecord(const QString & /*line*/) { return false; }
    virtual QString statusText() const { return {}; } ///< the latest announcement of the feed
};

Shell &shell();
/// The shell stays its owner's; null when the main window goes.
void setShell(Shell *shell);
