#pragma once

#include "CompetitorRecords.h"

/// A lap that a record tells to be over. Lap 0 is the way to the control line after the start.
struct RMonLap
{
    int number;
    qint64 time; ///< 0 = not known
    qint64 elapsed; ///< at its end
    QStringView source; ///< the record
};

inline constexpr qint64 ShortestLap = 1000;

inline bool isLapTime(qint64 time)
{
    constexpr qint64 NoTime = 3'599'999;
    return time > ShortestLap && time != NoTime;
}

/// Whether a passing or race record told of the lap.
inline bool isTold(const TCompetitorInfo &car, int lap)
{
    return lap < 1 || (car.LapList.has(lap) && car.LapList[lap].LapNumber == lap);
}
