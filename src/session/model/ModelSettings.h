#pragma once

#include "TextLiterals.h"

/// Settings that the session model works with. The program loads and saves them under the sections
/// and keys named; an option is the state of that menu item. Times are in time units.

// clang-format off
#define MODEL_SETTINGS(SETTING) \
    SETTING(qint32, PitStopRange, 5000)                            /* [PitStops] PitStopRange */ \
    SETTING(qint32, MinimumPitStopTime, 0)                         /* [PitStops] MinimumTime: a shorter stop keeps the fuel figures */ \
    SETTING(qint32, MinimumRequiredPitTime, 0)                     /* [PitStops] MinimumRequiredTime */ \
    SETTING(qint32, PitBoxToPitOutTime, 0)                         /* [PitStops] PitBoxToPitOutTime */ \
    SETTING(double, MaxTrapLength, 70.0)                           /* metres; a shorter section is a speed trap */ \
    SETTING(bool, HideInactive, false)                             /* option mnuHideInactive: stalled cars are marked inactive */ \
    SETTING(bool, LogTelemetry, false)                             /* [TimeGear] LogTelemetry */ \
    SETTING(double, TankCapacity, 18.5)                            /* [PitStops] FuelCapacity */ \
    SETTING(qint32, ColorShaded, 12632256)                         /* [Colors] Shaded */ \
    SETTING(qint32, ColorTitle, 12632256)                          /* [Colors] Title */ \
    SETTING(qint32, ColorLappedCar, 12632256)                      /* [Colors] LappedCar */ \
    SETTING(qint32, ColorDeltaR1, 255)                             /* [Colors] DeltaR1 */ \
    SETTING(qint32, ColorDeltaR2, 17919)                           /* [Colors] DeltaR2 */ \
    SETTING(qint32, ColorDeltaR3, 42495)                           /* [Colors] DeltaR3 */ \
    SETTING(qint32, ColorDeltaR, 13353215)                         /* [Colors] DeltaR */ \
    SETTING(qint32, ColorDeltaG, 32768)                            /* [Colors] DeltaG */ \
    SETTING(qint32, ColorSessionBest, 8388736)                     /* [Colors] SessionBest */ \
    SETTING(qint32, ColorPersonalBest, 65280)                      /* [Colors] PersonalBest */ \
    SETTING(qint32, ColorInPits, 16711680)                         /* [TrackMap] PitColor */ \
    SETTING(qint32, ColorWarn, 42495)                              /* [Colors] Warn */ \
    SETTING(qint32, ColorAlert, 255)                               /* [Colors] Alert */ \
    SETTING(qint32, ColorAlternateTires, 255)                      /* [TrackMap] AlternateTireColor */ \
    SETTING(bool, DeltaPercentage, false)                          /* option mnuDeltaPercentage */ \
    SETTING(qint32, MaxLapTime, 1200000)                           /* [SessionResults] MaxLapTime: longer laps are left out of averages */ \
    SETTING(qint32, MaxTrackTime, 1800000)                         /* [SessionResults] MaxTrackTime */ \
    SETTING(qint32, TimeDecimals, 3)                               /* [SessionResults] Digits: decimals of time texts */ \
    SETTING(qint32, MaxStintTime, 10800000)                        /* longer stints are marked "*", from 95 % on "/" */ \
    SETTING(qint32, TowThreshold, 70000)                           /* [SessionResults] TowThreshold: up to this gap a lap counts as towed */ \
    SETTING(bool, TowFilter, false)                                /* option mnuTowFilter: tow laps are left out of bests */ \
    SETTING(qint32, RowsToShade, 1)                                /* [Layout] RowsToShade */ \
    SETTING(bool, RankSectionsByRatio, false)                      /* option mnuSectionRankByPercent */ \
    SETTING(bool, CompareWithClassLeader, false)                   /* option mnuExcludeOtherClasses */ \
    SETTING(QString, TowTimeLines, u",SF,SFT,T1,T1T,BS,T3,T3T,FS,"_qs) /* lines whose gaps count for the tow filter; empty = all */ \
    SETTING(qint32, BrakeThreshold, 40)                            /* [Telemetry] BrakeThreshold */ \
    SETTING(qint32, LapFactor, 5)                                  /* [SessionResults] LapFactor */ \
    SETTING(qint32, FastLapMargin, 200)                            /* [Options] FastLapMargin */ \
    SETTING(qint32, GreenAverageLaps, 3)                           /* green laps averaged for reference times and projections */ \
    SETTING(qint32, YellowAverageLaps, 1)                          /* other laps averaged for caution reference times */ \
    SETTING(QString, PitSectionName, u"PIT"_qs)                    /* name of the pit section */ \
    SETTING(QString, PitInLine, QString())                              /* start line of the pit section */ \
    SETTING(QString, PitOutLine, QString())                             /* end line of the pit section */ \
    SETTING(QString, BlendLine, u"PO"_qs)                         /* where cars leaving the pit lane rejoin the track */ \
    SETTING(QString, BlendTrackLine, QString())                         /* track time line that the blend line joins */ \
    SETTING(QString, StintStartLine, QString())                         /* time line at which stints start */ \
    SETTING(QString, StintEndLine, QString())                           /* time line at which stints end */ \
    SETTING(QString, PitInCommitLine, QString())                        /* name of the pit-in commit time line */ \
    SETTING(qint32, PitInLineIndex, -1)                            /* time-line index of PitInLine */ \
    SETTING(qint32, PitOutLineIndex, -1)                           /* time-line index of PitOutLine */ \
    SETTING(qint32, PitSectionIndex, -1)                           /* section index of PitSectionName */ \
    SETTING(bool, UseAlternateSectionNames, false)                 /* option mnuUseAlternateSectionNames */ \
    SETTING(bool, IgnoreInLapSectionTimes, false)                  /* only laps with status "T" give section bests */ \
    SETTING(QString, TrackMapFile, QString())                           /* path of the track outline file */ \
    SETTING(bool, DatabaseEnabled, true)                           /* the session tables are written */ \
    SETTING(bool, AbortRestore, false)                             /* stops a running session load */ \
    SETTING(bool, UseSectionTime, false)                           /* [Application] UseSectionTime: project from section times */ \
    SETTING(bool, UseIndividualMaxLaps, false)                     /* fuel projection by each car's own lap count */ \
    SETTING(bool, SortByQualifyingRank, false)                     /* option mnuSortbyQRank: positions are the qualifying ranks */ \
    SETTING(bool, CalculateRollingLaps, false)                     /* option mnuCalculateQRollingLapAverage */ \
    SETTING(bool, ShowMinutes, false)                              /* times as minutes and seconds */ \
    SETTING(qint32, LiveSectionsDigits, 0)                         /* decimals of live sections and gaps on track */ \
    SETTING(QString, DatabaseFolder, QString())                         /* of the database files */ \
    SETTING(QString, LogFolder, QString())                              /* of the raw-feed logs */

// clang-format on

#define DECLARE_SETTING(Type, name, initial) extern Type name;
MODEL_SETTINGS(DECLARE_SETTING)
#undef DECLARE_SETTING
