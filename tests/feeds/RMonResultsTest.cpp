#include "Cars.h"
#include "DateTimes.h"
#include "FeedTest.h"
#include "Numbers.h"
#include "Registry.h"

class RMonResults : public FeedTest
{
protected:
    static TCompetitorInfo &car(const QString &number)
    {
        return CompetitorList[FindOrAddCompetitor(number)];
    }
    /// Cars 1, 2, 3, ... on the track in this order, on lap 5 and with best laps of 91, 92, ... s.
    static void addCars(int count)
    {
        SessionRecord.RunType = u"P"_qs;
        LiveOrder.resize(count + 1);
        for (int number = 1; number <= count; ++number) {
            TCompetitorInfo &car = addCar(QString::number(number));
            car.Position = number;
            car.Laps = 5;
            car.BestLapNumber = 4;
            car.BestLapTime = 90000 + number * 1000;
            LiveOrder[number] = {number - 1, 5};
        }
    }
};

TEST_F(RMonResults, storesTheResultsOfTheCars)
{
    setClockForTests(45000);
    feed({"$F,50,\"00:25:00\",\"10:05:00\",\"00:05:00\",\"Green \"", "$C,1,\"GT\"",
          "$A,\"12\",\"12\",161,\"Ann\",\"Lee\",\"\",1",
          "$D,\"12\",\"012\",1,3,\"00:04:50.500\",\"T\",2,\"00:01:34.466\",3,\"00:01:35.000\""});
    const QString written =
        u"RMON|12|161|GT|1|3|290500|36290500|T|94466|2|1|94466|IN PIT|G|45000"_qs;
    const QString results =
        u"SELECT SessionCode, Number, TransponderID, Class, Rank, Laps, ElapsedTime, TOD, "
        "LapStatus, FastTime, FastLap, OverallRank, OverallBestTime, Status, TrackStatus, "
        "TimeStamp FROM Session"_qs;
    EXPECT_EQ(rows(results), written);
    const TCompetitorInfo &twelve = car(u"12"_qs);
    EXPECT_EQ(twelve.DisplayNumber, u"012"_qs);
    EXPECT_EQ(twelve.SecondBestLapNumber, 3);
    EXPECT_EQ(twelve.SecondBestLapTime, 95000);
    EXPECT_EQ(twelve.BestLap.LapTime, 94466);

    // The same once more is no reason to write, another best lap is.
    setClockForTests(45001);
    feed({"$D,\"12\",\"012\",1,3,\"00:04:50.500\",\"T\",2,\"00:01:34.466\",3,\"00:01:35.000\"",
          "$H,1,\"12\",2,\"00:01:34.466\""});
    EXPECT_EQ(rows(results), written);
    feed({"$H,1,\"12\",3,\"00:01:33.000\""});
    EXPECT_EQ(rows(u"SELECT FastTime, FastLap, TimeStamp FROM Session"_qs), u"93000|3|45001"_qs);
}

TEST_F(RMonResults, dropsWhatIsNoResult)
{
    const QByteArray rest = ",5,\"00:05:00.000\",\"T\",4,\"00:00:58.500\",3,\"00:00:59.000\"";
    feed({"$C,2,\"X2\""});
    struct
    {
        QByteArray record;
        int result; ///< the car that has one
        QString status;
    } const cases[] = {
        {"$D,\"Tx12\",\"12\",1" + rest, -1, u""_qs},
        {"$D,\"9x12\",\"12\",1" + rest, -1, u""_qs},
        {"$D,\"\",\"12\",1" + rest, -1, u""_qs},
        {"$D,\"12\",\"12\",2" + rest, -1, u""_qs},
        {"$D,\"12\",\"12\",x" + rest, -1, u"INVALID Message:$D\r\n"_qs},
        {"$D,\"12\",\"12\",5000" + rest, -1, u"INVALID Message:$D\r\n"_qs},
        {"$D,\"12\",\"12\",1,3000000,\"\",\"T\",4,\"\",3,\"\"", -1, u"INVALID Message:$D\r\n"_qs},
        {"$H,x,\"12\",4,\"00:01:30.000\"", -1, u"INVALID Message:$H\r\n"_qs},
        {"$H,70000,\"12\",4,\"00:01:30.000\"", -1, u"INVALID Message:$H\r\n"_qs},
        {"$H,0,\"12\",4,\"00:01:30.000\"", -1, u""_qs},
        {"$H,1,\"Tx12\",4,\"00:01:30.000\"", -1, u""_qs},
        {"$Q,-1,\"12\",4,\"\",\"00:01:30.000\",\"Active\",5,\"\",3", -1, u""_qs},
        {"$Q,1,\"12\",4,\"\",\"00:01:30.000\"", -1, u""_qs},
        {"$D,\"9X\",\"12\",7,,\"\",\"\",,\"\",,\"\"", 0, u""_qs},
        {"$D,\"9X\",\"12\",7" + rest, 0, u""_qs},
        {"$D,\"tx12\",\"12\",7" + rest, 1, u""_qs},
    };
    for (const auto &c : cases) {
        const FeedNews news = decode(c.record);
        EXPECT_EQ(news.result, c.result) << c.record.toStdString();
        EXPECT_EQ(news.status, c.status) << c.record.toStdString();
    }
    EXPECT_EQ(CompetitorList.size(), 2);
    EXPECT_EQ(m_rmonitor.errorcount, 6);

    // An entry without names, under a number that no car has
    EXPECT_EQ(decode("$D,\"123456\",\"12345\",7" + rest).result, -1);
    EXPECT_EQ(car(u"123456"_qs).Laps, 0);
}

