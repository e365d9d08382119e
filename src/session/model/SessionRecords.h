#pragma once

#include "LapRecords.h"

#include <QVariant>

// Times are in time units (milliseconds times SessionRecord.TimeUnitFactor) unless said otherwise.

// clang-format off
/// A named value of a race-control message.
#define VALUE_PAIR_FIELDS(FIELD, RESERVED) \
    FIELD(QString, Name)                         /* value name */ \
    FIELD(QVariant, Value)                       /* value of any kind (number, text, date-time) */ \
    RESERVED(Bytes<8>)

DECLARE_RECORD(TValuePair, VALUE_PAIR_FIELDS)
template <>
inline constexpr int Limits::Elements<TValuePair> = 0;

/// The session.
#define SESSION_INFO_FIELDS(FIELD, RESERVED) \
    FIELD(QString, RunDescription)               /* the run as the feed describes it */ \
    FIELD(qint32, LapsToGo)                      /* laps to go from the heartbeat */ \
    FIELD(QString, SessionCode)                  /* session code */ \
    FIELD(QString, TimeToGoText)                 /* time to go, as text */ \
    FIELD(QString, TimeOfDayText)                /* time of day of the last heartbeat as text ("hh:mm:ss") */ \
    FIELD(QString, RaceTimeText)                 /* session time of the last heartbeat as text */ \
    FIELD(QString, TrackStatus)                  /* current flag: "G", "Y", "R", "K", "C", "U" or a word */ \
    FIELD(QString, PreviousTrackStatus)          /* flag in force before the checkered flag */ \
    RESERVED(QString) \
    FIELD(QString, EventName)                    /* event name */ \
    FIELD(QString, EventShortName)               /* short event name */ \
    FIELD(QString, TrackName)                    /* track name */ \
    FIELD(QString, Series)                       /* series name */ \
    FIELD(QString, RunName)                      /* the run's name; of RMonitor the word for its kind, as its name is the EventName */ \
    FIELD(QString, RunType)                      /* run type letter */ \
    FIELD(QString, SessionStatus)                /* state of the run as the feed words it: "Waiting to Begin", "In Progress" */ \
    FIELD(qint32, RunSequence)                   /* run counter of the run records */ \
    FIELD(qint32, LeaderLaps)                    /* the leader's lap */ \
    FIELD(qint32, RaceLaps)                      /* scheduled race distance in laps */ \
    FIELD(qint32, NumYellows)                    /* yellow periods so far */ \
    RESERVED(Bytes<4>) \
    FIELD(qint32, DifferentLeaders)              /* cars that have led a lap; 1 after a reset */ \
    FIELD(qint32, LeadChanges)                   /* lead changes so far */ \
    RESERVED(Bytes<4>) \
    FIELD(qint32, RunNumber)                     /* run number of the feed */ \
    FIELD(double, ElapsedSeconds)                /* session elapsed time, seconds */ \
    FIELD(double, TimeToGoSeconds)               /* time to go, seconds */ \
    FIELD(double, TimeLimitSeconds)              /* session time limit, seconds */ \
    FIELD(double, TrackLength)                   /* track length, miles */ \
    FIELD(double, AverageSpeed)                  /* average race speed */ \
    FIELD(qint32, QualifyingLaps)                /* laps that make a qualifying run */ \
    FIELD(qint32, StartDate)                     /* day number of the session start */ \
    FIELD(qint32, StartTimeOfDay)                /* time of day at the session start */ \
    FIELD(double, StartDateTime)                 /* date-time of the session start */ \
    FIELD(double, CurrentDateTime)               /* date-time of the last heartbeat */ \
    FIELD(qint32, ElapsedOffset)                 /* taken off with StartTimeOfDay to turn a time of day into elapsed time */ \
    RESERVED(Bytes<1>) \
    FIELD(double, GreenTime)                     /* seconds under green so far */ \
    FIELD(double, YellowTime)                    /* seconds under yellow so far */ \
    FIELD(double, RedTime)                       /* seconds under red so far */ \
    FIELD(qint32, GreenLaps)                     /* laps under green so far */ \
    FIELD(qint32, YellowLaps)                    /* laps under yellow so far */ \
    RESERVED(Bytes<4>) \
    FIELD(double, FlagStartSeconds)              /* ElapsedSeconds at the start of the current flag period */ \
    FIELD(qint32, PitLaps)                       /* pit laps (SessionInfo table) */ \
    RESERVED(Bytes<4>) \
    FIELD(QString, LeaderNumber)                 /* car number of the leader */ \
    FIELD(char16_t, PitLaneStatus)               /* "O" pits open, "C" pits closed, "U" not told */ \
    FIELD(qint32, ScheduledLaps)                 /* RaceLaps as it was until the last lap, 0 = the race goes by time */ \
    RESERVED(Bytes<4>) \
    RESERVED(qint32) \
    RESERVED(Bytes<4>) \
    FIELD(qint32, TimeUnitFactor)                /* time units per millisecond */ \
    FIELD(qint32, Decimals)                      /* decimals the session's times carry */ \
    FIELD(qint32, PaceLaps)                      /* pace laps for the fuel projection (FuelEconomy.ini) */ \
    FIELD(qint64, FeedTimeOfDay)                 /* time of day that the feed's clock told last */ \
    FIELD(qint32, TODOffsetHours)                /* hours added to the feed's time of day */ \
    FIELD(qint32, SeriesClockHours)              /* hours that the clock of the series heartbeat lacks */ \
    FIELD(qint32, ProjectedLeaderLaps)           /* laps the leader is projected still to run */ \
    FIELD(qint32, HeartbeatRun)                  /* run number of the last TimeGear heartbeat */ \
    FIELD(double, AmbientTemp)                   /* ambient temperature */ \
    FIELD(double, TrackTemp)                     /* track temperature */ \
    FIELD(double, Humidity)                      /* humidity */ \
    FIELD(double, Pressure)                      /* air pressure */ \
    FIELD(double, WindSpeed)                     /* wind speed */ \
    FIELD(QString, WindDirection)                /* wind direction as a compass point ("N", "NNE", ...) */ \
    RESERVED(Bytes<24>) \
    FIELD(double, DewPoint)                      /* dew point */ \
    FIELD(double, HeatIndex)                     /* heat index */ \
    FIELD(double, WeatherTime)                   /* date-time of the last weather report */ \
    FIELD(qint32, BestValidLapCompetitor)        /* competitor index of the session's best clean-air lap */ \
    FIELD(qint32, BestValidLapTime)              /* time of that lap */ \
    FIELD(bool, MetricUnits)                     /* metric display on (speeds x 1.609344) */ \
    FIELD(double, LeaderFinishSeconds)           /* elapsed seconds at which the leader is projected to finish */ \
    FIELD(qint32, CautionStartTime)              /* leader's elapsed time at its first record of the caution; 0 = none yet */ \
    RESERVED(TLapTimes) \
    RESERVED(TLapTimes) \
    FIELD(bool, CombineQualifying)               /* mirror of mnuCombineQ */ \
    FIELD(qint32, TotalPasses)                   /* passes of all cars as the series records tell them */ \
    FIELD(DynArray<TValuePair>, ValuePairs)      /* named values of the race-control messages */ \
    RESERVED(Bytes<4>) \
    RESERVED(Bytes<8>) \
    RESERVED(Bytes<4>) \
    RESERVED(Bytes<4>) \
    RESERVED(Bytes<4>) \
    FIELD(qint32, LastRunningCar)                /* competitor index of the last running car; -1 = none */ \
    FIELD(qint32, FirstFinisher)                 /* competitor index of the first car that finished; -1 = none */ \
    FIELD(double, JoinedSeconds)                 /* ElapsedSeconds when the program joined the run in progress; 0 = it has seen the start */

