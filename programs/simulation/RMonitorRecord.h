#pragma once

#include <QByteArray>
#include <QString>

namespace feed {

/// One record, appended to a text: fields separated by commas, texts in quotes, CR LF at its end.
class RMonitorRecord
{
public:
    RMonitorRecord(QByteArray &out, const char *command) : m_out(out) { m_out += command; }
    ~RMonitorRecord() { m_out += "\r\n"; }
    Q_DISABLE_COPY_MOVE(RMonitorRecord)

    RMonitorRecord &number(qint64 value);
    RMonitorRecord &text(QStringView value);
    /// Milliseconds as "hh:mm:ss.zzz".
    RMonitorRecord &time(qint64 milliseconds);
    /// Milliseconds as "hh:mm:ss", cut off.
    RMonitorRecord &clock(qint64 milliseconds);

private:
    void addClock(qint64 seconds);

    QByteArray &m_out;
};

} // namespace feed
