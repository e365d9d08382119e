/*
 * Takes record sets through SQL in two ways: copyToTable() puts one into a database table that a
 * query can join and fill() reads back, and filterRows() applies a condition to the set itself. A
 * condition that can't be used yields false and leaves all rows visible.
 */
#include "RecordQuery.h"
#include "TextLiterals.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

TEST(RecordQuery, letsAWorkTableBeQueried)
{
    const QTemporaryDir folder;
    Database database;
    ASSERT_TRUE(database.open(folder.filePath(u"file"_qs)));
    database.execute(u"CREATE TABLE Drivers (Number TEXT, Name TEXT, Since DATETIME)"_qs);
    database.execute(u"INSERT INTO Drivers VALUES ('7', 'Ann', 1.5), ('12', 'Lee', NULL)"_qs);

    RecordSet laps;
    laps.addColumn(u"Car"_qs, ColumnType::Text);
    laps.addColumn(u"Pit-1"_qs, ColumnType::Float);
    laps.insert({{"Car", u"7"}, {"Pit-1", 90}});
    laps.insert({{"Car", u"12"}});
    laps.insert({{"Car", u"7"}, {"Pit-1", 89.5}});
    // Hides every row, yet the table must get all three.
    laps.setFilter([](int) { return false; });
    const QString name = u"4711_Laps_0"_qs;
    // The second copy has to replace the first, otherwise each lap would come out twice.
    for (int copies = 0; copies < 2; ++copies)
        copyToTable(laps, database, name, {{"Car", "Car"}});

    RecordSet result;
    result.addColumn(u"Old"_qs, ColumnType::Text);
    // Name AS car clashes with Car because names ignore case, so it becomes car_1. Car sorts as
    // text, 12 before 7, and column 2 as a number, 89.5 before 90. The day fraction .5 in Since
    // reads as noon.
    fill(result,
         database.readOnlyQuery(
             u"SELECT L.*, Since, Name AS car, CASE Car WHEN '7' THEN 0.5 ELSE 1 END Share "
             "FROM \"4711_Laps_0\" L, Drivers WHERE Car = Number ORDER BY Car, 2"_qs));
    QStringList names, rows;
    for (const RecordColumn &column : result.columns())
        names.append(column.name);
    for (int row : result.rows()) {
        QStringList texts;
        for (const QString &name : names)
            texts.append(result.isNull(row, name) ? u"-"_qs : result.text(row, name));
        rows.append(texts.join(u' '));
    }
    EXPECT_EQ(names.join(u' '), u"Car Pit-1 Since car_1 Share"_qs);
    EXPECT_EQ(rows.join(u", "), u"12 - - Lee 1, 7 89.5 12:00:00 Ann 0.5, 7 90 12:00:00 Ann 0.5"_qs);
    // The first row holds the whole number 1, but the column has to carry the 0.5 below it too.
    EXPECT_EQ(result.columns()[4].type, ColumnType::Float);
    EXPECT_EQ(result.locate({{"Share", 1}}), 0);
}

TEST(RecordQuery, filtersByACondition)
{
    RecordSet stops;
    stops.addColumn(u"Car"_qs, ColumnType::Text);
    stops.addColumn(u"PitLane"_qs, ColumnType::Float);
    stops.addColumn(u"Pit-1"_qs, ColumnType::Float);
    stops.insert({{"Car", u"12"}, {"PitLane", 30}, {"Pit-1", 90.5}});
    stops.insert({{"Car", u"SC1"}, {"PitLane", 31.5}});
    stops.insert({{"Car", u"7"}});
    stops.insert({{"Car", u"7"}, {"PitLane", 45}});
    // A null PitLane makes both a comparison and its NOT unknown, so row 2 fails the first two
    // conditions. Car is text, yet 12 without quotes matches it. The last condition counts upwards
    // without end and has to be refused rather than waited for.
    const struct
    {
        QString condition;
        QList<int> rows;
        bool isUnderstood = true;
    } cases[] = {
        {u"pitlane>30"_qs, {1, 3}},
        {u"Car <> 12 AND NOT PitLane > 40 -- or so"_qs, {1}},
        {u"[Pit-1] >= 90 OR PitLane IS NULL"_qs, {0, 2}},
        {u" "_qs, {0, 1, 2, 3}},
        {u"Speed>5"_qs, {0, 1, 2, 3}, false},
        {u"PitLane>30; DROP TABLE Records"_qs, {0, 1, 2, 3}, false},
        {u"1 IN (WITH a(i) AS (SELECT 2 UNION ALL SELECT i + 1 FROM a) SELECT i FROM a)"_qs,
         {0, 1, 2, 3},
         false},
    };
    for (const auto &[condition, rows, isUnderstood] : cases) {
        EXPECT_EQ(filterRows(stops, condition), isUnderstood) << condition.toStdString();
        EXPECT_EQ(stops.rows(), rows) << condition.toStdString();
    }
}
