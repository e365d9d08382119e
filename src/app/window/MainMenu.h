#pragma once

#include "Menu.h"

/// The main window's menu. Its check marks are the program's options: other parts read them here.
/// The part that an item belongs to gives it its handler; an option that is only read needs none.
class MainMenu : public Menu
{
public:
    MainMenu();

    MenuItem File1; ///< "File"
    MenuItem mnuConfig, New1, mnuNew, mnuNewDatabase, mnuNewLogfile, mnuNewTrack, mnuNewWeather,
        mnuConnecttoTimingScoring, mnuRelayServer, mnuQuickPrint, mnuPrintSetup, mnuExcelExport,
        mnuTrackEditor, mnuImport, mnuGetSession, mnuLoadStream, mnuRestoreSession, Save1,
        mnuSaveCSV, mnuSaveStream, mnuSaveSettings, mnuSaveEntryList, mnuExit, mnuReset, mnuMain,
        mnuRefresh, mnuRefreshAll, mnuUnstickCars, mnuCopyDatabase, mnuUploadLogfile,
        mnuLoadSettings;
    MenuItem mnuPopUps; ///< "PopUps"
    MenuItem mnuPitWindows, mnuFastestSplits, mnuTrapSpeeds, mnuPitStopAnalysis, mnuLapTimes,
        mnuFastestLaps, mnuTimeCard, mnuCompare2Laps, mnuScoreboard, mnuLapChart, mnuRunningOrder,
        mnuLineChart, mnuLineAudit, mnuDriveTimes, mnuStintReport, mnuDriverPerformanceReport,
        mnuPitLaneMonitor, mnuFlagTimes, mnuAddGraph, mnuLapGraph, mnuAddMap, mnuLinearMap,
        mnuFastestSplitsMap, mnuBestRollingLapMap, mnuBestLapMap, mnuAddCustom, mnuMapLegend,
        mnuPostPitSettings, mnuWindowManager, mnuUndockAll, mnuCloseAllPopups;
    MenuItem mnuTelemetryPopup; ///< "Telemetry"
    MenuItem mnuLoadTelemetry;
    MenuItem mnuLayout; ///< "Layout"
    MenuItem mnuLoadTemplate, mnuSaveTemplate, mnuAutoTemplate, mnuRaceOval, mnuRaceRoad,
        mnuPracticeOval, mnuPracticeRoad, mnuQualifyingOval, mnuQualifyingRoad,
        mnuHideAnnouncements, mnuExportSettings, mnuImportSettings, mnuDarkTheme, mnuResetFonts;
    MenuItem mnuOptions; ///< "Options"
    MenuItem mnuShowMinutes, mnuShadeRows, mnuCarColorRows, mnuGridborders,
        mnuUseAlternateSectionNames, mnuDeltaPercentage, mnuSectionRankByPercent,
        mnuExcludeOtherClasses, mnuMetric, mnuTimeDistanceRace, mnuDistanceRace, mnuTimedRace,
        mnuFilterSession, mnuSetFuelEconomy, mnuSetTeamCar, mnuUseIndividualMaxLaps,
        mnuOverRideAverageLaptime, mnuTrackStatus, mnuFlagGREEN, mnuFlagYELLOW, mnuUseSystemClock,
        mnuCombineQ, mnuTowFilter, mnuHideInactive, mnuHideAllCars, mnuUpdateLineChart,
        mnuValidateTimelines, mnuCalculateQRollingLapAverage, mnuHideFastestSplits,
        mnuLiveGapOnTrack, mnuIgnoreXElapsedTIme, mnuResetFlagTimesonFirstFlag, mnuAutoSaveCSV,
        mnuBasicCSV;
    MenuItem mnuWindows; ///< "Windows"
    MenuItem mnuResetWindowLocations;
    MenuItem mnuReplay; ///< "Replay"
    MenuItem mnuLoadFile, mnuPlay, mnuPlaybackSpeed, mnuCloseFile, mnuRemoteControl, mnuPlayUntil,
        mnuJumpTo, mnuDisableDB, mnuIgnoreNewSessionPrompt;
    MenuItem Help1; ///< "Help"
    MenuItem mnuAbout, mnuPackagefilesforDorrin, mnuInsertMessage, mnuLaunchHomePage, mnuLaunchMaps,
        mnuLaunchLogfiles, mnuLaunchDocumentation, mnuCleanRegistry, mnuOpenAllPopups,
        mnuRecalculatePasses, mnuPopulateLapData, mnuRenderColorList, mnuUseThread, est1, mnuFixMap;
    MenuItem mnuMinimize, mnuDisableDocking;
};
