#pragma once

#include <QCoreApplication>
#include <QStringList>

/// The folder of every settings and data file, ending in a separator, and the program's name in
/// it, from which the names of its own files are made: changeExtension(DataFilePath, ".ini").
/// PrepareDataFolder sets both; loading other settings points them elsewhere for a while.
extern QString DataFolder;
extern QString DataFilePath;

/// A copy of the program and what it finds around it. Tests describe other ones than the running.
struct ProgramCopy
{
    QString file; ///< full path of the program file
    QString version;
    QStringList arguments; ///< without the program
    QString userFolder; ///< takes the data where the program's own folder can't
    QString versionRecord; ///< settings file with a section per installed version
    QString marker; ///< lock file that a running copy holds

    static ProgramCopy running();
};

/// An argument contains the text, in any case.
bool HasCommandLineText(const QString &text,
                        const QStringList &arguments = QCoreApplication::arguments().mid(1));

/// Every copy calls this first. A restart by the installer or the updater waits for the copy that
/// still runs. False when that one stays: it has been brought to the front, and the caller ends
/// this one. Other copies may run side by side.
bool EnsureSingleInstance(const ProgramCopy &program = ProgramCopy::running(),
                          int secondsToWait = 30);

/// Settles where the data lies and the program's name there, and on the first start of a version
/// offers to put it in the place of an older one. False when this copy is not to go on: the user
/// has been told, and the caller ends the program without a further window.
bool PrepareDataFolder(const ProgramCopy &program = ProgramCopy::running());

/// Forgets all versions but the running one, and deletes their program files if told to. False
/// when the record can't be written.
bool CleanVersionRegistry(bool deleteOldFiles, const ProgramCopy &program = ProgramCopy::running());

/// The program settings to read: those in the data folder, or the ones beside the program when
/// only they exist.
QString MainSettingsFile(const QString &programFile = QCoreApplication::applicationFilePath());
/// The program settings to write: always those in the data folder. They begin as a copy of the ones
/// beside the program, which would be out of sight from then on.
QString OwnSettingsFile(const QString &programFile = QCoreApplication::applicationFilePath());
/// The settings are saved, and this copy is about to end: the next one may have its name.
void leaveDataFolder();
