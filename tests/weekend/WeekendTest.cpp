/*
 * Runs the whole program through simulated sessions and checks that open windows neither change
 * what is stored nor get lost in a restart. The parametrised test serves a feed, then compares the
 * stored tables with two replays of the race's log, one by a separate process and one in the
 * window. The other two tests put a race straight into the input buffer and compare session
 * snapshots or window states. Databases are compared as texts, windows as lines from
 * windowStates().
 */
#include "DateTimes.h"
#include "FeedServer.h"
#include "FeedSettings.h"
#include "OtherProgram.h"
#include "ReportWindow.h"
#include "SessionFlags.h"
#include "Snapshot.h"
#include "WholeProgramTest.h"
#include "WindowKinds.h"

#include <QBuffer>
#include <QDir>
#include <QRegularExpression>

namespace {

using namespace std::chrono_literals;

/// What a database file holds of the session, a text per table.
QMap<QString, QString> tablesOf(const QString &file)
{
    QMap<QString, QString> tables;
    const QString names = u"Competitors Session SessionLog SectionInfo SectionLog LineCrossingLog "
                          "Stints FlagTimes"_qs;
    const int today = int(now());
    // The compared databases are written at different moments, so times of writing are cut out.
    // With today at 45000, "|44999.98|7" becomes "||7"; yesterday counts too, as a run may pass
    // midnight.
    const QRegularExpression timeOfWriting(uR"(\|(%1|%2)\.\d+)"_qs.arg(today - 1).arg(today));
    for (const QString &name : names.split(u' '))
        tables[name] = readByOtherProgram(file, u"SELECT * FROM %1 ORDER BY IDX"_qs.arg(name))
                           .replace(timeOfWriting, u"|"_qs);
    return tables;
}

void expectEqual(const QMap<QString, QString> &tables, const QMap<QString, QString> &expected)
{
    // A table gives at most two failures, the row count and the first row that differs. {a, b}
    // against {a, c, d} reports 2 against 3, then b against c; if one list just goes on longer,
    // only the count fails.
    for (const QString &name : expected.keys()) {
        const QStringList rows = tables[name].split(u'\n'), wanted = expected[name].split(u'\n');
        EXPECT_EQ(rows.size(), wanted.size()) << name.toStdString();
        const auto [row, other] = std::ranges::mismatch(rows, wanted);
        if (row != rows.end() && other != wanted.end()) {
            EXPECT_EQ(*row, *other) << name.toStdString();
        }
    }
}

/// Where every window is and what its menus say, a line each.
QStringList windowStates()
{
    QStringList states;
    for (const WindowKind &kind : windowKinds()) {
        for (const Form *form : windowsOf(kind)) {
            if (form->isHidden() || !kind.comesBack
                || (kind.menuItem.isEmpty() && !kind.isInLayouts))
                continue;
            QString state;
            QDebug line(&state);
            line << form->name() << (form->isDocked() ? form->dockSite()->name() : u"floats"_qs)
                 << form->WindowPosition().top();
            if (!dynamic_cast<const ReportWindow *>(form)) // those are as large as their grid
                line << form->WindowPosition();
            const std::function<void(const MenuItem &)> addChecked = [&](const MenuItem &menu) {
                for (const MenuItem *item : menu.items()) {
                    // Items made at run time, and "Show All", follow the session.
                    if (item->isChecked() && !item->parent() && item->name != u"mnuShowAll")
                        line << item->name;
                    addChecked(*item);
                }
            };
            for (const Menu *menu : form->menus) {
                // Run before the marks are read, as when the user opens the menu, so that marks
                // set by the handler are counted.
                if (menu->onPopup)
                    menu->onPopup();
                addChecked(menu->root);
            }
            states += state;
        }
    }
    return states;
}

// Runs once for each feed format. The parameter is set before the fixture is built, so m_source
// can already choose its encoder by it.
class WeekendTest : public WholeProgramTest, public testing::WithParamInterface<bool>
{
protected:
    /// As the user does once, so that each session's layout opens every window.
    void saveLayouts()
    {
        MainMenu &menu = program().window.menu;
        for (const char *layout : {"PracticeRoad", "QualifyingRoad", "RaceRoad"}) {
            m_user.files = {DataFilePath + u'_' + QLatin1String(layout) + u".ini"_qs};
            menu.mnuSaveTemplate.click();
        }
    }

    QString logOfTheRace() const
    {
        const QFileInfoList logs = QDir(LogFolder).entryInfoList({u"*-Race_*.log"_qs});
        // ASSERT_EQ can't be used in a function that returns a value. Without a log, value(0)
        // gives an empty path.
        EXPECT_EQ(logs.size(), 1);
        return logs.value(0).filePath();
    }

    QMap<QString, QString> storedTables()
    {
        // The order matters: saves under way are finished, then committed, and only then is the
        // file read from outside the program.
        finishJobs();
        CommitSession();
        return tablesOf(SessionDatabase.file());
    }

