#include "ClearSession.h"
#include "Derived.h"
#include "RaceFeedTest.h"
#include "RunEntries.h"
#include "SessionLoad.h"
#include "Stints.h"
#include "StruckLaps.h"

class RMonPassings : public RaceFeedTest
{
protected:
    /// What the passings and the race records have made of the cars.
    static QStringList state()
    {
        QStringList all;
        for (const TCompetitorInfo &car : CompetitorList) {
            all += u"%1: %2 %3 %4 %5"_qs.arg(car.Number, QString::number(car.LastLapTime),
                                             QString::number(car.ElapsedTime), car.TrackStatus,
                                             QString(QChar(car.PassingMark)));
            for (const TLapTimes &lap : car.LapList)
                all += u"%1 %2 %3 P%4 %5 %6 %7"_qs.arg(
                    QString::number(lap.LapNumber), QString::number(lap.LapTime),
                    QString::number(lap.ElapsedTime), QString::number(lap.Position), lap.LapStatus,
                    lap.TrackStatus, QString::number(lap.FuelUsed, 'f', 3));
        }
        for (const QString &table : {u"Session"_qs, u"SessionLog"_qs, u"Stints"_qs})
            all += rows(u"SELECT * FROM "_qs + table).split(u", "_qs);
        return all;
    }
};

TEST_F(RMonPassings, giveTheSameBeforeAndAfterTheRaceRecord)
{
    setClockForTests(45000);
    struct Lap
    {
        QByteArray car;
        int position, lap, time, total;
    };
    const std::pair<QByteArray, std::vector<Lap>> phases[] = {
        {"Green", {{"7", 1, 1, 90000, 90000}, {"8", 2, 1, 91000, 91000}}},
        {"Green", {{"8", 1, 2, 88000, 179000}, {"7", 2, 2, 91000, 181000}}},
        {"Yellow", {{"8", 1, 3, 120000, 299000}, {"7", 2, 3, 119000, 300000}}},
        {"Finish", {{"7", 1, 4, 88000, 388000}, {"8", 2, 4, 90000, 389000}}},
    };
    int run = 1;
    const auto play = [&](bool passingFirst, bool raceFirst) {
        beginRun(++run);
        feed({entry("7"), entry("8", 2), race(1, "7", 0, 0), race(2, "8", 0, 0),
              heartbeat("Green")});
        int seconds = 0;
        for (const auto &[flag, laps] : phases) {
            feed({heartbeat(flag, seconds += 80)});
            for (const Lap &lap : laps) {
                if (passingFirst)
                    feed({passing(lap.car, lap.time, lap.total)});
                feed({race(lap.position, lap.car, lap.lap, lap.total)});
                if (raceFirst)
                    feed({passing(lap.car, lap.time, lap.total)});
            }
        }
        return state();
    };
    const QStringList expected = play(true, false);
    EXPECT_EQ(expected[0], u"7: 88000 388000 K +"_qs);
    EXPECT_EQ(expected.value(4), u"3 119000 300000 P2 T Y 2.610"_qs);
    EXPECT_EQ(rows(u"SELECT DISTINCT GreenFlagStops FROM Session"_qs), u"0"_qs)
        << "nothing tells of stops";
    for (const auto &[first, last] : {std::pair(false, true), {true, true}, {false, false}}) {
        const QStringList found = play(first, last);
        ASSERT_EQ(found.size(), expected.size());
        for (int line = 0; line < found.size(); ++line)
            EXPECT_EQ(found[line], expected[line]) << first << last;
    }
}

