#include "FileWriting.h"

#include "AnsiText.h"
#include "TextLiterals.h"

#include <QSaveFile>

Outcome writeFile(const QString &path, const QByteArray &bytes)
{
    return writeFile(path,
                     [&](QIODevice &file) { return Outcome{file.write(bytes) == bytes.size()}; });
}

Outcome writeFile(const QString &path, const std::function<Outcome(QIODevice &file)> &write)
{
    QSaveFile file(path);
    Outcome written{file.open(QIODevice::WriteOnly)};
    if (written)
        written = write(file);
    // On a full disk commit() alone takes an empty file for a success.
    if (written)
        written.succeeded = file.flush() && file.commit();
    if (!written && written.reason.isEmpty())
        written.reason = u"Can't write %1: %2"_qs.arg(path, file.errorString());
    return written;
}

Outcome writeTextFile(const QString &path, const QString &text)
{
    bool complete = true;
    const QByteArray bytes = toAnsi(text, &complete);
    return writeFile(path, complete ? bytes : "\xEF\xBB\xBF" + text.toUtf8());
}
