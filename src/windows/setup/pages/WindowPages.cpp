#include "Pages.h"

#include "BestLapAnalysis.h"
#include "DriveTimesReport.h"
#include "DriverLaps.h"
#include "DriverPerformance.h"
#include "GraphAnalysis.h"
#include "LapTimes.h"
#include "PitStopAnalysis.h"
#include "RunningOrder.h"
#include "SplitAnalysis.h"
#include "StintReport.h"
#include "TimeCard.h"
#include "TimeCards.h"
#include "TrapSpeeds.h"

#include <QApplication>

#include <ranges>

namespace {

/// The page shows a menu as it would open now. One that is in use keeps its items.
void followMenu(SetupPage &page, Action popup)
{
    page.beforeFollowing = [popup] {
        if (!QApplication::activePopupWidget() && !QApplication::activeModalWidget())
            popup();
    };
}

void addOpenWindow(SetupPage &page, Form &window)
{
    page.button(u"Open Window", [&window] { openWindow(window); })
        .named("btnOpenWindow")
        .visibleIf([&window] { return !window.isVisible(); });
}

void addFont(SetupPage &page, GridWindow &window)
{
    page.font(
        u"Font", [&window] { return window.font(); }, [&window] { window.mnuSetFont.click(); });
}

/// Finds the window, and begins its page.
template <class Window>
Window &beginPage(SetupPage &page, QStringView name, QStringView purpose)
{
    auto &window = listedWindow<Window>(name);
    followMenu(page, [&window] { static_cast<GridWindow &>(window).ppmMenuPopup(); });
    page.group(u"Window");
    page.note(purpose);
    addFont(page, window);
    addOpenWindow(page, window);
    return window;
}

/// A window that is hidden has no rows.
void addOutput(SetupPage &page, GridWindow &window)
{
    const auto command = [&](QStringView caption, MenuItem &item) {
        page.button(caption, [&window, &item] {
            openWindow(window);
            window.refresh();
            item.click();
        });
    };
    page.group(u"Output");
    command(u"Save CSV", window.mnuSaveCSV);
    command(u"Copy to Clipboard", window.mnuCopyToClipboard);
    command(u"Print", window.mnuPrint);
}

void addCars(SetupPage &page, ReportWindow &window)
{
    page.group(u"Cars");
    page.check(window.mnuShowAll, u"Show All Competitors");
    page.checks({&window.mnuCarColorRows, &window.mnuExcludeOtherClasses});
    page.list(window.mnuClasses, u"Class").enabledIf([&window] {
        return !window.mnuExcludeOtherClasses.isChecked();
    });
}

void addRatings(SetupPage &page, ReportWindow &window, Condition haveEffect)
{
    page.group(u"Driver Ratings");
    page.check(window.mnuRatings.all, u"Include All Ratings").enabledIf(haveEffect);
    page.list(window.mnuRatings, u"Rating").enabledIf(haveEffect).enabledIf([&window] {
        return !window.mnuRatings.all.isChecked();
    });
}

void addRankedCars(SetupPage &page, RankingWindow &window)
{
    page.column();
    addCars(page, window);
    page.check(window.mnuShowByDrivers);
    addRatings(page, window, [&window] { return window.mnuRatings.isVisible(); });
}

void addDrivers(SetupPage &page, TableReport &window)
{
    page.column();
    addCars(page, window);
    addRatings(page, window, [&window] { return !window.mnuShowAll.isChecked(); });
}

TypedValue lapsToAverage(TF3 &window)
{
    return {[&window] { return window.lapsToAverageText(); },
            [&window](const QString &text) {
                const bool isRead = window.setLapsToAverage(text);
                window.refresh();
                return isRead;
            }};
}

TypedValue lapsToCompare(TfrmDriverPerformance &window, double &count)
{
    return {[&count] { return lapCountText(count); },
            [&window, &count](const QString &text) {
                const bool isRead = readLapCount(text, count);
                window.refresh();
                return isRead;
            }};
}

/// Of the first card, and for every card: also for those that are opened later.
Value<bool> cardOption(MenuItem TfrmTimeCard::*option)
{
    auto &model = listedWindow<TfrmTimeCard>(u"frmTimeCard");
    const auto get = [&model, option] {
        const std::vector<TfrmTimeCard *> cards = TimeCards();
        return ((cards.empty() ? model : *cards.front()).*option).isChecked();
    };
    const auto set = [&model, option](bool checked) {
        for (TfrmTimeCard *card : TimeCards())
            checkOf(card->*option).set(checked);
        (model.*option).setChecked(checked);
    };
    return {get, set};
}

void addGraphChoices(SetupPage &page, GraphMenu &menu)
{
    page.column();
    page.group(u"Base Lap");
    page.radios({&menu.mnuBaseLapBestLap, &menu.mnuBaseLapTeamBestLap, &menu.mnuBaseLapSpecificLap,
                 &menu.mnuBaseLapZero});
    page.group(u"Compare Lap");
    page.radios({&menu.mnuCompareBestLap, &menu.mnuCompareCurrentLap, &menu.mnuCompareSpecificLap});
    page.group(u"Gap Analysis Base Lap");
    const size_t first = page.controls().size();
    page.radios({&menu.mnuvsLapLeader, &menu.mnuvsCurrentLeader, &menu.mnuvsSpecificCar,
                 &menu.mnuvsAverageLap});
    for (Bound *radio : page.controls() | std::views::drop(first))
        radio->enabledIf([&menu] { return menu.mnuGapAnalysis.isChecked(); });
    page.group(u"Section");
    page.list(menu.mnuSelectSection, u"Section").enabledIf([&menu] { return menu.needsSection(); });
}

} // namespace

