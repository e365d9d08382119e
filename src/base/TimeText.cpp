#include "TimeText.h"

#include "NumberWriter.h"
#include "Numbers.h"

#include <QVarLengthArray>

#include <algorithm>
#include <cmath>

namespace {

using PlainText = QVarLengthArray<QChar, 32>;

/// A time text in capitals, without sign and blanks, with ":" and "." for all that stands for them.
/// A point counts everywhere: feeds and stored settings have it whatever the user's separator is.
PlainText plainText(QStringView text, bool &negative)
{
    const QChar separator = decimalSeparator();
    PlainText plain;
    negative = false;
    for (const QChar character : text) {
        if (character == u'-')
            negative = true;
        else if (character == u'\'')
            plain.append(u':');
        else if (character == separator)
            plain.append(u'.');
        else if (character != u' ')
            plain.append(character.toUpper());
    }
    return plain;
}

/// Takes the number before a mark off the front of a text and adds it to 60 times the total.
/// False when something else stands there; a missing mark changes nothing.
bool takePart(QStringView &text, QChar mark, qint64 &total)
{
    const qsizetype end = text.indexOf(mark);
    if (end < 0)
        return true;
    qint32 number = 0;
    if (!toInteger(text.left(end), number))
        return false;
    total = total * 60 + number;
    text = text.mid(end + 1);
    return true;
}

/// Takes all but the seconds off the front of "1d01:00:00", "h:mm:ss" or "m:ss".
bool takeMinutes(QStringView &text, qint64 &minutes)
{
    qint64 days = 0;
    minutes = 0;
    if (!takePart(text, u'D', days) || !takePart(text, u':', minutes)
        || !takePart(text, u':', minutes))
        return false;
    minutes += days * 24 * 60;
    return true;
}

/// "1H30M15S". A part with decimals is the last one, and hours without minutes are all there is.
double unitsToSeconds(QStringView text)
{
    double seconds = 0;
    for (const auto &[unit, factor] : {std::pair(u'H', 3600), std::pair(u'M', 60)}) {
        const qsizetype end = text.indexOf(unit);
        if (end < 0 && unit == u'H')
            continue;
        if (end < 0)
            return seconds;
        double number = 0;
        if (!feedNumber(text.left(end), number))
            return 0;
        seconds += number * factor;
        if (text.left(end).contains(u'.'))
            return seconds;
        text = text.mid(end + 1);
    }
    const qsizetype end = text.indexOf(u'S');
    double number = 0;
    if (!feedNumber(end < 0 ? text : text.left(end), number) && end >= 0)
        return 0;
    return seconds + number;
}

/// `count` is in units of 10 to the power -digits seconds.
QString clockText(bool negative, qint64 count, int digits, bool compact)
{
    const qint64 seconds = count / PowersOfTen[digits];
    const qint64 hours = seconds / 3600;
    const bool days = hours >= 25;
    const bool full = days || !compact;

    NumberWriter text;
    if (digits > 0) {
        text.digits(count % PowersOfTen[digits], digits);
        text.put(decimalSeparator());
    }
    text.digits(seconds % 60, full || seconds >= 60 ? 2 : 1);
    if (full || seconds >= 60) {
        text.put(u':');
        text.digits(seconds / 60 % 60, full || hours > 0 ? 2 : 1);
    }
    if (full || hours > 0) {
        text.put(u':');
        text.digits(days ? hours % 24 : hours, full ? 2 : 1);
    }
    if (days) {
        text.put(u'd');
        text.digits(hours / 24);
    }
    if (negative && count > 0)
        text.put(u'-');
    return text.text();
}

} // namespace

double TimeTextToSeconds(const QString &text)
{
    if (text.contains(u'<'))
        return 0;
    bool negative = false;
    const PlainText plain = plainText(text, negative);
    QStringView rest(plain);
    if (rest.contains(u'H') || rest.contains(u'M'))
        return unitsToSeconds(rest);

    qint64 minutes = 0;
    double seconds = 0;
    if (!takeMinutes(rest, minutes) || !feedNumber(rest, seconds))
        return 0;
    seconds += double(minutes * 60);
    return negative ? -seconds : seconds;
}

qint32 TimeTextToMilliseconds(QStringView text)
{
    bool negative = false;
    const PlainText plain = plainText(text, negative);
    QStringView rest(plain);
    qint64 minutes = 0;
    if (!takeMinutes(rest, minutes))
        return 0;

    const qsizetype point = rest.indexOf(u'.');
    if (rest.contains(u':') || rest.indexOf(u'.', point + 1) >= 0)
        return 0;
    const QStringView decimals = point < 0 ? QStringView() : rest.mid(point + 1, 3);
    qint32 seconds = 0;
    qint32 fraction = 0;
    if (!toInteger(point < 0 ? rest : rest.left(point), seconds)
        || (!decimals.isEmpty() && !toInteger(decimals, fraction)))
        return 0;
    const qint64 milliseconds =
        (minutes * 60 + seconds) * 1000 + fraction * PowersOfTen[3 - decimals.size()];
    if (milliseconds != qint32(milliseconds))
        return 0;
    return qint32(negative ? -milliseconds : milliseconds);
}

QString FormatSeconds(double seconds, bool compact, int digits)
{
    constexpr qint64 Year = 365 * 86400;
    digits = std::clamp(digits, 0, 9);
    qint64 count = roundToInt(std::abs(seconds) * double(PowersOfTen[digits]));
    if (count > Year * PowersOfTen[digits])
        count %= Year * PowersOfTen[digits];
    return clockText(seconds < 0, count, digits, compact);
}

QString IntegerPartText(const QString &text)
{
    const qsizetype end = text.indexOf(decimalSeparator());
    return end > 0 ? text.left(end) : text;
}
