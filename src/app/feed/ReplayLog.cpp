/*
 * Reads a log line by line into one reused buffer, gives each line the same line end, and counts
 * seconds by its heartbeats.
 */
#include "ReplayLog.h"

#include "LineBuffer.h"
#include "Numbers.h"
#include "TextLiterals.h"

bool ReplayLog::open(const QString &path)
{
    close();
    m_file.setFileName(path);
    m_line.resize(LineBuffer::LongestLine);
    m_size = 0;
    m_hasFailed = false;
    return m_file.open(QIODevice::ReadOnly);
}

QByteArrayView ReplayLog::next()
{
    char *const bytes = m_line.data();
    // Leaves room for the line end added below. A longer line comes in pieces, each with its own
    // end.
    m_size = m_file.readLine(bytes, m_line.size() - 2);
    m_hasFailed = m_size <= 0;
    m_size = std::max<qsizetype>(0, m_size);
    while (m_size > 0 && (bytes[m_size - 1] == '\n' || bytes[m_size - 1] == '\r'))
        --m_size;
    bytes[m_size++] = '\r';
    bytes[m_size++] = '\n';
    countHeartbeat();
    return line();
}

/// Where a log has both formats, two heartbeats tell one second.
void ReplayLog::countHeartbeat()
{
    const QByteArrayView record = line();
    const bool isRMonitor = record.startsWith("$F,") || record.startsWith("$F\t");
    m_isNewSecond = false;
    if (!isRMonitor && !record.startsWith("$H\xA6"))
        return;
    // A format opens a new second only if it has kept up with the count. "$F" makes it 1, the
    // other format's heartbeat just catches up to 1, and the next "$F" makes it 2.
    int &heartbeats = m_heartbeats[isRMonitor];
    m_isNewSecond = heartbeats == m_seconds;
    m_seconds += m_isNewSecond;
    heartbeats = m_seconds;
}

std::optional<AnnouncedRun> ReplayLog::firstRun()
{
    // peek() leaves the position alone, so next() still starts with the first line.
    for (const QByteArray &record : m_file.peek(LineBuffer::LongestLine).split('\n'))
        if (std::optional<AnnouncedRun> run = readRun(record))
            return run;
    return {};
}

QString ReplayLog::progress() const
{
    constexpr qint64 Block = 128;
    const qint64 size = std::max<qint64>(1, m_file.size());
    return u"%1/%2 - %3%"_qs.arg(m_file.pos() / Block)
        .arg(size / Block)
        .arg(roundToInt(100.0 * double(m_file.pos()) / double(size)));
}
