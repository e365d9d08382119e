/*
 * Plays through the start of the program in a temporary home: where its data goes, which settings
 * it reads, how a new version replaces an older one and how two running copies meet.
 * PrepareDataFolder() sets the globals DataFolder and DataFilePath, and the settings functions
 * depend on the latter, so a test calls it first or sets the path itself. A false result means
 * that this process should not go on. Messages, questions and the user's answer run through
 * host(), which the fixture fills and resets.
 */
#include "StartUp.h"
#include "FileLock.h"
#include "FullDisk.h"
#include "Host.h"
#include "Paths.h"
#include "Printing.h"
#include "SettingsFile.h"

#include <QDir>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QLockFile>
#include <QTemporaryDir>
#include <QThread>

#include <csignal>
#include <optional>
#include <thread>

#include <gtest/gtest.h>

/// Copies of the program are small scripts that leave the file "started" beside them.
class StartUpTest : public testing::Test
{
protected:
    StartUpTest()
    {
        host().message = [this](const QString &text) { messages.append(text); };
        host().confirm = [this](const QString &question) {
            questions.append(question);
            return answer;
        };
        host().showOtherCopy = [this](qint64 process) { shown = process; };
    }
    // The handlers hold this fixture's address, so they must not outlive it.
    ~StartUpTest() override { host() = Host(); }

