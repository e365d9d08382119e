#include "Model.h"
#include "Numbers.h"
#include "ResultsWriters.h"
#include "TimeText.h"

bool isNoTime(qint64 time)
{
    return time >= qint64(3'599'000) * std::max(1, SessionRecord.TimeUnitFactor);
}

double unitsPerSecond(const TSessionInfo &session)
{
    return 1000.0 * std::max(1, session.TimeUnitFactor);
}

QString resultsTime(qint64 time, const TSessionInfo &session, int digits)
{
    const double seconds = double(time) / unitsPerSecond(session);
    digits = std::min(session.Decimals, digits);
    return ShowMinutes ? FormatSeconds(seconds, true, digits) : fixedText(seconds, 7, digits);
}

double resultsSpeed(double miles, qint64 time, const TSessionInfo &session)
{
    const double perHour = miles * 3600 * unitsPerSecond(session);
    return time > 0 ? perHour / double(time) * (session.MetricUnits ? 1.609344 : 1) : 0;
}

QString speedText(double speed, int digits)
{
    return fixedText(speed, 7, std::min(digits, 3));
}

const TCompetitorInfo *leaderOf(const TArrayOfScoreboard &order)
{
    return order.size() > 1 && CompetitorList.has(order[1].Index)
        ? &std::as_const(CompetitorList)[order[1].Index]
        : nullptr;
}
