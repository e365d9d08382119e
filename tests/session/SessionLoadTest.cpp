#include "SessionLoad.h"
#include "Cars.h"
#include "ClearSession.h"
#include "Derived.h"
#include "Printing.h"
#include "Registry.h"
#include "Snapshot.h"
#include "StoreFixture.h"
#include "Vocabulary.h"

#include <QBuffer>

#include <array>

namespace {

/// Sessions as the decoders store them, on a lap of two sections beside a pit lane.
class LoadTest : public StoreTest
{
protected:
    void SetUp() override
    {
        ResetModel();
        StoreTest::SetUp();
        SessionRecord.Decimals = 3;
        ASSERT_TRUE(OpenSessionDatabase(u"24h_Test.abs"_qs, true));
        host().progress = [this](const QString &text) { m_progress.append(text); };
    }
    void TearDown() override
    {
        setClockForTests();
        ResetModel();
        StoreTest::TearDown();
    }

    static void storeSession(const QString &code, DateTime start, const QString &runType = u"R"_qs)
    {
        SessionInfoTable.insert({{"SessionCode", code},
                                 {"EventName", u"Event "_qs + code},
                                 {"RunType", runType},
                                 {"StartDateTime", start},
                                 {"StartTime", 36000000},
                                 {"TrackLength", 2.5}});
        const QString sections[][3] = {{u"S1"_qs, u"SF"_qs, u"T1"_qs},
                                       {u"S2"_qs, u"T1"_qs, u"SF"_qs},
                                       {u"PIT"_qs, u"PI"_qs, u"PO"_qs},
                                       {u"LAP"_qs, u"SF"_qs, u"SF"_qs}};
        for (const auto &[name, from, to] : sections)
            SectionInfoTable.insert({{"SessionCode", code},
                                     {"Name", name},
                                     {"Length", name == u"LAP" ? 158400 : 79200},
                                     {"Start", from},
                                     {"End", to}});
    }

    /// A car that has driven laps of these times, a second longer in the second section.
    static void storeCar(const QString &code, const QString &number, int rank,
                         std::initializer_list<int> laps, Cells result = {})
    {
        const int transponder = number.toInt() + 1000;
        const Cells car = {
            {"SessionCode", code}, {"Number", number}, {"TransponderID", transponder}};
        CompetitorsTable.put(car, {{"LastName", number}, {"Class", u"GT"}, {"ClassNr", 1}});
        int elapsed = 0;
        int lap = 0;
        for (const int time : laps) {
            elapsed += time;
            ++lap;
            SessionLogTable.put({{"SessionCode", code},
                                 {"Number", number},
                                 {"TransponderID", transponder},
                                 {"Laps", lap}},
                                {{"Rank", rank},
                                 {"LapTime", time},
                                 {"ElapsedTime", elapsed},
                                 {"TimeBLeader", 0},
                                 {"LapStatus", u"T"},
                                 {"TrackStatus", u"G"}});
            storeSection(code, number, u"S1"_qs, lap, time / 2 - 500);
            storeSection(code, number, u"S2"_qs, lap, time / 2 + 500);
            LineCrossingLogTable.insert({{"SessionCode", code},
                                         {"Number", number},
                                         {"TransponderID", transponder},
                                         {"TimeLine", u"T1"},
                                         {"Lap", lap},
                                         {"ElapsedTime", elapsed - time / 2},
                                         {"OT_Remain", 96}});
        }
        const qint64 row = SessionTable.put(car,
                                            {{"Rank", rank},
                                             {"Laps", lap},
                                             {"ElapsedTime", elapsed},
                                             {"TrackStatus", u"G"},
                                             {"FastTime", laps.size() ? std::min(laps) : 0},
                                             {"Status", u"Active"}});
        if (result.size() > 0)
            SessionTable.update(row, result);
    }

    static void storeSection(const QString &code, const QString &number, const QString &section,
                             int lap, int time)
    {
        SectionLogTable.insert({{"SessionCode", code},
                                {"Number", number},
                                {"TransponderID", number.toInt() + 1000},
                                {"Section", section},
                                {"Lap", lap},
                                {"SectionTime", time},
                                {"TrackStatus", u"G"}});
    }

    static QByteArray model()
    {
        EnsureAll();
        QBuffer buffer;
        buffer.open(QIODevice::WriteOnly);
        EXPECT_TRUE(SaveSessionSnapshot(buffer));
        return buffer.data();
    }

