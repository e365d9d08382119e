#include "ColumnTitles.h"

#include "AnsiText.h"
#include "DateTimes.h"
#include "FileWriting.h"
#include "Paths.h"
#include "TextLiterals.h"

#include <QFile>

#include <algorithm>

namespace {

constexpr qint64 MostBytes = 100'000; // the user may choose any file

} // namespace

std::optional<QStringList> readColumnTitles(const QString &fileName, int most)
{
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QStringList titles = fromUtf8OrAnsi(file.read(MostBytes)).split(u'\n');
    if (titles.last().isEmpty())
        titles.removeLast();
    titles = titles.mid(0, most);
    for (QString &title : titles)
        title = title.trimmed().leftJustified(1);
    return titles;
}

bool saveColumnTitles(const QString &fileName, const QStringList &titles)
{
    QString text;
    for (const QString &title : titles)
        text += title.trimmed() + u"\r\n"_qs; // an empty one was read as a blank
    const QByteArray bytes = toAnsi(text);
    if (QFile stored(fileName); stored.open(QIODevice::ReadOnly) && stored.readAll() == bytes)
        return true;
    return bool(writeFile(fileName, bytes));
}

QStringList storedColumnTitles(const QString &file, const QStringList &columns)
{
    const std::optional<QStringList> titles = readColumnTitles(file, int(columns.size()));
    const auto isKnown = [&](const QString &title) { return columns.contains(title); };
    if (titles && std::ranges::any_of(*titles, isKnown))
        return *titles;
    const QString aside =
        changeExtension(file, u"_%1.fields"_qs.arg(formatDateTime(u"yyyy-MM-dd"_qs, now())));
    if (QFile::exists(file)) {
        QFile::remove(aside);
        QFile::rename(file, aside);
    }
    return columns;
}
