#pragma once

#include <QStringList>

QString GetLocalComputerName();
QString GetLocalUserName();

/// "1.0.0.0" for the running program, empty for files that carry no version.
QString GetFileVersionString(const QString &fileName);
/// What the program says about itself, as "label = value" lines.
QStringList LoadVersionInfo();