    QStringList m_progress;
};

TEST_F(LoadTest, bringsBackLapsSectionsStopsAndStints)
{
    storeSession(u"S1"_qs, 45000.5);
    storeCar(u"S1"_qs, u"12"_qs, 1, {91000, 90000, 92000},
             {{"FastLap", 2}, {"PitStops", 2}, {"PushToPass", 95}});
    storeCar(u"S1"_qs, u"7"_qs, 2, {95000}, {{"LapsBLeader", 1}});
    storeSection(u"S1"_qs, u"12"_qs, u"PIT"_qs, 2, 30000);
    storeSection(u"S1"_qs, u"12"_qs, u"gone"_qs, 2, 1000);
    // The later one began when the program had just been started, and didn't know the lap.
    for (const auto &[start, end, lap, lastLap] :
         {std::array{90000, 181000, 1, 3}, {0, 90000, 1, 2}})
        StintsTable.insert({{"SessionCode", u"S1"},
                            {"Number", u"12"},
                            {"TransponderID", 1012},
                            {"StartTime", start},
                            {"EndTime", end},
                            {"StartLap", lap},
                            {"EndLap", lastLap}});
    StintsTable.insert({{"SessionCode", u"S0"}, {"Number", u"12"}, {"TransponderID", 1012}});
    LoadSessionFromDatabase();

    ASSERT_EQ(numbers(LiveOrder), u"12 7"_qs);
    const TCompetitorInfo &car = CompetitorList[LiveOrder[1].Index];
    ASSERT_EQ(car.LapList.size(), 4);
    EXPECT_EQ(car.LapList[3].TOD, 36000000 + 273000);
    EXPECT_EQ(car.LapList[3].GapToLeader, QString()) << "it is the leader";
    EXPECT_EQ(car.BestLap.LapTime, 90000);
    EXPECT_EQ(car.SecondBestLapTime, 91000);
    EXPECT_EQ(car.OptimalLap.LapTime, 44500 + 45500);
    EXPECT_EQ(car.LapList[1].Crossings[FindOrAddTimeLine(u"T1"_qs, false)].ElapsedTime, 45500);
    EXPECT_EQ(car.CurrentLap, 4);
    EXPECT_EQ(car.PushToPassCount, 95) << "since the last line";
    EXPECT_EQ(car.PitStops, 2) << "the feed had told of one that nobody saw";
    ASSERT_EQ(car.StintList.size(), 2);
    EXPECT_EQ(car.StintList[1].Duration, 91000);
    EXPECT_EQ(car.StintList[1].StartLap, 3);
    EXPECT_EQ(ClassList[1].Name, u"GT"_qs);
    EXPECT_EQ(ClassList[1].BestSectionsLap.SectionTimes[GetSectionIndex(u"S1"_qs)].SectionTime,
              44500);
    EXPECT_EQ(LapChart[3][1].Number, u"12"_qs);
    const TCompetitorInfo &second = CompetitorList[LiveOrder[2].Index];
    EXPECT_EQ(second.GapToLeader, u"1L"_qs);
    EXPECT_EQ(second.LapsBehindLeader, 1);
    EXPECT_EQ(SessionRecord.ElapsedSeconds, 273);
    EXPECT_EQ(SessionRecord.TrackStatus, u"G"_qs);

    const QByteArray once = model();
    LoadSessionFromDatabase();
    EXPECT_TRUE(model() == once) << "a second load changes nothing";
}

TEST_F(LoadTest, knowsHowLongTheClockHadStood)
{
    constexpr double Second = 1 / 86400.0;
    constexpr DateTime Start = 45000 + 36000 * Second;
    storeSession(u"S1"_qs, Start);
    storeCar(u"S1"_qs, u"12"_qs, 1, {91000, 90000, 92000});
    storeSection(u"S1"_qs, u"12"_qs, u"PIT"_qs, 3, 30000);
    SessionDatabase.execute(u"UPDATE SessionLog SET TOD = 36000000 + ElapsedTime;"
                            "UPDATE SessionLog SET TOD = TOD + 1200000 WHERE Laps = 3;"
                            "UPDATE SectionLog SET ElapsedTime = 270000, TOD = 37470000 "
                            "WHERE Section = 'PIT'"_qs);
    LoadSessionFromDatabase();
    EXPECT_EQ(SessionRecord.ElapsedOffset, 1200000);
    EXPECT_NEAR(SessionRecord.CurrentDateTime, Start + 1473 * Second, Second / 1000);
    ASSERT_EQ(CompetitorList[0].PitStopList.size(), 1);
    EXPECT_NEAR(CompetitorList[0].PitStopList[0].StartDateTime, Start + 1440 * Second,
                Second / 1000);
}

TEST_F(LoadTest, findsACarInThePitsThatWasLastSeenThere)
{
    storeSession(u"S1"_qs, 45000.5);
    storeCar(u"S1"_qs, u"12"_qs, 1, {91000, 90000}, {{"Status", CarStatus::Stalled}});
    LineCrossingLogTable.insert({{"SessionCode", u"S1"},
                                 {"Number", u"12"},
                                 {"TransponderID", 1012},
                                 {"TimeLine", u"PI"},
                                 {"Lap", 3},
                                 {"ElapsedTime", 260000},
                                 {"TOD", 43460000},
                                 {"TrackStatus", u"G"}});
    LoadSessionFromDatabase();
    EXPECT_TRUE(isInPits(CompetitorList[0])) << qPrintable(CompetitorList[0].Status);
}

TEST_F(LoadTest, choosesOneOfSeveralSessions)
{
    storeSession(u"OLD"_qs, 45000.5);
    storeCar(u"OLD"_qs, u"12"_qs, 1, {91000, 90000, 92000});
    storeCar(u"OLD"_qs, u"7"_qs, 2, {95000});
    storeSession(u"NEW"_qs, 45001.5, u"P"_qs);
    storeCar(u"NEW"_qs, u"7"_qs, 1, {89000, 88000});

    const struct
    {
        DateTime start;
        QString code, order;
        int laps;
    } cases[] = {{0, u"NEW"_qs, u"7"_qs, 3},
                 {45000.5, u"OLD"_qs, u"12 7"_qs, 4},
                 {44000, u"NEW"_qs, u"7"_qs, 3}};
    for (const auto &expected : cases) {
        LoadSessionFromDatabase(expected.start);
        EXPECT_EQ(SessionRecord.SessionCode, expected.code);
        EXPECT_EQ(SessionRecord.EventName, u"Event "_qs + expected.code);
        EXPECT_EQ(numbers(LiveOrder), expected.order);
        EXPECT_EQ(CompetitorList.size(), LiveOrder.size() - 1);
        EXPECT_EQ(CompetitorList[LiveOrder[1].Index].LapList.size(), expected.laps)
            << "nothing of the session before is left";
    }
}

TEST_F(LoadTest, aRunThatWasNeverNamedHasNoName)
{
    storeSession(u"RMON"_qs, 45000.5);
    SessionRecord.SessionCode = u"RMON"_qs;
    SessionRecord.RunName = u"Unknown"_qs; // as its decoder begins
    LoadSessionFromDatabase();
    EXPECT_EQ(SessionRecord.EventName, QString()) << "else it would differ from the real one";
}

TEST_F(LoadTest, completesTheSessionUnderWay)
{
    storeSession(u"S1"_qs, 45000.5);
    storeCar(u"S1"_qs, u"12"_qs, 1, {91000, 90000});
    SessionRecord.SessionCode = u"S1"_qs;
    SessionRecord.EventName = u"Event S1"_qs;
    SessionRecord.ElapsedSeconds = 500;
    SessionRecord.TrackStatus = u"Y"_qs;
    addCar(u"12"_qs).LapList.resize(6);
    CompetitorList[0].TransponderID = -1;
    CompetitorList[0].LapList[5].LapTime = 95000;
    addCar(u"3"_qs);
    LoadSessionFromDatabase();
    ASSERT_EQ(CompetitorList.size(), 2);
    EXPECT_EQ(CompetitorList[0].LapList[2].LapTime, 90000);
    EXPECT_EQ(CompetitorList[0].LapList[5].LapTime, 95000);
    EXPECT_EQ(SessionRecord.TrackStatus, u"Y"_qs);
}

TEST_F(LoadTest, readsNamesAndClassesAsTheyAreStored)
{
    storeSession(u"RMON"_qs, 45000.5);
    const struct
    {
        Cells entry;
        QString firstName, lastName, make;
        int classIndex;
    } cases[] = {
        {{{"FullName", u"Ann Lee"}, {"Engine", u"BMW"}}, u"Ann "_qs, u"Lee"_qs, u"BMW"_qs, -1},
        {{{"FullName", u"Lee"}, {"Class", u"GT"}}, u""_qs, u"Lee"_qs, u""_qs, 0},
        {{{"FullName", u"A B"}, {"FirstName", u"Ann"}, {"LastName", u"Lee"}, {"ClassNr", 3}},
         u"Ann"_qs,
         u"Lee"_qs,
         u""_qs,
         3},
        {{{"ShortName", u"A. Lee"}, {"Engine", u"V8"}, {"Chassis", u"Dallara"}, {"ClassNr", -1}},
         u""_qs,
         u"A. Lee"_qs,
         u"V8 Dallara"_qs,
         -1},
        {{{"LastName", u"Lee"}, {"Class", u"GT"}, {"ClassNr", 999999}},
         u""_qs,
         u"Lee"_qs,
         u""_qs,
         0},
    };
    int number = 10;
    for (const auto &stored : cases)
        CompetitorsTable.put({{"SessionCode", u"RMON"}, {"Number", QString::number(number++)}},
                             stored.entry);
    CompetitorsTable.insert({{"SessionCode", u"RMON"}, {"LastName", u"nobody"}});
    LoadSessionFromDatabase();
    ASSERT_EQ(CompetitorList.size(), 5);
    for (int index = 0; index < 5; ++index) {
        SCOPED_TRACE(index);
        const TCompetitorInfo &car = CompetitorList[index];
        EXPECT_EQ(car.FirstName, cases[index].firstName);
        EXPECT_EQ(car.LastName, cases[index].lastName);
        EXPECT_EQ(car.Make, cases[index].make);
        EXPECT_EQ(car.ClassIndex, cases[index].classIndex);
    }
}

TEST_F(LoadTest, findsCarsThatHaveLostTheirEntry)
{
    storeSession(u"S1"_qs, 45000.5);
    storeCar(u"S1"_qs, u"7"_qs, 1, {90000, 91000}, {{"Class", u"GT"}});
    storeCar(u"S1"_qs, u"8"_qs, 2, {92000, 93000}, {{"Class", u"GT"}});
    CompetitorsTable.remove({{"Number", u"8"}});
    LoadSessionFromDatabase();
    ASSERT_EQ(CompetitorList.size(), 2);
    EXPECT_EQ(CompetitorList[1].Number, u"8"_qs);
    EXPECT_EQ(CompetitorList[1].ClassName, u"GT"_qs);
    EXPECT_EQ(CompetitorList[1].LapList.size(), 3);
}

TEST_F(LoadTest, aCarHasNoGapBeforeItsFirstLap)
{
    storeSession(u"S1"_qs, 45000.5);
    for (const int place : {1, 2})
        storeCar(u"S1"_qs, QString::number(place), place, {},
                 {{"LapsBLeader", 0}, {"TimeBLeader", 0}, {"LapsBPrec", 0}, {"TimeBPrec", 0}});
    LoadSessionFromDatabase();
    ASSERT_EQ(CompetitorList.size(), 2);
    EXPECT_EQ(CompetitorList[1].GapToLeader + CompetitorList[1].GapToAhead, QString());
}

TEST_F(LoadTest, takesTheBestTimeThatAnyRowTells)
{
    storeSession(u"S1"_qs, 45000.5);
    const struct
    {
        int previous, overall, lap, best;
    } cases[] = {{90000, 0, 0, 90000},
                 {90000, 95000, 99000, 90000},
                 {0, 88000, 91000, 88000},
                 {95000, 91000, 91000, 91000}};
    int number = 10;
    for (const auto &stored : cases) {
        const QString car = QString::number(number);
        storeCar(u"S1"_qs, car, number - 9, {}, {{"OverallBestTime", stored.overall}});
        SessionTable.put({{"Number", car}}, {{"FastTime", stored.lap}});
        CompetitorsTable.put({{"Number", car}}, {{"PrevBestTime", stored.previous}});
        ++number;
    }
    LoadSessionFromDatabase();
    ASSERT_EQ(CompetitorList.size(), 4);
    for (int index = 0; index < 4; ++index)
        EXPECT_EQ(CompetitorList[index].OverallBestTime, cases[index].best) << index;
}

TEST_F(LoadTest, theTowFilterLeavesTheTimesThatAreTold)
{
    storeSession(u"S1"_qs, 45000.5, u"P"_qs);
    storeCar(u"S1"_qs, u"12"_qs, 1, {91000, 90000, 92000}, {{"FastLap", 2}});
    SessionDatabase.execute(u"UPDATE SessionLog SET GapOnTrack = 500"_qs);
    TowFilter = true;
    LoadSessionFromDatabase();
    const TCompetitorInfo &car = CompetitorList[0];
    EXPECT_EQ(car.BestValidLapTime, 0) << "all were towed";
    EXPECT_EQ(car.BestLapTime, 90000);
    EXPECT_EQ(car.OverallBestTime, 90000);
    EXPECT_EQ(car.SecondBestLapTime, 91000);
}

TEST_F(LoadTest, passesOverNumbersThatAreNoPlaces)
{
    storeSession(u"S1"_qs, 45000.5);
    storeCar(u"S1"_qs, u"12"_qs, -1, {91000});
    storeCar(u"S1"_qs, u"7"_qs, 2'000'000'000, {91000}, {{"Laps", 2'000'000'000}});
    for (const qint64 lap : {-1LL, 2'000'000'000LL, 5'000'000'000LL}) {
        SessionLogTable.insert(
            {{"SessionCode", u"S1"}, {"Number", u"7"}, {"TransponderID", 1007}, {"Laps", lap}});
        SectionLogTable.insert({{"SessionCode", u"S1"},
                                {"Number", u"7"},
                                {"TransponderID", 1007},
                                {"Section", u"S1"},
                                {"Lap", lap}});
    }
    LoadSessionFromDatabase();
    ASSERT_EQ(CompetitorList.size(), 2);
    EXPECT_EQ(LiveOrder.size(), 3);
    for (const TCompetitorInfo &car : CompetitorList)
        EXPECT_EQ(car.LapList.size(), 2);
}

