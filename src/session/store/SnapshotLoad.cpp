#include "SnapshotLoad.h"

#include "CarSettings.h"
#include "ClassRanks.h"
#include "ClearSession.h"
#include "Crossings.h"
#include "Derived.h"
#include "FeedNews.h"
#include "Fuel.h"
#include "Guarded.h"
#include "LapCharts.h"
#include "LapStatistics.h"
#include "Limits.h"
#include "ModelSettings.h"
#include "Registry.h"
#include "Restore.h"
#include "RunningOrders.h"
#include "SectionReferences.h"
#include "SessionLoad.h"
#include "SessionStore.h"
#include "SnapshotLimits.h"
#include "StintRows.h"
#include "StruckLaps.h"
#include "Track.h"

namespace {

int rebuilding = 0;

void rebuildTrack()
{
    LapIndexes = {TrackRecord.Sections.clone(), TrackRecord.TimeLines.clone()};
    RebuildSections(true);
}

/// An order or a best that fails is left to the next change of the session. The car list stays as
/// it was saved: cars without a result are ranked by that.
void rebuildOrders()
{
    TeamCarIndex = FindOrAddCompetitor(TeamCarList.section(u',', 0, 0).trimmed());
    guarded("TakeOrdersFromPositions", TakeOrdersFromPositions);
    guarded("SortRunningOrder", SortRunningOrder);
    guarded("SortByBestTime", SortByBestTime);
    guarded("UpdateClassLeaders", UpdateClassLeaders);
    LapChanged(-1);
    RebuildLapChart(false);
}

void finishResults()
{
    RebuildSectionReferences();
    guarded("RecalculateBestLaps", RecalculateBestLaps);
    ChangedResults.fill(true);
    guarded("EnsureAll", EnsureAll);
    News.laps = News.positions = News.splits = true;
}

/// The sender has no times of the user's own sections.
void timeOwnSections(TCompetitorInfo &car)
{
    if (std::ranges::any_of(SectionKinds(), &SectionKind::isCustom))
        RebuildCompetitorCrossings(car, true);
}

/// What the user has set stays. The cars of another run than this have left the model by now.
void keepUserSettings(SnapshotParts &parts)
{
    parts.session.MetricUnits = SessionRecord.MetricUnits;
    parts.session.CombineQualifying = SessionRecord.CombineQualifying;
    for (TCompetitorInfo &car : parts.cars)
        for (const int index : FindCompetitorsByNumber(car.Number))
            car.CustomAverageLapTime = CompetitorList[index].CustomAverageLapTime;

    DynArray<TSectionData> &sections = parts.track.Sections;
    if (parts.track.TrackName != TrackRecord.TrackName)
        return;
    for (const TSectionData &own : TrackRecord.Sections)
        if (own.SectionType.contains(u'C') && sections.size() < Limits::Sections
            && std::ranges::find(sections, own.Name, &TSectionData::Name) == sections.end())
            sections.append(own);
}

/// A step of its own, or one for each car.
struct Phase
{
    void (*ofSession)() = nullptr;
    void (*ofCar)(TCompetitorInfo &car) = nullptr;
};
constexpr Phase Phases[] = {
    {rebuildTrack},
    {.ofCar = splitLapStatuses},
    {.ofCar = restoreClass},
    {.ofCar = loadUserSettings},
    {.ofCar = timeOwnSections},
    {rebuildOrders},
    {[] { guarded("RecalculateBestTimes", RecalculateBestTimes); }},
    {.ofCar = restoreSectionBests},
    {.ofCar = restoreLapBests},
    {bookFuelOfAllCars},
    {finishResults},
};

} // namespace

SnapshotLoad::SnapshotLoad(QIODevice &stream) : m_reader(stream) {}

SnapshotLoad::~SnapshotLoad()
{
    rebuilding -= m_isRebuilding;
    freeByAndBy(std::move(m_reader.parts.cars));
}

bool SnapshotLoad::isRebuilding()
{
    return rebuilding > 0;
}

bool SnapshotLoad::step()
{
    if (!m_isRebuilding) {
        m_outcome.reason = u"It is damaged, or no session."_qs;
        bool goesOn = false;
        guarded("LoadSessionSnapshot", [&] { goesOn = read(); });
        return goesOn;
    }
    bool goesOn = false;
    if (guarded("LoadSessionSnapshot", [&] { goesOn = rebuild(); }) || !m_outcome)
        return goesOn;
    m_outcome = {false, u"Its results can't be worked out."_qs};
    beginRebuild(); // of the former session
    return true;
}

bool SnapshotLoad::read()
{
    SnapshotParts &parts = m_reader.parts;
    const bool goesOn = m_reader.step();
    if (!goesOn && !m_reader.succeeded())
        return false;
    const bool isSound = goesOn ? parts.cars.isEmpty() || holdToLimits(parts.cars.last())
                                : holdToLimits(parts.track, parts.session, parts.flagPeriods);
    if (!isSound) {
        m_outcome.reason = u"It holds numbers beyond the limits."_qs;
        return false;
    }
    if (goesOn)
        return true;
    if (SessionLoad::isRunning()) {
        m_outcome.reason = u"Another session is being restored."_qs;
        return false;
    }
    m_outcome = beforeReplacing(parts);
    if (!m_outcome)
        return false;
    keepUserSettings(parts);
    m_isRebuilding = true;
    ++rebuilding;
    beginRebuild();
    return true;
}

void SnapshotLoad::beginRebuild()
{
    ClearResults();
    m_reader.parts.exchangeWithModel();
    m_phase = 0;
    m_car = 0;
}

bool SnapshotLoad::rebuild()
{
    const Phase &phase = Phases[m_phase];
    if (phase.ofCar && CompetitorList.has(m_car)) {
        phase.ofCar(CompetitorList[m_car++]);
        return true;
    }
    if (phase.ofSession)
        phase.ofSession();
    m_car = 0;
    return ++m_phase < std::size(Phases);
}

bool LoadSessionSnapshot(QIODevice &Stream)
{
    SnapshotLoad load(Stream);
    while (load.step()) {
    }
    return bool(load.outcome());
}

void SaveStints(bool EmptyFirst)
{
    if (!DatabaseEnabled || !SessionDatabase.isOpen())
        return;
    if (!StintsTable.isOpen())
        StintsTable.open();
    if (EmptyFirst)
        StintsTable.remove({{"SessionCode", SessionRecord.SessionCode}});
    for (TCompetitorInfo &car : CompetitorList)
        storeStintsInPlace(car);
    CommitSession();
}
