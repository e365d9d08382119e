#include "TimeGearFields.h"

#include "Model.h"
#include "Numbers.h"

#include <limits>
#include <stdexcept>

namespace {

std::invalid_argument noNumber(QStringView text)
{
    return std::invalid_argument("no number: " + text.toString().toStdString());
}

} // namespace

bool toHexInteger(QStringView text, qint32 &value)
{
    quint64 number = 0;
    const QStringView digits = text.trimmed();
    for (const QChar c : digits) { // every record has many of them
        const char16_t upper = c.unicode() >= u'a' ? c.unicode() - u'a' + u'A' : c.unicode();
        const bool isDigit = upper >= u'0' && upper <= u'9';
        if (!isDigit && !(upper >= u'A' && upper <= u'F'))
            return false;
        if (number >> 60 != 0)
            return false;
        number = number * 16 + (isDigit ? upper - u'0' : upper - u'A' + 10);
    }
    const bool isNegative =
        qint64(number) < 0 && qint64(number) >= std::numeric_limits<qint32>::min();
    if (digits.isEmpty() || (number > std::numeric_limits<quint32>::max() && !isNegative))
        return false;
    value = qint32(quint32(number));
    return true;
}

qint32 hexInteger(QStringView text)
{
    qint32 value = 0;
    if (!toHexInteger(text, value))
        throw noNumber(text);
    return value;
}

double decimalNumber(QStringView text)
{
    double value = 0;
    if (!feedNumber(text, value))
        throw noNumber(text);
    return value;
}

QString sessionCodeOf(QStringView code)
{
    return code.size() >= 3 && code.size() <= 5 ? code.toString() : SessionRecord.SessionCode;
}

std::optional<qint32> optionalHex(QStringView text)
{
    qint32 value = 0;
    return toHexInteger(text, value) ? std::optional(value) : std::nullopt;
}

std::optional<qint32> lapCount(std::optional<qint32> told)
{
    return told && Limits::within(*told, Limits::Laps) ? told : std::nullopt;
}
