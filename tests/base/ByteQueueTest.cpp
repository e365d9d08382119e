/*
 * Checks that a queue returns bytes in order, whatever the sizes of the writes and reads.
 */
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

TEST(ByteQueue, megabytesComeBackAsTheyWereWritten)
{
    ByteQueue queue;
    QByteArray written, read;
    // Every 500th piece is empty, and the reads lag behind the writes, so much is still queued at
    // the end.
    for (int line = 0; written.size() < 9'000'000; ++line) {
        const QByteArray bytes = QByteArray::number(line).repeated(line % 500);
        queue.write(bytes);
        written += bytes;
        if (line % 700 == 0)
            read += queue.read(100'000);
    }
    EXPECT_EQ(queue.size(), written.size() - read.size());
    EXPECT_TRUE(read + queue.readAll() == written);
}
