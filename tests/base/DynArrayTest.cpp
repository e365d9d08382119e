/*
 * Checks an array whose copies share their elements: writing to an element is seen by each copy,
 * while a change of length first gives the array elements of its own.
 */
#include "DynArray.h"

#include <QString>

#include <gtest/gtest.h>

TEST(DynArray, sharesElementsUntilALengthChanges)
{
    DynArray<QString> laps{"a", "b"};
    DynArray<QString> shared = laps;
    shared[0] = "seen by both";
    EXPECT_EQ(laps[0], "seen by both");

    // From here on shared has its own three elements, and laps keeps its two.
    shared.append("c");
    shared[1] = "own";
    EXPECT_EQ(laps.size(), 2);
    EXPECT_EQ(laps[1], "b");

    DynArray<QString> copy = laps.clone();
    copy[0] = "own";
    EXPECT_EQ(laps[0], "seen by both");
}

TEST(DynArray, refusesIndexesOutside)
{
    DynArray<int> order(3);
    // New elements start as zero.
    EXPECT_EQ(order[2], 0);
    EXPECT_THROW(order[3], std::out_of_range);
    EXPECT_THROW(order[-1], std::out_of_range);
    EXPECT_THROW(order.resize(-1), std::length_error);
    EXPECT_THROW(DynArray<int>()[0], std::out_of_range);
}

TEST(DynArray, insertsAndRemovesInItsOwnCopyOnly)
{
    DynArray<int> lines{1, 2, 3, 4};
    const DynArray<int> before = lines;
    // Removing two elements from index 1 leaves 1 and 4, and 9 then goes between them.
    lines.remove(1, 2);
    lines.insert(1, 9);
    EXPECT_EQ(std::vector<int>(lines.begin(), lines.end()), (std::vector{1, 9, 4}));
    EXPECT_EQ(std::vector<int>(before.begin(), before.end()), (std::vector{1, 2, 3, 4}));
}

TEST(DynArray, keepsElementsInPlaceWithinItsReserve)
{
    DynArray<QString> cars;
    cars.reserve(3);
    // The address is taken after reserve, and three elements fit without a move.
    const QString *first = &cars.append("1");
    cars.append("2");
    cars.append("3");
    EXPECT_EQ(&cars[0], first);
}
