#include "CSVImporter.h"
#include "ClearSession.h"
#include "Compression.h"
#include "EarlierRows.h"
#include "FeedSettings.h"
#include "FeedSource.h"
#include "FullDisk.h"
#include "ProgramTest.h"
#include "Registry.h"
#include "SessionFiles.h"
#include "SessionLoad.h"
#include "Snapshot.h"

#include <QBuffer>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTcpServer>
#include <QTcpSocket>

class LiveRunTest : public ProgramTest
{
protected:
    /// What is there of a run when it is over.
    struct Stored
    {
        QString database, snapshotFile, logFile;
        QStringList rows;
        QByteArray snapshot, log;
    };

    /// Every race has the same names.
    static feed::FeedSource feedOf(bool isTimeGear, int day,
                                   std::vector<feed::RunKind> runs = {feed::RunKind::Race},
                                   int minutes = 15)
    {
        return feed::FeedSource({.seed = quint64(day),
                                 .runs = std::move(runs),
                                 .lines = 9,
                                 .cars = 8,
                                 .minutes = minutes,
                                 .start = QDateTime(QDate(2025, 6, day), QTime(10, day))},
                                feed::makeEncoder(isTimeGear));
    }
    static QByteArray race(bool isTimeGear, int day)
    {
        feed::FeedSource source = feedOf(isTimeGear, day);
        return next(source, 1000);
    }
    /// The lines of so many minutes, or until the event is over.
    static QByteArray next(feed::FeedSource &source, int minutes)
    {
        QByteArray lines;
        for (const qint64 end = source.clock() + minutes * 60'000;
             !source.isOver() && source.clock() < end;)
            lines += source.next();
        return lines;
    }
    /// The program, on that day.
    void start(int day)
    {
        m_program.reset();
        QThreadPool::globalInstance()->waitForDone();
        CloseSessionDatabase();
        ResetModel();
        DatabaseFolder = LogFolder = DataFolder;
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, day), QTime(12, 0))));
        OpenSessionDatabase(StartUpDatabase(), true);
        program().RMonDecoder.CreateFilters();
        program().TimeGearDecoder.CreateFilters();
        program().logs.OpenNewLogFile();
        program().window.menu.mnuAutoTemplate.setChecked(false); // no layout changes options
        PlaybackSpeed = 99;
    }
    void follow(const QByteArray &lines)
    {
        program().logs.receive(lines);
        decodeInput();
    }
    static QStringList rowsOf(const QString &file)
    {
        Database database;
        database.openForReading(file);
        QStringList rows;
        for (const QString &table : database.tables())
            for (Query row = database.query(u"SELECT * FROM "_qs + quoted(table)); row.next();) {
                QStringList cells(table);
                for (int column = 0; column < row.columnCount(); ++column)
                    cells += row.text(column);
                rows += cells.join(u'|');
            }
        return rows;
    }
    static QSet<QString> lapsIn(const QString &file)
    {
        Database database;
        database.openForReading(file);
        QSet<QString> laps;
        for (Query row = database.query(
                 u"SELECT Number || ': ' || Laps FROM SessionLog WHERE LapTime > 0"_qs);
             row.next();)
            laps += row.text(0);
        return laps;
    }
    static QByteArray snapshotIn(const QString &file)
    {
        QFile snapshot(file);
        EXPECT_TRUE(snapshot.open(QIODevice::ReadOnly));
        return InflatingDevice(snapshot).readAll();
    }
    static void forgetEstimates()
    {
        for (TCompetitorInfo &car : CompetitorList)
            car.Location.LineDistance = 0; // of the moment when it was asked for
    }
    Stored end()
    {
        CommitSession();
        forgetEstimates();
        program().session.SaveSessionStream();
        program().session.finishSaving();
        QThreadPool::globalInstance()->waitForDone();
        QCoreApplication::processEvents();
        Stored run{.database = SessionDatabase.file(),
                   .snapshotFile = announcements().first().section(u" ("_qs, 0, 0).section(u' ', 2),
                   .logFile = program().logs.log.fileName(),
                   .rows = rowsOf(SessionDatabase.file())};
        run.snapshot = snapshotIn(run.snapshotFile);
        for (const QByteArray &line : bytesOf(run.logFile).split('\n'))
            if (!line.startsWith("***"))
                run.log += line;
        return run;
    }
    static void expectSame(const Stored &run, const Stored &undisturbed)
    {
        ASSERT_EQ(run.rows.size(), undisturbed.rows.size());
        for (int row = 0; row < run.rows.size() && !HasFailure(); ++row)
            EXPECT_EQ(run.rows[row], undisturbed.rows[row]);
        EXPECT_TRUE(run.snapshot == undisturbed.snapshot);
        EXPECT_TRUE(run.log == undisturbed.log);
    }

    ScriptedDialogs m_dialogs;
};

/// Last weekend's race comes to the screen, in the middle of today's.
class VisitTest : public LiveRunTest,
                  public testing::WithParamInterface<std::tuple<std::string, bool>>
{
protected:
    void show(const std::string &how)
    {
        MainMenu &menu = program().window.menu;
        if (how == "Import")
            return import();
        if (how == "Get")
            return getSession();
        if (how == "Select") {
            program().stored.reloadFromDatabase([](const Outcome &loaded) { EXPECT_TRUE(loaded); },
                                                m_lastStart);
            return;
        }
        m_dialogs.files = {how == "Restore"    ? m_lastWeekend.database
                               : how == "Load" ? m_lastWeekend.snapshotFile
                                               : m_lastWeekend.logFile};
        (how == "Restore"    ? menu.mnuRestoreSession
             : how == "Load" ? menu.mnuLoadStream
                             : menu.mnuLoadFile)
            .click();
        if (how == "Play")
            menu.mnuPlay.click();
    }
    void import()
    {
        const QByteArray lap = "Car,Driver Name,Lap,LapTime,MPH\n7,Ash,1,62.0001,90\n";
        program().window.menu.mnuImport.click();
        auto *window = static_cast<TfrmCSVImporter *>(Form::byName(u"frmCSVImporter"_qs));
        window->edtFile->setText(writeFile(u"lap.csv"_qs, lap));
        m_dialogs.answers = {Answer::Yes};
        window->btnImport->click();
        EXPECT_TRUE(waitFor([&] { return !window->isBusy(); }));
        window->btnClose->click();
    }

    /// From a colleague's copy, which still shows last weekend's race.
    void getSession()
    {
        m_colleague.listen(QHostAddress::LocalHost);
        QObject::connect(&m_colleague, &QTcpServer::newConnection, [this] {
            const QByteArray session = bytesOf(m_lastWeekend.snapshotFile);
            m_colleague.nextPendingConnection()->write("SIZE:" + QByteArray::number(session.size())
                                                       + "\r\n" + session);
        });
        m_dialogs.texts = {u"127.0.0.1"_qs, QString::number(m_colleague.serverPort())};
        program().window.menu.mnuGetSession.click();
    }
    /// Former versions put several runs into one file.
    void addLastWeekend()
    {
        CommitSession();
        SessionDatabase.execute(u"COMMIT; ATTACH '%1' AS last"_qs.arg(m_lastWeekend.database));
        for (const QString &table : SessionDatabase.tables()) {
            QStringList columns, values;
            for (Query column = SessionDatabase.query(
                     u"SELECT name FROM pragma_table_info(?) WHERE name <> 'IDX'"_qs, {table});
                 column.next();) {
                columns += quoted(column.text(0));
                values += column.text(0) == u"SessionCode" ? u"'LAST'"_qs : columns.last();
            }
            SessionDatabase.execute(u"INSERT INTO main.%1 (%2) SELECT %3 FROM last.%1"_qs.arg(
                quoted(table), columns.join(u','), values.join(u',')));
        }
        SessionDatabase.execute(u"DETACH last"_qs);
        Query start = SessionDatabase.query(
            u"SELECT StartDateTime FROM SessionInfo WHERE SessionCode = 'LAST'"_qs);
        ASSERT_TRUE(start.next());
        m_lastStart = start.real(0);
    }

    Stored m_lastWeekend;
    DateTime m_lastStart = 0;
    QTcpServer m_colleague;
};

