#pragma once

#include "Durations.h"
#include "RecordSet.h"

#include <optional>

/// What the tables of the reports share. They hold times in seconds.

struct ReportColumn
{
    QString name;
    ColumnType type;
    int width; ///< in digits
};
using ReportColumns = std::vector<ReportColumn>;

/// Empties the table and gives it these columns. Its order stays while it has the fields for it.
void beginRows(RecordSet &table, const ReportColumns &columns);

/// Empty for 0, which would come first in a sorted list.
template <class Number>
SqlValue ifAny(Number value)
{
    return value > 0 ? SqlValue(value) : SqlValue();
}
double inSeconds(double timeUnits);
qint32 inTimeUnits(double seconds);
QString timeText(qint64 timeUnits, int digits = 3); ///< "1:02.500"
QString hoursText(double seconds); ///< "8:00:00"
/// Asks for a time that is no less than 0. False, with the time as it was, without such an answer.
bool askForTime(const QString &title, const QString &prompt, Milliseconds &time,
                const QString &proposed);
