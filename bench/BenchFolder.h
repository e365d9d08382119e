#pragma once

#include "EveryWindow.h"
#include "Paths.h"
#include "SessionStore.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "TimeCard.h"

#include <QTemporaryDir>

/// Before the application is made: windows are painted, for a screen of 1920 x 1080 that isn't
/// there.
inline void paintOffScreen()
{
    qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" BENCH_SCREEN);
}

/// As a user leaves them for every layout, with a team car and its time card following the race.
inline void keepEveryWindowOpen(MainParts &program)
{
    TeamCarList = u"24"_qs;
    program.options.setTeamCar();
    openEveryWindow(program.window);
    TimeCards().front()->mnuLiveUpdate.setChecked(true);
    program.settings.saveProgramSettings();
    for (const QDeadlineTimer painted(50); !painted.hasExpired();) // all of them at once
        QCoreApplication::processEvents();
}

/// A new data folder, whose settings name a timing server on this machine.
class BenchFolder
{
public:
    explicit BenchFolder(int port)
    {
        DataFolder = folderPath(m_folder.path());
        DataFilePath = DataFolder + u"velorin"_qs;
        SettingsFile settings(DataFolder + u"velorin.ini"_qs);
        for (const QString &server : {u"Primary"_qs, u"ClientSocket"_qs}) {
            settings.setText(server, u"Addr"_qs, u"127.0.0.1"_qs);
            settings.setInteger(server, u"Port"_qs, port);
        }
        provideTrackMap(settings);
        settings.update();
    }
    ~BenchFolder() { CloseSessionDatabase(); }

private:
    const QTemporaryDir m_folder;
};
