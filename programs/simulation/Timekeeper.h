#pragma once

#include "RunRecord.h"

namespace feed {

enum class Passing : char {
    None, // of no control line, or it does not count any more
    Start, // the first of a control line: lap 1 begins
    Lap // a lap is completed
};

/// Keeps the book of a run: what follows from the crossings, the flags and the drivers.
/// Moments are milliseconds on the clock.
class Timekeeper
{
public:
    /// The run has its cars, and their starting order.
    explicit Timekeeper(RunRecord &run);

    /// The race clock goes on with it.
    void setFlag(Flag flag, qint64 clock);
    void stopClock(qint64 clock) { m_run.stoppedAt = clock; }
    /// Who isn't seen at the end of a lap has it counted all the same.
    Passing cross(int car, int line, qint64 clock, bool seen);
    void changeDriver(int car, int driver) { m_run.cars[car].driver = driver; }

private:
    void startLap(Car &car);
    void completeLap(int car, bool inPitLane, int elapsed);
    void numberPlaces();
    bool updateBest(Car &car);
    void passPitLane(Car &car, int line, int elapsed);
    void closeStint(Car &car, int elapsed);

    RunRecord &m_run;
};

} // namespace feed
