#pragma once

#include "GraphOptions.h"
#include "Menu.h"

/// The popup menu of a graph window, which is its whole control panel and holds its options.
struct GraphMenu : Menu
{
    /// All options run `toggle`; the window gives the commands their handlers.
    explicit GraphMenu(const MenuHandler &toggle);

    ChartKind kind() const;
    GraphOptions options(const GraphValues &values) const;
    void showOptionsOfKind();
    bool needsSection() const;

    MenuItem mnuType, mnuAverageLaptimes, mnuGapAnalysis, mnuGapOnTrackAnalysis,
        mnuGapToLeaderAnalysis, mnuGapToClassLeaderAnalysis, mnuLapTimeAnalysis, mnuLapDiffAnalysis,
        mnuLapAnalysis, mnuSectionAnalysis, mnuTowAnalysis, mnuPassesPerSection, mnuPassesPerLap,
        mnuP2PUsed, mnuP2PUsedPerSection, mnuP2PRemaining, mnuWeather;
    MenuItem mnuSelectSection;
    MenuItem mnuSelectLap, mnuCompareBestLap, mnuCompareOptimalLap, mnuCompareRollingLap,
        mnuCompareCurrentLap, mnuCompareSpecificLap;
    MenuItem mnuSelectBaseLap, mnuBaseLapBestLap, mnuBaseLapOptimalLap, mnuBaseLapRollingLap,
        mnuBaseLapTeamBestLap, mnuBaseLapTeamOptimalLap, mnuBaseLapTeamRollingLap,
        mnuBaseLapSpecificLap, mnuBaseLapZero, mnuBaseLapColor;
    MenuItem mnuVsLap, mnuvsTimeOfDay, mnuvsElapsedTime, mnuvsLSP, mnuvsLapDistance;
    MenuItem mnuGraphAsSpeed, mnuExcludeTow, mnuSortByLapTimes, mnuMaxLaps, mnuCautionOffset,
        mnuLockScale, mnuTimeRange, mnuByDriver;
    MenuItem mnuvsLapLeader, mnuvsCurrentLeader, mnuvsSpecificCar, mnuvsAverageLap;
    MenuItem mnuSynchronizeCarList, mnuCustomCarList, mnuSelectAllCars, mnuCarsOnTrack, mnuMyClass,
        mnuClearAllCars;
    MenuItem mnuAddVirtualCar, mnuLapBehindLeader, mnuExtrapolateLaps;
    MenuItem mnuWeatherChannels, mnuAmbientTemp, mnuTrackTemp, mnuPressure, mnuHumidity,
        mnuWindSpeed, mnuWindDirection;
    MenuItem mnuLeaderOnTop, mnuYellowLaps, mnuPitStops, mnuLapStatus, mnuChartDriverName,
        mnuChartMake, mnuIncludeOutOfRange, mnuGapAtEachLine;
    MenuItem mnuPause, mnuLineWidth, mnuPointSize, mnuChartEditor, mnuSetMinMax, mnuPrint,
        mnuSaveChartSettings, mnuLoadChartSettings, mnuCopyDataToClipboard, mnuCopyImageToClipboard,
        mnuSaveCSV, mnuUseCarNumberImages, mnuStayOnTop, mnuHideBorders, mnuDarkMode;

private:
    std::vector<MenuRow> submenuRows(const MenuHandler &toggle);
    std::vector<MenuRow> optionRows(const MenuHandler &toggle);
    std::vector<MenuRow> commandRows();
};
