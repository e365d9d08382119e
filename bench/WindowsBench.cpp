/*
 * Opens the windows of windowKinds() one by one on a simulated race and prints a row of timings
 * for each. This happens twice, after one hour and after the hours given as an option, and the
 * same Bench serves both rounds so that the second can be set against the first. All rows go
 * through measure(), which takes a function that brings the window into the state wanted, times
 * it, and then refreshes and paints the window after each of several more laps. Time cards and
 * graphs have their own lists of variants; with the option modes, other windows are also measured
 * in each mode of their menus. Whatever a variant switches on is switched off after its row, so
 * that the next one starts from the usual state.
 */
#include "BenchFolder.h"
#include "BenchRace.h"
#include "CarTracker.h"
#include "Help.h"
#include "Model.h"
#include "Pauses.h"
#include "ScriptedDialogs.h"
#include "TimeCard.h"
#include "TimeCards.h"
#include "TimeLineAudit.h"
#include "WindowKinds.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QRegularExpression>

#include <cstdio>

namespace {

constexpr char Use[] =
    R"(Every window of the program's list, early and late in a long race: how long it takes to open, the
longest pause until it has settled, and its refresh after one more lap.
)";

using namespace std::chrono_literals;

constexpr int Laps = 9; ///< that a refresh is the median of

/// What a refresh may take. Windows that aren't named have one frame of the screen.
double limitOf(const QString &name)
{
    // In milliseconds, tried from the top; the first part that the name contains decides.
    // "frmTimeCard" contains "TimeCard" and gets 10.
    static const std::pair<QStringView, double> limits[] = {
        {u"frmRunningOrder", 3}, {u"TimeCard", 10}, {u"Graph", 50},
        {u"frmLapChart", 10},    {u"F7", 5},        {u"frmLinearMap", 3},
        {u"frmCarTracker", 5},   {u"Map_", 5},      {u"frmCustomWindow", 0.5},
    };
    for (const auto &[part, limit] : limits)
        if (name.contains(part))
            return limit;
    return 16;
}

/// By its name; a section by its caption.
MenuItem &itemOf(Form &form, const QString &name)
{
    // The form needs at least one menu. The name comes without its "mnu"; "S01" is no item's name,
    // for instance, and is then sought among the captions under mnuSelectSection. One of the two
    // must be found, since the result is dereferenced.
    MenuItem &root = form.menus.front()->root;
    MenuItem *item = root.findByName(u"mnu"_qs + name);
    return item ? *item : *root.findByName(u"mnuSelectSection"_qs)->findByCaption(name);
}

// Delivers the waiting update requests of all widgets at once and leaves other events in the
// queue, so the time taken is that of painting.
void paint()
{
    QCoreApplication::sendPostedEvents(nullptr, QEvent::UpdateRequest);
}

// In milliseconds. The opening is a single measurement, refresh and painting are medians over the
// laps.
struct Figures
{
    double opening = 0, pause = 0, refresh = 0, painting = 0;
};

// Takes its own copy to sort. Of 9 values it returns the fifth, with four on either side; an empty
// list is not allowed.
double median(std::vector<double> values)
{
    std::ranges::sort(values);
    return values[values.size() / 2];
}

// The function passed must return the form to refresh. It needn't open a window: for a mode it
// clicks a menu item, and the figure for opening is then the time of that click.
Figures measure(BenchRace &race, const std::function<Form *()> &open)
{
    Figures figures;
    Form *form = nullptr;
    figures.opening = timeOf([&] { form = open(); });
    // The opening itself blocks the user too, so the longest pause is never shorter than it.
    figures.pause = std::max(figures.opening, settle());
    std::vector<double> refreshes, paintings;
    for (int lap = 0; lap < Laps; ++lap) {
        // The race moves on outside both timings; only the form's reaction to the new lap is
        // measured.
        race.oneMoreLap();
        refreshes.push_back(timeOf([form] { form->refresh(); }));
        paintings.push_back(timeOf(paint));
    }
    figures.refresh = median(refreshes);
    figures.painting = median(paintings);
    return figures;
}

/// The items of which one is chosen: kinds of chart, averages, display types.
void collectModes(const MenuItem &menu, std::vector<MenuItem *> &modes)
{
    for (MenuItem *item : menu.items()) {
        // Skips the whole submenu of a hidden or disabled item as well, because the user can't
        // reach it.
        if (!item->isVisible() || !item->isEnabled())
            continue;
        // Radio group 0 marks an item that is no radio item. The name is needed for the row in the
        // report.
        if (item->radioGroup > 0 && !item->name.isEmpty())
            modes.push_back(item);
        collectModes(*item, modes);
    }
}

