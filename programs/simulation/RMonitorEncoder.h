#pragma once

#include "Encoder.h"

namespace feed {

/// The RMonitor format. Where it leaves the sender a choice, the one taken makes all records of one
/// happening say the same to a receiver; the reasons stand beside the records in the source.
class RMonitorEncoder : public Encoder
{
public:
    QByteArray encode(const Moment &moment, const RunRecord &run) override;
    QByteArray state(const RunRecord &run, qint64 clock) const override;

private:
    void crossing(QByteArray &out, const RunRecord &run, const Moment &moment);
    bool placeChanged(const RunRecord &run, int car, bool byBestLap);

    /// What the receivers know of a car.
    struct Sent
    {
        int position = 0;
        int bestPosition = 0;
        int bestLap = 0;
    };
    std::vector<Sent> m_sent;
};

} // namespace feed
