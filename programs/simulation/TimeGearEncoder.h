#pragma once

#include "Encoder.h"

namespace feed {

/// The TimeGear format. The reasons for the order of the records stand beside them in the source.
class TimeGearEncoder : public Encoder
{
public:
    QByteArray encode(const Moment &moment, const RunRecord &run) override;
    QByteArray state(const RunRecord &run, qint64 clock) const override;
    bool stopsClock() const override { return true; }

private:
    void description(QByteArray &out, const RunRecord &run, qint64 clock) const;
    void second(QByteArray &out, const RunRecord &run, qint64 clock) const;
    void flag(QByteArray &out, const RunRecord &run, qint64 clock) const;
    void crossing(QByteArray &out, const RunRecord &run, const Moment &moment);
    void completedLap(QByteArray &out, const RunRecord &run, int car, char16_t kind) const;

    std::vector<int> m_startPositions; ///< by car
    std::vector<int> m_positions; ///< as the receivers know them
    int m_leader = -1;
    int m_leadChanges = 0;
};

} // namespace feed
