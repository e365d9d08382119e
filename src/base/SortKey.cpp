#include "SortKey.h"

#include "Numbers.h"
#include "TimeText.h"

#include <algorithm>

QString sortKey(const QString &text)
{
    const QString folded = text.trimmed().toCaseFolded();
    const bool isNegative = folded.startsWith(u'-');
    const auto isOfNumber = [separator = decimalSeparator()](QChar c) {
        return c.isDigit() || c == u':' || c == u'.' || c == separator;
    };
    const auto start = folded.begin() + isNegative;
    const auto end = std::find_if_not(start, folded.end(), isOfNumber);
    if (start == end)
        return folded.isEmpty() ? folded : u'3' + folded;
    constexpr double Offset = 1e12; // makes all numbers equally long, also those below 0
    const double value = TimeTextToSeconds(QString(start, end - start));
    const QString rest = QString(end, folded.end() - end).trimmed();
    const QChar group = rest != u"l" ? u'1' : isNegative ? u'0' : u'2';
    return group + QString::number(Offset + (isNegative ? -value : value), 'f', 4) + rest + u'\n'
        + folded;
}
