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
        ByHand = 0, ///< only read: users set it in the file
        Program = 1, ///< written into the program settings
        Template = 2, ///< written into layout templates
        Layout = 4, ///< read from a template too; what isn't concerns the whole program
    };
    /// A missing key leaves the value as it is.
    struct Kept
    {
    };

    QStringView section;
    QStringView key;
    std::variant<qint32 *, double *, bool *, QString *> value;
    std::variant<Kept, int, double, QStringView> missing;
    int use = Program;
};
std::span<const ProgramSetting> programSettings();

/// All of them.
void loadProgramSettings(const SettingsFile &settings);
/// What a template says of the layout.
void loadLayoutSettings(const SettingsFile &settings);
/// Writes those that belong into the file. What users set by hand stays as it is.
void writeProgramSettings(SettingsFile &settings, ProgramSetting::Use use);
/// The folders of logs and databases; where they can't be, the data folder has room.
void findFolders();
