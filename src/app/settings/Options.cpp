#include "Options.h"

#include "BestTimes.h"
#include "CarPositions.h"
#include "CarTracker.h"
#include "Derived.h"
#include "Dialogs.h"
#include "DisplaySettings.h"
#include "DisplayView.h"
#include "Fuel.h"
#include "Guarded.h"
#include "LapStatistics.h"
#include "MainParts.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "Palette.h"
#include "PrimaryMap.h"
#include "RefreshTurns.h"
#include "Registry.h"
#include "RunningOrders.h"
#include "SessionStore.h"
#include "SettingsFile.h"
#include "StalledCars.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "TypedTime.h"
#include "WindowFont.h"
#include "WindowKinds.h"

#include <QImage>
#include <QLabel>
#include <QListWidget>
#include <QPainter>

namespace {

/// The team car's own, which another one doesn't have.
void showAverageLaptime(MenuItem &item)
{
    const qint64 own = TeamCarRecord().CustomAverageLapTime;
    const QString text = SessionTimeText(own, SessionRecord.Decimals, false);
    item.setCaption(u"OverRide Average Laptime"_qs + (own > 0 ? u" [%1]"_qs.arg(text) : QString()));
}

} // namespace

Options::Options(MainParts &program) : m_program(program)
{
    describeMenu();
}

void Options::describeMenu()
{
    MainMenu &menu = m_program.window.menu;
    for (MenuItem *option : {&menu.mnuAutoTemplate,
                             &menu.mnuHideAnnouncements,
                             &menu.mnuShowMinutes,
                             &menu.mnuShadeRows,
                             &menu.mnuCarColorRows,
                             &menu.mnuGridborders,
                             &menu.mnuUseAlternateSectionNames,
                             &menu.mnuDeltaPercentage,
                             &menu.mnuSectionRankByPercent,
                             &menu.mnuExcludeOtherClasses,
                             &menu.mnuMetric,
                             &menu.mnuTimeDistanceRace,
                             &menu.mnuDistanceRace,
                             &menu.mnuTimedRace,
                             &menu.mnuUseIndividualMaxLaps,
                             &menu.mnuUseSystemClock,
                             &menu.mnuCombineQ,
                             &menu.mnuTowFilter,
                             &menu.mnuHideInactive,
                             &menu.mnuUpdateLineChart,
                             &menu.mnuLiveGapOnTrack,
                             &menu.mnuHideFastestSplits,
                             &menu.mnuIgnoreXElapsedTIme,
                             &menu.mnuDisableDocking})
        option->onClick = [this](MenuItem *sender) { toggleMenuItem(sender); };
    ResultsGrid &results = m_program.window.results;
    results.onOption = [this](MenuItem *sender) { toggleMenuItem(sender); };
    results.onTeamCars = [this] { setTeamCar(); };
    menu.mnuSetTeamCar.onClick = [this](MenuItem *sender) { setTeamCar(sender); };
    menu.mnuDarkTheme.onClick = [this] { toggleDarkTheme(); };
    menu.mnuResetFonts.onClick = [this] { resetFonts(); };
    menu.mnuOverRideAverageLaptime.onClick = [this] { overrideAverageLaptime(); };
    menu.mnuCalculateQRollingLapAverage.onClick = [this] { calculateRollingLaps(); };
    menu.mnuResetFlagTimesonFirstFlag.onClick = [this](MenuItem *sender) {
        m_program.RMonDecoder.ResetFlagsOnFirstFlag = sender->isChecked();
    };
    menu.mnuFlagGREEN.onClick = [] { SessionRecord.TrackStatus = u"G"_qs; };
    menu.mnuFlagYELLOW.onClick = [] { SessionRecord.TrackStatus = u"Y"_qs; };
    menu.mnuHideAllCars.onClick = [] {
        for (TCompetitorInfo &car : CompetitorList)
            if (isActive(car) || isInPits(car))
                car.Status = CarStatus::Stalled;
    };
    menu.mnuUnstickCars.onClick = [this] { unstickInput(); };
    menu.mnuReset.onClick = [this] {
        m_program.input.decodeSoon();
        m_program.display.tmrDisplay.setEnabled(true);
    };
    menu.mnuFixMap.onClick = redrawAllMaps;
    m_program.window.splits.mnuvsP1Optimal.onClick = [](MenuItem *sender) {
        compareSplitsWithLeader(sender->isChecked());
    };
    menu.mnuMain.onClick = [this] { m_program.window.showMainPage(); };
    menu.mnuMinimize.onClick = [this] { m_program.window.showMinimized(); };
    menu.mnuNewTrack.onClick = [] {
        TrackRecord.TimeLineText = u"X"_qs;
        TrackRecord.TrackInfoText.clear();
    };
    menu.mnuNewWeather.onClick = [] { WeatherTable.clear(); };
    menu.mnuRenderColorList.onClick = [this] { renderColorList(); };
    m_program.window.mnuClearAnnouncements.onClick = [this] {
        m_program.window.lstAnnouncements->clear();
    };
}

