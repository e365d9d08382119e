#pragma once

#include "Record.h"

#include <QByteArray>
#include <QString>

#include <memory>

/// The picture of a car's number, as its file holds it; the grids decode and keep it.
struct Picture
{
    QString file;
    QByteArray bytes;
};

/// The picture that a car owns, or none. Streams don't carry it.
using PictureRef = std::shared_ptr<const Picture>;
template <>
inline constexpr int ZeroBytes<PictureRef> = 8;

/// None when the file is missing or no BMP, PNG or JPEG file.
PictureRef loadPicture(const QString &file);
