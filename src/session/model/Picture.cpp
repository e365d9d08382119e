#include "Picture.h"

#include <QFile>

PictureRef loadPicture(const QString &file)
{
    QFile source(file);
    if (!source.open(QIODevice::ReadOnly))
        return {};
    const QByteArray start = source.peek(4);
    if (!start.startsWith("BM") && !start.startsWith("\x89PNG")
        && !start.startsWith("\xFF\xD8\xFF"))
        return {};
    return std::make_shared<const Picture>(Picture{file, source.readAll()});
}
