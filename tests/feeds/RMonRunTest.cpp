#include "ClearSession.h"
#include "FeedTest.h"
#include "Numbers.h"
#include "Registry.h"
#include "RunDescription.h"
#include "SessionLoad.h"
#include "Vocabulary.h"

using RMonRun = FeedTest;

TEST(RunDescription, readsTypeAndNumberFromFreeText)
{
    struct
    {
        QString text;
        QString type;
        int number;
    } const cases[] = {
        {u"Practice 2"_qs, u"Practice"_qs, 2},
        {u"Qualifying"_qs, u"Qualifying"_qs, 1},
        {u"Race"_qs, u"Race"_qs, 1},
        {u"Warm-Up 3"_qs, u"Warmup"_qs, 3},
        {u"Friday Q2"_qs, u"Qualifying"_qs, 2},
        {u"Heat 2 StartRank"_qs, u"Race"_qs, 1},
        {u"Lap Recon"_qs, u"Unknown"_qs, 1},
        {u"Recon Lap"_qs, u"Test"_qs, 1},
        {u"gt race 2 of 3"_qs, u"Race"_qs, 2},
        {u"Race Practice 2"_qs, u"Practice"_qs, 2},
        {u"Qualifying Race 1"_qs, u"Race"_qs, 1},
        {u"Grid for practice"_qs, u"Practice"_qs, 1},
        {u"Session 12"_qs, u"Test"_qs, 12},
        {u" "_qs, u"Unknown"_qs, 1},
    };
    for (const auto &c : cases) {
        const RunDescription run(c.text);
        EXPECT_EQ(run.type, c.type) << c.text.toStdString();
        EXPECT_EQ(run.number, c.number) << c.text.toStdString();
    }
}

TEST_F(RMonRun, offersTheRankingOfARaceWhereTheNameTellsNone)
{
    struct
    {
        QByteArray name;
        QByteArray toGo;
        bool isOffered;
    } const cases[] = {{"Saturday 8 Hour", R"(9999,"08:00:00")", true},
                       {"14hr Enduro", R"(120,"00:00:00")", true},
                       {"Grand Prix", R"(9999,"02:00:00")", true},
                       {"Sunday Race", R"(9999,"08:00:00")", false},
                       {"Test Day", R"(9999,"08:00:00")", false},
                       {"Group 7", R"(9999,"00:00:00")", false}};
    QByteArray number = "0";
    for (const auto &[name, toGo, isOffered] : cases) {
        SCOPED_TRACE(name.toStdString());
        QStringList announced;
        host().announce = [&](const QString &text) { announced += text; };
        ++number[0];
        const QByteArray heartbeat = "$F," + toGo + R"(,"12:00:0)" + number + R"(","00:00:01",)";
        feed({"$B," + number + ",\"" + name + '"', heartbeat + "Yellow", heartbeat + "Green"});
        EXPECT_EQ(announced.filter(u"Lap Rank"_qs).size(), int(isOffered));
    }
}

TEST_F(RMonRun, tellsThatAPracticeIsRankedAsTheRaceBefore)
{
    m_rmonitor.InputFilters[TRMON::LapRank].checked = true;
    QStringList announced;
    host().announce = [&](const QString &text) { announced += text; };
    for (const QByteArray run :
         {"1,\"Saturday 8 Hour\"", "2,\"Sunday Race\"", "3,\"Practice 2\""}) {
        EXPECT_TRUE(announced.filter(u"Lap Rank"_qs).isEmpty()) << "before " << run.toStdString();
        feed({"$B," + run, R"($F,9999,"00:00:00","12:00:01","00:00:01","Green")",
              R"($F,9999,"00:00:00","12:00:02","00:00:02","Green")"});
    }
    EXPECT_EQ(announced.filter(u"\"Practice 2\" is ranked as a race"_qs).size(), 1);
}

TEST_F(RMonRun, staysARaceInItsFileWhenTheUserSaysSo)
{
    const auto rankByLaps = [this](bool isRace) {
        m_rmonitor.InputFilters[TRMON::LapRank].checked = isRace;
        m_rmonitor.ToggleFilters(TRMON::LapRank);
    };
    const auto storedType = [] { return rows(u"SELECT RunType FROM SessionInfo"_qs); };
    decode("$B,1,\"Saturday 8 Hour\"");
    EXPECT_EQ(storedType(), u"T"_qs);
    rankByLaps(true);
    EXPECT_EQ(storedType(), u"R"_qs);
    decode("$B,2,\"Sunday 8 Hour\"");
    EXPECT_EQ(storedType(), u"R"_qs);
    rankByLaps(false);
    EXPECT_EQ(storedType(), u"T"_qs);
    decode("$B,3,\"Heat 2 StartRank\"");
    EXPECT_EQ(storedType(), u"R"_qs);
}

