#include "ClearSession.h"

#include "BestTimes.h"
#include "Derived.h"
#include "DisplayView.h"
#include "Host.h"
#include "LapCharts.h"
#include "LinePassages.h"
#include "MissingDatabase.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "Registry.h"
#include "Replaying.h"
#include "SessionStore.h"
#include "StartUp.h"
#include "Track.h"

#include <QFileInfo>

namespace {

void clearOrders()
{
    for (TArrayOfScoreboard *order :
         {&LiveOrder, &BestTimeOrder, &QualifyingOrder, &BestValidLapOrder, &TrackProgressOrder,
          &LastLapOrder, &OnTrackOrder, &PitLaneOrder, &TrackPositionOrder})
        order->clear();
    TrackProgressClassList.clear();
    ChangedResults.fill(true);
    LeaderLapTime = 0;
}

void clearLaps()
{
    LapChanged(-1);
    LapChart.clear();
    LeaderLapList.clear();
    LapLineCrossings.clear();
    passedLines.clear();
    LapIndexes = {};
    SessionOptimalLap = DefaultLap = CautionLap = {};
    basisOfBestTimes = {};
    TelemetryLog.clear(); // an element per car
}

/// The texts of the last track records go too, or the feed would repeat them in vain.
void clearTrack()
{
    TTrackData &track = TrackRecord;
    if (!isTrackKindKnown())
        track.Venue.clear();
    track.TrackName.clear();
    track.TrackInfoText.clear();
    track.TimeLineText.clear();
    track.SectionCount = track.LapSectionCount = track.SplitSectionCount = track.TrapCount = 0;
    track.ControlLineIndex = track.PitControlLineIndex = 0;
    track.MinimumLapTime = 0; // in time units, which the next run may not share
    track.OutLapSectionIndex = track.InLapSectionIndex = -1;
    PitInLineIndex = PitOutLineIndex = PitSectionIndex = -1;
    track.MapDefined = track.IsOval = false;
    for (DynArray<TSectionData> *sections :
         {&track.Sections, &track.TrapSections, &track.PitSections, &track.SplitSections})
        sections->clear();
    track.TimeLines.clear();
}

} // namespace

QString StartUpDatabase()
{
    const QString ending = SessionIsReplayed ? u"_replay.abs"_qs : u".abs"_qs;
    return QFileInfo(changeExtension(DataFilePath, ending)).fileName();
}

bool isStartUpDatabase(const QString &file)
{
    const QString name = QFileInfo(file).completeBaseName();
    const QString usual = QFileInfo(StartUpDatabase()).completeBaseName();
    const QString rest = name.mid(usual.size());
    return name.startsWith(usual)
        && std::ranges::all_of(rest, [](QChar c) { return c == u'_' || c.isDigit(); });
}

void ClearSession()
{
    ClearModel();
    // The file of the former session keeps its rows.
    if (SessionDatabase.isOpen() || !missingSessionDatabase().isEmpty())
        OpenSessionDatabase(StartUpDatabase(), true);
    host().sessionCleared();
}

void ClearModel()
{
    ClearResults();
    ClearCompetitors();
    ResetSessionInfo();
    FlagPeriods.clear();
    AnnouncementList.clear();
    clearTrack();
}

void ClearResults()
{
    ShowLiveSession(); // the replayed view is of a session that is going
    clearOrders();
    ClassList.clear();
    TeamCarIndex = CurrentQualifier = -1;
    MostLapsLed = 0;
    clearLaps();
}
