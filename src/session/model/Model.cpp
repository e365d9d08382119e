/*
 * Defines the globals of the live session and its settings, and chooses which session the windows
 * read. ReplayState.Active decides: while it is set, the accessors return members of ReplayState,
 * otherwise the live globals. The const accessors go through the changeable ones, so that readers
 * and writers get the same list.
 */
#include "Model.h"

#include "ClearSession.h"
#include "Derived.h"
#include "DisplayView.h"
#include "FeedNews.h"
#include "Limits.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "Replaying.h"
#include "Silence.h"

// The list that ModelSettings.h declares as extern is expanded again here and in ResetModel(), so
// a setting is entered once: MaxTrapLength becomes "double MaxTrapLength = 70.0;".
#define DEFINE_SETTING(Type, name, initial) Type name = initial;
MODEL_SETTINGS(DEFINE_SETTING)
#undef DEFINE_SETTING

ArrayOfCompetitors CompetitorList;
TSessionInfo SessionRecord;
TTrackData TrackRecord;
ArrayOfLeaders ClassList;
ArrayOfFlagInfo FlagPeriods;

TArrayOfScoreboard LiveOrder;
TArrayOfScoreboard BestTimeOrder;
TArrayOfScoreboard QualifyingOrder;
TArrayOfScoreboard BestValidLapOrder;
TArrayOfScoreboard TrackProgressOrder;
TArrayOfScoreboard LastLapOrder;
TArrayOfScoreboard OnTrackOrder;
TArrayOfScoreboard PitLaneOrder;
TArrayOfScoreboard TrackPositionOrder;
ArrayOfLeaders TrackProgressClassList;

DynArray<DynArray<TLapInfo>> LapChart;
TLapTimesArray LeaderLapList;
DynArray<TLapDetails> LapLineCrossings;
TLapIndexes LapIndexes;

TLapTimes SessionOptimalLap;
TLapTimes DefaultLap;
TLapTimes CautionLap;
DynArray<TSectionTimes> ShortestSectionTimes;

DynArray<TAnnouncements> AnnouncementList;
ArrayOfTelemLog TelemetryLog;
ArrayOfHeatMap HeatMapColors;
DynArray<qint32> Palette;
DynArray<qint32> PointsTable;
qint32 LapLedPoints;
qint32 MostLapsLedPoints;
qint32 MostLapsLed;

QString TeamCarList;
qint32 TeamCarIndex = -1;
qint32 CurrentQualifier = -1;
constexpr qint32 FirstCarColor = 0x008000; // green
qint32 DefaultCarColor = FirstCarColor;
qint32 LeaderLapTime;

TReplayState ReplayState;

const ArrayOfCompetitors &DisplayCompetitors()
{
    return ChangeableCompetitors();
}

// The choice is made at the call: a reference kept while ReplayState.Active changes stays with the
// former list.
ArrayOfCompetitors &ChangeableCompetitors()
{
    return ReplayState.Active ? ReplayState.Competitors : CompetitorList;
}

const TArrayOfScoreboard &DisplayOrder()
{
    return ChangeableOrder();
}

TArrayOfScoreboard &ChangeableOrder()
{
    return ReplayState.Active ? ReplayState.LiveOrder : LiveOrder;
}

TSessionInfo &ShownSession()
{
    return ReplayState.Active ? ReplayState.Session : SessionRecord;
}

const TCompetitorInfo &TeamCarRecord()
{
    // Static, so that the reference returned when there is no team car outlives the call.
    static const TCompetitorInfo none;
    // TeamCarIndex counts in the live CompetitorList, so a replay brings its own record.
    if (ReplayState.Active)
        return ReplayState.TeamCar;
    return CompetitorList.has(TeamCarIndex) ? CompetitorList[TeamCarIndex] : none;
}

void ResetModel()
{
#define RESET_SETTING(Type, name, initial) name = initial;
    MODEL_SETTINGS(RESET_SETTING)
#undef RESET_SETTING

    ClearResults();
    CompetitorList.clear();
    CompetitorList.reserve(Limits::Cars); // so that a car stays where it is when another one comes
    SessionRecord = {};
    TrackRecord = {};
    FlagPeriods.clear();
    ShortestSectionTimes.clear();
    AnnouncementList.clear();
    HeatMapColors.clear();
    Palette.clear();
    PointsTable.clear();
    LapLedPoints = MostLapsLedPoints = 0;
    TeamCarList.clear();
    DefaultCarColor = FirstCarColor;
    FeedIsReplayed = SessionIsReplayed = SkipRecords = false;
    // The member initialisers apply: crossed and result return to -1, no car, since 0 is a valid
    // index.
    News = {};
    ChangedResults = {};
    StartSetByUser = 0;
    LatestSilence = LatestLongSilence = {};
    LatestClockReading = {};
}
