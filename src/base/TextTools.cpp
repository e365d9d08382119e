#include "TextTools.h"

#include "Numbers.h"

#include <QFile>
#include <QStringDecoder>

#include <algorithm>
#include <cmath>

QString PadLeft(const QString &text, int width, const QString &pad)
{
    return (pad.repeated(width - text.size()) + text).left(std::max(width, 0));
}

QString PadRight(const QString &text, int width, const QString &pad)
{
    return (text + pad.repeated(width - text.size())).left(std::max(width, 0));
}

QString ExtractField(const QString &separator, QString &line)
{
    constexpr QChar quote = u'"';
    const bool quoted = line.startsWith(quote);
    qsizetype end = separator.isEmpty() ? -1 : line.indexOf(separator, quoted ? 2 : 0);
    // a quoted field ends at a separator behind a quote
    while (quoted && end >= 0 && line.at(end - 1) != quote)
        end = line.indexOf(separator, end + 1);
    if (end >= 0) {
        const QString field = line.mid(quoted, quoted ? end - 2 : end);
        line.remove(0, end + separator.size());
        return field;
    }
    QString field = line.mid(quoted);
    if ((quoted || (separator.size() > 1 && separator.startsWith(quote))) && field.endsWith(quote))
        field.chop(1);
    line.clear();
    return field;
}

bool LoadUnicodeTextFile(const QString &fileName, QStringList &lines)
{
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly))
        return false;
    const QByteArray bytes = file.readAll();
    if (file.error() != QFile::NoError)
        return false;

    const bool bigEndian = bytes.startsWith("\xFE\xFF");
    QStringDecoder decode(bigEndian ? QStringDecoder::Utf16BE : QStringDecoder::Utf16LE);
    QString text = decode(bytes);
    if (const qsizetype end = text.indexOf(QChar(u'\0')); end >= 0)
        text.truncate(end);
    text.replace(QLatin1String("\r\n"), QLatin1String("\n")).replace(u'\r', u'\n');
    lines = text.split(u'\n');
    if (lines.last().isEmpty())
        lines.removeLast();
    return true;
}

QString MakeReportFileName(const QString &text)
{
    QString name = text;
    for (QChar &character : name) {
        if (character == u'/')
            character = u'_';
        else if (QStringView(u"\\:*?\"<>| ").contains(character))
            character = u'-';
    }
    return name;
}

QString MakeSafeName(const QString &text)
{
    const auto isBlank = [](QChar character) { return character <= u' '; };
    const auto first = std::find_if_not(text.begin(), text.end(), isBlank);
    const auto last = std::find_if_not(text.rbegin(), std::reverse_iterator(first), isBlank).base();
    QString name(first, last - first);
    // the folder itself and the one above it
    const bool isFolder = name == u"." || name == u"..";
    for (QChar &character : name) {
        if (character < u' ' || isFolder || QStringView(u"\"*/:<>?\\|").contains(character))
            character = u'_';
    }
    // File systems take 255 bytes, and callers add to the name. What tells files apart stands at
    // the end.
    constexpr qsizetype MostBytes = 200, End = 60;
    if (name.size() > MostBytes)
        name.remove(MostBytes - End, name.size() - MostBytes);
    while (name.toUtf8().size() > MostBytes)
        name.remove(name.size() - End - 1, 1);
    return name;
}

QPoint RotatePoint(int x, int y, double angle, int centreX, int centreY)
{
    const double dx = double(x) - centreX;
    const double dy = double(y) - centreY;
    return {roundToInt32(dx * std::cos(angle) + dy * std::sin(angle) + centreX),
            roundToInt32(dy * std::cos(angle) - dx * std::sin(angle) + centreY)};
}

QPoint RotatePointAbout(QPoint point, double angle, QPoint centre)
{
    return RotatePoint(point.x(), point.y(), angle, centre.x(), centre.y());
}
