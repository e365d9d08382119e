/*
 * Builds the whole main menu from one table and adjusts it afterwards. The constructor gives items
 * their texts, shortcuts, nesting and first state, but no actions; other parts of the program,
 * such as SetupCommands and DisplayCycle, assign the onClick handlers when they are constructed.
 * Only then can disableItemsWithoutHandler() tell which commands do nothing. retireItems() takes a
 * fixed list of items out of use while their members stay, so that code which reads them still
 * compiles and finds them unticked.
 */
#include "MainMenu.h"

#include "TextLiterals.h"

MainMenu::MainMenu()
{
    using enum MenuRow::Kind;
    // A row names the member it sets up and gives its text, with the shortcut after the tab,
    // followed either by a kind or by the rows of a submenu. Kinds are combined: Check | On starts
    // ticked, Hidden | Disabled starts out of sight and unusable. Where no Radio row of a group
    // has On, as with the six race, practice and qualifying layouts, the table chooses none. The
    // last two rows have a kind and no submenu, so they stand in the menu bar as commands of their
    // own.
    build({
        {ITEM(File1),
         u"File",
         {
             {ITEM(mnuConfig), u"Configuration\tAlt+C", Command},
             {ITEM(New1),
              u"New",
              {
                  {ITEM(mnuNew), u"Session\tCtrl+N", Command},
                  {ITEM(mnuNewDatabase), u"Database", Command},
                  {ITEM(mnuNewLogfile), u"Logfile", Command},
                  {ITEM(mnuNewTrack), u"Track", Command},
                  {ITEM(mnuNewWeather), u"Weather", Command},
              }},
             {ITEM(mnuConnecttoTimingScoring), u"Connect T&S\tShift+F10", Check},
             {ITEM(mnuZIDBridge), u"ZID Bridge\tCtrl+F10", Hidden | Disabled},
             {ITEM(mnuAccLoop), u"AccLoop", Check},
             {ITEM(mnuRelayServer), u"Relay Server", Check},
             {ITEM(mnuZelkV2), u"Zelk V2\tCtrl+F10", Hidden | Disabled},
             {ITEM(mnuQuickPrint), u"Quick Print\tCtrl+P", Command},
             {ITEM(mnuPrintSetup), u"Print Setup", Command},
             {ITEM(mnuExcelExport), u"Export to Excel\tCtrl+E", Command},
             {ITEM(mnuTrackEditor), u"Track Editor\tCtrl+T", Command},
             {ITEM(mnuImport), u"Import\tCtrl+I", Command},
             {ITEM(mnuGetSession), u"Get Session\tCtrl+G", Command},
             {ITEM(mnuLoadStream), u"Load Session\tCtrl+L", Command},
             {ITEM(mnuRestoreSession), u"Restore Session\tCtrl+R", Command},
             {ITEM(Save1),
              u"Save",
              {
                  {ITEM(mnuSaveCSV), u"Save CSV", Command},
                  {ITEM(mnuSaveStream), u"Save Session\tCtrl+S", Command},
                  {ITEM(mnuSaveSettings), u"Save Settings", Command},
                  {ITEM(mnuSaveEntryList), u"Save Entry List", Command},
              }},
             {ITEM(mnuExit), u"Exit", Command},
             {ITEM(mnuReset), u"Reset", Command},
             {ITEM(mnuMain), u"Main\tHome", Hidden},
             {ITEM(mnuRefresh), u"Refresh\tF5", Command},
             {ITEM(mnuRefreshAll), u"Refresh All\tCtrl+F5", Command},
             {ITEM(mnuUnstickCars), u"Unstick Cars\tShift+Ctrl+F5", Command},
             {ITEM(mnuCopyDatabase), u"Copy Database", Command},
             {ITEM(mnuUploadLogfile), u"Upload Logfile\tCtrl+U", Command},
             {ITEM(mnuLoadSettings), u"Load Settings", Command},
             {ITEM(mnuCreateTimeCardtable), u"Create TimeCard table", Hidden},
         }},
        {ITEM(mnuPopUps),
         u"PopUps",
         {
             {ITEM(mnuPitWindows), u"Pit Windows\tShift+Ctrl+F2", Command},
             {ITEM(mnuFastestSplits), u"Best Splits\tF1", Command},
             {ITEM(mnuTrapSpeeds), u"Trap Speeds\tF2", Command},
             {ITEM(mnuPitStopAnalysis), u"Pit Stop Analysis\tShift+F2", Command},
             {ITEM(mnuLapTimes), u"Lap Times\tF3", Command},
             {ITEM(mnuFastestLaps), u"Best Laps\tF4", Command},
             {ITEM(mnuTimeCard), u"Time Card\tF6", Command},
             {ITEM(mnuCompare2Laps), u"Compare 2 Laps\tShift+F6", Command},
             {ITEM(mnuScoreboard), u"Scoreboard\tF7", Command},
             {ITEM(mnuLapChart), u"Lap Chart\tF8", Command},
             {ITEM(mnuRunningOrder), u"Running Order\tF9", Command},
             {ITEM(mnuLineChart), u"Line Chart β\tShift+F9", Command},
             {ITEM(mnuLineAudit), u"Line Audit\tCtrl+F9", Command},
             {ITEM(mnuStartAudit), u"Start Audit\tShift+Ctrl+F9", Command},
             {ITEM(mnuDriveTimes), u"Drive Times\tCtrl+F2", Command},
             {ITEM(mnuStintReport), u"Stint Report\tAlt+F2", Command},
             {ITEM(mnuDriverPerformanceReport), u"Driver Performance Report\tCtrl+F4", Command},
             {ITEM(mnuPitLaneMonitor), u"Pit Lane Monitor\tAlt+F9", Command},
             {ITEM(mnuFlagTimes), u"Flag Times\tCtrl+F3", Command},
             {ITEM(mnuRestartAnalysis), u"Restart Analysis", Command},
             {ITEM(mnuAddGraph), u"Add Graph\tShift+Ctrl+F3", Command},
             {ITEM(mnuLapGraph), u"Lap Chart Graph\tShift+F7", Command},
             {ITEM(mnuAddMap), u"Add Map\tCtrl+Alt+M", Command},
             {ITEM(mnuLinearMap), u"Linear Map β\tCtrl+Alt+F9", Command},
             {ITEM(mnuFastestSplitsMap), u"Best Splits Map\tShift+F1", Command},
             {ITEM(mnuBestRollingLapMap), u"Best Rolling Lap Map\tShift+Ctrl+F1", Command},
             {ITEM(mnuBestLapMap), u"Best Lap Map\tShift+F4", Command},
             {ITEM(mnuAddCustom), u"Add Custom Popup\tCtrl+Alt+C", Command},
             {ITEM(mnuMapLegend), u"Map Legend", Command},
             {ITEM(mnuPostPitSettings), u"Post Pit Settings\tCtrl+Alt+P", Command},
             {ITEM(mnuWindowManager), u"Window Manager\tAlt+W", Command},
             {ITEM(mnuUndockAll), u"Undock All", Command},
             {ITEM(mnuCloseAllPopups), u"Close All Popups", Command},
         }},
        {ITEM(mnuTelemetryPopup),
         u"Telemetry",
         {
             {ITEM(mnuTelemetryEnabled), u"Enabled", Check},
             {ITEM(mnuTelemetryTable), u"Table", Command},
             {ITEM(mnuAddTelemDisplay), u"Add Display", Command},
             {ITEM(mnuTelemetryAllCars), u"Include All Cars\tCtrl+Alt+T", Command},
             {ITEM(mnuTelemetryAlignment),
              u"Alignment",
              {
                  {ITEM(mnuTelemetryTopLeft), u"Top Left", Radio | On},
                  {ITEM(mnuTelemetryTopRight), u"Top Right", Radio},
                  {ITEM(mnuTelemetryCenter), u"Center", Radio},
                  {ITEM(mnuTelemetryBottomLeft), u"Bottom Left", Radio},
                  {ITEM(mnuTelemetryBottomRight), u"Bottom Right", Radio},
              }},
             {ITEM(mnuTelemetrySortOrder),
              u"Sort Order",
              {
                  {ITEM(mnuTelemetryByCarNumber), u"Car Number\tAlt+N", Radio},
                  {ITEM(mnuTelemetryByTrackPosition), u"Track Position\tAlt+T", Radio},
                  {ITEM(mnuTelemetryByRank), u"Rank\tAlt+R", Radio},
              }},
             {ITEM(mnuSetWindowSize), u"Set Window Size", Command},
             {ITEM(mnuTelemetryGrouped), u"Grouped", Check | On},
             {ITEM(mnuLogTelemetry), u"Log Telemetry", Check},
             {ITEM(mnuSaveTelemetry), u"Save Telemetry", Command},
             {ITEM(mnuLoadTelemetry), u"Load Telemetry", Command},
             {ITEM(mnuSetDecryptionKey), u"Set Decryption Key", Command},
         }},
        {ITEM(mnuLayout),
         u"Layout",
         {
             {ITEM(mnuLoadTemplate), u"Load", Command},
             {ITEM(mnuSaveTemplate), u"Save", Command},
             {ITEM(mnuAutoTemplate), u"Auto", Check | On},
             {ITEM(mnuRaceOval), u"Race Oval", Radio},
             {ITEM(mnuRaceRoad), u"Race Road", Radio},
             {ITEM(mnuPracticeOval), u"Practice Oval", Radio},
             {ITEM(mnuPracticeRoad), u"Practice Road", Radio},
             {ITEM(mnuQualifyingOval), u"Qualifying Oval", Radio},
             {ITEM(mnuQualifyingRoad), u"Qualifying Road", Radio},
             {ITEM(mnuHideAnnouncements), u"Hide Announcements", Check},
             {ITEM(mnuExportSettings), u"Export Settings", Command},
             {ITEM(mnuImportSettings), u"Import Settings", Command},
             {ITEM(mnuDarkTheme), u"Dark Theme", Check},
             {ITEM(mnuResetFonts), u"Reset Fonts", Command},
         }},
        {ITEM(mnuOptions),
         u"Options",
         {
             {ITEM(mnuShowMinutes), u"m:ss.nnn", Check | On},
             {ITEM(mnuShadeRows), u"Shade Rows", Check | On},
             {ITEM(mnuCarColorRows), u"Car Color Rows", Check},
             {ITEM(mnuGridborders), u"Grid borders", Check | On},
             {ITEM(mnuUseAlternateSectionNames), u"Use Alternate Section Names", Check},
             {ITEM(mnuDeltaPercentage), u"Delta %", Check},
             {ITEM(mnuSectionRankByPercent), u"Section Rank By %", Check},
             {ITEM(mnuExcludeOtherClasses), u"Exclude Other Classes", Check | On},
             {ITEM(mnuMetric), u"Metric (L, Km)", Check},
             {ITEM(mnuTimeDistanceRace), u"Time/Distance Race", Radio | On},
             {ITEM(mnuDistanceRace), u"Distance Race", Radio},
             {ITEM(mnuTimedRace), u"Timed Race", Radio},
             {ITEM(mnuFilterSession), u"Filter Session", Command},
             {ITEM(mnuSetFuelEconomy), u"Set Fuel Economy", Command},
             {ITEM(mnuSetTeamCar), u"Set Team Car(s)", Command},
             {ITEM(mnuUseIndividualMaxLaps), u"Use Individual MaxLaps", Check},
             {ITEM(mnuOverRideAverageLaptime), u"OverRide Average Laptime", Command},
             {ITEM(mnuUpdateElapsedTime), u"Update ElapsedTime", Command},
             {ITEM(mnuTrackStatus),
              u"Track Status\tCtrl+F",
              {
                  {ITEM(mnuFlagGREEN), u"GREEN\tCtrl+G", Command},
                  {ITEM(mnuFlagYELLOW), u"YELLOW\tCtrl+Y", Command},
              }},
             {ITEM(mnuUseSystemClock), u"Use System Clock", Check},
             {ITEM(mnuCombineQ), u"Combine Q Sessions", Check | On},
             {ITEM(mnuTowFilter), u"Tow Filter\tAlt+T", Check},
             {ITEM(mnuHideInactive), u"Hide Inactive", Check},
             {ITEM(mnuHideAllCars), u"Hide All Cars", Command},
             {ITEM(mnuUpdateLineChart), u"Update LineChart", Check},
             {ITEM(mnuValidateTimelines), u"Validate Timelines", Check},
             {ITEM(mnuCalculateQRollingLapAverage), u"Calculate Q Rolling Lap Average\tAlt+Q",
              Check},
             {ITEM(mnuHideFastestSplits), u"Hide Fastest Splits", Check},
             {ITEM(mnuSortScoreboard), u"Sort Scoreboard", Check},
             {ITEM(mnuLiveGapOnTrack), u"LiveGapOnTrack", Check},
             {ITEM(mnuMonitorDataFeed), u"Monitor Data Feed", Check},
             {ITEM(mnuIgnoreXElapsedTIme), u"Ignore $X ElapsedTime", Check},
             {ITEM(mnuResetFlagTimesonFirstFlag), u"Reset Flag Times on First Flag", Check},
             {ITEM(mnuMergePitLane), u"Merge Pit Lane", Check},
             {ITEM(mnuAutoSaveCSV), u"AutoSave CSV", Check},
             {ITEM(mnuBasicCSV), u"Basic CSV", Check},
         }},
        {ITEM(mnuWindows),
         u"Windows",
         {
             {ITEM(mnuResetWindowLocations), u"Reset", Command},
         }},
        {ITEM(mnuReplay),
         u"Replay",
         {
             {ITEM(mnuLoadFile), u"Load File\tShift+Ctrl+L", Command},
             {ITEM(mnuPlay), u"Play\tShift+Ctrl+P", Disabled},
             {ITEM(mnuPlaybackSpeed), u"Speed\tShift+Ctrl+S", Command},
             {ITEM(mnuCloseFile), u"Close File", Disabled},
             {ITEM(mnuRemoteControl), u"Remote Control (βeta)\tShift+Ctrl+R", Command},
             {ITEM(mnuPlayUntil), u"Play Until\tShift+Ctrl+G", Disabled},
             {ITEM(mnuJumpTo), u"Jump To...\tShift+Ctrl+J", Disabled},
             {ITEM(mnuDisableDB), u"Disable DB", Check | Disabled},
             {ITEM(mnuIgnoreNewSessionPrompt), u"Ignore New Session Prompt", Check},
         }},
        {ITEM(Help1),
         u"Help",
         {
             {ITEM(mnuAbout), u"About", Command},
             {ITEM(mnuPackagefilesforDorrin), u"Package and Send configuration and log files",
              Command},
             {ITEM(mnuInsertMessage), u"Insert Message\tCtrl+Alt+I", Command},
             {ITEM(mnuLaunchHomePage), u"Home Page", Command},
             {ITEM(mnuLaunchMaps), u"Maps", Command},
             {ITEM(mnuLaunchLogfiles), u"Replay Files", Command},
             {ITEM(mnuLaunchDocumentation), u"Documentation", Command},
             {ITEM(mnuCleanRegistry), u"Clean Registry", Command},
             {ITEM(mnuDisplayRenderTimes), u"Display Render Times", Check},
             {ITEM(mnuOpenAllPopups), u"Open all popups", Command},
             {ITEM(mnuRecalculatePasses), u"Recalculate Passes", Command},
             {ITEM(mnuPopulateLapData), u"Populate Lap Data", Command},
             {ITEM(mnuRenderColorList), u"Render ColorList", Command},
             {ITEM(mnuUseThread), u"Use ProcessInputThread", Check},
             {ITEM(est1), u"Test", Command},
             {ITEM(mnuFixMap), u"Fix Map", Command},
         }},
        {ITEM(mnuMinimize), u"Minimize", Command},
        {ITEM(mnuDisableDocking), u"Docking Locked\tCtrl+D", Check | On},
    });
    // Table rows have no place for a hint, so the few items that need one get it here. The two
    // literals are joined before _qs is applied, and the second takes over the u of the first; the
    // space at the end of the first keeps "or" and "CHECKERED" apart.
    mnuResetFlagTimesonFirstFlag.hint =
        u"Reset Flag Times when track transitions from UNFLAGGED or "
        "CHECKERED to GREEN/YELLOW/RED flag."_qs;
    // This item is in the list of retireItems(), so its hint is of use only as long as that method
    // hasn't been called.
    mnuMergePitLane.hint = u"Treat Pit Lane as single section, sort cars using Pit In Time"_qs;
    mnuValidateTimelines.hint = u"Validate timeline status"_qs;
}

