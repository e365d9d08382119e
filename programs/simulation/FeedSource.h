#pragma once

#include "Encoder.h"
#include "Simulation.h"

namespace feed {

std::unique_ptr<Encoder> makeEncoder(bool isTimeGear);

/// An event as the lines that the timing system sends.
class FeedSource
{
public:
    explicit FeedSource(const EventOptions &options, std::unique_ptr<Encoder> encoder = {});

    /// The records of the next moment. After the event the heartbeat goes on for ever.
    QByteArray next();
    bool isOver() const { return m_over; }
    /// Of the last moment, in milliseconds.
    qint64 clock() const { return m_clock; }
    /// What a receiver needs that joins now.
    QByteArray state() const { return told(m_encoder->state(m_simulation.run(), m_clock)); }
    const Simulation &simulation() const { return m_simulation; }

private:
    /// Without the records that this server leaves out.
    QByteArray told(const QByteArray &records) const;

    std::unique_ptr<Encoder> m_encoder;
    Simulation m_simulation;
    QByteArrayList m_without;
    qint64 m_clock;
    bool m_over = false;
};

} // namespace feed