TEST_P(VisitTest, costsTheLiveRunNothing)
{
    const std::string name = std::get<0>(GetParam());
    const bool isTimeGear = std::get<1>(GetParam());
    start(14);
    follow(race(isTimeGear, 14));
    m_lastWeekend = end();
    const QByteArray today = race(isTimeGear, 21);
    const qsizetype begun = today.indexOf('\n', today.size() * 4 / 10) + 1;
    const auto followFirstPart = [&, this] {
        start(21);
        follow(today.first(begun));
        if (name == "Select")
            addLastWeekend();
    };
    followFirstPart();
    follow(today.mid(begun));
    const Stored undisturbed = end();
    EXPECT_NE(undisturbed.database, m_lastWeekend.database);
    for (const QString &file :
         {undisturbed.database, undisturbed.snapshotFile, undisturbed.logFile})
        EXPECT_TRUE(QFile::remove(file)) << file.toStdString();

    followFirstPart();
    show(name);
    MainParts &parts = program();
    ASSERT_TRUE(waitFor(
        [&] {
            return parts.live.isWaiting() && !parts.input.isPaused() && !parts.playback.isPlaying();
        },
        60'000));
    EXPECT_NE(SessionDatabase.file(), undisturbed.database);
    follow(today.mid(begun));
    EXPECT_TRUE(parts.live.isWaiting());
    parts.window.menu.mnuNew.click();
    decodeInput();
    expectSame(end(), undisturbed);
    EXPECT_EQ(rowsOf(m_lastWeekend.database), m_lastWeekend.rows);
}

INSTANTIATE_TEST_SUITE_P(, VisitTest,
                         testing::Combine(testing::Values("Restore", "Load", "Get", "Select",
                                                          "Play", "Import"),
                                          testing::Bool()));

TEST_F(LiveRunTest, aCarThatHasStoppedLosesPlacesAfterAVisit)
{
    start(21);
    follow("$B,7,\"Race\"\r\n"
           "$F,9999,\"00:00:00\",\"10:05:00\",\"00:05:00\",\"Green \"\r\n");
    follow("$G,1,\"8\",1,\"00:01:00.000\"\r\n$G,2,\"7\",1,\"00:01:01.000\"\r\n");
    m_dialogs.files = {writeFile(u"other.log"_qs,
                                 "$B,3,\"Sprint\"\r\n"
                                 "$G,1,\"9\",1,\"00:01:00.000\"\r\n")};
    MainParts &parts = program();
    parts.window.menu.mnuLoadFile.click();
    parts.window.menu.mnuPlay.click();
    ASSERT_TRUE(waitFor([&] { return parts.live.isWaiting() && !parts.playback.isPlaying(); }));
    parts.window.menu.mnuNew.click();
    follow("$G,1,\"7\",2,\"00:02:01.000\"\r\n");
    EXPECT_GT(SessionTable.find({{"Number", u"8"}, {"Rank", 2}}), 0);
}

TEST_F(LiveRunTest, isRankedAsTheUserHasChosenDuringAVisit)
{
    start(21);
    follow("$B,7,\"Saturday 8 Hour\"\r\n$G,1,\"8\",1,\"00:01:00.000\"\r\n");
    TRMON &decoder = program().RMonDecoder;
    program().live.makeWay(u"Loaded session"_qs);
    decoder.InputFilters[TRMON::LapRank].checked = true;
    decoder.ToggleFilters(TRMON::LapRank);
    program().live.comeBack();
    EXPECT_TRUE(isRace());
}

TEST_F(LiveRunTest, hasTheBestsThatTheUserHasChosenDuringAVisit)
{
    const auto bests = [] {
        QStringList times;
        for (const TSectionTimes &section : SessionOptimalLap.SectionTimes)
            times += QString::number(section.SectionTime);
        return times.join(u' ');
    };
    start(21);
    follow(race(true, 21));
    program().window.menu.mnuTowFilter.click();
    const QString untowed = bests();
    program().window.menu.mnuTowFilter.click();
    ASSERT_NE(bests(), untowed);
    program().live.makeWay(u"Loaded session"_qs);
    program().window.menu.mnuTowFilter.click();
    program().live.comeBack();
    EXPECT_EQ(bests(), untowed);
}

TEST_F(LiveRunTest, hasTheFuelFiguresThatTheUserHasChosenDuringAVisit)
{
    start(21);
    follow(race(true, 21));
    constexpr double Typed = 100;
    const auto fuelUsed = []() -> double & {
        TCompetitorInfo &car = CompetitorList[0];
        return car.LapList[car.Laps].FuelUsed;
    };
    fuelUsed() = Typed;
    program().live.makeWay(u"Loaded session"_qs);
    program().live.comeBack();
    EXPECT_EQ(fuelUsed(), Typed);

    program().live.makeWay(u"Loaded session"_qs);
    writeFile(u"FuelEconomy.ini"_qs, "[FuelEconomy]\nGreen=5\n");
    program().live.comeBack();
    EXPECT_EQ(CompetitorList[0].GreenFuelEconomy, 5);
    EXPECT_LT(fuelUsed(), Typed);
}

TEST_F(LiveRunTest, marksOutlastAVisitWhileAGraphShowsThem)
{
    start(21);
    follow("$B,7,\"Race\"\r\n"
           "$F,9999,\"00:00:00\",\"10:05:00\",\"00:05:00\",\"Green \"\r\n"
           "$G,1,\"8\",1,\"00:01:00.000\"\r\n");
    MainParts &parts = program();
    parts.window.menu.mnuAddGraph.click();
    CompetitorList[0].Selected = true;
    SaveCarColors(CompetitorList[0]);
    m_dialogs.files = {writeFile(u"other.log"_qs,
                                 "$B,3,\"Sprint\"\r\n"
                                 "$G,1,\"8\",1,\"00:01:00.000\"\r\n")};
    parts.window.menu.mnuLoadFile.click();
    parts.window.menu.mnuPlay.click();
    ASSERT_TRUE(waitFor([&] { return parts.live.isWaiting() && !parts.playback.isPlaying(); }));
    ASSERT_TRUE(CompetitorList[0].Selected);
    Form *graph = Form::byName(u"frmGraphAnalysis_1"_qs);
    ASSERT_TRUE(graph && graph->isVisible());
    graph->refresh();
    parts.window.menu.mnuNew.click();
    EXPECT_TRUE(CompetitorList[0].Selected);
}

TEST_F(LiveRunTest, aRunWithoutADatabaseWritesIntoNoOther)
{
    start(14);
    follow(race(false, 14));
    const Stored lastWeekend = end();
    start(21);
    {
        const FullDisk full(0);
        OpenSessionDatabase(StartUpDatabase(), true);
        follow(race(false, 21));
        program().stored.completeDatabase();
    }
    MainParts &parts = program();
    m_dialogs.files = {lastWeekend.database};
    parts.window.menu.mnuRestoreSession.click();
    ASSERT_TRUE(waitFor([&] { return parts.live.isWaiting() && !parts.input.isPaused(); }));
    const auto complete = [&] {
        setClockForTests(now() + 5 / SecondsPerDay);
        parts.stored.completeDatabase();
        EXPECT_TRUE(waitFor([&] { return !parts.input.isPaused(); }));
    };
    complete();
    CommitSession();
    EXPECT_EQ(rowsOf(lastWeekend.database), lastWeekend.rows);
    parts.window.menu.mnuNew.click();
    complete();
    EXPECT_NE(SessionDatabase.file(), lastWeekend.database);
    EXPECT_GT(SessionLogTable.count(), 50);
}

TEST_F(LiveRunTest, resetLetsNoLineIntoHalfASession)
{
    feed::FeedSource today = feedOf(false, 21);
    start(21);
    follow(next(today, 8));
    m_dialogs.files = {SessionDatabase.file()};
    program().window.menu.mnuRestoreSession.click();
    program().logs.receive(next(today, 1));
    const qsizetype waiting = InputBuffer.unread();
    program().window.menu.mnuReset.click();
    ASSERT_TRUE(SessionLoad::isRunning());
    while (SessionLoad::isRunning()) {
        ASSERT_EQ(InputBuffer.unread(), waiting);
        program().input.ProcessInputBuffer();
        QCoreApplication::processEvents();
    }
}

TEST_F(LiveRunTest, theSecondRunOfADayIsKnownByItsClock)
{
    start(14);
    follow("$B,7,\"Race\"\r\n"
           "$F,9999,\"00:00:00\",\"10:00:05\",\"00:00:05\",\"Green \"\r\n"
           "$G,1,\"8\",1,\"00:01:00.000\"\r\n$G,1,\"8\",2,\"00:20:00.000\"\r\n");
    const QString first = SessionDatabase.file();
    start(14);
    follow("$B,7,\"Race\"\r\n");
    follow("$F,9999,\"00:00:00\",\"11:10:00\",\"00:10:00\",\"Green \"\r\n"
           "$G,1,\"8\",5,\"00:09:00.000\"\r\n");
    EXPECT_FALSE(isStartUpDatabase(SessionDatabase.file()));
    EXPECT_NE(SessionDatabase.file(), first);
}

TEST_F(LiveRunTest, whatWasWrittenBeforeJoiningIsNoEarlierRow)
{
    const auto insertSection = [](const QString &car) {
        SectionLogTable.insert({{"SessionCode", SessionRecord.SessionCode},
                                {"Number", car},
                                {"Section", u"S1"},
                                {"ElapsedTime", 5000}});
    };
    const auto isEarlier = [](const QString &car) {
        return isEarlierRow(SectionLogTable, car, "Section", u"S1"_qs, 5000, 0);
    };
    insertSection(u"8"_qs);
    CommitSession();
    const QString file = SessionDatabase.file();
    OpenSessionDatabase(u"second.abs"_qs, true);
    insertSection(u"7"_qs);
    moveSessionDatabase({file, true});
    SessionDatabase.begin(); // waits for the rows
    EXPECT_EQ(SectionLogTable.count(), 2);
    EXPECT_TRUE(isEarlier(u"8"_qs));
    EXPECT_FALSE(isEarlier(u"7"_qs));
}

class SameNamesTest : public LiveRunTest, public testing::WithParamInterface<bool>
{
};
INSTANTIATE_TEST_SUITE_P(, SameNamesTest, testing::Bool());

TEST_P(SameNamesTest, aRaceLeavesTheFinishedOneWhenTheProgramStaysOpen)
{
    for (const bool isJoinedLate : {false, true}) { // when it has driven longer than the last one
        SCOPED_TRACE(isJoinedLate);
        const int day = isJoinedLate ? 21 : 14;
        start(day);
        follow(race(GetParam(), day));
        const Stored yesterday = end();
        setClockForTests(now() + 1);
        feed::FeedSource source = feedOf(GetParam(), day + 1, {feed::RunKind::Race}, 40);
        if (isJoinedLate) {
            next(source, 25);
            follow("$V\xA6N\xA6"
                   "1\xA6\xA6"
                   "Connected (127.0.0.1:50000)\r\n"
                   + source.state());
        }
        follow(next(source, 1000));
        const Stored today = end();
        EXPECT_NE(today.database, yesterday.database);
        EXPECT_GT(today.rows.filter(u"SessionLog|"_qs).size(), 50);
        EXPECT_EQ(rowsOf(yesterday.database), yesterday.rows);
        EXPECT_TRUE(snapshotIn(yesterday.snapshotFile) == yesterday.snapshot);
    }
}

TEST_P(SameNamesTest, everyRunKeepsItsFile)
{
    start(14);
    follow(race(GetParam(), 14));
    const Stored lastWeekend = end();

    feed::FeedSource today = feedOf(GetParam(), 21);
    QString file;
    int laps = 0;
    for (const int minutes : {1, 8, 100}) { // the program starts before the run, and twice in it
        SCOPED_TRACE(minutes);
        start(21);
        if (!file.isEmpty())
            follow(today.state());
        follow(next(today, minutes));
        setClockForTests(now() + 10 / SecondsPerDay); // long enough for a server to tell the run
        follow(next(today, 1));
        file = file.isEmpty() ? SessionDatabase.file() : file;
        EXPECT_EQ(SessionDatabase.file(), file);
        EXPECT_GE(SessionLogTable.count(), laps);
        laps = SessionLogTable.count();
    }
    EXPECT_GT(laps, 50);
    EXPECT_NE(file, lastWeekend.database);
    EXPECT_EQ(rowsOf(lastWeekend.database), lastWeekend.rows);
}

TEST_P(SameNamesTest, aSessionThatTheUserBeginsInMidRaceHasNoFormerLaps)
{
    feed::FeedSource today = feedOf(GetParam(), 21);
    start(21);
    follow(next(today, 8));
    const QString file = SessionDatabase.file();
    const int stored = SessionLogTable.count();
    const qint64 cleared = qint64(SessionRecord.ElapsedSeconds) * timeUnits(1000);
    program().window.menu.mnuNew.click();
    follow(next(today, 4));
    EXPECT_EQ(SessionDatabase.file(), file);
    EXPECT_GT(SessionLogTable.count(), stored);
    int laps = 0;
    for (const TCompetitorInfo &car : CompetitorList)
        for (const TLapTimes &lap : car.LapList) {
            laps += lap.LapTime > 0;
            const bool isRepeated = lap.LapNumber == car.Laps; // by a car that has stopped
            EXPECT_TRUE(isRepeated || lap.ElapsedTime < 1 || lap.ElapsedTime >= cleared);
        }
    EXPECT_GT(laps, 8);
}

TEST_P(SameNamesTest, theNextRunIsStoredHoweverTheProgramEnds)
{
    start(14);
    follow(race(GetParam(), 14));
    const Stored lastWeekend = end();
    enum class Shown { Run, OtherSession, Question };
    QString file;
    QStringList laps;
    for (const Shown shown : {Shown::Run, Shown::OtherSession, Shown::Question}) {
        SCOPED_TRACE(int(shown));
        using enum feed::RunKind;
        feed::FeedSource today = feedOf(GetParam(), 21, {Practice, Race});
        start(21);
        follow(next(today, 10));
        std::optional<InputLoop::Pause> question;
        if (shown == Shown::Question)
            question.emplace(program().input);
        if (shown == Shown::OtherSession) {
            m_dialogs.files = {lastWeekend.database};
            program().window.menu.mnuRestoreSession.click();
            ASSERT_TRUE(waitFor(
                [this] { return program().live.isWaiting() && !program().input.isPaused(); }));
        }
        program().logs.receive(next(today, 1000));
        if (shown == Shown::Run) {
            decodeInput();
            file = SessionDatabase.file();
        }
        program().endWithoutAsking();
        const QStringList stored = rowsOf(file).filter(u"SessionLog|"_qs);
        laps = laps.isEmpty() ? stored : laps;
        EXPECT_GT(laps.size(), 50);
        EXPECT_EQ(stored, laps);
        EXPECT_TRUE(QFile::remove(file));
    }
}

TEST_F(LiveRunTest, whoComesBackInTheNextRaceOfThatNameLeavesTheFormerOneAlone)
{
    const auto lapsIn = [](const QString &file) {
        Database database;
        database.openForReading(file);
        Query laps = database.query(u"SELECT group_concat(Laps) FROM SessionLog WHERE Laps > 0"_qs);
        return laps.next() ? laps.text(0) : QString();
    };
    for (const auto &[flag, best] : // under which the program was closed, and what is told later
         {std::pair("Finish", ""),
          {"Green ", ""},
          {"Green ", "$H,1,\"7\",1,\"00:00:59.000\"\r\n"}}) {
        SCOPED_TRACE(testing::Message() << flag << best);
        const QByteArray end = QByteArray(flag) + "\"\r\n";
        start(14);
        follow("$B,8,\"Race\"\r\n$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",1\r\n"
               "$F,9999,\"00:01:00\",\"10:00:01\",\"00:00:01\",\"Green \"\r\n"
               "$J,\"7\",\"00:01:00.000\",\"00:01:00.000\"\r\n$G,1,\"7\",1,\"00:01:00.000\"\r\n"
               "$F,9999,\"00:00:00\",\"10:02:01\",\"00:02:01\",\""
               + end
               + "$J,\"7\",\"00:01:30.000\",\"00:02:30.000\"\r\n$G,1,\"7\",2,\"00:02:30.000\"\r\n"
                 "$F,9999,\"00:00:00\",\"10:03:01\",\"00:03:01\",\""
               + end);
        const QString former = SessionDatabase.file();
        start(14);
        follow("$B,8,\"Race\"\r\n$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",1\r\n"
               "$G,1,\"7\",18,\"00:19:50.000\"\r\n");
        follow("$F,9999,\"00:05:00\",\"11:20:00\",\"00:20:00\",\"Green \"\r\n");
        follow(best);
        setClockForTests(now() + 5 / SecondsPerDay);
        follow("$F,9999,\"00:04:59\",\"11:20:01\",\"00:20:01\",\"Green \"\r\n"
               "$J,\"7\",\"00:01:00.000\",\"00:20:50.000\"\r\n$G,1,\"7\",19,\"00:20:50.000\"\r\n"
               "$F,9999,\"00:03:59\",\"11:21:01\",\"00:21:01\",\"Green \"\r\n");
        CommitSession();
        EXPECT_EQ(lapsIn(former), u"1,2"_qs);
        EXPECT_EQ(lapsIn(SessionDatabase.file()), u"18,19"_qs);
        const QString own = SessionDatabase.file();
        CloseSessionDatabase();
        EXPECT_TRUE(QFile::remove(former));
        EXPECT_TRUE(own == former || QFile::remove(own));
    }
}

/// The server shows them in the morning. Today's race has their name and number, and the same
/// hours.
TEST_F(LiveRunTest, yesterdaysResultsMakeWayForTodaysRace)
{
    const QByteArray run = "$B,8,\"Race\"\r\n$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",1\r\n";
    const QByteArray race = "$F,9999,\"00:20:00\",\"10:00:01\",\"00:00:01\",\"Green \"\r\n"
                            "$J,\"7\",\"00:09:00.000\",\"00:09:00.000\"\r\n"
                            "$G,1,\"7\",1,\"00:09:00.000\"\r\n"
                            "$F,9999,\"00:11:00\",\"10:09:01\",\"00:09:01\",\"Green \"\r\n";
    const QByteArray result = "$G,1,\"7\",2,\"00:20:30.000\"\r\n";
    const auto setClock = [](int day, QTime time) {
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, day), time)));
    };
    start(14);
    setClock(14, QTime(10, 20));
    follow(run + race
           + "$F,9999,\"00:00:00\",\"10:20:01\",\"00:20:01\",\"Finish\"\r\n"
             "$J,\"7\",\"00:11:30.000\",\"00:20:30.000\"\r\n"
           + result);
    const Stored yesterday = end();
    for (int morning = 0; morning < 2; ++morning) { // it may be started more than once
        SCOPED_TRACE(morning);
        start(15);
        setClock(15, QTime(8, 30));
        follow(run + result);
        follow("$F,0,\"00:00:00\",\"08:30:00\",\"00:00:00\",\"      \"\r\n");
        EXPECT_EQ(SessionDatabase.file(), yesterday.database);
    }
    setClock(15, QTime(10, 0));
    follow(race);
    EXPECT_NE(SessionDatabase.file(), yesterday.database);
    EXPECT_EQ(SessionLogTable.count(), 1);
    EXPECT_EQ(rowsOf(yesterday.database).filter(u"SessionLog|"_qs),
              yesterday.rows.filter(u"SessionLog|"_qs));
}

