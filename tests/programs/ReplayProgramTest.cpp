/*
 * Runs the replay program as a separate process on a generated race log and checks its exit code,
 * its summary, the database and the snapshot. The files live in a temporary folder that goes away
 * with the test.
 */
#include "FeedSource.h"
#include "OtherProgram.h"
#include "Printing.h"
#include "TextLiterals.h"

#include <QCoreApplication>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

struct Ended
{
    int code;
    QString output;
};

Ended replay(const QStringList &arguments)
{
    QProcess program;
    // Errors and normal output arrive in one text, so a test can search and print both.
    program.setProcessChannelMode(QProcess::MergedChannels);
    program.start(QCoreApplication::applicationDirPath() + u"/velorin-replay"_qs, arguments);
    program.waitForFinished();
    return {program.exitCode(), QString::fromUtf8(program.readAll())};
}

} // namespace

TEST(ReplayProgram, takesALogIntoADatabaseAndASnapshot)
{
    const QTemporaryDir folder;
    QFile log(folder.filePath(u"race.log"_qs));
    ASSERT_TRUE(log.open(QIODevice::WriteOnly));
    feed::FeedSource source({.runs = {feed::RunKind::Race}, .cars = 7, .minutes = 5});
    while (!source.isOver())
        log.write(source.next());
    // The $J line lacks its closing quote, and the summary below expects one refused record. The
    // literal is split after the last \xA6 because the 0 would otherwise be read as part of the
    // hex escape.
    log.write("$J,\"7\",\"00:01\r\n$V\xA6 Closed (\xA6\r\n$F\xA6"
              "0\xA6\r\n");
    // Buffered bytes must reach the file before the other process reads it.
    log.close();

    const QString database = folder.filePath(u"race.abs"_qs);
    const QString snapshot = folder.filePath(u"race.ses"_qs);
    const Ended ended = replay({log.fileName(), database, u"--snapshot"_qs, snapshot});
    EXPECT_EQ(ended.code, 0);
    EXPECT_TRUE(ended.output.contains(u" RMonitor records, 1 refused\n1 TimeGear records, "))
        << ended.output.toStdString();
    // One row for each of the 7 cars.
    EXPECT_EQ(readByOtherProgram(database, u"SELECT count(*) FROM Session"_qs), u"7"_qs);
    EXPECT_GT(QFileInfo(snapshot).size(), 10'000);

    EXPECT_EQ(replay({folder.filePath(u"none.log"_qs), database}).code, 1);
    EXPECT_EQ(replay({log.fileName(), folder.filePath(u"no/folder.abs"_qs)}).code, 1);
}