DECLARE_LARGE_RECORD(TSessionInfo, SESSION_INFO_FIELDS)

/// A period under one flag, with the totals at its start.
#define FLAG_INFO_FIELDS(FIELD, RESERVED) \
    FIELD(qint32, RunNumber)                     /* run number of the heartbeat, TimeGear only */ \
    FIELD(QString, TrackStatus)                  /* flag letter or word of the period */ \
    RESERVED(Bytes<8>) \
    FIELD(qint32, StartTime)                     /* elapsed time at which the period starts */ \
    FIELD(QString, LeaderNumber)                 /* the leader when the flag was told, TimeGear only */ \
    FIELD(qint32, LeaderLap)                     /* lap the leader was on when the period started */ \
    FIELD(qint32, GreenTime)                     /* time under green so far when the period started */ \
    FIELD(qint32, GreenLaps)                     /* laps under green so far */ \
    FIELD(qint32, YellowTime)                    /* time under yellow so far */ \
    FIELD(qint32, YellowLaps)                    /* laps under yellow so far */ \
    FIELD(qint32, RedTime)                       /* time under red so far */ \
    FIELD(qint32, NumYellows)                    /* yellow periods so far */ \
    FIELD(qint32, LeadChanges)                   /* lead changes so far */ \
    FIELD(double, AverageSpeed)                  /* average race speed so far */ \
    RESERVED(Bytes<8>) \
    RESERVED(QString)

DECLARE_RECORD(TFlagInfo, FLAG_INFO_FIELDS)

/// A race-control announcement.
#define ANNOUNCEMENTS_FIELDS(FIELD, RESERVED) \
    RESERVED(Bytes<4>) \
    FIELD(double, Time)                          /* date-time of the announcement */ \
    RESERVED(QString) \
    FIELD(QString, Tag)                          /* bracketed tag of the announcement */ \
    FIELD(QString, Message)                      /* announcement text */

DECLARE_RECORD(TAnnouncements, ANNOUNCEMENTS_FIELDS)

/// A step of the heat-map colours.
#define HEAT_MAP_FIELDS(FIELD, RESERVED) \
    FIELD(double, Threshold)                     /* lower bound of the step */ \
    FIELD(qint32, Color)                         /* colour of the step */ \
    RESERVED(Bytes<4>)

DECLARE_RECORD(THeatMap, HEAT_MAP_FIELDS)
using ArrayOfFlagInfo = DynArray<TFlagInfo>;
using ArrayOfHeatMap = DynArray<THeatMap>;
// clang-format on
