#pragma once

#include "RunRecord.h"

#include <QByteArray>

namespace feed {

/// One record, appended to a text: fields separated by a broken bar, CR LF at its end.
class TimeGearRecord
{
public:
    TimeGearRecord(QByteArray &out, const char *command) : m_out(out) { m_out += command; }
    /// With the fields that most records begin with: kind, run number and session code.
    TimeGearRecord(QByteArray &out, const char *command, const RunRecord &run);
    ~TimeGearRecord() { m_out += "\r\n"; }
    Q_DISABLE_COPY_MOVE(TimeGearRecord)

    TimeGearRecord &text(QStringView value);
    TimeGearRecord &hex(qint64 value);
    TimeGearRecord &decimal(qint64 value);
    /// Tenths of a millisecond.
    TimeGearRecord &time(qint64 milliseconds) { return hex(milliseconds * 10); }

private:
    TimeGearRecord &add(const QByteArray &field);

    QByteArray &m_out;
};

/// Four characters, other ones for each run of an event: "RAC3".
QString sessionCode(const RunRecord &run);

} // namespace feed
