/*
 * Checks packing, listing and unpacking of zip archives in temporary folders. The helpers write
 * and read plain files, and writeArchive builds archives directly with libzip, so that names and
 * sizes can occur that createArchive need not produce. The tests go from the ordinary round trip
 * over failures that must give a reason to entries that must not reach the disk.
 */
#include "Archive.h"
#include "Printing.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>
#include <zip.h>

namespace {

// Returns nothing because ASSERT_TRUE can only be used in a void function.
void writeFile(const QString &path, const QByteArray &bytes)
{
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(bytes);
}

QByteArray readFile(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : "missing";
}

/// An archive as some other program might make it.
void writeArchive(const QString &path, const char *name, const QByteArray &bytes)
{
    zip_t *archive = zip_open(path.toLocal8Bit(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    // The last argument of zip_source_buffer leaves the buffer with the caller, so the bytes have
    // to live until zip_close.
    const auto add = [archive](const char *name, const QByteArray &bytes) {
        zip_file_add(archive, name, zip_source_buffer(archive, bytes.data(), bytes.size(), 0), 0);
    };
    const QByteArray first("first"); // read when the archive is closed
    add("first.txt", first);
    add(name, bytes);
    ASSERT_EQ(zip_close(archive), 0);
}

TEST(Archive, packsByMaskAndUnpacksOverOlderFiles)
{
    QTemporaryDir folder;
    const QString data = folder.filePath("data"), target = folder.filePath("target");
    writeFile(data + "/main.ini", "[Settings]");
    // The capital letters show that the masks ignore case: "*.dbg" has to find this file.
    writeFile(data + "/grid.DBG", "columns");
    writeFile(data + "/race.log", "$F,1");
    writeFile(data + "/maps/track.ini", QByteArray(1'000'000, 'x'));
    // These 24 characters give way to 10, so a file that was not cut before writing would keep a
    // tail of the old text.
    writeFile(target + "/main.ini", "an older and longer text");

    const QString archive = folder.filePath("settings.zip");
    ASSERT_TRUE(createArchive(archive, findFiles(data, {"*.ini", "*.dbg"}, true)));
    EXPECT_EQ(filesInArchive(archive, "*.dbg"), QStringList("grid.DBG"));
    EXPECT_EQ(filesInArchive(archive).size(), 3);
    ASSERT_TRUE(extractArchive(archive, target));
    EXPECT_EQ(readFile(target + "/main.ini"), "[Settings]");
    EXPECT_EQ(readFile(target + "/maps/track.ini").size(), 1'000'000);

    // Without the third argument the subfolder maps is left out, and nothing of the former archive
    // remains.
    ASSERT_TRUE(createArchive(archive, findFiles(data, {"*.ini"})));
    EXPECT_EQ(filesInArchive(archive), QStringList("main.ini"));
}

TEST(Archive, failsWithAReasonAndKeepsTheOlderArchive)
{
    QTemporaryDir folder;
    const QString archive = folder.filePath("a.zip");
    writeArchive(archive, "second.txt", "second");
    // Neither a missing source nor an empty list may touch the archive, which still has its two
    // entries afterwards.
    EXPECT_NE(createArchive(archive, {{folder.filePath("missing.log"), "missing.log"}}).reason, "");
    EXPECT_NE(createArchive(archive, {}).reason, "");
    EXPECT_EQ(filesInArchive(archive).size(), 2);

    writeFile(archive, "no archive");
    EXPECT_NE(extractArchive(archive, folder.path()).reason, "");
    EXPECT_TRUE(filesInArchive(archive).isEmpty());
}

TEST(Archive, refusesWhatWouldLieOutsideOrFillTheDisk)
{
    QTemporaryDir folder;
    const QString archive = folder.filePath("a.zip"), target = folder.filePath("in/target");
    const QByteArray absolute = folder.filePath("absolute.txt").toUtf8();
    // Four names lead out of the target: directly, by way of a subfolder, with a backslash, and as
    // an absolute path. The fifth entry unpacks to five times the limit.
    const struct
    {
        const char *name;
        int size;
    } cases[] = {{"../outside.txt", 1},
                 {"maps/../../outside.txt", 1},
                 {"..\\outside.txt", 1},
                 {absolute.constData(), 1},
                 {"bomb.txt", 5'000'000}};
    for (const auto &[name, size] : cases) {
        writeArchive(archive, name, QByteArray(size, '\0'));
        const Outcome outcome = extractArchive(archive, target, 1'000'000);
        EXPECT_FALSE(outcome) << name;
        EXPECT_FALSE(outcome.reason.isEmpty());
        // The harmless first.txt comes first in the archive, yet not even its folder may appear,
        // so the entries have to be judged before anything is written.
        EXPECT_FALSE(QFile::exists(folder.filePath("in"))) << name;
        EXPECT_FALSE(QFile::exists(absolute));
    }

    // The same bomb, but its directory speaks of 9 bytes
    QByteArray bytes = readFile(archive);
    // 5,000,000 is 0x004C4B40, stored with the lowest byte first. It stands twice, in the entry's
    // own header and in the directory at the end.
    const QByteArray size = QByteArray::fromHex("404b4c00");
    ASSERT_EQ(bytes.count(size), 2);
    writeFile(archive, bytes.replace(size, QByteArray::fromHex("09000000")));
    EXPECT_FALSE(extractArchive(archive, target, 1'000'000));
    // With the false size the limit can only be noticed while unpacking. By then first.txt is
    // written, but no part of the bomb may stay.
    EXPECT_EQ(QDir(target).entryList(QDir::Files), QStringList("first.txt"));
}

} // namespace
