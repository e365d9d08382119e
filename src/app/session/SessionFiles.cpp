#include "SessionFiles.h"

#include "Imports.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "Replaying.h"
#include "ResultRows.h"
#include "RunIdentity.h"
#include "SessionStore.h"
#include "TextLiterals.h"
#include "TextTools.h"

#include <QDir>
#include <QRegularExpression>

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

/// The file and the numbered ones beside it, the latest first.
QStringList databasesOfName(const QString &name)
{
    const QFileInfo info(name);
    const QString base = info.completeBaseName();
    static const QRegularExpression number(u"_[\\d_]+"_qs);
    QStringList files;
    for (const QFileInfo &file :
         info.dir().entryInfoList({base + u"*.abs"_qs}, QDir::Files, QDir::Time)) {
        const QString rest = file.completeBaseName().mid(base.size());
        if (rest.isEmpty() || number.match(rest).capturedLength() == rest.size())
            files += file.filePath();
    }
    return files;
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

std::optional<RunFile> findRunFile(bool mustDecide)
{
    const QString name = sessionDatabaseFile();
    if (SessionIsReplayed || !QFileInfo::exists(name))
        return RunFile{name};
    for (const QString &file : databasesOfName(name)) {
        const RunMatch match = matchDatabase(file);
        if (match == RunMatch::Unclear && !mustDecide)
            return {};
        if (match == RunMatch::Same || match == RunMatch::NotBegun)
            return RunFile{file, match == RunMatch::Same};
    }
    return RunFile{freeNumberedFile(name)};
}

void moveSessionDatabase(const RunFile &file)
{
    CommitSession();
    if (SessionIsReplayed) // that of an earlier replay
        SessionDatabase.discard(file.path);
    if (!file.isJoined)
        SessionDatabase.copyTo(file.path);
    const std::optional<RunHeader> header = storedHeader();
    if (!OpenSessionDatabase(file.path, false) || !file.isJoined)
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
