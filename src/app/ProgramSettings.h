#pragma once

class MainParts;
class SettingsFile;

/// The program's own settings: one table of section, key, initial value, value when missing and
/// variable, which loading, saving and layout templates walk.
class ProgramSettings
{
public:
    explicit ProgramSettings(MainParts &program);

    void saveProgramSettings();
    /// Takes the program settings at the first start, or lets the user choose a file.
    void LoadSettings(bool asksForFile);
    /// Reads everything that the main window keeps; the first time it also opens the session's
    /// database and creates what the program needs to run.
    void InitForm();

private:
    MainParts &m_program;
};
