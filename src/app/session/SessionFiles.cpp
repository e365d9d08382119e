#include "SessionFiles.h"

#include "Imports.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "Replaying.h"
#include "SessionStore.h"
#include "TextLiterals.h"
#include "TextTools.h"

#include <QFileInfo>

QString sessionDatabaseFile()
{
    const QString name = u"%1_%2.abs"_qs.arg(SessionRecord.EventName, SessionRecord.SessionCode);
    return sparingRealSession(folderPath(DatabaseFolder) + MakeSafeName(name));
}

QString sessionSnapshotFile()
{
    const TSessionInfo &session = SessionRecord;
    QStringList parts = {session.EventName, TrackRecord.TrackName,
                         session.RunName.isEmpty() ? session.SessionCode : session.RunName};
    parts.removeIf([](const QString &part) { return part.isEmpty(); });
    return sparingRealSession(folderPath(DatabaseFolder)
                              + MakeSafeName(parts.join(u'_') + u".bin"_qs));
}

QString sparingRealSession(const QString &file)
{
    return SessionIsReplayed && QFileInfo::exists(file)
        ? changeExtension(file, u"_replay."_qs + QFileInfo(file).suffix())
        : file;
}

Dialogs::FileRequest sessionFileRequest(const QString &title)
{
    return {.title = title,
            .filter = u"Session File|*.bin|All Files|*.*"_qs,
            .name = changeExtension(SessionDatabase.file(), u".bin"_qs),
            .extension = u".bin"_qs};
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

QString dateAndTime()
{
    return formatDateTime(u"yyyy-mm-dd h:nn:ss"_qs, now());
}

QString secondsSince(DateTime start)
{
    return QString::number((now() - start) * SecondsPerDay, 'f', 3) + u's';
}
