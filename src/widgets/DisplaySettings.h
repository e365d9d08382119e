#pragma once

#include "Colors.h"

#include <QString>

/// Program settings that windows read and the session has no use for. The program loads and saves
/// them under the sections and keys named. Times are in time units.

// clang-format off
#define DISPLAY_SETTINGS(SETTING) \
    SETTING(Color, TeamCarColor, 42495)      /* [Colors] TeamCar: the first team car */ \
    SETTING(Color, HighlightColor, 42495)    /* [Colors] Highlight: the other team cars */ \
    SETTING(Color, FlashColor, 255)          /* [Colors] Flash: a team car that has to pit */ \
    SETTING(qint32, GrowFont, 0)             /* [Team] GrowFont: points more for the first team car */ \
    SETTING(bool, BoldFont, false)           /* [Team] BoldFont */ \
    SETTING(double, HoldTime, 5000)          /* [SessionResults] HoldTime: ms that a crossing stands out */ \
    SETTING(double, LTRThreshold, 0.1)       /* [SessionResults] LTRThreshold, set by hand */ \
    SETTING(double, DiffThreshold, 1.05)     /* [SessionResults] DiffThreshold, set by hand */ \
    SETTING(qint32, RowSpace, -2)            /* [Application] RowSpace: pixels more than the font needs */ \
    SETTING(qint32, ReportsDigits, 4)        /* [Reports] Digits: decimals of times in reports */ \
    SETTING(qint32, PitStopsDigits, 4)       /* [PitStops] Digits: decimals of pit-stop times */ \
    SETTING(qint32, PitStopTime, 15000)      /* [PitStops] Time: what a stop costs in projections */ \
    SETTING(double, FuelFlowRate, 0)         /* [PitStops] FuelFlowRate */ \
    SETTING(QString, DatabaseLoadFolder, QString()) /* [Database] LoadPath: offered when loading databases */
// clang-format on

#define DECLARE_SETTING(Type, name, initial) extern Type name;
DISPLAY_SETTINGS(DECLARE_SETTING)
#undef DECLARE_SETTING

void ResetDisplaySettings();
