#include "Archive.h"
#include "EndSignals.h"
#include "FullDisk.h"
#include "LapLog.h"
#include "Paths.h"
#include "PitStops.h"
#include "ProgramTest.h"
#include "Registry.h"
#include "SessionFlags.h"
#include "StringGrid.h"
#include "StruckLaps.h"
#include "WindowKinds.h"

#include <QDir>
#include <QFileInfo>
#include <QListWidget>
#include <QProcess>
#include <QTemporaryDir>

#include <csignal>
#include <set>

/// The program from its start to its end, without a timing server.
class ProgramLifeTest : public ProgramTest
{
protected:
    void SetUp() override
    {
        ProgramTest::SetUp();
        CloseSessionDatabase(); // the program opens its own
        SettingsFile settings(DataFolder + u"velorin.ini"_qs);
        settings.setText(u"Primary"_qs, u"Addr"_qs, u"127.0.0.1"_qs);
        settings.setText(u"Primary"_qs, u"Port"_qs, u"9"_qs);
        settings.update();
    }
    void start() ///< anew, after a crash
    {
        m_program.reset();
        CloseSessionDatabase();
        ResetModel();
        DatabaseFolder = LogFolder = DataFolder;
        program().show();
    }
    void race()
    {
        InputBuffer.append("$B,7,\"Race\"\r\n$A,\"12\",\"12\",5,\"Ann\",\"Ash\",\"SUI\",1\r\n"
                           "$F,50,\"00:30:00\",\"10:05:00\",\"00:05:00\",\"Green \"\r\n");
        decodeInput();
    }

    ScriptedDialogs m_dialogs;
};

TEST_F(ProgramLifeTest, endsWhenTheUserAgreesAndKeepsTheSession)
{
    program().show();
    TfrmMain &window = program().window;
    EXPECT_TRUE(program().feed.isRunning());
    EXPECT_TRUE(program().logs.log.isOpen());
    race();
    EXPECT_TRUE(program().input.SessionNeedsSaving);

    m_dialogs.answers = {Answer::No};
    EXPECT_FALSE(window.close());
    EXPECT_TRUE(program().feed.isRunning());
    m_dialogs.answers = {Answer::Yes, Answer::No};
    EXPECT_TRUE(window.close());
    EXPECT_EQ(m_dialogs.asked,
              QStringList({u"Close Velorin?"_qs, u"Close Velorin?"_qs,
                           u"Save settings and windows for the next start?"_qs}));
    QEvent activation(QEvent::WindowActivate); // as after each of the questions
    QCoreApplication::sendEvent(&window, &activation);
    EXPECT_FALSE(program().feed.isRunning());
    EXPECT_FALSE(SessionDatabase.isOpen());
    EXPECT_FALSE(SettingsFile(DataFolder + u"velorin.ini"_qs).hasSection(u"frmMain"_qs));
    QThreadPool::globalInstance()->waitForDone();
    EXPECT_GT(QFileInfo(DataFolder + u"Race_Race.bin"_qs).size(), 0);
}

