#include "DateTimes.h"

#include "Numbers.h"

#include <atomic>
#include <cstdlib>

namespace {

constexpr qint64 FirstDay = 2415019; // 1899-12-30 as a Julian day
constexpr double UnixDay = 25569; // 1970-01-01

std::atomic<DateTime> stoppedClock = 0;

struct Moment
{
    QDate date;
    QTime time;
};

Moment split(DateTime moment)
{
    const qint64 milliseconds = roundToInt(moment * MillisecondsPerDay);
    return {QDate::fromJulianDay(FirstDay + milliseconds / MillisecondsPerDay),
            QTime::fromMSecsSinceStartOfDay(int(std::abs(milliseconds % MillisecondsPerDay)))};
}

} // namespace

DateTime now()
{
    if (const DateTime stopped = stoppedClock; stopped != 0)
        return stopped;
    // Every crossing asks for the time, and QDateTime takes thirty times as long. Clocks are put
    // forward and back at full quarters of an hour.
    constexpr qint64 Quarter = 900'000;
    thread_local qint64 quarter = 0;
    thread_local qint64 offset = 0;
    const qint64 milliseconds = QDateTime::currentMSecsSinceEpoch();
    if (quarter != milliseconds / Quarter) {
        quarter = milliseconds / Quarter;
        offset = QDateTime::fromMSecsSinceEpoch(milliseconds).offsetFromUtc() * 1000;
    }
    return double(milliseconds + offset) / MillisecondsPerDay + UnixDay;
}

void setClockForTests(DateTime moment)
{
    stoppedClock = moment;
}

DateTime toDateTime(const QDateTime &moment)
{
    if (!moment.isValid())
        return 0;
    const QDateTime local = moment.toLocalTime();
    return double(local.date().toJulianDay() - FirstDay)
        + double(local.time().msecsSinceStartOfDay()) / MillisecondsPerDay;
}

QDateTime fromDateTime(DateTime moment)
{
    if (moment == 0)
        return {};
    const auto [date, time] = split(moment);
    return QDateTime(date, time);
}

DateTime UnixSecondsToDateTime(qint32 seconds)
{
    return seconds / SecondsPerDay + UnixDay;
}

int dayNumber(int year, int month, int day)
{
    if (year < 0 || year > 9999)
        return 0;
    const QDate date(year < 100 ? year + 2000 : year, month, day);
    return date.isValid() ? int(date.toJulianDay() - FirstDay) : 0;
}

QString formatDateTime(const QString &pattern, DateTime moment)
{
    const auto [date, time] = split(moment);
    return QDateTime(date, time, Qt::UTC).toString(pattern); // which has no hour left out in spring
}
