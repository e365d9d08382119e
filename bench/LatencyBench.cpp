/*
 * Measures the delay between a lap leaving a local server and the main window's paint that shows
 * it, and the processor time that the program needs meanwhile. A second thread runs serve, which
 * sends the earlier hours at full speed and then keeps to the clock. It gives each new lap to
 * Stopwatch, which looks for it in the results grid after each paint of the main window. The list
 * of laps not yet seen is shared by both threads under a lock. When serve returns, its thread's
 * end stops the event loop and main reports.
 */
#include "BenchFolder.h"
#include "BenchRace.h"
#include "Help.h"
#include "StringGrid.h"

#include <QApplication>
#include <QTcpServer>
#include <QTcpSocket>
#include <QThread>

#include <cstdio>
#include <thread>

namespace {

constexpr char Use[] =
    R"(The whole program, late in a long race that runs at its real speed: how long it takes from the
server's record of a lap until the main window is painted with it. The hours raced before, and
the format: latency-bench 23 timegear
With --windows, one of every kind is open.
)";

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using Milliseconds = std::chrono::milliseconds;

constexpr int Port = 50996;
constexpr Milliseconds Limit = 125ms + 500ms; ///< an input tick and a display tick
constexpr Milliseconds CatchingUp = 15s; ///< with the hours before
constexpr Milliseconds Watched = 2min;
constexpr Milliseconds Grace = 3s; ///< for the last laps to show
constexpr double CoreShare = 0.25; ///< the limit
constexpr qsizetype Backlog = 1'000'000; ///< bytes

/// Times laps from the server to the paint of the results that has them.
class Stopwatch : public QObject
{
public:
    explicit Stopwatch(TfrmMain &window) : m_window(window) { window.installEventFilter(this); }

    /// From the server's thread.
    void lapSent(const feed::Car &car)
    {
        const QMutexLocker lock(&m_lock);
        m_unseen.append({car.entry.number, car.laps, Clock::now()});
    }

    // Takes no lock, so the server's thread must have ended. False when no lap was timed or one is
    // still unseen; being above the limit doesn't change the result.
    bool report()
    {
        std::printf("%zu laps timed in view, %lld never shown\n", m_delays.size(), m_unseen.size());
        if (m_delays.empty())
            return false;
        std::ranges::sort(m_delays);
        std::printf(
            "from the server to the window: median %.0f ms, longest %.0f ms, %.2f times the "
            "limit\n",
            m_delays[m_delays.size() / 2].count(), m_delays.back().count(),
            m_delays.back() / Limit);
        return m_unseen.isEmpty();
    }

private:
    struct Lap
    {
        QString car;
        int number;
        Clock::time_point sent;
    };

    // The window handles its update request here, so that the grid can be searched right after the
    // paint. True keeps Qt from delivering the event a second time.
    bool eventFilter(QObject *window, QEvent *event) override
    {
        if (event->type() != QEvent::UpdateRequest)
            return false;
        window->event(event); // paints
        const QMutexLocker lock(&m_lock);
        // A lap whose row is out of view is dropped without a time, and so counts neither as timed
        // nor as never shown.
        m_unseen.removeIf([this](const Lap &lap) {
            const int row = rowWith(lap);
            // A change below the lower edge is no reason to paint.
            if (row > 0 && !grid().cellRect(0, row).isEmpty())
                m_delays.push_back(Clock::now() - lap.sent);
            return row > 0;
        });
        return true;
    }

    /// 0 while the results don't have the lap.
    int rowWith(const Lap &lap) const
    {
        // Row 0 holds the titles, which leaves 0 free to mean not found. Both the car and the
        // exact lap count have to match.
        const int car = grid().columnTitled(u"Nr"_qs), laps = grid().columnTitled(u"Laps"_qs);
        for (int row = 1; row < grid().rowCount(); ++row)
            if (grid().cell(car, row).text == lap.car
                && grid().cell(laps, row).text.toInt() == lap.number)
                return row;
        return 0;
    }

    const TStringGrid &grid() const { return *m_window.results.sgdSessionResults; }

    TfrmMain &m_window;
    QMutex m_lock;
    QList<Lap> m_unseen;
    std::vector<std::chrono::duration<double, std::milli>> m_delays;
};

