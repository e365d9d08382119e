#pragma once

#include "Durations.h"
#include "TextLiterals.h"

/// Settings that the session model works with, with their initial values. Which keys of the
/// settings files hold them stands in the program's table of settings; an option is the state of
/// that menu item.

// clang-format off
#define MODEL_SETTINGS(SETTING) \
    SETTING(Milliseconds, PitStopRange, 0ms)                       /* added to PitStopTime: how far the rejoin mark reaches */ \
    SETTING(Milliseconds, MinimumPitStopTime, 0ms)                 /* a shorter stop keeps the fuel figures */ \
    SETTING(Milliseconds, MinimumRequiredPitTime, 0ms)             /* a shorter stop breaks the rules; 0 = none */ \
    SETTING(Milliseconds, PitBoxToPitOutTime, 0ms)                 /* the end of a stop, from the box to the pit exit */ \
    SETTING(double, MaxTrapLength, 70.0)                           /* metres; a shorter section is a speed trap */ \
    SETTING(bool, HideInactive, false)                             /* option mnuHideInactive: stalled cars are marked inactive */ \
    SETTING(double, TankCapacity, 18.5)                            /* gallons */ \
    SETTING(bool, DeltaPercentage, false)                          /* option mnuDeltaPercentage */ \
    SETTING(Milliseconds, MaxLapTime, 2min)                        /* longer laps are slow ones: see SlowLapTime */ \
    SETTING(Milliseconds, MaxTrackTime, 3min)                      /* on a track without pit lines a longer lap holds a stop */ \
    SETTING(qint32, TimeDecimals, 4)                               /* decimals of time texts */ \
    SETTING(Milliseconds, MaxStintTime, 3h)                        /* longer stints are marked "*", from 95 % on "/" */ \
    SETTING(Milliseconds, TowThreshold, 7s)                        /* up to this gap a lap counts as towed */ \
    SETTING(bool, TowFilter, false)                                /* option mnuTowFilter: tow laps are left out of bests */ \
    SETTING(bool, RankSectionsByRatio, false)                      /* option mnuSectionRankByPercent */ \
    SETTING(bool, CompareWithClassLeader, false)                   /* option mnuExcludeOtherClasses */ \
    SETTING(QString, TowTimeLines, u",SF,SFT,T1,T1T,BS,T3,T3T,FS,"_qs) /* lines whose gaps count for the tow filter; empty = all */ \
    SETTING(qint32, LapFactor, 5) \
    SETTING(Milliseconds, FastLapMargin, 0ms)                      /* a projection counts as a new best lap up to this much above P1's */ \
    SETTING(qint32, GreenAverageLaps, 3)                           /* green laps averaged for reference times and projections */ \
    SETTING(qint32, YellowAverageLaps, 1)                          /* other laps averaged for caution reference times */ \
    SETTING(QString, PitSectionName, u"PIT"_qs)                    /* name of the pit section */ \
    SETTING(QString, PitInLine, QString())                         /* start line of the pit section */ \
    SETTING(QString, PitOutLine, QString())                        /* end line of the pit section */ \
    SETTING(QString, BlendLine, u"PO"_qs)                          /* where cars leaving the pit lane rejoin the track */ \
    SETTING(QString, BlendTrackLine, QString())                    /* track time line that the blend line joins */ \
    SETTING(QString, StintStartLine, QString())                    /* time line at which stints start */ \
    SETTING(QString, StintEndLine, QString())                      /* time line at which stints end */ \
    SETTING(QString, PitInCommitLine, QString())                   /* name of the pit-in commit time line */ \
    SETTING(qint32, PitInLineIndex, -1)                            /* time-line index of PitInLine */ \
    SETTING(qint32, PitOutLineIndex, -1)                           /* time-line index of PitOutLine */ \
    SETTING(qint32, PitSectionIndex, -1)                           /* section index of PitSectionName */ \
    SETTING(bool, UseAlternateSectionNames, false)                 /* option mnuUseAlternateSectionNames */ \
    SETTING(bool, IgnoreInLapSectionTimes, false)                  /* only laps with status "T" give section bests */ \
    SETTING(double, CautionSpeed, 50.0)                            /* mph, of a car about which nothing better is known */ \
    SETTING(bool, PitCarsQueue, false)                             /* option mnuPitEntryOrder: cars in the pits are in the pit section, wherever last seen */ \
    SETTING(QString, TrackMapFile, QString())                      /* path of the track outline file */ \
    SETTING(double, PitInOnMap, 0.0)                               /* metres from there to the control line, 0 = not shown */ \
    SETTING(double, PitOutOnMap, 0.0)                              /* metres from the control line to there, 0 = not shown */ \
    SETTING(bool, DatabaseEnabled, true)                           /* the session tables are written */ \
    SETTING(bool, DatabaseInMemory, false)                         /* their rows go into none of the files */ \
    SETTING(QString, SessionFilter, QString())                     /* the session code of a feed that is taken, in upper case; empty = all, "*" = any text */ \
    SETTING(QByteArray, TrackDefinitionOverride, QByteArray())     /* a track record that replaces the feed's */ \
    SETTING(bool, AbortRestore, false)                             /* stops a running session load */ \
    SETTING(bool, UseSectionTime, false)                           /* project from section times */ \
    SETTING(bool, UseIndividualMaxLaps, false)                     /* fuel projection by each car's own lap count */ \
    SETTING(bool, SortByQualifyingRank, false)                     /* option mnuSortbyQRank: positions are the qualifying ranks */ \
    SETTING(bool, CalculateRollingLaps, false)                     /* option mnuCalculateQRollingLapAverage */ \
    SETTING(bool, ShowMinutes, false)                              /* times as minutes and seconds */ \
    SETTING(qint32, LiveSectionsDigits, 4)                         /* decimals of live sections and gaps on track */ \
    SETTING(QString, DatabaseFolder, QString())                    /* of the database files */ \
    SETTING(QString, LogFolder, QString())                              /* of the raw-feed logs */

// clang-format on

#define DECLARE_SETTING(Type, name, initial) extern Type name;
MODEL_SETTINGS(DECLARE_SETTING)
#undef DECLARE_SETTING