TEST_F(LiveRunTest, aStoredPracticeStaysOneWhenTheRaceHasItsNumber)
{
    for (const bool isCleared : {false, true}) { // else restored
        SCOPED_TRACE(isCleared);
        start(isCleared ? 15 : 14);
        m_dialogs.texts = {u"127.0.0.1"_qs, u"1"_qs}; // no server
        program().window.menu.mnuConnecttoTimingScoring.click();
        follow("$B,8,\"Practice 1\"\r\n$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",1\r\n"
               "$F,9999,\"00:19:00\",\"10:01:01\",\"00:01:01\",\"Green \"\r\n"
               "$J,\"7\",\"00:01:00.000\",\"00:01:20.000\"\r\n$G,1,\"7\",1,\"00:01:20.000\"\r\n"
               "$F,9999,\"00:00:00\",\"10:20:01\",\"00:20:01\",\"Finish\"\r\n"
               "$F,0,\"00:00:00\",\"10:22:01\",\"00:00:00\",\"      \"\r\n");
        CommitSession();
        const QString practice = SessionDatabase.file();
        const QStringList stored = rowsOf(practice);
        m_dialogs.files = {practice};
        m_dialogs.answers = {Answer::Yes};
        MainMenu &menu = program().window.menu;
        (isCleared ? menu.mnuNew : menu.mnuRestoreSession).click();
        ASSERT_TRUE(waitFor([this] { return !program().input.isPaused(); }));
        follow("$F,0,\"00:00:00\",\"10:23:01\",\"00:00:00\",\"      \"\r\n");
        setClockForTests(now() + 10 / SecondsPerDay);
        follow("$F,0,\"00:00:00\",\"10:23:11\",\"00:00:00\",\"      \"\r\n");
        follow("$B,8,\"Race 1\"\r\n"
               "$F,9999,\"00:29:00\",\"11:01:01\",\"00:01:01\",\"Green \"\r\n"
               "$J,\"7\",\"00:01:00.000\",\"00:01:00.000\"\r\n$G,1,\"7\",1,\"00:01:00.000\"\r\n");
        CommitSession();
        EXPECT_NE(SessionDatabase.file(), practice);
        EXPECT_EQ(rowsOf(practice).filter(u"SessionLog|"_qs), stored.filter(u"SessionLog|"_qs));
        EXPECT_EQ(rowsOf(practice).filter(u"SessionInfo|"_qs), stored.filter(u"SessionInfo|"_qs));
    }
}

