#pragma once

#include "Limits.h"
#include "Record.h"

// Times are in time units (milliseconds times SessionRecord.TimeUnitFactor) unless said otherwise.

// clang-format off
/// One section of a lap; also a pass through the pit lane.
#define SECTION_TIMES_FIELDS(FIELD, RESERVED) \
    FIELD(qint32, Lap)                           /* lap number */ \
    FIELD(PooledText, Section)                   /* section name; in the best sections of several cars the number of the car */ \
    FIELD(qint32, SectionTime)                   /* section time */ \
    FIELD(qint32, ElapsedTime)                   /* elapsed time at the section end */ \
    FIELD(qint64, TOD)                           /* time of day at the section end */ \
    FIELD(qint32, StartTOD)                      /* time of day of the start-line crossing */ \
    FIELD(qint32, EndTOD)                        /* time of day of the end-line crossing */ \
    FIELD(double, StartDateTime)                 /* date-time at the start line */ \
    FIELD(double, EndDateTime)                   /* date-time at the end line */ \
    FIELD(qint32, GapOnTrack)                    /* gap to the car ahead on track */ \
    FIELD(PooledText, PriorCar)                  /* number of the car ahead on track */ \
    FIELD(PooledText, Status)                    /* status text of the section crossing */ \
    FIELD(PooledText, TrackStatus)               /* flag letter */ \
    FIELD(qint32, TrackPosition)                 /* the car's on-track position at the section crossing; in best laps and comparisons a rank */ \
    FIELD(qint32, TimesPassed)                   /* times the car was passed in this section */ \
    FIELD(qint32, Passes)                        /* passes the car made in this section */ \
    FIELD(quint8, OTActive)                      /* push-to-pass active flag set by the TimeGear telemetry record */ \
    FIELD(qint32, OTRemain)                      /* push-to-pass remaining at the last crossing of the section */ \
    FIELD(qint32, OTUsed)                        /* push-to-pass used within the section */ \
    RESERVED(Bytes<28>)

DECLARE_RECORD(TSectionTimes, SECTION_TIMES_FIELDS)

/// A car crossing a time line.
#define CROSSING_INFO_FIELDS(FIELD, RESERVED) \
    FIELD(PooledText, Number)                    /* car number */ \
    FIELD(qint64, ElapsedTime)                   /* elapsed time of the crossing */ \
    FIELD(qint64, TOD)                           /* time of day of the crossing */ \
    FIELD(PooledText, TrackStatus)               /* flag letter */ \
    FIELD(PooledText, CrossingStatus)            /* crossing status letter */ \
    FIELD(PooledText, Source)                    /* crossing source letter from the feed */ \
    FIELD(qint32, Lap)                           /* lap number */ \
    FIELD(PooledText, PriorCar)                  /* number of the car ahead on track at the crossing */ \
    FIELD(qint64, GapOnTrack)                    /* gap to the car ahead on track */ \
    RESERVED(Bytes<5>) \
    FIELD(qint32, OTRemain)                      /* push-to-pass remaining at the crossing */ \
    FIELD(PooledText, TimeLine)                  /* time-line name */ \
    RESERVED(Bytes<16>) \
    FIELD(qint32, TrackPosition)                 /* the car's position in the on-track order at the crossing */ \
    RESERVED(Bytes<8>) \
    FIELD(double, DateTime)                      /* date-time of the crossing */

DECLARE_RECORD(TCrossingInfo, CROSSING_INFO_FIELDS)
template <>
inline constexpr int Limits::Elements<TCrossingInfo> = Limits::TimeLines + 1;

