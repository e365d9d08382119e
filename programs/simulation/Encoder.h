#pragma once

#include "RunSimulation.h"

#include <QByteArray>

namespace feed {

/// Puts what the timing system notices into the records of one feed format.
class Encoder
{
public:
    virtual ~Encoder() = default;

    /// The records sent at this moment, for which the run must stand as it did then.
    virtual QByteArray encode(const Moment &moment, const RunRecord &run) = 0;
    /// What a receiver needs that connects in the middle of a run.
    virtual QByteArray state(const RunRecord &run, qint64 clock) const = 0;
    /// Systems of this format stop the race clock while the field stands under red.
    virtual bool stopsClock() const { return false; }
};

} // namespace feed
