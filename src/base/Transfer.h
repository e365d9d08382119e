#pragma once

#include "Limits.h"
#include "Outcome.h"

#include <QIODevice>

/// Files over the network. These functions wait for the other side, so a job runs them. They give
/// up when it has been silent for a while. No reason holds a password.

struct TransferOutcome : Outcome
{
    bool connected = false; ///< the server answered and took the account
};

struct FtpServer
{
    QString host; ///< "name" or "name:port"
    QString user;
    QString password;
    bool passive = true;
};

inline constexpr int SilenceSeconds = 30;

/// The program ends, and waits for its jobs: no transfer, under way or yet to begin, lasts longer
/// than this from now on. Below 0: as long as it takes.
void endTransfersWithin(int milliseconds);

/// Sends a file; the remote one is named with its folder.
TransferOutcome ftpPut(const FtpServer &server, const QString &file, const QString &remoteFile,
                       int silenceSeconds = SilenceSeconds);

/// Writes what stands at a web address into the target. After a failure the target may hold a part
/// of it.
TransferOutcome httpGet(const QString &address, QIODevice &target,
                        qint64 limit = Limits::InflatedBytes, int silenceSeconds = SilenceSeconds);
