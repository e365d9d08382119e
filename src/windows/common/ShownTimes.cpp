#include "ShownTimes.h"

#include "Model.h"
#include "Numbers.h"
#include "TimeText.h"
#include "TrackDistances.h"
#include "Vocabulary.h"

int timeDigits(const TSessionInfo &session, int digits)
{
    return std::min(session.Decimals, digits);
}

QString resultsTime(qint64 time, const TSessionInfo &session, int digits)
{
    const double seconds = double(time) / unitsPerSecond(session);
    digits = timeDigits(session, digits);
    return ShowMinutes ? FormatSeconds(seconds, true, digits) : fixedText(seconds, 7, digits);
}

QString timeOrNothing(qint64 time, const TSessionInfo &session)
{
    return HasTime(time) ? resultsTime(time, session) : QString();
}

double resultsSpeed(double miles, qint64 time, const TSessionInfo &session)
{
    const double perHour = miles * 3600 * unitsPerSecond(session);
    return time > 0 ? inShownUnits(perHour / double(time), session) : 0;
}

double inShownUnits(double miles, const TSessionInfo &session)
{
    return session.MetricUnits ? miles * MetresPerMile / 1000 : miles;
}

QString speedText(double speed, int digits)
{
    return fixedText(speed, 7, std::min(digits, 3));
}
