#include "SessionStore.h"

#include "ClearSession.h"
#include "DatabaseFaults.h"
#include "DateTimes.h"
#include "Guarded.h"
#include "Host.h"
#include "MissingDatabase.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include <array>

namespace {

constexpr std::array SessionTables = {&CompetitorsTable,     &SessionTable,     &SessionLogTable,
                                      &SessionInfoTable,     &SectionInfoTable, &SectionLogTable,
                                      &LineCrossingLogTable, &StintsTable,      &FlagTimesTable};
constexpr std::array LongLogs = {&SectionLogTable, &LineCrossingLogTable};

bool tablesAreInMemory = false;

struct MissingDatabase
{
    QString file;
    bool isEmptied = false; ///< when it is opened
};
MissingDatabase missing;

void tellOnce(const QString &text)
{
    if (missing.file.isEmpty()) // else it is only tried again
        host().message(text);
}

/// Opens the file. When that fails, a file of this process beside it takes its place, and when the
/// folder can't be written, one in the data folder.
bool openOwnFile(Database &database, const QString &file, bool EmptyTables)
{
    const auto holdsOtherData = [&database](const QString &other) {
        return QFileInfo::exists(other) && QFileInfo(other) != QFileInfo(database.file());
    };
    const auto openReplacement = [&](const QString &place) {
        QString name =
            u"%1_%2"_qs.arg(changeExtension(place, {})).arg(QCoreApplication::applicationPid());
        while (holdsOtherData(name + u".abs"_qs))
            name += u'_';
        return database.open(name + u".abs"_qs);
    };

    const QString dataFolder = folderPath(folderPath(DataFolder) + u"Databases"_qs);
    const QString inDataFolder = dataFolder + QFileInfo(file).fileName();
    QString reason;
    if (database.open(file, &reason))
        return true;
    const bool isReplaced = openReplacement(file);
    if (isReplaced && QFileInfo::exists(file))
        host().announce(u"%1 can't be used (%2). What follows is stored in %3"_qs.arg(
            file, reason, database.file()));
    if (isReplaced)
        return true;
    QDir().mkpath(dataFolder);
    if (!(EmptyTables && holdsOtherData(inDataFolder)) && database.open(inDataFolder))
        return true;
    if (openReplacement(inDataFolder))
        return true;
    tellOnce(u"Could not create database %1. Please check database path and file for write "
             "permission"_qs.arg(inDataFolder));
    return false;
}

/// The rows to come don't belong into the file that is open.
bool goWithoutDatabase(const MissingDatabase &wanted)
{
    guarded("Close database", [] { SessionDatabase.close(); });
    missing = wanted;
    return false;
}

/// A file that the user chose is never replaced by another one.
bool openChosenFile(const QString &file)
{
    QString reason = u"there is no such file"_qs;
    const QString table = QString::fromUtf8(SessionInfoTable.schema().name);
    if (QFileInfo::exists(file) && SessionDatabase.open(file, &reason, table))
        return true;
    host().message(u"Could not open database %1: %2"_qs.arg(file, reason));
    return false;
}

/// A full disk may take the file but not its tables.
bool openTables(bool emptied, bool inMemory)
{
    return guarded("Open session tables", [emptied, inMemory] {
        SessionDatabase.begin();
        for (Table *table : SessionTables) {
            if (emptied && !inMemory)
                SessionDatabase.execute(u"DROP TABLE IF EXISTS main."_qs
                                        + QString::fromUtf8(table->schema().name));
            table->open(inMemory);
        }
        SessionDatabase.commit();
    });
}

/// The weather goes on in its file, whatever happens to the session.
void openWeather(bool inMemory)
{
    const QString file = folderPath(DatabaseFolder)
        + changeExtension(QFileInfo(DataFilePath).fileName(), {}) + u"_Weather.abs"_qs;
    const bool moved = QFileInfo(file).absolutePath() != QFileInfo(WeatherDatabase.file()).path()
        || hasLostFile(WeatherDatabase);
    if (WeatherTable.isOpen() && (inMemory || !moved))
        return;
    if (openOwnFile(WeatherDatabase, file, false))
        WeatherTable.open(inMemory);
}

void changeLogIndexes(QString (Table::*statements)() const)
{
    if (!SessionDatabase.isOpen() || areSessionTablesInMemory())
        return;
    QString sql;
    for (const Table *log : LongLogs)
        sql += (log->*statements)();
    SessionDatabase.executeInBackground(sql);
}

} // namespace