void buildF1Page(SetupPage &page, SetupHost &)
{
    auto &window = beginPage<TF1>(page, u"F1", u"The best time of each car in every section.");
    page.group(u"Sections");
    page.checks({&window.mnuStandardSections, &window.mnuIntermediateSections,
                 &window.mnuLogicalSections, &window.mnuSpeedTraps, &window.mnuPitSections,
                 &window.mnuCustomSections});
    page.group(u"Times");
    page.checks({&window.mnuHideDeltas, &window.mnuHideSectionRank, &window.mnuHideSectionTimes,
                 &window.mnuIncludeLap, &window.mnuShowSpeed, &window.mnuSortbyIndividualSections,
                 &window.mnuIgnoreInLapSectionTimes});
    addRankedCars(page, window);
    page.group(u"Deltas");
    page.radios({&window.mnuVsOptimal, &window.mnuVsP1, &window.mnuVsCar});
}

void buildF2Page(SetupPage &page, SetupHost &)
{
    auto &window = beginPage<TF2>(page, u"F2", u"The top speed of each car in every speed trap.");
    page.group(u"Speeds");
    page.checks({&window.mnuShowPitTraps, &window.mnuSortByTime, &window.mnuIncludeInvalidatedLaps,
                 &window.mnuIncludeLap, &window.mnuIncludeElapsedTime, &window.mnuIncludeTOD,
                 &window.mnuEngine});
    addRankedCars(page, window);
}

void buildF3Page(SetupPage &page, SetupHost &)
{
    auto &window = beginPage<TF3>(page, u"F3", u"Every lap of the chosen cars, side by side.");
    page.group(u"Laps");
    page.checks({&window.mnuSortByLapTimes, &window.mnuVsLaps, &window.mnuTOD, &window.mnuShowSpeed,
                 &window.mnuTowFilter, &window.mnuHighlightTow, &window.mnusnn,
                 &window.mnuManualUpdate});
    page.group(u"Averages");
    page.checks({&window.mnuShowAverages, &window.mnuStintAverages});
    page.edit(u"# Laps To Average", lapsToAverage(window), u"5 or 50%")
        .named("edtF3LapsToAverage")
        .hint(u"# of laps to use to calculate the Average Lap Time. Default is all or 100% of "
              "laps. Enter in either laps or % of laps.");
    page.column();
    addCars(page, window);
    page.group(u"Section");
    page.check(window.mnuSectionAnalysis).named("ckF3SectionAnalysis");
    page.list(window.mnuSelectSection, u"Section").enabledIf([&window] {
        return window.mnuSectionAnalysis.isChecked();
    });
}

void buildF4Page(SetupPage &page, SetupHost &)
{
    auto &window = beginPage<TF4>(page, u"F4", u"The best lap of each car, section by section.");
    page.group(u"Sections");
    page.checks({&window.mnuStandardSections, &window.mnuIntermediateSections,
                 &window.mnuTrapSpeedSections, &window.mnuCustomSections});
    page.group(u"Times");
    page.checks({&window.mnuHideDeltas, &window.mnuHideSectionRank, &window.mnuHideSectionTimes,
                 &window.mnuShowSpeed, &window.mnuDeltavsBestSectionTime});
    addRankedCars(page, window);
}

void buildTimeCardsPage(SetupPage &page, SetupHost &)
{
    using Card = TfrmTimeCard;
    page.group(u"Window");
    page.note(
        u"All laps of one car. A double-click on a car opens its card; these options hold for "
        "every card.");
    page.button(mainItem(u"mnuTimeCard"), u"Open Window");
    page.group(u"Laps");
    page.check(u"Live Update", cardOption(&Card::mnuLiveUpdate));
    page.check(u"Include Invalidated Laps", cardOption(&Card::mnuIncludeInvalid));
    page.column();
    page.group(u"Columns");
    page.check(u"Track Sections", cardOption(&Card::mnuTrackSections));
    page.check(u"Intermediate Sections", cardOption(&Card::mnuIntermediateSections));
    page.check(u"Logical Sections", cardOption(&Card::mnuLogicalSections));
    page.check(u"Pit Sections", cardOption(&Card::mnuPitSections));
    page.check(u"Custom Sections", cardOption(&Card::mnuCustomSections));
    page.check(u"Speed Traps", cardOption(&Card::mnuTrackTrapSections));
    page.check(u"Weather", cardOption(&Card::mnuWeather));
}

