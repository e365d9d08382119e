#pragma once

#include <QString>

/// For a line of a CSV file: quoted when it would not stay one field. No text is a formula there.
QString csvField(const QString &text, QStringView separator = u",");
/// A "'" stands before what a spreadsheet would take for a formula. Reading takes it off.
QString plainCsvText(const QString &text);
QString textOfCsv(const QString &field);
