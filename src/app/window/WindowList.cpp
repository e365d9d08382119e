#include "WindowList.h"

#include "Alert.h"
#include "BestLapAnalysis.h"
#include "CSVImporter.h"
#include "CarTracker.h"
#include "ClockWindow.h"
#include "DockHost.h"
#include "DriveTimesReport.h"
#include "DriverPerformance.h"
#include "ExcelInterface.h"
#include "FlagTimes.h"
#include "GraphAnalysis.h"
#include "LapChartGraph.h"
#include "LapChartPopUp.h"
#include "LapTimes.h"
#include "Legend.h"
#include "LineChart.h"
#include "LinearMap.h"
#include "PitLaneMonitor.h"
#include "PitStopAnalysis.h"
#include "PitWindows.h"
#include "PostPitCar.h"
#include "QuickPrint.h"
#include "ReplayRemote.h"
#include "RunningOrder.h"
#include "Scoreboard.h"
#include "SplitAnalysis.h"
#include "StintReport.h"
#include "TextLiterals.h"
#include "TimeCard.h"
#include "TimeLineAudit.h"
#include "TrapSpeeds.h"
#include "WindowKinds.h"
#include "WindowManager.h"

void listWindows()
{
    using Map = TfrmCarTracker::Kind;
    const Changes ofMaps = Change::Laps | Change::Positions | Change::Splits | Change::TeamCar
        | Change::Track | Change::Options | Change::Cleared;
    // In the order in which they are created
    windowKinds() = {
        {.name = u"frmDockHost"_qs, .create = [] { return &TfrmDockHost::instance(); }},
        {.name = u"F1"_qs,
         .menuItem = u"mnuFastestSplits"_qs,
         .prints = true,
         .changes = ReportChanges | Change::Splits | Change::Positions | Change::Laps,
         .create = [] { return new TF1; }},
        {.name = u"F2"_qs,
         .menuItem = u"mnuTrapSpeeds"_qs,
         .prints = true,
         .changes = ReportChanges | Change::Splits | Change::Positions | Change::Laps,
         .create = [] { return new TF2; }},
        {.name = u"F3"_qs,
         .menuItem = u"mnuLapTimes"_qs,
         .prints = true,
         .changes = ReportChanges | Change::Laps | Change::Closing,
         .create = [] { return new TF3; }},
        {.name = u"F4"_qs,
         .menuItem = u"mnuFastestLaps"_qs,
         .prints = true,
         .changes = ReportChanges | Change::Splits | Change::Positions | Change::Laps,
         .create = [] { return new TF4; }},
        {.name = u"frmAlert"_qs, .create = [] { return &TfrmAlert::instance(); }},
        {.name = u"frmReplayRemote"_qs,
         .menuItem = u"mnuRemoteControl"_qs,
         .toggles = false,
         .comesBack = false,
         .changes = Change::Cleared | Change::Closing,
         .create = [] { return new TfrmReplayRemote; }},
        {.name = u"frmTimeCard"_qs, .create = [] { return new TfrmTimeCard; }},
        {.name = u"frmLapChart"_qs,
         .menuItem = u"mnuLapChart"_qs,
         .prints = true,
         .changes = Change::Laps | Change::Positions | Change::Classes | Change::TeamCar
             | Change::Options | Change::Cleared,
         .create = [] { return new TfrmLapChart; }},
        {.name = u"frmRunningOrder"_qs,
         .menuItem = u"mnuRunningOrder"_qs,
         .prints = true,
         .changes = Change::Lines | Change::Laps | Change::Positions | Change::CarCrossed
             | Change::Classes | Change::TeamCar | Change::Options | Change::Cleared,
         .create = [] { return new TfrmRunningOrder; }},
        {.name = u"frmGraphAnalysis"_qs,
         .isInLayouts = true,
         .changes = GraphChanges,
         .create = [] { return new TfrmGraphAnalysis; }},
        {.name = u"frmGraphAnalysis_"_qs,
         .menuItem = u"mnuAddGraph"_qs,
         .numbered = WindowKind::Numbered{.countSection = u"Application"_qs,
                                          .countKey = u"Graphs"_qs,
                                          .savesHidden = true,
                                          .firstNumber = 1,
                                          .ownFile = extraGraphFile},
         .changes = GraphChanges,
         .create = [] { return new TfrmGraphAnalysis(true); }},
        {.name = u"frmLapChartGraph"_qs,
         .menuItem = u"mnuLapGraph"_qs,
         .changes = Change::Laps | Change::Positions | Change::TeamCar | Change::Options
             | Change::Cleared | Change::Closing,
         .create = [] { return new TfrmLapChartGraph; }},
        {.name = u"frmCarTracker"_qs,
         .isAlwaysShown = true,
         .changes = ofMaps,
         .create = [] { return new TfrmCarTracker(Map::Primary); }},
        {.name = u"Map_"_qs,
         .menuItem = u"mnuAddMap"_qs,
         .numbered = WindowKind::Numbered{u"Application"_qs, u"Maps"_qs},
         .changes = ofMaps,
         .create = [] { return new TfrmCarTracker(Map::Further); }},
        {.name = u"BestLap"_qs,
         .menuItem = u"mnuBestLapMap"_qs,
         .prints = true,
         .atStart = false,
         .changes = ofMaps,
         .create = [] { return new TfrmCarTracker(Map::BestLap); }},
        {.name = u"BestSplits"_qs,
         .menuItem = u"mnuFastestSplitsMap"_qs,
         .prints = true,
         .atStart = false,
         .changes = ofMaps,
         .create = [] { return new TfrmCarTracker(Map::BestSplits); }},
        {.name = u"BestRollingLap"_qs,
         .menuItem = u"mnuBestRollingLapMap"_qs,
         .prints = true,
         .toggles = false,
         .atStart = false,
         .changes = ofMaps,
         .create = [] { return new TfrmCarTracker(Map::BestRollingLap); }},
        {.name = u"frmLegend"_qs,
         .menuItem = u"mnuMapLegend"_qs,
         .toggles = false,
         .changes = Change::Tick,
         .create = [] { return new TfrmLegend; }},
        {.name = u"frmPostPitCar"_qs,
         .menuItem = u"mnuPostPitSettings"_qs,
         .toggles = false,
         .changes = Change::Tick | Change::TeamCar,
         .create = [] { return new TfrmPostPitCar; }},
        {.name = u"frmFlagTimes"_qs,
         .menuItem = u"mnuFlagTimes"_qs,
         .prints = true,
         .changes = Change::Tick | Change::Cleared,
         .create = [] { return new TfrmFlagTimes; }},
        {.name = u"frmPitStopAnalysis"_qs,
         .menuItem = u"mnuPitStopAnalysis"_qs,
         .prints = true,
         .atStart = false,
         .changes = Change::Laps | Change::Track | Change::TeamCar | Change::Selection
             | Change::Options | Change::Cleared,
         .create = [] { return new TfrmPitStopAnalysis; }},
        {.name = u"frmDriverPerformance"_qs,
         .menuItem = u"mnuDriverPerformanceReport"_qs,
         .prints = true,
         .changes = Change::Laps | Change::Classes | Change::TeamCar | Change::Selection
             | Change::Options | Change::Cleared,
         .create = [] { return new TfrmDriverPerformance; }},
        {.name = u"frmStintReport"_qs,
         .menuItem = u"mnuStintReport"_qs,
         .prints = true,
         .atStart = false,
         .changes =
             Change::Laps | Change::Track | Change::TeamCar | Change::Options | Change::Cleared,
         .create = [] { return new TfrmStintReport; }},
        {.name = u"frmDriveTimesReport"_qs,
         .menuItem = u"mnuDriveTimes"_qs,
         .prints = true,
         .atStart = false,
         .changes = Change::Laps | Change::Classes | Change::TeamCar | Change::Selection
             | Change::Options | Change::Cleared | Change::Closing,
         .create = [] { return new TfrmDriveTimesReport; }},
        {.name = u"frmPitLaneMonitor"_qs,
         .menuItem = u"mnuPitLaneMonitor"_qs,
         .prints = true,
         .atStart = false,
         .changes = Change::Options | Change::Cleared,
         .create = [] { return new TfrmPitLaneMonitor; }},
        {.name = u"frmPitWindows"_qs,
         .menuItem = u"mnuPitWindows"_qs,
         .atStart = false,
         .changes = Change::TeamCar | Change::Options | Change::Cleared,
         .create = [] { return new TfrmPitWindows; }},
        {.name = u"frmTimeLineAudit"_qs,
         .menuItem = u"mnuLineAudit"_qs,
         .atStart = false,
         .changes = Change::Lines | Change::Track | Change::TeamCar | Change::Cleared,
         .create = [] { return new TfrmTimeLineAudit; }},
        {.name = u"frmLineChart"_qs,
         .menuItem = u"mnuLineChart"_qs,
         .prints = true,
         .atStart = false,
         .changes =
             Change::Lines | Change::Track | Change::TeamCar | Change::Options | Change::Cleared,
         .create = [] { return new TfrmLineChart; }},
        {.name = u"frmQuickPrint"_qs,
         .menuItem = u"mnuQuickPrint"_qs,
         .toggles = false,
         .comesBack = false,
         .create = [] { return new TfrmQuickPrint; }},
        {.name = u"frmCSVImporter"_qs, .create = [] { return new TfrmCSVImporter; }},
        {.name = u"frmExcelInterface"_qs,
         .menuItem = u"mnuExcelExport"_qs,
         .toggles = false,
         .comesBack = false,
         .changes = Change::CarResult | Change::Cleared,
         .create = [] { return new TfrmExcelInterface; }},
        {.name = u"frmWindowManager"_qs,
         .menuItem = u"mnuWindowManager"_qs,
         .toggles = false,
         .comesBack = false,
         .create = [] { return new TfrmWindowManager; }},
        {.name = u"F7"_qs, .changes = ScoreboardChanges, .create = [] { return new TF7; }},
        {.name = u"F7_"_qs,
         .menuItem = u"mnuScoreboard"_qs,
         .numbered = WindowKind::Numbered{.countSection = u"Application"_qs,
                                          .countKey = u"TimingWindows"_qs,
                                          .endsWithCloseAll = true,
                                          .followsLayout = true},
         .section = u"TimingWindow_"_qs,
         .changes = ScoreboardChanges,
         .create = [] { return new TF7; }},
        {.name = u"frmLinearMap"_qs,
         .menuItem = u"mnuLinearMap"_qs,
         .changes = Change::Lines | Change::TeamCar | Change::Cleared,
         .create = [] { return new TfrmLinearMap; }},
        // Behind the track map, on which a clock may lie
        {.name = u"frmCustomWindow"_qs,
         .menuItem = u"mnuAddCustom"_qs,
         .numbered = WindowKind::Numbered{.countSection = u"Clock"_qs,
                                          .countKey = u"Number"_qs,
                                          .reusesHidden = false,
                                          .endsWithCloseAll = true,
                                          .needsSection = true},
         .section = u"Clock_"_qs,
         .changes = Change::Cleared | Change::MapInFront,
         .create = [] { return new TfrmCustomWindow; }},
    };
}
