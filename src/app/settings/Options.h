#pragma once

#include <QString>

class MainParts;
class MenuItem;

/// The options of the main menu, and the small commands beside them.
class Options
{
public:
    explicit Options(MainParts &program);

    /// Brings what the session and the windows read in line with the check marks. Null applies all
    /// options.
    void toggleMenuItem(MenuItem *sender = nullptr);
    /// Looks the team cars up; asks for them when the user chose the command.
    void setTeamCar(MenuItem *sender = nullptr);
    /// It may show up in the feed later than its number was set.
    void followTeamCar();
    void updateBests(); ///< as far as they rest on options that have changed
    void setAverageLaptime(const QString &number, double seconds); ///< 0: the one that it drives
    void applyTheme();
    void setThemeColors(); ///< of titles and shaded rows

private:
    void describeMenu();
    void copyOptions();
    void applyLooks();
    void toggleDarkTheme();
    void overrideAverageLaptime();
    void calculateRollingLaps();
    void unstickInput();
    void renderColorList();
    void resetFonts();

    MainParts &m_program;
};
