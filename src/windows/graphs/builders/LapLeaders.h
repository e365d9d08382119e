#pragma once

#include "Model.h"

#include <map>

/// Lap by lap the car that completed it first, as the lap chart has it. Found once for a chart,
/// since every point of every car asks.
class LapLeaders
{
public:
    explicit LapLeaders(int classIndex = -1); ///< none: of all cars

    int lastLap() const { return int(m_leaders.size()) - 1; }
    const TCompetitorInfo *car(qint64 lap) const; ///< null when the lap has no leader
    const TLapTimes *lap(qint64 number) const; ///< the leader's own
    /// The last lap that the leaders had completed at a time when somebody completed this one.
    int lapAt(qint64 elapsed, int lap) const;

private:
    std::vector<const TCompetitorInfo *> m_leaders;
    std::vector<qint64> m_times; ///< never falling; a lap without a leader has that of the next
};

/// Of each class, when somebody first asks.
class ClassLapLeaders
{
public:
    const LapLeaders &of(int classIndex)
    {
        return m_known.try_emplace(classIndex, classIndex).first->second;
    }

private:
    std::map<int, LapLeaders> m_known;
};
