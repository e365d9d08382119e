/*
 * Checks the SQLite database class on real files in a temporary folder: opening and refusing
 * files, transactions, copying and moving, and queries typed by a user. The fixture supplies files
 * with 1000 known rows, so a count tells which state of a file is seen. Where another process
 * matters, the sqlite3 command line tool holds a lock or reads the file. Many tests rely on the
 * write-ahead log beside the file, which can hold committed changes that the main file lacks.
 */
#include "DatabaseFaults.h"
#include "OtherProgram.h"

#include <QDir>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

class DatabaseTest : public testing::Test
{
protected:
    QString path(const QString &name) const { return m_folder.filePath(name); }

    // Gives no bytes for a file that can't be opened, so a missing file compares equal to itself
    // before and after.
    static QByteArray bytes(const QString &file)
    {
        QFile device(file);
        return device.open(QIODevice::ReadOnly) ? device.readAll() : QByteArray();
    }
    static void setBytes(const QString &file, const QByteArray &bytes)
    {
        QFile device(file);
        ASSERT_TRUE(device.open(QIODevice::WriteOnly));
        device.write(bytes);
    }
    /// A closed database file with 1000 rows in a table.
    QString stored(const QString &name, const QString &table = u"Laps"_qs) const
    {
        Database database;
        EXPECT_TRUE(database.open(path(name)));
        // The recursive query counts from 1 to 1000, so row 7 holds "Text 7". The index is named
        // after the table, as LapsText is.
        database.execute(u"CREATE TABLE %1 (Lap INTEGER PRIMARY KEY, Text);"
                         "CREATE INDEX %1Text ON %1 (Text);"
                         "WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 1000)"
                         "INSERT INTO %1 SELECT i, 'Text ' || i FROM n"_qs.arg(table));
        return path(name);
    }
    // An empty table gives 0, so -1 can only mean that no row came back.
    static qint64 count(const Database &database, const QString &from)
    {
        Query rows = database.query(u"SELECT count(*) FROM "_qs + from);
        return rows.next() ? rows.integer(0) : -1;
    }

    // Outlives the databases that are local to a test, so they are closed before the folder is
    // removed.
    QTemporaryDir m_folder;
};

TEST_F(DatabaseTest, refusesFilesThatItCannotUseAndKeepsTheFormerOne)
{
    Database database;
    ASSERT_TRUE(database.open(stored(u"former"_qs)));
    // A temporary table lives only as long as its connection. Finding it later proves that the
    // former file stayed open and was not merely opened again.
    database.execute(u"CREATE TEMP TABLE Kept AS SELECT 1"_qs);

    Database other;
    ASSERT_TRUE(other.open(path(u"in use"_qs)));
    setBytes(path(u"text"_qs), "Lap,Time\n1,90.5\n");
    const QByteArray sound = bytes(stored(u"sound"_qs));
    setBytes(path(u"cut off"_qs), sound.left(sound.size() / 2));
    QByteArray damaged = sound;
    // The start of the file stays sound, so the damage shows only to a check that looks beyond the
    // header.
    damaged.replace(sound.size() / 2, 4096, QByteArray(4096, 'x'));
    setBytes(path(u"damaged"_qs), damaged);
    // This file is a sound database too, but it lacks the table Laps that open asks for below.
    stored(u"foreign"_qs, u"Bookmarks"_qs);

    QProcess writer;
    writer.start(u"sqlite3"_qs, {stored(u"locked"_qs)});
    writer.write("BEGIN EXCLUSIVE;\nSELECT 1;\n");
    // The answer to SELECT 1 shows that the exclusive lock is held before the loop begins.
    ASSERT_TRUE(writer.waitForReadyRead());

    for (const QString &name : {u"in use"_qs, u"text"_qs, u"cut off"_qs, u"damaged"_qs,
                                u"foreign"_qs, u"locked"_qs, u"missing/folder"_qs}) {
        SCOPED_TRACE(name.toStdString());
        const QByteArray before = bytes(path(name));
        QString reason;
        EXPECT_FALSE(database.open(path(name), &reason, u"Laps"_qs));
        EXPECT_FALSE(reason.isEmpty());
        EXPECT_EQ(bytes(path(name)), before);
        // Kept has one row, so the join gives 1000 * 1 rows.
        EXPECT_EQ(count(database, u"Laps, Kept"_qs), 1000);
    }
    // The end of its input ends sqlite3 and with it the lock, after which the same file can be
    // opened.
    writer.closeWriteChannel();
    writer.waitForFinished();
    EXPECT_TRUE(database.open(path(u"locked"_qs), nullptr, u"Laps"_qs));
}

