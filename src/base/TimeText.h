#pragma once

#include <QString>

/// Texts of times. They are written with the user's decimal separator and read with that or a
/// point; what does not parse is 0.

/// "1:23.456", or with unit letters "1H30M15S", in seconds.
double TimeTextToSeconds(const QString &text);
/// "1:23.456" in milliseconds; further digits are cut off.
qint32 TimeTextToMilliseconds(QStringView text);

/// 83.456 as "1:23.456" (compact) or "00:01:23.456"; from 25 hours on with days, "1d01:00:00".
QString FormatSeconds(double seconds, bool compact, int digits);
/// The text before the decimal separator.
QString IntegerPartText(const QString &text);
