#include "Pictures.h"

#include "Flags.h"
#include "NamedColors.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "TextTools.h"
#include "Theme.h"

#include <QDateTime>
#include <QFileInfo>
#include <QHash>
#include <QPainter>

namespace {

/// For a data folder that has no picture of it.
QPixmap drawnFlag(const QString &name)
{
    static const QHash<QString, Color> colors = {{u"green"_qs, 0x30B000},
                                                 {u"yellow"_qs, Yellow},
                                                 {u"red"_qs, Red},
                                                 {u"white"_qs, White},
                                                 {u"checker"_qs, White}};
    constexpr QSize FlagSize(86, 99);
    constexpr int Square = 16;
    const QRect cloth(5, 8, 5 * Square, 4 * Square);
    QPixmap picture(FlagSize);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.fillRect(1, 4, 4, FlagSize.height() - 4, toQColor(Gray));
    if (colors.contains(name))
        painter.fillRect(cloth, toQColor(colors[name]));
    for (int square = 0; name == u"checker" && square < 20; square += 2)
        painter.fillRect(cloth.left() + square % 5 * Square, cloth.top() + square / 5 * Square,
                         Square, Square, Qt::black);
    painter.setPen(toQColor(Gray));
    painter.drawRect(cloth);
    return picture;
}

} // namespace

std::shared_ptr<const QPixmap> pictureOf(const QString &name)
{
    static QHash<QString, std::shared_ptr<const QPixmap>> pictures;
    static QDateTime known;
    const QString folder = DataFolder + u"images/"_qs;
    if (const QDateTime changed = QFileInfo(folder).lastModified(); changed != known) {
        known = changed;
        pictures.clear();
    }
    const QString file = folder + MakeSafeName(name) + u".png"_qs;
    const auto found = pictures.constFind(file);
    if (found != pictures.cend())
        return *found;
    const QPixmap picture(file);
    return *pictures.insert(file,
                            picture.isNull() ? nullptr : std::make_shared<const QPixmap>(picture));
}

QString flagPictureName(const QString &flag)
{
    static const QHash<QChar, QString> names = {{u'C', u"checker"_qs}, {u'K', u"checker"_qs},
                                                {u'G', u"green"_qs},   {u'R', u"red"_qs},
                                                {u'W', u"white"_qs},   {u'Y', u"yellow"_qs}};
    return names.value(flagLetter(flag), u"unflagged"_qs);
}

std::shared_ptr<const QPixmap> flagPicture(const QString &name)
{
    if (auto own = pictureOf(u"flag_"_qs + name))
        return own;
    static QHash<QString, std::shared_ptr<const QPixmap>> drawn;
    auto &picture = drawn[name];
    if (!picture)
        picture = std::make_shared<const QPixmap>(drawnFlag(name));
    return picture;
}
