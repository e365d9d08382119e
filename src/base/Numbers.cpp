#include "Numbers.h"

#include "NumberWriter.h"

#include <QLocale>

#include <algorithm>
#include <atomic>
#include <charconv>
#include <cmath>
#include <limits>

namespace {

/// What a double holds of a decimal number.
constexpr int MostDigits = 15;

std::atomic<char16_t> separator = 0;

template <class Integer>
Integer rounded(double value)
{
    using Limits = std::numeric_limits<Integer>;
    if (value >= double(Limits::max()))
        return Limits::max();
    if (value <= double(Limits::min()))
        return Limits::min();
    return std::isnan(value) ? 0 : Integer(std::llrint(value));
}

bool parseNumber(QStringView text, QChar point, double &value)
{
    text = text.trimmed();
    if (text.startsWith(u'+') && !text.startsWith(u"+-"))
        text = text.mid(1);
    std::array<char, 64> plain;
    if (text.size() > qsizetype(plain.size()))
        return false;
    char *end = plain.data();
    for (const QChar character : text) {
        const char16_t c = character == point ? u'.' : character.unicode();
        const bool known = (c >= u'0' && c <= u'9') || character == point || c == u'-' || c == u'+'
            || c == u'e' || c == u'E';
        if (!known)
            return false;
        *end++ = char(c);
    }
    double number = 0;
    const auto [last, error] = std::from_chars(plain.data(), end, number);
    if (error != std::errc() || last != end)
        return false;
    value = number;
    return true;
}

} // namespace

qint64 roundToInt(double value)
{
    return rounded<qint64>(value);
}

qint32 roundToInt32(double value)
{
    return rounded<qint32>(value);
}

QString fixedText(double value, int precision, int decimals)
{
    precision = std::clamp(precision, 1, MostDigits);
    decimals = std::clamp(decimals, 0, MostDigits);
    const double magnitude = std::abs(value);
    if (!(std::rint(magnitude) < double(PowersOfTen[precision])))
        return QString::number(value, 'E', precision - 1).replace(u'.', decimalSeparator());

    int places = decimals;
    while (places > 0 && magnitude * double(PowersOfTen[places]) >= double(PowersOfTen[precision]))
        --places;
    const qint64 count = roundToInt(magnitude * double(PowersOfTen[places]));
    NumberWriter text;
    text.digits(0, decimals - places);
    text.digits(count % PowersOfTen[places], places);
    if (decimals > 0)
        text.put(decimalSeparator());
    text.digits(count / PowersOfTen[places]);
    if (value < 0 && count > 0)
        text.put(u'-');
    return text.text();
}

QChar decimalSeparator()
{
    // asking the system for it takes longer than writing a number
    if (separator == 0)
        separator = QLocale().decimalPoint().front().unicode();
    return separator.load();
}

void setDecimalSeparator(QChar character)
{
    separator = character.unicode();
}

bool toInteger(QStringView text, qint64 &value)
{
    const bool negative = text.startsWith(u'-');
    if (negative || text.startsWith(u'+'))
        text = text.mid(1);
    const quint64 limit = quint64(std::numeric_limits<qint64>::max()) + negative;
    quint64 number = 0;
    for (const QChar character : text) {
        const uint digit = uint(character.unicode()) - u'0';
        if (digit > 9 || number > (limit - digit) / 10)
            return false;
        number = number * 10 + digit;
    }
    if (text.isEmpty())
        return false;
    value = qint64(negative ? 0 - number : number);
    return true;
}

bool toInteger(QStringView text, qint32 &value)
{
    qint64 number = 0;
    if (!toInteger(text, number) || number != qint32(number))
        return false;
    value = qint32(number);
    return true;
}

bool feedNumber(QStringView text, double &value)
{
    return parseNumber(text, u'.', value);
}

bool userNumber(QStringView text, double &value)
{
    return parseNumber(text, decimalSeparator(), value);
}
