#include "PrimaryMap.h"

#include "CarTracker.h"
#include "Flags.h"
#include "Host.h"
#include "MapsFolder.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Registry.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "TrackDefinition.h"

#include <QDir>
#include <QFileInfo>

const MapLook &primaryMapLook()
{
    static const MapLook initial;
    return PrimaryMap ? PrimaryMap->look : initial;
}

QWidget *primaryMapImage()
{
    return PrimaryMap ? PrimaryMap->DisplayImage : nullptr;
}

void askForMissingMap()
{
    if (!PrimaryMap || !TrackOutline.empty() || PrimaryMap->menu.mnuCircleTrack.isChecked())
        return;
    if (QFileInfo(PrimaryMap->wantedMapFile()).isFile()) {
        if (PrimaryMap->LoadMapFile(PrimaryMap->wantedMapFile()))
            host().announce(u"Loaded Trackmap on 2nd attempt."_qs);
        return;
    }
    const bool hasMaps =
        !QDir(MapsFolder).entryList({u"*.csv"_qs, u"*.zip"_qs}, QDir::Files).isEmpty();
    const bool hadMap = SettingsFile(MainSettingsFile()).hasKey(u"TrackMap"_qs, u"filename"_qs);
    if (hasMaps || hadMap)
        PrimaryMap->menu.mnuLoadMap.click();
    if (TrackOutline.empty())
        PrimaryMap->takeCircle();
}

void readTrackMapAgain()
{
    if (PrimaryMap && !TrackMapFile.isEmpty())
        PrimaryMap->LoadMapFile(TrackMapFile, false);
}

void takeControlLines(const QString &track, const QString &pit)
{
    if (TrackMapFile.isEmpty() || mapKeepsControlLines())
        return;
    // A session that is over keeps its lines. But the feed won't name them again, and a session
    // without any would count no laps.
    if (isCold(SessionRecord.TrackStatus) && FindOrAddTimeLine(TrackRecord.ControlLine, false) >= 0)
        return;
    if (const Outcome set = SetControlLines(track, pit); !set)
        host().message(set.reason);
    redrawAllMaps();
}

QString checkControlLines()
{
    return PrimaryMap ? checkControlLines(PrimaryMap->projection) : QString();
}

void compareSplitsWithLeader(bool withLeader)
{
    for (const QString &name : {u"frmCarTracker"_qs, u"BestSplits"_qs}) {
        if (auto *map = dynamic_cast<TfrmCarTracker *>(Form::byName(name))) {
            map->menu.mnuVsP1.setChecked(withLeader);
            map->UpdateMenuItems();
        }
    }
}
