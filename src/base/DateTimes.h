#pragma once

#include <QDateTime>
#include <QString>

/// Date-times are days since 1899-12-30 in local time: the integer part is the day, the fraction
/// the time of day. 0 means not set.
using DateTime = double;

inline constexpr double SecondsPerDay = 86400.0;
inline constexpr qint64 MillisecondsPerDay = 86'400'000;

/// The program's only clock; tests can set it.
DateTime now();
/// Stops the clock at this moment; without a moment it runs again.
void setClockForTests(DateTime moment = 0);

DateTime toDateTime(const QDateTime &moment);
QDateTime fromDateTime(DateTime moment);
DateTime UnixSecondsToDateTime(qint32 seconds);
/// The day of a date as feeds write it, with two or four digits of the year; 0 when it is none.
int dayNumber(int year, int month, int day);

/// Patterns as in QDateTime::toString(): "yyyy-MM-dd hh:mm:ss.zzz".
QString formatDateTime(const QString &pattern, DateTime moment);
