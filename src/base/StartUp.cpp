#include "StartUp.h"

#include "DateTimes.h"
#include "FileLock.h"
#include "FileWriting.h"
#include "Host.h"
#include "Paths.h"
#include "SettingsFile.h"
#include "SystemFacts.h"
#include "TextLiterals.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QLockFile>
#include <QProcess>
#include <QStandardPaths>

#include <algorithm>
#include <memory>
#include <optional>

QString DataFolder;
QString DataFilePath;

namespace {

const QString FileLocation = u"FileLocation"_qs;

std::optional<FileLock> ownName; ///< of this copy in the data folder

/// All but the section that holds the program's own values, the last one first.
QStringList recordedVersions(const SettingsFile &record)
{
    QStringList versions = record.sections();
    versions.removeIf(
        [](const QString &name) { return name.compare(u"Application", Qt::CaseInsensitive) == 0; });
    std::reverse(versions.begin(), versions.end());
    return versions;
}

bool recordVersion(SettingsFile &record, const QString &version, const QString &file)
{
    record.setText(version, FileLocation, file);
    record.setNumber(version, u"LastUsed"_qs, now());
    return record.update();
}

QString settingsInDataFolder()
{
    return changeExtension(DataFilePath, u".ini"_qs);
}

/// A full disk is no reason to go elsewhere: the settings are here, and it gets room again.
bool canWriteTo(const QString &folder)
{
    QFile file(folder + u"testfile.tmp"_qs);
    if (!file.open(QIODevice::WriteOnly))
        return false;
    // Another copy that starts at the same moment may have removed it.
    return file.remove() || !file.exists();
}

void settleDataFolder(const ProgramCopy &program)
{
    const QFileInfo file(program.file);
    const auto useFolder = [&file](const QString &folder) {
        DataFolder = folderPath(folder);
        DataFilePath = DataFolder + file.fileName();
    };
    useFolder(file.path());
    if (DataFolder.endsWith(u"Desktop"_qs + QDir::separator())) {
        useFolder(program.userFolder);
        host().message(u"Running %1 from Desktop is not recommended. "
                       "Please consider moving %1 to a different location.\n"
                       "Saving data files to %2"_qs.arg(program.file, DataFolder));
    }
    if (canWriteTo(DataFolder))
        return;
    useFolder(program.userFolder);
    if (!QDir().mkpath(DataFolder))
        host().message(u"Data files can't be saved to "_qs + DataFolder);
}

/// Copies that run in one folder may follow different servers. Each further one has a name of its
/// own there, and begins with the first one's settings.
void settleOwnName()
{
    const QString first = changeExtension(DataFilePath, {});
    int copy = 0;
    while (ownName.emplace(DataFilePath).isRefused())
        DataFilePath = first + u"_copy%1"_qs.arg(++copy);
    if (copy == 0 || QFile::exists(DataFilePath + u".ini"_qs))
        return;
    const QString name = QFileInfo(first).fileName();
    const QStringList settings{name + u"*.ini"_qs, name + u".dbg"_qs, name + u"*.config"_qs};
    for (const QFileInfo &file : QDir(DataFolder).entryInfoList(settings, QDir::Files))
        if (const QString rest = file.fileName().mid(name.size()); !rest.startsWith(u"_copy"))
            QFile::copy(file.filePath(), DataFilePath + rest);
}

/// The version whose program file the user wants this one to replace; empty for none.
QString versionToReplace(const SettingsFile &record, const ProgramCopy &program)
{
    for (const QString &version : recordedVersions(record)) {
        const QString file = record.text(version, FileLocation);
        if (file == program.file)
            break;
        if (!QFileInfo(file).isFile())
            continue;
        const bool replace =
            host().confirm(u"First time running this version (%1).\n"
                           "Would you like to replace version %2 found at: %3?\n"
                           "Yes to update, No to register software in current location."_qs.arg(
                               program.version, version, file));
        return replace ? version : QString();
    }
    return {};
}

/// Puts this program in the place of an older one and starts it there. True when this copy goes on
/// nevertheless, because the new one does not start.
bool replaceVersion(const QString &older, SettingsFile &record, const ProgramCopy &program)
{
    const QString place = record.text(older, FileLocation);
    const QString stem = changeExtension(place, {});
    const QString backup = stem + u"_V"_qs + older + place.mid(stem.size());
    const QString advice = u"\nMake sure you are not running the old copy of the software. "
                           "Please try again."_qs;
    if (!QFile::rename(place, backup)) {
        host().message(u"Error backing up old version "_qs + place + advice);
        return false;
    }
    if (!QFile::copy(program.file, place)) {
        if (!QFile::rename(backup, place)) {
            record.setText(older, FileLocation, backup);
            record.update();
        }
        host().message(u"Error copying new version to "_qs + place + advice);
        return false;
    }
    record.setText(older, FileLocation, backup);
    recordVersion(record, program.version, place);
    if (!QProcess::startDetached(place, {}, QFileInfo(place).path())) {
        host().message(u"The updated version at %1 does not start. "
                       "The program goes on from its current location."_qs.arg(place));
        return true;
    }
    host().message(
        u"Update complete. The program will close and the updated version will launch."_qs);
    return false;
}

} // namespace

