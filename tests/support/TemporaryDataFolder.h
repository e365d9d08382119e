#pragma once

#include "StartUp.h"

#include <QTemporaryDir>

/// Gives a test a data folder of its own.
class TemporaryDataFolder
{
public:
    TemporaryDataFolder() { DataFolder = m_folder.path() + u'/'; }
    ~TemporaryDataFolder() { DataFolder = m_former; }

private:
    Q_DISABLE_COPY(TemporaryDataFolder)

    QTemporaryDir m_folder;
    QString m_former = DataFolder;
};
