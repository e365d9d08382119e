#pragma once

#include "SessionRecords.h"

#include <QMap>
#include <QStringList>

class SettingsFile;
class SettingsSection;

/// Where the titles of a scoreboard come from.

inline constexpr int MostColumns = 50;

/// Without the empty ones, and under the names that they have here.
QStringList asScoreboardTitles(QStringList titles);

/// The file with the longest beginning of the session code as its name; else that of the kind of
/// session, whether it exists or not.
QString DefaultColumnSetFile(const TSessionInfo &session);
/// Up to the first empty line. Nothing when the file can't be read.
std::optional<QStringList> readColumnSet(const QString &file);

/// "Auto Display Mode": those of the session's file, else those that suit the kind of session.
QStringList automaticTitles(const TSessionInfo &session);
/// For a window that has none of its own yet: those of the results grid, then standard ones.
QStringList firstTitles(const QStringList &ofResults);
QStringList storedTitles(const SettingsFile &settings, const QString &section); ///< or none
void storeTitles(SettingsFile &settings, const QString &section, const QStringList &titles);

using ColumnWidths = QMap<QString, int>; ///< by title
void keepWidths(const SettingsSection &section, ColumnWidths &widths);
