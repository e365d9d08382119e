#include "LogUpload.h"

#include "Archive.h"
#include "DateTimes.h"
#include "Paths.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QFileInfo>

LogServer readLogServer()
{
    QString file = changeExtension(DataFilePath, u"_logging.config"_qs);
    if (!QFileInfo::exists(file))
        file = DataFolder + u"logging.config"_qs;
    if (!QFileInfo::exists(file))
        return {};
    const SettingsFile settings(file);
    const auto text = [&settings](const QString &key) { return settings.text(u"FTP"_qs, key); };
    return {{text(u"HostName"_qs), text(u"UserName"_qs), text(u"Password"_qs),
             settings.boolean(u"FTP"_qs, u"Passive"_qs, true)},
            text(u"HostDirName"_qs),
            true};
}

TransferOutcome uploadArchive(const QString &archive, const FtpServer &server,
                              const QString &folder)
{
    const QString remote = folder + u'/' + QFileInfo(archive).fileName();
    TransferOutcome sent = ftpPut(server, archive, remote);
    if (!sent && !sent.connected) {
        sent.reason =
            u"File %1 NOT Sent. Could not connect to server: %2"_qs.arg(archive, server.host);
        return sent;
    }
    QString text = u"File %1 Sent to %2:%3"_qs;
    if (!sent) {
        sent.succeeded = ftpPut(server, archive, remote).succeeded;
        text = sent ? u"File %1 Sent to %2/%3 on 2nd attempt."_qs : u"File %1 NOT Sent to %2/%3"_qs;
    }
    sent.reason = text.arg(archive, server.host, remote);
    return sent;
}

QStringList uploadLog(const LogFiles &files, const LogServer &server, bool onCommand)
{
    const QString archive = changeExtension(files.log, u".zip"_qs);
    const auto at = [] { return u" @ "_qs + formatDateTime(u"yyyy-MM-dd h:mm:ss"_qs, now()); };
    const QString notSent = u"File %1 NOT Sent."_qs.arg(archive);
    const QString failedAt = onCommand ? at() : QString();
    std::vector<ArchiveFile> packedFiles;
    for (const QString &file : {files.log, files.csv})
        if (!file.isEmpty())
            packedFiles.push_back({file, QFileInfo(file).fileName()});
    if (const Outcome packed = createArchive(archive, packedFiles); !packed)
        return {notSent + u' ' + packed.reason + failedAt};
    if (server.ftp.host.isEmpty())
        return {};

    const TransferOutcome sent = uploadArchive(archive, server.ftp, server.folder);
    if (sent)
        return {sent.reason + at()};
    if (sent.connected)
        return {notSent + failedAt};
    return onCommand
        ? QStringList{u"Could not connect to "_qs + server.ftp.host, sent.reason + at()}
        : QStringList{sent.reason};
}
