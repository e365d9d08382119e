#pragma once

#include <QByteArray>
#include <QString>

/// Texts in Windows code page 1252, one byte per character.

QString fromAnsi(QByteArrayView bytes);
/// The text of a file that does not tell its encoding: UTF-8 or, where it is none, the code page.
QString fromUtf8OrAnsi(QByteArrayView bytes);
/// What the code page lacks becomes "?"; `complete` tells whether there was nothing of the kind.
QByteArray toAnsi(const QString &text, bool *complete = nullptr);
