#pragma once

#include <QPixmap>

#include <memory>

/// The picture that the user has for an engine or a make, "images/NAME.png" in the data folder;
/// null for none. A file is read once; the time of the folder tells when there are others.
std::shared_ptr<const QPixmap> pictureOf(const QString &name);
