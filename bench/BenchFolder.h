#pragma once

#include "Paths.h"
#include "SessionStore.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QTemporaryDir>

/// A new data folder, whose settings name a timing server on this machine.
class BenchFolder
{
public:
    explicit BenchFolder(int port)
    {
        DataFolder = folderPath(m_folder.path());
        DataFilePath = DataFolder + u"velorin"_qs;
        SettingsFile settings(DataFolder + u"velorin.ini"_qs);
        settings.setText(u"Primary"_qs, u"Addr"_qs, u"127.0.0.1"_qs);
        settings.setInteger(u"Primary"_qs, u"Port"_qs, port);
        settings.update();
    }
    ~BenchFolder() { CloseSessionDatabase(); }

private:
    const QTemporaryDir m_folder;
};
