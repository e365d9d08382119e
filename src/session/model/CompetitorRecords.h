#pragma once

#include "LapRecords.h"
#include "Picture.h"
#include "TelemetryRecords.h"

// Times are in time units (milliseconds times SessionRecord.TimeUnitFactor) unless said otherwise.

// clang-format off
/// A driver of a car.
#define TEAM_DRIVER_FIELDS(FIELD, RESERVED) \
    RESERVED(Bytes<8>) \
    RESERVED(QString) \
    RESERVED(QString) \
    RESERVED(QString) \
    RESERVED(QString) \
    FIELD(QString, Name)                         /* driver name */ \
    FIELD(QString, EntryText2)                   /* second driver field of the entry-list file */ \
    FIELD(QString, EntryText3)                   /* third driver field of the entry-list file */ \
    FIELD(QString, DriverClassification)         /* classification (rating) text of the driver */ \
    FIELD(qint32, BestLapTime)                   /* best lap time of this driver */ \
    FIELD(qint32, BestLapNumber)                 /* lap number of BestLapTime */ \
    FIELD(qint32, BestLapUpdates)                /* how often BestLapTime has improved */ \
    RESERVED(Bytes<8>)

DECLARE_RECORD(TTeamDriver, TEAM_DRIVER_FIELDS)

/// A stint of one driver.
#define STINT_FIELDS(FIELD, RESERVED) \
    FIELD(QString, SessionCode)                  /* session code */ \
    FIELD(QString, Number)                       /* car number */ \
    FIELD(qint32, TransponderID)                 /* transponder id */ \
    FIELD(QString, DriverName)                   /* driver of the stint */ \
    FIELD(qint32, StartLap)                      /* first lap of the stint */ \
    FIELD(qint32, EndLap)                        /* last lap */ \
    FIELD(double, StartTOD)                      /* date-time at the start */ \
    FIELD(double, EndTOD)                        /* date-time at the end */ \
    FIELD(qint32, StartTime)                     /* elapsed time at the start */ \
    FIELD(qint32, EndTime)                       /* elapsed time at the end */ \
    FIELD(qint32, Duration)                      /* EndTime - StartTime */ \
    FIELD(QString, TireType)                     /* tyre type of the car when the stint row was written */ \
    FIELD(qint32, StartRank)                     /* position at the start */ \
    FIELD(qint32, EndRank)                       /* position at the end */ \
    FIELD(qint32, GreenLaps)                     /* green laps of the stint */ \
    FIELD(qint32, YellowLaps)                    /* other laps of the stint */ \
    FIELD(qint32, BestLap)                       /* lap number of the stint's best lap */ \
    FIELD(double, AverageLapTime)                /* average of all lap times of the stint, seconds */ \
    FIELD(double, GreenAverage)                  /* average of the laps at speed, seconds */ \
    FIELD(double, YellowAverage)                 /* average of the other laps without stops, seconds */ \
    FIELD(double, BestLapTime)                   /* best lap time of the stint, seconds */ \
    RESERVED(QString)

DECLARE_RECORD(TStint, STINT_FIELDS)

