#include "SessionFiles.h"

#include "Imports.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "Replaying.h"
#include "ResultRows.h"
#include "SessionStore.h"
#include "TextLiterals.h"
#include "TextTools.h"

#include <QFileInfo>

namespace {

/// What the feed has told of the run, in the words that its decoder stores.
struct RunHeader
{
    QString event, eventShortName, run, type;
    qint32 number = 0;
};

std::optional<RunHeader> storedHeader()
{
    if (!SessionInfoTable.isOpen())
        return {};
    Query row = SessionInfoTable.select(u"WHERE SessionCode = ?"_qs, {SessionRecord.SessionCode});
    if (!row.next())
        return {};
    return RunHeader{row.text("EventName"), row.text("EventShortName"), row.text("RunName"),
                     row.text("RunType"), qint32(row.integer("RunNr"))};
}

void store(const RunHeader &header)
{
    SessionInfoTable.put({{"SessionCode", SessionRecord.SessionCode}},
                         {{"EventName", header.event},
                          {"EventShortName", header.eventShortName},
                          {"RunName", header.run},
                          {"RunType", header.type},
                          {"RunNr", header.number}});
}

} // namespace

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
    if (empty && SessionIsReplayed) // that of an earlier replay
        SessionDatabase.discard(file);
    if (!keepsRows)
        SessionDatabase.copyTo(file);
    const std::optional<RunHeader> header = storedHeader();
    if (!OpenSessionDatabase(file, false) || !keepsRows)
        return;
    joinStoredLaps();
    ImportSessionTables();
    if (header) // an empty file may have taken the place of a damaged one
        store(*header);
}

QString dateAndTime()
{
    return formatDateTime(u"yyyy-MM-dd h:mm:ss"_qs, now());
}

QString secondsSince(DateTime start)
{
    return QString::number((now() - start) * SecondsPerDay, 'f', 3) + u's';
}
