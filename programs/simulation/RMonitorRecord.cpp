/*
 * Each call appends its field to the caller's byte array at once, with the comma before it, so
 * fields stand in the order of the calls.
 */
#include "RMonitorRecord.h"

namespace feed {

namespace {

void addDigits(QByteArray &out, int value, int digits)
{
    char text[3] = {};
    // Fills from the last digit back and drops higher ones: 7 in three digits gives "007", 1234
    // gives "234". The buffer allows three digits at most.
    for (int i = digits; i-- > 0; value /= 10)
        text[i] = char('0' + value % 10);
    out.append(text, digits);
}

} // namespace

RMonitorRecord &RMonitorRecord::number(qint64 value)
{
    m_out += ',' + QByteArray::number(value);
    return *this;
}

RMonitorRecord &RMonitorRecord::text(QStringView value)
{
    m_out += ",\"" + value.toLatin1() + '"';
    return *this;
}

RMonitorRecord &RMonitorRecord::time(qint64 milliseconds)
{
    addClock(milliseconds / 1000);
    m_out += '.';
    addDigits(m_out, int(milliseconds % 1000), 3);
    m_out += '"';
    return *this;
}

RMonitorRecord &RMonitorRecord::clock(qint64 milliseconds)
{
    addClock(milliseconds / 1000);
    m_out += '"';
    return *this;
}

/// With the opening quote; the caller closes it.
void RMonitorRecord::addClock(qint64 seconds)
{
    m_out += ",\"";
    addDigits(m_out, int(seconds / 3600), 2);
    m_out += ':';
    addDigits(m_out, int(seconds / 60 % 60), 2);
    m_out += ':';
    addDigits(m_out, int(seconds % 60), 2);
}

} // namespace feed
