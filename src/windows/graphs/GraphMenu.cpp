#include "GraphMenu.h"

namespace {

enum Group { Kinds = 1, Axes, References, CarLists };

template <class Value>
using Choices = std::initializer_list<std::pair<const MenuItem *, Value>>;

template <class Value>
Value chosen(Value otherwise, Choices<Value> choices)
{
    for (const auto &[item, value] : choices) {
        if (item->isChecked())
            return value;
    }
    return otherwise;
}

} // namespace

GraphMenu::GraphMenu(const MenuHandler &toggle)
{
    build(submenuRows(toggle));
    build(optionRows(toggle));
    build(commandRows());
}

/// The hidden kinds are reached through stored settings and the setup window.
std::vector<MenuRow> GraphMenu::submenuRows(const MenuHandler &toggle)
{
    using enum MenuRow::Kind;
    return {
        {ITEM(mnuType),
         u"Type",
         {{ITEM(mnuAverageLaptimes), u"Average Laptimes", Radio, toggle},
          {ITEM(mnuGapAnalysis), u"Gap Analysis", Radio, toggle},
          {ITEM(mnuGapOnTrackAnalysis), u"Gap On Track Analysis", Radio, toggle},
          {ITEM(mnuGapToLeaderAnalysis), u"Gap (on track) To Leader Analysis", Radio, toggle},
          {ITEM(mnuGapToClassLeaderAnalysis), u"Gap (on track) To Class Leader Analysis", Radio,
           toggle},
          {ITEM(mnuLapTimeAnalysis), u"Laptime Analysis", Radio | On, toggle},
          {ITEM(mnuLapDiffAnalysis), u"Lap Analysis (Accumulative)", Radio, toggle},
          {ITEM(mnuLapAnalysis), u"Lap Analysis (Section)", Radio, toggle},
          {ITEM(mnuSectionAnalysis), u"Section Analysis", Radio, toggle},
          {ITEM(mnuTowAnalysis), u"Tow Analysis", Radio | Hidden, toggle},
          {ITEM(mnuPassesPerSection), u"Passes Per Section ß", Radio | Hidden, toggle},
          {ITEM(mnuPassesPerLap), u"Passes Per Lap ß", Radio | Hidden, toggle},
          {ITEM(mnuP2PUsed), u"P2P Used ß", Radio | Hidden, toggle},
          {ITEM(mnuP2PUsedPerSection), u"P2P Used Per Section ß", Radio | Hidden, toggle},
          {ITEM(mnuP2PRemaining), u"P2P Remaining ß", Radio | Hidden, toggle},
          {ITEM(mnuWeather), u"Weather", Radio | Hidden, toggle}}},
        {ITEM(mnuSelectSection), u"Select Section", Hidden},
        {ITEM(mnuSelectLap),
         u"Select Lap",
         {{ITEM(mnuCompareBestLap), u"Best Lap", Radio, toggle},
          {ITEM(mnuCompareOptimalLap), u"Optimal Lap", Radio | Disabled, toggle},
          {ITEM(mnuCompareRollingLap), u"Rolling Lap", Radio | Disabled, toggle},
          {ITEM(mnuCompareCurrentLap), u"Current Lap", Radio, toggle},
          {ITEM(mnuCompareSpecificLap), u"Specific Lap", Radio, toggle}}},
        {ITEM(mnuSelectBaseLap),
         u"Select Base Lap",
         {{ITEM(mnuBaseLapBestLap), u"P1 Best Lap", Radio, toggle},
          {ITEM(mnuBaseLapOptimalLap), u"P1 Optimal Lap", Radio | Disabled, toggle},
          {ITEM(mnuBaseLapRollingLap), u"P1 Rolling Lap", Radio | Disabled, toggle},
          {ITEM(mnuBaseLapTeamBestLap), u"Team Best Lap", Radio, toggle},
          {ITEM(mnuBaseLapTeamOptimalLap), u"Team Optimal Lap", Radio | Disabled, toggle},
          {ITEM(mnuBaseLapTeamRollingLap), u"Team Rolling Lap", Radio | Disabled, toggle},
          {ITEM(mnuBaseLapSpecificLap), u"Specific Car+Lap", Radio, toggle},
          {ITEM(mnuBaseLapZero), u"Zero", Radio | On, toggle},
          {},
          {ITEM(mnuBaseLapColor), u"Color"}}},
        {ITEM(mnuWeatherChannels),
         u"Weather Channels",
         {{ITEM(mnuAmbientTemp), u"Ambient Temp", Check, toggle},
          {ITEM(mnuTrackTemp), u"Track Temp", Check, toggle},
          {ITEM(mnuPressure), u"Barometric Pressure", Check, toggle},
          {ITEM(mnuHumidity), u"Humidity", Check, toggle},
          {ITEM(mnuWindSpeed), u"Wind Speed", Check, toggle},
          {ITEM(mnuWindDirection), u"Wind Direction", Check, toggle}},
         Hidden},
        {},
    };
}

