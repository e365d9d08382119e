#pragma once

#include <QtGlobal>

#include <algorithm>
#include <vector>

/// For who keeps something about every lap of every car: the few laps that are worth another look.
class LapWatch
{
public:
    /// Sections and the status of a lap may come while the car is on its next ones.
    static constexpr int UnsettledLaps = 2;

    /// Begins a refresh. False when the windows show another session than at the last one, live
    /// or replayed: nothing that was kept holds then.
    bool look();

    /// Whether one of a car's laps below `count` differs from what was kept at the last refresh.
    template <class Differs>
    bool anyLap(int count, Differs differs) const
    {
        for (int lap = std::max(0, count - UnsettledLaps); lap < count; ++lap) {
            if (differs(lap))
                return true;
        }
        return std::ranges::any_of(m_changed, [&](int lap) { return lap < count && differs(lap); });
    }

private:
    std::vector<int> m_changed; ///< of any car
    qint64 m_revision = 0;
    bool m_wasReplayed = false;
};
