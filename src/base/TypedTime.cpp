#include "TypedTime.h"

#include "Numbers.h"
#include "TimeText.h"

#include <QRegularExpression>

std::optional<double> typedSeconds(const QString &text)
{
    static const QRegularExpression clock(uR"(^(\d+d)?\d+(:\d+){1,2}([.,]\d*)?$)"_qs);
    const QString typed = text.trimmed();
    if (clock.match(typed).hasMatch())
        return TimeTextToSeconds(QString(typed).replace(u',', u'.'));
    double seconds = 0;
    return userNumber(typed, seconds) && seconds >= 0 ? std::optional(seconds) : std::nullopt;
}

std::optional<double> typedHours(const QString &text)
{
    const std::optional<double> seconds = typedSeconds(text);
    const qsizetype colons = text.count(u':');
    const double unit = colons == 0 ? 3600 : colons == 1 ? 60 : 1;
    return seconds ? std::optional(*seconds * unit) : std::nullopt;
}
