/*
 * Builds the two popup menus of a map window from nested tables and answers questions about the
 * state of their items. A row ties a member of MapMenu to its text, its starting flags and, for a
 * submenu, its child rows. The two largest submenus come from carRows and trackRows, which the
 * constructor slots into its own table. From then on the items carry the state: followDisplayType
 * turns check marks into visibility, and comparesLaps turns them into a single yes or no for the
 * drawing code.
 */
#include "MapMenu.h"

using enum MenuRow::Kind;

// The flags are starting values only. Counter Clockwise, vs P1 and the telemetry rows start
// without Hidden while the marks they depend on are still off, so visibility agrees with the marks
// only after a first call of followDisplayType, which the constructor leaves to the owner.
MapMenu::MapMenu()
{
    // The items under Display Type and under Sections are Radio, with one of each group On at the
    // start. Summary Format is a Check outside the Display Type group, so it can be on beside any
    // display type, and code that wants to know about comparisons has to ask for it separately. In
    // a text, the part after the tab is the key combination.
    ppmMenu.build({
        {ITEM(mnuDockMap), u"UnDock"},
        {ITEM(mnuStayOnTop), u"StayOnTop", Check | On},
        {ITEM(mnuCircleTrack), u"Circle Track", Check},
        {ITEM(mnuCounterClockwise), u"Counter Clockwise", Check},
        {ITEM(mnuLoadMap), u"Load Map"},
        {ITEM(mnuShowLegend), u"Legend"},
        {ITEM(Save1),
         u"Save",
         {{ITEM(mnuSaveBitmap), u"Image"}, {ITEM(mnuSaveSettings), u"Settings"}}},
        {ITEM(mnuLoadLabels), u"Load Labels"},
        {ITEM(mnuLoadSettings), u"Load Settings"},
        {ITEM(mnuPrint), u"Print"},
        {ITEM(mnuCopytoClipboard), u"Copy to Clipboard\tCtrl+C"},
        {ITEM(mnuDisplayType),
         u"Display Type",
         {{ITEM(mnuDisplayTypeDefault), u"Default\tShift+Alt+D", Radio | On},
          {ITEM(mnuDisplayTypeVsBestLap), u"Vs. Best Lap", Radio},
          {ITEM(mnuDisplayTypeVsBestSplits), u"Vs. Best Splits", Radio},
          {ITEM(mnuDisplayTypeVsBestRollingLap), u"Vs. Best Rolling Lap", Radio},
          {ITEM(mnuCompare2Laps), u"Compare 2 Laps", Radio},
          {ITEM(mnuDisplayTypeTelemetry), u"Telemetry\tShift+Alt+T", Radio}}},
        {},
        carRows(),
        trackRows(),
        {ITEM(mnuTrackStatus),
         u"Track Status",
         {{ITEM(mnuEnableTrackStatusFlag), u"Enable", Check},
          {ITEM(mnuFlagTransparency), u"Transparency"},
          {ITEM(mnuCenterTrackStatusFlag), u"Center", Check}}},
        {ITEM(mnuRefreshInterval), u"Refresh Interval"},
        {ITEM(mnuHighlightCar), u"Highlight Car"},
        {ITEM(mnuCautionSpeed), u"Set Caution Speed"},
        {ITEM(mnuTransparency), u"Transparency"},
        {},
        {ITEM(mnuHideCar), u"Hide Car\tCtrl+H"},
        {ITEM(mnuHideInactive), u"Hide Inactive", Check | On},
        {ITEM(mnuHideSpeedTraps), u"Hide Speed Traps", Check},
        {ITEM(mnuHidePitCars), u"Hide Pit Cars", Check},
        {ITEM(mnuHideAllCars), u"Hide All Cars", Check},
        {ITEM(mnuHidePercent), u"Hide %", Check},
        {ITEM(mnuCompare2Cars), u"Compare 2 cars", Check},
        {ITEM(mnuVsP1), u"vs P1", Check},
        {ITEM(mnuShowSpeed), u"Show Speed", Check},
        {ITEM(mnuHideBorders), u"Hide Borders", Check},
        {ITEM(mnuDisplayTypeSummary), u"Summary Format", Check},
        {ITEM(mnuSections),
         u"Sections",
         {{ITEM(mnuStandardSections), u"Standard", Radio | On},
          {ITEM(mnuIntermediateSections), u"Intermediate", Radio},
          {ITEM(mnuCustomSections), u"Custom", Radio}}},
        {ITEM(mnuUnstickCars), u"Unstick Cars\tCtrl+U"},
        {ITEM(mnuShowOverTake), u"Show OverTake", Check | Hidden},
        {ITEM(mnuValidateTrackmap), u"Validate Trackmap"},
        {ITEM(mnuDisplayWhenTrackCOLD), u"Display When Track COLD", Check | On | Hidden},
        {ITEM(mnuGPS), u"Draw GPS Cars\tAlt+G", Check | Hidden | Disabled},
    });
    // Its items are members like those of the main menu, so they are reached in the same way, but
    // followDisplayType has no rule for them.
    mnuCustomLabel.build({{ITEM(mnuEditLabel), u"Edit"},
                          {ITEM(mnuCustomFont), u"Font"},
                          {ITEM(mnuDeleteLabel), u"Delete"},
                          {ITEM(mnuGPSLocation), u"GPS Location"}});

    // Only the items listed here get a hint from this class. The list holds the addresses of
    // members, so the loop writes into the items themselves, and it makes no difference whether an
    // item sits at the top level, like mnuHideCar, or deep inside carRows, like mnuResetCarColors.
    const std::pair<MenuItem *, const char16_t *> hints[] = {
        {&mnuResetCarColors, u"Reset to default car color"},
        {&mnuLeaderOnTrack, u"Use Live Rank to highlight leader(s)"},
        {&mnuFreeFlow, u"Allow passing between timelines. Do not restrict order."},
        {&mnuTelemetryLapDistance, u"Use Telemetry ($P) Lap Distance"},
        {&mnuPitEntryOrder, u"Display Pit Cars in Pit In order"},
        {&mnuGPSInPit, u"Draw GPS location if car's last timeline was Pit Line"},
        {&mnuGPSSpeedThreshold, u"Draw GPS Cars if speed<threshold"},
        {&mnuHighlightCar, u"Set Team Car to Highlight"},
        {&mnuHideCar, u"Hide Car(s) from Trackmap"},
    };
    for (const auto &[item, hint] : hints)
        item->hint = QString::fromUtf16(hint);
}