TEST_F(RMonPassings, beforeALateStartLeaveTheFirstLapWithoutATime)
{
    feed({heartbeat("Green", 200), entry("7"), race(1, "7", 1, 199'000)});
    EXPECT_EQ(car(u"7"_qs).LastLapTime, 0) << "its total holds the way to the line";
    feed({passing("7", 144'000, 343'000)});
    EXPECT_EQ(car(u"7"_qs).LastLapTime, 144'000);
}

TEST_F(RMonPassings, takeLapTimesThatAreSome)
{
    feed({heartbeat("Green"), passing("7", 0, 4000)});
    EXPECT_EQ(car(u"7"_qs).LapList[0].ElapsedTime, 4000) << "on the way from the grid";
    struct
    {
        int time, total;
        int lastLap, lapTime;
        char mark;
    } const cases[] = {
        {95000, 99000, 95000, 95000, '-'},
        {90000, 189000, 90000, 90000, '+'},
        {1000, 190000, 90000, 0, '-'}, // no lap at all
        {1001, 191001, 1001, 1001, '+'},
        {3599999, 283001, 92000, 92000, '-'}, // none told
        {7200000, 7483001, 7200000, 7200000, '-'},
    };
    int lap = 0;
    for (const auto &c : cases) {
        SCOPED_TRACE(c.time);
        feed({passing("7", c.time, c.total)});
        EXPECT_EQ(car(u"7"_qs).LastLapTime, c.lastLap);
        EXPECT_EQ(char(car(u"7"_qs).PassingMark), c.mark);
        feed({race(1, "7", ++lap, c.total)});
        EXPECT_EQ(car(u"7"_qs).LapList[lap].LapTime, c.lapTime);
    }
    feed({passing("9", 0, 0)});
    EXPECT_EQ(CompetitorList.size(), 2);
    feed({heartbeat(""), passing("10", 0, 0)});
    EXPECT_EQ(CompetitorList.size(), 2) << "nothing has begun";
}

TEST_F(RMonPassings, bringNeitherAStruckLapNorTheBestBackAsTheSecondBest)
{
    feed({heartbeat("Green"), entry("7"), race(1, "7", 0, 0)});
    int total = 0, lap = 0;
    for (const int time : {93'000, 91'000, 90'000, 92'000}) {
        total += time;
        feed({passing("7", time, total), race(1, "7", ++lap, total)});
    }
    feed({"$H,1,\"7\",4," + RaceFeedTest::time(90'000)}); // this server counts the way out, too
    StrikeLap(car(u"7"_qs), 2, Strike::ByUser);
    EXPECT_EQ(car(u"7"_qs).SecondBestLapNumber, 4);
    feed({passing("7", 92'500, total + 500)}); // the timekeepers correct another one
    EXPECT_EQ(car(u"7"_qs).LapList[4].LapTime, 92'500);
    EXPECT_EQ(car(u"7"_qs).SecondBestLapNumber, 4);
}

TEST_F(RMonPassings, aBestLapThatGivesWayToASlowerOneIsStruck)
{
    feed({heartbeat("Green"), entry("7"), race(1, "7", 0, 0)});
    int total = 0, lap = 0;
    const auto drive = [&](int time) {
        total += time;
        feed({passing("7", time, total), race(1, "7", ++lap, total)});
    };
    const auto tellBest = [this](int number, int time) {
        feed({"$H,1,\"7\"," + QByteArray::number(number) + ',' + RaceFeedTest::time(time)});
    };
    for (const int time : {130'000, 91'500, 90'000})
        drive(time);
    tellBest(3, 90'000);
    drive(92'000);
    tellBest(2, 91'500);
    EXPECT_TRUE(IsStruck(car(u"7"_qs).LapList[3]));
    drive(89'800);
    tellBest(5, 89'800);
    EXPECT_EQ(car(u"7"_qs).SecondBestLapNumber, 2) << "nor does it come back as the second best";
    tellBest(1, 130'000);
    EXPECT_FALSE(IsStruck(car(u"7"_qs).LapList[2])) << "the server resets the run";
    tellBest(3, 90'000);
    EXPECT_FALSE(IsStruck(car(u"7"_qs).LapList[3])) << "it is given back";
}

TEST_F(RMonPassings, bookTheFuelSinceTheLastStop)
{
    feed({heartbeat("Green"), entry("7"), race(1, "7", 0, 0)});
    car(u"7"_qs).GreenFuelEconomy = 2.5;
    car(u"7"_qs).YellowFuelEconomy = 5;
    const auto fuel = [](int lap) { return car(u"7"_qs).LapList[lap].FuelUsed; };
    feed({race(1, "7", 0, 0), passing("7", 90000, 90000), race(1, "7", 1, 90000)});
    EXPECT_EQ(fuel(1), 2) << "two pace laps and a green one";
    feed({race(1, "7", 4, 360000)});
    EXPECT_EQ(fuel(3), 4) << "missed laps count";
    EXPECT_EQ(fuel(4), 5);
    feed({passing("7", 90000, 450000), race(1, "7", 5, 450000)});
    EXPECT_EQ(fuel(5), 6);
    car(u"7"_qs).Status = u"In Pit"_qs;
    car(u"7"_qs).PitStops = 1;
    feed({passing("7", 95000, 545000), race(1, "7", 6, 545000)});
    EXPECT_EQ(fuel(6), 0);
    EXPECT_EQ(car(u"7"_qs).LapList[6].LapStatus, u"P"_qs);
}

TEST_F(RMonPassings, crossTheControlLineWhereNoCrossingsAreTold)
{
    feed({heartbeat("Green", 1), passing("7", 0, 2000), passing("8", 0, 2700),
          passing("7", 90000, 92000)});
    EXPECT_EQ(car(u"7"_qs).LapList[0].GapOnTrack, 0);
    EXPECT_EQ(car(u"8"_qs).GapOnTrack, 700);
    EXPECT_EQ(car(u"8"_qs).PriorCar, u"7"_qs);
    EXPECT_EQ(car(u"7"_qs).LapList[1].GapOnTrack, 89300);
    EXPECT_EQ(car(u"7"_qs).LastLineTime, 92000);

    feed({passing("9", 0, 1500), passing("9", 90500, 92000 - 300)}); // both told late
    EXPECT_EQ(car(u"9"_qs).GapOnTrack, 89000);
    EXPECT_EQ(car(u"9"_qs).PriorCar, u"8"_qs);
    EXPECT_EQ(car(u"7"_qs).GapOnTrack, 300);

    // "$L" told of this one, by a clock that is a little behind.
    car(u"8"_qs).LastLineTime = 92900;
    car(u"8"_qs).GapOnTrack = 1000;
    feed({passing("8", 90300, 93000)});
    EXPECT_EQ(car(u"8"_qs).GapOnTrack, 1000);
}

TEST_F(RMonPassings, areNotMovedByATimePenalty)
{
    enum { AllSeen, Restarted, RestartedLate, RestartedAtEnd, Cleared };
    struct
    {
        int penalty; ///< seconds; a lap has 90
        bool raceFirst;
        int program = AllSeen;
    } const cases[] = {{10, false},
                       {100, false},
                       {200, false},
                       {10, true},
                       {100, true},
                       {100, false, Restarted},
                       {100, true, Restarted},
                       {100, false, RestartedLate},
                       {10, false, RestartedAtEnd},
                       {100, false, Cleared}};
    const auto beginAnew = [this](bool isRestart) {
        const RunEntries told;
        ClearModel();
        if (isRestart)
            LoadSessionFromDatabase(0, SessionLoad::Extent::Present);
        else
            told.giveBack();
        m_rmonitor.sessionReplaced(InputBuffer);
    };
    int run = 1;
    for (const auto &[penalty, raceFirst, program] : cases) {
        SCOPED_TRACE(testing::Message() << penalty << raceFirst << program);
        beginRun(++run);
        feed({heartbeat("Green"), entry("7"), entry("8", 2)});
        for (int lap = 1; lap <= 4; ++lap) {
            if (program != AllSeen && program != RestartedAtEnd && lap == 3)
                beginAnew(program != Cleared);
            feed({heartbeat("Green", 90 * lap - 1)});
            for (const auto &[number, place, seconds] : {std::tuple("8", 1, 0), {"7", 2, 2}}) {
                const int total = (90 * lap + seconds) * 1000;
                const int added = place == 2 && lap > 1 ? penalty * 1000 : 0;
                const QByteArray told = race(place, number, lap, total + added);
                const bool isMissed = program == RestartedLate && lap == 3;
                const QByteArray passed = isMissed ? told : passing(number, 90'000, total);
                feed({raceFirst ? told : passed, raceFirst ? passed : told});
            }
        }
        if (program == RestartedAtEnd)
            beginAnew(true);
        feed({race(2, "7", 4, 367'000 + penalty * 1000)}); // five more, between two passings
        const TCompetitorInfo &punished = car(u"7"_qs);
        QStringList laps;
        for (const TLapTimes &lap : punished.LapList)
            laps += u"%1|%2"_qs.arg(lap.LapTime).arg(lap.ElapsedTime);
        const QString expected = u"90000|92000, 90000|182000, 90000|272000, 90000|362000"_qs;
        const int first = program >= RestartedAtEnd ? 3 : 1; // that the program still knows
        EXPECT_EQ(laps.mid(first).join(u", "_qs), expected.section(u", "_qs, first - 1));
        EXPECT_EQ(punished.LapStartTime, 362'000);
        EXPECT_EQ(rows(u"SELECT LapTime, ElapsedTime FROM SessionLog WHERE Number = 7 AND Laps > 0 "
                       "ORDER BY Laps"_qs),
                  expected);
        EXPECT_EQ(punished.ElapsedTime, 367'000 + penalty * 1000);
        EXPECT_EQ(punished.PriorCar + u' ' + QString::number(punished.GapOnTrack), u"8 2000");
    }
}

TEST_F(RMonPassings, leaveTheRedFlagOutOfTheGap)
{
    feed({heartbeat("Green"), entry("7"), entry("8", 2), passing("8", 90'000, 90'000)});
    for (const auto &[flag, start] :
         {std::pair(u"G"_qs, 0), {u"R"_qs, 80'000}, {u"G"_qs, 500'000}}) {
        TFlagInfo &period = FlagPeriods.append();
        period.TrackStatus = flag;
        period.StartTime = start;
    }
    feed({passing("7", 512'000, 512'000)});
    EXPECT_EQ(car(u"7"_qs).GapOnTrack, 12'000) << "8 had rolled over the line under it";
}

TEST_F(RMonPassings, settleTheStartByCrossingsOfTheControlLine)
{
    TrackRecord.ControlLine = u"SF"_qs;
    TCompetitorInfo &seven = CompetitorList[FindOrAddCompetitor(u"7"_qs, -1, true)];
    const auto pass = [&](double timeOfDay, int lapTime, int total) {
        seven.Location.LastTimeLine = u"SF"_qs;
        seven.Location.LastCrossingDateTime = 45000 + timeOfDay / 86400;
        feed({passing("7", lapTime, total)});
        return SessionRecord.StartTimeOfDay;
    };
    feed({heartbeat("Green", 90)});
    EXPECT_EQ(SessionRecord.StartTimeOfDay, 36000000) << "as the clocks have it";
    EXPECT_EQ(pass(36090.3, 90000, 90000), 36000300);
    EXPECT_EQ(SessionRecord.StartDate, 45000);
    EXPECT_EQ(seven.Location.LastCrossingTime, 90000);
    feed({race(1, "7", 1, 90000), heartbeat("Green", 180)});
    EXPECT_EQ(pass(36180.301, 90000, 180000), 36000300) << "both times are cut off";
    feed({race(1, "7", 2, 180000), heartbeat("Green", 270)});
    EXPECT_EQ(pass(36180.301, 90000, 270000), 36000300) << "that crossing is a lap old";
}

TEST_F(RMonPassings, finishCarsAheadThatTookTheFlagBeforeItWasTold)
{
    int run = 1;
    // A time penalty costs the leader its place, but tells nothing of when it crossed the line.
    for (const auto &[penalty, rankOfTwo] : {std::pair(0, 2), {60'000, 1}}) {
        SCOPED_TRACE(penalty);
        beginRun(++run);
        feed({heartbeat("Green"), entry("1"), entry("2"), entry("3")});
        const auto completeLap = [&](int number, int lap) {
            const QByteArray text = QByteArray::number(number);
            const int total = 90000 * lap + 1000 * number;
            feed({passing(text, 90000, total),
                  race(number, text, lap, total + (number == 1 && lap == 2 ? penalty : 0))});
        };
        for (const int number : {1, 2, 3})
            completeLap(number, 1);
        completeLap(1, 2);
        completeLap(2, 2);
        feed({heartbeat("Finish", 183)});
        completeLap(3, 2);
        EXPECT_EQ(car(u"1"_qs).TrackStatus, u"G"_qs) << "it has a lap to go";
        EXPECT_EQ(car(u"2"_qs).TrackStatus, u"K"_qs);
        EXPECT_EQ(rows(u"SELECT Number, EndTime, EndLap, EndRank FROM Stints ORDER BY Number"_qs),
                  u"1|||, 2|182000|2|%1, 3|183000|2|3"_qs.arg(rankOfTwo));
        EXPECT_EQ(car(u"3"_qs).CurrentLap, 2);
    }
}

TEST_F(RMonPassings, countTheLapsOfSingleRuns)
{
    feed({"$B,2,\"Qualifying\"", entry("7"), heartbeat("Green", 40)});
    const QByteArray lap = "$JQ,\"7\",\"00:00:39.500\",1,\"00:00:40.000\",\"Active\",\"G\"";
    feed({lap, lap, heartbeat("Green", 79), lap});
    EXPECT_EQ(car(u"7"_qs).Laps, 2);
    EXPECT_EQ(car(u"7"_qs).LapList[1].ElapsedTime, 40000);
    EXPECT_EQ(car(u"7"_qs).LapList[2].LapTime, 39500);
    EXPECT_EQ(car(u"7"_qs).Status, u"Active"_qs);
    Ensure(Derived::LapAverages);
    EXPECT_EQ(car(u"7"_qs).AverageLapTime, 39500);
}

TEST_F(RMonPassings, keepTheBestLapsOfDriversAndTheSecondBestOfCars)
{
    feed({heartbeat("Green"), entry("7")});
    TCompetitorInfo &seven = car(u"7"_qs);
    int total = 0;
    int lap = 0;
    for (const int time : {91000, 90000, 92000, 90500}) {
        feed({passing("7", time, total += time), race(1, "7", ++lap, total)});
        seven.OverallBestTime = lap == 1 ? 91000 : 90000; // "$H" tells it
    }
    EXPECT_EQ(seven.SecondBestLapTime, 90500);
    EXPECT_EQ(seven.SecondBestLapNumber, 4);
    EXPECT_EQ(seven.TeamDrivers[0].BestLapTime, 90000);
    EXPECT_EQ(seven.TeamDrivers[0].BestLapNumber, 2);

    // A first way out of the pits is shorter than a lap, and a best lap can be taken back.
    const std::pair<QByteArray, int> told[] = {
        {"4,\"00:01:30.500\"", 4}, {"2,\"00:01:30.000\"", 2}, {"4,\"00:01:30.500\"", 4}};
    for (const auto &[best, number] : told) {
        feed({"$H,1,\"7\"," + best});
        EXPECT_EQ(seven.TeamDrivers[0].BestLapNumber, number);
    }
    StrikeLap(seven, 3, Strike::ByUser);
    EXPECT_EQ(seven.TeamDrivers[0].BestLapNumber, 4);
    seven.LapList[1].LapTime = 60000;
    TakeStrikesBack(seven, Strike::ByUser);
    EXPECT_EQ(seven.BestLapNumber, 4);
    StrikeLap(seven, 4, Strike::ByUser);
    EXPECT_EQ(seven.BestLapNumber, 3);
}

/// Where only laps are told, drivers change between two of them.
TEST_F(RMonPassings, endTheStintOfADriverWithHisLastLap)
{
    const auto stints = [] {
        return rows(u"SELECT DriverName, StartLap, EndLap FROM Stints WHERE Number = '7' "
                    "ORDER BY StartLap"_qs);
    };
    feed({entry("7"), heartbeat("Green"), race(1, "7", 0, 0)});
    for (int lap = 1; lap <= 3; ++lap)
        feed({heartbeat("Green", lap * 100), passing("7", 100'000, lap * 100'000),
              race(1, "7", lap, lap * 100'000)});
    feed({"$A,\"7\",\"7\",1,\"Jo\",\"Roe\",\"\",1", heartbeat("Green", 350)});
    EXPECT_EQ(stints(), u"Ann Lee 7|1|3, Jo Roe|4|"_qs);
    for (int second = 351; second < 700; ++second)
        feed({heartbeat("Green", second)});
    EXPECT_EQ(stints(), u"Ann Lee 7|1|3"_qs); // nobody has seen him drive
    feed({heartbeat("Green", 800), passing("7", 500'000, 800'000), race(1, "7", 4, 800'000)});
    EXPECT_EQ(stints(), u"Ann Lee 7|1|3, Jo Roe|4|"_qs);
}
