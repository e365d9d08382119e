/*
 * Exercises a table whose columns are made at run time and whose rows keep the number they got
 * when inserted. Sorting and filtering change just the list that rows() returns; locate() finds
 * hidden rows too. Edits bring that list up to date at once, and clone() gives an independent
 * copy.
 */
#include "RecordSet.h"
#include "Printing.h"
#include "TextLiterals.h"

#include <gtest/gtest.h>

namespace {

/// Laps of three cars, as a time card holds them.
class RecordSetTest : public testing::Test
{
protected:
    RecordSetTest()
    {
        laps.addColumn(u"Car"_qs, ColumnType::Text);
        laps.addColumn(u"Driver"_qs, ColumnType::Text);
        laps.addColumn(u"Lap"_qs, ColumnType::Int32);
        laps.addColumn(u"LapTime"_qs, ColumnType::Float);
        laps.addColumn(u"Gap SPD"_qs, ColumnType::Float);
        laps.insert({{"Car", u"12"}, {"Driver", u"O'Neil"}, {"Lap", 1}, {"LapTime", 91.5}});
        laps.insert({{"Car", u"7"}, {"Driver", u"ann"}, {"Lap", 1}, {"LapTime", 90.25}});
        // Has an empty Driver and no LapTime, while the last row has no Driver at all; the tests
        // tell empty from null by these two.
        laps.insert({{"Car", u"SC1"}, {"Driver", u""}, {"Lap", 2}});
        laps.insert({{"Car", u"7"}, {"Driver", u"Ann"}, {"Lap", 2}, {"LapTime", -1.5}});
        laps.insert({{"Car", u"12"}, {"Lap", 2}, {"LapTime", 91.5}, {"Gap SPD", 3}});
    }

    RecordSet laps;
};

} // namespace

TEST_F(RecordSetTest, sortsByOneOrTwoFields)
{
    // Rows 0 and 4 tie at 91.5 and keep their order of insertion. The null in row 2 comes first
    // for a plain field name and last once ASC or DESC is given. Drivers compare without case: ann
    // and Ann tie, until Lap DESC puts row 3, lap 2, before row 1.
    const struct
    {
        QString field1, field2;
        QList<int> rows;
    } cases[] = {
        {u"LapTime"_qs, {}, {2, 3, 1, 0, 4}},
        {u"laptime DESC"_qs, {}, {0, 4, 1, 3, 2}},
        {u"LapTime ASC"_qs, {}, {3, 1, 0, 4, 2}},
        {u"Driver"_qs, {}, {4, 2, 1, 3, 0}},
        {u"Driver"_qs, u"Lap DESC"_qs, {4, 2, 3, 1, 0}},
        {u"Lap DESC"_qs, u"LapTime DESC"_qs, {4, 3, 2, 0, 1}},
    };
    for (const auto &[field1, field2, rows] : cases) {
        laps.setOrder(SetTableSortIndex(field1, field2, laps));
        EXPECT_EQ(laps.rows(), rows) << field1.toStdString() << ", " << field2.toStdString();
    }
    EXPECT_THROW(SetTableSortIndex(u"Lap"_qs, u"Speed"_qs, laps), std::out_of_range);
    EXPECT_THROW(laps.setOrder(u"Speed"_qs), std::out_of_range);
    // A refused order leaves the last one in force.
    EXPECT_EQ(laps.rows(), cases[5].rows);
}

TEST_F(RecordSetTest, locatesRowsByTheirValues)
{
    laps.setFilter([](int) { return false; });
    EXPECT_EQ(laps.locate({{"Car", u"7"}}), 1);
    EXPECT_EQ(laps.locate({{"Car", u"12"}, {"Lap", 2}}), 4);
    // Unlike sorting, the search heeds case: car 7 has ann in lap 1.
    EXPECT_EQ(laps.locate({{"Car", u"7"}, {"Driver", u"Ann"}, {"Lap", 1}}), -1);
    EXPECT_EQ(laps.locate({{"Driver", nullptr}}), 4);
    EXPECT_EQ(laps.locate({{"Driver", u""}}), 2);

    // The old key must find nothing from now on. put() then updates row 4 under its new key and
    // appends row 5 for the key that is free again.
    laps.set(4, "Lap", 3);
    EXPECT_EQ(laps.locate({{"Car", u"12"}, {"Lap", 2}}), -1);
    EXPECT_EQ(laps.put({{"Car", u"12"}, {"Lap", 3}}, {{"LapTime", 92}}), 4);
    EXPECT_EQ(laps.put({{"Car", u"12"}, {"Lap", 2}}, {{"LapTime", 93}}), 5);
    EXPECT_EQ(laps.locate({{"Car", u"12"}, {"Lap", 2}}), 5);
}