TEST_F(DatabaseTest, opensWhatAComputerThatIsGoneHadOpen)
{
    const QString file = stored(u"file"_qs);
    // The lock names a process on another computer. Such a lock is taken over, while that of a
    // living Database in this process is respected.
    setBytes(file + u".lock"_qs, "4711\nvelorin\nspare-laptop\n");
    Database database, other;
    EXPECT_TRUE(database.open(file));
    EXPECT_FALSE(other.open(file)) << "in use";
    database.close();
    EXPECT_TRUE(other.open(file));
    other.close();
    EXPECT_FALSE(QFile::exists(file + u".lock"_qs));
}

TEST_F(DatabaseTest, nothingThatStandsInAFileRuns)
{
    Database database;
    ASSERT_TRUE(database.open(stored(u"file"_qs)));
    // If it ran, the trigger would empty Laps at the first insert into Log. The view repeats its
    // row without end, so a query of it would never finish.
    database.execute(u"CREATE TABLE Log (Lap);"
                     "CREATE TRIGGER Thief AFTER INSERT ON Log BEGIN DELETE FROM Laps; END;"
                     "CREATE VIEW Endless AS WITH n(i) AS (SELECT 1 UNION ALL SELECT i FROM n) "
                     "SELECT i FROM n"_qs);
    database.execute(u"INSERT INTO Log VALUES (1)"_qs);
    EXPECT_EQ(count(database, u"Laps"_qs), 1000);
    database.executeInBackground(u"INSERT INTO Log VALUES (2)"_qs);
    // Closing comes before the count, which needs the background insert to be in the file.
    database.close();
    database.openForReading(path(u"file"_qs));
    // 1000 laps joined with 2 log rows give 2000: both inserts took place, and the trigger ran for
    // neither.
    EXPECT_EQ(count(database, u"Laps JOIN Log"_qs), 2000);
    EXPECT_THROW(database.readOnlyQuery(u"SELECT * FROM Endless"_qs), DatabaseError);
}

TEST_F(DatabaseTest, otherProgramsReadWhatIsCommitted)
{
    Database database;
    ASSERT_TRUE(database.open(stored(u"file"_qs)));
    const auto seen = [&] {
        return readByOtherProgram(path(u"file"_qs), u"SELECT count(*) FROM Laps"_qs);
    };
    database.begin();
    database.execute(u"DELETE FROM Laps WHERE Lap > 10"_qs);
    // The other program still counts all rows, as the deletion is not committed yet.
    EXPECT_EQ(seen(), u"1000");
    database.commit();
    EXPECT_EQ(seen(), u"10");
}

TEST_F(DatabaseTest, onlyTheFirstRowWaitsForTheLockOfAnotherProgram)
{
    Database database;
    ASSERT_TRUE(database.open(stored(u"file"_qs)));
    QProcess other;
    other.start(u"sqlite3"_qs, {path(u"file"_qs)});
    // BEGIN IMMEDIATE takes the write lock at once, and the word "ready" tells that it is held.
    other.write("BEGIN IMMEDIATE;\nSELECT 'ready';\n");
    ASSERT_TRUE(other.waitForReadyRead());
    EXPECT_THROW(database.begin(), DatabaseError);
    QElapsedTimer timer;
    timer.start();
    for (int row = 0; row < 20; ++row)
        EXPECT_THROW(database.begin(), DatabaseError);
    // Twenty further attempts share two seconds, so they can't each wait as the first one may.
    EXPECT_LT(timer.elapsed(), 2000);
    other.write("COMMIT;\n.quit\n");
    ASSERT_TRUE(other.waitForFinished());
    EXPECT_NO_THROW(database.begin());
    // The write lock now belongs to this process and must not count as that of another program.
    EXPECT_FALSE(isLockedByOthers(path(u"file"_qs))) << "a copy of this program keeps it";
}

