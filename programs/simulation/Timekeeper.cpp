/*
 * Turns line crossings, flags and driver changes into laps, stints, pit stops and running orders,
 * all kept in the one RunRecord it refers to. The back of a car's lapList is its current lap, and
 * entry 0 is what it drives before its first control line, so an index is a lap number. Crossings
 * have to come in order of time, because race places depend on who completes a lap count first.
 */
#include "Timekeeper.h"

namespace feed {

namespace {

/// Moves a car ahead of those that it now beats; the others keep their order.
template <typename Beats>
void moveUp(std::vector<int> &order, int car, Beats beats)
{
    auto place = std::find(order.begin(), order.end(), car);
    for (; place != order.begin() && beats(*std::prev(place)); --place)
        std::iter_swap(place, std::prev(place));
}

} // namespace

Timekeeper::Timekeeper(RunRecord &run) : m_run(run)
{
    run.bestOrder = run.order;
    for (Car &car : run.cars)
        startLap(car);
    numberPlaces();
}

void Timekeeper::setFlag(Flag flag, qint64 clock)
{
    // A stopped clock starts again here; the standstill is booked on the last flag and on the run
    // before elapsed() is asked.
    if (m_run.stoppedAt >= 0) {
        m_run.flags.back().stood = int(clock - m_run.stoppedAt);
        m_run.stood += m_run.flags.back().stood;
        m_run.stoppedAt = -1;
    }
    // Flag moments are cut to whole seconds: 83,456 becomes 83,000.
    const int second = m_run.elapsed(clock) / 1000 * 1000;
    if (m_run.start < 0) {
        m_run.start = clock;
        if (m_run.kind == RunKind::Race) {
            for (Car &car : m_run.cars)
                car.stints.push_back({car.driver, 1, 0});
        }
    } else {
        m_run.flags.back().end = second;
    }
    m_run.flags.push_back({flag, second});
}

Passing Timekeeper::cross(int index, int line, qint64 clock, bool seen)
{
    if (m_run.start < 0)
        return Passing::None;
    Car &car = m_run.cars[index];
    const int elapsed = m_run.elapsed(clock);
    Passing passing = Passing::None;
    if (m_run.track.endsLap(line) && !car.finished) {
        passing = car.lapList.size() > 1 ? Passing::Lap : Passing::Start;
        if (passing == Passing::Lap)
            completeLap(index, m_run.track.inPitLane(line), elapsed);
        if (m_run.flag() == Flag::Checkered) {
            car.finished = true;
            closeStint(car, elapsed);
        }
        startLap(car);
    }
    if (!car.finished)
        passPitLane(car, line, elapsed);
    // This comes after startLap, so a control line's crossing is stored as the start of the new
    // lap.
    if (seen)
        car.lapList.back().crossings[line] = elapsed;
    return passing;
}

void Timekeeper::startLap(Car &car)
{
    car.lapList.emplace_back().crossings.assign(m_run.track.lines.size(), -1);
}

void Timekeeper::completeLap(int index, bool inPitLane, int elapsed)
{
    Car &car = m_run.cars[index];
    // The first lap of a race counts from the green flag, not from the control line: completed at
    // 84,000, it took 84,000.
    const bool fromGreen = m_run.kind == RunKind::Race && car.laps == 0;
    Lap &lap = car.lapList.back();
    lap.time = elapsed - (fromGreen ? 0 : m_run.lastPassing(car));
    lap.elapsed = elapsed;
    lap.flag = m_run.flag();
    lap.inPitLane = inPitLane;
    lap.driver = car.driver;
    ++car.laps;

    // A car without a best lap counts as the slowest; on equal times the earlier holder stays
    // ahead.
    const auto timeOf = [this](int other) {
        const Car &car = m_run.cars[other];
        return car.bestLap > 0 ? car.lapList[car.bestLap].time : std::numeric_limits<int>::max();
    };
    if (updateBest(car))
        moveUp(m_run.bestOrder, index, [&](int other) { return lap.time < timeOf(other); });
    // Only cars with fewer laps are passed, so the second car to complete lap 5 stays behind the
    // first.
    if (m_run.kind == RunKind::Race)
        moveUp(m_run.order, index, [&](int other) { return car.laps > m_run.cars[other].laps; });
    else
        m_run.order = m_run.bestOrder;
    numberPlaces();
    lap.position = car.position;
}

void Timekeeper::numberPlaces()
{
    for (int i = 0; i < int(m_run.cars.size()); ++i) {
        m_run.cars[m_run.order[i]].position = i + 1;
        m_run.cars[m_run.bestOrder[i]].bestPosition = i + 1;
    }
}

/// Takes the lap just completed into the car's two best; true when it is the best.
bool Timekeeper::updateBest(Car &car)
{
    const auto beats = [&car](int other) {
        return other == 0 || car.lapList[car.laps].time < car.lapList[other].time;
    };
    if (beats(car.bestLap)) {
        // With laps 2 and 3 as best and second best, a faster lap 4 makes them 4 and 2.
        car.secondBestLap = car.bestLap;
        car.bestLap = car.laps;
        return true;
    }
    if (beats(car.secondBestLap))
        car.secondBestLap = car.laps;
    return false;
}

void Timekeeper::passPitLane(Car &car, int line, int elapsed)
{
    if (line == m_run.track.pitIn()) {
        if (m_run.flag() != Flag::Checkered) // that is the way home
            car.pitStops.push_back({int(car.lapList.size()) - 1, elapsed, -1, m_run.flag()});
        closeStint(car, elapsed);
    } else if (line == m_run.track.pitOut()) {
        if (!car.pitStops.empty() && car.pitStops.back().out < 0)
            car.pitStops.back().out = elapsed;
        // Pit control has begun a lap in between: a stop on lap 10 leads to a stint from lap 11.
        car.stints.push_back({car.driver, int(car.lapList.size()) - 1, elapsed});
    }
}

void Timekeeper::closeStint(Car &car, int elapsed)
{
    // A stint closed at pit-in keeps that end when the car then finishes at pit control.
    if (car.stints.empty() || car.stints.back().end >= 0)
        return;
    car.stints.back().end = elapsed;
    car.stints.back().endLap = int(car.lapList.size()) - 1;
}

int RunRecord::sectionTime(const Car &car, int lap, const Section &section) const
{
    const auto crossing = [&car](int number, int line) {
        return number < int(car.lapList.size()) ? car.lapList[number].crossings[line] : -1;
    };
    const int start = crossing(lap, section.start);
    // The crossing that ends the last sector of lap 5 is stored in lap 6; until it is there, the
    // result is -1.
    const int end = crossing(track.endsInNextLap(section) ? lap + 1 : lap, section.end);
    return start >= 0 && end >= 0 ? end - start : -1;
}

} // namespace feed
