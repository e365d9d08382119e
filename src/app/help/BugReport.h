#pragma once

#include "Archive.h"
#include "Transfer.h"

/// Where bug reports go, from the section "BugReport" of the program settings.
struct BugReportSettings
{
    FtpServer ftp; ///< without a host the report is only packed
    bool isPasswordForHost; ///< else that server gets nothing
    QString folder; ///< on the server
    QString supportAddress;
    QString installation; ///< names the sender
};
BugReportSettings readBugReportSettings();
/// Holds the password of that account and the host that it was entered for, a line each. No archive
/// of the program takes it in.
QString bugReportPasswordFile();

QString bugReportArchive(const QString &installation);
/// Crash reports and settings.
std::vector<ArchiveFile> bugReportFiles();
/// The raw-feed logs that the user wants in it.
std::vector<ArchiveFile> askForLogs();
