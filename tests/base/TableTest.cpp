/*
 * Drives one table of five columns through inserts, edits, searches, column upgrades and index
 * changes, against SQLite files in a temporary folder. The fixture opens the database first and
 * the table second; the tests then use both, because the table works on whatever file its database
 * has open at the moment. Many results are compared as one text built by rows(), so a failure
 * there can come from the default order as well as from a value.
 */
#include "Table.h"
#include "OtherProgram.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

class TableTest : public testing::Test
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(m_database.open(m_folder.filePath(u"one"_qs)));
        m_stints.open();
    }
    /// All rows in default order, the columns of one separated by blanks.
    QString rows(const QString &rest = {}) const
    {
        QStringList texts;
        for (Query query = m_stints.select(rest); query.next();) {
            QStringList row;
            // Column 0 is the automatic key, so reading starts at 1. Null becomes a dash and an
            // empty text stays empty, which keeps the two apart.
            for (int column = 1; column < query.columnCount(); ++column)
                row.append(query.isNull(column) ? u"-"_qs : query.text(column));
            texts.append(row.join(u' '));
        }
        return texts.join(u", ");
    }

    // Members are destroyed in reverse order, so the folder is removed after the table and the
    // database are gone.
    QTemporaryDir m_folder;
    Database m_database;
    Table m_stints{m_database,
                   {"Stints",
                    {{"IDX", ColumnType::AutoIncrement},
                     {"Number", ColumnType::Text, 4},
                     {"Group", ColumnType::Int32},
                     {"End", ColumnType::DateTime},
                     {"Flag", ColumnType::Text, 1}},
                    {{"Number", "Number"}, {"Latest", "End DESC, Group"}},
                    "Latest"}};
};

TEST_F(TableTest, findsRowsByTheirKeysAndEditsOrInsertsThem)
{
    const QString number = u"12345"_qs; // longer than its column: stored whole
    EXPECT_EQ(m_stints.put({{"Number", number}, {"End", nullptr}}, {{"Group", 1}}), 1);
    // Key names match regardless of case and a null key matches a null field, so this edits row 1
    // instead of adding a row. Flag holds one character: Green becomes G.
    EXPECT_EQ(m_stints.put({{"end", nullptr}, {"number", number}}, {{"Flag", u"Green"}}), 1);
    EXPECT_EQ(rows(), u"12345 1 - G");
    EXPECT_EQ(m_stints.find({{"Flag", u"Grey"}}), 1) << "a key is cut like the text";

    // The value for a key column is what the row gets, edited or inserted.
    EXPECT_EQ(m_stints.put({{"Number", number}, {"End", nullptr}}, {{"End", 2.5}}), 1);
    // Row 1 now has the End 2.5, so no row with a null End is left to edit. Row 2 is added and
    // gets 3.5, not the null it was searched by.
    EXPECT_EQ(m_stints.put({{"Number", number}, {"End", nullptr}}, {{"End", 3.5}}), 2);
    EXPECT_EQ(m_stints.insert({{"Group", 7}, {"Number", u""}}), 3);
    EXPECT_EQ(rows(), u"12345 - 3.5 -, 12345 1 2.5 G,  7 - -");

    EXPECT_EQ(m_stints.find({{"Number", number}}), 1);
    // find gives the lower key, although row 2 with its later End leads the default order.
    EXPECT_EQ(m_stints.findLast({{"Number", number}}), 2);
    EXPECT_EQ(m_stints.findLast({}), 3);
    EXPECT_EQ(m_stints.find({{"Number", nullptr}}), 0) << "an empty text is not null";
    EXPECT_EQ(m_stints.remove({{"Number", number}}), 2);
    EXPECT_EQ(m_stints.count(), 1);

    EXPECT_THROW(m_stints.insert({{"Numbr", number}}), DatabaseError);
    EXPECT_THROW(rows(u"WHERE \"Numbr\" = ''"_qs), DatabaseError) << "a name is never a text";
}

TEST_F(TableTest, followsTheFileBehindItsDatabase)
{
    m_stints.insert({{"Group", 1}});
    const QString first = m_database.file();
    ASSERT_TRUE(m_database.open(m_folder.filePath(u"two"_qs)));
    EXPECT_THROW(m_stints.insert({{"Group", 2}}), DatabaseError) << "no such table there";
    m_stints.open();
    m_stints.insert({{"Group", 2}});
    ASSERT_TRUE(m_database.open(first));
    // The table was created in this file before, so no further open() is needed.
    m_stints.insert({{"Group", 3}});
    EXPECT_EQ(rows(), u"- 1 - -, - 3 - -");

    m_database.close();
    EXPECT_FALSE(m_stints.isOpen());
    EXPECT_THROW(m_stints.insert({{"Group", 4}}), DatabaseError);
    EXPECT_EQ(readByOtherProgram(first, u"SELECT count(*) FROM Stints"_qs), u"2");
}

TEST_F(TableTest, addsTheColumnsThatAFormerVersionLacked)
{
    m_database.execute(u"DROP TABLE Stints; CREATE TABLE stints (IDX INTEGER PRIMARY KEY, "
                       "\"group\" INTEGER, Number TEXT, Own TEXT);"
                       "INSERT INTO Stints VALUES (1, 5, '12', 'x')"_qs);
    // The second round must cope with the columns that the first one added, since SQLite refuses
    // to add a column twice.
    for (int opened = 0; opened < 2; ++opened)
        m_stints.open();
    m_stints.insert({{"Group", 6}, {"End", 2.5}, {"Flag", u"Green"}});
    EXPECT_EQ(rows(), u"6 - - 2.5 G, 5 12 x - -");
}

TEST_F(TableTest, rowsNeverWaitForAnotherProgram)
{
    m_stints.insert({{"Group", 1}});
    m_database.commit();
    QProcess editor;
    editor.start(u"sqlite3"_qs, {m_database.file()});
    editor.write("BEGIN IMMEDIATE;\nSELECT count(*) FROM Stints;\n");
    // The printed count shows that BEGIN IMMEDIATE has succeeded, so the other program holds the
    // write lock before the insert is tried.
    ASSERT_TRUE(editor.waitForReadyRead());
    EXPECT_NO_THROW(m_stints.insert({{"Group", 2}}));
    editor.closeWriteChannel();
    editor.waitForFinished();
}

TEST_F(TableTest, inMemoryIsNewEachTimeAndLeavesTheFileAlone)
{
    m_stints.insert({{"Group", 1}});
    for (int opened = 0; opened < 2; ++opened) {
        m_stints.open(true);
        EXPECT_EQ(m_stints.count(), 0);
        m_stints.insert({{"Group", 2}});
        Query shared = m_database.query(u"SELECT \"Group\" FROM Stints"_qs);
        EXPECT_TRUE(shared.next() && shared.integer(0) == 2) << "queries see the one in memory";
    }
    m_stints.open();
    EXPECT_EQ(rows(), u"- 1 - -");
}

TEST_F(TableTest, indexesCanBeLeftOutForAWhile)
{
    // INDEXED BY makes SQLite refuse the query when that index does not exist, so one text tests
    // both states.
    const QString byNumber = u"INDEXED BY Stints_Number WHERE Number = '7'"_qs;
    m_stints.insert({{"Number", u"7"}});
    m_database.execute(m_stints.dropIndexesSql());
    EXPECT_THROW(rows(byNumber), DatabaseError);
    m_stints.insert({{"Number", u"7"}});
    m_database.execute(m_stints.createIndexesSql());
    EXPECT_EQ(rows(byNumber), u"7 - - -, 7 - - -");
}

} // namespace
