/*
 * Runs the event's runs one after another on a single clock and hands out their moments one at a
 * time. The constructor draws entries and paces and opens the first run; each call of next() then
 * asks the running simulation for a moment, or counts down the pause and opens the following run.
 * The records stay in m_runs, whose size also tells which run comes next. Entries, paces, grid and
 * the seeds of the runs come from one generator, so reordering the draws changes the event that a
 * seed gives.
 */
#include "Simulation.h"

#include "Entries.h"

#include <numeric>

using namespace Qt::Literals::StringLiterals;

namespace feed {

namespace {

constexpr int PauseBetweenRuns = 60;

/// The best lap times of a class's cars lie within some three per cent.
int paceOf(const Entry &entry, bool oval, Random &random)
{
    const int fastest = oval ? 27000 : 90000;
    const int behind = oval ? 25 : 42; // each class in thousandths
    // On a road course class 2 gets 90000 + 3780 * 2 = 97560 ms before the spread.
    const int pace = fastest + fastest * behind / 1000 * entry.carClass;
    return pace + pace / 80 + random.around(pace / 80);
}

/// Practice and qualifying on the day of a race are short.
int minutesOf(RunKind kind, const EventOptions &options)
{
    if (kind == RunKind::Race || options.runs.size() == 1)
        return options.minutes;
    // With 30 minutes, practice lasts 10 and qualifying 7.
    return kind == RunKind::Practice ? std::clamp(options.minutes / 3, 1, 60)
                                     : std::clamp(options.minutes / 4, 1, 20);
}

} // namespace

Simulation::Simulation(const EventOptions &options, bool clockStops)
    : m_options(options),
      m_clockStops(clockStops),
      m_random(options.seed),
      m_clock(options.start.time().msecsSinceStartOfDay() / 1000 * 1000)
{
    // A road race of 30 minutes gives 2 drivers, one of 240 or more gives 4.
    const int drivers = options.oval ? 1 : std::clamp(options.minutes / 120 + 2, 2, 4);
    m_entries = makeEntries(options.cars, options.classes, drivers, m_random);
    for (const Entry &entry : m_entries) {
        const int pace = paceOf(entry, options.oval, m_random);
        std::vector<int> &paces = m_paces.emplace_back(1, pace);
        while (paces.size() < entry.drivers.size())
            paces.push_back(pace + m_random.below(pace / 100));
    }
    openRun(options.runs.front());
}

std::optional<Moment> Simulation::next()
{
    if (m_pause == 0) {
        if (const std::optional<Moment> moment = m_running->next()) {
            m_clock = moment->clock;
            return moment;
        }
        if (m_runs.size() == m_options.runs.size())
            return {};
        // Falls through, so this call already spends the first second: 59 heartbeats follow, and
        // the 60th call opens the run.
        m_pause = PauseBetweenRuns;
    }
    m_clock += 1000;
    if (--m_pause == 0) {
        openRun(m_options.runs[m_runs.size()]);
        return m_running->next();
    }
    // Until the next run opens, run() still returns the finished one.
    return Moment{Moment::Second, m_clock};
}

void Simulation::openRun(RunKind kind)
{
    const bool race = kind == RunKind::Race;
    auto run = std::make_unique<RunRecord>();
    run->number = int(m_runs.size()) + 1;
    run->kind = kind;
    run->title = race ? u"Race"_s : kind == RunKind::Practice ? u"Practice 1"_s : u"Qualifying"_s;
    run->track = makeTrack(m_options.oval, m_options.lines);
    run->classes = classNames(m_options.oval, m_options.classes);
    run->date = m_options.start.date();
    run->opened = m_clock;
    run->clockStops = m_clockStops;
    run->distance = race ? m_options.laps : 0;
    run->duration = run->distance > 0 ? 0 : minutesOf(kind, m_options) * 60000;
    for (const Entry &entry : m_entries)
        run->cars.push_back({.entry = entry, .driver = m_random.below(int(entry.drivers.size()))});
    // Must precede the push_back: startingOrder() takes the last element of m_runs for the
    // previous run.
    run->order = startingOrder(kind);
    m_runs.push_back(std::move(run));
    const RunPlan plan{m_paces, m_options.cautions, m_options.redFlags};
    // The simulation refers to the record on the heap, which stays in place when m_runs grows.
    m_running = std::make_unique<RunSimulation>(*m_runs.back(), plan, m_clock, m_random.next());
}

/// The grid follows qualifying, or what it would have been; other runs the entry list.
std::vector<int> Simulation::startingOrder(RunKind kind)
{
    if (kind == RunKind::Race && !m_runs.empty())
        return m_runs.back()->order;
    std::vector<int> order(m_entries.size());
    std::iota(order.begin(), order.end(), 0);
    if (kind == RunKind::Race) {
        std::vector<int> times;
        for (const std::vector<int> &paces : m_paces)
            times.push_back(paces.front() + m_random.around(paces.front() / 200));
        // Cars with equal times keep the order of the entry list.
        std::stable_sort(order.begin(), order.end(),
                         [&times](int a, int b) { return times[a] < times[b]; });
    }
    return order;
}

} // namespace feed
