#include "Fuel.h"
#include "ClearSession.h"
#include "RaceFeedTest.h"
#include "RunEntries.h"
#include "SessionLoad.h"

#include <QTime>

/// Two cars, a lap of 100 seconds that takes a gallon, and half of one in a caution.
class Fuel : public RaceFeedTest
{
protected:
    void SetUp() override
    {
        SettingsFile economy(DataFolder + u"FuelEconomy.ini"_qs);
        economy.setNumber(u"FuelEconomy"_qs, u"Green"_qs, 2.5);
        economy.setNumber(u"FuelEconomy"_qs, u"Yellow"_qs, 5);
        economy.save();
        RaceFeedTest::SetUp();
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 14), QTime(11, 0))));
        feed({"$T,\"Ring\",\"R\",2.5,4,\"LAP\",\"T1\",\"P1\",158400,\"S01\",\"T1\",\"T3\",79200,"
              "\"S02\",\"T3\",\"T1\",79200,\"PIT\",\"P3\",\"P2\",0",
              entry("1"), entry("7"), heartbeat("Green"), race(1, "1", 0, 0), race(2, "7", 0, 0)});
    }
    static QByteArray crossing(const QByteArray &number, const QByteArray &line, int elapsed,
                               const QByteArray &role = {})
    {
        const QTime time = QTime(10, 0).addMSecs(elapsed);
        return "$L,\"" + number + "\",\"" + line + "\",\"" + role + "\",\"06/14/2025\",\""
            + time.toString(u"HH:mm:ss.zzz"_qs).toLatin1() + "\",1,\"GT\"";
    }
    /// The leader ends the lap, and two seconds later the other car.
    void drive(int lap, const QByteArray &flag, const QByteArray &line = "T1")
    {
        const int end = lap * 100'000;
        feed({heartbeat(flag, lap * 100), crossing("1", "T1", end, "SFT"),
              passing("1", 100'000, end), race(1, "1", lap, end)});
        if (lap == 3 || lap == 6) // nobody sees it there
            return;
        const int time = 100'000 * (lap == 4 || lap == 7 ? 2 : 1);
        feed({crossing("7", line, end + 2000, line == "T1" ? "SFT" : "SFP"),
              passing("7", time, end + 2000), race(2, "7", lap, end + 2000)});
    }
    static QString used()
    {
        const TCompetitorInfo &car = RaceFeedTest::car(u"7"_qs);
        QStringList laps;
        for (int lap = 0; lap <= car.Laps; ++lap)
            laps += QString::number(car.LapList[lap].FuelUsed);
        return laps.join(u' ');
    }
    static QString usedWithMinimum(Milliseconds time)
    {
        MinimumPitStopTime = time;
        bookFuelOfAllCars();
        return used();
    }
};

TEST_F(Fuel, isTheSameLiveBookedAgainAndRestored)
{
    for (int lap = 1; lap <= 8; ++lap)
        drive(lap, lap >= 5 && lap <= 7 ? "Yellow" : "Green");
    EXPECT_EQ(used(), u"1 2 3 4 5 5.5 6 6.5 7");

    const QString withStop = u"1 2 3 4 5 5.5 6 6.5 7 0"_qs,
                  withoutStop = u"1 2 3 4 5 5.5 6 6.5 7 8"_qs;
    feed({crossing("7", "T3", 850'000), crossing("7", "P3", 890'000)});
    drive(9, "Green", "P1");
    EXPECT_EQ(used(), withStop);
    EXPECT_EQ(usedWithMinimum(45s), withStop) << "it still stands there";
    feed({crossing("7", "P2", 930'000)});
    EXPECT_EQ(used(), withoutStop);
    EXPECT_EQ(usedWithMinimum(0s), withStop);

    ClearModel();
    LoadSessionFromDatabase();
    EXPECT_EQ(used(), withStop);
}

TEST_F(Fuel, isBookedForTheWayOutOfThePitsThoughNobodySawItsEnd)
{
    for (int lap = 1; lap <= 4; ++lap)
        drive(lap, "Green");
    feed({crossing("7", "T3", 450'000), crossing("7", "P3", 490'000)});
    drive(5, "Green", "P1");
    feed({crossing("7", "P2", 530'000), crossing("7", "T3", 570'000)});
    drive(6, "Green");
    feed({crossing("7", "T3", 650'000), crossing("7", "T1", 702'000, "SFT"),
          passing("7", 100'000, 702'000), race(2, "7", 7, 702'000)});
    EXPECT_EQ(used(), u"1 2 3 4 5 0 1 2"_qs);
}

/// Whose program is started again has only the latest laps in memory.
TEST_F(Fuel, isTheSameAfterARestart)
{
    for (int lap = 1; lap <= 8; ++lap)
        drive(lap, lap == 5 ? "Yellow" : "Green");
    feed({heartbeat("Red", 880), crossing("7", "P3", 890'000)});
    drive(9, "Red", "P1");
    feed({heartbeat("Green", 925), crossing("7", "P2", 930'000)});
    for (int lap = 10; lap <= 12; ++lap)
        drive(lap, "Green");
    const QString before = used();
    EXPECT_EQ(before, u"1 2 3 4 5 5.5 6 7 8 8.5 9 10 11");
    const std::optional<double> left = FuelLeft(car(u"7"_qs));
    EXPECT_TRUE(left);
    ClearModel();
    LoadSessionFromDatabase(0, SessionLoad::Extent::Present);
    EXPECT_EQ(used(), before);
    EXPECT_EQ(FuelLeft(car(u"7"_qs)), left);
}

/// Most laps are only in the run's file then.
TEST_F(Fuel, isKnownAfterARestartThoughACautionWasSlow)
{
    int lap = 0, elapsed = 0;
    for (const QByteArray flag : {"Green", "Yellow", "Yellow", "Green", "Green"}) {
        const int seconds = flag == "Green" ? 100 : 150;
        const int end = (elapsed += seconds) * 1000;
        feed({heartbeat(flag, elapsed), crossing("7", "T1", end, "SFT"),
              passing("7", seconds * 1000, end), race(2, "7", ++lap, end),
              "$H,2,\"7\",1," + time(100'000)});
    }
    ClearModel();
    LoadSessionFromDatabase(0, SessionLoad::Extent::Present);
    EXPECT_TRUE(FuelLeft(car(u"7"_qs)));
}

/// No record tells of a stop that was made while the program was away.
TEST_F(Fuel, isUnknownAfterARestartDuringWhichTheCarMayHaveStopped)
{
    for (int lap = 1; lap <= 5; ++lap)
        drive(lap, "Green");
    int elapsed = 502;
    for (const auto &[lap, seconds] : {std::pair(8, 300), {11, 360}}) {
        ClearModel();
        LoadSessionFromDatabase(0, SessionLoad::Extent::Present);
        elapsed += seconds;
        const int end = elapsed * 1000;
        feed({heartbeat("Green", elapsed), crossing("7", "T1", end, "SFT"),
              passing("7", 100'000, end), race(2, "7", lap, end)});
        EXPECT_EQ(FuelLeft(car(u"7"_qs)).has_value(), seconds == 300);
    }
}

/// Nor of one while the connection was lost, however short the next silence is.
TEST_F(Fuel, isUnknownAfterASilenceInWhichTheCarMayHaveStopped)
{
    for (int lap = 1; lap <= 5; ++lap)
        drive(lap, "Green");
    int elapsed = 502;
    for (const auto &[lap, seconds] : {std::pair(8, 300), {11, 360}, {12, 100}}) {
        elapsed += seconds;
        const int end = elapsed * 1000;
        feed({heartbeat("Green", elapsed), crossing("7", "T1", end, "SFT"),
              passing("7", 100'000, end), race(2, "7", lap, end)});
        EXPECT_EQ(FuelLeft(car(u"7"_qs)).has_value(), lap == 8);
    }
    ClearModel();
    LoadSessionFromDatabase(0, SessionLoad::Extent::Present);
    EXPECT_FALSE(FuelLeft(car(u"7"_qs)));
}

TEST_F(Fuel, goesOnWhenTheUserClearsTheSession)
{
    drive(1, "Green");
    const RunEntries told;
    ClearSession();
    told.giveBack();
    drive(2, "Green");
    EXPECT_EQ(car(u"7"_qs).LapList[2].FuelUsed, 3);
}

/// The connection was lost when the car came in.
TEST_F(Fuel, isFilledUpInAStopWhoseBeginningNobodySaw)
{
    for (int lap = 1; lap <= 4; ++lap)
        drive(lap, "Green");
    feed({heartbeat("Green", 530), passing("7", 100'000, 502'000), race(2, "7", 5, 502'000),
          crossing("7", "P2", 530'000, "POP"), heartbeat("Green", 531),
          crossing("7", "T3", 560'000)});
    const TCompetitorInfo &seven = car(u"7"_qs);
    EXPECT_EQ(seven.LastPitLap, 5);
    EXPECT_EQ(seven.PitStops, 1);
    EXPECT_EQ(FuelLeft(seven), seven.FuelCapacity);
    EXPECT_EQ(rows(u"SELECT StartLap, EndLap FROM Stints WHERE Number = '7' ORDER BY StartLap"_qs),
              u"1|5, 6|"_qs);
}

/// Its passing is told before the crossing.
TEST_F(Fuel, isFilledUpInAStopWhoseWayInWasMissed)
{
    for (int lap = 1; lap <= 4; ++lap)
        drive(lap, "Green");
    feed({crossing("7", "T3", 450'000), heartbeat("Green", 502), passing("7", 100'000, 502'000),
          race(2, "7", 5, 502'000), crossing("7", "P1", 502'000, "SFP")});
    EXPECT_GT(FuelToAdd(car(u"7"_qs)), 0);
    feed({crossing("7", "P2", 530'000, "POP")});
    EXPECT_EQ(FuelLeft(car(u"7"_qs)), car(u"7"_qs).FuelCapacity);
    feed({crossing("7", "T3", 560'000), crossing("7", "P3", 595'000, "PIP")});
    EXPECT_EQ(FuelToAdd(car(u"7"_qs)), 0) << "it has just been filled up";
}

/// Nor has the feed told of the lap that ended there.
TEST_F(Fuel, isFilledUpInAStopInALapThatIsNotToldYet)
{
    for (int lap = 1; lap <= 5; ++lap)
        drive(lap, "Green");
    feed({heartbeat("Green", 630), crossing("7", "P2", 630'000, "POP")});
    const TCompetitorInfo &seven = car(u"7"_qs);
    EXPECT_EQ(seven.LastPitLap, 6);
    EXPECT_EQ(FuelLeft(seven), seven.FuelCapacity);
}

/// Servers leave out heartbeats, too.
TEST_F(Fuel, staysUnknownWhenAShortSilenceFollowsALongOne)
{
    for (int lap = 1; lap <= 5; ++lap)
        drive(lap, "Green");
    feed({heartbeat("Green", 550), heartbeat("Green", 650), crossing("7", "T1", 660'000, "SFT"),
          passing("7", 158'000, 660'000), race(2, "7", 6, 660'000),
          "$H,2,\"7\",1," + time(100'000)});
    EXPECT_FALSE(FuelLeft(car(u"7"_qs)));
    feed({heartbeat("Green", 660), heartbeat("Green", 667)});
    EXPECT_FALSE(FuelLeft(car(u"7"_qs)));
}
