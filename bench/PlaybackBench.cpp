/*
 * Lets velorin-feed write the log of a race and compares the program's playback of it, with and
 * without its database, with velorin-replay working on the same log. It then times the remote's
 * bar, the CSV export, the relay's answer and the loading of a saved session. measure is the core:
 * it runs the event loop until a condition holds and notes elapsed time, processor time and the
 * longest turn. The steps in main build on each other, as the bar and the transfers use the
 * session that the last playback leaves.
 */
#include "BenchFolder.h"
#include "FeedSettings.h"
#include "Help.h"
#include "MainParts.h"
#include "ReplayedView.h"
#include "ScriptedDialogs.h"

#include <QApplication>
#include <QListWidget>
#include <QProcess>
#include <QTcpSocket>

#include <cstdio>

#include <sys/resource.h>

namespace {

constexpr char Use[] =
    R"(A day of racing in the whole program: its log at full speed beside velorin-replay, the remote's
bar, and how long export, relay and load keep the windows from the user. After the hours, options
of velorin-feed can follow: playback-bench 3 --format timegear
)";

constexpr double LongestPause = 100, LongestMove = 50; ///< milliseconds: the limits

/// Seconds of this thread on a processor, which a busy machine does not add to.
double workedSeconds(int who = RUSAGE_THREAD)
{
    rusage usage;
    // RUSAGE_THREAD covers the calling thread alone, RUSAGE_CHILDREN the child processes that have
    // ended and been waited for.
    getrusage(who, &usage);
    const auto seconds = [](timeval time) {
        return double(time.tv_sec) + double(time.tv_usec) / 1e6;
    };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

struct Cost
{
    double seconds, worked;
    double longestPause = 0; ///< milliseconds of work in one turn of the event loop
};

// begin counts as the first turn. isDone is asked again only after events were handled, so what it
// waits for has to come about through the event loop. Waiting for events takes no processor time
// and doesn't lengthen a turn.
Cost measure(const std::function<void()> &begin, const std::function<bool()> &isDone)
{
    QElapsedTimer timer;
    timer.start();
    const double start = workedSeconds();
    double turn = start, longest = 0;
    const auto endTurn = [&] {
        // turn holds the processor time at the end of the last turn, so after the loop turn -
        // start is the work of them all.
        const double before = std::exchange(turn, workedSeconds());
        longest = std::max(longest, turn - before);
    };
    begin();
    for (endTurn(); !isDone(); endTurn())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return {double(timer.elapsed()) / 1000, turn - start, longest * 1000};
}

void report(const char *what, const Cost &cost)
{
    std::printf("%-24s %6.2f s (%.2f of work), longest pause %.0f ms, %.2f times the limit\n", what,
                cost.seconds, cost.worked, cost.longestPause, cost.longestPause / LongestPause);
    std::fflush(stdout);
}

Cost runProgram(const QString &name, const QStringList &arguments)
{
    QElapsedTimer timer;
    timer.start();
    const double start = workedSeconds(RUSAGE_CHILDREN);
    QProcess program;
    program.start(QCoreApplication::applicationDirPath() + u'/' + name, arguments);
    program.waitForFinished(-1);
    // A child's time is added to the sum only once it has been waited for, hence the difference is
    // taken after waitForFinished. longestPause stays 0.
    return {double(timer.elapsed()) / 1000, workedSeconds(RUSAGE_CHILDREN) - start};
}

class Bench
{
public:
    Bench()
    {
        m_program.show();
        m_menu.mnuIgnoreNewSessionPrompt.setChecked(true);
        PlaybackSpeed = 99;
    }

    void play(const QString &log, bool withDatabase, const Cost &plain)
    {
        m_dialogs.files = {log};
        m_menu.mnuLoadFile.click();
        m_menu.mnuDisableDB.setChecked(!withDatabase);
        // Closing the playback isn't enough: the database may still be writing back, and that
        // belongs to the cost.
        const Cost cost = measure(
            [this] { m_menu.mnuPlay.click(); },
            [this] { return !m_program.playback.isOpen() && !SessionDatabase.isWritingBack(); });
        report(withDatabase ? "speed 99" : "speed 99, Disable DB", cost);
        // With the database, playback may take twice as long as velorin-replay. If that needs 10
        // s, a playback of 15 s is 0.75 times the limit with the database and 1.50 without.
        const double limit = withDatabase ? 2 : 1;
        std::printf("    %.2f times the limit (%.2f by work)\n",
                    cost.seconds / plain.seconds / limit, cost.worked / plain.worked / limit);
        // Nothing is begun, only awaited, so that the saving neither counts as playback nor runs
        // into the next step.
        until(u"Session Saved"_qs, [] {});
    }

    void moveBar()
    {
        double longest = 0;
        for (int step = 0; step <= 24; ++step) {
            // 25 positions from the start to the end of the session: for one of 86,400 s they are
            // an hour apart.
            const double seconds = SessionRecord.ElapsedSeconds * step / 24,
                         start = workedSeconds();
            ShowReplayedMoment(qint64(seconds * 1000 * SessionRecord.TimeUnitFactor));
            longest = std::max(longest, (workedSeconds() - start) * 1000);
        }
        // Ends the replayed view, so that the transfers work on the live session.
        ShowLiveSession();
        std::printf("the remote's bar: at most %.1f ms, %.2f times the limit\n", longest,
                    longest / LongestMove);
    }

    void transfer()
    {
        m_dialogs.files = {DataFolder + u"laps.csv"_qs};
        report("Save CSV", until(u"CSV Saved"_qs, [this] { m_menu.mnuSaveCSV.click(); }));

        RelayServer &relay = m_program.relay.server;
        // Port 0 lets the system choose a free one, which relay.port() then tells.
        relay.listen(u"127.0.0.1"_qs, u"0"_qs);
        QTcpSocket client;
        client.connectToHost(QHostAddress::LocalHost, relay.port());
        report("the relay's answer",
               until(u"Session Sent"_qs, [&] { client.write("$GETSESSION\r\n"); }));

        const QString file = DataFolder + u"session.bin"_qs;
        // Named twice, once for the save and once for the load.
        m_dialogs.files = {file, file};
        until(u"Session Saved"_qs, [this] { m_menu.mnuSaveStream.click(); });
        m_dialogs.answers = {Answer::Yes};
        report("Load Session",
               until(u"Session Loaded"_qs, [this] { m_menu.mnuLoadStream.click(); }));
        // The input is still paused when the load is announced, and goes on once the crossings are
        // in. This part is timed on its own.
        report("its line crossings",
               measure([] {}, [this] { return !m_program.input.isPaused(); }));
    }

private:
    Cost until(const QString &announcement, const std::function<void()> &begin)
    {
        QListWidget &list = *m_program.window.lstAnnouncements;
        const Cost cost = measure(begin, [&] {
            return list.count() > 0 && list.item(0)->text().startsWith(announcement);
        });
        // The same text is awaited more than once, and an old line would end the next wait at
        // once.
        list.clear();
        return cost;
    }

    // Declared before the program, so the dialogs are there when it is built and outlast it.
    ScriptedDialogs m_dialogs;
    MainParts m_program;
    MainMenu &m_menu = m_program.window.menu;
};

} // namespace

int main(int argc, char **argv)
{
    if (asksForHelp(argc, argv, Use))
        return 0;
    paintOffScreen();
    // Copied before QApplication sees argv, as it removes the options that it knows, such as
    // --session.
    const QStringList arguments(argv + 1, argv + argc);
    QApplication application(argc, argv);
    const BenchFolder folder(9); // nobody answers there
    const QString log = DataFolder + u"race.txt"_qs;
    const QStringList race{
        u"--log"_qs, log,           u"--session"_qs, u"race"_qs,    u"--cars"_qs,
        u"60"_qs,    u"--lines"_qs, u"25"_qs,        u"--hours"_qs, arguments.value(0, u"24"_qs)};
    runProgram(u"velorin-feed"_qs, race + arguments.mid(1));
    // The yardstick for both playbacks. The run before it only makes the log, so its cost is
    // dropped.
    const Cost plain = runProgram(u"velorin-replay"_qs, {log, DataFolder + u"plain.abs"_qs});
    std::printf("%-24s %6.2f s (%.2f of work)\n", "velorin-replay", plain.seconds, plain.worked);

    Bench bench;
    bench.play(log, false, plain);
    bench.play(log, true, plain);
    bench.moveBar();
    bench.transfer();
    return 0;
}