void buildRunningOrderPage(SetupPage &page, SetupHost &)
{
    auto &window = beginPage<TfrmRunningOrder>(page, u"frmRunningOrder",
                                               u"The cars as they follow each other on the track.");
    page.column();
    page.group(u"Rows");
    page.checks({&window.mnuShowDetails, &window.mnuShadedRows});
    page.check(window.mnuHighlightGap, u"Highlight Gap").hint(u"Asks for the gap; 0 turns it off.");
}

void buildGraphingPage(SetupPage &page, SetupHost &)
{
    auto &window = listedWindow<TfrmGraphAnalysis>(u"frmGraphAnalysis");
    GraphMenu &menu = window.ppmChart;
    followMenu(page, [&window] { window.ppmChartPopup(); });
    page.group(u"Window");
    page.note(u"The main graph. Those of \"Add Graph\" have their own options.");
    addOpenWindow(page, window);
    page.button(menu.mnuSetMinMax);
    page.group(u"Analysis Type");
    page.radios({&menu.mnuLapTimeAnalysis, &menu.mnuGapAnalysis, &menu.mnuGapOnTrackAnalysis,
                 &menu.mnuTowAnalysis, &menu.mnuLapDiffAnalysis, &menu.mnuLapAnalysis,
                 &menu.mnuSectionAnalysis});
    page.group(u"Cars");
    page.radios({&menu.mnuSynchronizeCarList, &menu.mnuCustomCarList, &menu.mnuSelectAllCars,
                 &menu.mnuCarsOnTrack, &menu.mnuMyClass});
    addGraphChoices(page, menu);

    page.column();
    page.group(u"Show");
    page.checks({&menu.mnuGraphAsSpeed, &menu.mnuExcludeTow, &menu.mnuSortByLapTimes,
                 &menu.mnuYellowLaps, &menu.mnuPitStops, &menu.mnuLeaderOnTop, &menu.mnuLockScale,
                 &menu.mnuMaxLaps});
    const auto number = [&](QStringView label, int &value, int most, Action apply) {
        page.edit(label, wholeNumber(variable(value, apply), 0, most));
    };
    number(u"Laps to Graph", window.MaxLapsToGraph, 9999,
           [&] { window.toggleChartMenuItem(nullptr); });
    number(u"Line Width", window.GraphLineWidth, 20, [&] { window.setLineWidth(nullptr); });
    number(u"Point Size", window.GraphPointSize, 20, [&] { window.setPointSize(nullptr); });
}

void buildPitStopReportPage(SetupPage &page, SetupHost &)
{
    auto &window = beginPage<TfrmPitStopAnalysis>(page, u"frmPitStopAnalysis",
                                                  u"Every pit stop, and what it cost.");
    page.group(u"Columns");
    page.checks({&window.mnuTimelostvsLeader, &window.mnuShowLn, &window.mnuShowPostPitLaptimes});
    addOutput(page, window);
    page.column();
    addCars(page, window);
}

void buildDriverPerformancePage(SetupPage &page, SetupHost &)
{
    auto &window = beginPage<TfrmDriverPerformance>(
        page, u"frmDriverPerformance", u"Drivers compared by the averages of their best laps.");
    page.group(u"Laps To Compare");
    page.edit(u"First set", lapsToCompare(window, window.CountA), u"5 or 50%")
        .named("edtDriverPerformanceLapsToCompareA")
        .hint(u"Number of top laps to average. First set.");
    page.edit(u"Second set", lapsToCompare(window, window.CountB), u"5 or 50%")
        .named("edtDriverPerformanceLapsToCompareB")
        .hint(u"Number of top laps to average. Second set.");
    addOutput(page, window);
    addDrivers(page, window);
}

/// Two windows: the report that lists the stints, and the drive times, whose options these are.
void buildStintsPage(SetupPage &page, SetupHost &)
{
    auto &report = listedWindow<TfrmStintReport>(u"frmStintReport");
    auto &times = listedWindow<TfrmDriveTimesReport>(u"frmDriveTimesReport");
    followMenu(page, [&times] { times.ppmMenuPopup(); });
    page.group(u"Stint Report");
    page.note(u"The stints of our cars, which can be corrected there.");
    addFont(page, report);
    addOpenWindow(page, report);
    addOutput(page, report);

    page.group(u"Drive Times");
    page.note(u"0 is no limit. A class with limits of its own keeps them. The cars and ratings on "
              "the right are those of this window, too.");
    const auto limit = [&](QStringView label, const char *name, Milliseconds &time) {
        page.edit(label, hours(variable(time, [&times] { times.limitsChanged(); })), u"h:mm:ss")
            .named(name);
    };
    limit(u"Maximum Time", "edtStintsMaxTime", times.MaxTime);
    limit(u"Minimum Time", "edtStintsMinTime", times.MinTime);
    limit(u"Drive Window", "edtStintsDriveWindow", times.DriveTimeWindow);
    limit(u"Max in Window", "edtStintsMaxInWindow", times.DriveTimeMax);
    page.checks({&times.mnuReverseStints, &times.mnuHidePreviousStints});
    page.button(u"Open Drive Times", [&times] { openWindow(times); });
    addDrivers(page, times);
}