namespace {

// Goes down the tree and disables each item that could do nothing when chosen. It only ever
// disables: an item that gets its handler after this call stays disabled until somebody enables
// it. The menu it is called with is not judged itself, only what lies below it.
void disableWithoutHandler(const MenuItem &menu)
{
    // items() hands out pointers to changeable items, so they can be disabled although the menu
    // itself comes in as const.
    for (MenuItem *item : menu.items()) {
        // Submenus are handled at any depth, for example File, New, Session. The recursion ends at
        // items that have no items of their own.
        disableWithoutHandler(*item);
        // An item is spared for any one of four reasons. mnuConfig has a handler from
        // SetupCommands; an item with autoCheck is useful without one, since others can read its
        // tick, as DisplayCycle does with mnuTimedRace; New1 has no handler but opens a submenu;
        // and a separator can't be chosen anyway. A submenu stays enabled even if everything in it
        // has just been disabled, because only the presence of items counts.
        if (!item->onClick && !item->autoCheck && item->items().empty() && !item->isSeparator())
            item->setEnabled(false);
    }
}

} // namespace

// Call this once the parts that assign handlers have been constructed. Called right after the
// MainMenu constructor it would disable commands such as mnuRefresh, whose handler comes from the
// constructor of DisplayCycle, and nothing here would enable them again.
void MainMenu::disableItemsWithoutHandler()
{
    disableWithoutHandler(root);
}