TEST_F(LoadTest, reportsAndStopsWhenToldTo)
{
    setClockForTests(45002);
    storeSession(u"S1"_qs, 45000.5);
    storeCar(u"S1"_qs, u"12"_qs, 1, {91000, 90000});
    LoadSessionFromDatabase();
    EXPECT_EQ(m_progress.first(), u"Loading Session \r\n24h Test\r\n0.00%"_qs);
    EXPECT_EQ(m_progress.last(), u"Loaded Session \r\n24h Test\r\n Load Time: 0"_qs);

    ClearModel();
    m_progress.clear();
    host().progress = [this](const QString &text) {
        m_progress.append(text);
        AbortRestore = true; // while the first car is being read
        EXPECT_THROW(SessionLoad(), std::logic_error);
    };
    SessionLoad load;
    EXPECT_TRUE(SessionLoad::isRunning());
    while (load.step()) {
    }
    EXPECT_FALSE(SessionLoad::isRunning());
    EXPECT_TRUE(m_progress.last().startsWith(u"Loaded Session"));
    ASSERT_EQ(CompetitorList.size(), 1);
    EXPECT_EQ(CompetitorList[0].Laps, 2);
    EXPECT_TRUE(CompetitorList[0].LapList.isEmpty());
}

TEST_F(LoadTest, endsWhenTheDatabaseDoes)
{
    storeSession(u"S1"_qs, 45000.5);
    storeCar(u"S1"_qs, u"12"_qs, 1, {91000, 90000});
    host().progress = [](const QString &) { CloseSessionDatabase(); };
    SessionLoad load;
    EXPECT_THROW(while (load.step()){}, DatabaseError);
    EXPECT_FALSE(SessionLoad::isRunning());
    EXPECT_FALSE(load.step());
}