TEST_F(RMonResults, takesLapsAndTotalTime)
{
    struct
    {
        QByteArray laps, total;
        int expectedLaps;
        qint64 expected;
    } const cases[] = {{"5", "00:05:00.000", 5, 300000},
                       {"5", "  ", 5, 300000},
                       {"", "", 5, 300000},
                       {"", "00:59:59.999", 5, 300000},
                       {"", "00:05:00.000", 0, 300000}, // penalty laps have taken them
                       {"0", "00:59:59.999", 0, -1},
                       {"6", "00:59:59.999", 6, 3599999},
                       {"6", "soon", 6, 0}};
    for (const auto &c : cases) {
        SCOPED_TRACE((c.laps + ' ' + c.total).toStdString());
        decode("$D,\"12\",\"12\",1," + c.laps + ",\"" + c.total + "\",\"T\",0,\"\",0,\"\"");
        EXPECT_EQ(car(u"12"_qs).Laps, c.expectedLaps);
        EXPECT_EQ(car(u"12"_qs).ElapsedTime, c.expected);
    }
}

TEST_F(RMonResults, comparesWithTheBestOfEarlierSessions)
{
    SessionTable.insert({{"SessionCode", u"P01"},
                         {"Number", u"12"},
                         {"Class", u"Pro's"},
                         {"OverallBestTime", 91000}});
    decode("$C,1,\"Pro's\"");
    struct
    {
        QString runType;
        bool databaseEnabled;
        QByteArray record;
        qint64 expected;
        int lap;
    } const cases[] = {
        {u"R"_qs, true, "$D,\"12\",\"12\",1,5,\"\",\"T\",4,\"00:01:32.000\",0,\"\"", 92000, 4},
        {u"P"_qs, false, "$D,\"12\",\"12\",1,5,\"\",\"T\",4,\"00:01:32.000\",0,\"\"", 92000, 4},
        {u"P"_qs, false, "$Q,1,\"12\",4,\"\",\"00:01:32.000\",\"Active\",5,\"\",3", 92000, 4},
        {u"P"_qs, true, "$D,\"12\",\"12\",1,5,\"\",\"T\",4,\"00:01:32.000\",0,\"\"", 91000, -1},
        {u"P"_qs, false, "$H,1,\"12\",4,\"00:01:32.000\"", 91000, -1},
        {u"P"_qs, false, "$H,1,\"12\",6,\"00:01:30.500\"", 90500, 6},
    };
    for (const auto &c : cases) {
        SessionRecord.RunType = c.runType;
        DatabaseEnabled = c.databaseEnabled;
        const int index = FindOrAddCompetitor(u"12"_qs, -1, true);
        CompetitorList[index].PrevBestTime = 0;
        CompetitorList[index].ClassIndex = 1;
        decode(c.record);
        EXPECT_EQ(car(u"12"_qs).OverallBestTime, c.expected) << c.record.toStdString();
        EXPECT_EQ(car(u"12"_qs).OverallBestLapNumber, c.lap) << c.record.toStdString();
    }
}

TEST_F(RMonResults, placesACarWithoutABestTime)
{
    addCars(3);
    addCar(u"4"_qs);
    feed({"$H,2,\"4\",0,\"00:00:00.000\""});
    decode("$H,2,\"4\",0,\"00:00:00.000\"");
    EXPECT_EQ(LiveOrder[2].Index, 3);
    EXPECT_EQ(car(u"4"_qs).Position, 2);
    EXPECT_EQ(SessionTable.count() + SessionLogTable.count(), 0);
}

