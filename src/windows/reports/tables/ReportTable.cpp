#include "ReportTable.h"

#include "Dialogs.h"
#include "Model.h"
#include "Numbers.h"
#include "ShownTimes.h"
#include "TimeText.h"
#include "TypedTime.h"

void beginRows(RecordSet &table, const ReportColumns &columns)
{
    if (std::ranges::equal(table.columns(), columns, {}, &RecordColumn::name, &ReportColumn::name))
        return table.clear();
    QStringList order = table.order().split(u'\n', Qt::SkipEmptyParts);
    table.reset();
    for (const ReportColumn &column : columns)
        table.addColumn(column.name, column.type, column.width);
    order.removeIf(
        [&table](const QString &key) { return !table.hasColumn(RecordSet::fieldOf(key)); });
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
    if (!seconds)
        return false;
    time = durationOf(*seconds);
    return true;
}
