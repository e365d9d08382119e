/*
 * Plays a run as a series of moments on a millisecond clock. Each car has a next line and the time
 * it gets there; next() takes the earliest arrival, or the full second when that is due first, and
 * arrive() books the crossing before moveOn() sets the car's next line and time. Decisions on
 * flags, stops and pace read the run record as booked so far. Call next() until it returns
 * nothing. The order of random draws shapes the run, so a moved draw changes what a seed gives.
 */
#include "RunSimulation.h"

namespace feed {

namespace {

constexpr int WaitBeforeStart = 30000;
constexpr int GridGap = 1500;
constexpr int PitTurn = 1300; // from the track to the pit lane's first line, and back

/// The lane at 60 km/h.
int laneTime(int inches)
{
    // An inch takes about 1.52 ms at that speed, taken as 1.5: 10000 inches give 15000 ms.
    return inches * 3 / 2;
}

} // namespace

RunSimulation::RunSimulation(RunRecord &run, RunPlan plan, qint64 clock, quint64 seed)
    : m_run(run),
      m_plan(std::move(plan)),
      m_book(run),
      m_random(seed),
      m_cars(run.cars.size()),
      m_lastAt(run.track.lines.size(), 0),
      m_clock(clock),
      m_second(clock + 1000),
      m_flagSince(clock),
      m_firstMove(clock + WaitBeforeStart)
{
    m_pace = m_plan.paces.front().front();
    for (const std::vector<int> &car : m_plan.paces)
        m_pace = std::min(m_pace, car.front());
    // Needs the pace, and must be set before incidents and cars are planned from it. A race of 50
    // laps at 40000 ms counts as 2000000 ms.
    m_length = run.duration > 0 ? run.duration : run.distance * m_pace;
    planIncidents();
    if (run.kind == RunKind::Race)
        lineUp();
    else
        sendOut();
}

/// The grid stands behind the control line; the formation lap begins with crossing it.
void RunSimulation::lineUp()
{
    m_head = m_run.order.front();
    for (int place = 0; place < int(m_run.order.size()); ++place) {
        Mover &mover = m_cars[m_run.order[place]];
        mover.at = m_firstMove + place * GridGap + m_random.below(GridGap / 2);
        // Ends as the departure of the last car, since the gap of 1500 ms outweighs a random part
        // below 750. The green flag waits until this has passed.
        m_gridEmpty = mover.at;
        mover.lapsToStop = runLength();
        if (m_random.chance(100))
            mover.retireAt = m_random.between(m_length / 10, m_length * 9 / 10);
    }
}

/// Practice from the pit lane, one after the other in qualifying on an oval.
void RunSimulation::sendOut()
{
    const bool single = m_run.kind == RunKind::Qualifying && m_run.track.oval;
    // Spaces the single runs so that the last car still has about seven laps of time. With 3600000
    // ms, a pace of 30000 and 30 cars, one leaves every 113000 ms.
    const int interval = std::max(2000, (m_length - 7 * m_pace) / int(m_cars.size()));
    for (int i = 0; i < int(m_cars.size()); ++i) {
        m_cars[i].line = m_run.track.pitOut();
        m_cars[i].at = m_firstMove
            + (single ? 5000 + i * interval : m_random.between(5000, 5000 + m_length / 8));
        m_cars[i].lapsToStop = runLength();
    }
}

std::optional<Moment> RunSimulation::next()
{
    if (!m_opened) {
        m_opened = true;
        return Moment{Moment::RunOpened, m_clock};
    }
    if (m_run.flag() == Flag::Cold)
        return {};
    // The second was reported under the old flag; the decision follows on the next call, with the
    // clock unchanged.
    if (m_controlDue) {
        m_controlDue = false;
        if (controlRace())
            return Moment{Moment::FlagChanged, m_clock};
    }
    const auto first = std::min_element(m_cars.begin(), m_cars.end(),
                                        [](const Mover &a, const Mover &b) { return a.at < b.at; });
    // A second goes before an arrival in the same millisecond, and seconds go on while all cars
    // stand, so that controlRace() can still end the run.
    if (first->at >= m_second) {
        m_clock = m_second;
        m_second += 1000;
        m_controlDue = true;
        return Moment{Moment::Second, m_clock};
    }
    m_clock = first->at;
    return arrive(int(first - m_cars.begin()));
}

/// What the timing system learns of an arrival: a flag or a driver comes before the crossing.
Moment RunSimulation::arrive(int car)
{
    Mover &mover = m_cars[car];
    // The car isn't moved on here or at a driver change, so it stays the earliest. The next call
    // meets it again at the same clock and then books the crossing.
    if (takesCheckered(car)) {
        raise(Flag::Checkered);
        return {Moment::FlagChanged, m_clock, car};
    }
    if (mover.line == m_run.track.pitOut() && mover.nextDriver >= 0) {
        m_book.changeDriver(car, std::exchange(mover.nextDriver, -1));
        return {Moment::DriverChanged, m_clock, car};
    }
    const int line = mover.line;
    const bool seen = !isOverlooked(car);
    const Passing passing = m_book.cross(car, line, m_clock, seen);
    if (passing == Passing::Lap) {
        --mover.lapsToStop;
        ++mover.lapsSinceStop;
    }
    moveOn(car);
    return {Moment::Crossing, m_clock, car, line, passing, seen};
}

/// In the crowd of a race the transponder isn't read now and then.
bool RunSimulation::isOverlooked(int car)
{
    return m_run.kind == RunKind::Race && m_run.flag() == Flag::Green && m_cars[car].line == 0
        && m_run.cars[car].laps > 0 && m_random.chance(3);
}

/// The race ends with the first car that completes a leading lap after its time or distance.
bool RunSimulation::takesCheckered(int car) const
{
    const Car &record = m_run.cars[car];
    if (m_run.kind != RunKind::Race || m_run.start < 0 || m_run.flag() == Flag::Checkered
        || !m_run.track.endsLap(m_cars[car].line) || record.lapList.size() < 2)
        return false;
    // This crossing isn't booked yet, hence the one more. By time, with the leader at 49 laps, a
    // car completing its 49th doesn't end the race, but one completing its 50th does.
    const int laps = record.laps + 1;
    return m_run.distance > 0
        ? laps >= m_run.distance
        : m_run.elapsed(m_clock) >= m_run.duration && laps > m_run.cars[m_run.order.front()].laps;
}

void RunSimulation::moveOn(int car)
{
    const Track &track = m_run.track;
    Mover &mover = m_cars[car];
    const int line = mover.line;
    if (line == track.pitIn()) {
        mover.line = track.pitControl();
        mover.at = m_clock + laneTime(track.length - track.lines[line].distance);
    } else if (line == track.pitControl()) {
        mover.line = track.pitOut();
        stopInPits(car);
    } else if (line == track.pitOut()) {
        mover.line = track.rejoin;
        mover.at = m_clock + PitTurn + m_random.below(300);
    } else if (line == track.lastLine() && comesIn(car)) {
        mover.line = track.pitIn();
        mover.at = m_clock + PitTurn + m_random.below(300);
        // The lead passes to the next car that crosses the last line and stays out.
        if (m_head == car)
            m_head = -1;
    } else {
        if (line == track.lastLine() && m_head < 0)
            m_head = car;
        mover.line = line == track.lastLine() ? 0 : line + 1;
        mover.at = reach(car, line, mover.line);
    }
    // A standing car must keep Never: others may stand at the same value, and freeMoment() would
    // count on from it.
    if (mover.at != Never)
        mover.at = freeMoment(car, mover.line, mover.at);
}

bool RunSimulation::comesIn(int car)
{
    const Mover &mover = m_cars[car];
    if (m_run.start < 0)
        return false;
    if (m_run.cars[car].finished || m_run.flag() == Flag::Red)
        return true;
    if (m_run.kind != RunKind::Race)
        return mover.lapsToStop <= 0;
    const int elapsed = m_run.elapsed(m_clock);
    const int left = m_run.distance > 0 ? m_run.lapsToGo() * m_pace : m_run.duration - elapsed;
    if (left < 3 * m_pace || m_run.flag() == Flag::Checkered)
        return false;
    // Under yellow an early stop pays once more than half the stint is done: 16 laps driven with
    // 14 to go will do, 15 with 15 will not.
    const bool worthwhile = m_run.flag() == Flag::Yellow && mover.lapsSinceStop > mover.lapsToStop;
    return mover.lapsToStop <= 0 || elapsed > mover.retireAt
        || (worthwhile && m_random.chance(700));
}

/// Settles when a car leaves its box, if ever.
void RunSimulation::stopInPits(int car)
{
    Mover &mover = m_cars[car];
    const Car &record = m_run.cars[car];
    const bool race = m_run.kind == RunKind::Race;
    const bool singleRun = m_run.kind == RunKind::Qualifying && m_run.track.oval;
    mover.at = Never;
    mover.out = record.finished || singleRun
        || (race ? m_run.elapsed(m_clock) > mover.retireAt : m_run.flag() == Flag::Checkered);
    // Under red the car keeps its driver and stint, and waits at Never for releaseCars().
    if (mover.out || m_run.flag() == Flag::Red)
        return;
    const int drivers = int(record.entry.drivers.size());
    // The offset is never a multiple of the number of drivers, so another one takes over: index 2
    // of 3 plus 2 gives 1. The change is booked at the pit-out line.
    if (drivers > 1 && m_random.chance(650))
        mover.nextDriver = (record.driver + m_random.between(1, drivers - 1)) % drivers;
    mover.lapsToStop = runLength();
    mover.lapsSinceStop = 0;
    const int stop = !race ? m_random.between(m_length / 40, m_length / 10)
        : m_run.track.oval ? m_random.between(9000, 20000)
                           : m_random.between(28000, 75000);
    mover.at = m_clock + laneTime(m_run.track.lines[m_run.track.pitOut()].distance) + stop;
}

/// Laps until the next stop.
int RunSimulation::runLength()
{
    if (m_run.kind == RunKind::Qualifying)
        return m_run.track.oval ? 4 : m_random.between(3, 6);
    const int laps = m_length / m_pace;
    if (m_run.kind == RunKind::Practice)
        return std::clamp(m_random.between(laps / 8, laps / 3), 2, 15);
    const int tank = m_run.track.oval ? 1500000 : 3000000;
    // A stint is a tank or a third of the race, whichever is shorter. On an oval, 7200000 ms at a
    // pace of 40000 gives 37 laps, which the random factor turns into 31 to 37.
    return std::max(2, std::min(m_length / 3, tank) / m_pace * m_random.between(850, 1000) / 1000);
}

int RunSimulation::lapTime(int car)
{
    const Mover &mover = m_cars[car];
    const Car &record = m_run.cars[car];
    const int pace = m_plan.paces[car][record.driver];
    const Flag flag = m_run.flag();
    if (record.finished || flag == Flag::Red)
        return pace * 3 / 2;
    if (flag == Flag::Yellow || flag == Flag::None) {
        // The leader is held slower than the rest so that the field closes up: at a pace of 40000,
        // 72000 ms against 52000. For debris nobody is held back.
        const bool leads = car == m_head && m_trouble != Trouble::Debris;
        return leads ? m_pace * 9 / 5 : pace * 13 / 10;
    }
    // At a pace of 40000 each lap since the stop costs 8 ms, up to 320 after 40 laps.
    const int wear = pace / 5000 * std::min(mover.lapsSinceStop, 40);
    return pace + wear + onColdTyres(record, pace) + m_random.around(pace / 100);
}

/// What they cost: a fifth on the way out of the pits, and a few hundredths on the lap after it.
int RunSimulation::onColdTyres(const Car &car, int pace) const
{
    // Counts back from the lap under way, which is 0; the size is checked first because early on
    // there is no lap before it.
    const auto beganInPits = [&](size_t lapsAgo) {
        return car.lapList.size() > lapsAgo
            && car.lapList.rbegin()[lapsAgo].crossings[m_run.track.pitOut()] >= 0;
    };
    return beganInPits(0) ? pace / 5 : beganInPits(1) ? pace / 33 : 0;
}

/// When the car arrives at the next line on the track, the cars ahead considered.
qint64 RunSimulation::reach(int car, int from, int to)
{
    // Shares are millionths of a lap: 250000 of 40000 ms is 10000 ms. The product, 10000000000
    // here, needs 64 bits.
    qint64 at = m_clock + qint64(lapTime(car)) * m_run.track.shares[from] / 1000000;
    const Flag flag = m_run.flag();
    if (m_run.cars[car].finished || flag == Flag::Red)
        return at;
    qint64 &lastAt = m_lastAt[to];
    if (flag == Flag::Yellow || flag == Flag::None) {
        at = std::max(at, lastAt + m_random.between(600, 1000));
    } else {
        if (m_random.chance(4))
            at += m_random.between(200, 2500); // a mistake
        // How far the car would get ahead of the latest arrival at that line. In a close fight it
        // gets by with a chance that grows with the gain, 35 % at 100 ms, or else falls in 150 to
        // 500 ms behind.
        const qint64 gained = lastAt - at;
        if (gained > -150 && gained < 300 && !m_random.chance(250 + int(gained)))
            at = lastAt + m_random.between(150, 500);
    }
    lastAt = std::max(lastAt, at);
    return at;
}

/// No two cars arrive anywhere in the same millisecond, and no two have the same best lap, so that
/// every order is certain.
qint64 RunSimulation::freeMoment(int car, int line, qint64 at) const
{
    const Car &record = m_run.cars[car];
    // Lap times are compared just where the car completes a lap at the control line; -1 turns that
    // off.
    const int lapStart =
        line == 0 && m_run.start >= 0 && record.lapList.size() > 1 ? m_run.lastPassing(record) : -1;
    const auto taken = [&](int other) {
        const Car &rival = m_run.cars[other];
        return other != car
            && (m_cars[other].at == at
                || (lapStart >= 0 && rival.bestLap > 0
                    && rival.lapList[rival.bestLap].time == m_run.elapsed(at) - lapStart));
    };
    for (int other = 0; other < int(m_cars.size()); ++other) {
        if (taken(other)) {
            ++at;
            // Starts over, as the later time may clash with a car already checked: if 5000 is
            // taken by car 3 and 5001 by car 0, the result is 5002.
            other = -1;
        }
    }
    return at;
}

} // namespace feed
