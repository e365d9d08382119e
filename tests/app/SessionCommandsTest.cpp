#include "Alert.h"
#include "FeedSource.h"
#include "FlagSeconds.h"
#include "Guarded.h"
#include "Host.h"
#include "LapTimesFile.h"
#include "LineBuffer.h"
#include "NamedColors.h"
#include "ProgramTest.h"
#include "StringGrid.h"
#include "TimeText.h"

#include <QApplication>
#include <QLabel>
#include <QListWidget>

class SessionCommandsTest : public ProgramTest
{
protected:
    /// Lets the simulated race run on.
    void race(int minutes)
    {
        const qint64 end = m_feed.clock() + minutes * 60000;
        while (m_feed.clock() < end) {
            InputBuffer.append(m_feed.next());
            program().input.ProcessInputBuffer();
        }
        decodeInput();
    }
    /// Number, name, laps, best and last lap of every car in the order of the race.
    static QStringList standings()
    {
        QStringList cars;
        for (const TScoreboard &place : LiveOrder)
            if (CompetitorList.has(place.Index)) {
                const TCompetitorInfo &car = CompetitorList[place.Index];
                cars += u"%1 %2 %3 %4 %5"_qs.arg(car.Number, car.LastName)
                            .arg(car.Laps)
                            .arg(car.BestLapTime)
                            .arg(car.LapList[car.Laps].ElapsedTime);
            }
        return cars;
    }
    void restore(const QString &file)
    {
        m_dialogs.files = {file};
        program().window.menu.mnuRestoreSession.click();
        waitFor([this] {
            const bool isDone = program().window.menu.mnuRestoreSession.isEnabled();
            if (!isDone)
                program().window.menu.mnuRefresh.click(); // the user is impatient
            return isDone;
        });
    }
    QString newestAnnouncement()
    {
        const QListWidgetItem *item = program().window.lstAnnouncements->item(0);
        return item ? item->text() : QString();
    }

    ScriptedDialogs m_dialogs;
    feed::FeedSource m_feed{{.runs = {feed::RunKind::Race}, .cars = 8}};
};

TEST_F(SessionCommandsTest, aCopiedSessionComesBackAfterItWasCleared)
{
    MainMenu &menu = program().window.menu;
    race(10);
    const QStringList before = standings();
    ASSERT_EQ(before.size(), 8);
    const QString copy = DataFolder + u"copy.abs"_qs;
    m_dialogs.files = {copy};
    menu.mnuCopyDatabase.click();
    ASSERT_TRUE(waitFor([&] { return newestAnnouncement().contains(copy); }));

    const QString session = SessionDatabase.file();
    menu.mnuNew.click();
    EXPECT_TRUE(CompetitorList.isEmpty());
    EXPECT_NE(SessionDatabase.file(), session);
    menu.mnuPracticeRoad.setChecked(true);
    TeamCarList = u"999"_qs;
    restore(copy);
    EXPECT_EQ(standings(), before);
    EXPECT_EQ(CompetitorList.size(), before.size()) << "our car doesn't drive in it";
    EXPECT_TRUE(menu.mnuRaceRoad.isChecked()) << "its columns are those of a race";
    EXPECT_EQ(SessionDatabase.file(), copy);
    restore(session);
    EXPECT_EQ(standings(), before);
}

TEST_F(SessionCommandsTest, aDamagedFileLeavesTheSessionAsItIs)
{
    race(5);
    CommitSession();
    const QString session = SessionDatabase.file();
    QFile damaged(DataFolder + u"damaged.abs"_qs);
    ASSERT_TRUE(Database::copyFile(session, damaged.fileName()));
    ASSERT_TRUE(Database::isSound(damaged.fileName()));
    ASSERT_TRUE(damaged.open(QIODevice::ReadWrite) && damaged.seek(damaged.size() / 2));
    damaged.write(QByteArray(8192, 'x'));
    damaged.close();

    const QStringList before = standings();
    restore(damaged.fileName());
    EXPECT_EQ(SessionDatabase.file(), session);
    EXPECT_EQ(standings(), before);
    EXPECT_FALSE(TfrmAlert::instance().isVisible());
    race(5);
    EXPECT_NE(standings(), before) << "the feed goes on";
}

TEST_F(SessionCommandsTest, onlySqliteReadsADatabaseInUse)
{
    MainMenu &menu = program().window.menu;
    race(1);
    for (MenuItem *command :
         {&menu.mnuLoadTelemetry, &menu.mnuLoadFile, &menu.mnuLoadSettings, &menu.mnuSaveStream}) {
        for (const QString &ending : {u""_qs, u"-shm"_qs}) {
            m_dialogs.files = {SessionDatabase.file() + ending};
            command->click();
            EXPECT_TRUE(m_dialogs.asked.last().endsWith(u"in use.")) << command->name.toStdString();
        }
    }
    EXPECT_FALSE(readLapTimesFile(SessionDatabase.file()).outcome);
}