/// Modes that are no radio items: the options that make one, in the order of their clicks. Behind
/// "=" stands what the user answers.
std::vector<QStringList> optionModes(const QString &name)
{
    // Each entry is one mode of the window whose name is exactly the first text; a window with
    // several modes has several entries. The options in an entry are separated by spaces.
    static const std::pair<QStringView, QString> modes[] = {
        {u"F1", u"mnuShowbyDrivers"_qs},
        {u"F1", u"mnuBestRollingLap"_qs},
        {u"F1", u"mnuAverageTimes=100%"_qs},
        {u"F1", u"mnuAverageTimes=5"_qs},
        {u"F1", u"mnuUseDatabase"_qs},
        {u"F1", u"mnuUseDatabase mnuShowbyDrivers mnuAverageTimes=50%"_qs},
        {u"F1", u"mnuSortbyIndividualSections mnuHeatMap"_qs},
        {u"F1", u"mnuIgnoreInLapSectionTimes"_qs},
        {u"F2", u"mnuShowByDrivers"_qs},
        {u"F2", u"mnuIncludeInvalidatedLaps"_qs},
        {u"F3", u"mnuVsLaps"_qs},
        {u"F3", u"mnuSortByLapTimes"_qs},
        {u"F3", u"mnuSectionAnalysis mnuS02"_qs},
        {u"F3", u"mnuAutoSize mnuStintAverages"_qs},
        {u"F4", u"mnuShowByDrivers"_qs},
        {u"F4", u"mnuUseDatabase"_qs},
        {u"F4", u"mnuUseDatabase mnuShowByDrivers"_qs},
    };
    std::vector<QStringList> found;
    for (const auto &[window, options] : modes)
        if (name == window)
            found.push_back(options.split(u' '));
    return found;
}

// Holds references to the dialogs, the race and the options, which must outlive it. Its own state
// is the first refresh time of each row, kept from one call of measureAll() to the next.
class Bench
{
public:
    Bench(ScriptedDialogs &user, BenchRace &race, const QCommandLineParser &options)
        : m_user(user), m_race(race), m_options(options)
    {
    }

    void measureAll()
    {
        std::printf("%-48s %8s %8s %8s %8s %9s %9s %7s\n", "ms", "opening", "pause", "refresh",
                    "painting", "pause/lim", "refr./lim", "growth");
        // Names must match exactly; without names all windows are measured.
        const QStringList wanted = m_options.positionalArguments();
        for (const WindowKind &kind : windowKinds())
            if (wanted.isEmpty() || wanted.contains(kind.name))
                measureKind(kind);
    }

private:
    void measureKind(const WindowKind &kind)
    {
        if (kind.name == u"frmTimeCard")
            return measureTimeCards();
        if (kind.name.contains(u"Graph"))
            return measureGraph(kind);
        // Kept outside the function because the modes below need the same form that was opened.
        Form *form = nullptr;
        report(kind.name, measure(m_race, [&] { return form = open(kind); }));
        if (m_options.isSet(u"modes"_qs)) {
            measureModes(kind, *form);
            measureOptionModes(*form);
        }
        // Hidden before the next window is measured, so that this one isn't painted along with it.
        form->setVisible(false);
    }

    void measureTimeCards()
    {
        // Four rows: one car and all cars, without and then with invalidated laps. An empty list
        // of cars stands for all.
        for (const bool stored : {false, true})
            for (const QString &cars : {TeamCarList, QString()}) {
                frmTimeCard()->mnuLiveUpdate.setChecked(true);
                frmTimeCard()->mnuIncludeInvalid.setChecked(stored);
                report(
                    u"frmTimeCard %1%2"_qs.arg(cars.isEmpty() ? u"all cars"_qs : u"one car"_qs,
                                               stored ? u", with invalidated laps"_qs : QString()),
                    measure(m_race, [&cars] { return OpenTimeCard(cars); }));
                freeTimeCards();
            }
        // The loop ends with this option on; the row for green laps is measured without it.
        frmTimeCard()->mnuIncludeInvalid.setChecked(false);
        // The click is part of the function that is timed, so the opening includes the change to
        // green laps.
        report(u"frmTimeCard all cars, green laps"_qs, measure(m_race, [] {
                   TfrmTimeCard *card = OpenTimeCard({});
                   card->mnuGreenLaps.click();
                   return card;
               }));
        freeTimeCards();
    }

