#pragma once

#include "Colors.h"
#include "Durations.h"

#include <QString>

/// Program settings that windows read and the session has no use for, with their initial values.

// clang-format off
#define DISPLAY_SETTINGS(SETTING) \
    SETTING(Color, TeamCarColor, 42495)      /* the first team car */ \
    SETTING(Color, HighlightColor, 42495)    /* the other team cars */ \
    SETTING(Color, FlashColor, 255)          /* a team car that has to pit */ \
    SETTING(Color, ColorShaded, 12632256)    /* every other row, or group of rows */ \
    SETTING(qint32, RowsToShade, 1)          /* in such a group */ \
    SETTING(Color, ColorTitle, 12632256) \
    SETTING(Color, ColorLappedCar, 12632256) \
    SETTING(Color, ColorDeltaR1, 255) \
    SETTING(Color, ColorDeltaR2, 17919) \
    SETTING(Color, ColorDeltaR3, 42495) \
    SETTING(Color, ColorDeltaR, 13353215) \
    SETTING(Color, ColorDeltaG, 32768) \
    SETTING(Color, ColorSessionBest, 8388736) \
    SETTING(Color, ColorPersonalBest, 65280) \
    SETTING(Color, ColorInPits, 16711680) \
    SETTING(Color, ColorWarn, 42495) \
    SETTING(Color, ColorAlert, 255) \
    SETTING(Color, ColorAlternateTires, 255) \
    SETTING(qint32, GrowFont, 0)             /* points more for the first team car */ \
    SETTING(bool, BoldFont, false) \
    SETTING(double, HoldTime, 5000)          /* ms that a crossing stands out; below 1 a part of a lap */ \
    SETTING(double, LTRThreshold, 0.1)       /* ms before the line that a car stands out; below 1 a part of a lap */ \
    SETTING(double, DiffThreshold, 1.05) \
    SETTING(qint32, RowSpace, -2)            /* pixels more than the font needs */ \
    SETTING(qint32, ReportsDigits, 4)        /* decimals of times in reports */ \
    SETTING(qint32, PitStopsDigits, 4)       /* decimals of pit-stop times */ \
    SETTING(Milliseconds, PitStopTime, 15s)  /* what a stop costs in projections */ \
    SETTING(double, FuelFlowRate, 0)         /* gallons per second */ \
    SETTING(qint32, PitWarningLaps, 32)      /* laps since the last stop that stand out */ \
    SETTING(qint32, PitAlertLaps, 34) \
    SETTING(QString, DatabaseLoadFolder, QString()) /* offered when loading databases */
// clang-format on

#define DECLARE_SETTING(Type, name, initial) extern Type name;
DISPLAY_SETTINGS(DECLARE_SETTING)
#undef DECLARE_SETTING

void ResetDisplaySettings();
