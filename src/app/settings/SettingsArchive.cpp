#include "SettingsArchive.h"

#include "Archive.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

namespace {

/// An archive may come from anywhere, and the program itself may lie in the same folder.
const QStringList ArchivedFiles{u"*.ini"_qs, u"*.tee"_qs, u"*.dbg"_qs, u"*.config"_qs,
                                u"*.fields"_qs};

struct Password
{
    QString section, key, host, text;
};

std::vector<Password> passwordsIn(const SettingsFile &file)
{
    std::vector<Password> passwords;
    for (const QString &section : file.sections())
        for (const QString &key : file.keys(section))
            if (key.contains(u"password", Qt::CaseInsensitive))
                passwords.push_back({section, key, file.text(section, u"HostName"_qs).toLower(),
                                     file.text(section, key)});
    return passwords;
}

} // namespace

Outcome packSettings(const QString &archive)
{
    const QTemporaryDir folder;
    std::vector<ArchiveFile> files = findFiles(DataFolder, ArchivedFiles);
    for (ArchiveFile &file : files) {
        const std::vector<Password> passwords = passwordsIn(SettingsFile(file.path));
        if (passwords.empty())
            continue;
        const QString copy = folder.filePath(file.name);
        QFile::copy(file.path, copy);
        SettingsFile settings(copy);
        for (const Password &password : passwords)
            settings.deleteKey(password.section, password.key);
        if (!settings.update())
            return {false, copy + u" can't be written"_qs};
        file.path = copy;
    }
    return createArchive(archive, files);
}

Outcome unpackSettings(const QString &archive)
{
    const QStringList names = filesInArchive(archive);
    if (!std::ranges::all_of(names, [](const QString &name) {
            return !name.contains(u'/') && QDir::match(ArchivedFiles, name);
        }))
        return {false, u"%1 holds other files than program settings."_qs.arg(archive)};
    std::vector<std::pair<QString, std::vector<Password>>> kept;
    for (const QString &name : names)
        kept.emplace_back(DataFolder + name, passwordsIn(SettingsFile(DataFolder + name)));
    // On a full disk some of them are replaced, too.
    const Outcome unpacked = extractArchive(archive, DataFolder);
    for (const auto &[path, passwords] : kept) {
        SettingsFile settings(path);
        for (const auto &[section, key, host, text] : passwords)
            if (!settings.hasKey(section, key)
                && settings.text(section, u"HostName"_qs).toLower() == host)
                settings.setText(section, key, text);
        if (!passwords.empty())
            settings.save();
    }
    return unpacked;
}