// The rows refer to item members, so those have to exist before this is called. That holds in the
// constructor's body, because all members are constructed before it starts.
MenuRow MapMenu::carRows()
{
    // Flags that follow a child list belong to the parent row: Qualifying Colors and Stint Shapes
    // start hidden as a whole, while Fast 6 Colors inside the first is already checked. The
    // divider before the telemetry options is a named item and not an empty row, since it has to
    // be shown and hidden with them. None of those Radio items starts On, so code that reads them
    // needs an answer for the case that none is checked.
    return {ITEM(mnuSetCars),
            u"Set Cars",
            {{ITEM(mnuSetCarColors),
              u"Set Car Colors",
              {{ITEM(mnuSetDefaultCar), u"Default Color"},
               {ITEM(mnuSetTeam), u"Team Color"},
               {ITEM(mnuSetSlowCar), u"Slow Color"},
               {ITEM(mnuSetLeader), u"Leader Color"},
               {ITEM(mnuSetPPS), u"Post Pit Color"},
               {ITEM(mnuSetCustomCarColor), u"Set Custom Car Color"},
               {ITEM(mnuResetCarColors), u"Reset Car Colors"},
               {ITEM(mnuAlternateTireColor), u"Alternate Tire Color"}}},
             {ITEM(mnuCarTransparency), u"Transparency"},
             {ITEM(mnuSetCarFont), u"Set Font"},
             {},
             {ITEM(mnuUseCustomColors), u"Use Custom Colors", Check | On},
             {ITEM(mnuFlashTeamCar), u"Flash Team Car", Check | On},
             {ITEM(mnuHighlightTeamCar), u"Highlight Team Car", Check | On},
             {ITEM(mnuHighlightTeamCars), u"Highlight Follow Cars\tAlt+T", Check},
             {ITEM(mnuHighlightLeaders), u"Highlight Leaders", Check},
             {ITEM(mnuFlashLeaderUnderCaution), u"Flash Leader Under Caution\tAlt+F", Check},
             {ITEM(mnuLeaderOnTrack), u"Leader On Track\tAlt+L", Check | On},
             {ITEM(mnuHighlightLeaderinPQ), u"Highlight Leader in PQ", Check},
             {ITEM(mnuUseClassColor), u"Use Class Color", Check | On},
             {ITEM(mnuSideBySide), u"Side By Side\tCtrl+S", Check},
             {ITEM(mnuFreeFlow), u"Free Flow", Check},
             {ITEM(mnuSpacing), u"Spacing\tCtrl+Alt+S", Check},
             {ITEM(mnuMinSpacing), u"> Minimum Spacing"},
             {ITEM(mnuPostPitCar1),
              u"Post Pit Car",
              {{ITEM(mnuDisplayPostPitCar), u"Display Post Pit Car", Check | On},
               {ITEM(mnuPostPitSettings), u"> Post Pit Settings"},
               {ITEM(mnuPostPitSize), u"> Post Pit Size"}}},
             {ITEM(mnuShowPaceCars), u"Show Pace Cars", Check | On},
             {ITEM(mnuHighlightSlowCars), u"Highlight Slow Cars\tAlt+H", Check | On},
             {ITEM(mnuSlowCarIgnoreClass), u"- Ignore Class (Overall Lapped Car)", Check | Hidden},
             {ITEM(mnuBlueFlagEligible), u"Blue Flag Eligible", Check | Hidden},
             {ITEM(mnuHighlightYellowPitStop), u"Highlight Yellow Pit Stop\tAlt+Y", Check | On},
             {ITEM(mnuTelemetryLapDistance), u"Telemetry Lap Distance", Check | Hidden | Disabled},
             {ITEM(mnuTelemetryCarSpeed), u"Telemetry Car Speed", Check | Hidden | Disabled},
             {ITEM(mnuHighlightSlowCarsinSection), u"Highlight Slow Cars in Section\tCtrl+Alt+H",
              Check | On},
             {ITEM(mnuTireType), u"Tire Type", Check | Hidden},
             {ITEM(mnuPitEntryOrder), u"Pit Entry Order", Check},
             {ITEM(mnuQualifyingColors),
              u"Qualifying Colors",
              {{ITEM(mnuFast6Colors), u"Fast 6 Colors", Check | On},
               {ITEM(mnusetOthersColor), u"- set Others Color"},
               {ITEM(mnuSetTop6Color), u"- set Top 6 Color"},
               {ITEM(mnusetBumpColor), u"- set Bump Color"},
               {ITEM(mnuProjP1Color), u"- set Projected P1 Color"}},
              Hidden},
             {ITEM(mnuStintShapes),
              u"Stint Shapes",
              {{ITEM(mnuEnableStintShapes), u"Enable Stint Shapes", Check}},
              Hidden},
             {ITEM(mnuTelemetryDivider), u"-"},
             {ITEM(mnuTelemetryCar), u"Car\tAlt+C", Radio},
             {ITEM(mnuTelemetrySpeed), u"Speed\tAlt+S", Radio},
             {ITEM(mnuTelemetryGear), u"Gear\tAlt+G", Radio},
             {ITEM(mnuTelemetryThrottle), u"Throttle\tAlt+T", Radio},
             {ITEM(mnuTelemetryBrake), u"Brake\tAlt+B", Radio},
             {ITEM(mnuGPSAllCars), u"GPS All Cars\tCtrl+Alt+G", Check | Hidden | Disabled},
             {ITEM(mnuGPSInPit), u"GPS In Pit", Check | Hidden},
             {ITEM(mnuGPSCarSize), u"GPS Car Size", Hidden | Disabled},
             {ITEM(mnuGPSSpeedThreshold), u"GPS Speed Threshold", Hidden}}};
}

