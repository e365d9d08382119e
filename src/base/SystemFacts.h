#pragma once

#include "DateTimes.h"

#include <QStandardPaths>
#include <QStringList>

QString GetLocalComputerName();
QString GetLocalUserName();
/// The IPv4 addresses that others reach this computer under.
QStringList GetLocalIPAddresses();

/// "1.0.0.0" for the running program, empty for files that carry no version.
QString GetFileVersionString(const QString &fileName);
/// When the file was last written, to two seconds; the current time when there is none.
DateTime GetFileDateTime(const QString &fileName);
/// Empty when there is none.
QString GetKnownFolderPath(QStandardPaths::StandardLocation folder);
/// What the program says about itself, as "label = value" lines.
QStringList LoadVersionInfo();

/// The process may change what belongs to the system.
bool IsProcessElevated();
bool IsAdministrator();
/// Starts a program with the administrator's rights, for which the system asks the user.
bool RunElevated(const QString &program, const QStringList &parameters = {});

/// "%20" and "+" are blanks. Codes of control characters stay as they are.
QString UrlDecode(const QString &text);
/// The address up to the last of the delimiters, decoded.
QString UrlDirectory(const QString &url, const QString &delimiters);
/// What follows the last delimiter, decoded, as a name that stays in its folder.
QString UrlFileName(const QString &url, const QString &delimiters);

inline constexpr char16_t ScrambleAlphabet[] =
    u"q7w.e_r2t-y:u9i!o(p)a0s/d4f*g+h1j?k#l8z@x,c5v3b&n6m";
/// Makes a text unreadable at a glance; no protection.
QString ScrambleText(const QString &text, const QString &alphabet = {});
