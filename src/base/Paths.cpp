/*
 * Brings a path into one form with native separators, on which the steps for folders and
 * extensions rely.
 */
#include "Paths.h"

#include <QDir>

QString filePath(const QString &text)
{
    QString path = text;
    return QDir::toNativeSeparators(QDir::cleanPath(path.replace(u'\\', u'/')));
}

QString folderPath(const QString &text)
{
    const QString path = filePath(text);
    return path.isEmpty() || path.endsWith(QDir::separator()) ? path : path + QDir::separator();
}

QString changeExtension(const QString &path, const QString &extension)
{
    const qsizetype name = path.lastIndexOf(QDir::separator()) + 1;
    const qsizetype dot = path.lastIndexOf(u'.');
    // A dot that begins the name starts no extension: ".velorin" with ".ini" becomes
    // ".velorin.ini".
    const bool hasExtension = dot > name && dot + 1 < path.size() && path[dot + 1].isLetter();
    return path.left(hasExtension ? dot : path.size()) + extension;
}
