#include "AnalysisTexts.h"

#include "DateTimes.h"
#include "DisplaySettings.h"
#include "Model.h"
#include "Numbers.h"
#include "ShownTimes.h"
#include "TimeText.h"

#include <cmath>

QString analysisTime(qint64 time, int digits)
{
    return time > 0 ? resultsTime(time, ShownSession(), digits) : QString();
}

QString secondsText(qint64 difference, int digits)
{
    const TSessionInfo &session = ShownSession();
    return fixedText(double(difference) / unitsPerSecond(session), 8, timeDigits(session, digits));
}

QString clockText(qint64 time)
{
    const TSessionInfo &session = ShownSession();
    return time > 0 ? FormatSeconds(double(time) / unitsPerSecond(session), true, session.Decimals)
                    : QString();
}

QString timeOfDayText(qint64 time)
{
    const TSessionInfo &session = ShownSession();
    const double seconds = std::fmod(double(time) / unitsPerSecond(session), SecondsPerDay);
    return time > 0 ? FormatSeconds(seconds, false, session.Decimals) : QString();
}

QString analysisSpeed(double miles, qint64 time, int digits)
{
    return time > 0 ? speedText(resultsSpeed(miles, time, ShownSession()), digits) : QString();
}

QString secondsLost(qint64 time, qint64 reference)
{
    return time > 0 && reference > 0 ? secondsText(time - reference, ReportsDigits) : QString();
}

QString percentGained(qint64 time, qint64 reference, int digits)
{
    if (time <= 0 || reference <= 0)
        return {};
    return fixedText(double(reference - time) / double(reference) * 100, 7, std::min(digits, 3));
}

QString speedGained(double miles, qint64 time, qint64 reference, int digits)
{
    if (time <= 0 || reference <= 0)
        return {};
    const TSessionInfo &session = ShownSession();
    return speedText(resultsSpeed(miles, time, session) - resultsSpeed(miles, reference, session),
                     digits);
}

QString deltaTitle()
{
    return DeltaPercentage ? u"Delta %"_qs : u"Delta"_qs;
}

QString rankTitle(const TSectionData &section)
{
    return u'R' + section.Name.mid(1, 2);
}

bool showsAsSpeed(const TSectionData &section, bool allAsSpeed)
{
    return (allAsSpeed || section.SectionType.contains(u'T')) && section.Length > 0;
}

QString sectionText(const TSectionData &section, qint64 time, bool allAsSpeed)
{
    return showsAsSpeed(section, allAsSpeed) ? analysisSpeed(section.Length, time, ReportsDigits)
                                             : analysisTime(time, ReportsDigits);
}

QString lapText(qint64 time, bool asSpeed, int digits)
{
    const double miles = ShownSession().TrackLength;
    return asSpeed && miles > 0 ? analysisSpeed(miles, time, 3) : analysisTime(time, digits);
}
