#pragma once

#include <QString>

inline const QString ProgramTitle = QStringLiteral("Ostrand Velorin T&S Analysis Module");
/// The version of the running program file.
QString ProgramVersion();
