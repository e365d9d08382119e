#include "SessionFiles.h"

#include "EarlierRows.h"
#include "Host.h"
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
#include <QSet>

namespace {

/// Adds the rows of the two long logs that another file has and this one lacks.
void appendLogs(const QString &file)
{
    if (!SessionDatabase.isOpen() || areSessionTablesInMemory())
        return;
    noteEarlierRows();
    QString sql = u"ATTACH '%1' AS other;"_qs.arg(QString(file).replace(u'\'', u"''"_qs));
    for (const auto &[log, place] :
         {std::pair{&SectionLogTable, u"Section"_qs}, {&LineCrossingLogTable, u"TimeLine"_qs}}) {
        QStringList columns;
        for (const ColumnSchema &column : log->schema().columns)
            if (column.type != ColumnType::AutoIncrement)
                columns += quoted(column.name);
        sql += u"INSERT INTO main.%1 (%2) SELECT %2 FROM other.%1 AS row WHERE NOT EXISTS "
               "(SELECT 1 FROM main.%1 AS old WHERE old.ElapsedTime = row.ElapsedTime "
               "AND old.Number = row.Number AND old.%3 = row.%3 AND old.TOD IS row.TOD) "
               "ORDER BY row.IDX;"_qs.arg(QString::fromUtf8(log->schema().name), columns.join(u','),
                                          place);
    }
    SessionDatabase.executeInBackground(sql);
}

/// The latest rows of an open database, or after a crash, lie in its log.
QDateTime lastWritten(const QString &database)
{
    return std::max(QFileInfo(database).lastModified(),
                    QFileInfo(database + u"-wal"_qs).lastModified());
}

/// The file and the numbered ones beside it. The latest comes first: one of the same name may hold
/// a race that was aborted.
QStringList databasesOfName(const QString &name)
{
    const QFileInfo info(name);
    const QString base = info.completeBaseName();
    static const QRegularExpression number(u"_[\\d_]+"_qs);
    QStringList files;
    for (const QFileInfo &file : info.dir().entryInfoList({u"*.abs"_qs}, QDir::Files)) {
        const QString found = file.completeBaseName();
        const QString rest = found.mid(base.size());
        if (found.startsWith(base) && number.match(rest).capturedLength() == rest.size())
            files += file.filePath();
    }
    std::ranges::stable_sort(files, std::greater(), lastWritten);
    return files;
}

/// Once: every later run of that name finds it again.
void tellDamaged(const QString &file)
{
    static QSet<QString> told;
    if (told.contains(file))
        return;
    told.insert(file);
    host().announce(
        u"%1 can't be read. It stays as it is, and this run has another file"_qs.arg(file));
}

} // namespace

QString sessionDatabaseFile()
{
    const QString name = u"%1_%2.abs"_qs.arg(SessionRecord.EventName, SessionRecord.SessionCode);
    return sparingRealSession(folderPath(DatabaseFolder) + MakeSafeName(name));
}

bool isUnnamedDatabase(const QString &file)
{
    return QFileInfo(file).fileName().startsWith(u'_' + SessionRecord.SessionCode);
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
    if (!SessionIsReplayed && SessionRecord.EventName.isEmpty() && !mustDecide)
        return {}; // mostly the feed tells it in a moment, and the run may have a file of that name
    if (SessionIsReplayed || !QFileInfo::exists(name))
        return RunFile{name};
    // Before the feed has told the clock, it could be any run of the day.
    const bool mayBeAnother = SessionRecord.CurrentDateTime <= 0 && !hasResults();
    for (const QString &file : databasesOfName(name)) {
        const RunMatch match = matchDatabase(file);
        const bool isUnclear =
            match == RunMatch::Unclear || (match == RunMatch::Same && mayBeAnother);
        if (isUnclear && !mustDecide)
            return {};
        if ((match == RunMatch::Same || match == RunMatch::NotBegun) && !Database::isInUse(file))
            return RunFile{file, match == RunMatch::Same};
        if (match == RunMatch::Unreadable)
            tellDamaged(file);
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
    const QString former = SessionDatabase.file();
    const int generation = SessionDatabase.generation();
    const bool wasUnnamed = isUnnamedDatabase(former);
    const bool hadTrack = TrackRecord.SectionsStored;
    if (!OpenSessionDatabase(file.path, false))
        return;
    takeUnwrittenRows(generation);
    if (!file.isJoined) { // the rows have come along: the track's need not be written again
        rowsMoved(generation);
        if (SessionTable.count() > 0) // tables in memory begin empty
            resultRowsMoved(generation);
        TrackRecord.SectionsStored =
            hadTrack && SectionInfoTable.find({{"SessionCode", SessionRecord.SessionCode}}) > 0;
        // Else it would stand beside the real ones.
        if ((SessionIsReplayed && !former.isEmpty()) || wasUnnamed)
            SessionDatabase.discard(former);
        return;
    }
    appendLogs(former);
    storeMissingLaps();
    ImportSessionTables();
}

QString dateAndTime()
{
    return formatDateTime(u"yyyy-MM-dd h:mm:ss"_qs, now());
}

QString secondsSince(DateTime start)
{
    return QString::number((now() - start) * SecondsPerDay, 'f', 3) + u's';
}