void send(QTcpSocket &client, const QByteArray &records)
{
    client.write(records);
    // This thread runs no event loop that would write the data, so it is pushed out here. The loop
    // also ends when a write fails.
    while (client.bytesToWrite() > 0 && client.waitForBytesWritten()) {
    }
}

/// Seconds that the program has worked. Asked by the server's thread, which is no part of it.
double programsTime()
{
    const auto seconds = [](clockid_t clock) {
        timespec time{};
        clock_gettime(clock, &time);
        return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
    };
    // The time of the whole process less that of the calling thread, so the result is right only
    // when the server's thread asks.
    return seconds(CLOCK_PROCESS_CPUTIME_ID) - seconds(CLOCK_THREAD_CPUTIME_ID);
}

void serve(feed::FeedSource &source, Milliseconds skipped, Stopwatch &stopwatch)
{
    QTcpServer server;
    // Without a connection within ten seconds the thread ends, no lap gets timed and the exit code
    // is 1.
    if (!server.listen(QHostAddress::LocalHost, Port) || !server.waitForNewConnection(10'000))
        return;
    QTcpSocket &client = *server.nextPendingConnection();
    client.setSocketOption(QAbstractSocket::LowDelayOption, true);
    const feed::RunRecord &race = source.simulation().run();
    const auto raceTime = [&] { return Milliseconds(race.elapsed(source.clock())); };
    while (raceTime() <= skipped) {
        send(client, source.next());
        // Waits for the decoder, so that the unread input stays near the backlog instead of
        // growing by hours of racing.
        while (InputBuffer.unread() > Backlog)
            std::this_thread::sleep_for(10ms);
    }

    // The moment at which race time 0 would have been at real speed. After 23 skipped hours, a
    // record of 23 h and 10 s is due about 10 s from now.
    const Clock::time_point greenFlag = Clock::now() - raceTime();
    const Milliseconds from = skipped + CatchingUp, to = from + Watched;
    std::vector<int> laps(race.cars.size());
    double workedBefore = 0;
    while (raceTime() < to + Grace) {
        // Renewed until the watched time begins, so the last value leaves out the work of catching
        // up.
        if (raceTime() <= from)
            workedBefore = programsTime();
        const QByteArray records = source.next();
        std::this_thread::sleep_until(greenFlag + raceTime());
        for (size_t i = 0; i < laps.size(); ++i) {
            const feed::Car &car = race.cars[i];
            // The exchange stores the count even outside the watched time. Laps from before, which
            // all look new in the first pass, are thus passed over and not reported later.
            if (std::exchange(laps[i], car.laps) < car.laps && raceTime() > from && raceTime() < to)
                stopwatch.lapSent(car);
        }
        send(client, records);
    }
    // Over 123 s: 12.3 s of work are 10 % of a core and 0.40 times the limit.
    const double share = (programsTime() - workedBefore) / ((Watched + Grace) / 1.0s);
    std::printf("%.1f %% of a core, %.2f times the limit\n", 100 * share, share / CoreShare);
}

} // namespace

int main(int argc, char **argv)
{
    if (asksForHelp(argc, argv, Use))
        return 0;
    paintOffScreen();
    QApplication application(argc, argv);
    QStringList arguments = QApplication::arguments();
    const bool withWindows = arguments.removeOne(u"--windows"_qs);
    const int hours = arguments.value(1, u"23"_qs).toInt();
    feed::FeedSource source = longRace(hours + 1, arguments.value(2) == u"timegear");

    const BenchFolder folder(Port);
    MainParts program;
    Stopwatch stopwatch(program.window);
    const std::unique_ptr<QThread> server(
        QThread::create([&] { serve(source, std::chrono::hours(hours), stopwatch); }));
    // With the application as context, the lambda runs in the main thread, whose loop it ends.
    QObject::connect(server.get(), &QThread::finished, &application,
                     [] { QCoreApplication::exit(); });
    server->start();
    program.show();
    if (withWindows)
        keepEveryWindowOpen(program);
    QApplication::exec();
    // The thread uses source and stopwatch by reference, so it has to end before they go.
    server->wait();
    return stopwatch.report() ? 0 : 1;
}
