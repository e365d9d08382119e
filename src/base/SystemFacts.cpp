#include "SystemFacts.h"

#include "TextLiterals.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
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

QString GetFileVersionString(const QString &fileName)
{
    const QString program = QFileInfo(QCoreApplication::applicationFilePath()).canonicalFilePath();
    return QFileInfo(fileName).canonicalFilePath() == program ? QStringLiteral(VELORIN_VERSION)
                                                              : QString();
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
