#include "ReportTable.h"

#include "Dialogs.h"
#include "Model.h"
#include "Numbers.h"
#include "ShownTimes.h"
#include "TimeText.h"

#include <QRegularExpression>

void beginRows(RecordSet &table, const ReportColumns &columns)
{
    if (std::ranges::equal(table.columns(), columns, {}, &RecordColumn::name, &ReportColumn::name))
        return table.clear();
    QStringList order = table.order().split(u'\n', Qt::SkipEmptyParts);
    table.reset();
    for (const ReportColumn &column : columns)
        table.addColumn(column.name, column.type, column.width);
    order.removeIf([&table](QString key) { return !table.hasColumn(key.remove(u" DESC"_qs)); });
    table.setOrder(order.join(u'\n'));
}

double inSeconds(double timeUnits)
{
    return timeUnits / unitsPerSecond();
}

qint32 inTimeUnits(double seconds)
{
    return roundToInt32(seconds * unitsPerSecond());
}

QString timeText(qint64 timeUnits, int digits)
{
    return FormatSeconds(inSeconds(double(timeUnits)), true, digits);
}

std::optional<double> typedSeconds(const QString &text)
{
    static const QRegularExpression clock(uR"(^\d+(:\d+){1,2}([.,]\d*)?$)"_qs);
    const QString typed = text.trimmed();
    if (clock.match(typed).hasMatch())
        return TimeTextToSeconds(typed);
    double seconds = 0;
    return userNumber(typed, seconds) ? std::optional(seconds) : std::nullopt;
}

std::optional<double> typedHours(const QString &text)
{
    const std::optional<double> seconds = typedSeconds(text);
    const qsizetype colons = text.count(u':');
    const double unit = colons == 0 ? 3600 : colons == 1 ? 60 : 1;
    return seconds ? std::optional(*seconds * unit) : std::nullopt;
}

QString hoursText(double seconds)
{
    const qint64 count = roundToInt(seconds);
    const auto twoDigits = [](qint64 number) { return u"%1"_qs.arg(number, 2, 10, QChar(u'0')); };
    return u"%1:%2:%3"_qs.arg(QString::number(count / 3600), twoDigits(count / 60 % 60),
                              twoDigits(count % 60));
}

bool askForTime(const QString &title, const QString &prompt, Milliseconds &time,
                const QString &proposed)
{
    QString answer = proposed;
    if (!dialogs().inputQuery(title, prompt, answer))
        return false;
    const std::optional<double> seconds = typedSeconds(answer);
    if (!seconds || *seconds < 0)
        return false;
    time = durationOf(*seconds);
    return true;
}
