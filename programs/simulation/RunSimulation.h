#pragma once

#include "Random.h"
#include "Timekeeper.h"

#include <limits>
#include <optional>

namespace feed {

/// One thing that the timing system notices, in the order in which it does.
struct Moment
{
    enum Kind : char { RunOpened, Second, FlagChanged, DriverChanged, Crossing };

    Kind kind;
    qint64 clock; // milliseconds since the midnight that the run's date names
    int car = -1;
    int line = -1;
    Passing passing = Passing::None;
    bool seen = true; // the transponder was read
};

/// What a run needs beside its record: how fast the cars are and what shall happen to them.
struct RunPlan
{
    /// Lap time on a clear track in milliseconds, by car and driver.
    std::vector<std::vector<int>> paces;
    int cautions = -1; // of a race; -1: as the length suggests
    int redFlags = -1; // cautions that turn red; red flags of a practice
};

/// Moves the cars round the track and waves the flags.
class RunSimulation
{
public:
    RunSimulation(RunRecord &run, RunPlan plan, qint64 clock, quint64 seed);

    /// Nothing any more when the run is over.
    std::optional<Moment> next();

private:
    static constexpr qint64 Never = std::numeric_limits<qint64>::max();

    /// Where a car arrives next, and its plans.
    struct Mover
    {
        int line = 0;
        qint64 at = Never; // while it stands
        int lapsToStop = 0;
        int lapsSinceStop = 0;
        int nextDriver = -1;
        int retireAt = std::numeric_limits<int>::max(); // on the race clock
        bool out = false; // for good
    };
    /// What keeps the cars from racing.
    enum class Trouble : char {
        Debris, // picked up within half a lap
        Wreck, // the field goes round behind the safety car
        Barrier // it is repaired under the red flag
    };
    struct Incident
    {
        int at; // on the race clock
        Trouble trouble;
    };

    // Cars
    void lineUp();
    void sendOut();
    Moment arrive(int car);
    void moveOn(int car);
    bool comesIn(int car);
    void stopInPits(int car);
    int runLength();
    int lapTime(int car);
    int onColdTyres(const Car &car, int pace) const;
    qint64 reach(int car, int from, int to);
    qint64 freeMoment(int car, int line, qint64 at) const;
    bool takesCheckered(int car) const;
    bool isOverlooked(int car);

    // Flags
    void planIncidents();
    bool controlRace();
    int lengthOfRed() const;
    bool raise(Flag flag);
    void beginCaution();
    void holdCars();
    void releaseCars();
    bool headReachesLine() const;
    bool everybodyStands() const;

    RunRecord &m_run;
    RunPlan m_plan;
    Timekeeper m_book;
    Random m_random;
    std::vector<Mover> m_cars;
    std::vector<Incident> m_incidents; // the next one last
    std::vector<qint64> m_lastAt; // by line: when the last car on its way there arrives
    qint64 m_clock;
    qint64 m_second; // of the next heartbeat
    qint64 m_flagSince;
    qint64 m_firstMove;
    qint64 m_gridEmpty = 0; // when the last car begins the formation lap
    int m_pace; // of the fastest class
    int m_length; // of the run in milliseconds, estimated when it goes over laps
    int m_head = -1; // the car behind the safety car
    Trouble m_trouble = Trouble::Wreck; // the latest; the formation lap has a safety car, too
    bool m_opened = false;
    bool m_controlDue = false;
};

} // namespace feed
