#pragma once

#include "Flags.h"
#include "Model.h"

#include <algorithm>
#include <limits>
#include <vector>

/// When the flag was red so far. All cars stand then, while the clock of the race may run on.
class RedFlags
{
public:
    RedFlags()
    {
        for (int index = 0; index < FlagPeriods.size(); ++index) {
            const bool isLast = index + 1 == FlagPeriods.size();
            if (isFlag(FlagPeriods[index].TrackStatus, u"R"))
                m_periods.emplace_back(FlagPeriods[index].StartTime,
                                       isLast ? std::numeric_limits<qint64>::max()
                                              : FlagPeriods[index + 1].StartTime);
        }
    }
    /// How long it was red between two elapsed times. What is seen while it still is counts as it
    /// was.
    qint64 between(qint64 from, qint64 to) const
    {
        qint64 red = 0;
        for (const auto &[start, end] : m_periods)
            red += end <= to ? std::max<qint64>(0, end - std::max(start, from)) : 0;
        return red;
    }
    /// An elapsed time without the red flags before it.
    qint64 leftOut(qint64 time) const
    {
        qint64 red = 0;
        for (const auto &[start, end] : m_periods)
            red += std::max<qint64>(0, std::min(time, end) - start);
        return time - red;
    }
    /// How long the flag had been red at an elapsed time, 0 = it wasn't.
    qint64 outAt(qint64 time) const
    {
        const auto period = std::ranges::find_if(
            m_periods, [time](const auto &red) { return time > red.first && time < red.second; });
        return period == m_periods.end() ? 0 : time - period->first;
    }

private:
    std::vector<std::pair<qint64, qint64>> m_periods;
};
