#pragma once

#include "LapRecords.h"

// Times are in time units (milliseconds times SessionRecord.TimeUnitFactor) unless said otherwise.

/// A place in an order; a new one names no car.
struct TScoreboard
{
    qint32 Index = -1; ///< competitor index of the car at this position
    qint32 Lap = 0; ///< laps completed, or the lap in progress
};
/// Element p is the car at position p; element 0 is not used.
using TArrayOfScoreboard = DynArray<TScoreboard>;

// clang-format off
/// A class with its leader and bests.
#define CLASS_LEADER_FIELDS(FIELD, RESERVED) \
    FIELD(QString, Name)                         /* class name as first seen (trimmed) */ \
    FIELD(qint32, LeaderIndex)                   /* competitor index of the class leader */ \
    FIELD(qint32, BestLapTime)                   /* the class's best lap time */ \
    FIELD(qint32, ClassNumber)                   /* class number of the RMonitor class record */ \
    FIELD(qint32, Color)                         /* class colour */ \
    RESERVED(Bytes<12>) \
    FIELD(TLapTimes, BestSectionsLap)            /* per section the class's best time */ \
    RESERVED(TLapTimes) \
    FIELD(TLapTimes, SectionsLap)                /* a lap with one empty section time per section of the track */ \
    FIELD(qint32, LeaderLaps)                    /* laps of the class leader */ \
    FIELD(qint32, LSPThreshold)                  /* laps-since-pit threshold of the class (ClassMenus.ini) */ \
    FIELD(qint32, MinimumDriveTime)              /* minimum drive time of the class (ClassColors.ini) */ \
    FIELD(qint32, MaximumDriveTime)              /* maximum drive time of the class (ClassColors.ini) */ \
    RESERVED(TArrayOfScoreboard) \
    RESERVED(TArrayOfScoreboard)

DECLARE_LARGE_RECORD(TClassLeader, CLASS_LEADER_FIELDS)
using ArrayOfLeaders = DynArray<TClassLeader>;
// clang-format on
