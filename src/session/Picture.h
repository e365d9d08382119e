#pragma once

#include <QByteArray>
#include <QString>

#include <memory>

/// The picture of a car's number, as its file holds it; the grids decode and keep it.
struct Picture
{
    QString file;
    QByteArray bytes;
};

/// The picture that a car owns, or none. Streams carry it as 8 zero bytes.
using PictureRef = std::shared_ptr<const Picture>;

/// None when the file is missing or no BMP, PNG or JPEG file.
PictureRef loadPicture(const QString &file);
