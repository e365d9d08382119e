#pragma once

class MainParts;
class MenuItem;

/// The commands and check marks of the menus "Options" and "Layout" that change how the session is
/// worked out and shown.
class Options
{
public:
    explicit Options(MainParts &program);

    /// Copies the check marks into the cells that the session and the windows read, and refreshes.
    /// Null applies all options.
    void toggleMenuItem(MenuItem *sender = nullptr);
    /// Looks the team cars up anew; asks for them when the user chose the command.
    void setTeamCar(MenuItem *sender = nullptr);
    void toggleDarkTheme();

private:
    MainParts &m_program;
};