std::vector<MenuRow> GraphMenu::optionRows(const MenuHandler &toggle)
{
    using enum MenuRow::Kind;
    return {
        {ITEM(mnuVsLap), u"vs Lap", Radio | On | Default, toggle, Axes},
        {ITEM(mnuvsTimeOfDay), u"vs Time Of Day", Radio, toggle, Axes},
        {ITEM(mnuvsElapsedTime), u"vs ElapsedTime", Radio, toggle, Axes},
        {ITEM(mnuvsLSP), u"vs LSP", Radio, toggle, Axes},
        {ITEM(mnuvsLapDistance), u"vs LapDistance", Radio, toggle, Axes},
        {},
        {ITEM(mnuGraphAsSpeed), u"Graph Speed", Check, toggle},
        {ITEM(mnuExcludeTow), u"Exclude Tow", Check, toggle},
        {ITEM(mnuSortByLapTimes), u"Sort By Times", Check, toggle},
        {ITEM(mnuMaxLaps), u"Max Laps", Check, toggle},
        {ITEM(mnuCautionOffset), u"Caution Offset", Check, toggle},
        {ITEM(mnuLockScale), u"Lock Scale", Check, toggle},
        {ITEM(mnuTimeRange), u"Time Range", Check, toggle},
        {ITEM(mnuByDriver), u"By Driver", Check, toggle},
        {},
        {ITEM(mnuvsLapLeader), u"vs Lap Leader", Radio, toggle, References},
        {ITEM(mnuvsCurrentLeader), u"vs Current Leader", Radio, toggle, References},
        {ITEM(mnuvsSpecificCar), u"vs Specific Car", Radio, toggle, References},
        {ITEM(mnuvsAverageLap), u"vs Average Lap", Radio, toggle, References},
        {},
        {ITEM(mnuSynchronizeCarList), u"Synchronize Car List", Radio | On, toggle, CarLists},
        {ITEM(mnuCustomCarList), u"Custom Car List", Radio, toggle, CarLists},
        {ITEM(mnuSelectAllCars), u"All Cars", Radio, toggle, CarLists},
        {ITEM(mnuCarsOnTrack), u"Cars On Track", Radio, toggle, CarLists},
        {ITEM(mnuMyClass), u"My Class", Radio, toggle, CarLists},
        {ITEM(mnuClearAllCars), u"Clear All Cars", toggle},
        {},
        {ITEM(mnuAddVirtualCar), u"Add Virtual Car"},
        {ITEM(mnuLapBehindLeader), u"Lap behind leader", Check, toggle},
        {ITEM(mnuExtrapolateLaps), u"Extrapolate Laps", Check, toggle},
        {},
        {ITEM(mnuLeaderOnTop), u"Leader On Top", Check, toggle},
        {ITEM(mnuYellowLaps), u"Yellow Laps", Check, toggle},
        {ITEM(mnuPitStops), u"Pit Stops", Check, toggle},
        {ITEM(mnuLapStatus), u"Lap Status", Check, toggle},
        {ITEM(mnuChartDriverName), u"Driver Name", Check, toggle},
        {ITEM(mnuChartMake), u"Make", Check, toggle},
        {ITEM(mnuIncludeOutOfRange), u"Include Out Of Range", Check, toggle},
        {ITEM(mnuGapAtEachLine), u"Gap At Each Line", Check, toggle},
        {ITEM(mnuUseCarNumberImages), u"Use CarNumber images", Check, toggle},
        {},
    };
}

