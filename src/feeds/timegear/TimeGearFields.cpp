#include "TimeGearFields.h"

#include "Model.h"
#include "Numbers.h"

#include <stdexcept>

namespace {

std::invalid_argument noNumber(QStringView text)
{
    return std::invalid_argument("no number: " + text.toString().toStdString());
}

} // namespace

bool toHexInteger(QStringView text, qint32 &value)
{
    bool isNumber = false;
    const quint32 number = text.toUInt(&isNumber, 16);
    const bool hasOnlyDigits = !text.startsWith(u'+') && !text.contains(u'x', Qt::CaseInsensitive);
    if (isNumber && hasOnlyDigits)
        value = qint32(number);
    return isNumber && hasOnlyDigits;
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
    return text.isEmpty() ? std::nullopt : std::optional(hexInteger(text));
}
