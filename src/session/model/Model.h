#pragma once

#include "CompetitorRecords.h"
#include "OrderRecords.h"
#include "SessionRecords.h"
#include "TrackRecords.h"

/// The whole live session. The decoders and the routines of this folder write it, every window
/// reads it; all of it belongs to the UI thread. A car's index in CompetitorList is what orders,
/// look-ups and marks hold; -1 is none.

extern ArrayOfCompetitors CompetitorList;
extern TSessionInfo SessionRecord;
extern TTrackData TrackRecord;
extern ArrayOfLeaders ClassList; ///< in the order in which the classes were first seen
extern ArrayOfFlagInfo FlagPeriods;

// Orders over the car list
extern TArrayOfScoreboard LiveOrder; ///< the running order
extern TArrayOfScoreboard BestTimeOrder; ///< by best lap time
extern TArrayOfScoreboard QualifyingOrder;
extern TArrayOfScoreboard BestValidLapOrder; ///< by best clean-air lap
extern TArrayOfScoreboard TrackProgressOrder; ///< from the time-line crossings
extern TArrayOfScoreboard LastLapOrder; ///< active cars by last lap time
extern TArrayOfScoreboard OnTrackOrder;
extern TArrayOfScoreboard PitLaneOrder;
extern TArrayOfScoreboard TrackPositionOrder; ///< on track, then in the pit lane
extern ArrayOfLeaders TrackProgressClassList; ///< class leaders of TrackProgressOrder

extern DynArray<DynArray<TLapInfo>> LapChart; ///< per lap the cars in the order of their crossing
extern TLapTimesArray LeaderLapList; ///< per lap the lap of the car that led it
extern DynArray<TLapDetails> LapLineCrossings;

/// The sections and time lines by whose indexes the laps hold their times; empty = the present
/// ones.
struct TLapIndexes
{
    DynArray<TSectionData> Sections;
    DynArray<TTimeLine> TimeLines;
};
extern TLapIndexes LapIndexes;

// Reference laps: a time per section
extern TLapTimes SessionOptimalLap; ///< the session's best sections, the car number in Section
extern TLapTimes DefaultLap; ///< green reference times of the track
extern TLapTimes CautionLap; ///< reference times under yellow
extern DynArray<TSectionTimes>
    ShortestSectionTimes; ///< the shortest plausible time of each section

extern DynArray<TAnnouncements> AnnouncementList;
extern ArrayOfTelemLog TelemetryLog;
extern ArrayOfHeatMap HeatMapColors;
extern DynArray<qint32> Palette; ///< car colours
extern DynArray<qint32> PointsTable;
extern qint32 LapLedPoints;
extern qint32 MostLapsLedPoints;
extern qint32 MostLapsLed;

extern QString TeamCarList; ///< team car numbers, comma-separated
extern qint32 TeamCarIndex; ///< the first team car, -1 = none
extern qint32 CurrentQualifier; ///< the car on its qualifying run, -1 = none
extern qint32 DefaultCarColor;
extern qint32 LeaderLapTime; ///< the lap time that the leader's finish is projected with

/// A replayed session, shown in place of the live one while it is active.
struct TReplayState
{
    bool Active = false;
    TSessionInfo Session;
    ArrayOfCompetitors Competitors;
    TCompetitorInfo TeamCar;
    TArrayOfScoreboard LiveOrder, BestTimeOrder, QualifyingOrder, BestValidLapOrder,
        TrackProgressOrder, LastLapOrder, OnTrackOrder, PitLaneOrder, TrackPositionOrder;
    ArrayOfLeaders ClassList, TrackProgressClassList;
    TLapTimes SessionOptimalLap, DefaultLap, CautionLap;
};
extern TReplayState ReplayState;

// What the windows show: the live session, or the replayed one.
const ArrayOfCompetitors &DisplayCompetitors();
const TArrayOfScoreboard &DisplayOrder();
TSessionInfo &ShownSession();
/// The first team car; an empty record when there is none.
const TCompetitorInfo &TeamCarRecord();

/// Puts every global of the model and of its settings back to its initial value.
void ResetModel();