void Options::toggleMenuItem(MenuItem *sender)
{
    MainMenu &menu = m_program.window.menu;
    if (sender && sender->radioGroup > 0)
        sender->setChecked(true); // one of them always is
    if (sender == &menu.mnuAutoTemplate)
        for (MenuItem *layout :
             {&menu.mnuRaceOval, &menu.mnuRaceRoad, &menu.mnuPracticeOval, &menu.mnuPracticeRoad,
              &menu.mnuQualifyingOval, &menu.mnuQualifyingRoad})
            layout->setChecked(false);
    if (sender == &menu.mnuDistanceRace || sender == &menu.mnuTimeDistanceRace)
        SessionRecord.RaceLaps = 0;

    copyOptions();
    applyLooks();
    followTeamCar();
    if (sender == &menu.mnuHideInactive && HideInactive)
        MarkStalledCars();
    if (sender == &menu.mnuUseIndividualMaxLaps)
        MarkChanged(Derived::FuelWindows);
    if (!sender) // settings were loaded, and with them the minimum pit stop time
        bookFuelOfAllCars();
    const bool changesBests = !sender || sender == &menu.mnuTowFilter
        || sender == &menu.mnuExcludeOtherClasses || sender == &menu.mnuSectionRankByPercent;
    std::optional<RefreshesInTurn> oneWindowAtATime;
    if (changesBests) {
        oneWindowAtATime.emplace();
        updateBests();
    }
    m_program.display.UpdateDisplays();
    announceChange(Change::Options);
}

void Options::updateBests()
{
    BestTimesFollowOptions();
    RecalculateBestLaps();
}

/// The session and the windows read these; they don't know the menu.
void Options::copyOptions()
{
    const MainMenu &menu = m_program.window.menu;
    SessionRecord.CombineQualifying = menu.mnuCombineQ.isChecked();
    SessionRecord.MetricUnits = menu.mnuMetric.isChecked();
    const std::pair<bool *, const MenuItem *> options[] = {
        {&UseAlternateSectionNames, &menu.mnuUseAlternateSectionNames},
        {&RankSectionsByRatio, &menu.mnuSectionRankByPercent},
        {&CompareWithClassLeader, &menu.mnuExcludeOtherClasses},
        {&UseIndividualMaxLaps, &menu.mnuUseIndividualMaxLaps},
        {&ShowMinutes, &menu.mnuShowMinutes},
        {&TowFilter, &menu.mnuTowFilter},
        {&HideInactive, &menu.mnuHideInactive},
        {&DeltaPercentage, &menu.mnuDeltaPercentage},
        {&CalculateRollingLaps, &menu.mnuCalculateQRollingLapAverage},
    };
    for (const auto &[option, item] : options)
        *option = item->isChecked();
    m_program.TimeGearDecoder.UseRPXTimes = !menu.mnuIgnoreXElapsedTIme.isChecked();
}

void Options::applyLooks()
{
    TfrmMain &window = m_program.window;
    GridOptions &grids = window.results.options;
    grids.shadeRows = window.menu.mnuShadeRows.isChecked();
    grids.carColorRows = window.menu.mnuCarColorRows.isChecked();
    grids.borders = window.menu.mnuGridborders.isChecked();
    window.results.liveGapOnTrack = window.menu.mnuLiveGapOnTrack.isChecked();
    window.sections.options = grids;
    window.splits.isHidden = window.menu.mnuHideFastestSplits.isChecked();
    SortByQualifyingRank = window.results.mnuSortbyQRank.isChecked();
    MenuItem &docking = window.menu.mnuDisableDocking;
    docking.setCaption(docking.isChecked() ? u"Docking Locked"_qs : u"Docking Unlocked"_qs);
    setDockingLocked(docking.isChecked());
    window.placeTrackMap(window.results.mnuFlipwithTrackMap.isChecked());
    const bool hidesAnnouncements = window.menu.mnuHideAnnouncements.isChecked();
    window.lstAnnouncements->setVisible(!hidesAnnouncements);
    window.txtAnnouncements->setVisible(hidesAnnouncements);
}

void Options::setTeamCar(MenuItem *sender)
{
    MenuItem &item = m_program.window.menu.mnuSetTeamCar;
    if (sender == &item)
        TeamCarList = dialogs().inputBox(u"Set Team Car"_qs, u"Enter Car Number"_qs, TeamCarList);
    TeamCarList.replace(u',', u' ');
    TeamCarList = TeamCarList.trimmed().replace(u' ', u',').replace(u",,"_qs, u","_qs);
    item.setCaption(u"Set Team Car [%1]"_qs.arg(TeamCarList));
    followTeamCar();
    m_program.display.UpdateDisplays();
    announceChange(Change::TeamCar);
}