TEST_F(RMonResults, aBetterLapTakesThePlaceThatIsTold)
{
    struct
    {
        int from, to;
        double trackLength;
    } const cases[] = {{5, 2, 0}, {5, 3, 2.5}, {10, 9, 2.5}, {5, 5, 2.5}};
    for (const auto &c : cases) {
        for (const bool qualifying : {false, true}) {
            reset();
            addCars(10);
            SessionRecord.TrackLength = c.trackLength;
            const QByteArray start = (qualifying ? "$Q," : "$H,") + QByteArray::number(c.to) + ",\""
                + QByteArray::number(c.from) + "\",5,";
            decode(
                start
                + (qualifying ? "\"\",\"00:01:00.000\",\"Active\",5,\"\",3" : "\"00:01:00.000\""));
            const TCompetitorInfo &car = CompetitorList[c.from - 1];
            EXPECT_EQ(car.PositionMark, c.to < c.from ? u'+' : u'|');
            EXPECT_EQ(car.PreviousPosition, c.from);
            EXPECT_EQ(car.Position, c.to);
            EXPECT_EQ(car.SecondBestLapTime, 90000 + c.from * 1000);
            EXPECT_EQ(car.BestLapSpeed, c.trackLength * 60);
        }
    }
}

TEST_F(RMonResults, aGainedPlaceIsOneUntilTheNextLap)
{
    addCars(3);
    const auto gained = [this](std::initializer_list<QByteArray> lines) {
        feed(lines);
        return car(u"3"_qs).PreviousPosition - car(u"3"_qs).Position;
    };
    const QByteArray best = "$H,1,\"3\",6,\"00:01:30.000\"", lap = "$G,1,\"3\",6,\"00:09:00.000\"";
    EXPECT_EQ(gained({best}), 2);
    EXPECT_EQ(gained({lap}), 2);
    EXPECT_EQ(gained({best}), 2) << "some servers go on telling it";
    EXPECT_EQ(gained({"$G,1,\"3\",7,\"00:10:40.000\""}), 0);
}

TEST_F(RMonResults, aBestLapOfARaceMovesNobody)
{
    addCars(5);
    SessionRecord.RunType = u"R"_qs;
    decode("$H,1,\"5\",8,\"00:01:30.500\"");
    EXPECT_EQ(CompetitorList[4].BestLapTime, 90500);
    EXPECT_EQ(CompetitorList[4].Position, 5);
}

TEST_F(RMonResults, givesTheGapsByBestLaps)
{
    addCars(3);
    const auto gaps = [](int index) {
        const TCompetitorInfo &car = CompetitorList[index];
        return car.GapToLeader + u' ' + car.GapToAhead;
    };
    decode("$H,1,\"1\",4,\"00:01:31.000\"");
    EXPECT_EQ(gaps(0), u"--- ---"_qs);
    decode("$H,3,\"3\",5,\"00:02:32.500\"");
    EXPECT_EQ(gaps(2), u"61.500 60.500"_qs);
    EXPECT_EQ(CompetitorList[2].LapList[5].GapToLeader, u"61.500"_qs);
    ShowMinutes = true;
    TimeDecimals = 1;
    decode("$H,3,\"3\",5,\"00:02:32.500\"");
    EXPECT_EQ(gaps(2), u"1:01.5 1:00.5"_qs);
    decode("$Q,3,\"3\",5,\"\",\"00:02:32.500\",\"Active\",5,\"\",3");
    EXPECT_EQ(gaps(2), u"1:01.500 1:00.500"_qs);
    decode("$H,2,\"3\",5,\"00:01:32.500\"");
    EXPECT_EQ(CompetitorList[2].LapList[5].GapToLeader, u"61.500"_qs) << "as the lap ended";
    EXPECT_EQ(CompetitorList[2].LapList[5].Position, 3);
    decode("$Q,1,\"1\",4,\"\",\"00:01:31.000\",\"Active\",5,\"\",3");
    EXPECT_EQ(gaps(0), u"0.000 0.000"_qs);
    EXPECT_EQ(SessionOptimalLap.LapTime, 91000);

    // A feed has points whatever the user's separator is.
    setDecimalSeparator(u',');
    feed({"$H,3,\"3\",5,\"00:01:33.250\""});
    setDecimalSeparator({});
    EXPECT_EQ(rows(u"SELECT Number, FastTime, TimeBLeader, LapsBLeader, TimeBPrec, LapsBPrec "
                   "FROM Session ORDER BY Number"_qs),
              u"1|91000|0|0|0|0, 3|93250|2250|0|1250|0"_qs);
}

