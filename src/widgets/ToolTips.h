#pragma once

#include <QString>

/// Texts from feeds and files are shown as they are. With tags in them Qt would take them for
/// HTML, and open the files that they name.
QString forToolTip(const QString &text);