TEST_F(LiveRunTest, aRaceDrivenAnewGoesOnInItsOwnFileAfterARestart)
{
    const QByteArray run = "$B,8,\"Race\"\r\n$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",1\r\n";
    start(14);
    follow(run
           + "$F,9999,\"00:25:00\",\"10:00:01\",\"00:00:01\",\"Green \"\r\n"
             "$J,\"7\",\"00:01:00.000\",\"00:01:00.000\"\r\n$G,1,\"7\",1,\"00:01:00.000\"\r\n"
             "$F,9999,\"00:22:00\",\"10:03:01\",\"00:03:01\",\"Red   \"\r\n");
    const QString aborted = SessionDatabase.file();
    follow("$I,\"10:06:00\",\"14 Jun 25\"\r\n" + run
           + "$F,9999,\"00:25:00\",\"10:06:01\",\"00:00:00\",\"      \"\r\n"
             "$F,9999,\"00:25:00\",\"10:10:01\",\"00:00:01\",\"Green \"\r\n"
             "$J,\"7\",\"00:01:10.000\",\"00:01:10.000\"\r\n$G,1,\"7\",1,\"00:01:10.000\"\r\n"
             "$F,9999,\"00:20:00\",\"10:15:01\",\"00:05:01\",\"Green \"\r\n");
    const QString anew = SessionDatabase.file();
    EXPECT_NE(anew, aborted);
    start(14);
    QFile log(anew + u"-wal"_qs), older(anew); // as a crash leaves them
    EXPECT_TRUE(log.open(QIODevice::WriteOnly) && older.open(QIODevice::ReadWrite));
    older.setFileTime(QDateTime::currentDateTime().addDays(-1), QFileDevice::FileModificationTime);
    older.close();
    follow(run
           + "$F,9999,\"00:19:00\",\"10:16:01\",\"00:06:01\",\"Green \"\r\n"
             "$G,1,\"7\",5,\"00:05:50.000\"\r\n");
    EXPECT_EQ(SessionDatabase.file(), anew);
}

