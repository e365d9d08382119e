#include "ClassRanks.h"
#include "ClearSession.h"
#include "Crossings.h"
#include "Derived.h"
#include "Guarded.h"
#include "Host.h"
#include "LapCharts.h"
#include "LapStatistics.h"
#include "ModelSettings.h"
#include "Passes.h"
#include "Registry.h"
#include "Restore.h"
#include "RunningOrders.h"
#include "SessionLoad.h"
#include "SessionStore.h"
#include "Snapshot.h"
#include "StintRows.h"
#include "TextTools.h"
#include "Track.h"

namespace {

/// The file in which the session is stored, whatever program has sent it.
void openOwnDatabase()
{
    const TSessionInfo &session = SessionRecord;
    const QString name = session.EventName + u'_' + session.SessionCode + u".abs"_qs;
    OpenSessionDatabase(DatabaseFolder + MakeSafeName(name), false);
}

/// The orders, classes, charts and bests that a stream does not carry. An order or a best that
/// fails is left to the next change of the session.
void rebuildResults()
{
    for (TCompetitorInfo &car : CompetitorList)
        restoreClass(car);
    TeamCarIndex = FindOrAddCompetitor(TeamCarList.section(u',', 0, 0).trimmed());
    guarded("UpdateClassRank", UpdateClassRank);
    guarded("SortRunningOrder", SortRunningOrder);
    guarded("SortByBestTime", SortByBestTime);
    guarded("UpdateClassLeaders", UpdateClassLeaders);
    LapChanged(-1);
    RebuildLapChart(false);
    guarded("RecalculateBestTimes", RecalculateBestTimes);
    for (TCompetitorInfo &car : CompetitorList) {
        restoreSectionBests(car);
        restoreLapBests(car);
    }
    RebuildSectionReferences();
    guarded("RecalculateBestLaps", RecalculateBestLaps);
    LapsChanged = PositionsChanged = SplitsChanged = true;
}

} // namespace

bool LoadSessionSnapshot(QIODevice &Stream)
{
    if (SessionLoad::isRunning() || !ReadSessionSnapshot(Stream))
        return false;
    ReplayState = {}; // shows a session that is gone
    ClearResults();
    LapIndexes = {TrackRecord.Sections.clone(), TrackRecord.TimeLines.clone()};
    return guarded("LoadSessionSnapshot", [] {
        RebuildSections(true);
        openOwnDatabase();
        rebuildResults();
        SaveStints(false);
        // While the question is shown, the feed may run on.
        if (host().confirm(u"Save Line Crossing Log? Used with Line Chart"_qs)) {
            host().caption(u"Saving Line Crossings to database."_qs);
            SaveLineCrossings();
            host().caption(u"Saved Line Crossings to database."_qs);
        }
    });
}

void SaveStints(bool EmptyFirst)
{
    if (!DatabaseEnabled || !SessionDatabase.isOpen())
        return;
    if (!StintsTable.isOpen())
        StintsTable.open();
    if (EmptyFirst)
        StintsTable.remove({{"SessionCode", SessionRecord.SessionCode}});
    for (const TCompetitorInfo &car : std::as_const(CompetitorList))
        for (const TStint &stint : car.StintList)
            saveStintRow(car, stint);
    CommitSession();
}
