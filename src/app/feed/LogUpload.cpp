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

QStringList uploadLog(const QString &log, const LogServer &server, bool onCommand)
{
    const QFileInfo file(log);
    const QString archive = changeExtension(log, u".zip"_qs);
    const auto at = [] { return u" @ "_qs + formatDateTime(u"yyyy-mm-dd h:nn:ss"_qs, now()); };
    const QString notSent = u"File %1 NOT Sent."_qs.arg(archive);
    const QString failedAt = onCommand ? at() : QString();
    if (const Outcome packed = createArchive(archive, {{log, file.fileName()}}); !packed)
        return {notSent + u' ' + packed.reason + failedAt};
    const QString &host = server.ftp.host;
    if (host.isEmpty())
        return {};

    const QString remote = server.folder + u'/' + QFileInfo(archive).fileName();
    TransferOutcome sent = ftpPut(server.ftp, archive, remote);
    if (sent)
        return {u"File %1 Sent to %2:%3"_qs.arg(archive, host, remote) + at()};
    if (!sent.connected) {
        const QString reason = u"%1 Could not connect to server: %2"_qs.arg(notSent, host);
        return onCommand ? QStringList{u"Could not connect to "_qs + host, reason + at()}
                         : QStringList{reason};
    }
    sent = ftpPut(server.ftp, archive, remote);
    if (sent)
        return {u"File %1 Sent to %2/%3 on 2nd attempt."_qs.arg(archive, host, remote) + at()};
    return {notSent + failedAt};
}