    /// With all cars. Each row names the items to click; options among them are unchecked after it.
    void measureGraph(const WindowKind &kind)
    {
        // Each text is one row of the report, its items separated by spaces and written without
        // "mnu", which itemOf() adds. A kind without a menu item of its own goes through the
        // analyses, the others through the lap chart.
        static const QStringList lapChart = {u"AllCars"_qs};
        static const QStringList analyses = {u"SelectAllCars YellowLaps PitStops LapStatus"_qs,
                                             u"vsLSP"_qs,
                                             u"VsLap SortByLapTimes"_qs,
                                             u"AverageLaptimes"_qs,
                                             u"GapAnalysis vsAverageLap CautionOffset"_qs,
                                             u"vsLapLeader LapBehindLeader"_qs,
                                             u"vsTimeOfDay GapOnTrackAnalysis"_qs,
                                             u"GapAtEachLine"_qs,
                                             u"VsLap GapAtEachLine"_qs,
                                             u"GapToLeaderAnalysis"_qs,
                                             u"GapToClassLeaderAnalysis"_qs,
                                             u"LapDiffAnalysis CompareBestLap BaseLapBestLap"_qs,
                                             u"LapAnalysis"_qs,
                                             u"SectionAnalysis S01"_qs,
                                             u"TowAnalysis"_qs,
                                             u"PassesPerSection"_qs,
                                             u"PassesPerLap"_qs,
                                             u"Weather AmbientTemp Humidity"_qs,
                                             u"LapTimeAnalysis VsLap ChartDriverName"_qs};
        if (kind.numbered) // as the first one
            return;
        Form *form = nullptr;
        for (const QString &row : kind.menuItem.isEmpty() ? analyses : lapChart) {
            std::vector<MenuItem *> options;
            form = windowFor(kind.name);
            // The items are clicked while the window is hidden and before the clock starts, so the
            // figure for opening is that of showing the finished choice.
            form->setVisible(false);
            for (const QString &name : row.split(u' ')) {
                MenuItem &item = itemOf(*form, name);
                item.click();
                // A radio item is left as it is, since the choice of another in its group replaces
                // it. Plain options would stay on for the following rows and are collected to be
                // unchecked.
                if (item.radioGroup == 0)
                    options.push_back(&item);
            }
            report(kind.name + u' ' + row, measure(m_race, [&] { return open(kind); }));
            for (MenuItem *item : options)
                item->setChecked(false);
        }
        form->setVisible(false);
    }

    // Gets the form, sizes it, widens its contents and then shows it, so that its first painting
    // already has the full contents. All of this counts as opening.
    Form *open(const WindowKind &kind) const
    {
        Form *form = kind.numbered ? openNumbered(kind) : windowFor(kind.name);
        // Undocked first, so that the size applies to a window of its own.
        if (m_options.isSet(u"full"_qs)) {
            form->Undock();
            form->resize(1920, 1080);
        }
        widenReport(*form);
        form->setVisible(true);
        if (form->isDocked())
            form->bringUp();
        return form;
    }

    /// At first the reports show our car alone, and the audit no line.
    static void widenReport(Form &form)
    {
        if (auto *audit = dynamic_cast<TfrmTimeLineAudit *>(&form))
            for (int line = int(audit->Monitors.size()) - 1; line < 3; ++line) {
                audit->mnuAddMonitor.click();
                audit->Monitors.back()->watch(TrackRecord.TimeLines[4 * line].Name);
            }
        // The expression isn't anchored, so one of these words anywhere in the name is enough.
        if (!form.name().contains(QRegularExpression(u"Pit|Drive|Stint"_qs)))
            return;
        if (form.menus.empty())
            return;
        // Looks at the top level of the first menu, not into its submenus.
        for (MenuItem *item : form.menus.front()->root.items()) {
            if (item->caption().endsWith(u"All Cars"))
                item->setChecked(true);
            else if (item->caption() == u"Exclude Other Classes")
                item->setChecked(false);
        }
    }

    void measureModes(const WindowKind &kind, Form &form)
    {
        std::vector<MenuItem *> modes;
        for (const Menu *menu : form.menus)
            collectModes(menu->root, modes);
        // A click may rebuild a menu and delete its items. The list is therefore copied into
        // guarded pointers, which turn null when their item goes, and such modes are passed over.
        for (const QPointer<MenuItem> &mode :
             std::vector<QPointer<MenuItem>>(modes.begin(), modes.end())) {
            // A checked mode is what the window already showed when it was measured.
            if (!mode || mode->isChecked())
                continue;
            const std::vector<MenuItem *> &group = mode->parentItem()->items();
            const auto checked = std::ranges::find_if(group, [&](const MenuItem *item) {
                return item->isChecked() && item->radioGroup == mode->radioGroup;
            });
            // The item to go back to is the checked one of the same group among the siblings. If
            // none is checked, the mode itself is clicked a second time.
            const QPointer<MenuItem> former = checked == group.end() ? mode.data() : *checked;
            // Put together before the measurement, since the click may delete the item.
            const QString name = kind.name + u' ' + mode->name;
            report(name, measure(m_race, [&] {
                       mode->click();
                       return &form;
                   }));
            if (former)
                former->click();
        }
    }