TEST_F(RMonResults, putsTheBestLapIntoTheRowOfTheLatestLap)
{
    addCars(2);
    SessionRecord.SessionCode = u"RMON"_qs;
    for (const QString &code : {u"P01"_qs, u"RMON"_qs})
        SessionLogTable.insert({{"SessionCode", code},
                                {"Number", u"2"},
                                {"TransponderID", 0},
                                {"Laps", 5},
                                {"LapTime", 99000}});
    feed({"$H,2,\"2\",5,\"00:01:32.000\"", "$H,1,\"2\",5,\"00:01:30.000\"",
          "$H,2,\"1\",4,\"00:01:31.000\""});
    EXPECT_EQ(rows(u"SELECT SessionCode, Number, Laps, LapTime, Rank, TimeBLeader, FastTime, "
                   "FastLap FROM SessionLog ORDER BY IDX"_qs),
              u"P01|2|5|99000||||, RMON|2|5|99000|2|1000|90000|5, RMON|1|5|0|2|1000|91000|4"_qs);
}

TEST_F(RMonResults, closeTheStintOfACarThatHasStopped)
{
    addCars(2); // the second has a best lap of 92 s
    TCompetitorInfo &car = CompetitorList[1];
    car.ElapsedTime = 500000;
    car.StintList.resize(1);
    // Nothing more is told of it. Under a red flag nobody runs.
    int second = 12 * 60;
    for (const auto &[end, flag, status] : {std::tuple(12 * 60 + 56, "Green", u"Active"_qs),
                                            {20 * 60, "Red", u"Active"_qs},
                                            {24 * 60 + 36, "Green", u"Active"_qs},
                                            {24 * 60 + 37, "Green", u"(Active)"_qs}}) {
        for (; second <= end; ++second) {
            const QByteArray clock = QByteArray::number(second / 60) + ':'
                + QByteArray::number(second % 60 + 100).last(2);
            decode("$F,9999,\"00:00:00\",\"10:" + clock + "\",\"00:" + clock + "\",\"" + flag
                   + '"');
        }
        EXPECT_EQ(car.Status, status) << end;
    }
    EXPECT_EQ(car.StintList[0].EndTime, 500000);
}

TEST_F(RMonResults, aQualifyingCarPushesTheOthersBack)
{
    addCars(6);
    CompetitorList.append(); // without a place
    decode("$Q,3,\"6\",5,\"00:08:00.000\",\"00:01:32.500\",\"Active\",5,\"\",3");
    EXPECT_EQ(numbers(LiveOrder), u"1 2 6 3 4 5"_qs);
    for (const int moved : {3, 4, 5}) {
        const TCompetitorInfo &car = CompetitorList[moved - 1];
        EXPECT_EQ(car.Position, moved + 1);
        EXPECT_EQ(car.PreviousPosition, moved);
        EXPECT_EQ(car.PositionMark, u'-');
    }

    LiveOrder[2] = {}; // a place without a car moves as well
    decode("$Q,1,\"3\",5,\"00:08:00.000\",\"00:01:30.500\",\"Active\",5,\"\",3");
    EXPECT_EQ(numbers(LiveOrder), u"3 1 - 6 4 5"_qs);
}

TEST_F(RMonResults, readsTheQualifyingStatus)
{
    struct
    {
        QByteArray code;
        QString expected;
    } const cases[] = {{"0", u"Warmup"_qs}, {"1", u"Points"_qs},   {" 2 ", u"Qualified"_qs},
                       {"3", u"In Pit"_qs}, {"4", u"- ? -"_qs},    {"5", u"DNQ"_qs},
                       {"6", u"In Pit"_qs}, {"\"\"", u"In Pit"_qs}};
    for (const auto &c : cases) {
        decode("$Q,1,\"12\",0,\"\",\"\",\"In Pit\",5,\"\"," + c.code);
        EXPECT_EQ(car(u"12"_qs).Status, c.expected) << c.code.toStdString();
    }
    car(u"12"_qs).Location.LastTimeLine = u"PI"_qs; // it stands in the pit lane with its best lap
    decode("$Q,1,\"12\",0,\"\",\"\",\"Active\",5,\"\",3");
    EXPECT_EQ(car(u"12"_qs).Status, u"In Pit"_qs);
}

TEST_F(RMonResults, followsRunsWithOneCarAtATime)
{
    for (const int laps : {0, 1}) {
        reset();
        addCars(3);
        SessionRecord.RunName = u"Single"_qs;
        CompetitorList[2].Laps = laps;
        CompetitorList[2].ElapsedTime = 100000;
        decode("$H,3,\"3\",0,\"00:00:00.000\"");
        EXPECT_EQ(CompetitorList[0].Status, laps == 0 ? u"DONE"_qs : u"Active"_qs);
    }
}
