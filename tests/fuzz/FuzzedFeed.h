#pragma once

#include <QStringList>

/// Takes whatever bytes a feed may bring through both decoders, as the program does, into an empty
/// session with its tables. An empty line ends a burst. A bad record may fail; the result is what
/// else did.
QStringList decodeFeed(QByteArrayView bytes);