TEST_P(SameNamesTest, linesWaitWhileTheRunJoinsItsFile)
{
    feed::FeedSource today = feedOf(GetParam(), 21);
    const QByteArray first = next(today, 8), standings = today.state(), rest = next(today, 1000);
    const auto laps = [](const QString &file) {
        Database database;
        database.openForReading(file);
        QStringList rows;
        for (Query row =
                 database.query(u"SELECT Number, Laps, LapTime, ElapsedTime FROM SessionLog "
                                "WHERE Laps > 0 ORDER BY Number, Laps"_qs);
             row.next();)
            rows += u"%1 %2 %3 %4"_qs.arg(row.text(0), row.text(1), row.text(2), row.text(3));
        return rows;
    };
    start(21);
    follow(first);
    const QString file = SessionDatabase.file();
    follow(rest);
    CommitSession();
    const QStringList whole = laps(file);
    for (const auto &[isClosed, isLarge] : {std::pair(false, false), {true, false}, {true, true}}) {
        SCOPED_TRACE(testing::Message() << isClosed << isLarge);
        start(21);
        EXPECT_TRUE(QFile::remove(file));
        follow(first);
        if (isLarge) // a job reads it for damage first
            SessionDatabase.execute(u"CREATE TABLE Large AS SELECT zeroblob(6000000) AS bytes"_qs);
        start(21);
        program().logs.receive(standings);
        EXPECT_TRUE(waitFor([&] {
            program().input.ProcessInputBuffer();
            return isLarge ? program().input.isPaused() : SessionLoad::isRunning();
        }));
        program().logs.receive(rest);
        const qsizetype waiting = InputBuffer.unread();
        program().input.ProcessInputBuffer();
        EXPECT_EQ(InputBuffer.unread(), waiting);
        if (isClosed)
            program().endWithoutAsking();
        else
            decodeInput();
        CommitSession();
        EXPECT_EQ(laps(file), whole);
    }
}

