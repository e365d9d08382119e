#pragma once

#include <QString>

/// For a line of a CSV file: quoted when it would not stay one field.
QString csvField(const QString &text, QStringView separator = u",");