TEST_F(ProgramLifeTest, endsInOrderAtLogOut)
{
    onEndSignal(&program().window, [this] { program().endWithoutAsking(); });
    program().show();
    race();
    const auto settings = [] {
        QFile file(DataFolder + u"velorin.ini"_qs);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    const QByteArray before = settings();
    std::raise(SIGTERM);
    EXPECT_TRUE(waitFor([] { return !SessionDatabase.isOpen(); }));
    for (const int number : {SIGTERM, SIGHUP, SIGINT})
        std::signal(number, SIG_DFL);
    EXPECT_EQ(m_dialogs.asked, QStringList());
    EXPECT_EQ(settings(), before);
    QThreadPool::globalInstance()->waitForDone();
    EXPECT_GT(QFileInfo(DataFolder + u"Race_Race.bin"_qs).size(), 0);
}

TEST_F(ProgramLifeTest, asksNothingWhenASessionManagerLogsOut)
{
    onEndSignal(&program().window, [this] { program().endWithoutAsking(); });
    program().show();
    race();
    QEvent quit(QEvent::Quit);
    QCoreApplication::sendEvent(QCoreApplication::instance(), &quit);
    EXPECT_FALSE(SessionDatabase.isOpen());
    EXPECT_EQ(m_dialogs.asked, QStringList());
    QThreadPool::globalInstance()->waitForDone();
    EXPECT_GT(QFileInfo(DataFolder + u"Race_Race.bin"_qs).size(), 0);
}

TEST(ForcedExitTest, theProgramOutlivesADrawingThatNobodyTakes)
{
    const ForcedExit screenIsGone([] {});
    std::raise(SIGPIPE);
}

TEST_F(ProgramLifeTest, tellsAtTheEndWhatItCouldNotSave)
{
    program().show();
    race();
    DatabaseFolder = DataFolder + u"gone/"_qs;
    const QString settings = DataFolder + u"velorin.ini"_qs;
    ASSERT_TRUE(QFile::remove(settings) && QDir().mkdir(settings));
    m_dialogs.answers = {Answer::Yes, Answer::Yes};
    EXPECT_TRUE(program().window.close());
    ASSERT_EQ(m_dialogs.asked.size(), 3);
    EXPECT_TRUE(m_dialogs.asked.last().contains(u"Settings NOT saved"));
    EXPECT_TRUE(m_dialogs.asked.last().contains(u"Session NOT saved"));
}

TEST_F(ProgramLifeTest, aFullDiskIsToldBeforeTheProgramCloses)
{
    program().show();
    race();
    TfrmMain &window = program().window;
    const QString database = SessionDatabase.file();
    {
        const FullDisk full(0);
        InputBuffer.append("$G,1,\"12\",1,\"00:01:02.000\"\r\n");
        decodeInput();
        program().logs.log.writeLine(u"a line"_qs);
        m_dialogs.answers = {Answer::Yes, Answer::Cancel};
        EXPECT_FALSE(window.close());
    }
    m_dialogs.answers = {Answer::Yes, Answer::Ok, Answer::No}; // there is room again
    EXPECT_TRUE(window.close());
    const QStringList told = m_dialogs.asked.filter(u"NOT written yet"_qs);
    ASSERT_EQ(told.size(), 2);
    EXPECT_TRUE(told.first().contains(program().logs.log.fileName()));
    EXPECT_TRUE(told.first().contains(database));
}

TEST_F(ProgramLifeTest, closesOnAFullDiskWhenTheUserInsists)
{
    program().show();
    race();
    const FullDisk full(0);
    program().logs.log.writeLine(u"a line"_qs);
    m_dialogs.answers = {Answer::Yes, Answer::Ignore, Answer::No};
    EXPECT_TRUE(program().window.close());
}

TEST_F(ProgramLifeTest, aRestartInMidRaceTellsThatEarlierLapsAreStored)
{
    const QByteArray run = "$B,7,\"Race\"\r\n$E,\"TRACKNAME\",\"Ring\"\r\n"
                           "$F,9999,\"00:00:00\",\"10:05:00\",\"00:05:00\",\"Green \"\r\n";
    const QByteArray lap = "$J,\"8\",\"00:01:01.000\",\"00:0%1:02.000\"\r\n"
                           "$G,1,\"8\",%1,\"00:0%1:02.000\"\r\n";
    for (const int first : {1, 5}) {
        start();
        InputBuffer.append(run);
        for (int number = first; number < first + 4; ++number)
            InputBuffer.append(QByteArray(lap).replace("%1", QByteArray::number(number)));
        decodeInput();
        EXPECT_EQ(isAnnounced(u"Earlier laps of this run are stored"_qs), first == 5);
    }
}

TEST_F(ProgramLifeTest, aRunThatBeganOnAFullDiskIsStoredOnceThereIsRoom)
{
    const auto run = [](const char *number) {
        return QByteArray("$B,%1,\"Race %1\"\r\n$E,\"TRACKNAME\",\"Ring\"\r\n"
                          "$F,9999,\"00:00:00\",\"10:05:00\",\"00:05:00\",\"Green \"\r\n"
                          "$J,\"8\",\"00:01:01.000\",\"00:01:02.000\"\r\n"
                          "$G,1,\"8\",1,\"00:01:02.000\"\r\n")
            .replace("%1", number);
    };
    const auto isTold = [this] {
        program().display.UpdateDisplays();
        return program().window.txtCarsInPit->text().contains(u"DATABASE NOT WRITTEN");
    };
    {
        const FullDisk full(0);
        program().show();
        InputBuffer.append(run("1"));
        decodeInput();
        EXPECT_TRUE(isTold());
        InputBuffer.append(run("2"));
        decodeInput();
        EXPECT_TRUE(waitFor([this] { return m_dialogs.asked.size() > 0; }));
        program().stored.completeDatabase();
        EXPECT_TRUE(isTold());
        EXPECT_FALSE(SessionDatabase.isOpen());
    }
    setClockForTests(now() + 5 / SecondsPerDay);
    EXPECT_TRUE(waitFor([&] { return !isTold(); }));
    EXPECT_EQ(QFileInfo(SessionDatabase.file()).fileName(), u"Race 2_RMON.abs"_qs);
    EXPECT_EQ(announcements().filter(u"Race 1_RMON.abs is not complete"_qs).size(), 1);
    for (const Table *table : {&SessionLogTable, &SessionTable})
        EXPECT_GT(table->find({{"Number", u"8"}, {"Laps", 1}, {"LapTime", 61000}}), 0);
    EXPECT_GT(FlagTimesTable.count(), 0);
    QCoreApplication::processEvents();
    EXPECT_EQ(m_dialogs.asked.size(), 1) << m_dialogs.asked.join(u'\n').toStdString();
}

TEST_F(ProgramLifeTest, whatAFullDiskHasRefusedFollows)
{
    const QByteArray run = "$B,7,\"Race\"\r\n$E,\"TRACKNAME\",\"Ring\"\r\n"
                           "$F,50,\"00:30:00\",\"10:05:00\",\"00:05:00\",\"Green \"\r\n";
    const QByteArray car = "$A,\"12\",\"12\",5,\"Ann\",\"Ash\",\"SUI\",1\r\n"
                           "$J,\"12\",\"00:01:01.000\",\"00:01:02.000\"\r\n"
                           "$G,1,\"12\",1,\"00:01:02.000\"\r\n";
    for (const bool hasOwnFile : {true, false}) {
        program().show();
        InputBuffer.append(hasOwnFile ? run : QByteArray());
        decodeInput();
        {
            const FullDisk full(0);
            InputBuffer.append(hasOwnFile ? car : run + car);
            decodeInput();
            EXPECT_EQ(program().stored.unwrittenDatabase(), SessionDatabase.file());
        }
        InputBuffer.append(run); // there is room, but the next try comes later
        decodeInput();
        EXPECT_EQ(QFileInfo(SessionDatabase.file()).fileName(), u"Race_RMON.abs"_qs);
        setClockForTests(now() + 5 / SecondsPerDay);
        program().stored.completeDatabase();
        EXPECT_TRUE(waitFor([this] { return program().stored.unwrittenDatabase().isEmpty(); }));
        for (const Table *table : {&CompetitorsTable, &SessionTable, &SessionLogTable})
            EXPECT_GT(table->find({{"Number", u"12"}}), 0) << table->schema().name;

        m_program.reset();
        const QString file = SessionDatabase.file();
        CloseSessionDatabase();
        QFile::remove(file);
        ResetModel();
        setClockForTests();
        DatabaseFolder = LogFolder = DataFolder;
    }
}

TEST_F(ProgramLifeTest, aRunThatEndedOnAFullDiskIsCompletedBeforeTheNext)
{
    const QByteArray next = "$B,8,\"Race 2\"\r\n",
                     ofOtherServer = "$R\xA6N\xA6"
                                     "8\xA6RAC2\xA6"
                                     "Event\xA6"
                                     "Ev\xA6Race 2\xA6R\xA6"
                                     "684D4A00\r\n";
    for (const auto &[isCleared, run] :
         {std::pair(false, next), {true, next}, {false, ofOtherServer}}) {
        start();
        race();
        const QString file = SessionDatabase.file();
        {
            const FullDisk full(0);
            InputBuffer.append("$J,\"12\",\"00:01:01.000\",\"00:01:02.000\"\r\n"
                               "$G,1,\"12\",1,\"00:01:02.000\"\r\n");
            decodeInput();
        }
        if (isCleared) // before the next try
            program().session.ClearData();
        program().input.serverChanged();
        InputBuffer.append(run);
        decodeInput();
        EXPECT_EQ(examineDatabase(file).laps, 1) << isCleared << run.data();
        EXPECT_FALSE(isAnnounced(u"is not complete"_qs));
        m_program.reset();
        CloseSessionDatabase();
        EXPECT_TRUE(QFile::remove(file));
    }
}

/// The feed may tell the run's name late, and a fast replay has told nearly all of it by then.
TEST_F(ProgramLifeTest, resultsGoOnInTheRunsOwnFile)
{
    const QByteArray heartbeat = "$F,50,\"00:30:00\",\"10:05:00\",\"00:05:00\",\"Green \"\r\n";
    program().show();
    InputBuffer.append(heartbeat
                       + "$A,\"12\",\"12\",5,\"Ann\",\"Ash\",\"SUI\",1\r\n"
                         "$G,1,\"12\",1,\"00:01:02.000\"\r\n");
    decodeInput();
    const QString first = SessionDatabase.file();
    setClockForTests(now() + 5 / SecondsPerDay);
    InputBuffer.append(heartbeat);
    decodeInput();
    EXPECT_NE(SessionDatabase.file(), first);
    InputBuffer.append("$C,6,\"GT\"\r\n$A,\"12\",\"12\",5,\"Ann\",\"Ash\",\"SUI\",6\r\n");
    decodeInput();
    EXPECT_GT(SessionTable.find({{"Number", u"12"}, {"Class", u"GT"}}), 0);
}

TEST_F(ProgramLifeTest, aDeletedDatabaseIsWrittenAnew)
{
    DatabaseFolder = DataFolder + u"Databases/"_qs;
    ASSERT_TRUE(QDir().mkdir(DatabaseFolder));
    program().show();
    race();
    InputBuffer.append("$J,\"12\",\"00:01:01.000\",\"00:01:02.000\"\r\n"
                       "$G,1,\"12\",1,\"00:01:02.000\"\r\n");
    decodeInput();
    const QString file = SessionDatabase.file();
    // The file's log may still be written.
    ASSERT_TRUE(waitFor([] { return QDir(DatabaseFolder).removeRecursively(); }));
    program().stored.completeDatabase();
    EXPECT_TRUE(waitFor([this] { return program().stored.unwrittenDatabase().isEmpty(); }));
    EXPECT_TRUE(isAnnounced(u"was deleted"_qs));
    CloseSessionDatabase();
    const StoredRun stored = examineDatabase(file);
    ASSERT_TRUE(stored.run);
    EXPECT_EQ(stored.run->event, u"Race"_qs);
    EXPECT_EQ(stored.laps, 1);
}

TEST_F(ProgramLifeTest, whatTheUserMarksIsInTheFileWhileTheFeedIsSilent)
{
    program().show();
    InputBuffer.append("$B,7,\"Race\"\r\n$G,1,\"8\",1,\"00:01:02.000\"\r\n"
                       "$F,9999,\"00:00:00\",\"10:05:00\",\"00:05:00\",\"Green \"\r\n"
                       "$G,1,\"8\",2,\"00:02:03.000\"\r\n");
    decodeInput();
    TCompetitorInfo &car = CompetitorList[0];
    car.PitStopList.append().Lap = 1;
    dropPitStop(car, 1);
    StrikeLap(car, 2, Strike::AsTowed);
    Database file;
    file.openForReading(SessionDatabase.file());
    for (const auto &[log, status] :
         {std::pair{u"SectionLog"_qs, DeletedStop}, {u"SessionLog"_qs, StruckAsTowed}})
        EXPECT_TRUE(file.query(u"SELECT 1 FROM %1 WHERE Status = ?"_qs.arg(log), {status}).next())
            << log.toStdString();
}

TEST_F(ProgramLifeTest, joinsTheRunsFileOnceAnotherProgramLeavesIt)
{
    const auto lap = [](int number) {
        return QByteArray("$B,7,\"Race\"\r\n$E,\"TRACKNAME\",\"Ring\"\r\n"
                          "$F,9999,\"00:00:00\",\"10:05:00\",\"00:05:00\",\"Green \"\r\n"
                          "$J,\"8\",\"00:01:01.000\",\"00:0%1:02.000\"\r\n"
                          "$G,1,\"8\",%1,\"00:0%1:02.000\"\r\n")
            .replace("%1", QByteArray::number(number));
    };
    program().show();
    InputBuffer.append(lap(1));
    decodeInput();
    const QString file = SessionDatabase.file();
    m_program.reset();
    CloseSessionDatabase();
    ResetModel();
    DatabaseFolder = LogFolder = DataFolder;

    QProcess editor;
    editor.start(u"sqlite3"_qs, {file});
    editor.write("BEGIN IMMEDIATE;\nSELECT 'ready';\n");
    ASSERT_TRUE(editor.waitForReadyRead());
    program().show();
    InputBuffer.append(lap(2));
    decodeInput();
    EXPECT_NE(SessionDatabase.file(), file);
    EXPECT_EQ(program().stored.unwrittenDatabase(), file);

    editor.write("COMMIT;\n.quit\n");
    ASSERT_TRUE(editor.waitForFinished());
    setClockForTests(now() + 5 / SecondsPerDay);
    program().stored.completeDatabase();
    EXPECT_TRUE(waitFor([this] { return !program().input.isJoining(); }));
    EXPECT_EQ(SessionDatabase.file(), file);
    EXPECT_EQ(program().stored.unwrittenDatabase(), QString());
    EXPECT_EQ(SessionLogTable.count(), 2);
}

TEST_F(ProgramLifeTest, theRunKeepsItsNameWhenItsFileIsDamaged)
{
    QFile damaged(DataFolder + u"Race_RMON.abs"_qs);
    ASSERT_TRUE(damaged.open(QIODevice::WriteOnly) && damaged.write(QByteArray(9000, 'x')));
    damaged.close();
    program().show();
    InputBuffer.append("$B,7,\"Race\"\r\n$E,\"TRACKNAME\",\"Ring\"\r\n");
    decodeInput();
    EXPECT_TRUE(QFileInfo(SessionDatabase.file()).fileName().startsWith(u"Race_RMON_"));
    EXPECT_TRUE(isAnnounced(damaged.fileName() + u" can't be read"_qs));
    EXPECT_GT(SessionInfoTable.find({{"EventName", u"Ring"}, {"RunName", u"Race"}, {"RunNr", 7}}),
              0);
}

TEST_F(ProgramLifeTest, aRunHasItsFileAlsoWhenNoTrackIsTold)
{
    program().show();
    InputBuffer.append("$B,7,\"Race\"\r\n$G,1,\"7\",1,\"00:01:00.000\"\r\n");
    decodeInput();
    EXPECT_EQ(QFileInfo(SessionDatabase.file()).fileName(), u"Race_RMON.abs"_qs);
}

TEST_F(ProgramLifeTest, aRunThatIsNamedLateHasItsNameOnItsFile)
{
    program().show();
    InputBuffer.append("$G,1,\"7\",1,\"00:01:00.000\"\r\n");
    decodeInput();
    EXPECT_FALSE(QFileInfo::exists(DataFolder + u"_RMON.abs"_qs)) << "the name may come yet";
    setClockForTests(now() + 5 / SecondsPerDay);
    InputBuffer.append("$F,9999,\"00:00:00\",\"10:05:00\",\"00:05:00\",\"Green \"\r\n");
    decodeInput();
    EXPECT_TRUE(QFileInfo::exists(DataFolder + u"_RMON.abs"_qs));
    InputBuffer.append("$B,7,\"Race\"\r\n");
    decodeInput();
    EXPECT_EQ(QFileInfo(SessionDatabase.file()).fileName(), u"Race_RMON.abs"_qs);
    EXPECT_EQ(SessionLogTable.count(), 1);
    EXPECT_FALSE(QFileInfo::exists(DataFolder + u"_RMON.abs"_qs));
}

TEST_F(ProgramLifeTest, aRunWithABlankNameHasOneFile)
{
    program().show();
    for (int burst = 0; burst < 3; ++burst) {
        InputBuffer.append("$B,7,\" \"\r\n$G,1,\"7\",1,\"00:01:00.000\"\r\n");
        decodeInput();
    }
    EXPECT_EQ(QFileInfo(SessionDatabase.file()).fileName(), u"_RMON.abs"_qs);
}

TEST_F(ProgramLifeTest, goesOnInTheFileOfTheRunAfterACrash)
{
    const QByteArray run = "$B,7,\"Race [GT]\"\r\n$E,\"TRACKNAME\",\"Ring\"\r\n";
    const QByteArray green = "$F,9999,\"00:00:00\",\"10:05:00\",\"00:05:00\",\"Green \"\r\n";
    const QByteArray retired = "$G,2,\"8\",2,\"00:02:02.000\"\r\n";
    const QByteArray results = retired + "$G,1,\"7\",5,\"00:05:00.000\"\r\n";
    // The second time the results come before the run has a name, the third time it is over.
    for (const QByteArray &lines : QByteArrayList{
             run + green + "$J,\"8\",\"00:01:01.000\",\"00:02:02.000\"\r\n" + retired,
             green + retired
                 + "$J,\"7\",\"00:01:00.000\",\"00:05:00.000\"\r\n$G,1,\"7\",5,\"00:05:00.000\"\r\n"
                 + run,
             QByteArray(run).replace("$B,7", "$B,95") + results}) {
        for (const bool isSlow : {false, true}) {
            start();
            for (const QByteArray &part : isSlow ? lines.split('\n') : QByteArrayList{lines}) {
                InputBuffer.append(part + '\n');
                decodeInput();
            }
        }
    }
    for (const Table *table : {&SessionLogTable, &SessionTable}) {
        EXPECT_EQ(table->count(), 2);
        EXPECT_GT(table->find({{"Number", u"8"}, {"Laps", 2}, {"LapTime", 61000}}), 0);
        EXPECT_GT(table->find({{"Number", u"7"}, {"Laps", 5}, {"LapTime", 60000}}), 0);
    }
}

TEST_F(ProgramLifeTest, aRestartInMidRunBringsTheLayoutThatTheUserHasChosen)
{
    const QByteArray heartbeat = "$F,9999,\"01:55:00\",\"10:05:00\",\"00:05:00\",\"Green \"\r\n";
    const struct
    {
        const char *run;
        MenuItem MainMenu::*layout;
        QString type;
    } cases[] = {{"Saturday 2 Hour", &MainMenu::mnuRaceRoad, u"R"_qs},
                 {"Grid 1", &MainMenu::mnuQualifyingRoad, u"Q"_qs}};
    for (const auto &[run, layout, type] : cases) {
        for (const bool isRestarted : {false, true}) {
            SCOPED_TRACE(run + std::to_string(isRestarted));
            start();
            InputBuffer.append(QByteArray("$B,7,\"") + run + "\"\r\n$E,\"TRACKNAME\",\"Ring\"\r\n"
                               + heartbeat + "$G,1,\"8\",2,\"00:02:02.000\"\r\n");
            decodeInput();
            MenuItem &item = program().window.menu.*layout;
            if (!isRestarted) // the run's file will know it
                item.click();
            InputBuffer.append(heartbeat);
            decodeInput();
            EXPECT_TRUE(item.isChecked());
            EXPECT_EQ(SessionRecord.RunType, type);
        }
    }
}

TEST_F(ProgramLifeTest, aRestartBeforeTheStartKeepsTheTrackThatIsToldOnce)
{
    const QByteArray venue = "$E,\"TRACKNAME\",\"Ring\"\r\n"
                             "$F,9999,\"00:10:00\",\"09:55:00\",\"00:00:00\",\"      \"\r\n";
    const QByteArray track = "$T,\"Ring\",\"R\",2.5,2,\"S01\",\"SF\",\"T1\",79200,"
                             "\"S02\",\"T1\",\"SF\",79200\r\n";
    const QByteArray practice =
        "$B,6,\"Practice\"\r\n" + venue + "$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",1\r\n";
    const QByteArray race = "$B,7,\"Race\"\r\n" + venue + "$G,1,\"7\",0,\"00:59:59.999\"\r\n";
    for (const QByteArray &run : {practice, race}) {
        for (const QByteArray &lines : {run + track, run}) {
            start();
            InputBuffer.append(lines);
            decodeInput();
        }
        EXPECT_GE(GetSectionIndex(u"S02"_qs), 0) << run.constData();
        EXPECT_GT(SectionInfoTable.find({{"Name", u"S02"}}), 0) << run.constData();
    }
}

TEST_F(ProgramLifeTest, findsTheFileOfAFinishedRunWhenTheResultsComeLast)
{
    const QByteArray run = "$B,7,\"Race\"\r\n$E,\"TRACKNAME\",\"Ring\"\r\n";
    const QByteArray lap = "$J,\"7\",\"00:01:00.000\",\"00:05:00.000\"\r\n"
                           "$G,1,\"7\",5,\"00:05:00.000\"\r\n";
    // The second time the program was closed in mid-race.
    for (const QByteArrayList &results : QList<QByteArrayList>{
             {"$G,1,\"7\",5,\"00:05:00.000\"\r\n"},
             {"$G,1,\"7\",29,\"00:30:00.000\"\r\n", "$H,1,\"7\",5,\"00:01:00.000\"\r\n"}}) {
        start();
        InputBuffer.append(run + "$F,9999,\"00:00:00\",\"10:05:00\",\"00:05:00\",\"Green \"\r\n"
                           + lap);
        decodeInput();
        const QString file = SessionDatabase.file();
        start();
        InputBuffer.append(run + "$F,0,\"00:00:00\",\"20:05:00\",\"00:30:00\",\"Finish\"\r\n");
        decodeInput();
        for (const QByteArray &burst : results) {
            InputBuffer.append(burst);
            decodeInput();
        }
        EXPECT_EQ(SessionDatabase.file(), file) << results.join().constData();
        CloseSessionDatabase();
        EXPECT_TRUE(QFile::remove(file));
    }
}

TEST_F(ProgramLifeTest, aTabOfAnotherWindowClosesAlone)
{
    program().show();
    TfrmMain &window = program().window;
    Form *flags = windowFor(u"frmFlagTimes"_qs);
    const auto answerWith = [&](Answer answer) {
        flags->dockInto(*window.pgMaster);
        flags->bringUp();
        m_dialogs.answers = {answer, Answer::No};
        const bool closed = window.close();
        return std::pair(closed, flags->isDocked());
    };
    EXPECT_EQ(answerWith(Answer::Cancel), std::pair(false, true));
    EXPECT_EQ(answerWith(Answer::Yes), std::pair(false, false));
    EXPECT_FALSE(flags->isVisible());
    EXPECT_TRUE(answerWith(Answer::All).first);
}

TEST_F(ProgramLifeTest, aNewRunBeginsWithAnEmptySessionInItsOwnDatabase)
{
    program().show();
    race();
    InputBuffer.append("$C,1,\"GT\"\r\n$E,\"TRACKNAME\",\"Ring\"\r\n");
    decodeInput();
    EXPECT_EQ(QFileInfo(SessionDatabase.file()).fileName(), u"Race_RMON.abs"_qs);
    EXPECT_EQ(CompetitorList.size(), 1);

    InputBuffer.append("$B,95,\"Race\"\r\n$B,8,\"Practice 2\"\r\n$E,\"TRACKNAME\",\"Ring\"\r\n");
    decodeInput();
    EXPECT_EQ(CompetitorList.size(), 0);
    EXPECT_EQ(QFileInfo(SessionDatabase.file()).fileName(), u"Practice 2_RMON.abs"_qs);
    EXPECT_TRUE(QFileInfo(program().logs.log.fileName()).fileName().startsWith(u"Practice 2("));
    const QString announced = u"Clear Data - New Session found. "_qs;
    EXPECT_EQ(program().window.lstAnnouncements->findItems(announced, Qt::MatchStartsWith).size(),
              1);
}

TEST_F(ProgramLifeTest, theNextStartShowsTheTabThatWasChosen)
{
    for (const int tab : {1, 0}) {
        program().show();
        windowFor(u"frmFlagTimes"_qs)->dockInto(*program().window.pgMain);
        openNumbered(*windowKind(u"mnuScoreboard"_qs))->dockInto(*program().window.pgMain);
        program().window.pgMain->setCurrentIndex(tab);
        program().settings.saveProgramSettings();
        m_program.reset();
        program().show();
        EXPECT_EQ(program().window.pgMain->currentIndex(), tab);
        m_program.reset();
    }
}

TEST_F(ProgramLifeTest, theNextStartHasTheOptionsThatWereSaved)
{
    program().show();
    EXPECT_TRUE(SessionRecord.CombineQualifying);
    program().window.menu.mnuCombineQ.click();
    program().window.menu.mnuDisableDocking.click();
    program().settings.saveProgramSettings();
    SettingsFile settings(MainSettingsFile());
    settings.setText(u"TimeGear"_qs, u"SessionFilter"_qs, u"R*"_qs);
    ASSERT_TRUE(settings.update());
    m_program.reset();

    program().show();
    EXPECT_FALSE(SessionRecord.CombineQualifying);
    EXPECT_TRUE(program().window.menu.mnuDisableDocking.isChecked()); // at every start
    EXPECT_EQ(SessionFilter, u"R*"_qs);
}

TEST_F(ProgramLifeTest, theCarPaletteHasManyColors)
{
    program().show();
    EXPECT_EQ(std::set(Palette.begin(), Palette.end()).size(), 99U);
}

TEST_F(ProgramLifeTest, aStartPutsTheLastDatabaseAside)
{
    program().show();
    race();
    m_program.reset();
    CloseSessionDatabase();

    program().show();
    const QString cars = u"SELECT * FROM Competitors"_qs;
    EXPECT_FALSE(SessionDatabase.query(cars).next());
    Database last;
    ASSERT_TRUE(last.open(DatabaseFolder + u"lastdatabase.abs"_qs));
    EXPECT_TRUE(last.query(cars).next());
}

TEST_F(ProgramLifeTest, otherSettingsBringTheirWindowsAndLeaveTheRaceAlone)
{
    program().show();
    race();
    const QString database = SessionDatabase.file();
    const auto raceGoesOn = [&] {
        EXPECT_EQ(SessionDatabase.file(), database);
        EXPECT_TRUE(SessionDatabase.query(u"SELECT * FROM Competitors"_qs).next());
        EXPECT_EQ(SessionRecord.RunType, u"R"_qs);
        EXPECT_EQ(SessionRecord.TimeUnitFactor, 1);
        EXPECT_EQ(LogFolder, folderPath(DataFolder + u"Logfiles"_qs));
    };
    QTemporaryDir elsewhere;
    SettingsFile other(elsewhere.filePath(u"other.txt"_qs));
    other.setText(u"Team"_qs, u"TeamCars"_qs, u"12"_qs);
    other.setText(u"Log"_qs, u"Path"_qs, u"Q:\\Logs\\"_qs);
    other.setBoolean(u"frmMain"_qs, u"mnuRaceRoad"_qs, false);
    other.setBoolean(u"frmFlagTimes"_qs, u"Visible"_qs, true);
    ASSERT_TRUE(other.update());
    m_dialogs.files = {other.path()};
    program().window.menu.mnuLoadSettings.click();
    EXPECT_EQ(TeamCarList, u"12"_qs);
    EXPECT_TRUE(windowFor(u"frmFlagTimes"_qs)->isVisible());
    raceGoesOn();

    TTimeGear &decoder = program().TimeGearDecoder;
    const char *const tenths = decoder.InputFilters[TTimeGear::TenthsOfMilliseconds].caption;
    other.setBoolean(u"TimeGear"_qs, QLatin1String(tenths), true);
    other.setInteger(u"TimeGear"_qs, u"MissCountThreshold"_qs, 77);
    other.setBoolean(u"frmMain"_qs, u"mnuPracticeRoad"_qs, true);
    other.setBoolean(u"frmFlagTimes"_qs, u"Visible"_qs, false);
    other.setInteger(u"Application"_qs, u"Graphs"_qs, 0); // windows were saved in it
    ASSERT_TRUE(other.update());
    const QString archive = elsewhere.filePath(u"settings.zip"_qs);
    ASSERT_TRUE(createArchive(archive, {{other.path(), u"velorin.ini"_qs}}));
    m_dialogs.files = {archive};
    program().window.menu.mnuImportSettings.click();
    EXPECT_EQ(decoder.MissCountThreshold, 77);
    EXPECT_TRUE(windowFor(u"frmFlagTimes"_qs)->isVisible())
        << "the question for them was cancelled";
    raceGoesOn();
}

TEST_F(ProgramLifeTest, storedSectionColumnsWaitForTheirTrack)
{
    const auto joinRace = [this]() -> TStringGrid & {
        program().show();
        InputBuffer.append("$B,1,\"Race\"\r\n");
        decodeInput();
        InputBuffer.append(R"($T,"Park","R","2.0",2,"S1","T1","T2",63360,"S2","T2","T1",63360)"
                           "\r\n");
        decodeInput();
        return *program().window.sections.sgdLiveSections;
    };
    TStringGrid &before = joinRace();
    ASSERT_GT(before.columnTitled(u"S2"_qs), 0);
    before.setColumnWidth(before.columnTitled(u"S2"_qs), 150);
    program().settings.saveProgramSettings();
    m_program.reset();
    ResetModel();

    const TStringGrid &after = joinRace();
    EXPECT_EQ(after.columnWidth(after.columnTitled(u"S2"_qs)), 150);
}
