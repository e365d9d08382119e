#include "MapsFolder.h"

#include "Paths.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QDir>

QString MapsFolder;

namespace {

const QString Section = u"Application"_qs, Key = u"MapPath"_qs;

/// Beside the record of the installed versions, each of whose sections is one.
QString userRecord()
{
    return QFileInfo(ProgramCopy::running().versionRecord).path() + u"/Maps.ini"_qs;
}

} // namespace

QString findMapsFolder(const QString &ofSettings)
{
    for (const QString &folder : {ofSettings, SettingsFile(userRecord()).text(Section, Key)})
        if (QFileInfo(filePath(folder)).isDir())
            return folderPath(folder);
    return folderPath(QCoreApplication::applicationDirPath() + u"/Maps"_qs);
}

void rememberMapsFolder()
{
    QDir().mkpath(QFileInfo(userRecord()).path());
    SettingsFile record(userRecord());
    record.setText(Section, Key, MapsFolder);
    record.update(); // the program settings have it too
}