TEST_F(SessionCommandsTest, sessionTimeCountsFromTheStartThatTheUserHasSet)
{
    race(5);
    const double elapsed = SessionRecord.ElapsedSeconds;
    const qint32 start = SessionRecord.StartTimeOfDay;
    m_dialogs.texts = {FormatSeconds(start / 1000.0 - 3600, true, 0)};
    program().window.sgdSessionStatus->onDoubleClick(1, 0);
    race(5);
    EXPECT_GT(SessionRecord.ElapsedSeconds, elapsed + 200);
    EXPECT_NEAR(secondsOnWall(SessionRecord), SessionRecord.ElapsedSeconds + 3600, 2);
    EXPECT_NEAR(SessionRecord.StartTimeOfDay, start, 1000)
        << "the times of the feed go by its clocks";
}

TEST_F(SessionCommandsTest, aNewDatabaseTakesTheRestOfTheSession)
{
    m_feed = feed::FeedSource({.runs = {feed::RunKind::Race}, .cars = 8}, feed::makeEncoder(true));
    race(5);
    const QString file = SessionDatabase.file();
    program().window.menu.mnuNewDatabase.click();
    EXPECT_EQ(SessionDatabase.file(), file);
    EXPECT_TRUE(QFile::exists(QString(file).replace(u".abs"_qs, u"_0.abs"_qs)));
    race(5);
    const QStringList before = standings();
    const QString event = SessionRecord.EventName;
    program().window.menu.mnuNew.click();
    restore(file);
    EXPECT_EQ(standings(), before);
    EXPECT_EQ(SessionRecord.EventName, event);
}

TEST_F(SessionCommandsTest, aLongRaceThatIsJoinedAgainGoesOnInItsFile)
{
    program().window.menu.mnuNew.click(); // into the start-up database
    race(5);
    const QString file = SessionDatabase.file();
    const QStringList before = standings();
    SessionDatabase.execute(u"CREATE TABLE Hours AS SELECT zeroblob(10000000)"_qs);
    program().window.menu.mnuNew.click();

    InputBuffer.append(m_feed.state());
    race(5);
    EXPECT_EQ(SessionDatabase.file(), file);
    EXPECT_TRUE(SessionDatabase.hasTable(u"Hours"_qs));
    const QStringList after = standings();
    ASSERT_NE(after, before);
    program().window.menu.mnuNew.click();
    restore(file);
    EXPECT_EQ(standings(), after);
}

TEST_F(SessionCommandsTest, everyItemOfTheMenusCanBeChosenInARunningSession)
{
    SettingsFile settings(DataFolder + u"velorin.ini"_qs);
    settings.setText(u"Primary"_qs, u"Addr"_qs, u"127.0.0.1"_qs); // no server
    ASSERT_TRUE(settings.update());
    QStringList failures;
    program();
    host().failed = [&](const QString &step, const QString &reason) {
        failures += step + u": "_qs + reason;
    };
    program().show();
    const auto click = [&](auto &&self, const MenuItem &menu) -> void {
        const std::vector<MenuItem *> items = menu.items(); // a click can change them
        for (MenuItem *item : items) {
            self(self, *item);
            race(1);
            item->click();
            if (QWidget *modal = QApplication::activeModalWidget()) // the feed waits for it
                modal->close();
        }
    };
    for (const Menu *menu : program().window.menus)
        click(click, menu->root);
    EXPECT_TRUE(failures.isEmpty()) << failures.join(u'\n').toStdString();
}

TEST_F(SessionCommandsTest, theClocksTakeWhatTheUserTypesAndNothingWhenHeCancels)
{
    TSessionInfo &session = SessionRecord;
    session.LeaderLaps = 20;
    session.ElapsedSeconds = 3600;
    session.TrackStatus = u"G"_qs;
    const auto edit = [this](int column, std::deque<QString> texts) {
        m_dialogs.texts = std::move(texts);
        TStringGrid &status = *program().window.sgdSessionStatus;
        status.onClick(column, 1);
        guarded("Clock", [&] { status.onDoubleClick(column, 1); });
    };
    edit(4, {});
    edit(5, {u"50:00"_qs});
    EXPECT_EQ(session.GreenLaps, 0);
    EXPECT_EQ(session.GreenTime, 0);
    edit(4, {u"3"_qs});
    EXPECT_EQ(session.GreenLaps, 16);
    edit(5, {u"50:00"_qs, u"8:00"_qs, u"1:30"_qs});
    for (const bool isProposed : {false, true}) {
        if (isProposed)
            edit(5, {QString(), QString(), QString()});
        EXPECT_EQ(secondsUnder(u'G', session), 3600 - 480 - 90);
        EXPECT_EQ(secondsUnder(u'Y', session), 480);
        EXPECT_EQ(secondsUnder(u'R', session), 90);
    }
    for (const auto &[typed, seconds] : {std::pair(u"1:30"_qs, 5400),
                                         {u"0:45:00"_qs, 2700},
                                         {u"later"_qs, 2700},
                                         {u"6"_qs, 21600}}) {
        edit(2, {typed, {}});
        EXPECT_EQ(session.TimeLimitSeconds, seconds) << typed.toStdString();
    }
    edit(1, {u"14:30"_qs});
    EXPECT_FALSE(program().window.results.mnuSessionTime.isChecked()) << "as one click does";
    EXPECT_EQ(session.StartTimeOfDay, timeUnits(52'200'000));
}

