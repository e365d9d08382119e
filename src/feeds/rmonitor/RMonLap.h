#pragma once

#include "CompetitorRecords.h"

/// A lap that a record tells to be over. Lap 0 is the way to the control line after the start.
struct RMonLap
{
    int number;
    qint64 time; ///< 0 = not known
    qint64 elapsed; ///< at its end
};

inline constexpr qint64 ShortestLap = 1000;
/// "00:59:59.999" stands for none.
inline constexpr qint32 NoTime = 3599999;

inline bool isLapTime(qint64 time)
{
    return time > ShortestLap && time != NoTime;
}

/// With an empty lap count and this total time. Penalty laps may leave a car that has a time
/// without laps, but the time stays.
inline bool losesTime(const TCompetitorInfo &car, qint64 elapsed)
{
    const bool hadTime = car.ElapsedTime > 0 && car.ElapsedTime != NoTime;
    return elapsed == NoTime ? hadTime : car.Laps != 0 && elapsed < car.ElapsedTime;
}

/// Of the standings, which a server tells first and without lap times: the car may have stopped
/// long ago, and what is known of the present isn't true of the lap.
inline bool isOfStandings(const TCompetitorInfo &car, const RMonLap &lap)
{
    return lap.time < 1 && lap.number > 1 && car.Laps == 0;
}

/// Whether a passing or race record told of the lap.
inline bool isTold(const TCompetitorInfo &car, int lap)
{
    return lap < 1 || (car.LapList.has(lap) && car.LapList[lap].LapNumber == lap);
}