TEST_F(RecordSetTest, takesEditsUnderAnOrderAndAFilter)
{
    laps.setOrder(u"LapTime"_qs);
    laps.setFilter([this](int row) { return laps.real(row, "LapTime") > 0; });
    QList<int> seen;
    // The loop runs over the rows as they stood at its start. Its first edit sets row 1 to 99 and
    // moves it behind the others, yet 0 and 4 still follow with 98 and 97, which turns the order
    // round.
    for (int row : laps.rows()) {
        seen.append(row);
        laps.set(row, "LapTime", 100 - seen.size());
        EXPECT_EQ(laps.rows().size(), 3);
    }
    EXPECT_EQ(seen, (QList<int>{1, 0, 4}));
    EXPECT_EQ(laps.rows(), (QList<int>{4, 0, 1}));

    laps.set(2, "LapTime", 1);
    // A null time fails the filter, so row 0 drops out, while row 2 has come in with 1 and the new
    // 98 lands between 97 and 99.
    laps.set(0, "LapTime", nullptr);
    const int added = laps.insert({{"LapTime", 98}});
    EXPECT_EQ(laps.rows(), (QList<int>{2, 4, added, 1}));

    laps.clear();
    EXPECT_TRUE(laps.rows().isEmpty());
    EXPECT_EQ(laps.locate({{"Car", u"7"}}), -1);
    // Columns and order outlast clear(), and row numbers begin at 0 again.
    laps.insert({{"LapTime", 5}});
    laps.insert({{"LapTime", 4}});
    EXPECT_EQ(laps.rows(), (QList<int>{1, 0}));
}

TEST(RecordSet, keepsTypedValuesInColumnsMadeAtRunTime)
{
    RecordSet table;
    table.addColumn(u"IDX"_qs, ColumnType::AutoIncrement);
    table.insert();
    // The row inserted before reads as null here. Adding the name again in other case returns the
    // same column.
    const int section = table.addColumn(u"± FLT"_qs, ColumnType::Int64);
    EXPECT_EQ(table.addColumn(u"± flt"_qs, ColumnType::Text), section);
    EXPECT_TRUE(table.isNull(0, section));

    table.addColumn(u"TOD"_qs, ColumnType::DateTime);
    table.addColumn(u"Tow"_qs, ColumnType::Boolean);
    table.addColumn(u"P"_qs, ColumnType::Text);
    // This is 2^53 + 1, which a double cannot hold, so a detour through one would change it.
    const qint64 large = 9'007'199'254'740'993;
    table.insert({{section, large}, {"TOD", 1.25}, {"Tow", true}, {"P", 3}});
    EXPECT_EQ(table.integer(1, "± FLT"), large);
    EXPECT_EQ(table.text(1, "TOD"), u"06:00:00"_qs);
    EXPECT_EQ(table.text(1, "Tow"), u"True"_qs);
    EXPECT_EQ(table.text(1, "P"), u"3"_qs);
    EXPECT_EQ(table.integer(1, "IDX"), 2);
    EXPECT_FALSE(table.hasColumn("Speed"));
    EXPECT_THROW(table.set(1, "Speed", 5), std::out_of_range);
    EXPECT_THROW(table.text(2, "P"), std::out_of_range);
}

TEST(GrowingRecordSet, RowsThatAreAddedOneByOneStandWhereSortingPutsThem)
{
    for (const QString &order : {u""_qs, u"Time"_qs, u"Car DESC\nTime"_qs, u"Time DESC\nCar"_qs}) {
        RecordSet table;
        table.addColumn(u"Car"_qs, ColumnType::Text);
        table.addColumn(u"Time"_qs, ColumnType::Float);
        table.setOrder(order);
        for (int i = 0; i < 200; ++i) {
            const int row = table.insert({{"Car", QString(QChar(u"aBAb"[i * 7 % 4]))}});
            // Every ninth row stays without a time, and at multiples of 31 an earlier row gets the
            // time instead: i = 62 changes row 31, whose place may then be another.
            if (i % 9 > 0)
                table.set(i % 31 == 0 ? row / 2 : row, "Time", i * 37 % 11 - 5);
            // Sorting a copy afresh gives the order that the growing table must have kept by
            // itself.
            const auto sorted = table.clone();
            sorted->setOrder(order);
            ASSERT_EQ(table.rows(), sorted->rows()) << i;
        }
    }
}

TEST(RecordSet, aCopyStaysAsItWasWhileTheLongTableGoesOn)
{
    constexpr int Laps = 3000;
    RecordSet table;
    table.addColumn(u"Car"_qs, ColumnType::Text);
    table.addColumn(u"Lap"_qs, ColumnType::Int32);
    const auto add = [&table](int lap) {
        table.insert({{"Car", QString::number(lap / 7)}, {"Lap", lap}});
    };
    const auto expectLaps = [](const RecordSet &records, int count) {
        ASSERT_EQ(records.rowCount(), count);
        for (int lap = 0; lap < count; ++lap) {
            ASSERT_EQ(records.text(lap, "Car"), QString::number(lap / 7));
            ASSERT_EQ(records.integer(lap, "Lap"), lap);
        }
        EXPECT_THROW(records.integer(count, "Lap"), std::out_of_range);
    };
    for (int lap = 0; lap < Laps; ++lap)
        add(lap);
    const auto copy = table.clone();
    // From here on the table is lengthened, changed and cleared, and none of it may show in the
    // copy.
    add(Laps);
    expectLaps(table, Laps + 1);
    table.set(1500, {{"Car", u"x"}, {"Lap", nullptr}});
    EXPECT_TRUE(table.isNull(1500, "Lap"));
    expectLaps(*copy, Laps);

    table.clear();
    add(0);
    expectLaps(table, 1);
    expectLaps(*copy, Laps);
}
