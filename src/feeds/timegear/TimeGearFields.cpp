#include "TimeGearFields.h"

#include "TextLiterals.h"

#include <stdexcept>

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
        throw std::invalid_argument("no number: " + text.toString().toStdString());
    return value;
}
