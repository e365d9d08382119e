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

/// Packs the log into an archive beside it and sends that. The announcements tell how it went. For
/// a job.
QStringList uploadLog(const QString &log, const LogServer &server, bool onCommand);
