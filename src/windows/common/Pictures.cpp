#include "Pictures.h"

#include "StartUp.h"
#include "TextLiterals.h"
#include "TextTools.h"

#include <QDateTime>
#include <QFileInfo>
#include <QHash>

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
