#pragma once

#include "Track.h"

#include <QDate>

namespace feed {

enum class Flag : char {
    None = 'U',
    Green = 'G',
    Yellow = 'Y',
    Red = 'R',
    Checkered = 'K',
    Cold = 'C' // the run is over
};

enum class RunKind : char { Practice = 'P', Qualifying = 'Q', Race = 'R' };

struct Driver
{
    QString firstName;
    QString lastName;

    QString name() const { return firstName + u' ' + lastName; }
};

struct Entry
{
    QString number;
    int transponder;
    int carClass; // index into RunRecord::classes
    QString make;
    QString team;
    std::vector<Driver> drivers;
};

/// Times are milliseconds on the race clock, which starts at the green flag. -1: there is none.
struct Lap
{
    int time = -1; // lap 1 of a race counts from the green flag, any other from the line
    int elapsed = -1; // at its end
    int position = 0; // at its end
    Flag flag = Flag::None; // at its end
    bool inPitLane = false; // it ended at the pit control line
    int driver = 0;
    /// By index of the time line, -1 where the car wasn't seen. The crossing of a control line
    /// stands in the lap that it starts.
    std::vector<int> crossings;
};

struct PitStop
{
    int lap; // that led into the pit lane
    int in; // crossing of the pit-in line
    int out = -1; // crossing of the pit-out line
    Flag flag; // at the pit-in line
};

struct Stint
{
    int driver;
    int startLap;
    int start;
    int endLap = -1;
    int end = -1;
};

struct Car
{
    Entry entry;
    int driver = 0; // now at the wheel
    int position = 0; // in races by laps and time, else by best lap
    int bestPosition = 0; // by best lap
    int laps = 0; // completed
    int bestLap = 0; // number of the best lap, 0 none
    int secondBestLap = 0;
    bool finished = false; // took the checkered flag
    /// By number, with the lap under way; 0 is the way to the first crossing of the control line.
    std::vector<Lap> lapList;
    std::vector<PitStop> pitStops;
    std::vector<Stint> stints;

    /// When it last completed a lap, 0 before.
    int elapsed() const { return laps > 0 ? lapList[laps].elapsed : 0; }
};

struct FlagPeriod
{
    Flag flag;
    int start; // whole seconds: the timing system reports flags with its clock
    int end = -1;
    int stood = 0; // how long the race clock did
};

/// One run as it stands, and in the end the truth that a program's tables are compared with.
struct RunRecord
{
    int number = 0;
    RunKind kind = RunKind::Practice;
    QString title;
    Track track;
    std::vector<QString> classes;
    QDate date; // the clock counts from its midnight
    qint64 opened = 0; // when the timing system loaded it, in milliseconds on the clock
    qint64 start = -1; // of the race clock, in milliseconds on the clock; -1 before the green flag
    bool clockStops = false; // while the field stands under red
    qint64 stoppedAt = -1; // the race clock, -1 while it runs
    int stood = 0; // how long it did in former stops
    int duration = 0; // milliseconds, 0 for a race over a number of laps
    int distance = 0; // laps, 0 for a run by time
    std::vector<Car> cars;
    std::vector<int> order; // indexes of cars by position, the first at 0
    std::vector<int> bestOrder;
    std::vector<FlagPeriod> flags;

    Flag flag() const { return flags.empty() ? Flag::None : flags.back().flag; }
    int elapsed(qint64 clock) const
    {
        return start < 0 ? 0 : int((stoppedAt < 0 ? clock : stoppedAt) - start) - stood;
    }
    /// How long a flag has been out, also while the race clock stood.
    int lengthOf(const FlagPeriod &period, qint64 clock) const
    {
        if (period.end >= 0)
            return period.end - period.start + period.stood;
        return elapsed(clock) - period.start + (stoppedAt < 0 ? 0 : int(clock - stoppedAt));
    }
    int timeUnder(Flag flag, qint64 clock) const
    {
        int time = 0;
        for (const FlagPeriod &period : flags)
            time += period.flag == flag ? lengthOf(period, clock) : 0;
        return time;
    }
    /// How long the race clock had stood when it showed that time.
    int stoodBy(int elapsed) const
    {
        int time = 0;
        for (const FlagPeriod &period : flags)
            time += period.end >= 0 && period.end < elapsed ? period.stood : 0;
        return time;
    }
    /// When the car last came by a control line, -1 before.
    int lastPassing(const Car &car) const
    {
        const std::vector<int> &crossings = car.lapList.back().crossings;
        return car.laps > 0 ? car.elapsed() : std::max(crossings[0], crossings[track.pitControl()]);
    }
    int lapsToGo() const { return std::max(0, distance - cars[order.front()].laps); }
    /// -1 when the car did not pass both of its lines in that lap.
    int sectionTime(const Car &car, int lap, const Section &section) const;
};

} // namespace feed