    /// With the whole field, not just our class.
    void measureOptionModes(Form &form)
    {
        for (const QStringList &options : optionModes(form.name())) {
            // Reached just for windows that optionModes() knows; each of these needs this item in
            // its first menu.
            MenuItem &ourClass = *form.menus.front()->root.findByName(u"mnuExcludeOtherClasses"_qs);
            const bool wasChecked = ourClass.isChecked();
            ourClass.setChecked(false);
            const QSize size = form.size(); // which a mode may fit to the grid
            measureOptions(form, options);
            form.resize(size);
            ourClass.setChecked(wasChecked);
        }
    }

    void measureOptions(Form &form, const QStringList &options)
    {
        // "mnuAverageTimes=50%" becomes a click on AverageTimes with "50%" as the answer to the
        // dialog; without "=" the answer is empty. mid(3) cuts off the "mnu" that itemOf() puts
        // back. The answers are cleared afterwards so that none is left for a later dialog.
        const auto click = [&](const QString &option) {
            m_user.texts = {option.section(u'=', 1)};
            itemOf(form, option.section(u'=', 0, 0).mid(3)).click();
            m_user.texts.clear();
        };
        // All but the last option are set before the clock starts, so the row shows the cost of
        // the last click in the state that the others have made. The list must not be empty.
        std::for_each(options.begin(), options.end() - 1, click);
        report(form.name() + u' ' + options.join(u' ').remove(u"mnu"_qs), measure(m_race, [&] {
                   click(options.last());
                   return &form;
               }));
        // A second click takes an option back. The order is reversed, so each one is undone in the
        // state in which it was set.
        std::for_each(options.rbegin(), options.rend(), click);
    }

    // The name must begin with the window's name and a space before anything else, because the
    // limit is looked up by the first word.
    void report(const QString &name, const Figures &figures)
    {
        const double refresh = figures.refresh + figures.painting;
        // try_emplace stores the time if the name is new and otherwise returns the one already
        // there. The first round thus prints a growth of 1.0; a row that went from 3 ms to 6 ms
        // prints 2.0 in the second.
        const double early = m_early.try_emplace(name, refresh).first->second;
        std::printf("%-48s %8.1f %8.1f %8.2f %8.2f %9.2f %9.2f %7.1f\n", qPrintable(name),
                    figures.opening, figures.pause, figures.refresh, figures.painting,
                    figures.pause / LongestPause, refresh / limitOf(name.section(u' ', 0, 0)),
                    refresh / early);
        // Shows each row as soon as it is measured, also when the output goes to a file or a pipe.
        std::fflush(stdout);
    }

    ScriptedDialogs &m_user; ///< refuses what no mode answers
    BenchRace &m_race;
    const QCommandLineParser &m_options;
    std::map<QString, double> m_early; ///< the first refresh that was measured
};

} // namespace

int main(int argc, char **argv)
{
    if (asksForHelp(argc, argv, Use))
        return 0;
    paintOffScreen();
    QApplication application(argc, argv);
    QCommandLineParser options;
    options.addHelpOption();
    options.addPositionalArgument(u"names"_qs, u"Of windows in the list. Default: all."_qs);
    options.addOptions({
        {u"hours"_qs, u"Of the second round; the first comes after one."_qs, u"N"_qs, u"24"_qs},
        {u"timegear"_qs, u"In place of RMonitor."_qs},
        {u"modes"_qs, u"Also after a click on each radio item, and in other modes."_qs},
        {u"full"_qs, u"At 1920 x 1080, in place of each window's first size."_qs},
        {u"cpu"_qs, u"The UI thread's own time, for a busy machine."_qs},
    });
    options.process(application);
    // Counts the processor time of the calling thread, so waiting and the work of other programs
    // or threads are left out. It is set before the first measurement, so that all rows use the
    // same clock.
    if (options.isSet(u"cpu"_qs))
        clockInUse = CLOCK_THREAD_CPUTIME_ID;
    const int hours = options.value(u"hours"_qs).toInt();

    const BenchFolder folder(0);
    ScriptedDialogs user;
    MainParts program;
    BenchRace race(program, hours + 3, options.isSet(u"timegear"_qs));
    program.window.onActivate = nullptr;
    program.display.tmrDisplay.setEnabled(false); // the main window is not what is measured
    race.goOnTo(1min);
    race.chooseTeamCar();

    Bench bench(user, race, options);
    // The early round has to come first, since its refresh times become the base for the growth.
    for (const int hour : {1, hours}) {
        // Hides what the round before may have left open, before the race moves on by hours. The
        // main window stays.
        for (Form *form : Form::all())
            if (form != &program.window)
                form->setVisible(false);
        race.goOnTo(std::chrono::hours(hour));
        program.display.UpdateDisplays();
        // Lets the work caused by the jump in time finish here; otherwise it would count towards
        // the first window measured.
        settle();
        std::printf("\nAfter %d h\n", hour);
        bench.measureAll();
    }
    return 0;
}
