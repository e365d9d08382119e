#pragma once

class MainParts;
class MenuItem;

/// Opens, shows, hides, docks and closes the analysis windows. It walks the list of window kinds: a
/// new kind needs nothing here.
class WindowCommands
{
public:
    explicit WindowCommands(MainParts &program);

    void togglePopUps(MenuItem *sender); ///< shows the item's window, or hides it
    void UndockAll();
    void CloseAllPopups();

private:
    MainParts &m_program;
};
