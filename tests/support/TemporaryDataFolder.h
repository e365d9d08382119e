#pragma once

#include "StartUp.h"

#include <QTemporaryDir>

/// Gives a test a data folder of its own, and the program's files their names in it.
class TemporaryDataFolder
{
public:
    TemporaryDataFolder()
    {
        DataFolder = m_folder.path() + u'/';
        DataFilePath = DataFolder + QStringLiteral("velorin");
    }
    ~TemporaryDataFolder()
    {
        DataFolder = m_formerFolder;
        DataFilePath = m_formerPath;
    }

private:
    Q_DISABLE_COPY(TemporaryDataFolder)

    QTemporaryDir m_folder;
    const QString m_formerFolder = DataFolder;
    const QString m_formerPath = DataFilePath;
};