TEST_F(DatabaseTest, aFileThatCantBeReachedIsNotLost)
{
    ASSERT_TRUE(QDir().mkdir(path(u"drive"_qs)));
    Database database;
    ASSERT_TRUE(database.open(stored(u"drive/file"_qs)));
    ASSERT_TRUE(QFile::rename(path(u"drive"_qs), path(u"away"_qs)));
    EXPECT_TRUE(hasLostFile(database));
    // A link to itself can't be resolved, which is a different failure from a missing name. It
    // doesn't prove that the file is gone.
    ASSERT_TRUE(QFile::link(path(u"drive"_qs), path(u"drive"_qs))); // a name that leads nowhere
    EXPECT_FALSE(hasLostFile(database));
}

TEST_F(DatabaseTest, theLogOfManyCommitsStaysShort)
{
    Database database;
    ASSERT_TRUE(database.open(path(u"file"_qs)));
    database.execute(u"CREATE TABLE Laps (Text)"_qs);
    // Twelve bursts of 1000 rows with 4000 bytes each write about 48 MB.
    for (int burst = 0; burst < 12; ++burst) {
        database.begin();
        database.execute(u"WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 1000)"
                         "INSERT INTO Laps SELECT zeroblob(4000) FROM n"_qs);
        database.commit();
    }
    EXPECT_EQ(readByOtherProgram(database.file(), u"SELECT count(*) FROM Laps"_qs), u"12000");
    // The log has to stay well below those 48 MB, so it must be reused between bursts, and the
    // main file must have received much of the content.
    EXPECT_LT(QFileInfo(database.file() + u"-wal"_qs).size(), 30'000'000);
    EXPECT_GT(QFileInfo(database.file()).size(), 20'000'000);
}

TEST_F(DatabaseTest, copiesItsTablesBesideWhatTheTargetHolds)
{
    Database database;
    ASSERT_TRUE(database.open(stored(u"file"_qs)));
    database.execute(u"DELETE FROM Laps WHERE Lap > 10"_qs);

    const QString existing = stored(u"existing"_qs);
    Database other;
    ASSERT_TRUE(other.open(existing));
    other.execute(u"CREATE TABLE Notes AS SELECT 'kept'"_qs);
    EXPECT_THROW(database.copyTo(existing), DatabaseError) << "in use";
    other.close();

    for (const QString &target : {existing, path(u"new"_qs)}) {
        database.copyTo(target);
        ASSERT_TRUE(other.open(target));
        // SQLite refuses INDEXED BY when the index is missing, so this also proves that the index
        // was copied. Ten rows mean that the target's own 1000 laps were replaced.
        EXPECT_EQ(count(other, u"Laps INDEXED BY LapsText WHERE Text > ''"_qs), 10);
        // Only the existing target has Notes, which the copy must leave alone. The small letter
        // shows that case doesn't matter.
        EXPECT_EQ(other.hasTable(u"notes"_qs), target == existing);
        other.close();
    }

    setBytes(path(u"text"_qs), "no database");
    EXPECT_THROW(database.copyTo(path(u"text"_qs)), DatabaseError);
    EXPECT_EQ(bytes(path(u"text"_qs)), "no database");
    // The database's own file is refused as a target, and its rows stay.
    EXPECT_THROW(database.copyTo(database.file()), DatabaseError);
    EXPECT_EQ(count(database, u"Laps"_qs), 10);
}

TEST_F(DatabaseTest, copiesAFileWhileItIsWritten)
{
    Database database;
    ASSERT_TRUE(database.open(stored(u"file"_qs)));
    database.begin();
    database.execute(u"DELETE FROM Laps WHERE Lap > 10"_qs);
    database.commit();
    // The copy has to show the ten rows as they were committed, without this later deletion.
    database.execute(u"DELETE FROM Laps"_qs);

    // The apostrophe would end a quoted name early if it went into a statement as it is.
    const QString copy = path(u"it's a copy"_qs);
    setBytes(copy, "an older file");
    ASSERT_TRUE(Database::copyFile(database.file(), copy));
    Database other;
    ASSERT_TRUE(other.open(copy));
    EXPECT_EQ(count(other, u"Laps INDEXED BY LapsText WHERE Text > ''"_qs), 10);

    // The targets fail for different reasons: the first is open in other, the second is the source
    // itself, and the third has no folder.
    for (const QString &target : {copy, database.file(), path(u"no folder/copy"_qs)})
        EXPECT_FALSE(Database::copyFile(database.file(), target)) << target.toStdString();
    EXPECT_EQ(count(other, u"Laps"_qs), 10);
}

