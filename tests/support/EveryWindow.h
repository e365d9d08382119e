#pragma once

#include "DockHost.h"
#include "MainParts.h"
#include "MapFiles.h"
#include "Model.h"
#include "SettingsFile.h"
#include "TimeCards.h"
#include "WindowKinds.h"

/// The map of the simulated road course, where the program finds it at its start.
inline void provideTrackMap(SettingsFile &settings)
{
    feed::writeMapFiles(feed::makeTrack(false, 25), DataFolder + u"Maps/map.csv"_qs);
    settings.setText(u"TrackMap"_qs, u"Path"_qs, DataFolder + u"Maps/"_qs);
}

/// One of every kind, some of them docked.
inline void openEveryWindow(const TfrmMain &window)
{
    for (const WindowKind &kind : windowKinds()) {
        if (!kind.numbered && (kind.isInLayouts || !kind.menuItem.isEmpty()))
            windowFor(kind.name)->setVisible(true);
        else if (kind.numbered && windowsOf(kind).empty())
            openNumbered(kind);
    }
    if (TimeCards().empty())
        shell().showTimeCard(TeamCarList);

    const std::pair<QString, DockSite *> docked[] = {
        {u"frmRunningOrder"_qs, window.pnlTop},
        {u"frmLinearMap"_qs, window.pnlRightSide},
        {u"F4"_qs, window.pgMain},
        {u"frmLapChart"_qs, window.pgMaster},
        {u"frmFlagTimes"_qs, TfrmDockHost::instance().pgPageControl},
    };
    for (const auto &[name, site] : docked)
        windowFor(name)->dockInto(*site);
    TfrmDockHost::instance().setVisible(true);
    window.pgMaster->setCurrentIndex(0);
}
