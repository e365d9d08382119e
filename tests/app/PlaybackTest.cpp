#include "Archive.h"
#include "ClearSession.h"
#include "FeedSettings.h"
#include "LapTimesCsv.h"
#include "ProgramTest.h"
#include "ReplayRemote.h"
#include "Replaying.h"
#include "SessionFiles.h"
#include "SessionFlags.h"
#include "SimulatedFeed.h"
#include "WindowKinds.h"

#include <QDirIterator>
#include <QPushButton>
#include <QSlider>

class PlaybackTest : public ProgramTest
{
protected:
    void SetUp() override
    {
        ProgramTest::SetUp();
        OpenSessionDatabase(StartUpDatabase(), true);
        program().RMonDecoder.CreateFilters();
        program().TimeGearDecoder.CreateFilters();
        PlaybackSpeed = 99;
    }
    MainMenu &menu() { return program().window.menu; }
    void load(const QByteArray &log)
    {
        m_dialogs.files = {writeFile(u"old.log"_qs, log)};
        menu().mnuLoadFile.click();
    }
    /// Until it stops by itself, and has told so.
    void play(MenuItem *command = nullptr)
    {
        (command ? command : &menu().mnuPlay)->click();
        EXPECT_TRUE(waitFor([this] { return !program().playback.isPlaying(); }, 60'000));
        QCoreApplication::processEvents();
    }
    void finishFiles()
    {
        program().session.finishSaving();
        QThreadPool::globalInstance()->waitForDone();
        QCoreApplication::processEvents();
    }
    /// What a server tells a program that connects: the run, its track and its cars.
    static QByteArray openingOfRace(const QByteArray &event)
    {
        const QList<QByteArray> lines = event.split('\n');
        const auto run = std::ranges::find_if(lines, [](const QByteArray &text) {
            return readRun(text).value_or(AnnouncedRun()).runName.startsWith(u"Race");
        });
        return lines.mid(run - lines.begin(), 40).join('\n') + '\n';
    }
    static qint64 indexCount()
    {
        SessionDatabase.begin(); // waits for those that are being made
        Query count =
            SessionDatabase.query(u"SELECT count(*) FROM sqlite_schema WHERE type = 'index'"_qs);
        return count.next() ? count.integer(0) : 0;
    }

    ScriptedDialogs m_dialogs;
};

class BothFormatsPlaybackTest : public PlaybackTest, public testing::WithParamInterface<bool>
{
};
INSTANTIATE_TEST_SUITE_P(, BothFormatsPlaybackTest, testing::Bool());

TEST_P(BothFormatsPlaybackTest, givesTheLapsOfTheRealSessionAndLeavesItsFilesAlone)
{
    const QByteArray race = simulatedFeed(GetParam(), 20);
    menu().mnuAutoSaveCSV.setChecked(true);
    program().logs.OpenNewLogFile();
    program().logs.receive(race);
    decodeInput();
    finishFiles();
    const QString laps = lapTimesCsv(lapTimesTable(false));
    const QString database = SessionDatabase.file();
    const int rows = SessionLogTable.count();
    const qint64 indexes = indexCount();
    ASSERT_GT(laps.count(u'\n'), 50);

    load(race);
    QMap<QString, QDateTime> written;
    const QStringList masks = {u"*.bin"_qs, u"*.lap"_qs, u"*.log"_qs, u"*.csv"_qs};
    for (const QFileInfo &file : QDir(DataFolder).entryInfoList(masks))
        written[file.filePath()] = file.lastModified();
    for (const QString &mask : masks)
        EXPECT_FALSE(written.keys().filter(mask.mid(1)).isEmpty()) << mask.toStdString();
    play();
    finishFiles();

    EXPECT_EQ(lapTimesCsv(lapTimesTable(false)), laps);
    EXPECT_TRUE(m_dialogs.asked.last().startsWith(u"Replay took: "));
    EXPECT_FALSE(menu().mnuPlay.isEnabled());
    EXPECT_TRUE(SessionDatabase.file().endsWith(u"_replay.abs"));
    EXPECT_EQ(SessionLogTable.count(), rows);
    EXPECT_EQ(indexCount(), indexes);
    EXPECT_EQ(QDir(DataFolder).entryList({u"*_replay.abs"_qs}).size(), 1);
    for (const QString &file : written.keys())
        EXPECT_EQ(QFileInfo(file).lastModified(), written[file]) << file.toStdString();
    menu().mnuNew.click();
    EXPECT_EQ(SessionDatabase.file(), database);
    EXPECT_EQ(SessionLogTable.count(), rows);

    load(openingOfRace(race));
    play();
    menu().mnuNew.click();
    EXPECT_EQ(QDir(DataFolder).entryList({u"*_replay.abs"_qs}), QStringList()) << "it had no lap";
}

TEST_P(BothFormatsPlaybackTest, isPacedByItsOwnHeartbeat)
{
    load(simulatedFeed(GetParam(), 20));
    m_dialogs.texts = {u"5:00"_qs};
    menu().mnuPlayUntil.click();
    play();

    m_dialogs.texts = {u"10"_qs, u"5:10"_qs};
    menu().mnuPlaybackSpeed.click();
    menu().mnuPlayUntil.click();
    QElapsedTimer timer;
    timer.start();
    play();
    EXPECT_GE(timer.elapsed(), 850) << "nine seconds lie between its ten heartbeats";
    EXPECT_EQ(menu().mnuPlaybackSpeed.caption(), u"Speed [10x]"_qs);
}

TEST_P(BothFormatsPlaybackTest, stopsAtEveryKindOfPointEvenAtFullSpeed)
{
    load(simulatedFeed(GetParam(), 20));
    const auto playUntil = [this](const QString &point) {
        m_dialogs.texts = {point};
        menu().mnuPlayUntil.click();
        play();
        return m_dialogs.asked.last().section(u'.', 0, 0);
    };
    EXPECT_EQ(playUntil(u"3"_qs), u"Replay paused on Lap 3"_qs);
    EXPECT_EQ(SessionRecord.LeaderLaps, 3);
    EXPECT_EQ(playUntil(u"0:10:00"_qs), u"Replay paused at 10:00"_qs);
    EXPECT_EQ(int(SessionRecord.ElapsedSeconds), 600);
    EXPECT_EQ(playUntil(u"TOD=10:17:00"_qs), u"Replay paused at 10:17:00"_qs);
    EXPECT_EQ(SessionRecord.TimeOfDayText, u"10:17:00"_qs);
    EXPECT_EQ(playUntil(u"K"_qs), u"Replay paused at Flag=K"_qs);
    EXPECT_TRUE(menu().mnuReplay.caption().startsWith(u"Replay [||] ("));
    EXPECT_EQ(playUntil(u"no:time"_qs).left(11), u"Replay took"_qs);
}

TEST_P(BothFormatsPlaybackTest, jumpsOverWhatLiesBeforeThePoint)
{
    load(simulatedFeed(GetParam(), 20));
    m_dialogs.texts = {u"3"_qs, u"10:00"_qs};
    play(&menu().mnuJumpTo);
    EXPECT_TRUE(m_dialogs.asked.last().startsWith(u"Laps are skipped"));
    play(&menu().mnuJumpTo);
    EXPECT_EQ(int(SessionRecord.ElapsedSeconds), 600);
    EXPECT_EQ(SessionLogTable.count(), 0);
    EXPECT_FALSE(SkipRecords);
    EXPECT_EQ(SessionRecord.RunType, u"R"_qs) << "the run is described once";
    EXPECT_FALSE(CompetitorList.isEmpty() || CompetitorList[0].LastName.isEmpty());

    m_dialogs.texts = {u"5:00"_qs, u"K"_qs, u"5:00"_qs, u"5:00:00"_qs};
    play(&menu().mnuJumpTo);
    EXPECT_TRUE(m_dialogs.asked.last().startsWith(u"The replay is already behind"));
    EXPECT_EQ(int(SessionRecord.ElapsedSeconds), 600);
    play(&menu().mnuJumpTo);
    play(&menu().mnuJumpTo);
    EXPECT_TRUE(m_dialogs.asked.last().startsWith(u"The replay is already behind"))
        << "also behind the finish";
    play(&menu().mnuJumpTo);
    EXPECT_TRUE(m_dialogs.asked.last().startsWith(u"Jump To Point not found."));
}

TEST_P(BothFormatsPlaybackTest, asksBeforeANewRunClearsTheSession)
{
    using enum feed::RunKind;
    const QByteArray event = simulatedFeed(GetParam(), 20, {Practice, Race});
    load(event);
    m_dialogs.answers = {Answer::No};
    play();
    const QString question = m_dialogs.asked.last();
    EXPECT_TRUE(question.startsWith(u"New Session Starting ("));
    EXPECT_TRUE(question.contains(u"Race") && question.contains(u"Practice"))
        << question.toStdString();
    EXPECT_EQ(SessionRecord.RunType, u"P"_qs);
    EXPECT_FALSE(lapTimesTable(true).laps.empty());

    load(event);
    m_dialogs.answers = {Answer::Yes};
    menu().mnuPlay.click();
    EXPECT_TRUE(waitFor([this] { return !program().playback.isOpen(); }, 60'000));
    EXPECT_TRUE(m_dialogs.answers.empty());
    EXPECT_EQ(SessionRecord.RunType, u"R"_qs);
}

TEST_F(PlaybackTest, aRunThatTheUserWasAskedAboutHasTheCarsToldBeforeIt)
{
    const auto run = [](const QByteArray &number, const QByteArray &car, const QByteArray &before) {
        return before + QByteArray("$A,\"#\",\"#\",#,\"Ann\",\"Lee\",\"\",1\r\n").replace('#', car)
            + "$B," + number + ",\"Practice " + number + "\"\r\n$G,1,\"" + car
            + "\",1,\"00:01:04.582\"\r\n";
    };
    for (const QByteArray before : {"$I,\"10:03:00\",\"27 Jan 09\"", RelayBanner}) {
        load(run("1", "11", {}) + run("2", "22", before + "\r\n"));
        m_dialogs.answers = {Answer::Yes,
                             Answer::Yes}; // the second log clears the first one's session
        menu().mnuPlay.click();
        ASSERT_TRUE(waitFor([this] { return !program().playback.isOpen(); }, 60'000));
        ASSERT_EQ(CompetitorList.size(), 1);
        EXPECT_EQ(CompetitorList[0].LastName, u"Lee"_qs);
    }
}

TEST_P(BothFormatsPlaybackTest, theRunThatAReplayInterruptedKeepsItsRows)
{
    using enum feed::RunKind;
    const QByteArray event = simulatedFeed(GetParam(), 20, {Practice, Race});
    program().logs.receive(event.first(event.indexOf('\n', event.size() * 9 / 10) + 1));
    decodeInput();
    const QString database = SessionDatabase.file();
    const int rows = SessionLogTable.count();
    ASSERT_GT(rows, 0);

    load(simulatedFeed(GetParam(), 5, {Practice}));
    play();

    menu().mnuNew.click();
    program().logs.receive(openingOfRace(event));
    decodeInput();
    EXPECT_EQ(SessionDatabase.file(), database);
    EXPECT_EQ(SessionLogTable.count(), rows);
}

TEST_F(PlaybackTest, aWaitingCrossingThatALoadedSessionHasIsNotTakenAgain)
{
    const QByteArray race = simulatedFeed(false, 20);
    const QByteArray half = race.first(race.indexOf('\n', race.size() / 2) + 1);
    program().logs.receive(half);
    decodeInput();
    program().session.SaveSessionStream();
    finishFiles();
    m_dialogs.files = {sessionSnapshotFile()};
    menu().mnuLoadStream.click();
    ASSERT_TRUE(waitFor([this] { return !program().input.isPaused(); }, 60'000));
    const auto lastCrossings = [] {
        QList<DateTime> times;
        for (const TCompetitorInfo &car : CompetitorList)
            times += car.Location.LastCrossingDateTime;
        return times;
    };
    const QList<DateTime> loaded = lastCrossings();

    const qsizetype crossing = half.indexOf("$L,", half.size() * 3 / 4);
    program().logs.receive(half.first(half.indexOf('\n', crossing) + 1).mid(crossing));
    decodeInput();
    EXPECT_EQ(lastCrossings(), loaded);
}

TEST_F(PlaybackTest, lapRankHoldsFromTheFirstLineOfALog)
{
    program().RMonDecoder.InputFilters[TRMON::LapRank].checked = true;
    program().RMonDecoder.ToggleFilters(TRMON::LapRank);
    const QByteArray joined = "$H,1,\"7\",1,\"00:02:57.242\"\r\n$G,1,\"7\",1,\"00:03:04.582\"\r\n"
                              "$B,67,\"7 Hour\"\r\n$E,\"TRACKLENGTH\",\"3.5\"\r\n";
    load(joined);
    play();
    EXPECT_EQ(lapTimesTable(false).laps.size(), 1u);
}

TEST_F(PlaybackTest, carsThatWaitForTheNextRunStayWithTheirOwnFeed)
{
    const auto runOf = [](const QByteArray &run, const QByteArray &car, const QByteArray &next) {
        const QByteArray entry = "$A,\"#\",\"#\",#,\"Ann\",\"Lee\",\"\",1\r\n";
        return "$B," + run + ",\"Practice\"\r\n" + QByteArray(entry).replace('#', car)
            + "$B,95,\"Practice\"\r\n$I,\"10:03:00\",\"27 Jan 09\"\r\n"
            + QByteArray(entry).replace('#', next);
    };
    program().logs.receive(runOf("1", "11", "12"));
    decodeInput();
    load(runOf("2", "21", "22"));
    play();
    ASSERT_EQ(CompetitorList.size(), 1);
    EXPECT_EQ(CompetitorList[0].Number, u"21"_qs);

    menu().mnuNew.click();
    program().logs.receive(runOf("3", "31", "32"));
    decodeInput();
    ASSERT_EQ(CompetitorList.size(), 2);
    EXPECT_EQ(CompetitorList[0].Number, u"12"_qs);
    EXPECT_EQ(CompetitorList[1].Number, u"31"_qs);
}

TEST_P(BothFormatsPlaybackTest, doesNotWaitForARunThatIsToldAgain)
{
    const QByteArray race = simulatedFeed(GetParam(), 20);
    load(race.first(race.indexOf('\n', race.size() * 3 / 4) + 1) + race);
    menu().mnuPlay.click();
    program().input.afterLine = [this, next = program().input.afterLine] {
        if (program().input.isRetold())
            PlaybackSpeed = 5; // its quarter of an hour would take three minutes
        next();
    };
    EXPECT_TRUE(
        waitFor([this] { return PlaybackSpeed == 5 && !program().input.isRetold(); }, 60'000));
}

TEST_F(PlaybackTest, aTimeOfDayBehindMidnightIsStillToCome)
{
    ReplayStops stops;
    stops.set(u"TOD=1:00"_qs);
    for (const auto &[hour, isReached] : {std::pair(23.0, false), {0.5, false}, {2.5, true}}) {
        SessionRecord.FeedTimeOfDay = qint64(hour * 3'600'000) * SessionRecord.TimeUnitFactor;
        EXPECT_EQ(stops.reached().has_value(), isReached) << hour;
    }
}

TEST_F(PlaybackTest, anEmptyAnswerTakesEveryKindOfStopPointBack)
{
    ReplayStops stops;
    for (const QString &point : {u"3"_qs, u"10:00"_qs, u"TOD=10:17"_qs, u"K"_qs}) {
        stops.set(point);
        EXPECT_FALSE(stops.text().isEmpty());
        stops.set({});
        EXPECT_EQ(stops.text(), QString());
    }
}

TEST_F(PlaybackTest, whileItIsPausedAndBehindItsEndTheCarsStand)
{
    const QByteArray log = simulatedFeed(false, 20);
    load(log.first(log.lastIndexOf("\n$F", log.size() * 3 / 4) + 1));
    m_dialogs.texts = {u"10:00"_qs};
    menu().mnuPlayUntil.click();
    const auto places = [this] {
        program().display.UpdateDisplays();
        std::vector<double> metres;
        for (const TCompetitorInfo &car : CompetitorList)
            metres.push_back(car.Location.LineDistance);
        return metres;
    };
    for (const bool isOver : {false, true}) {
        play();
        EXPECT_EQ(program().playback.isOpen(), !isOver);
        const std::vector<double> before = places();
        setClockForTests(now() + 1 / SecondsPerDay);
        EXPECT_EQ(places(), before);
    }
}

TEST_F(PlaybackTest, aZippedLogPlaysWithoutTheDatabaseIfThatIsDisabled)
{
    const QString log = writeFile(u"plain"_qs, simulatedFeed(false, 10));
    const QString hostile = DataFolder + u"hostile.zip"_qs, zip = DataFolder + u"race.zip"_qs;
    ASSERT_TRUE(createArchive(hostile, {{log, u"../outside.log"_qs}}));
    ASSERT_TRUE(createArchive(zip, {{log, u"logging.config"_qs}, {log, u"race.txt"_qs}}));
    const QString grown = writeFile(u"race.txt"_qs, "since it was packed");
    m_dialogs.files = {hostile, zip};
    menu().mnuLoadFile.click();
    finishFiles();
    EXPECT_TRUE(m_dialogs.asked.last().startsWith(u"Unable to open file:"));

    menu().mnuLoadFile.click();
    finishFiles();
    menu().mnuDisableDB.click();
    play();
    EXPECT_FALSE(lapTimesTable(true).laps.empty());
    EXPECT_EQ(SessionLogTable.count(), 0);
    EXPECT_TRUE(DatabaseEnabled);
    EXPECT_EQ(bytesOf(grown), "since it was packed");
    EXPECT_TRUE(findFiles(DataFolder, {u"*.config"_qs}, true).empty()) << "planted";
}

TEST_F(PlaybackTest, theRemoteMovesThroughThePast)
{
    load(simulatedFeed(false, 20));
    play();
    auto &remote = *static_cast<TfrmReplayRemote *>(windowFor(u"mnuRemoteControl"_qs));
    m_dialogs.texts = {u"10:00"_qs, u"soon"_qs};
    remote.btnSetTargetTime->click();
    EXPECT_EQ(ShownSession().ElapsedSeconds, 600);

    remote.tbrSpeed->setValue(-10);
    remote.replayTimer.onTimer();
    EXPECT_EQ(ShownSession().ElapsedSeconds, 599);
    remote.tbrPosition->setValue(remote.tbrPosition->maximum() / 4);
    EXPECT_NEAR(ShownSession().ElapsedSeconds, SessionRecord.ElapsedSeconds / 4, 20);

    TeamCarIndex = 0;
    const QString ours = CompetitorList[0].Number;
    menu().mnuRefresh.click();
    ASSERT_NE(CompetitorList[0].Number, ours) << "the cars are in another order now";
    EXPECT_EQ(DisplayCompetitors()[TeamCarIndex].Number, ours);

    remote.btnSetTargetTime->click();
    EXPECT_EQ(m_dialogs.asked.last(), u"Invalid Time:soon"_qs);
    EXPECT_FALSE(ReplayState.Active);
}

TEST_F(PlaybackTest, everyWayOutOfThePastLeadsToTheLiveSession)
{
    InputBuffer.append(simulatedFeed(false, 20));
    decodeInput();
    const qsizetype cars = CompetitorList.size();
    auto &remote = *static_cast<TfrmReplayRemote *>(windowFor(u"mnuRemoteControl"_qs));
    const std::function<void()> ways[] = {[&] { menu().mnuNew.click(); }, [&] { remote.close(); }};
    for (const auto &leave : ways) {
        remote.show();
        remote.SetReplayElapsedTime(600);
        ASSERT_TRUE(ReplayState.Active);
        leave();
        EXPECT_FALSE(ReplayState.Active);
        EXPECT_EQ(CompetitorList.size(), cars);
    }
}
