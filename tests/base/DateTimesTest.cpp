/*
 * Checks moments kept as a number of days, whose fraction is the time of day, along with their
 * formatting and the clock that tests can stop.
 */
#include "DateTimes.h"
#include "Printing.h"

#include <QScopeGuard>

#include <gtest/gtest.h>

TEST(DateTimes, countDaysOfLocalTime)
{
    // Day 0 is 30 December 1899, which is 25569 days before 1970.
    EXPECT_EQ(UnixSecondsToDateTime(0), 25569);
    const QDateTime noon(QDate(2024, 2, 29), QTime(12, 0));
    EXPECT_EQ(toDateTime(noon), 45351.5);
    EXPECT_EQ(fromDateTime(45351.5), noon);
    // 0 stands for no moment at all, in both directions.
    EXPECT_EQ(toDateTime(QDateTime()), 0);
    EXPECT_FALSE(fromDateTime(0).isValid());
}

TEST(DateTimes, formatByPattern)
{
    // 2024-03-05 07:08:09.045
    const DateTime moment = 45356 + (7 * 3600 + 8 * 60 + 9.045) / SecondsPerDay;
    // Capital MM is the month and small mm the minute. A single h leaves out the leading zero.
    const std::pair<const char *, const char *> cases[] = {
        {"yyyy-MM-dd_hhmmss", "2024-03-05_070809"},
        {"h:mm:ss.zzz", "7:08:09.045"},
        {"MM/dd/yyyy h:mm", "03/05/2024 7:08"},
    };
    for (const auto &[pattern, text] : cases)
        EXPECT_EQ(formatDateTime(pattern, moment), text);
    // the last half millisecond of a day belongs to the next one
    EXPECT_EQ(formatDateTime("dd hh:mm:ss", 45356.999999999), "06 00:00:00");
}

TEST(DateTimes, clockRunsAndStops)
{
    const auto restore = qScopeGuard([] { setClockForTests(); });
    // The two clocks are read one after the other, so five seconds of difference are allowed.
    EXPECT_NEAR(now(), toDateTime(QDateTime::currentDateTime()), 5 / SecondsPerDay);
    setClockForTests(45351.5);
    EXPECT_EQ(now(), 45351.5);
}