TEST_P(SameNamesTest, aLargeFileIsJoinedInStepsWhenTheDiskHasRoomAgain)
{
    feed::FeedSource today = feedOf(GetParam(), 21);
    start(21);
    follow(next(today, 8));
    const QString file = SessionDatabase.file();
    const int laps = SessionLogTable.count();
    SessionDatabase.execute(u"CREATE TABLE Large AS SELECT zeroblob(6000000) AS bytes"_qs);
    start(21);
    {
        const FullDisk full(0);
        OpenSessionDatabase(StartUpDatabase(), true);
        follow(today.state() + next(today, 2));
    }
    const auto complete = [this] {
        setClockForTests(now() + 5 / SecondsPerDay);
        program().stored.completeDatabase();
        return program().input.isPaused();
    };
    EXPECT_TRUE(complete());
    EXPECT_NE(SessionDatabase.file(), file);
    EXPECT_TRUE(waitFor([this] { return !program().input.isPaused(); }));
    EXPECT_EQ(SessionDatabase.file(), file);
    EXPECT_TRUE(complete());
    EXPECT_TRUE(waitFor([this] { return program().stored.unwrittenDatabase().isEmpty(); }));
    EXPECT_GT(SessionLogTable.count(), laps);
}

TEST_P(SameNamesTest, lapsThatOnlyTheLogHasAreToldWhenTheProgramHasDied)
{
    start(14);
    follow(race(GetParam(), 14));
    const Stored lastWeekend = end();
    feed::FeedSource today = feedOf(GetParam(), 21);
    for (const bool hasDied : {false, true}) {
        start(21);
        m_dialogs.texts = {u"127.0.0.1"_qs, u"1"_qs}; // no server
        program().window.menu.mnuConnecttoTimingScoring.click();
        follow(today.state() + next(today, 4));
        m_dialogs.files = {lastWeekend.database};
        program().window.menu.mnuRestoreSession.click();
        ASSERT_TRUE(
            waitFor([this] { return program().live.isWaiting() && !program().input.isPaused(); }));
        program().logs.receive(next(today, 2));
        if (!hasDied)
            program().endWithoutAsking();
        QFile log(program().logs.log.fileName());
        m_program.reset();
        const QDateTime lastLine(QDate(2025, 6, 21), QTime(12, 34, 56));
        ASSERT_TRUE(log.open(QIODevice::Append)
                    && log.setFileTime(lastLine, QFileDevice::FileModificationTime));
        log.close();
        for (const bool isTold : {hasDied, false}) { // once
            start(21);
            follow(today.state() + next(today, 1));
            EXPECT_TRUE(isAnnounced(u"Earlier laps of this run are stored"_qs));
            EXPECT_EQ(isAnnounced(u"Laps from 12:00:00 to 12:34:56 are missing"_qs), isTold);
        }
    }
}

TEST_P(SameNamesTest, theFileIsTheSameWheneverTheRunMovesIntoIt)
{
    start(14);
    follow(race(GetParam(), 14));
    end(); // its file has the name: the next run is known by its clock
    const QByteArray run = race(GetParam(), 21);
    start(21);
    follow(run);
    const Stored expected = end();
    for (const QString &file : {expected.database, expected.snapshotFile, expected.logFile})
        EXPECT_TRUE(QFile::remove(file));
    // Now between the crossing that ends a section and the record that completes its row.
    const qsizetype section = run.indexOf(GetParam() ? "$S\xA6" : "$J,");
    ASSERT_GT(section, 0);
    start(21);
    follow(run.first(section));
    follow(run.mid(section));
    expectSame(end(), expected);
}

TEST_P(SameNamesTest, anotherCopyInTheFolderKeepsItsFile)
{
    feed::FeedSource today = feedOf(GetParam(), 21);
    QByteArray opening;
    for (int moment = 0; moment < 10; ++moment)
        opening += today.next();
    start(21);
    follow(opening);
    const QString file = SessionDatabase.file();
    start(21);
    Database otherCopy;
    ASSERT_TRUE(otherCopy.open(file));
    follow(opening);
    EXPECT_NE(SessionDatabase.file(), file);
    EXPECT_FALSE(isStartUpDatabase(SessionDatabase.file()));
}

TEST_P(SameNamesTest, anEarlierRunThatIsToldAgainLosesNothing)
{
    using enum feed::RunKind;
    feed::FeedSource today = feedOf(GetParam(), 21, {Race, Race});
    start(21);
    QByteArray results;
    QString race;
    while (today.simulation().runs().size() == 1) {
        const QByteArray lines = today.next();
        if (today.simulation().runs().size() == 1)
            results = today.state();
        race = SessionDatabase.file();
        follow(lines);
    }
    const auto lapsIn = [](const QString &file) {
        return rowsOf(file).filter(u"SessionLog|"_qs) + rowsOf(file).filter(u"SectionLog|"_qs);
    };
    follow(next(today, 5));
    const QString second = SessionDatabase.file();
    const QStringList laps = lapsIn(race), secondLaps = lapsIn(second);
    EXPECT_NE(second, race);
    EXPECT_GT(laps.size(), 50);

    follow(results); // the timekeepers print them
    EXPECT_EQ(SessionDatabase.file(), race);
    follow(today.state());
    EXPECT_EQ(SessionDatabase.file(), second);
    follow(next(today, 2));
    EXPECT_EQ(lapsIn(race), laps);
    EXPECT_GE(lapsIn(second).size(), secondLaps.size());
}

