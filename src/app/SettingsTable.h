#pragma once

#include <QStringView>

#include <span>
#include <variant>

class QString;
class SettingsFile;

/// One value of the program settings: where it stands in the file, what a missing key means and
/// where it lives while the program runs. Loading, saving and layout templates walk the table.
struct ProgramSetting
{
    enum Use {
        Program = 1, ///< written into the program settings
        Template = 2, ///< written into layout templates
        ByHand = 0, ///< only read: users set it in the file
    };
    /// A missing key leaves the value as it is.
    struct Kept
    {
    };

    QStringView section;
    QStringView key;
    std::variant<qint32 *, double *, bool *, QString *> value;
    std::variant<Kept, int, double> missing;
    int use = Program;
};
std::span<const ProgramSetting> programSettings();

/// Reads the values of a use, or all (ByHand), and puts right what a file can hold but the program
/// can't work with.
void loadProgramSettings(const SettingsFile &settings, int use = ProgramSetting::ByHand);
/// Writes those that belong into the file. What users set by hand stays as it is.
void writeProgramSettings(SettingsFile &settings, ProgramSetting::Use use);
/// The folders of logs and databases; where they can't be, the data folder has room.
void findFolders();