TEST_F(RMonRun, staysTheRaceThatItIsForTheUserWhenTheProgramIsStartedAgain)
{
    const auto start = [](const QString &file) {
        ResetModel();
        DatabaseFolder = DataFolder;
        ASSERT_TRUE(OpenSessionDatabase(file, true));
    };
    const std::initializer_list<QByteArray> told = {
        R"($B,1,"Saturday 8 Hour")", R"($F,9999,"07:58:00","12:02:00","00:02:00","Green")",
        R"($G,1,"7",1,"00:01:40")"};
    start(u"race.abs"_qs);
    feed(told);
    m_rmonitor.InputFilters[TRMON::LapRank].checked = true;
    m_rmonitor.ToggleFilters(TRMON::LapRank);
    feed({R"($G,1,"7",2,"00:03:20")"});

    start(StartUpDatabase());
    m_rmonitor.InputFilters[TRMON::LapRank].checked = false; // nobody has saved the settings
    m_rmonitor.followFeed();
    feed(told);
    ASSERT_TRUE(m_pass.canJoinRun());
    m_pass.joinRun(u"race.abs"_qs);
    while (m_pass.joinStep()) {
    }
    EXPECT_TRUE(isRace());
    EXPECT_EQ(rows(u"SELECT RunType FROM SessionInfo"_qs), u"R"_qs);
    feed({R"($B,2,"Sunday 8 Hour")"});
    EXPECT_FALSE(isRace());
}

TEST_F(RMonRun, ranksItsFormerLapsWhenItTurnsOutToBeARace)
{
    feed({R"($B,1,"Saturday 8 Hour")", R"($E,"TRACKLENGTH","2.000")", R"($C,1,"GT")",
          R"($A,"7","7",1,"Ann","Lee","",1)", R"($A,"8","8",2,"Bob","Ray","",1)",
          R"($F,9999,"08:00:00","12:00:00","00:00:00","")", R"($G,1,"7",0,"00:00:00")",
          R"($G,2,"8",0,"00:00:00")", R"($F,9999,"08:00:00","12:00:01","00:00:01","Green")",
          R"($G,1,"7",1,"00:01:40")", R"($G,2,"8",1,"00:01:42")", R"($G,1,"7",2,"00:03:20")",
          R"($G,2,"8",2,"00:03:21")", R"($H,1,"8",2,"00:01:39")", R"($H,2,"7",1,"00:01:40")"});
    m_rmonitor.InputFilters[TRMON::LapRank].checked = true;
    m_rmonitor.ToggleFilters(TRMON::LapRank);
    EXPECT_EQ(rows(u"SELECT Number, Laps, Rank, ClassRank FROM SessionLog WHERE Laps > 0 "
                   "ORDER BY Laps, Number"_qs),
              u"7|1|1|1, 8|1|2|2, 7|2|1|1, 8|2|2|2"_qs);
    feed({R"($F,9999,"07:56:30","12:03:31","00:03:31","Green")"});
    for (const bool isRestored : {false, true}) {
        if (isRestored) {
            ClearModel();
            LoadSessionFromDatabase();
        }
        for (const int place : {1, 2}) {
            SCOPED_TRACE(place + 10 * isRestored);
            const TCompetitorInfo &car =
                CompetitorList[FindOrAddCompetitor(place == 1 ? u"7"_qs : u"8"_qs)];
            EXPECT_EQ(car.StartPosition, place);
            EXPECT_GT(car.LapList[0].FuelUsed, 0) << "in the pace laps";
            ASSERT_EQ(car.StintList.size(), 1);
            EXPECT_EQ(car.StintList[0].StartRank, place);
            EXPECT_EQ(car.LapList[1].Position, place);
            EXPECT_EQ(car.LapList[2].Position, place);
            EXPECT_EQ(car.LapsLed, place == 1 ? 2 : 0);
        }
    }
}