// Its order relative to disableItemsWithoutHandler() doesn't matter for what is enabled, as
// neither method enables anything. It does matter when ticks are set: one that is set after this
// call stays on, with no visible item left to take it off.
void MainMenu::retireItems()
{
    // The loop changes just the listed items and leaves those below them alone. That is why
    // mnuLogTelemetry is named although it lies under mnuTelemetryPopup: its own tick has to go.
    // mnuTelemetryGrouped isn't listed, so the loop doesn't remove the tick that the table gives
    // it. Hiding the two parents also settles shortcuts that stand twice in the table: Ctrl+G
    // belongs to mnuGetSession and to mnuFlagGREEN under mnuTrackStatus, Alt+T to mnuTowFilter and
    // to mnuTelemetryByTrackPosition under mnuTelemetryPopup. Whoever brings a parent back has to
    // give one of each pair another key.
    for (MenuItem *item :
         {&mnuTelemetryPopup, &mnuLogTelemetry, &mnuCalculateQRollingLapAverage,
          &mnuUpdateElapsedTime, &mnuStartAudit, &mnuLineAudit, &mnuRestartAnalysis,
          &mnuUploadLogfile, &mnuMonitorDataFeed, &mnuMergePitLane, &mnuStintReport,
          &mnuTrackStatus, &mnuAccLoop, &mnuZIDBridge, &mnuOpenAllPopups, &mnuDisplayRenderTimes}) {
        item->setVisible(false);
        // Out of sight is not enough for an item with a shortcut, such as Ctrl+F9 for
        // mnuLineAudit, because a key needs no open menu.
        item->setEnabled(false);
        // Code that asks isChecked() gets false from now on, so an option like mnuMergePitLane
        // can't stay in force unseen. For plain commands and submenus in the list this changes
        // nothing that the table has set.
        item->setChecked(false);
    }
}
