/*
 * Clicks through the menu items of the open windows, or of those named as arguments, after a long
 * race has been decoded, and prints the clicks that held the UI thread for more than the limit.
 * main builds the program, lets BenchRace drive it to the wanted hour and opens the windows, and
 * then Bench takes one form after another. A click is followed by settle, so that the work it
 * leaves to later turns of the event loop counts as well. Pauses are processor time of the main
 * thread, which is why the clock is switched before anything is timed.
 */
#include "AgreeableUser.h"
#include "BenchFolder.h"
#include "BenchRace.h"
#include "Help.h"
#include "MenuWalk.h"
#include "Pauses.h"
#include "ShownWork.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QPointer>

#include <cstdio>
#include <set>

namespace {

constexpr char Use[] =
    R"(Every command and option of all menus, late in a long race with every window open: those that keep
the windows from the user for more than 100 ms. It is the UI thread's own time, so that it can be
compared on a busy machine.
)";

using namespace std::chrono_literals;

/// Leaves a list of cars empty where it stands for all.
class User : public AgreeableUser
{
    // True with the text untouched accepts the query as it was offered.
    bool inputQuery(const QString &, const QString &, QString &) override { return true; }
};

class Bench
{
public:
    explicit Bench(MainParts &program) : m_program(program) {}

    void clickAllOf(const QString &form)
    {
        forEachItem(m_program.window, form, [this](const MenuPath &path, MenuItem &item) {
            if (!m_leftOut.contains(&item))
                click(path.form, item);
        });
    }
    void tellAll() const
    {
        std::printf("%d clicks, %d above %.0f ms, the longest %.0f ms\n", m_clicks, m_late,
                    LongestPause, m_longest);
    }

private:
    void click(const QString &form, MenuItem &item)
    {
        const QString name = form + u": "_qs + nameOf(item);
        // Stays null for plain commands and radio items, which get no second click. QPointer also
        // turns null if the click destroys the item.
        const QPointer<MenuItem> option = item.autoCheck && item.radioGroup == 0 ? &item : nullptr;
        double pause = timeOf([&item] { item.click(); });
        if (QWidget *modal = QApplication::activeModalWidget())
            modal->close(); // the feed waits for it
        // settle gives up after five minutes, so it is repeated while a form is still being worked
        // on. The longest single turn counts, not the sum.
        do
            pause = std::max(pause, settle(5min));
        while (
            std::ranges::any_of(Form::all(), [](const Form *form) { return isWorkedOn(*form); }));
        // The click that restores the option isn't timed, but its work has to end here or the next
        // item would be charged with it.
        if (option) { // as it was before
            option->click();
            settle();
        }
        ++m_clicks;
        m_longest = std::max(m_longest, pause);
        if (pause <= LongestPause)
            return;
        ++m_late;
        std::printf("%6.0f ms  %s\n", pause, qPrintable(name));
        std::fflush(stdout);
    }

    static QString nameOf(const MenuItem &item)
    {
        // Goes up through the parents and stops below the root, which has no parent itself: item B
        // in menu A of form F is told as "F: A > B".
        const MenuItem *menu = item.parentItem();
        return (menu && menu->parentItem() ? nameOf(*menu) + u" > "_qs : QString())
            + item.caption();
    }

    MainParts &m_program;
    int m_clicks = 0, m_late = 0;
    double m_longest = 0;

    /// They end the session, or show another one.
    const MainMenu &m_menu = m_program.window.menu;
    // Compared by address. This set has to stay below m_menu, and that below m_program, since
    // members are initialised in the order of their declaration.
    const std::set<const MenuItem *> m_leftOut = {
        &m_menu.mnuNew,        &m_menu.mnuNewDatabase,   &m_menu.mnuImport,
        &m_menu.mnuGetSession, &m_menu.mnuLoadStream,    &m_menu.mnuRestoreSession,
        &m_menu.mnuLoadFile,   &m_menu.mnuFilterSession,
    };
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
    options.addPositionalArgument(u"names"_qs, u"Of windows. Default: all."_qs);
    options.addOptions({
        {u"hours"_qs, u"Of racing before the first click."_qs, u"N"_qs, u"24"_qs},
        {u"timegear"_qs, u"In place of RMonitor."_qs},
    });
    options.process(application);
    clockInUse = CLOCK_THREAD_CPUTIME_ID;
    const int hours = options.value(u"hours"_qs).toInt();

    constexpr int NobodysPort = 9;
    const BenchFolder folder(NobodysPort);
    setDialogs(std::make_unique<User>());
    {
        MainParts program;
        // One hour more than is driven, so that the race is still going on when the clicks begin.
        BenchRace race(program, hours + 1, options.isSet(u"timegear"_qs));
        race.goOnTo(std::chrono::hours(hours));
        race.chooseTeamCar();
        openEveryWindow(program.window);
        OpenTimeCard({}); // of all cars
        // What the race and the opening of the windows have left to do must not be charged to the
        // first click.
        settle(5min);

        Bench bench(program);
        const QStringList wanted = options.positionalArguments();
        for (const QString &form : wanted.isEmpty() ? openWindows() : wanted)
            bench.clickAllOf(form);
        bench.tellAll();
    }
    setDialogs(nullptr);
    return 0;
}
