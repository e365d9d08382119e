#pragma once

#include "Transfer.h"

/// Where finished logs are sent to, from the logging configuration beside the program settings.
struct LogServer
{
    FtpServer ftp;
    QString folder;
    bool isConfigured = false; ///< there is such a file; without a host the log is only packed
};
LogServer readLogServer();

/// Packs the log into an archive beside it and sends that. The announcement that tells how it went
/// is empty when there is nothing to tell. For a job.
QString uploadLog(const QString &log, const LogServer &server, bool onCommand);
