#include "Model.h"
#include "ResultsWriters.h"

namespace {

/// Speed times time over this distance.
double factor(double miles, const TSessionInfo &session)
{
    return miles * 3'600'000 * std::max(1, session.TimeUnitFactor)
        * (session.MetricUnits ? 1.609344 : 1);
}

} // namespace

QString speedText(qint64 time, double miles, const TSessionInfo &session, int digits)
{
    return time > 0
        ? QString::number(factor(miles, session) / double(time), 'f', std::min(3, digits))
        : QString();
}

QString speedDifference(qint64 time, qint64 reference, double miles, const TSessionInfo &session,
                        int digits)
{
    if (time <= 0 || reference <= 0)
        return {};
    const double difference = 1 / double(time) - 1 / double(reference);
    return QString::number(factor(miles, session) * difference, 'f', std::min(3, digits));
}
