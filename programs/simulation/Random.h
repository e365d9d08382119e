#pragma once

#include <QtGlobal>

namespace feed {

/// A small generator that works on integers only: a seed gives the same numbers on every machine.
class Random
{
public:
    explicit Random(quint64 seed) : m_state(seed) {}

    quint64 next()
    {
        quint64 bits = m_state += 0x9E3779B97F4A7C15u;
        bits = (bits ^ (bits >> 30)) * 0xBF58476D1CE4E5B9u;
        bits = (bits ^ (bits >> 27)) * 0x94D049BB133111EBu;
        return bits ^ (bits >> 31);
    }
    /// 0 to bound - 1.
    int below(int bound) { return int((next() >> 32) * quint64(bound) >> 32); }
    int between(int low, int high) { return low + below(high - low + 1); }
    bool chance(int perMille) { return below(1000) < perMille; }
    /// -spread to spread, mostly near 0.
    int around(int spread)
    {
        return (between(-spread, spread) + between(-spread, spread) + between(-spread, spread)) / 3;
    }

private:
    quint64 m_state;
};

} // namespace feed
