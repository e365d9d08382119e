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

FeedSource::FeedSource(const EventOptions &options, std::unique_ptr<Encoder> encoder)
    : m_simulation(options),
      m_encoder(encoder ? std::move(encoder) : std::make_unique<RMonitorEncoder>()),
      m_clock(m_simulation.run().opened)
{
}

QByteArray FeedSource::next()
{
    const std::optional<Moment> moment = m_simulation.next();
    m_over = !moment;
    m_clock = moment ? moment->clock : m_clock + 1000;
    return m_encoder->encode(moment.value_or(Moment{Moment::Second, m_clock}), m_simulation.run());
}

} // namespace feed
