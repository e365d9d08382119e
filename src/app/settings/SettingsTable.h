#pragma once

#include "Durations.h"

#include <QStringList>

#include <variant>

class SettingsFile;

/// One value of the program settings: where it stands in the file and where it lives while the
/// program runs. Loading, saving and layout templates walk the table.
struct ProgramSetting
{
    enum Use {
        ByHand = 0, ///< only read: users set it in the file
        Program = 1, ///< written into the program settings
        Template = 2, ///< written into layout templates
        Layout = 4, ///< read from a template too; what isn't concerns the whole program
        Kept = 8, ///< a missing key leaves the value as it is; any other gets its initial one
        Folder = 16, ///< written from the data folder on when it lies there: both may be moved
        AtOnce = 32 ///< written as soon as it changes: nobody saves a figure that he has typed
    };
    template <class Type>
    struct Variable
    {
        Type *value;
        Type initial; ///< what it held when the table was made
    };

    template <class Type>
    ProgramSetting(QStringView section, QStringView key, Type &value, int use = Program)
        : section(section), key(key), variable(Variable<Type>{&value, value}), use(use)
    {
    }

    QStringView section;
    QStringView key;
    std::variant<Variable<qint32>, Variable<double>, Variable<bool>, Variable<QString>,
                 Variable<Milliseconds>>
        variable;
    int use;
};

/// All of them.
void loadProgramSettings(const SettingsFile &settings);
/// What a template says of the layout.
void loadLayoutSettings(const SettingsFile &settings);
/// Writes those that have all of these uses. What users set by hand stays as it is.
void writeProgramSettings(SettingsFile &settings, int uses);
/// The present values of those that are written at once.
QStringList valuesKeptAtOnce();
/// The folders of logs and databases; where they can't be, the data folder has room.
void findFolders();
