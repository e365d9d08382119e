/*
 * Feeds a log in chunks through one input pass into two decoders, with a session database opened
 * beforehand, and prints lines, time and peak memory at the end. The log indexes are dropped
 * before decoding and built again after it. Input buffer, session record and database are globals
 * shared with the decoding code, so one process replays one log.
 */
#include "InputPass.h"
#include "LineBuffer.h"
#include "Model.h"
#include "ModelSettings.h"
#include "RMonDecoder.h"
#include "SessionStore.h"
#include "Snapshot.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "TimeGearDecoder.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include <cstdio>

#include <sys/resource.h>

// Takes a raw-feed log through the input pass and the decoders of the program into a database, as
// fast as it goes, and tells what that cost.

namespace {

constexpr int BytesAtOnce = 1 << 14; // of a longer backlog the decoder skips the telemetry
// A burst ends with the first chunk that brings its time to 200 ms, or with the end of the log, so
// it can last longer than that.
constexpr int MillisecondsPerBurst = 200;

/// What the lines of an hour of the session cost.
struct Hour
{
    int lines = 0;
    qint64 nanoseconds = 0;
};

class Replay
{
public:
    Replay()
    {
        m_rmonitor.CreateFilters();
        m_timegear.CreateFilters();
    }

    void decode(QFile &log)
    {
        m_timer.start();
        int lines = 0;
        while (!log.atEnd()) {
            InputBuffer.append(log.read(BytesAtOnce));
            for (InputPass::Result line; m_pass.decodeLine(line);)
                ++lines;
            // A short burst takes in another chunk. The last one is finished however short it was,
            // or its lines would go uncounted.
            if (m_timer.elapsed() < MillisecondsPerBurst && !log.atEnd())
                continue;
            finishBurst();
            count(std::exchange(lines, 0));
        }
    }

    void report() const
    {
        int lines = 0;
        std::printf("hour    lines  us per line\n");
        for (size_t hour = 0; hour < m_hours.size(); ++hour) {
            const auto &[count, nanoseconds] = m_hours[hour];
            // Hours that the session jumped over are empty rows in the vector; leaving them out
            // also avoids a division by zero.
            if (count > 0)
                std::printf("%4zu %8d %12.2f\n", hour, count, double(nanoseconds) / 1000 / count);
            lines += count;
        }
        std::printf("%d lines read\n", lines);
        std::printf("%d RMonitor records, %d refused\n", m_rmonitor.incount, m_rmonitor.errorcount);
        std::printf("%d TimeGear records, %d refused\n", m_timegear.incount, m_timegear.errorcount);
    }

private:
    // Books the whole burst, finishBurst() included, under the hour at which the session stands
    // after it, then restarts the timer for the next. A burst across a full hour is not split.
    void count(int lines)
    {
        // 5400 s give hour 1. Negative times fall into hour 0 and those beyond 99 hours into the
        // last row, which also bounds the size of the vector.
        const auto hour = size_t(std::clamp(SessionRecord.ElapsedSeconds / 3600, 0.0, 99.0));
        m_hours.resize(std::max(m_hours.size(), hour + 1));
        m_hours[hour].lines += lines;
        m_hours[hour].nanoseconds += m_timer.nsecsElapsed();
        m_timer.start();
    }

    TRMON m_rmonitor;
    TTimeGear m_timegear;
    // Declared behind both decoders, because members are built in this order and the pass is
    // handed the two.
    InputPass m_pass{m_rmonitor, m_timegear};
    std::vector<Hour> m_hours;
    QElapsedTimer m_timer;
};

/// Opens this file and no other, with no settings but the initial ones.
bool openDatabase(const QFileInfo &file, const QTemporaryDir &settings)
{
    DataFolder = LogFolder = settings.path() + u'/';
    DataFilePath = DataFolder + file.completeBaseName();
    DatabaseFolder = file.absolutePath() + u'/';
    return OpenSessionDatabase(file.fileName(), true) && QFileInfo(SessionDatabase.file()) == file;
}

Outcome saveSnapshot(const QString &file)
{
    DeflatingDevice stream;
    stream.finish(SaveSessionSnapshot(stream));
    return writeSnapshotFile(file, stream);
}

int failed(const QString &file, const QString &reason)
{
    std::fprintf(stderr, "%s: %s\n", qPrintable(file), qPrintable(reason));
    return 1;
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    QCommandLineParser parser;
    parser.setApplicationDescription(
        u"Replays a raw-feed log into a session database, without windows and without waiting."_qs);
    parser.addHelpOption();
    parser.addPositionalArgument(u"LOG"_qs, u"The log."_qs);
    parser.addPositionalArgument(u"DATABASE"_qs, u"Is emptied first."_qs);
    parser.addOption({u"snapshot"_qs, u"Write the session's snapshot, too."_qs, u"FILE"_qs});
    parser.process(application);
    if (parser.positionalArguments().size() != 2)
        parser.showHelp(2);

    QFile log(parser.positionalArguments()[0]);
    if (!log.open(QIODevice::ReadOnly))
        return failed(log.fileName(), log.errorString());
    const QFileInfo database(parser.positionalArguments()[1]);
    // Lives until the end of main(), so the folder is still there when the database is closed.
    const QTemporaryDir settings;
    if (!openDatabase(database, settings))
        return failed(database.filePath(), u"can't be written"_qs);

    QElapsedTimer timer;
    timer.start();
    Replay replay;
    // Rows go in faster without indexes to keep up to date. Building them again counts towards the
    // measured time.
    DropLogIndexes();
    replay.decode(log);
    CreateLogIndexes();
    SessionDatabase.begin(); // waits for them
    const double seconds = double(timer.elapsed()) / 1000;
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    replay.report();
    // Linux gives ru_maxrss in kilobytes: 204800 are printed as 200 MB.
    std::printf("%.2f s, %ld MB at most\n", seconds, usage.ru_maxrss / 1024);

    const QString snapshot = parser.value(u"snapshot"_qs);
    // Without the option there is nothing to save, which counts as success.
    const Outcome saved = snapshot.isEmpty() ? Outcome{true} : saveSnapshot(snapshot);
    CloseSessionDatabase();
    return saved ? 0 : failed(snapshot, saved.reason);
}