TEST_P(SameNamesTest, aLoadedSessionIsStoredWhole)
{
    start(14);
    follow(race(GetParam(), 14));
    const Stored run = end();
    const auto lapsAndSections = [](const QString &file) {
        Database database;
        database.openForReading(file);
        QStringList rows;
        for (const char *sql : {"SELECT Number, Laps, LapTime FROM SessionLog WHERE Laps > 0 "
                                "AND LapTime > 0 ORDER BY Number, Laps",
                                "SELECT Number, Lap, Section, SectionTime FROM SectionLog "
                                "WHERE Lap > 0 ORDER BY Number, Lap, Section",
                                "SELECT name, tbl_name, type FROM sqlite_schema "
                                "WHERE type = 'index' ORDER BY name"})
            for (Query row = database.query(QString::fromUtf8(sql)); row.next();)
                rows += row.text(0) + u' ' + row.text(1) + u' ' + row.text(2);
        return rows;
    };
    const QStringList rows = lapsAndSections(run.database);
    const auto load = [&, this] {
        start(15);
        m_dialogs.files = {run.snapshotFile};
        program().window.menu.mnuLoadStream.click();
    };
    const auto expectWhole = [&] {
        CommitSession();
        EXPECT_EQ(lapsAndSections(run.database).size(), rows.size());
        EXPECT_EQ(lapsAndSections(run.database), rows);
    };
    ASSERT_TRUE(QFile::remove(run.database));
    load();
    ASSERT_TRUE(waitFor([this] { return !program().input.isPaused(); }, 60'000));
    EXPECT_EQ(SessionDatabase.file(), run.database);
    expectWhole();

    // A program that died while it wrote them
    SessionDatabase.execute(u"DELETE FROM SessionLog WHERE Number > '2'"_qs);
    SessionDatabase.execute(u"DELETE FROM SectionLog WHERE Number > '2'"_qs);
    DropLogIndexes();
    load();
    ASSERT_TRUE(waitFor([this] { return !program().input.isPaused(); }, 60'000));
    expectWhole();

    CloseSessionDatabase();
    ASSERT_TRUE(QFile::remove(run.database));
    load();
    while (program().input.isPaused() && !SessionDatabase.file().startsWith(run.database))
        QCoreApplication::processEvents();
    ASSERT_TRUE(program().input.isPaused());
    program().endWithoutAsking();
    expectWhole();
}

TEST_P(SameNamesTest, whatALateJoinerHasStoredStaysUntilTheWholeRunIs)
{
    feed::FeedSource ahead = feedOf(GetParam(), 21), today = feedOf(GetParam(), 21);
    start(21);
    follow(next(ahead, 15));
    const Stored whole = end();
    const QSet<QString> wholeLaps = lapsIn(whole.database);
    EXPECT_TRUE(QFile::remove(whole.database));
    const QString file = whole.database;
    qsizetype ownLaps = 0;
    next(today, 10);
    for (const bool hasDied : {false, true}) { // while it was being written
        SCOPED_TRACE(hasDied);
        start(21);
        QByteArrayList standings = today.state().split('\n'); // before the first heartbeat
        standings.removeIf([this](const QByteArray &line) {
            return line.startsWith(GetParam() ? "$H\xA6" : "$F,");
        });
        follow(standings.join('\n'));
        follow(today.state() + next(today, 2));
        CommitSession();
        EXPECT_EQ(SessionDatabase.file(), file);
        EXPECT_GT(lapsIn(file).size(), ownLaps);
        ownLaps = lapsIn(file).size();
        EXPECT_LT(ownLaps, wholeLaps.size());
        m_dialogs.files = {whole.snapshotFile};
        program().window.menu.mnuLoadStream.click();
        while (program().input.isPaused() && SessionDatabase.file() == file)
            QCoreApplication::processEvents();
        ASSERT_TRUE(program().input.isPaused());
        EXPECT_EQ(lapsIn(file).size(), ownLaps);
    }
    ASSERT_TRUE(waitFor([this] { return !program().input.isPaused(); }, 60'000));
    CommitSession();
    EXPECT_EQ(SessionDatabase.file(), file);
    EXPECT_EQ(lapsIn(file), wholeLaps);
    EXPECT_EQ(QDir(DataFolder).entryList({u"*_0.abs"_qs}), QStringList());
}

TEST_P(SameNamesTest, anOlderSnapshotTakesNoLapsAway)
{
    feed::FeedSource today = feedOf(GetParam(), 21);
    start(21);
    follow(next(today, 10));
    const Stored earlier = end();
    const QSet<QString> earlierLaps = lapsIn(earlier.database);
    EXPECT_TRUE(QFile::remove(earlier.database)); // the other copy's
    start(21);
    follow(today.state() + next(today, 4));
    CommitSession();
    const QString file = SessionDatabase.file();
    const QSet<QString> ownLaps = lapsIn(file);
    EXPECT_FALSE(earlierLaps.contains(ownLaps));
    m_dialogs.files = {earlier.snapshotFile};
    program().window.menu.mnuLoadStream.click();
    ASSERT_TRUE(waitFor([this] { return !program().input.isPaused(); }, 60'000));
    CommitSession();
    EXPECT_FALSE(program().live.isWaiting());
    EXPECT_EQ(SessionDatabase.file(), file);
    EXPECT_EQ(lapsIn(file), earlierLaps + ownLaps);
}

TEST_P(SameNamesTest, anOlderSnapshotTakesNoStintsAndFlagsAway)
{
    const auto stintsAndFlags = [] {
        CommitSession();
        QStringList rows;
        for (const char *sql :
             {"SELECT Number, StartLap, StartTime, EndLap, EndTime, DriverName FROM Stints "
              "ORDER BY Number, StartTime",
              "SELECT TrackStatus, ElapsedTime, Duration, LeaderLap, '', '' FROM FlagTimes "
              "ORDER BY IDX"})
            for (Query row = SessionDatabase.query(QString::fromUtf8(sql)); row.next();) {
                QStringList cells;
                for (int column = 0; column < row.columnCount(); ++column)
                    cells += row.text(column);
                rows += cells.join(u'|');
            }
        return rows;
    };
    feed::FeedSource today = feedOf(GetParam(), 21, {feed::RunKind::Race}, 30);
    start(21);
    follow(next(today, 10));
    const Stored earlier = end();
    follow(next(today, 12));
    const QByteArray standings = today.state();
    const QByteArray rest = next(today, 1000);
    const QStringList before = stintsAndFlags();
    CloseSessionDatabase();
    const QString copy = earlier.database + u".copy"_qs;
    ASSERT_TRUE(QFile::copy(earlier.database, copy));
    start(21);
    follow(standings);
    EXPECT_EQ(SessionDatabase.file(), earlier.database);
    follow(rest);
    const QStringList undisturbed = stintsAndFlags();
    start(21);
    ASSERT_TRUE(QFile::remove(earlier.database) && QFile::rename(copy, earlier.database));
    follow(standings);
    m_dialogs.files = {earlier.snapshotFile};
    program().window.menu.mnuLoadStream.click();
    ASSERT_TRUE(waitFor([this] { return !program().input.isPaused(); }, 60'000));
    EXPECT_FALSE(program().live.isWaiting());
    EXPECT_EQ(stintsAndFlags().join(u'\n').toStdString(), before.join(u'\n').toStdString());
    follow(rest);
    EXPECT_EQ(stintsAndFlags().join(u'\n').toStdString(), undisturbed.join(u'\n').toStdString());
}

TEST_P(SameNamesTest, aSnapshotThatKnowsLessOfTheRunIsRefused)
{
    feed::FeedSource today = feedOf(GetParam(), 21);
    start(21);
    m_dialogs.texts = {u"127.0.0.1"_qs, u"1"_qs}; // no server
    program().window.menu.mnuConnecttoTimingScoring.click();
    follow(next(today, 5));
    const Stored earlier = end();
    follow(next(today, 2));
    m_dialogs.files = {earlier.snapshotFile};
    program().window.menu.mnuLoadStream.click();
    EXPECT_TRUE(waitFor([this] { return !program().input.isPaused(); }));
    EXPECT_TRUE(isAnnounced(u"It knows less of this run"_qs));
    EXPECT_FALSE(program().live.isWaiting()) << "else the picture stands still";
    EXPECT_EQ(SessionDatabase.file(), earlier.database);
}

TEST_P(SameNamesTest, theSessionOfTheRelayIsTheLiveRun)
{
    start(21);
    follow(race(GetParam(), 21));
    const Stored today = end();
    EXPECT_TRUE(QFile::remove(today.database)); // the other copy's
    QTcpServer relay;
    relay.listen(QHostAddress::LocalHost);
    QObject::connect(&relay, &QTcpServer::newConnection, [&] {
        QTcpSocket *client = relay.nextPendingConnection();
        client->write(RelayServer::Banner + "\r\n");
        QObject::connect(client, &QTcpSocket::readyRead, [client, &today] {
            const QByteArray session = bytesOf(today.snapshotFile);
            client->write("SIZE:" + QByteArray::number(session.size()) + "\r\n" + session);
        });
    });
    start(14);
    const QString port = QString::number(relay.serverPort());
    m_dialogs.texts = {u"127.0.0.1"_qs, port};
    program().window.menu.mnuConnecttoTimingScoring.click();
    ASSERT_TRUE(waitFor([this] { return program().feed.isRelay(); }));
    follow(race(GetParam(), 14));
    const Stored former = end();

    m_dialogs.texts = {u"127.0.0.1"_qs, port};
    program().window.menu.mnuGetSession.click();
    EXPECT_TRUE(waitFor([this] { return !program().input.isPaused(); }));
    EXPECT_FALSE(program().live.isWaiting()) << "else the picture stands still";
    EXPECT_GT(SessionLogTable.count(), 50);
    EXPECT_NE(SessionDatabase.file(), former.database);
    EXPECT_EQ(rowsOf(former.database), former.rows);
}

TEST_P(SameNamesTest, connectingOrClosingWhileAnotherSessionIsLoadedCostsNothing)
{
    start(14);
    follow(race(GetParam(), 14));
    const Stored lastWeekend = end();
    start(21);
    follow(race(GetParam(), 21));
    const auto snapshot = [] {
        forgetEstimates();
        QBuffer bytes;
        bytes.open(QIODevice::WriteOnly);
        EXPECT_TRUE(SaveSessionSnapshot(bytes));
        return bytes.data();
    };
    const auto beginRestore = [&, this] {
        const auto hasEntries = [this] {
            return program().live.isWaiting() && SessionLoad::isRunning()
                && !CompetitorList.isEmpty();
        };
        m_dialogs.files = {lastWeekend.database};
        program().window.menu.mnuRestoreSession.click();
        while (program().input.isPaused() && !hasEntries())
            QCoreApplication::processEvents(); // one step at a time
        ASSERT_TRUE(hasEntries());
        program().display.UpdateDisplays();
        const TfrmMain &window = program().window;
        EXPECT_TRUE(window.txtCarsInPit->text().contains(u"RESTORED SESSION"_qs));
        EXPECT_EQ(window.imgPitStatus->text(), QString()) << "nobody takes it for the live flag";
    };
    const QByteArray today = snapshot();
    beginRestore();
    m_dialogs.texts = {u"127.0.0.1"_qs, u"1"_qs}; // no server
    program().window.menu.mnuConnecttoTimingScoring.click();
    ASSERT_TRUE(waitFor([this] { return !program().input.isPaused(); }));
    program().window.menu.mnuNew.click();
    EXPECT_TRUE(snapshot() == today);

    program().input.SessionNeedsSaving = true;
    beginRestore();
    program().endWithoutAsking();
    EXPECT_FALSE(program().input.SessionNeedsSaving);
    EXPECT_TRUE(snapshot() == today);
    EXPECT_EQ(rowsOf(lastWeekend.database), lastWeekend.rows);
}

TEST_P(SameNamesTest, aLookAtTheFinishedRaceLeavesItsSnapshot)
{
    feed::FeedSource today = feedOf(GetParam(), 14);
    start(14);
    follow(next(today, 1000));
    const Stored run = end();
    const QByteArray snapshot = bytesOf(run.snapshotFile);
    start(14);
    follow(today.state());
    EXPECT_EQ(SessionDatabase.file(), run.database);
    end();
    EXPECT_EQ(bytesOf(run.snapshotFile), snapshot);
}