// Follows the same pattern as carRows and has the same precondition. Labels and Background are
// child rows with children of their own, which adds a third level below Set Track.
MenuRow MapMenu::trackRows()
{
    // Auto resize is checked and hidden at the same time, so its mark reads as set although the
    // user has no row to change it until other code shows one. Sections, Time Lines and Custom
    // Labels start On, so a map with untouched options asks for these three kinds of label,
    // whereas Track Temperatures and Trap Speeds start both unchecked and hidden.
    return {ITEM(SetTrack1),
            u"Set Track",
            {{ITEM(mnuAutoresize), u"Auto resize", Check | On | Hidden},
             {ITEM(mnuTrackWidth), u"Track Width"},
             {ITEM(mnuSetSF), u"Set S/F"},
             {ITEM(mnuSmoothing), u"Smoothing"},
             {ITEM(mnuMapFont), u"Map Font"},
             {ITEM(mnuCustomLabelFont), u"Custom Label Font"},
             {ITEM(mnuTrackTemperatureFont), u"Track Temperature Font", Hidden},
             {},
             {ITEM(mnuLabels),
              u"Labels",
              {{ITEM(mnuAddCustom), u"Add Custom"},
               {ITEM(mnuClearCustomLabels), u"Clear Custom Labels"},
               {},
               {ITEM(mnuSectionLabels), u"Sections", Check | On},
               {ITEM(mnuTimeLineLabels), u"Time Lines", Check | On},
               {ITEM(mnuTrackTemperatures), u"Track Temperatures", Check | Hidden},
               {ITEM(mnuTrapSpeeds), u"Trap Speeds", Check | Hidden},
               {ITEM(mnuShowCustomLabels), u"Custom Labels", Check | On},
               {},
               {ITEM(mnuFlipTimelineLabels), u"Flip Timeline Labels", Check}}},
             {ITEM(mnuBackground),
              u"Background",
              {{ITEM(mnuSetBackgroundColor), u"Color"},
               {ITEM(mnuBackgroundImage), u"Image"},
               {ITEM(mnuClearBackgroundImage), u"Clear Image"}}},
             {ITEM(mnuSetTrackColor), u"Track Color"},
             {ITEM(mnuPitColor), u"Pit Color"},
             {ITEM(mnuCautionColor), u"Caution Color"},
             {ITEM(mnuSetLabelColor), u"Label Color"},
             {ITEM(mnuTrackFlag), u"Track Color=Flag", Check},
             {ITEM(mnuTrackDataPoints), u"Track Data Points", Check | Hidden},
             {},
             {ITEM(mnuSetAllDeltaColors), u"Set All Delta Colors"},
             {ITEM(mnuDeltaR1), u"Delta R1"},
             {ITEM(mnuDeltaR2), u"Delta R2"},
             {ITEM(mnuDeltaR3), u"Delta R3"},
             {ITEM(mnuDeltaR), u"Delta R"},
             {ITEM(mnuDeltaG), u"Delta G"}}};
}

