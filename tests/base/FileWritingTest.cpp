/*
 * Checks that a failed write reports its path and leaves the old content alone, whether the disk
 * fills up early or late.
 */
#include "FileWriting.h"
#include "FullDisk.h"
#include "TextLiterals.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

TEST(FileWriting, keepsTheOldFileWhenTheNewOneFindsNoRoom)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"colors.ini"_qs);
    ASSERT_TRUE(writeFile(path, "old"));
    {
        // The limit ends with this block, before the file is read back.
        const FullDisk full(1000);
        for (const int size : {3000, 300'000}) { // less and more than what Qt keeps back
            const Outcome written = writeFile(path, QByteArray(size, 'x'));
            EXPECT_FALSE(written) << size;
            EXPECT_TRUE(written.reason.contains(path)) << written.reason.toStdString();
        }
    }
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), "old");
    // No half-written file may remain beside the old one.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList(u"colors.ini"_qs));
}