ProgramCopy ProgramCopy::running()
{
    using Paths = QStandardPaths;
    const QString file = QCoreApplication::applicationFilePath();
    const QString data =
        qEnvironmentVariable("APPDATA", Paths::writableLocation(Paths::GenericDataLocation));
    return {
        .file = QDir::toNativeSeparators(file),
        .version = GetFileVersionString(file),
        .arguments = QCoreApplication::arguments().mid(1),
        .userFolder = folderPath(data + u'/' + changeExtension(QFileInfo(file).fileName(), {})),
        .versionRecord = Paths::writableLocation(Paths::AppConfigLocation) + u"/Versions.ini"_qs,
        .marker = Paths::writableLocation(Paths::RuntimeLocation) + u'/'
            + QCoreApplication::applicationName() + u".lock"_qs,
    };
}

bool HasCommandLineText(const QString &text, const QStringList &arguments)
{
    return std::any_of(arguments.begin(), arguments.end(), [&text](const QString &argument) {
        return argument.contains(text, Qt::CaseInsensitive);
    });
}

bool EnsureSingleInstance(const ProgramCopy &program, int secondsToWait)
{
    static std::unique_ptr<QLockFile> marker; // held until the program ends
    marker = std::make_unique<QLockFile>(program.marker);
    marker->setStaleLockTime(0); // however old, it counts as long as its process lives

    const bool restarted = HasCommandLineText(u"INSTALLING"_qs, program.arguments)
        || HasCommandLineText(u"UPDATING"_qs, program.arguments);
    marker->tryLock(0);
    for (int i = 0; restarted && marker->error() == QLockFile::LockFailedError; ++i) {
        qint64 process = 0;
        QString computer, name;
        if (i == secondsToWait) {
            marker->getLockInfo(&process, &computer, &name);
            host().showOtherCopy(process);
            return false;
        }
        marker->tryLock(1000);
    }
    return true;
}

bool PrepareDataFolder(const ProgramCopy &program)
{
    settleDataFolder(program);
    settleOwnName();
    QDir().mkpath(QFileInfo(program.versionRecord).path());
    SettingsFile record(program.versionRecord);
    if (record.text(program.version, FileLocation).isEmpty()) {
        const QString older = versionToReplace(record, program);
        if (!older.isEmpty() && !replaceVersion(older, record, program))
            return false;
    }
    recordVersion(record, program.version, program.file);
    return true;
}

bool CleanVersionRegistry(bool deleteOldFiles, const ProgramCopy &program)
{
    SettingsFile record(program.versionRecord);
    const QString running = QFileInfo(program.file).canonicalFilePath();
    for (const QString &version : recordedVersions(record)) {
        const QFileInfo file(record.text(version, FileLocation));
        if (deleteOldFiles && file.isFile() && file.canonicalFilePath() != running)
            QFile::remove(file.filePath());
        record.eraseSection(version);
    }
    return recordVersion(record, program.version, program.file);
}

QString MainSettingsFile(const QString &programFile)
{
    const QString own = settingsInDataFolder();
    const QString besideProgram = changeExtension(programFile, u".ini"_qs);
    return !QFile::exists(own) && QFile::exists(besideProgram) ? besideProgram : own;
}

QString OwnSettingsFile(const QString &programFile)
{
    const QString own = settingsInDataFolder();
    const QString inUse = MainSettingsFile(programFile);
    if (QFile delivered(inUse); inUse != own && delivered.open(QIODevice::ReadOnly))
        writeFile(own, delivered.readAll());
    return own;
}

void leaveDataFolder()
{
    ownName.reset();
}
