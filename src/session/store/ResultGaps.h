#pragma once

#include "Model.h"
#include "Numbers.h"
#include "TimeText.h"
#include "Vocabulary.h"

#include <QRegularExpression>

/// A gap is shown as a time or in laps. Only its text tells which: "2L", or as a feed has sent it.
inline bool isInLaps(const QString &gap)
{
    return gap.contains(u'L') || gap.contains(u'<');
}

/// What the tables hold of a gap.
struct ResultGap
{
    qint64 time = 0;
    qint32 laps = 0;
};

/// Of a former lap, which has only the text.
inline ResultGap gapOf(const QString &shown)
{
    if (!isInLaps(shown))
        return {roundToInt(TimeTextToSeconds(shown.trimmed()) * unitsPerSecond()), 0};
    static const QRegularExpression number(QStringLiteral("\\d+"));
    ResultGap gap;
    toInteger(number.match(shown).captured(), gap.laps);
    return gap;
}

/// Of a live car to the one at that place, with the gap as it is shown and the time behind it.
inline ResultGap gapTo(int place, const TCompetitorInfo &car, const QString &shown, qint64 time)
{
    if (!isInLaps(shown))
        return {shown.isEmpty() ? 0 : time, 0};
    return {0, LiveOrder.has(place) ? LiveOrder[place].Lap - car.Laps : 0};
}