TEST_F(RMonRun, isRankedAsChosenAlsoWhenItIsOverOrRestored)
{
    feed({R"($B,1,"Saturday 8 Hour")", R"($C,1,"GT")", R"($A,"7","7",1,"Ann","Lee","",1)",
          R"($A,"8","8",2,"Bob","Ray","",1)", R"($F,9999,"00:02:00","12:00:01","00:00:01","Green")",
          R"($G,1,"7",1,"00:01:40")", R"($G,2,"8",1,"00:01:42")",
          R"($F,9999,"00:00:00","12:03:19","00:03:19","Finish")", R"($G,1,"7",2,"00:03:20")",
          R"($G,2,"8",2,"00:03:21")", R"($H,1,"8",2,"00:01:39")", R"($H,2,"7",1,"00:01:40")",
          R"($F,9999,"00:00:00","12:03:25","00:03:25","Finish")"});
    for (const bool isRestored : {false, true}) {
        SCOPED_TRACE(isRestored);
        if (isRestored) {
            ClearModel();
            LoadSessionFromDatabase();
        }
        const TCompetitorInfo &winner = CompetitorList[FindOrAddCompetitor(u"7"_qs)];
        for (const bool isRace : {false, true, false}) {
            m_rmonitor.InputFilters[TRMON::LapRank].checked = isRace;
            m_rmonitor.ToggleFilters(TRMON::LapRank);
            EXPECT_EQ(winner.Position, isRace ? 1 : 2);
            EXPECT_EQ(winner.ClassPosition, isRace ? 1 : 2);
            EXPECT_EQ(rows(u"SELECT Number, Rank FROM Session ORDER BY Rank"_qs),
                      isRace ? u"7|1, 8|2"_qs : u"8|1, 7|2"_qs);
        }
    }
}

TEST_F(RMonRun, anotherRunBeginsWithAnEmptySession)
{
    const QByteArray car = "$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",1";
    QStringList closed;
    host().closeSession = [&] { closed += SessionRecord.EventName; };
    struct
    {
        QByteArray record;
        bool keepsCars;
        QString name;
        int number;
    } const steps[] = {
        {"$B,1,\"Practice 2\"", true, u"Practice 2"_qs, 1}, // cars may come first
        {"$B,1,\"Practice 2\"", true, u"Practice 2"_qs, 1},
        {"$B,2x,\"Race\"", true, u"Practice 2"_qs, 1},
        {"$B,3,\"\"", true, u"Practice 2"_qs, 1},
        {"$B,95,\"Practice\"", true, u"Practice"_qs, 95},
        {"$B,2,\"Race 1\"", true, u"Race 1"_qs, 2}, // told under 95, for the run to come
        {"$B,2,\"ROLEX Race 1\"", true, u"ROLEX Race 1"_qs, 2},
        {"$B,3,\"Race 2\"", false, u"Race 2"_qs, 3},
        {"$B,0,\"Practice 3\"", false, u"Practice 3"_qs, 0},
        {"$B,0,\"Race 2\"", false, u"Race 2"_qs, 0},
    };
    for (const auto &step : steps) {
        SCOPED_TRACE(step.record.toStdString());
        feed({car, step.record});
        EXPECT_EQ(CompetitorList.size(), step.keepsCars ? 1 : 0);
        EXPECT_EQ(rows(u"SELECT COUNT(*) FROM Competitors"_qs), step.keepsCars ? u"1"_qs : u"0"_qs);
        EXPECT_EQ(SessionRecord.EventName, step.name);
        EXPECT_EQ(SessionRecord.RunNumber, step.number);
        SessionRecord.TrackStatus = step.number == 2 ? u"K"_qs : u"G"_qs;
    }
    EXPECT_EQ(closed,
              QStringList({u"Practice"_qs, u"ROLEX Race 1"_qs, u"Race 2"_qs, u"Practice 3"_qs}));
    EXPECT_EQ(rows(u"SELECT SessionCode, RunType, RunName, RunNr FROM SessionInfo"_qs),
              u"RMON|R|Race 2|0"_qs);
    EXPECT_EQ(SessionRecord.RunName, u"Race"_qs);
    EXPECT_EQ(SessionRecord.RunType, u"R"_qs);
    EXPECT_EQ(SessionRecord.RunSequence, 2);
}

