#pragma once

#include "FieldReader.h"

#include <optional>

/// Between the fields of a TimeGear record.
inline constexpr QChar TimeGearSeparator = u'\u00A6';

/// Hexadecimal digits of a 32-bit number; -1 has 8 "F" or, from a 64-bit sender, 16. False leaves
/// the value alone.
bool toHexInteger(QStringView text, qint32 &value);
/// Throws when the text is no such number: the record counts as a bad one.
qint32 hexInteger(QStringView text);
/// For what a record needn't tell: an empty text is no number, nor is one such as "1 Lap".
std::optional<qint32> optionalHex(QStringView text);
/// Laps, or what happens about once a lap at most. An absurd number of them counts as not told.
std::optional<qint32> lapCount(std::optional<qint32> told);

/// Throws when the text is no number with a decimal point.
double decimalNumber(QStringView text);
/// The session that a row belongs to: the code of its record, unless that is none.
QString sessionCodeOf(QStringView code);

/// Cuts the fields of a TimeGear record.
class TimeGearFields : public FieldReader
{
public:
    explicit TimeGearFields(QStringView record) : FieldReader(record, TimeGearSeparator) {}

    qint32 nextHex() { return hexInteger(next().trimmed()); }
    qint32 nextHex(qint32 otherwise)
    {
        toHexInteger(next().trimmed(), otherwise);
        return otherwise;
    }
    std::optional<qint32> nextOptionalHex() { return optionalHex(next().trimmed()); }
    std::optional<qint32> nextLapCount() { return lapCount(nextOptionalHex()); }
};
