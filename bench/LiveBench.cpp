/*
 * Runs the program against a velorin-feed process that sends practice, race and qualifying at full
 * speed, and prints how long the event loop was ever blocked. A timer of 1 ms stands in for the
 * user: the gap between two of its ticks is a pause. The same tick notices when the input has
 * dried up and ends the loop. PauseNames samples the stack from another thread during longer gaps,
 * to tell what was running.
 */
#include "BenchFolder.h"
#include "Help.h"
#include "LineBuffer.h"
#include "MainParts.h"
#include "PauseNames.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QTimer>

#include <cstdio>

#include <sys/resource.h>

namespace {

constexpr char Use[] =
    R"(The whole program, with its windows, while a day of racing arrives as fast as it goes: how long
the windows were ever kept from the user. Other runs come before and after the race, since saving
it and clearing it away take time too. After the hours, options of velorin-feed can follow:
live-bench 3 --format timegear
With --windows, one of every kind is open. Pauses above half the limit are told with what the
program was doing.
)";

constexpr int Port = 50997;
constexpr int LongestPause = 100; ///< milliseconds: the limit
constexpr int Quiet = 3000; ///< all has been decoded and stored then
constexpr int Heartbeat = 100; ///< bytes that the server goes on sending

} // namespace

int main(int argc, char **argv)
{
    if (asksForHelp(argc, argv, Use))
        return 0;
    paintOffScreen();
    QStringList arguments(argv + 1, argv + argc); // Qt takes "--session" for its own
    const bool withWindows = arguments.removeOne(u"--windows"_qs);
    QApplication application(argc, argv);
    const BenchFolder folder(Port);

    QProcess server;
    const QString hours = arguments.value(0, u"24"_qs);
    const QStringList race{u"--port"_qs,    QString::number(Port),
                           u"--speed"_qs,   u"max"_qs,
                           u"--session"_qs, u"practice,race,qualifying"_qs,
                           u"--hours"_qs,   hours,
                           u"--cars"_qs,    u"60"_qs,
                           u"--lines"_qs,   u"25"_qs};
    // The first argument is taken as the hours, and mid(1) hands on what follows it, so the hours
    // can't be left out when options are given.
    server.start(QCoreApplication::applicationDirPath() + u"/velorin-feed"_qs,
                 race + arguments.mid(1));
    server.waitForStarted();

    MainParts program;
    program.show();
    if (withWindows)
        keepEveryWindowOpen(program);
    QElapsedTimer whole, sinceTick, sinceInput;
    whole.start();
    qint64 longest = 0;
    int late = 0;
    bool hasBegun = false; // starting up doesn't count
    PauseNames names{std::chrono::milliseconds(LongestPause / 2)};
    QTimer tick; // as a mouse click it has to wait for whatever the program does
    QObject::connect(&tick, &QTimer::timeout, [&] {
        // Runs from the end of the last tick, where sinceTick is started again, so the printing
        // below isn't counted. The first tick has no predecessor and gives 0.
        const qint64 pause = sinceTick.isValid() ? sinceTick.restart() : 0;
        hasBegun |= program.input.SessionNeedsSaving;
        if (hasBegun) {
            longest = std::max(longest, pause);
            late += pause > LongestPause;
            // A pause of 70 ms is named but not counted as late; one of 120 ms is both.
            if (pause > LongestPause / 2)
                std::printf("%4lld ms: %s\n", pause, PauseNames::names().c_str());
        }
        // Clears the sampled stack, so it must come after names() has read it.
        names.tick();
        sinceTick.start();
        // Started again on each tick until the session has begun and while more than a heartbeat
        // is unread. Only three seconds without either end the run.
        if (!hasBegun || InputBuffer.unread() > Heartbeat)
            sinceInput.start();
        else if (sinceInput.elapsed() > Quiet)
            QCoreApplication::exit();
    });
    tick.start(1);
    QApplication::exec();
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // The last three seconds were only the wait for quiet and are taken off. The memory is the
    // peak of this process, without the server's.
    std::printf("%s hours of racing in %.1f s, %ld MB at most\n"
                "the longest pause of the windows: %lld ms, %.2f times the limit\n"
                "%d pauses above the limit\n",
                qPrintable(hours), double(whole.elapsed() - Quiet) / 1000, usage.ru_maxrss / 1024,
                longest, double(longest) / LongestPause, late);
    // The server goes on sending heartbeats and wouldn't end by itself.
    server.kill();
    server.waitForFinished();
    program.feed.stop();
    return 0;
}
