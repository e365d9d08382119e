#pragma once

#include <QByteArray>
#include <QString>

/// Texts in Windows code page 1252, one byte per character.

QString fromAnsi(QByteArrayView bytes);
/// The text of a file: in the encoding of its mark or, without one, UTF-8 or the code page.
QString fromUtf8OrAnsi(QByteArrayView bytes);
/// What the code page lacks becomes "?"; `complete` tells whether there was nothing of the kind.
QByteArray toAnsi(const QString &text, bool *complete = nullptr);
