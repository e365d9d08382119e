/*
 * Holds the menu items as named public members, so that code elsewhere reads an option straight
 * from its item, without a lookup or a second copy of the state. The constructor fills both menus
 * from tables of rows, and the owner then calls followDisplayType whenever the display type
 * changes. Drawing code gets the struct as const through MapScene and can only read it. A new item
 * needs a member here and a row in one of the tables.
 */
#pragma once

#include "Menu.h"

/// The popup menu of a map window. Its check marks are the window's options; the window gives the
/// items their handlers.
struct MapMenu
{
    MapMenu();

    // Declared ahead of the items, so it is constructed before them and destroyed after them.
    Menu ppmMenu;
    MenuItem mnuDockMap, mnuStayOnTop, mnuCircleTrack, mnuCounterClockwise, mnuLoadMap,
        mnuShowLegend, Save1, mnuSaveBitmap, mnuSaveSettings, mnuLoadLabels, mnuLoadSettings,
        mnuPrint, mnuCopytoClipboard;
    MenuItem mnuDisplayType, mnuDisplayTypeDefault, mnuDisplayTypeVsBestLap,
        mnuDisplayTypeVsBestSplits, mnuDisplayTypeVsBestRollingLap, mnuCompare2Laps,
        mnuDisplayTypeTelemetry;

    MenuItem mnuSetCars, mnuSetCarColors, mnuSetDefaultCar, mnuSetTeam, mnuSetSlowCar, mnuSetLeader,
        mnuSetPPS, mnuSetCustomCarColor, mnuResetCarColors, mnuAlternateTireColor,
        mnuCarTransparency, mnuSetCarFont, mnuUseCustomColors, mnuFlashTeamCar, mnuHighlightTeamCar,
        mnuHighlightTeamCars, mnuHighlightLeaders, mnuFlashLeaderUnderCaution, mnuLeaderOnTrack,
        mnuHighlightLeaderinPQ, mnuUseClassColor, mnuSideBySide, mnuFreeFlow, mnuSpacing,
        mnuMinSpacing, mnuPostPitCar1, mnuDisplayPostPitCar, mnuPostPitSettings, mnuPostPitSize,
        mnuShowPaceCars, mnuHighlightSlowCars, mnuSlowCarIgnoreClass, mnuBlueFlagEligible,
        mnuHighlightYellowPitStop, mnuTelemetryLapDistance, mnuTelemetryCarSpeed,
        mnuHighlightSlowCarsinSection, mnuTireType, mnuPitEntryOrder, mnuQualifyingColors,
        mnuFast6Colors, mnusetOthersColor, mnuSetTop6Color, mnusetBumpColor, mnuProjP1Color,
        mnuStintShapes, mnuEnableStintShapes, mnuTelemetryDivider, mnuTelemetryCar,
        mnuTelemetrySpeed, mnuTelemetryGear, mnuTelemetryThrottle, mnuTelemetryBrake, mnuGPSAllCars,
        mnuGPSInPit, mnuGPSCarSize, mnuGPSSpeedThreshold;

    // mnuFlipTimelineLabels exchanges the sides of the names and of the temperatures, for lines on
    // the track and in the pit lane alike.
    MenuItem SetTrack1, mnuAutoresize, mnuTrackWidth, mnuSetSF, mnuSmoothing, mnuMapFont,
        mnuCustomLabelFont, mnuTrackTemperatureFont, mnuLabels, mnuAddCustom, mnuClearCustomLabels,
        mnuSectionLabels, mnuTimeLineLabels, mnuTrackTemperatures, mnuTrapSpeeds,
        mnuShowCustomLabels, mnuFlipTimelineLabels, mnuBackground, mnuSetBackgroundColor,
        mnuBackgroundImage, mnuClearBackgroundImage, mnuSetTrackColor, mnuPitColor, mnuCautionColor,
        mnuSetLabelColor, mnuTrackFlag, mnuTrackDataPoints, mnuSetAllDeltaColors, mnuDeltaR1,
        mnuDeltaR2, mnuDeltaR3, mnuDeltaR, mnuDeltaG;

    // mnuCompare2Cars also affects printing: while it is checked, mapJobTitle names the first
    // compared car, if that car is found, in place of the team car.
    MenuItem mnuTrackStatus, mnuEnableTrackStatusFlag, mnuFlagTransparency,
        mnuCenterTrackStatusFlag, mnuRefreshInterval, mnuHighlightCar, mnuCautionSpeed,
        mnuTransparency, mnuHideCar, mnuHideInactive, mnuHideSpeedTraps, mnuHidePitCars,
        mnuHideAllCars, mnuHidePercent, mnuCompare2Cars, mnuVsP1, mnuShowSpeed, mnuHideBorders,
        mnuDisplayTypeSummary, mnuSections, mnuStandardSections, mnuIntermediateSections,
        mnuCustomSections, mnuUnstickCars, mnuShowOverTake, mnuValidateTrackmap,
        mnuDisplayWhenTrackCOLD, mnuGPS;

    Menu mnuCustomLabel; ///< opens on a custom label
    MenuItem mnuEditLabel, mnuCustomFont, mnuDeleteLabel, mnuGPSLocation;

    /// Shows the items that the display type has a use for.
    void followDisplayType();
    /// Laps are compared, so that the picture changes with them.
    bool comparesLaps() const;

private:
    MenuRow carRows();
    MenuRow trackRows();
};
