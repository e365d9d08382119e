#include "ByteQueue.h"

#include <gtest/gtest.h>

TEST(ByteQueue, isReadInOtherPiecesThanItWasWritten)
{
    ByteQueue queue;
    for (const char *piece : {"abc", "d", "", "efghi"})
        queue.write(piece);
    for (const char *piece : {"ab", "cd", "ef", "gh", "i", ""})
        EXPECT_EQ(queue.read(2), piece);
}
