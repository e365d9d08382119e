#pragma once

#include "StartUp.h"

#include <QStringList>

class MainParts;
class SettingsFile;

/// The program settings and the commands that load, save, pack and unpack them.
class ProgramSettings
{
public:
    explicit ProgramSettings(MainParts &program);

    /// Brings the main window and everything behind it into the state of the settings. The first
    /// time it also opens the session's database.
    void InitForm(const QString &file = MainSettingsFile());
    bool saveProgramSettings(); ///< a failure is announced, too
    /// Team car, fuel and pit figures are written when they have changed.
    void keepFigures();
    /// With the columns of the main window's grids. The cars' colours go into their own file.
    void saveWindows(SettingsFile &settings);
    /// Every window reads the program settings again, or those of a file that the user chooses.
    void LoadSettings(bool asksForFile);

private:
    void openDatabase();
    void exportSettings();
    void importSettings();
    void reloadDecoders();
    void cleanRegistry();

    MainParts &m_program;
    QStringList m_keptFigures;
};
