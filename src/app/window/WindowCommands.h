#pragma once

#include <QTimer>

class Form;
class MainParts;
class MenuItem;

/// Opens, shows, hides, docks and closes the analysis windows. It walks the list of window kinds: a
/// new kind needs nothing here.
class WindowCommands
{
public:
    explicit WindowCommands(MainParts &program);

    /// Brings the item's window into view, or hides it when it floats there already.
    void togglePopUps(MenuItem *sender);
    void freeAll(); ///< at the end, before the main window goes

private:
    void undockAll();
    void closeAllPopups();
    void openAllPopups();
    void updateWindowsList();
    void followScreens();

    MainParts &m_program;
    QTimer m_newScreens;
};
