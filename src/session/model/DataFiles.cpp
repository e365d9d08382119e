#include "DataFiles.h"

#include "StartUp.h"
#include "TextLiterals.h"

#include <QDateTime>
#include <QFileInfo>

#include <map>

namespace {

struct KnownFile
{
    QDateTime time;
    qint64 size = 0;
    std::unique_ptr<const SettingsFile> file;
};

std::map<QString, KnownFile> knownFiles; ///< by path

} // namespace

const SettingsFile &dataFile(const QString &name)
{
    const QString path = DataFolder + name;
    const QFileInfo now(path);
    KnownFile &known = knownFiles[path];
    if (!known.file || known.time != now.lastModified() || known.size != now.size())
        known = {now.lastModified(), now.size(), std::make_unique<SettingsFile>(path)};
    return *known.file;
}

void updateDataFile(SettingsFile &file)
{
    file.save();
    // Two changes may come within one tick of the file time and leave the size as it was.
    knownFiles.erase(file.path());
}
