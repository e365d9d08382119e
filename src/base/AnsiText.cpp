#include "AnsiText.h"

#include <QStringDecoder>

#include <algorithm>
#include <iterator>

namespace {

// Bytes 0x80 to 0x9F. All others are the same as in Latin-1; unused bytes stand for themselves.
constexpr char16_t UpperControls[] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

constexpr bool isUpperControl(char16_t unit)
{
    return unit >= 0x80 && unit < 0xA0;
}

} // namespace

QString fromAnsi(QByteArrayView bytes)
{
    QString text = QString::fromLatin1(bytes);
    for (QChar &c : text) {
        if (isUpperControl(c.unicode()))
            c = UpperControls[c.unicode() - 0x80];
    }
    return text;
}

QString fromUtf8OrAnsi(QByteArrayView bytes)
{
    if (const auto marked = QStringConverter::encodingForData(bytes))
        return QStringDecoder(*marked)(bytes);
    // Stateless, or a letter that is cut off at the end would count as one that is still to come.
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString text = utf8(bytes);
    return utf8.hasError() ? fromAnsi(bytes) : text;
}

QByteArray toAnsi(const QString &text, bool *complete)
{
    bool whole = true;
    QByteArray bytes(text.size(), '?');
    for (qsizetype i = 0; i < text.size(); ++i) {
        const char16_t unit = text[i].unicode();
        if (unit < 0x100 && !isUpperControl(unit)) {
            bytes[i] = char(unit);
            continue;
        }
        const auto found = std::find(std::begin(UpperControls), std::end(UpperControls), unit);
        if (found != std::end(UpperControls))
            bytes[i] = char(0x80 + (found - std::begin(UpperControls)));
        else
            whole = false;
    }
    if (complete)
        *complete = whole;
    return bytes;
}