TEST_F(SessionCommandsTest, aRestoredPracticeHasTheGapsOfItsLaps)
{
    m_feed =
        feed::FeedSource({.runs = {feed::RunKind::Practice}, .cars = 8}, feed::makeEncoder(true));
    race(15);
    const auto gaps = [] {
        QStringList gaps;
        for (const TScoreboard &place : LiveOrder)
            if (CompetitorList.has(place.Index))
                for (const TLapTimes &lap : CompetitorList[place.Index].LapList)
                    gaps += lap.GapToLeader + u'/' + lap.GapToAhead;
        return gaps;
    };
    const QStringList before = gaps();
    const QString file = SessionDatabase.file();
    program().window.menu.mnuNew.click();
    restore(file);
    EXPECT_EQ(gaps(), before);
}

TEST_F(SessionCommandsTest, aFinishedRaceHasAsManyLapsUnderEachFlagWhenTheyAreCountedAnew)
{
    race(45); // the track is cold
    const auto laps = [] { return std::pair(SessionRecord.GreenLaps, SessionRecord.YellowLaps); };
    const auto before = laps();
    TStringGrid &status = *program().window.sgdSessionStatus;
    m_dialogs.texts = {QString()};
    status.onDoubleClick(4, 0);
    EXPECT_EQ(laps(), before) << "nothing else was typed";
    m_dialogs.answers = {Answer::No, Answer::Yes};
    status.onDoubleClick(3, 0);
    EXPECT_EQ(laps(), before);
    restore(SessionDatabase.file());
    EXPECT_EQ(laps(), before);
}

TEST_F(SessionCommandsTest, theFlagsTextFitsANarrowPanel)
{
    QLabel &panel = *program().window.imgPitStatus;
    program().window.showFlag(u"[REPLAY] CHECKERED"_qs, Black);
    for (const int width : {100, 150, 200}) {
        panel.resize(width, 40);
        const QImage edge = panel.grab({0, 0, 1, 40}).toImage();
        QImage plain = edge;
        plain.fill(Qt::black);
        EXPECT_EQ(edge, plain) << width;
    }
}

TEST_F(SessionCommandsTest, theMenuNamesTheAverageLapOfThePresentTeamCar)
{
    race(5);
    MainMenu &menu = program().window.menu;
    MenuItem &average = menu.mnuOverRideAverageLaptime;
    const auto choose = [&](int car) {
        m_dialogs.texts = {CompetitorList[car].Number};
        menu.mnuSetTeamCar.click();
    };
    choose(1);
    CompetitorList[1].RollingAverageTime = 93'000;
    m_dialogs.texts = {QString()}; // takes what is proposed
    average.click();
    EXPECT_EQ(CompetitorList[1].CustomAverageLapTime, 93'000) << "the one that is in use";
    m_dialogs.texts = {u"1:30"_qs};
    average.click();
    const QString named = average.caption();
    EXPECT_TRUE(named.contains(u" [90."_qs)) << named.toStdString();
    choose(2);
    EXPECT_EQ(average.caption(), u"OverRide Average Laptime"_qs);
    choose(1);
    EXPECT_EQ(average.caption(), named);
}

TEST_F(SessionCommandsTest, tablesInMemoryAreCopiedAndComeBack)
{
    DatabaseInMemory = true;
    MainMenu &menu = program().window.menu;
    menu.mnuNew.click();
    race(10);
    const QStringList before = standings();
    const QString withoutTables = SessionDatabase.file();
    const QString copy = DataFolder + u"copy.abs"_qs;
    m_dialogs.files = {copy};
    menu.mnuCopyDatabase.click();
    ASSERT_TRUE(waitFor([&] { return newestAnnouncement().contains(copy); }));
    menu.mnuNew.click();
    restore(copy);
    EXPECT_EQ(standings(), before);

    restore(withoutTables);
    EXPECT_EQ(SessionDatabase.file(), copy);
    EXPECT_TRUE(waitFor([&] { return m_dialogs.asked.join(u' ').contains(u"no tables"); }, 1000));
}