std::vector<MenuRow> GraphMenu::commandRows()
{
    using enum MenuRow::Kind;
    return {
        {ITEM(mnuPause), u"Pause\tEsc", Check},
        {ITEM(mnuLineWidth), u"Line Width"},
        {ITEM(mnuPointSize), u"Point Size"},
        {ITEM(mnuChartEditor), u"Chart Editor"},
        {ITEM(mnuSetMinMax), u"Set Min/Max"},
        {ITEM(mnuPrint), u"Print"},
        {ITEM(mnuSaveChartSettings), u"Save Settings"},
        {ITEM(mnuLoadChartSettings), u"Load Settings"},
        {ITEM(mnuCopyDataToClipboard), u"Copy Data to Clipboard\tCtrl+C"},
        {ITEM(mnuCopyImageToClipboard), u"Copy Image To Clipboard\tCtrl+Shift+C"},
        {ITEM(mnuSaveCSV), u"Save CSV"},
        {ITEM(mnuStayOnTop), u"Stay On Top", Check | On},
        {ITEM(mnuHideBorders), u"Hide Borders", Check},
        {ITEM(mnuDarkMode), u"Dark Mode", Check},
    };
}

ChartKind GraphMenu::kind() const
{
    using enum ChartKind;
    return chosen(LapTimes,
                  {{&mnuAverageLaptimes, AverageLapTimes},
                   {&mnuGapAnalysis, Gap},
                   {&mnuGapOnTrackAnalysis, GapOnTrack},
                   {&mnuGapToLeaderAnalysis, GapToLeader},
                   {&mnuGapToClassLeaderAnalysis, GapToClassLeader},
                   {&mnuLapDiffAnalysis, LapDiff},
                   {&mnuLapAnalysis, LapSections},
                   {&mnuSectionAnalysis, Section},
                   {&mnuTowAnalysis, Tow},
                   {&mnuPassesPerSection, PassesPerSection},
                   {&mnuPassesPerLap, PassesPerLap},
                   {&mnuP2PUsed, P2PUsed},
                   {&mnuP2PUsedPerSection, P2PUsedPerSection},
                   {&mnuP2PRemaining, P2PRemaining},
                   {&mnuWeather, Weather}});
}

bool GraphMenu::needsSection() const
{
    return mnuSectionAnalysis.isChecked() || mnuTowAnalysis.isChecked()
        || mnuPassesPerSection.isChecked() || mnuP2PUsedPerSection.isChecked();
}

GraphOptions GraphMenu::options(const GraphValues &values) const
{
    GraphOptions options{values, kind()};
    options.xAxis = chosen(XAxis::Lap,
                           {{&mnuvsTimeOfDay, XAxis::TimeOfDay},
                            {&mnuvsElapsedTime, XAxis::ElapsedTime},
                            {&mnuvsLSP, mnuvsLSP.isVisible() ? XAxis::LapsSincePit : XAxis::Lap}});
    options.reference = chosen(GapReference::AverageLap,
                               {{&mnuvsLapLeader, GapReference::LapLeader},
                                {&mnuvsCurrentLeader, GapReference::CurrentLeader},
                                {&mnuvsSpecificCar, GapReference::SpecificCar}});
    options.cars = chosen(CarSource::Marked,
                          {{&mnuCustomCarList, CarSource::Custom},
                           {&mnuSelectAllCars, CarSource::All},
                           {&mnuMyClass, CarSource::MyClass},
                           {&mnuCarsOnTrack, CarSource::OnTrack}});
    using enum LapChoice::Which;
    options.baseLap = chosen(LapChoice(),
                             {{&mnuBaseLapBestLap, {Best}},
                              {&mnuBaseLapOptimalLap, {Optimal}},
                              {&mnuBaseLapRollingLap, {Rolling}},
                              {&mnuBaseLapSpecificLap, {Specific}},
                              {&mnuBaseLapTeamBestLap, {Best, true}},
                              {&mnuBaseLapTeamOptimalLap, {Optimal, true}},
                              {&mnuBaseLapTeamRollingLap, {Rolling, true}},
                              {&mnuBaseLapZero, {Zero}}});
    options.compareLap.which = chosen(None,
                                      {{&mnuCompareBestLap, Best},
                                       {&mnuCompareOptimalLap, Optimal},
                                       {&mnuCompareRollingLap, Rolling},
                                       {&mnuCompareCurrentLap, Current},
                                       {&mnuCompareSpecificLap, Specific}});
    const MenuItem *channels[] = {&mnuAmbientTemp, &mnuTrackTemp, &mnuPressure, &mnuWindSpeed,
                                  &mnuHumidity};
    for (int index = 0; index < std::ssize(channels); ++index) {
        if (channels[index]->isChecked())
            options.weather.push_back(WeatherChannel(index));
    }
    // What another kind hides stays checked, and does nothing.
    const auto acts = [](const MenuItem &item) { return item.isChecked() && item.isVisible(); };
    options.asSpeed = mnuGraphAsSpeed.isChecked();
    options.excludeTow = acts(mnuExcludeTow);
    options.sorted = acts(mnuSortByLapTimes);
    options.byDriver = mnuByDriver.isChecked();
    options.maxLaps = mnuMaxLaps.isChecked();
    options.includeOutOfRange = mnuIncludeOutOfRange.isChecked();
    options.atEachLine = mnuGapAtEachLine.isChecked();
    options.cautionOffset = mnuCautionOffset.isChecked();
    options.leaderOnTop = mnuLeaderOnTop.isChecked();
    options.yellowLaps = mnuYellowLaps.isChecked();
    options.pitStops = mnuPitStops.isChecked();
    options.lapStatus = acts(mnuLapStatus);
    options.withDriver = mnuChartDriverName.isChecked();
    options.withMake = mnuChartMake.isChecked();
    options.numberImages = mnuUseCarNumberImages.isChecked();
    return options;
}