bool isWritten(const Table &table)
{
    return DatabaseEnabled && table.isOpen();
}

bool OpenSessionDatabase(const QString &DatabaseFile, bool EmptyTables, DatabaseFileKind kind)
{
    const QString path = filePath(DatabaseFile);
    const QString file =
        path.contains(QDir::separator()) ? path : folderPath(DatabaseFolder) + path;
    if (kind == DatabaseFileKind::Chosen) {
        if (!openChosenFile(file))
            return false;
    } else if (!openOwnFile(SessionDatabase, file, EmptyTables)) {
        return goWithoutDatabase({file, EmptyTables});
    }
    const QString folder = QFileInfo(SessionDatabase.file()).path();
    if (folder != QFileInfo(file).absolutePath())
        DatabaseFolder = folderPath(folder);

    TrackRecord.SectionsStored = false;
    guarded("Open weather table", [] { openWeather(DatabaseInMemory); });
    tablesAreInMemory = DatabaseInMemory && kind == DatabaseFileKind::Own;
    if (!openTables(EmptyTables, tablesAreInMemory)) {
        tellOnce(u"Could not write to database %1"_qs.arg(SessionDatabase.file()));
        const bool isOwn = kind == DatabaseFileKind::Own;
        return goWithoutDatabase(isOwn ? MissingDatabase{file, EmptyTables} : MissingDatabase());
    }
    missing = {};
    return true;
}

QString missingSessionDatabase()
{
    return missing.file;
}

bool leaveLostDatabase()
{
    if (!hasLostFile(SessionDatabase))
        return false;
    const QString file = SessionDatabase.file();
    QDir().mkpath(QFileInfo(file).path());
    goWithoutDatabase({file});
    return true;
}

void leaveDamagedDatabase()
{
    const QString damaged = SessionDatabase.file();
    const QString next =
        changeExtension(damaged, u"_%1.abs"_qs.arg(formatDateTime(u"yyyyMMdd_hhmmss"_qs, now())));
    OpenSessionDatabase(next, true);
    host().announce(
        u"%1 is damaged. What follows is stored in %2"_qs.arg(damaged, SessionDatabase.file()));
}

bool reopenSessionDatabase()
{
    const MissingDatabase wanted = missing;
    return OpenSessionDatabase(wanted.file, wanted.isEmptied);
}

void CloseSessionDatabase()
{
    missing = {};
    SessionDatabase.close();
    WeatherDatabase.close();
}

StoreAside::StoreAside() : m_isInMemory(tablesAreInMemory)
{
    // What a full disk doesn't take stays in its transaction.
    guarded("CommitSession", [] { SessionDatabase.commit(); });
    SessionDatabase.exchange(m_database);
}

void StoreAside::comeBack()
{
    SessionDatabase.close();
    SessionDatabase.exchange(m_database);
    missing = {};
    if (!SessionDatabase.isOpen()) {
        missing = {folderPath(DatabaseFolder) + StartUpDatabase(), true};
        return;
    }
    tablesAreInMemory = m_isInMemory;
    for (Table *table : SessionTables)
        table->resume(m_isInMemory);
}

bool areSessionTablesInMemory()
{
    return tablesAreInMemory;
}

void CommitSession()
{
    SessionDatabase.commit();
    WeatherDatabase.commit();
}

void DropLogIndexes()
{
    changeLogIndexes(&Table::dropIndexesSql);
}

void CreateLogIndexes()
{
    changeLogIndexes(&Table::createIndexesSql);
}
