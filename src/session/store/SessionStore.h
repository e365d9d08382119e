#pragma once

#include "Table.h"

/// The session in SQL. Every row carries the session code that it was written with. Both databases
/// are named by alias, so what windows query follows the file that is open.

extern Database SessionDatabase; ///< "ZoR"
extern Database WeatherDatabase; ///< "Weather", outlives sessions

extern Table CompetitorsTable; ///< a row per entry
extern Table SessionTable; ///< the latest result of every car
extern Table SessionLogTable; ///< a row per car and lap
extern Table SessionInfoTable; ///< a row per session
extern Table SectionInfoTable; ///< a row per track section
extern Table SectionLogTable; ///< a row per car and section
extern Table LineCrossingLogTable; ///< a row per car and time line
extern Table StintsTable; ///< a row per driver stint
extern Table FlagTimesTable; ///< a row per flag period
extern Table WeatherTable; ///< a row per weather sample

/// The session's rows go into it: it is open, and no replay leaves the tables out.
bool isWritten(const Table &table);

enum class DatabaseFileKind {
    Own, ///< when it can't be opened, a file of this process takes its place
    Chosen, ///< by the user: when it can't be opened, nothing changes
};

/// Opens (and creates) both databases with all tables; a name without a folder lies in
/// DatabaseFolder. Emptying leaves the weather alone. False when there is no session database to
/// write to; the user has been told. TrackRecord.SectionsStored is cleared: these rows are others.
bool OpenSessionDatabase(const QString &DatabaseFile, bool EmptyTables,
                         DatabaseFileKind kind = DatabaseFileKind::Own);
void CloseSessionDatabase();
/// The open session database, while others are opened in its place. Its file stays open, so that
/// nobody else can take it.
class StoreAside
{
public:
    StoreAside(); ///< no session database is open then
    void comeBack();

private:
    Database m_database;
    const bool m_isInMemory;
};
/// As the settings may ask for: then the file has none of the rows. A chosen file is always read.
bool areSessionTablesInMemory();

/// Ends the transaction that the rows since the last call went into.
void CommitSession();

/// A fast replay leaves out the indexes of the two logs with a row per section and crossing, and
/// creates them at its end. That takes a fraction of the time. Another thread does both, and the
/// next row waits for it.
void DropLogIndexes();
void CreateLogIndexes();