void GraphMenu::showOptionsOfKind()
{
    using enum ChartKind;
    const auto is = [kind = kind()](auto... kinds) { return ((kind == kinds) || ...); };
    const bool isSorted = is(LapTimes) && mnuSortByLapTimes.isChecked();
    const bool byGap = is(Gap, GapOnTrack, GapToLeader, GapToClassLeader);
    const bool ofOneLap = is(LapDiff, LapSections);
    const bool countsPerLap = is(PassesPerLap, P2PUsed, P2PRemaining);
    const bool countsPerSection = is(PassesPerSection, P2PUsedPerSection);
    const bool byTime = is(AverageLapTimes, LapTimes, Section);
    const bool inherits = is(Weather);
    struct Rule
    {
        std::vector<MenuItem *> items;
        bool shown;
        bool stays = false; ///< as the kind before left it
    };
    const Rule rules[] = {
        {{&mnuVsLap}, !ofOneLap, inherits},
        {{&mnuvsTimeOfDay, &mnuvsElapsedTime},
         byGap || countsPerLap || (is(LapTimes, Weather) && !isSorted)},
        {{&mnuvsLSP}, is(LapTimes)},
        {{&mnuvsLapDistance}, !byGap, inherits},
        {{&mnuGraphAsSpeed}, byTime || ofOneLap || is(Tow)},
        {{&mnuExcludeTow}, byTime || countsPerSection},
        {{&mnuSortByLapTimes}, byTime},
        {{&mnuMaxLaps}, byTime || is(Gap, Tow)},
        {{&mnuTimeRange}, is(Gap) || (is(LapTimes) && !isSorted)},
        {{&mnuCautionOffset}, is(Gap) && mnuvsAverageLap.isChecked()},
        {{&mnuByDriver}, byTime, countsPerLap || countsPerSection || inherits},
        {{&mnuvsLapLeader, &mnuvsCurrentLeader, &mnuvsSpecificCar, &mnuvsAverageLap,
          &mnuLeaderOnTop, &mnuAddVirtualCar, &mnuLapBehindLeader},
         is(Gap)},
        {{&mnuYellowLaps, &mnuPitStops}, byGap || is(LapTimes)},
        {{&mnuLapStatus}, byGap || (is(LapTimes, Section) && !isSorted)},
        {{&mnuGapAtEachLine}, is(GapOnTrack)},
        {{&mnuExtrapolateLaps}, is(Gap), inherits},
        {{&mnuSelectSection}, needsSection()},
        {{&mnuSelectLap, &mnuSelectBaseLap}, ofOneLap, countsPerLap},
        {{&mnuLineWidth}, !is(Tow), countsPerLap || inherits},
        {{&mnuChartDriverName, &mnuChartMake, &mnuSelectAllCars, &mnuClearAllCars,
          &mnuSynchronizeCarList},
         !is(Weather)},
    };
    for (const Rule &rule : rules) {
        for (MenuItem *item : rule.items)
            item->setVisible(rule.stays ? item->isVisible() : rule.shown);
    }
}