/// A car with everything known about it. A TOLD field is what a feed may tell anew from lap to lap:
/// results and laps are stored with it, and the replay remote shows it as it was (ToldValues.h).
#define COMPETITOR_FIELDS(FIELD, RESERVED, TOLD) \
    FIELD(QString, Number)                       /* car number as the feed keys it */ \
    FIELD(QString, DisplayNumber)                /* car number as shown (RMonitor number field) */ \
    FIELD(qint32, TransponderID)                 /* transponder id */ \
    FIELD(QString, LastLapRecordKey)             /* last completed-lap record taken; a repeat is ignored */ \
    FIELD(QString, FirstName)                    /* first name of the driver */ \
    FIELD(QString, LastName)                     /* last name of the driver */ \
    FIELD(QString, CompetitorInfoText)           /* additional data of the RMonitor competitor record */ \
    FIELD(QString, LapStatus)                    /* status letter of the car's current lap */ \
    FIELD(QString, Make)                         /* car make as shown in the results column "Make" */ \
    FIELD(QString, Driver)                       /* current driver name */ \
    FIELD(DynArray<TTeamDriver>, TeamDrivers)    /* the car's drivers */ \
    FIELD(qint32, ClassIndex)                    /* index into ClassList */ \
    FIELD(qint32, Position)                      /* overall position */ \
    FIELD(qint32, PreviousPosition)              /* position before the most recent change */ \
    FIELD(qint32, Laps)                          /* laps completed */ \
    FIELD(qint32, BestLapNumber)                 /* lap number of the best lap */ \
    FIELD(qint32, SecondBestLapNumber)           /* lap number of the second-fastest lap */ \
    FIELD(qint32, TrackPosition)                 /* position in TrackPositionOrder */ \
    FIELD(qint32, GapOnTrack)                    /* gap to the car ahead on track at the last time line */ \
    FIELD(qint32, LapMinimumGap)                 /* smallest gap to the car ahead in the lap in progress */ \
    FIELD(qint32, LapMinGapOnStraights)          /* smallest gap on track at the time lines named in TowTimeLines */ \
    FIELD(qint32, ToldPosition)                  /* overall position that the feed told last; 0 = none */ \
    RESERVED(Bytes<8>) \
    FIELD(qint32, ProjectedLapsToGo)             /* laps the car is projected still to complete before the finish */ \
    FIELD(qint64, ElapsedTime)                   /* elapsed session time at the car's last control-line crossing */ \
    FIELD(qint64, LastLapTime)                   /* last lap time */ \
    FIELD(qint64, BestLapTime)                   /* best lap time */ \
    FIELD(qint64, SecondBestLapTime)             /* second-fastest lap time */ \
    FIELD(qint64, TOD)                           /* time of day of the last crossing */ \
    FIELD(qint64, LapsLed)                       /* laps led */ \
    FIELD(qint64, StartPosition)                 /* start (grid) position */ \
    FIELD(qint64, PitStops)                      /* number of pit stops */ \
    FIELD(qint64, LastPitLap)                    /* lap of the last pit stop */ \
    TOLD(qint32, TireChangeLap)                  /* lap of the last tyre change */ \
    FIELD(qint32, BestValidLapTime)              /* best lap time without tow (clean-air lap) */ \
    FIELD(qint32, BestValidLapNumber)            /* lap number of BestValidLapTime */ \
    FIELD(qint32, NonTowRank)                    /* rank by BestValidLapTime */ \
    FIELD(qint32, AverageLapTime)                /* average lap time */ \
    FIELD(qint32, RollingAverageTime)            /* rolling average of the last laps */ \
    FIELD(qint32, CustomAverageLapTime)          /* team average lap time entered by the user */ \
    FIELD(QString, GapToLeader)                  /* gap to the leader */ \
    FIELD(QString, GapToAhead)                   /* gap to the car ahead */ \
    FIELD(QString, Status)                       /* CarStatus, or a text of the feed like "Finished" and "Classified" */ \
    RESERVED(QString) \
    FIELD(qint32, LapsBehindLeader)              /* laps behind the leader */ \
    FIELD(qint32, LapsBehindAhead)               /* laps behind the car ahead */ \
    FIELD(qint64, TimeBehindLeader)              /* time behind the leader */ \
    FIELD(qint64, TimeBehindAhead)               /* time behind the car ahead */ \
    RESERVED(QString) \
    FIELD(QString, GapOnTrackText)               /* gap on the road to the car ahead on track */ \
    FIELD(QString, PriorCar)                     /* number of the car ahead on track */ \
    FIELD(QString, LapMinimumGapCar)             /* number of the car ahead when a section record last lowered LapMinimumGap */ \
    FIELD(double, LastLapSpeed)                  /* speed of the last lap (mph) */ \
    FIELD(double, BestLapSpeed)                  /* speed of the best lap (mph) */ \
    RESERVED(Bytes<8>) \
    FIELD(qint32, ClassPosition)                 /* position in class */ \
    FIELD(qint32, ClassLapsDown)                 /* laps behind the class leader */ \
    RESERVED(Bytes<4>) \
    RESERVED(Bytes<4>) \
    RESERVED(Bytes<4>) \
    FIELD(qint32, CautionLapsDown)               /* laps behind the class leader when the caution began */ \
    FIELD(quint8, LappedAtCaution)               /* not 0: a lap down when the caution began, and not in the pits since */ \
    FIELD(QString, TrackStatus)                  /* flag letter at the car's last crossing */ \
    FIELD(qint32, Points)                        /* championship points */ \
    RESERVED(Bytes<4>) \
    TOLD(qint32, EntrantPoints)                  /* entrant points */ \
    TOLD(qint32, ChassisPoints)                  /* chassis points */ \
    TOLD(qint32, EnginePoints)                   /* engine points */ \
    TOLD(quint8, OffTrack)                       /* not 0: the series records tell that it is off the track */ \
    RESERVED(Bytes<8>) \
    RESERVED(QString) \
    FIELD(QString, HomeTown)                     /* home town */ \
    FIELD(QString, Chassis)                      /* chassis */ \
    TOLD(QString, Aero)                          /* aero kit */ \
    FIELD(QString, Engine)                       /* engine */ \
    FIELD(QString, Tires)                        /* tyre supplier */ \
    FIELD(QString, Nation)                       /* nation */ \
    FIELD(QString, Sponsor)                      /* sponsor */ \
    FIELD(QString, TeamName)                     /* team name */ \
    FIELD(QString, ClassName)                    /* class name */ \
    RESERVED(QString) \
    TOLD(quint8, IsRookie)                       /* its driver is in his first season */ \
    FIELD(char16_t, PositionMark)                /* position-change mark: "+" gained, "-" lost */ \
    FIELD(char16_t, BestLapMark)                 /* mark set by the practice and result records when a best lap is set */ \
    FIELD(char16_t, PassingMark)                 /* lap-time trend mark set by the passing records */ \
    FIELD(char16_t, GapAheadMark)                /* mark of the gap to the car ahead ("+" or "-") */ \
    FIELD(char16_t, GapLeaderMark)               /* mark of the gap to the leader ("+" or "-") */ \
    FIELD(qint64, OverallBestTime)               /* best lap time including PrevBestTime */ \
    RESERVED(Bytes<8>) \
    FIELD(qint64, PrevBestTime)                  /* best time from an earlier session */ \
    RESERVED(Bytes<8>) \
    FIELD(qint32, QualifyingPosition)            /* qualifying position */ \
    FIELD(qint32, OverallRank)                   /* rank by OverallBestTime */ \
    FIELD(qint32, OverallBestLapNumber)          /* lap number of OverallBestTime */ \
    FIELD(qint32, BestRunStart)                  /* first lap of the car's best calculated qualifying run */ \
    FIELD(qint32, LapsTold)                      /* laps that are stored: a race record that repeats them tells nothing new */ \
    FIELD(QString, ClassGapToLeaderText)         /* gap to the class leader */ \
    FIELD(QString, ClassGapAheadText)            /* gap to the car ahead in class */ \
    RESERVED(Bytes<8>) \
    RESERVED(Bytes<20>) \
    FIELD(DynArray<QString>, DriverIDs)          /* driver ids of the TimeGear entry record */ \
    RESERVED(Bytes<32>) \
    RESERVED(Bytes<8>) \
    RESERVED(Bytes<20>) \
    FIELD(qint32, PlannedPitLap)                 /* lap of the next planned pit stop */ \
    FIELD(qint32, PushToPassCount)               /* push-to-pass uses left */ \
    FIELD(qint32, Marker)                        /* what the results column "MKR" shows, from the series records: 4 gained, 5 lost; -1 = none */ \
    FIELD(TLapTimesArray, LapList)               /* the car's laps indexed by lap number */ \
    FIELD(TLapTimesArray, SortedLaps)            /* of older snapshots; nothing fills or reads it */ \
    FIELD(DynArray<TSectionTimes>, PitStopList)  /* one element per pass through the pit section */ \
    FIELD(TLapTimes, BestLap)                    /* copy of the best lap (LapList[BestLapNumber]) */ \
    FIELD(TLapTimes, BestLapDelta)               /* BestLap minus the reference car's BestLap */ \
    FIELD(TLapTimes, OptimalLap)                 /* per section the car's best time */ \
    FIELD(TLapTimes, OptimalLapDelta)            /* OptimalLap minus the reference car's OptimalLap */ \
    FIELD(TLapTimes, OptimalLapDeltaToBest)      /* OptimalLap minus the team car's class best sections */ \
    FIELD(TLapTimes, BestRollingLapRecord)       /* lap record of the car's best rolling lap */ \
    FIELD(TLapTimes, BestRollingLapDelta)        /* BestRollingLapRecord minus the reference car's BestRollingLapRecord */ \
    FIELD(TLapTimes, GreenReferenceLap)          /* per section the car's average green-flag time */ \
    FIELD(TLapTimes, OutLapRecord)               /* copy of the last lap with a valid time in the out-lap section */ \
    FIELD(TLapTimes, InLapRecord)                /* copy of the last lap with a valid time in the in-lap section */ \
    FIELD(TLapTimes, BestValidLap)               /* copy of the lap of BestValidLapTime */ \
    FIELD(bool, Selected)                        /* car checked in the results grid (CarColors.ini Selected) */ \
    FIELD(double, GreenFuelEconomy)              /* fuel economy under green */ \
    FIELD(double, YellowFuelEconomy)             /* fuel economy under yellow (FuelEconomy.ini Yellow) */ \
    FIELD(double, FuelCapacity)                  /* fuel capacity (FuelEconomy.ini Capacity) */ \
    FIELD(DynArray<qint32>, PitWindowLaps)       /* projected pit-stop laps, ascending */ \
    RESERVED(Bytes<4>) \
    FIELD(qint32, CurrentLap)                    /* lap in progress counted from the control-line crossings */ \
    RESERVED(Bytes<1>) \
    FIELD(qint32, CarColor)                      /* car colour */ \
    FIELD(qint32, PenColor)                      /* text colour on the car colour */ \
    FIELD(PictureRef, Picture)                   /* picture of the car number, or none */ \
    FIELD(qint32, GraphColor)                    /* graph line colour */ \
    FIELD(qint32, GraphShape)                    /* graph point shape */ \
    FIELD(qint32, GraphSize)                     /* graph point size */ \
    FIELD(qint32, GraphWidth)                    /* graph line width */ \
    FIELD(qint32, StintStartTime)                /* elapsed time at the start of the current stint */ \
    RESERVED(Bytes<8>) \
    FIELD(DynArray<TStint>, StintList)           /* the car's driver stints in order */ \
    FIELD(qint64, LapStartTime)                  /* elapsed time of the car's last control-line crossing */ \
    FIELD(qint64, LastLineTime)                  /* elapsed time of the car's last time-line crossing */ \
    FIELD(qint64, TimeToLine)                    /* time into the lap in progress at the last time line */ \
    FIELD(qint32, ProjectedPosition)             /* in a qualifying on an oval: its place at the last time line */ \
    FIELD(qint32, LastLapRank)                   /* rank by last lap time */ \
    FIELD(qint32, LastLapClassRank)              /* rank within the class by last lap time */ \
    RESERVED(Bytes<4>) \
    FIELD(qint32, BehindReference)               /* at the last line: time into the lap minus the reference car's best */ \
    FIELD(qint32, BehindOwnSections)             /* section deltas of the lap in progress against the own best lap */ \
    FIELD(qint32, BehindOwnBest)                 /* at the last line: time into the lap minus the own best */ \
    FIELD(qint32, ProjectedTime)                 /* projected lap time */ \
    FIELD(qint32, TrackProgressKey)              /* sort key of SortByTrackProgress */ \
    FIELD(qint32, ProjectedQualifyingTotal)      /* projected qualifying total */ \
    FIELD(qint32, TrackProgressPosition)         /* in a race the position in TrackProgressOrder */ \
    FIELD(qint32, LiveProjectedPosition)         /* position in TrackProgressOrder in every session type */ \
    FIELD(qint32, TrackProgressClassPosition)    /* position in class in TrackProgressOrder */ \
    FIELD(qint32, LineLapTime)                   /* time since the car crossed the same time line one lap earlier */ \
    RESERVED(QString) \
    FIELD(qint32, QualifyingLaps)                /* qualifying laps counted */ \
    FIELD(TLapTimesArray, QualifyingLapList)     /* qualifying laps */ \
    FIELD(qint32, QualifyingTime)                /* qualifying total time */ \
    TOLD(QString, QualifyingStatus)              /* qualifying status text */ \
    TOLD(qint32, QualifyingAttempt)              /* qualifying attempt number */ \
    FIELD(quint8, OnQualifyingRun)               /* not 0: it is on a qualifying run */ \
    TOLD(qint32, QualifyingDay)                  /* qualifying day */ \
    FIELD(qint32, EntryKey)                      /* third look-up key of FindOrAddCompetitor */ \
    TOLD(QString, TireType)                      /* current tyre type */ \
    FIELD(qint32, PushToPassRemaining)           /* push-to-pass seconds left */ \
    FIELD(quint8, PushToPassActive)              /* push-to-pass active */ \
    FIELD(qint32, Passes)                        /* passes on track */ \
    RESERVED(Bytes<4>) \
    FIELD(qint32, HighestPosition)               /* best (lowest) position reached */ \
    FIELD(qint32, LowestPosition)                /* worst (highest) position reached */ \
    FIELD(QString, PitEntryStatus)               /* flag letter and pit-lane status ("O", "C") at its last pit entry */ \
    FIELD(qint32, PitEntryTime)                  /* elapsed time of its last pit entry */ \
    FIELD(TTelemetryData, Location)              /* current location of the car */ \
    RESERVED(Bytes<2>) \
    FIELD(TTelemetryData, PreviousLocation)      /* previous location */ \
    RESERVED(Bytes<8>) \
    RESERVED(Bytes<8>) \
    RESERVED(TLapTimes) \
    RESERVED(TLapTimes) \
    RESERVED(TLapTimes) \
    RESERVED(TLapTimes) \
    RESERVED(Bytes<24>) \
    FIELD(QString, OverruledDriver)              /* whom the feed names, where the user has named another one as Driver */ \
    RESERVED(Bytes<4>) \
    FIELD(qint32, DriverID)                      /* driver id */ \
    RESERVED(Bytes<12>)

#define COMPETITOR_INFO_FIELDS(FIELD, RESERVED) COMPETITOR_FIELDS(FIELD, RESERVED, FIELD)

DECLARE_LARGE_RECORD(TCompetitorInfo, COMPETITOR_INFO_FIELDS)
template <>
inline constexpr int Limits::Elements<TCompetitorInfo> = Limits::Cars;
using ArrayOfCompetitors = DynArray<TCompetitorInfo>;
// clang-format on
