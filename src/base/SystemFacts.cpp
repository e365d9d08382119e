#include "SystemFacts.h"

#include "TextLiterals.h"
#include "TextTools.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QNetworkInterface>
#include <QProcess>
#include <QSysInfo>

QString GetLocalComputerName()
{
    return QSysInfo::machineHostName();
}

QString GetLocalUserName()
{
    for (const char *variable : {"USER", "USERNAME"}) {
        if (QString name = qEnvironmentVariable(variable); !name.isEmpty())
            return name;
    }
    return QFileInfo(QDir::homePath()).owner();
}

QStringList GetLocalIPAddresses()
{
    QStringList addresses;
    for (const QHostAddress &address : QNetworkInterface::allAddresses()) {
        if (address.protocol() == QAbstractSocket::IPv4Protocol && !address.isLoopback())
            addresses.append(address.toString());
    }
    return addresses;
}

QString GetFileVersionString(const QString &fileName)
{
    const QString program = QFileInfo(QCoreApplication::applicationFilePath()).canonicalFilePath();
    return QFileInfo(fileName).canonicalFilePath() == program ? QStringLiteral(VELORIN_VERSION)
                                                              : QString();
}

DateTime GetFileDateTime(const QString &fileName)
{
    const QFileInfo file(fileName);
    if (!file.isFile())
        return now();
    const QDateTime written = file.lastModified();
    return toDateTime(written.addMSecs(-(written.toMSecsSinceEpoch() % 2000)));
}

QString GetKnownFolderPath(QStandardPaths::StandardLocation folder)
{
    return QStandardPaths::writableLocation(folder);
}

QStringList LoadVersionInfo()
{
    const QString version = QStringLiteral(VELORIN_VERSION);
    const QString file = QFileInfo(QCoreApplication::applicationFilePath()).fileName();
    return {
        u"File Version = "_qs + version,
        u"Original File Name = "_qs + file,
        u"Product Name = "_qs + QCoreApplication::applicationName(),
        u"Product Version = "_qs + version,
    };
}

bool IsProcessElevated()
{
    return QFileInfo(u"/proc/self"_qs).ownerId() == 0; // root
}

bool IsAdministrator()
{
    return IsProcessElevated();
}

bool RunElevated(const QString &program, const QStringList &parameters)
{
    // The new process starts with an empty environment, but needs the screen.
    QStringList arguments{u"env"_qs};
    for (const char *variable : {"DISPLAY", "XAUTHORITY"}) {
        if (qEnvironmentVariableIsSet(variable))
            arguments.append(QLatin1String(variable) + u'=' + qEnvironmentVariable(variable));
    }
    return QProcess::startDetached(u"pkexec"_qs, arguments + QStringList(program) + parameters);
}

QString UrlDecode(const QString &text)
{
    QString decoded;
    for (qsizetype i = 0; i < text.size(); ++i) {
        bool isCode = false;
        const QStringView digits = QStringView(text).mid(i + 1, 2);
        const ushort code =
            text[i] == u'%' && digits.size() == 2 ? digits.toUShort(&isCode, 16) : 0;
        if (isCode && code >= u' ' && code != 0x7F) {
            decoded += QChar(code);
            i += 2;
        } else {
            decoded += text[i] == u'+' ? QChar(u' ') : text[i];
        }
    }
    return decoded;
}

namespace {

qsizetype behindLastDelimiter(const QString &url, const QString &delimiters)
{
    qsizetype end = url.size();
    while (end > 0 && !delimiters.contains(url[end - 1]))
        --end;
    return end;
}

} // namespace

QString UrlDirectory(const QString &url, const QString &delimiters)
{
    return UrlDecode(url.left(behindLastDelimiter(url, delimiters)));
}

QString UrlFileName(const QString &url, const QString &delimiters)
{
    return MakeSafeName(UrlDecode(url.mid(behindLastDelimiter(url, delimiters))));
}

QString ScrambleText(const QString &text, const QString &alphabet)
{
    const QStringView letters = alphabet.isEmpty() ? QStringView(ScrambleAlphabet) : alphabet;
    QString scrambled;
    qsizetype offset = letters.size() / 2;
    for (const QChar c : text) {
        const qsizetype position = letters.indexOf(c);
        if (position < 0) {
            scrambled.prepend(c);
            continue;
        }
        scrambled.prepend(letters[(position + offset) % letters.size()]);
        offset = position;
    }
    return scrambled;
}
