#include "SessionFiles.h"

#include "Imports.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "SessionStore.h"
#include "TextLiterals.h"
#include "TextTools.h"

#include <QFileInfo>

QString sessionDatabaseFile()
{
    return folderPath(DatabaseFolder)
        + MakeSafeName(u"%1_%2.abs"_qs.arg(SessionRecord.EventName, SessionRecord.SessionCode));
}

QString sessionSnapshotFile()
{
    const TSessionInfo &session = SessionRecord;
    QStringList parts = {session.EventName, TrackRecord.TrackName,
                         session.RunName.isEmpty() ? session.SessionCode : session.RunName};
    parts.removeIf([](const QString &part) { return part.isEmpty(); });
    return folderPath(DatabaseFolder) + MakeSafeName(parts.join(u'_') + u".bin"_qs);
}

QString freeNumberedFile(const QString &file)
{
    QString name;
    for (int number = 0; name.isEmpty() || QFileInfo::exists(name); ++number)
        name = changeExtension(file, u"_%1.abs"_qs.arg(number));
    return name;
}

void moveSessionDatabase(const QString &file, bool empty)
{
    CommitSession();
    const bool keepsRows = !empty && QFileInfo::exists(file);
    if (!keepsRows)
        SessionDatabase.copyTo(file);
    OpenSessionDatabase(file, false);
    if (keepsRows)
        ImportSessionTables();
}