TEST_F(RMonRun, isAnotherOneByItsNameWhereAllHaveOneNumber)
{
    const QByteArray finish = "$F,9999,\"00:00:00\",\"12:06:00\",\"00:06:00\",\"Finish\"\n";
    const QByteArray empty = "$F,0,\"00:00:00\",\"12:06:01\",\"00:00:00\",\"      \"\n";
    struct
    {
        QByteArray told;
        bool isOther; ///< else it is only renamed
    } const cases[] = {{"", false},
                       {empty, false},
                       {finish, false},
                       {finish + empty, true},
                       {finish + "$I,\"12:06:01\",\"14 Jun 25\"", true}};
    QByteArray number = "0";
    for (const auto &[told, isOther] : cases) {
        ++number[0];
        feed({"$B," + number + ",\"GT Practice\"", "$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",1",
              "$F,9999,\"00:10:00\",\"12:05:00\",\"00:05:00\",\"Green \"",
              "$G,1,\"7\",3,\"00:04:30.000\"", told, "$B," + number + ",\"Cup Practice\""});
        EXPECT_EQ(CompetitorList.isEmpty(), isOther) << told.toStdString();
        EXPECT_EQ(SessionRecord.EventName, u"Cup Practice"_qs);
    }
}

TEST_F(RMonRun, leavesTheFinishedOneItsCarsWhereAllHaveOneNumber)
{
    feed({"$B,1,\"GT Race\"", "$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",1",
          "$F,9999,\"00:20:00\",\"12:05:00\",\"00:05:00\",\"Green \"",
          "$G,1,\"7\",3,\"00:04:30.000\"",
          "$F,9999,\"00:00:00\",\"12:06:00\",\"00:06:00\",\"Finish\"",
          "$G,1,\"7\",4,\"00:06:01.000\"", "$B,1,\"Cup Race\"",
          "$A,\"21\",\"21\",1,\"Cat\",\"Fox\",\"\",1"});
    const auto cars = [] {
        QStringList numbers;
        for (const TCompetitorInfo &car : CompetitorList)
            numbers += car.Number;
        return numbers.join(u' ');
    };
    EXPECT_EQ(cars(), u"7"_qs);
    feed({"$F,9999,\"00:20:00\",\"12:41:00\",\"00:01:00\",\"Green \""});
    EXPECT_EQ(cars(), u"21"_qs);
}

TEST_F(RMonRun, beginsASessionFromItsFirstRecords)
{
    feed({"$B,1,\"Race\"", "$C,1,\"GT\"", "$A,\"12\",\"12\",161,\"Ann\",\"Lee\",\"\",1",
          "$F,50,\"00:30:00\",\"10:05:00\",\"00:05:00\",\"Green \""});
    EXPECT_EQ(SessionRecord.SessionCode, u"RMON"_qs);
    EXPECT_EQ(SessionRecord.RunType, u"R"_qs);
    EXPECT_EQ(SessionRecord.TrackStatus, u"G"_qs);
    EXPECT_EQ(rows(u"SELECT SessionCode, TrackStatus FROM FlagTimes"_qs), u"RMON|Green"_qs);
    EXPECT_EQ(rows(u"SELECT Number, TransponderID, Class FROM Competitors"_qs), u"12|161|GT"_qs);
}

TEST_F(RMonRun, aRestoredSessionStaysWhenItIsThisRuns)
{
    for (const int stored : {3, 2}) {
        FindOrAddCompetitor(u"7"_qs, -1, true);
        SessionRecord.RunNumber = stored;
        m_rmonitor.LastRunPacket.clear();
        decode("$B,3,\"Race\"");
        EXPECT_EQ(CompetitorList.size(), stored == 3 ? 1 : 0);
    }
}

TEST_F(RMonRun, hasItsDateAlsoFromARecordBeforeIt)
{
    setClockForTests(45822.5);
    feed({"$B,1,\"Practice\"", "$I,\"10:00:00.000\",\"14 Jun 25\"",
          "$F,9999,\"00:00:00\",\"10:05:00\",\"00:05:00\",\"Green \"",
          "$I,\"10:30:00.000\",\"14 Jun 25\"", "$B,2,\"Race\"",
          "$F,9999,\"00:00:00\",\"11:05:00\",\"00:05:00\",\"Green \""});
    EXPECT_EQ(rows(u"SELECT RunNr, StartDate, StartTime FROM SessionInfo"_qs),
              u"2|45822|39600000"_qs);
    EXPECT_DOUBLE_EQ(SessionRecord.StartDateTime, 45822 + 11 / 24.0);

    setClockForTests(45823.5); // and the next day's run has none
    feed({"$B,3,\"Race 2\"", "$F,9999,\"00:00:00\",\"11:05:00\",\"00:05:00\",\"Green \""});
    EXPECT_EQ(SessionRecord.StartDate, 45823);

    for (const double later : {1.0, 200.0}) { // a recording is replayed
        FeedIsReplayed = later < 2; // else it shows by itself
        setClockForTests(45822.5 + later);
        feed({"$I,\"10:30:00.000\",\"14 Jun 25\"", "$B,4,\"Race 3\"",
              "$F,9999,\"00:00:00\",\"11:05:00\",\"00:05:00\",\"Green \"", "$B,5,\"Race 4\"",
              "$F,9999,\"00:00:00\",\"13:05:00\",\"00:05:00\",\"Green \""});
        EXPECT_EQ(SessionRecord.StartDate, 45822) << later;
    }
}

