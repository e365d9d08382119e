#pragma once

#include <QPixmap>

#include <memory>

/// The picture that the user has for an engine or a make, "images/NAME.png" in the data folder;
/// null for none. A file is read once; the time of the folder tells when there are others.
std::shared_ptr<const QPixmap> pictureOf(const QString &name);

/// "green", "yellow", "red", "white", "checker" or "unflagged"
QString flagPictureName(const QString &flag);
/// The user's own picture of it, "flag_NAME", else a drawn one.
std::shared_ptr<const QPixmap> flagPicture(const QString &name);
