#include "TextFile.h"

#include "AnsiText.h"
#include "TextLiterals.h"

#include <QSaveFile>

Outcome writeTextFile(const QString &path, const QString &text)
{
    bool complete = true;
    QByteArray bytes = toAnsi(text, &complete);
    if (!complete)
        bytes = "\xEF\xBB\xBF" + text.toUtf8();
    QSaveFile file(path);
    if (file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() && file.commit())
        return {true};
    return {false, u"Can't write "_qs + path + u"\r\n"_qs + file.errorString()};
}