/// One lap of a car; reference and best laps have the same form.
#define LAP_TIMES_FIELDS(FIELD, RESERVED) \
    FIELD(qint32, Position)                      /* overall position at the end of the lap */ \
    FIELD(qint32, ClassPosition)                 /* position in class at the end of the lap */ \
    FIELD(qint32, LapNumber)                     /* lap number */ \
    FIELD(qint64, LapTime)                       /* lap time */ \
    FIELD(qint64, ElapsedTime)                   /* elapsed session time at the end of the lap */ \
    FIELD(qint64, TOD)                           /* time of day at the end of the lap */ \
    FIELD(PooledText, GapToLeader)               /* gap to the leader at the end of the lap */ \
    FIELD(PooledText, GapToAhead)                /* gap to the car ahead at the end of the lap */ \
    FIELD(qint32, Passes)                        /* passes made by the car during the lap */ \
    FIELD(qint32, TimesPassed)                   /* times the car was passed during the lap */ \
    FIELD(PooledText, LapStatus)                 /* how it ended: "T" on the track, "P" in the pits */ \
    FIELD(PooledText, TrackStatus)               /* flag letter of the lap */ \
    FIELD(PooledText, Driver)                    /* driver of the lap */ \
    FIELD(qint32, GapOnTrack)                    /* gap to the car ahead on track */ \
    FIELD(qint32, MinimumGap)                    /* smallest gap to the car ahead during the lap */ \
    FIELD(qint32, MinGapOnStraights)             /* smallest gap on the straights during the lap */ \
    FIELD(PooledText, PriorCar)                  /* number of the car ahead on track */ \
    FIELD(PooledText, MinimumGapCar)             /* number of the car ahead at the lap's MinimumGap */ \
    FIELD(qint32, LeaderLap)                     /* lap of the leader when this lap ended */ \
    FIELD(qint32, ClassLeaderLap)                /* lap of the class leader when this lap ended */ \
    FIELD(LaterText, CarValues)                  /* toldValues() of the car when the lap ended */ \
    RESERVED(Bytes<16>) \
    FIELD(double, FuelUsed)                      /* fuel used since the last stop, gallons */ \
    FIELD(double, TotalFuelUsed)                 /* fuel used since the start, litres, where a feed measures it */ \
    FIELD(PooledText, TireType)                  /* tyre type on the lap ("A" = alternate tyres) */ \
    FIELD(quint8, IsStopDeleted)                 /* not 0: the user has deleted the pit stop on this lap */ \
    RESERVED(Bytes<3>) \
    FIELD(qint32, OTRemain)                      /* push-to-pass remaining at the end of the lap */ \
    FIELD(qint32, OTUsed)                        /* push-to-pass used during the lap */ \
    FIELD(quint8, Struck)                        /* how it was struck, a Strike; 0 = it counts */ \
    FIELD(double, TrackTemp)                     /* track temperature */ \
    FIELD(double, AmbTemp)                       /* ambient temperature */ \
    FIELD(double, Humidity)                      /* humidity */ \
    FIELD(double, Pressure)                      /* air pressure */ \
    FIELD(double, WindSpeed)                     /* wind speed */ \
    FIELD(PooledText, WindDirection)             /* wind direction */ \
    FIELD(double, WindChill)                     /* wind chill */ \
    FIELD(double, RainToday)                     /* rain today */ \
    FIELD(double, RainYesterday)                 /* rain yesterday */ \
    RESERVED(Bytes<16>) \
    FIELD(DynArray<TSectionTimes>, SectionTimes) /* section times of the lap indexed by section index */ \
    FIELD(DynArray<TCrossingInfo>, Crossings)    /* time-line crossings of the lap indexed by time-line index */ \
    RESERVED(Bytes<8>) \
    RESERVED(Bytes<8>)

DECLARE_RECORD(TLapTimes, LAP_TIMES_FIELDS)
template <>
inline constexpr int Limits::Elements<TLapTimes> = Limits::Laps + 1;
using TLapTimesArray = DynArray<TLapTimes>;

/// A time line with its crossings.
#define LINE_CROSSINGS_FIELDS(FIELD, RESERVED) \
    FIELD(PooledText, TimeLine)                  /* name of the time line */ \
    FIELD(PooledText, LastNumber)                /* number of the car of the latest crossing */ \
    FIELD(qint64, LastElapsedTime)               /* latest elapsed time seen at this line */ \
    FIELD(qint64, LastTOD)                       /* time of day of the latest crossing, TimeGear only */ \
    FIELD(DynArray<TCrossingInfo>, Crossings)    /* the crossings in time order */

DECLARE_RECORD(TLineCrossings, LINE_CROSSINGS_FIELDS)

/// One lap of LapLineCrossings.
#define LAP_DETAILS_FIELDS(FIELD, RESERVED) \
    RESERVED(Bytes<8>) \
    FIELD(DynArray<TLineCrossings>, Lines)       /* per time line the crossings of that lap */

DECLARE_RECORD(TLapDetails, LAP_DETAILS_FIELDS)

/// A car in the lap chart.
#define LAP_INFO_FIELDS(FIELD, RESERVED) \
    FIELD(PooledText, Number)                    /* car number */ \
    FIELD(PooledText, TrackStatus)               /* flag letter of the car's lap */ \
    FIELD(PooledText, LapStatus)                 /* lap status of the car's lap */ \
    FIELD(qint32, ElapsedTime)                   /* elapsed time at the end of the car's lap (lower 32 bits) */ \
    FIELD(qint64, TOD)                           /* time of day at the end of the car's lap */ \
    RESERVED(Bytes<8>)

DECLARE_RECORD(TLapInfo, LAP_INFO_FIELDS)
// clang-format on