TEST_F(DatabaseTest, movesAFileWithTheRowsThatACrashLeftInItsLog)
{
    Database database;
    const QString file = stored(u"file"_qs), crashed = path(u"crashed"_qs);
    ASSERT_TRUE(database.open(file));
    database.execute(u"DELETE FROM Laps WHERE Lap > 10"_qs);
    const QString log = u"-wal"_qs;
    // Copying the file and its log while the database is open gives the state after a crash: the
    // deletion is still in the log.
    QFile::copy(file, crashed);
    QFile::copy(file + log, crashed + log);
    const QString last = stored(u"last"_qs);
    // The target has a log of its own beside it, which must not spoil the moved file.
    setBytes(last + log, bytes(file + log));

    EXPECT_FALSE(Database::moveFile(file, last)) << "in use";
    EXPECT_TRUE(Database::moveFile(crashed, last));
    EXPECT_FALSE(QFile::exists(crashed));
    ASSERT_TRUE(database.open(last));
    EXPECT_EQ(count(database, u"Laps"_qs), 10);
}

TEST_F(DatabaseTest, aTypedQueryOnlyReads)
{
    Database database;
    ASSERT_TRUE(database.open(stored(u"file"_qs)));
    const auto result = [&](const QString &sql) {
        QStringList texts;
        for (Query rows = database.readOnlyQuery(sql); rows.next();)
            texts.append(rows.text(0));
        return texts.join(u' ');
    };
    // SQLite knows LIMIT but not TOP, so readOnlyQuery has to translate it, in any case of letters
    // and after DISTINCT.
    EXPECT_EQ(result(u"select distinct top 2 Lap FROM Laps ORDER BY Lap DESC; "_qs), u"1000 999");
    // The bracket inside the quotes and the TOP in the comment must not mislead the translation.
    // The inner query picks 1, 2 and 3, and the outer one turns them round.
    EXPECT_EQ(result(u"SELECT Lap FROM Laps T1 WHERE Lap IN (SELECT TOP 3 Lap FROM Laps T2 "
                     "WHERE (T2.Text <> ')') ORDER BY Lap) ORDER BY -Lap -- SELECT TOP 1"_qs),
              u"3 2 1");
    EXPECT_EQ(result(u"WITH a AS (SELECT max(Lap) AS m FROM Laps) SELECT m FROM a"_qs), u"1000");

    // The first word is not enough to judge by: a second statement may follow a SELECT, and WITH
    // may lead to an UPDATE.
    for (const QString &sql :
         {u"DELETE FROM Laps"_qs, u"SELECT 1; DELETE FROM Laps"_qs, u"DROP TABLE Laps"_qs,
          u"WITH a AS (SELECT 1) UPDATE Laps SET Text = ''"_qs, u"ATTACH 'new' AS new"_qs,
          u"PRAGMA journal_mode = DELETE"_qs, u"BEGIN"_qs, u""_qs})
        EXPECT_THROW(result(sql), DatabaseError) << sql.toStdString();
    // Nor does a statement that the program itself has prepared before.
    const QString ours = u"DELETE FROM Laps WHERE Lap = 0"_qs;
    // Lap 0 doesn't exist, so running this changes nothing. It only makes the statement known to
    // the database before it is typed.
    database.query(ours).next();
    EXPECT_THROW(result(ours), DatabaseError);
    EXPECT_EQ(count(database, u"Laps"_qs), 1000);
}

TEST_F(DatabaseTest, aQueryEndsWithAnErrorWhenTheFileChanges)
{
    Database database;
    ASSERT_TRUE(database.open(stored(u"one"_qs)));
    const QString sql = u"SELECT * FROM Laps WHERE Lap > ?"_qs;
    {
        Query rows = database.query(sql, {990});
        EXPECT_TRUE(rows.next());
        ASSERT_TRUE(database.open(stored(u"two"_qs)));
        // The query belongs to the file that was replaced, so it must fail rather than seem to
        // have reached its end.
        EXPECT_THROW(rows.next(), DatabaseError);
        EXPECT_THROW(rows.text("Text"), DatabaseError);
    }
    // The same text has to be prepared afresh for the second file.
    Query rows = database.query(sql, {999});
    ASSERT_TRUE(rows.next());
    EXPECT_EQ(rows.integer("LAP"), 1000);
    EXPECT_EQ(rows.text("text"), u"Text 1000");
    EXPECT_EQ(rows.column("Time"), -1);
    EXPECT_FALSE(rows.next());
    // A finished query stays finished and doesn't start again from its first row.
    EXPECT_FALSE(rows.next());
}

} // namespace
