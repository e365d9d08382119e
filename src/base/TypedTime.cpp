#include "TypedTime.h"

#include "Numbers.h"
#include "TimeText.h"

#include <QRegularExpression>

/// "1H30M", "45m" or "2.5h" tell their units themselves.
static bool hasUnits(const QString &text)
{
    static const QRegularExpression units(
        uR"(^\s*((\d+h\s*)?\d+m(\s*\d+s)?|\d+([.,]\d+)?h)\s*$)"_qs,
        QRegularExpression::CaseInsensitiveOption);
    return units.match(text).hasMatch();
}

std::optional<double> typedSeconds(const QString &text)
{
    static const QRegularExpression clock(uR"(^(\d+d)?\d+(:\d+){1,2}([.,]\d*)?$)"_qs);
    const QString typed = text.trimmed();
    if (clock.match(typed).hasMatch() || hasUnits(typed))
        return TimeTextToSeconds(QString(typed).replace(u',', u'.'));
    double seconds = 0;
    return userNumber(typed, seconds) && seconds >= 0 ? std::optional(seconds) : std::nullopt;
}

std::optional<double> typedHours(const QString &text)
{
    const std::optional<double> seconds = typedSeconds(text);
    const qsizetype colons = text.count(u':');
    if (!seconds || colons > 1 || hasUnits(text))
        return seconds;
    if (colons == 0)
        return *seconds * 3600;
    return *seconds > 24 * 60 ? *seconds : *seconds * 60; // "45:00" is no day and 21 hours
}