// Nothing here watches the items, so this has to be called after each change of the display type
// or of Circle Track, also when the change comes from loaded settings. It sets visibility and no
// check marks: an item that is hidden here can still be checked.
void MapMenu::followDisplayType()
{
    mnuCounterClockwise.setVisible(mnuCircleTrack.isChecked());
    mnuVsP1.setVisible(mnuDisplayTypeVsBestSplits.isChecked());
    // These three are shown by exclusion, so a new display type would show them too unless it is
    // excepted here. With Vs. Best Splits they appear together with vs P1; with Default all four
    // are hidden.
    for (MenuItem *item : {&mnuHidePercent, &mnuShowSpeed, &mnuCompare2Cars})
        item->setVisible(!mnuDisplayTypeDefault.isChecked());
    // The divider goes with its five options, or a lone line would stay behind in the Set Cars
    // menu.
    for (MenuItem *item : {&mnuTelemetryDivider, &mnuTelemetryCar, &mnuTelemetrySpeed,
                           &mnuTelemetryGear, &mnuTelemetryThrottle, &mnuTelemetryBrake})
        item->setVisible(mnuDisplayTypeTelemetry.isChecked());
}

// True for Summary Format even while the display type is Default or Telemetry. drawDisplayType
// asks this only after it has dealt with the plain summary, so there it stands for the four types
// that set one lap against another. A further comparing type has to be added here, or its map
// would be drawn without a comparison.
bool MapMenu::comparesLaps() const
{
    return mnuDisplayTypeSummary.isChecked() || mnuCompare2Laps.isChecked()
        || mnuDisplayTypeVsBestLap.isChecked() || mnuDisplayTypeVsBestSplits.isChecked()
        || mnuDisplayTypeVsBestRollingLap.isChecked();
}
