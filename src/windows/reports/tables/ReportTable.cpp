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