TEST_F(RMonRun, takesLengthAndNameOfTheTrack)
{
    struct
    {
        QByteArray value;
        double miles;
    } const cases[] = {{"2500", 2.5}, {"3.425", 3.425}, {"2,5", 3.425}, {"-1", 3.425}};
    setDecimalSeparator(u','); // the feed's is a point everywhere
    for (const auto &c : cases) {
        decode("$E,\"tracklength\",\"" + c.value + "\"");
        EXPECT_EQ(SessionRecord.TrackLength, c.miles);
    }
    setDecimalSeparator(u'.');
    EXPECT_EQ(TrackRecord.TrackLength, 2.5) << "the first one stays";
    SessionRecord.TrackLength = 2.6; // the user has corrected it
    decode("$E,\"TRACKLENGTH\",\"3.425\"");
    EXPECT_EQ(SessionRecord.TrackLength, 2.6);

    decode("$E,\"TRACKNAME\",\"Ostrand Park\"");
    EXPECT_EQ(rows(u"SELECT TrackName, Venue, TrackLength, Sections FROM SessionInfo"_qs),
              u"Ostrand Park|Ostrand Park|2.5|1"_qs);
    TrackRecord.TrackInfoText = u"$T"_qs;
    TrackRecord.Venue = u"O"_qs;
    decode("$E,\"TRACKNAME\",\"Ostrand\"");
    EXPECT_EQ(TrackRecord.Venue, u"O"_qs);
}

TEST_F(RMonRun, aToldLengthIsThatOfTheTrackWhateverMapIsLoadedAndNotOfThePitLane)
{
    TrackRecord.TrackLength = 5;
    feed({R"($A,"7","7",7,"Ann","Lee","",1)", R"($E,"TRACKLENGTH","2.5")",
          R"($L,"7","P2","POP","06/14/2025","10:01:00.000",1,"GT")", R"($E,"TRACKLENGTH","2.5")"});
    EXPECT_EQ(TrackRecord.TrackLength, 2.5);
    EXPECT_EQ(TrackRecord.Sections[GetSectionIndex(u"LAP"_qs)].Length, 2.5);
    EXPECT_EQ(TrackRecord.Sections[GetSectionIndex(u"PIT"_qs)].Length, 0);
}

TEST_F(RMonRun, takesTheDateAndWarnsOnceOfAWrongClock)
{
    QStringList messages;
    host().message = [&](const QString &text) { messages += text; };
    const double january12 = 36903; // 2001
    struct
    {
        QByteArray date;
        double clock; ///< of the computer
        double startDate;
        int messages;
    } const cases[] = {
        {"12 Jan 01", january12 + 0.5, january12, 0}, {"12 jan 01", january12 + 0.5, 0, 0},
        {"12 Jan 01", january12 - 1, january12, 0},   {"12 Jan 01", january12 - 1.5, january12, 1},
        {"12 Jan 01", january12 - 2, january12, 1},   {"12 Jan 01", january12, january12, 1},
        {"12 Jan 01", january12 - 2, january12, 2},   {"31 Feb 01", january12, 0, 2},
        {"1 Jan 99999999", january12, 0, 2},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.date.toStdString() + " " + std::to_string(c.clock - january12));
        setClockForTests(c.clock);
        SessionRecord.StartDate = 0;
        decode("$I,\"10:00:00.000\",\"" + c.date + "\"");
        EXPECT_EQ(SessionRecord.StartDate, c.startDate);
        EXPECT_EQ(messages.size(), c.messages);
    }
}
