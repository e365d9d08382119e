#pragma once

#include "RunSimulation.h"

#include <QByteArrayList>
#include <QDateTime>

#include <memory>

namespace feed {

struct EventOptions
{
    quint64 seed = 1;
    std::vector<RunKind> runs{RunKind::Practice, RunKind::Qualifying, RunKind::Race};
    bool oval = false;
    int lines = 20; // time lines of the track
    int cars = 30;
    int classes = 3;
    int minutes = 30; // of the race, or of the only run; practice and qualifying are shorter
    int laps = 0; // of the race, which then ends by distance
    int cautions = -1; // of the race; -1: as the length suggests
    int redFlags = -1; // cautions that turn red; red flags of a practice
    QDateTime start{QDate(2025, 6, 14), QTime(10, 0)};
    QByteArrayList without; // records that the server never sends, by their letters: L, T
};

/// A race weekend: everything that its timing system notices, in order of time, and the record of
/// each run. Equal options give the same event.
class Simulation
{
public:
    explicit Simulation(const EventOptions &options, bool clockStops = false);

    /// Nothing any more after the last run.
    std::optional<Moment> next();
    /// The run that the last moment belongs to.
    const RunRecord &run() const { return *m_runs.back(); }
    /// Those that began so far.
    const std::vector<std::unique_ptr<RunRecord>> &runs() const { return m_runs; }

private:
    void openRun(RunKind kind);
    std::vector<int> startingOrder(RunKind kind);

    EventOptions m_options;
    bool m_clockStops;
    Random m_random;
    std::vector<Entry> m_entries;
    std::vector<std::vector<int>> m_paces; // by car and driver
    std::vector<std::unique_ptr<RunRecord>> m_runs;
    std::unique_ptr<RunSimulation> m_running;
    qint64 m_clock;
    int m_pause = 0; // seconds until the next run opens
};

} // namespace feed
