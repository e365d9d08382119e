/*
 * Builds one feed record in a caller's byte array by chained calls, each of which appends a
 * separator and then its field.
 */
#include "TimeGearRecord.h"

namespace feed {

TimeGearRecord::TimeGearRecord(QByteArray &out, const char *command, const RunRecord &run)
    : TimeGearRecord(out, command)
{
    text(u"N").hex(run.number).text(sessionCode(run));
}

TimeGearRecord &TimeGearRecord::text(QStringView value)
{
    return add(value.toLatin1());
}

TimeGearRecord &TimeGearRecord::hex(qint64 value)
{
    return add(QByteArray::number(value, 16).toUpper());
}

TimeGearRecord &TimeGearRecord::decimal(qint64 value)
{
    return add(QByteArray::number(value));
}

TimeGearRecord &TimeGearRecord::add(const QByteArray &field)
{
    m_out += '\xA6' + field;
    return *this;
}

QString sessionCode(const RunRecord &run)
{
    // The title needs at least three characters; run 13 of "Race" gives "RAC3", as run 3 does.
    return run.title.first(3).toUpper() + QString::number(run.number % 10);
}

} // namespace feed
