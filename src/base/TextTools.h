#pragma once

#include <QPoint>
#include <QString>
#include <QStringList>

/// Pads to a width; a longer text is cut to its first `width` characters.
QString PadLeft(const QString &text, int width, const QString &pad);
QString PadRight(const QString &text, int width, const QString &pad);

/// Takes the first field, quoted or not, off the front of a line.
QString ExtractField(const QString &separator, QString &line);

/// The lines of a UTF-16 text file; false when it can't be read.
bool LoadUnicodeTextFile(const QString &fileName, QStringList &lines);

QString MakeReportFileName(const QString &text);
/// The text as one part of a path: every text from outside goes through here first.
QString MakeSafeName(const QString &text);

QPoint RotatePoint(int x, int y, double angle, int centreX, int centreY);
QPoint RotatePointAbout(QPoint point, double angle, QPoint centre);