void Options::followTeamCar()
{
    const QString first = TeamCarList.section(u',', 0, 0).trimmed();
    const int index = first.isEmpty() ? -1 : FindOrAddCompetitor(first);
    if (std::exchange(TeamCarIndex, index) != index) // the feed has brought our car
        announceInTurn(Change::TeamCar);
    showAverageLaptime(m_program.window.menu.mnuOverRideAverageLaptime);
}

void Options::applyTheme()
{
    const bool isDark = m_program.window.menu.mnuDarkTheme.isChecked();
    setTheme(isDark ? Theme::Dark : Theme::Light);
    BuildColorPalette(99, 0, 0, 1); // hues and lightnesses in turn, fully saturated
    if (isDark)
        for (qint32 &color : Palette)
            if (toQColor(color).lightnessF() < 0.55F) // the pale ones would all turn white
                color = LightenColorByPercent(color, 50);
}

void Options::setThemeColors()
{
    const bool isDark = m_program.window.menu.mnuDarkTheme.isChecked();
    ColorShaded = isDark ? 0x202020 : 0xC0C0C0;
    ColorTitle = isDark ? 0x000000 : 0x808080;
}

void Options::toggleDarkTheme()
{
    TfrmMain &window = m_program.window;
    setThemeColors();
    window.setColor(FormColor);
    applyTheme();
    SettingsFile settings(OwnSettingsFile());
    settings.setInteger(u"Colors"_qs, u"Application"_qs, window.color());
    settings.setInteger(u"Colors"_qs, u"Shaded"_qs, ColorShaded);
    settings.setInteger(u"Colors"_qs, u"Title"_qs, ColorTitle);
    settings.setBoolean(window.name(), window.menu.mnuDarkTheme.name,
                        window.menu.mnuDarkTheme.isChecked());
    settings.save();
    m_program.display.UpdateDisplays();
    announceChange(Change::Options);
}

void Options::resetFonts()
{
    TfrmMain &window = m_program.window;
    const std::optional<QFont> font = dialogs().font(window.font());
    if (!font)
        return;
    chooseCommonFont(*font);
    SettingsFile settings(OwnSettingsFile());
    saveCommonFont(settings);
    settings.save();
    for (Form *form : Form::all())
        setFontOfWindow(*form, *font);
    window.results.setFont(*font);
    window.sections.setFont(*font);
    for (Form *form : Form::all())
        form->refreshSoon();
}

void Options::overrideAverageLaptime()
{
    const QString number = TeamCarRecord().Number;
    if (number.isEmpty())
        return;
    const qint64 own = TeamCarRecord().CustomAverageLapTime;
    QString text = SessionTimeText(own > 0 ? own : TeamCarRecord().RollingAverageTime,
                                   SessionRecord.Decimals, false);
    if (!dialogs().inputQuery(u"Use Custom Team Average Laptime for Laps To Go"_qs,
                              u"Custom Team Average Laptime (m:ss.nnn or ss.nnnn), 0 to clear"_qs,
                              text))
        return;
    if (const std::optional<double> given = typedSeconds(text))
        setAverageLaptime(number, *given);
}

void Options::setAverageLaptime(const QString &number, double seconds)
{
    const int index = FindOrAddCompetitor(number); // the feed ran on during a question
    if (!CompetitorList.has(index))
        return;
    TCompetitorInfo &car = CompetitorList[index];
    car.CustomAverageLapTime = roundToInt32(seconds * unitsPerSecond());
    showAverageLaptime(m_program.window.menu.mnuOverRideAverageLaptime);
    UpdateDisplaySnapshot(car);
}

void Options::calculateRollingLaps()
{
    MenuItem &item = m_program.window.menu.mnuCalculateQRollingLapAverage;
    const QString &type = SessionRecord.RunType;
    const QString question = u"Currently in Qualifying Session, are you sure you want to "
                             "overwrite RP data?"_qs;
    if (item.isChecked() && (type == u"Q" || type == u"I")
        && dialogs().ask({question}) != Answer::Yes)
        throw Cancelled();
    CalculateRollingLaps = item.isChecked();
    if (!CalculateRollingLaps)
        return;
    SessionRecord.QualifyingLaps = std::max(2, SessionRecord.QualifyingLaps);
    for (TCompetitorInfo &car : CompetitorList)
        CalcBestRollingAverage(car);
    UpdateQualifyingPositions();
}

void Options::unstickInput()
{
    UnstickCars();
    for (TTimeLine &line : TrackRecord.TimeLines)
        line.MissCount = 0;
    m_program.input.tmrProcessInput.setEnabled(true);
}

void Options::renderColorList()
{
    QImage image(std::max(1, 5 * Palette.size()), 150, QImage::Format_RGB32);
    QPainter painter(&image);
    for (int i = 0; i < Palette.size(); ++i)
        painter.fillRect(5 * i, 0, 5, image.height(), toQColor(Palette[i]));
    image.save(DataFolder + u"ColorList.bmp"_qs);
}