    ScriptedDialogs m_user;
    feed::FeedSource m_source{{.lines = 14, .cars = 14, .minutes = 24, .cautions = 1},
                              feed::makeEncoder(GetParam())};
};
INSTANTIATE_TEST_SUITE_P(, WeekendTest, testing::Bool(),
                         [](const auto &info) { return info.param ? "TimeGear" : "RMonitor"; });

TEST_P(WeekendTest, withEveryWindowOpenItLeavesTheTablesOfAReplayWithoutWindows)
{
    feed::FeedServer server(m_source, 250);
    ASSERT_TRUE(server.listen(0));
    start(server.port());
    TeamCarList = teamCarOf(m_source);
    openEveryWindow(program().window);
    saveLayouts();
    const qsizetype windows = windowStates().size();

    MainMenu &menu = program().window.menu;
    QStringList layouts;
    int lap = 0;
    ASSERT_TRUE(waitFor(
        [&] {
            if (std::exchange(lap, SessionRecord.LeaderLaps) != lap)
                for (MenuItem *command :
                     {&menu.mnuRefresh, &menu.mnuUnstickCars, &menu.mnuTowFilter}) {
                    command->click(); // none of them is the session's business
                    command->click();
                }
            // A layout's caption is noted once, when its item is first seen checked, so the list
            // also shows the order in which the layouts came up.
            for (const MenuItem *layout :
                 {&menu.mnuPracticeRoad, &menu.mnuQualifyingRoad, &menu.mnuRaceRoad})
                if (layout->isChecked() && !layouts.contains(layout->caption()))
                    layouts += layout->caption();
            // The end of the feed isn't enough, as the program may still have data to decode; the
            // other conditions read what it has made of the feed.
            return m_source.isOver() && SessionRecord.RunType == u"R"
                && SessionRecord.ElapsedSeconds > 0 && isCold(SessionRecord.TrackStatus);
        },
        600'000));
    EXPECT_EQ(layouts.join(u", "), u"Practice Road, Qualifying Road, Race Road"_qs);
    EXPECT_EQ(windowStates().size(), windows);
    // Read now, because loading the log below moves the program to another database.
    const QMap<QString, QString> live = storedTables();

    const QString log = logOfTheRace(), database = DataFolder + u"plain.abs"_qs;
    QProcess replay;
    replay.start(QCoreApplication::applicationDirPath() + u"/velorin-replay"_qs, {log, database});
    // Waits at most 600,000 ms, ten minutes; the exit code is read only once the process has
    // finished.
    ASSERT_TRUE(replay.waitForFinished(600'000) && replay.exitCode() == 0);
    const QMap<QString, QString> plain = tablesOf(database);
    // Two empty tables would be equal too, so this first makes sure that there are rows to
    // compare.
    EXPECT_GT(plain[u"SessionLog"_qs].count(u'\n'), 100);
    expectEqual(live, plain);

    SCOPED_TRACE("replayed in the window");
    PlaybackSpeed = 99;
    m_user.files = {log};
    m_user.answers = {Answer::Yes, Answer::Yes};
    program().window.menu.mnuLoadFile.click();
    program().window.menu.mnuPlay.click();
    ASSERT_TRUE(waitFor([this] { return !program().playback.isOpen(); }, 600'000));
    // storedTables() reads the database that is open now, so it must be the replay's and not the
    // live one, already compared above.
    EXPECT_TRUE(SessionDatabase.file().endsWith(u"_replay.abs"));
    expectEqual(storedTables(), plain);
}

using WindowsTest = WholeProgramTest;

TEST_F(WindowsTest, onlyReadTheSession)
{
    ScriptedDialogs nobodyAnswers;
    start();
    feed::FeedSource source({.runs = {feed::RunKind::Race}, .cars = 8});
    feedUpTo(source, 15min);
    TeamCarList = teamCarOf(source);
    program().options.setTeamCar();
    setClockForTests(now()); // it stands still
    // Both snapshots go through the same steps, so whatever pending jobs and the display update
    // change is already in the first.
    const auto session = [this] {
        finishJobs();
        program().display.UpdateDisplays();
        QBuffer snapshot;
        snapshot.open(QIODevice::WriteOnly);
        EXPECT_TRUE(SaveSessionSnapshot(snapshot));
        return snapshot.data();
    };
    const QByteArray before = session();
    openEveryWindow(program().window);
    const QByteArray after = session();
    const auto [change, other] = std::ranges::mismatch(before, after);
    EXPECT_TRUE(before == after) << "from byte " << change - before.begin() << " of "
                                 << before.size();
}

using RestartTest = WholeProgramTest;

TEST_F(RestartTest, everyWindowComesBackWhereAndAsItWas)
{
    const auto joinRace = [this] {
        feed::FeedSource source({.runs = {feed::RunKind::Race}, .cars = 8});
        feedUpTo(source, 5min);
        finishJobs();
        return teamCarOf(source);
    };
    ScriptedDialogs nobodyAnswers;
    start();
    TeamCarList = joinRace();
    program().options.setTeamCar();
    openEveryWindow(program().window);
    // ++place comes last and is never zero, so it counts only the windows that are moved and gives
    // each its own place: {3, 2, 601, 401}, then {6, 4, 602, 402}.
    for (int place = 0; Form * form : Form::all())
        if (form != &program().window && !form->isDocked() && form->isVisible() && ++place)
            form->setWindowPosition({3 * place, 2 * place, 600 + place, 400 + place});
    const std::pair<QString, QString> options[] = {
        {u"F1"_qs, u"mnuCarColorRows"_qs},
        {u"F3"_qs, u"mnuCarColorRows"_qs},
    };
    for (const auto &[window, item] : options)
        windowFor(window)->menus.front()->root.findByName(item)->click();
    finishJobs();
    const QStringList before = windowStates();
    closeSavingSettings();

    // The test itself opens and moves no window from here on, so the windows have to come back
    // from what the first run saved.
    start();
    joinRace();
    const QStringList after = windowStates();
    // The first word of a line is the window's name. A window that didn't come back yields an
    // empty string and so a failure; the size check catches extra ones.
    for (const QString &state : before)
        EXPECT_EQ(after.filter(state.section(u' ', 0, 0)).value(0), state);
    EXPECT_EQ(after.size(), before.size());
}

} // namespace
