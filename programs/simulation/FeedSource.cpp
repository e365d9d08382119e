/*
 * Steps a simulation from moment to moment and has an encoder turn each into records, less those
 * the options leave out. State for late clients passes through the same filter.
 */
#include "FeedSource.h"

#include "RMonitorEncoder.h"
#include "TimeGearEncoder.h"

namespace feed {

std::unique_ptr<Encoder> makeEncoder(bool isTimeGear)
{
    if (isTimeGear)
        return std::make_unique<TimeGearEncoder>();
    return std::make_unique<RMonitorEncoder>();
}

// The encoder must be initialised first, since the simulation asks it about the clock.
FeedSource::FeedSource(const EventOptions &options, std::unique_ptr<Encoder> encoder)
    : m_encoder(encoder ? std::move(encoder) : std::make_unique<RMonitorEncoder>()),
      m_simulation(options, m_encoder->stopsClock()),
      m_without(options.without),
      m_clock(m_simulation.run().opened)
{
}

QByteArray FeedSource::next()
{
    const std::optional<Moment> moment = m_simulation.next();
    m_over = !moment;
    // Once the event is over, each call moves the clock on by one second.
    m_clock = moment ? moment->clock : m_clock + 1000;
    return told(
        m_encoder->encode(moment.value_or(Moment{Moment::Second, m_clock}), m_simulation.run()));
}

QByteArray FeedSource::told(const QByteArray &records) const
{
    if (m_without.isEmpty())
        return records;
    QByteArray rest;
    for (qsizetype start = 0, end; start < records.size(); start = end) {
        // Each record must end with a line feed: the next one begins behind it.
        end = records.indexOf('\n', start) + 1;
        const auto begin = records.cbegin() + start + 1; // behind the "$"
        // The name ends at the first character that is no capital: "$F,14" gives F.
        const auto letters = std::find_if_not(begin, records.cend(), isupper);
        if (!m_without.contains(QByteArray(begin, letters - begin)))
            rest += records.sliced(start, end - start);
    }
    return rest;
}

} // namespace feed
