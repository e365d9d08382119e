#include "RunSimulation.h"

namespace feed {

namespace {

constexpr int NearTheLine = 3000;
constexpr int YellowBeforeRed = 25000;
constexpr int ShortestRed = 240000; // all cars have come in by then
constexpr int LongestRed = 1200000;
constexpr int RestartGap = 2500;

} // namespace

/// Spread over the run, with time left to get the field round again.
void RunSimulation::planIncidents()
{
    if (m_run.kind == RunKind::Qualifying)
        return;
    const bool race = m_run.kind == RunKind::Race;
    const int minutes = m_length / 60000;
    const int cautions = m_plan.cautions >= 0 ? m_plan.cautions : 1 + (minutes + 60) / 90;
    const int redFlags = m_plan.redFlags >= 0 ? m_plan.redFlags
        : minutes >= 60                       ? 1 + minutes / 600
                                              : 0;
    const int count = race ? cautions : redFlags;
    for (int i = count; i-- > 0;) {
        const int part = m_length * 8 / 10 / count;
        const int at = m_length / 10 + i * part + m_random.between(part / 10, part / 2);
        // The first caution of a race stays yellow when there is another one. Every other one
        // behind the red flags is short.
        const bool isRed = !race || redFlags >= count || (i > 0 && i <= redFlags);
        const bool isShort = i > redFlags && (i - redFlags) % 2 == 1;
        m_incidents.push_back({at,
                               isRed         ? Trouble::Barrier
                                   : isShort ? Trouble::Debris
                                             : Trouble::Wreck});
    }
}

/// Once a second; true when the flag changed.
bool RunSimulation::controlRace()
{
    const bool race = m_run.kind == RunKind::Race;
    const int elapsed = m_run.elapsed(m_clock);
    const int since = int(m_clock - m_flagSince);
    const bool timeIsUp = m_run.duration > 0 && elapsed >= m_run.duration;
    const bool over = race ? everybodyStands() : timeIsUp; // a race with a winner ends with him
    const bool incident = !m_incidents.empty() && elapsed >= m_incidents.back().at;
    switch (m_run.flag()) {
    case Flag::None:
        return (race ? m_clock > m_gridEmpty && headReachesLine() : m_clock >= m_firstMove)
            && raise(Flag::Green);
    case Flag::Green:
        if (over)
            return raise(Flag::Checkered);
        if (!incident)
            return false;
        m_trouble = m_incidents.back().trouble;
        m_incidents.pop_back();
        return raise(race ? Flag::Yellow : Flag::Red);
    case Flag::Yellow:
        if (over)
            return raise(Flag::Checkered);
        if (m_trouble == Trouble::Debris)
            return since > m_pace / 2 && raise(Flag::Green);
        if (m_trouble == Trouble::Barrier)
            return since >= YellowBeforeRed && raise(Flag::Red);
        return since > 3 * m_pace && headReachesLine() && raise(Flag::Green);
    case Flag::Red:
        if (timeIsUp)
            return raise(Flag::Checkered);
        if (!everybodyStands())
            return false;
        if (m_run.clockStops && m_run.stoppedAt < 0)
            m_book.stopClock(m_clock);
        m_trouble = Trouble::Wreck; // the safety car leads the field out again
        return since >= lengthOfRed() && raise(race ? Flag::Yellow : Flag::Green);
    case Flag::Checkered:
        return ((since > 10000 && everybodyStands()) || since > 5 * m_pace) && raise(Flag::Cold);
    case Flag::Cold:
        return false;
    }
    return false;
}

/// Twenty minutes, less in a short run.
int RunSimulation::lengthOfRed() const
{
    return std::clamp(m_length / 6, ShortestRed, LongestRed);
}

/// The field takes the flag as soon as it is out; always true.
bool RunSimulation::raise(Flag flag)
{
    const Flag before = m_run.flag();
    m_book.setFlag(flag, m_clock);
    m_flagSince = m_clock;
    if (before == Flag::Red && flag != Flag::Checkered)
        releaseCars();
    else if (flag == Flag::Yellow)
        beginCaution();
    if (flag == Flag::Red || (flag == Flag::Checkered && m_run.kind != RunKind::Race))
        holdCars();
    return true;
}

/// The safety car picks up the leader. Mostly a car stands beside the track.
void RunSimulation::beginCaution()
{
    if (m_trouble == Trouble::Debris)
        return;
    const auto onTrack = [this](int car) {
        return m_cars[car].at != Never && !m_run.track.inPitLane(m_cars[car].line);
    };
    const auto head = std::find_if(m_run.order.begin(), m_run.order.end(), onTrack);
    m_head = head == m_run.order.end() ? -1 : *head;
    const int victim =
        m_run.order[m_random.between(int(m_run.order.size()) / 3, int(m_run.order.size()) - 1)];
    const auto lost =
        std::count_if(m_cars.begin(), m_cars.end(), [](const Mover &mover) { return mover.out; });
    if (victim != m_head && onTrack(victim) && lost < int(m_cars.size()) / 10
        && m_random.chance(600)) {
        m_cars[victim].at = Never;
        m_cars[victim].out = true;
    }
}

void RunSimulation::holdCars()
{
    for (Mover &mover : m_cars) {
        if (mover.line == m_run.track.pitOut())
            mover.at = Never;
    }
}

/// Out of the pit lane again in the order of the race.
void RunSimulation::releaseCars()
{
    m_head = -1;
    qint64 at = m_clock + 5000;
    for (const int car : m_run.order) {
        if (m_cars[car].out || m_cars[car].line != m_run.track.pitOut())
            continue;
        if (m_head < 0)
            m_head = car;
        m_cars[car].at = freeMoment(car, m_cars[car].line, at + m_random.below(RestartGap / 4));
        at += RestartGap;
    }
}

bool RunSimulation::headReachesLine() const
{
    return m_head >= 0 && m_cars[m_head].line == 0 && m_cars[m_head].at - m_clock <= NearTheLine;
}

bool RunSimulation::everybodyStands() const
{
    return std::all_of(m_cars.begin(), m_cars.end(),
                       [](const Mover &mover) { return mover.at == Never; });
}

} // namespace feed