/// Some feeds tell the totals at the start of a period, others are known at its end.
TEST_F(LoadTest, bringsBackTheFlagPeriods)
{
    storeSession(u"END"_qs, 45000.5);
    storeSession(u"BEG"_qs, 45001.5);
    const struct
    {
        QString code, flag;
        double start;
        SqlValue greenTime;
    } rows[] = {{u"END"_qs, u"Green"_qs, 0, 600000},    {u"END"_qs, u"Yellow"_qs, 600, 600000},
                {u"END"_qs, u"Green"_qs, 700, nullptr}, {u"BEG"_qs, u"G"_qs, 0, 0},
                {u"BEG"_qs, u"Y"_qs, 600, 600000},      {u"BEG"_qs, u"G"_qs, 700, 600000}};
    for (const auto &row : rows)
        FlagTimesTable.insert({{"SessionCode", row.code},
                               {"TrackStatus", row.flag},
                               {"ElapsedTime", row.start},
                               {"GreenTime", row.greenTime}});
    for (const DateTime start : {45000.5, 45001.5}) {
        LoadSessionFromDatabase(start);
        ASSERT_EQ(FlagPeriods.size(), 3);
        EXPECT_EQ(FlagPeriods[0].GreenTime, 0);
        EXPECT_EQ(FlagPeriods[1].GreenTime, 600000);
        EXPECT_EQ(FlagPeriods[1].StartTime, 600000);
        EXPECT_TRUE(FlagPeriods[1].TrackStatus.startsWith(u'Y'));
        EXPECT_EQ(SessionRecord.GreenTime, 600);
        EXPECT_EQ(SessionRecord.FlagStartSeconds, 700);
    }
}

} // namespace
