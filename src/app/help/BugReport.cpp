#include "BugReport.h"

#include "DateTimes.h"
#include "Dialogs.h"
#include "FileWriting.h"
#include "MapsFolder.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "TextTools.h"

#include <QFileInfo>

#include <optional>

namespace {

constexpr size_t MostLogsUnasked = 9;

/// A missing file is made, so that whoever fills it in finds it closed to other users.
QStringList readPasswordFile()
{
    constexpr QFile::Permissions OwnerOnly = QFile::ReadOwner | QFile::WriteOwner;
    QFile file(bugReportPasswordFile());
    if (!file.exists() && file.open(QIODevice::WriteOnly, OwnerOnly))
        file.close();
    file.setPermissions(OwnerOnly);
    return file.open(QIODevice::ReadOnly)
        ? QString::fromUtf8(file.readAll()).remove(u'\r').split(u'\n')
        : QStringList();
}

/// Settings are passed around: they don't decide who gets the password. Its file names the host
/// that it was entered for; the first time the user does. Nothing when it is for another one.
std::optional<QString> passwordFor(const QString &host)
{
    const QStringList lines = readPasswordFile();
    const QString password = lines.value(0).trimmed();
    const QString owner = lines.value(1).trimmed();
    if (password.isEmpty() || owner.compare(host, Qt::CaseInsensitive) == 0)
        return password;
    const QString question =
        u"Was the password in %1 entered for the server %2?"_qs.arg(bugReportPasswordFile(), host);
    if (!owner.isEmpty()
        || dialogs().ask({.text = question, .proposed = Answer::No}) != Answer::Yes)
        return {};
    writeFile(bugReportPasswordFile(), (password + u'\n' + host + u'\n').toUtf8());
    return password;
}

} // namespace

QString bugReportPasswordFile()
{
    return DataFolder + u"BugReport.password"_qs;
}

BugReportSettings readBugReportSettings()
{
    const SettingsFile settings(MainSettingsFile());
    const auto text = [&settings](const QString &key) {
        return settings.text(u"BugReport"_qs, key);
    };
    const QString host = text(u"HostName"_qs), account = text(u"UserName"_qs);
    // The server is one for several sites, and learns from the user name which one is meant.
    const QString user = host.section(u':', 0, 0) + u'|' + account;
    const std::optional<QString> password = host.isEmpty() ? QString() : passwordFor(host);
    return {{host, user, password.value_or(QString())},
            password.has_value(),
            u'/' + account,
            text(u"SupportAddress"_qs),
            text(u"Installation"_qs)};
}

QString bugReportArchive(const QString &installation)
{
    const QString program = changeExtension(QFileInfo(DataFilePath).fileName(), {});
    return DataFolder
        + MakeSafeName(u"%1_%2_%3_debugfiles.zip"_qs.arg(
            installation, formatDateTime(u"yyyy-MM-dd_hhmmss"_qs, now()), program));
}

std::vector<ArchiveFile> bugReportFiles()
{
    std::vector<ArchiveFile> files;
    if (const QString crashes = qEnvironmentVariable("APPDATA"); !crashes.isEmpty())
        files = findFiles(crashes, {u"*.el"_qs, u"*.elf"_qs});
    // The folder may be the user's home, where other programs have their settings, too.
    const QString program = changeExtension(QFileInfo(DataFilePath).fileName(), {});
    const QStringList own{program + u"*.ini"_qs,   u"CarColors*.ini"_qs,  u"ClassColors.ini"_qs,
                          u"ClassMenus.ini"_qs,    u"FuelEconomy.ini"_qs, u"Graph_*.ini"_qs,
                          u"PracticeTimes.ini"_qs, u"*.tee"_qs,           u"*.dbg"_qs};
    std::ranges::copy(findFiles(DataFolder, own), std::back_inserter(files));
    for (const ArchiveFile &map : findFiles(MapsFolder, {u"*.ini"_qs}))
        if (QFileInfo::exists(changeExtension(map.path, u".csv"_qs)))
            files.push_back({map.path, u"Maps/"_qs + map.name});
    return files;
}

std::vector<ArchiveFile> askForLogs()
{
    if (dialogs().ask({u"Include Log files?"_qs}) != Answer::Yes)
        return {};
    std::vector<ArchiveFile> logs = findFiles(LogFolder, {u"*.log"_qs});
    if (logs.size() <= MostLogsUnasked)
        return logs;
    const Answer answer = dialogs().ask(
        {u"There are %1 log files. Include all, last 7 days (OK) or just today (Ignore old)?"_qs
             .arg(logs.size()),
         {Answer::Ok, Answer::Cancel, Answer::Ignore, Answer::All}});
    if (answer == Answer::All)
        return logs;
    if (answer != Answer::Ok && answer != Answer::Ignore)
        return {};
    std::erase_if(logs, [days = answer == Answer::Ok ? 7 : 1](const ArchiveFile &log) {
        return now() - toDateTime(QFileInfo(log.path).lastModified()) >= days;
    });
    return logs;
}