    QString path(const QString &name) const { return home.filePath(name); }
    QString makeProgram(const QString &name, bool canStart = true) const
    {
        QDir().mkpath(QFileInfo(path(name)).path());
        QFile file(path(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write("#!/bin/sh\n: > \"$(dirname \"$0\")/started\"\n# " + name.toUtf8());
        file.setPermissions(canStart ? QFile::ReadOwner | QFile::ExeOwner : QFile::ReadOwner);
        return path(name);
    }
    ProgramCopy copy(const QString &file, const QString &version) const
    {
        // The process number in the marker keeps test runs that go on at the same time apart.
        return {.file = file,
                .version = version,
                .userFolder = path("user/velorin/"),
                .versionRecord = path("config/Versions.ini"),
                .marker = QDir::temp().filePath(QString("velorin-test-%1.lock").arg(process))};
    }
    QString recorded(const QString &version) const
    {
        return SettingsFile(path("config/Versions.ini")).text(version, "FileLocation");
    }
    // The script runs as a process of its own, so its file may come late; five seconds are the
    // limit.
    static bool appears(const QString &file)
    {
        QElapsedTimer time;
        for (time.start(); time.elapsed() < 5000 && !QFile::exists(file);)
            QThread::msleep(10);
        return QFile::exists(file);
    }

    const qint64 process = QCoreApplication::applicationPid();
    QTemporaryDir home;
    QStringList messages;
    QStringList questions;
    bool answer = true;
    qint64 shown = 0;
};

TEST_F(StartUpTest, dataLiesBesideTheProgramWhereItCan)
{
    // MyDesktop sends the data to the user folder with a message, desktop in small letters does
    // not. A folder that is gone leads there silently, and a full disk is no reason to move.
    const struct
    {
        const char *program;
        const char *dataFolder;
        int messages;
    } cases[] = {
        {"race/velorin", "race/", 0},
        {"MyDesktop/velorin", "user/velorin/", 1},
        {"desktop/velorin", "desktop/", 0},
        {"gone/velorin", "user/velorin/", 0}, // can't be written
        {"full/velorin", "full/", 0}, // gets room again
    };
    for (const auto &one : cases) {
        messages.clear();
        const QString program = makeProgram(one.program);
        if (QString(one.program).startsWith("gone"))
            QDir(path("gone")).removeRecursively();
        const FullDisk disk(QString(one.program).startsWith("full") ? 0 : 10'000);
        EXPECT_TRUE(PrepareDataFolder(copy(program, "1.0.0.0")));
        EXPECT_EQ(DataFolder, path(one.dataFolder));
        EXPECT_EQ(DataFilePath, path(one.dataFolder) + "velorin");
        EXPECT_TRUE(QFileInfo(DataFolder).isDir());
        EXPECT_EQ(messages.size(), one.messages);
        // The file used for trying out the folder must be gone again.
        EXPECT_FALSE(QFile::exists(DataFolder + "testfile.tmp"));
    }
}

TEST_F(StartUpTest, copiesThatRunInOneFolderHaveSettingsOfTheirOwn)
{
    const QString program = makeProgram("race/velorin");
    SettingsFile first(path("race/velorin.ini"));
    first.setText("Primary", "Addr", "10.0.0.1");
    first.update();
    SettingsFile(path("race/velorin_RaceRoad.ini"), SettingsFile::Direct).setText("F1", "Top", "1");
    // Holding this lock stands for another copy that runs in the same folder.
    std::optional<FileLock> running(path("race/velorin"));
    ASSERT_TRUE(PrepareDataFolder(copy(program, "1.0.0.0")));
    // The second copy begins with the first one's settings, side files such as _RaceRoad.ini
    // included, and then changes its own.
    EXPECT_EQ(SettingsFile(MainSettingsFile(program)).text("Primary", "Addr"), "10.0.0.1");
    EXPECT_TRUE(QFile::exists(changeExtension(DataFilePath, "_RaceRoad.ini")));
    SettingsFile second(OwnSettingsFile(program));
    second.setText("Primary", "Addr", "127.0.0.1");
    second.update();
    EXPECT_EQ(SettingsFile(MainSettingsFile(program)).text("Primary", "Addr"), "127.0.0.1");

    running.reset(); // it starts again
    ASSERT_TRUE(PrepareDataFolder(copy(program, "1.0.0.0")));
    // With the lock free, the first settings are in use again, untouched by what the second copy
    // wrote.
    EXPECT_EQ(SettingsFile(MainSettingsFile(program)).text("Primary", "Addr"), "10.0.0.1");
}

TEST_F(StartUpTest, newVersionTakesThePlaceOfAnOlderOne)
{
    const QString older = makeProgram("old/velorin.bin");
    const QString newer = makeProgram("new/velorin");
    ASSERT_TRUE(PrepareDataFolder(copy(older, "1.0.0.0")));
    // False because the copy started at the old place takes over. The old file has to be renamed,
    // with its version before the extension, before the new one can take its path, and both
    // records must follow.
    EXPECT_FALSE(PrepareDataFolder(copy(newer, "2.0.0.0")));
    EXPECT_EQ(questions.size(), 1);
    EXPECT_TRUE(appears(path("old/started")));
    EXPECT_EQ(recorded("1.0.0.0"), path("old/velorin_V1.0.0.0.bin"));
    EXPECT_TRUE(QFile::exists(recorded("1.0.0.0")));
    EXPECT_EQ(recorded("2.0.0.0"), older);
    EXPECT_TRUE(messages.value(0).startsWith("Update complete."));

    // Version 2 now runs from its recorded place, so nothing is asked.
    EXPECT_TRUE(PrepareDataFolder(copy(older, "2.0.0.0")));
    EXPECT_EQ(questions.size(), 1);
}

TEST_F(StartUpTest, failedCopyLeavesTheOlderVersionInPlace)
{
    const QString older = makeProgram("old/velorin");
    ASSERT_TRUE(PrepareDataFolder(copy(older, "1.0.0.0")));
    // The program named here was never created, so copying fails. The old file must then be found
    // under its own name, and version 2 must leave no record.
    EXPECT_FALSE(PrepareDataFolder(copy(path("new/unreadable"), "2.0.0.0")));
    EXPECT_TRUE(QFile::exists(older));
    EXPECT_EQ(recorded("1.0.0.0"), older);
    EXPECT_EQ(recorded("2.0.0.0"), "");
    EXPECT_TRUE(messages.value(0).startsWith("Error copying new version to " + older));
}

TEST_F(StartUpTest, goesOnAsThisCopyWhenTheNewOneDoesNotStart)
{
    const QString newer = makeProgram("new/velorin", false);
    ASSERT_TRUE(PrepareDataFolder(copy(makeProgram("old/velorin"), "1.0.0.0")));
    // The copy lacks the permission to execute, so this process goes on itself and its own path is
    // recorded for version 2.
    EXPECT_TRUE(PrepareDataFolder(copy(newer, "2.0.0.0")));
    EXPECT_EQ(recorded("2.0.0.0"), newer);
    ASSERT_EQ(messages.size(), 1);
    EXPECT_FALSE(messages[0].contains("Update complete"));
}

TEST_F(StartUpTest, cleaningNeverDeletesTheRunningProgram)
{
    // Answering no leaves both versions registered, each with its own file.
    answer = false;
    const QString program = makeProgram("bin/velorin");
    const QString older = makeProgram("old/velorin");
    ASSERT_TRUE(PrepareDataFolder(copy(older, "0.9.0.0")));
    ASSERT_TRUE(PrepareDataFolder(copy(program, "1.0.0.0")));
    SettingsFile record(path("config/Versions.ini"));
    record.setText("Application", "MapPath", "maps");
    ASSERT_TRUE(record.update());

    // The package manager has put version 2 where version 1 was.
    EXPECT_TRUE(CleanVersionRegistry(true, copy(program, "2.0.0.0")));
    EXPECT_TRUE(QFile::exists(program));
    EXPECT_FALSE(QFile::exists(older));
    EXPECT_EQ(SettingsFile(record.path()).sections(), QStringList({"Application", "2.0.0.0"}));
}

TEST_F(StartUpTest, restartWaitsForTheCopyThatStillRuns)
{
    ProgramCopy program = copy("velorin", "1.0.0.0");
    QLockFile other(program.marker);
    ASSERT_TRUE(other.tryLock(0));
    EXPECT_TRUE(EnsureSingleInstance(program, 1)); // a plain start runs beside it

    program.arguments = QStringList{"-updating"};
    // With -updating the start waits, gives up and shows the process that holds the lock, here the
    // test itself.
    EXPECT_FALSE(EnsureSingleInstance(program, 1));
    EXPECT_EQ(shown, process);

    std::thread ending([&other] {
        QThread::msleep(200);
        other.unlock();
    });
    EXPECT_TRUE(EnsureSingleInstance(program, 30));
    // Joined first, because the thread uses the same lock object as the next line.
    ending.join();
    // The copy that waited must still hold the lock after the call.
    EXPECT_FALSE(other.tryLock(0));
}

TEST_F(StartUpTest, killedCopyDoesNotBlockTheNextOne)
{
    ProgramCopy program = copy("velorin", "1.0.0.0");
    program.arguments = QStringList{"INSTALLING"};
    const auto startAndDie = [&program] {
        // SIGKILL leaves no chance to tidy up, so the lock file stays behind. If the lock isn't
        // obtained, the child doesn't die and the test fails.
        if (EnsureSingleInstance(program, 0))
            raise(SIGKILL);
    };
    EXPECT_EXIT(startAndDie(), testing::KilledBySignal(SIGKILL), "");
    EXPECT_TRUE(QFile::exists(program.marker));
    // The process that made the marker no longer exists, so the lock has to count as free.
    EXPECT_TRUE(EnsureSingleInstance(program, 0));
}

TEST_F(StartUpTest, firstOwnSettingsBeginWithThoseBesideTheProgram)
{
    // The path is global, so the test puts the former one back at the end.
    const QString former = std::exchange(DataFilePath, path("velorin"));
    QDir().mkpath(path("program"));
    const QString delivered = path("program/velorin.ini");
    SettingsFile(delivered, SettingsFile::Direct).setInteger("Print", "Top Margin", 1);
    // If the own file took over this permission, update() would fail below.
    QFile::setPermissions(delivered, QFile::ReadOwner);
    EXPECT_EQ(MainSettingsFile(path("program/velorin")), delivered);

    SettingsFile own(OwnSettingsFile(path("program/velorin")));
    own.setInteger("frmMain", "Top", 5);
    EXPECT_TRUE(own.update());
    // The delivered file counts just until the own one exists.
    EXPECT_EQ(MainSettingsFile(path("program/velorin")), path("velorin.ini"));
    EXPECT_EQ(own.integer("Print", "Top Margin"), 1);
    DataFilePath = former;
}
