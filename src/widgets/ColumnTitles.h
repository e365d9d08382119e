#pragma once

#include <QStringList>

#include <optional>

/// ".fields" files hold the titles of a grid's columns, one in each line.

/// At most so many. An empty line gives a blank; a file that can't be read gives nothing.
std::optional<QStringList> readColumnTitles(const QString &file, int most);
/// Leaves a file alone that holds just these.
bool saveColumnTitles(const QString &file, const QStringList &titles);
/// Those that the file has for a grid with these columns, which are also the titles without one.
/// Where none is known the user finds his file under the date.
QStringList storedColumnTitles(const QString &file, const QStringList &columns);
