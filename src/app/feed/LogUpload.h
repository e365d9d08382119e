#pragma once

#include "Transfer.h"

#include <QStringList>

/// Where finished logs are sent to, from the logging configuration beside the program settings.
struct LogServer
{
    FtpServer ftp;
    QString folder;
    bool isConfigured = false; ///< there is such a file; without a host the log is only packed
};
LogServer readLogServer();

struct LogFiles
{
    QString log;
    QString csv = {}; ///< of its laps; there may be none
};

// For a job

/// Tries twice. The reason is the announcement, also of a success.
TransferOutcome uploadArchive(const QString &archive, const FtpServer &server,
                              const QString &folder);
/// Packs the files into an archive beside the log and sends that. The announcements tell how it
/// went.
QStringList uploadLog(const LogFiles &files, const LogServer &server, bool onCommand);
