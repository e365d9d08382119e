#pragma once

#include <QString>

/// Nearest integer, ties to even.
qint64 roundToInt(double value);
/// As roundToInt, for values that 32 bits hold; what lies outside becomes the nearest limit.
qint32 roundToInt32(double value);

/// Fixed-point text: rounded to `precision` significant digits, then written with `decimals`
/// places, in the user's decimal separator: 1234.5678 with 6 and 3 is 1234.570. A longer integer
/// part gives scientific form.
QString fixedText(double value, int precision, int decimals);

/// The user's decimal separator. Numbers of a feed always use ".".
QChar decimalSeparator();
/// For tests and at start-up; a null character means the system's.
void setDecimalSeparator(QChar separator);

/// An optional sign and decimal digits, nothing else; false leaves the value alone.
bool toInteger(QStringView text, qint64 &value);
bool toInteger(QStringView text, qint32 &value);
/// A number of a feed, written with "."; false leaves the value alone.
bool feedNumber(QStringView text, double &value);
/// A number in the user's notation; false leaves the value alone.
bool userNumber(QStringView text, double &value);
