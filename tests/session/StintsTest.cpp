#include "Stints.h"
#include "Derived.h"
#include "LapCharts.h"
#include "Laps.h"
#include "Model.h"
#include "Printing.h"
#include "SessionLoad.h"
#include "Silence.h"
#include "StoreFixture.h"

namespace {

class Stints : public StoreTest
{
protected:
    void SetUp() override
    {
        ResetModel();
        StoreTest::SetUp();
        ASSERT_TRUE(OpenSessionDatabase(u"session.abs"_qs, true));
        SessionRecord.SessionCode = u"R1"_qs;
        car.Number = u"7"_qs;
        car.Driver = u"Smith"_qs;
        car.Status = u"Active"_qs;
    }

    /// The car comes to a time line.
    void cross(qint32 time, int lap)
    {
        car.Location.LastCrossingTime = time;
        car.CurrentLap = lap;
    }

    static QString text(const QString &driver, qint64 startLap, qint64 startTime, qint64 endLap,
                        qint64 endTime)
    {
        QString stint = u"%1 %2@%3"_qs.arg(driver).arg(startLap).arg(startTime);
        return endTime == 0 ? stint : stint + u"-%1@%2"_qs.arg(endLap).arg(endTime);
    }
    /// "Smith 1@0-12@600, Jones 13@640": the stints in memory, when the table holds the same.
    QString stints() const
    {
        QStringList kept, stored;
        for (const TStint &stint : car.StintList)
            kept.append(text(stint.DriverName, stint.StartLap, stint.StartTime, stint.EndLap,
                             stint.EndTime));
        Query rows =
            StintsTable.select(u"WHERE SessionCode = 'R1' AND Number = '7' ORDER BY IDX"_qs);
        while (rows.next()) {
            const bool runs = rows.isNull("EndLap");
            EXPECT_EQ(rows.text("Status"), runs ? u"RUNNING"_qs : u"COMPLETED"_qs);
            stored.append(text(rows.text("DriverName"), rows.integer("StartLap"),
                               rows.isNull("StartTime") ? NotSeen : rows.integer("StartTime"),
                               rows.integer("EndLap"), rows.integer("EndTime")));
        }
        EXPECT_EQ(kept.join(u", "), stored.join(u", "));
        return kept.join(u", ");
    }

    TCompetitorInfo car;
};

} // namespace

TEST_F(Stints, areTheSameInTheTableAsInMemory)
{
    UpdatePitDriverChange(car); // the entry list names the driver
    EXPECT_EQ(stints(), u""_qs);
    UpdateStintRow(car, 0, 0);
    cross(2000, 1);
    StartDriverStint(car);
    EXPECT_EQ(stints(), u"Smith 1@0"_qs);

    // Into the pits, where the next driver takes over. He starts at the pit exit.
    cross(600000, 12);
    car.Status = u"In Pit"_qs;
    CloseStint(car, 600000, 12);
    cross(605000, 13);
    StartDriverStint(car);
    EXPECT_EQ(stints(), u"Smith 1@0-12@600000"_qs);
    car.Driver = u"Jones"_qs;
    UpdatePitDriverChange(car);
    car.Status = u"Active"_qs;
    car.StintList.last().StartTime = 640000;
    StartDriverStint(car);
    EXPECT_EQ(stints(), u"Smith 1@0-12@600000, Jones 13@640000"_qs);
    EXPECT_EQ(car.StintStartTime, 640000);

    // Stalled, and running again.
    car.Status = u"(Active)"_qs;
    CloseStint(car, 700000, 14);
    car.Status = u"Active"_qs;
    cross(900000, 15);
    StartDriverStint(car);
    EXPECT_EQ(stints(), u"Smith 1@0-12@600000, Jones 13@640000-14@700000, Jones 15@700000"_qs);

    // He was another one, who is told late. Then a change without a stop, and the checkered flag.
    // What the car does after it is no stint.
    car.Driver = u"Green"_qs;
    UpdatePitDriverChange(car);
    cross(920000, 16);
    car.Driver = u"Brown"_qs;
    UpdatePitDriverChange(car);
    car.TrackStatus = u"K"_qs;
    cross(950000, 17);
    CloseStint(car);
    cross(990000, 18);
    CloseStint(car);
    StartDriverStint(car);
    EXPECT_EQ(stints(),
              u"Smith 1@0-12@600000, Jones 13@640000-14@700000, Green 15@700000-16@920000, "
              "Brown 16@920000-17@950000"_qs);
}

TEST_F(Stints, endAtAStopThatNoLineHasTold)
{
    car.LapList.resize(5);
    for (int lap = 1; lap < 5; ++lap)
        car.LapList[lap].ElapsedTime = lap * 100000;
    UpdateStintRow(car, 0, 1);
    car.LastPitLap = 1;
    followDriver(car, 2);
    EXPECT_EQ(stints(), u"Smith 1@0-1@100000, Smith 2@100000"_qs);

    DynArray<TStint> joined = car.StintList.clone();
    joined.resize(1);
    joined[0].EndTime = joined[0].EndLap = 0;
    CorrectStints(car, joined);
    followDriver(car, 3);
    EXPECT_EQ(stints(), u"Smith 1@0"_qs) << "the user knows better";

    // The pit lane has lines, but none ever sees a car: only the name tells of a change.
    SessionRecord.SessionCode = u"RMON"_qs;
    car.Driver = u"Jones"_qs;
    followDriver(car, 4);
    ASSERT_EQ(car.StintList.size(), 2);
    EXPECT_EQ(car.StintList[0].DriverName, u"Smith"_qs);
    EXPECT_EQ(car.StintList[1].StartLap, 4);
}

/// No line tells the stop, and the user enters it some laps later.
TEST_F(Stints, thatAreOpenedLateBeginWhenTheCarDroveOff)
{
    UpdateStintRow(car, 0, 1);
    CloseStint(car, 200000, 2);
    car.BestLapTime = 100000;
    car.LapList.resize(6);
    for (int lap = 1; lap < 6; ++lap)
        car.LapList[lap].ElapsedTime = lap * 100000 + (lap > 2 ? 60000 : 0);
    car.LapList[3].LapStatus = u"P"_qs;
    car.Laps = 5;
    cross(560000, 6);
    followDriver(car, 5);
    EXPECT_EQ(stints(), u"Smith 1@0-2@200000, Smith 3@260000"_qs);

    TLapTimes &lap = car.LapList[3];
    const qint64 end = std::exchange(lap.ElapsedTime, 0);
    EXPECT_EQ(droveOffAt(car, 200000, 3), 260000) << "nobody has seen its end";
    lap.ElapsedTime = end;
    car.Location.LastCrossingDateTime = 1;
    EXPECT_EQ(droveOffAt(car, 200000, 3), 360000) << "it ended in the pits";
}

/// Where the pit lane is seen, drivers change there, on the grid under the red flag, or while the
/// feed is silent.
TEST_F(Stints, areOfTheDriverWhoIsToldLate)
{
    car.Location.LastCrossingDateTime = 1;
    car.LapList.resize(10);
    const auto drive = [this](int laps, const QString &driver) {
        car.Laps = laps;
        car.LapList[laps].ElapsedTime = laps * 100000;
        cross(laps * 100000 + 1, laps + 1);
        car.Driver = driver;
        UpdatePitDriverChange(car);
        followDriver(car, laps);
    };
    UpdateStintRow(car, 0, 1);
    drive(1, u"Smith"_qs);
    drive(2, u"Jones"_qs);
    EXPECT_EQ(stints(), u"Jones 1@0"_qs);
    EXPECT_EQ(car.LapList[1].Driver, u"Jones"_qs);

    LatestLongSilence = {210000, 250000};
    drive(3, u"Green"_qs);
    EXPECT_EQ(stints(), u"Jones 1@0-2@210000, Green 3@250000"_qs);

    const auto stopField = [](qint32 from, qint32 until) {
        FlagPeriods = {{.TrackStatus = u"R"_qs, .StartTime = from},
                       {.TrackStatus = u"G"_qs, .StartTime = until}};
        SessionRecord.ElapsedSeconds = until / 1000;
    };
    stopField(320000, 370000);
    drive(4, u"Brown"_qs);
    EXPECT_EQ(stints(), u"Jones 1@0-2@210000, Brown 3@250000"_qs) << "he took over at the stop";
    drive(5, u"Brown"_qs);
    stopField(520000, 570000);
    drive(6, u"Green"_qs);
    EXPECT_EQ(stints(), u"Jones 1@0-2@210000, Brown 3@250000-5@520000, Green 6@570000"_qs);

    drive(7, u"Green"_qs);
    drive(8, u"Green"_qs);
    LatestLongSilence = {820000, 850000};
    car.BestLapTime = 95000; // it was too fast for a stop
    drive(9, u"White"_qs);
    EXPECT_EQ(stints(), u"Jones 1@0-2@210000, Brown 3@250000-5@520000, White 6@570000"_qs);
}

/// The line is lost soon behind a stop, until after the next one.
TEST_F(Stints, endInALongSilenceSoonBehindAStop)
{
    car.Location.LastCrossingDateTime = 1;
    car.LapList.resize(36);
    car.LapList[11].ElapsedTime = 1'140'000;
    UpdateStintRow(car, 1'040'000, 11);
    car.BestLapTime = 98'000;
    cross(3'640'000, 36);
    LatestLongSilence = {1'200'000, 3'600'000};
    car.Driver = u"Jones"_qs;
    followDriver(car, 35);
    EXPECT_EQ(stints(), u"Smith 11@1040000-11@1200000, Jones 12@3600000"_qs);
}

TEST_F(Stints, writeNoRowForALapWithoutNews)
{
    StartDriverStint(car);
    const qint64 row = StintsTable.find({{"Number", u"7"}});
    StintsTable.update(row, {{"DriverName", u"unwritten"}});
    cross(50000, 2);
    StartDriverStint(car);
    EXPECT_EQ(StintsTable.find({{"DriverName", u"unwritten"}}), row);
    car.ClassName = u"GT"_qs;
    StartDriverStint(car);
    EXPECT_EQ(StintsTable.find({{"DriverName", u"Smith"}, {"Class", u"GT"}}), row);
}

TEST_F(Stints, ofTwoEntriesWithOneNumberStayApart)
{
    TCompetitorInfo other = car;
    other.TransponderID = 500;
    StartDriverStint(car);
    StartDriverStint(other);
    CloseStint(other, 60000, 2);
    EXPECT_GT(StintsTable.find({{"TransponderID", 0}, {"Status", u"RUNNING"}}), 0);
    EXPECT_GT(StintsTable.find({{"TransponderID", 500}, {"Status", u"COMPLETED"}}), 0);
}

TEST_F(Stints, areDriven)
{
    UpdateStintRow(car, 0, 1);
    cross(600000, 12);
    car.Driver = u"Jones"_qs; // of the next run: this one is over
    UpdatePitDriverChange(car);
    CompetitorList.append(car);
    EndAllStints();
    car = CompetitorList[0];
    EXPECT_EQ(stints(), u"Smith 1@0-12@600000"_qs);
}

TEST_F(Stints, endWithinTheSession)
{
    SessionRecord.TimeLimitSeconds = 3600;
    SessionRecord.StartDateTime = 46000.5;
    cross(1000, 1);
    UpdateStintRow(car);
    CloseStint(car, 999);
    EXPECT_EQ(stints(), u"Smith 1@1000"_qs);
    CloseStint(car, 3650000, 40);
    EXPECT_EQ(stints(), u"Smith 1@1000-40@3600000"_qs);
    EXPECT_DOUBLE_EQ(car.StintList.last().EndTOD, 46000.5 + 1 / 24.0);
}

TEST_F(Stints, holdNoTimePenalty)
{
    cross(1000, 1);
    UpdateStintRow(car);
    car.Laps = 1;
    car.LapList.resize(2);
    car.LapList[1].ElapsedTime = 90000;
    car.ElapsedTime = 120000;
    cross(95000, 2);
    CloseStint(car);
    EXPECT_EQ(stints(), u"Smith 1@1000-2@95000"_qs);
    ResumeStint(car);
    EndStintAtLastLap(car);
    EXPECT_EQ(stints(), u"Smith 1@1000-1@90000"_qs);
}

TEST_F(Stints, ofNoTimeGiveWayToTheNext)
{
    cross(1000, 1);
    UpdateStintRow(car);
    CloseStint(car, 1000, 1);
    car.Driver = u"Jones"_qs;
    UpdateStintRow(car, 1000, 1);
    EXPECT_EQ(stints(), u"Jones 1@1000"_qs);
}

TEST_F(Stints, goOnAfterTheProgramWasStartedAgain)
{
    CompetitorsTable.insert({{"SessionCode", u"R1"}, {"Number", u"7"}, {"TransponderID", 0}});
    StintsTable.insert({{"SessionCode", u"R1"},
                        {"Number", u"7"},
                        {"TransponderID", 0},
                        {"DriverName", u"Smith"},
                        {"StartLap", 1},
                        {"StartTime", 0},
                        {"EndLap", 12},
                        {"EndTime", 600000},
                        {"Status", u"COMPLETED"}});
    StintsTable.insert({{"SessionCode", u"Q1"},
                        {"Number", u"7"},
                        {"StartLap", 1},
                        {"StartTime", 900000},
                        {"Status", u"RUNNING"}});
    for (int start = 0; start < 2; ++start) {
        LoadSessionFromDatabase(0, SessionLoad::Extent::Present);
        ASSERT_EQ(CompetitorList.size(), 1);
        car = CompetitorList[0];
        car.Status = u"Active"_qs;
        SessionRecord.TrackStatus = u"G"_qs;
        cross(1000000, 20);
        StartDriverStint(car);
        EXPECT_EQ(car.StintList.last().StartLap, 13);
        EXPECT_EQ(car.StintList.last().StartTime, 600000);
        EXPECT_EQ(StintsTable.count(), 3);
    }
}

TEST_F(Stints, beginWhereSomebodyHasSeenIt)
{
    struct
    {
        int firstLap; ///< that the program has seen
        int pitLap;
        const char16_t *stint;
    } const cases[] = {
        {1, 0, u"Smith 1@0"}, {6, 0, u"Smith 0@-1"}, {6, 4, u"Smith 5@-1"}, {6, 6, u"Smith 7@600"}};
    for (const auto &[firstLap, pitLap, stint] : cases) {
        car.StintList.clear();
        StintsTable.clear();
        car.Laps = 7;
        car.LastPitLap = pitLap;
        car.LapList = TLapTimesArray(8);
        for (int lap = firstLap; lap <= car.Laps; ++lap) {
            car.LapList[lap].LapTime = 100;
            car.LapList[lap].ElapsedTime = 100 * lap;
        }
        StartDriverStint(car);
        EXPECT_EQ(stints(), QString::fromUtf16(stint));
    }
}

TEST_F(Stints, countTheirLaps)
{
    struct Lap
    {
        const char *flag;
        int time;
        const char *status = "T";
    };
    car.LapList.append().TrackStatus = u"U"_qs;
    for (const Lap &given : std::initializer_list<Lap>{{"G", 100}, // a stint begins after this one
                                                       {"G", 90},
                                                       {"G", 92},
                                                       {"Y", 200},
                                                       {"G", 140}, // the restart
                                                       {"G", 96},
                                                       {"G", 130, "P"},
                                                       {"G", 120},
                                                       {"", 0}}) {
        TLapTimes &lap = car.LapList.append();
        lap.TrackStatus = QString::fromLatin1(given.flag);
        lap.LapTime = given.time * 1000;
        lap.LapStatus = QString::fromLatin1(given.status);
    }
    car.Laps = 8;
    CompetitorList.append(car);
    TCompetitorInfo &listed = CompetitorList.last();
    UpdateStintRow(listed, 0, 1);
    UpdateStintRow(listed, 100000, 2);

    Ensure(Derived::StintStatistics);
    const TStint &running = listed.StintList.last();
    EXPECT_EQ(running.GreenLaps, 5);
    EXPECT_EQ(running.YellowLaps, 2);
    EXPECT_EQ(running.BestLap, 2);
    EXPECT_DOUBLE_EQ(running.BestLapTime, 90);
    EXPECT_DOUBLE_EQ(running.AverageLapTime, (90 + 92 + 200 + 140 + 96 + 130 + 120) / 7.0);
    EXPECT_DOUBLE_EQ(running.GreenAverage, (90 + 92 + 96) / 3.0);
    EXPECT_DOUBLE_EQ(running.YellowAverage, 170);

    listed.LapList[4].LapTime = 900'000; // a red flag
    LapChanged(4);
    Ensure(Derived::StintStatistics);
    EXPECT_EQ(running.YellowLaps, 2);
    EXPECT_DOUBLE_EQ(running.YellowAverage, 140);

    listed.LapList[2].LapTime = 94000; // corrected by the timekeepers
    LapChanged(2);
    Ensure(Derived::StintStatistics);
    EXPECT_EQ(running.BestLap, 3);
    EXPECT_DOUBLE_EQ(running.GreenAverage, (94 + 92 + 96) / 3.0);

    listed.LapList[6].ElapsedTime = 800'000; // a caution came and went
    TFlagInfo &caution = FlagPeriods.append();
    caution.TrackStatus = u"Y"_qs;
    caution.StartTime = 730'000;
    LapChanged(6);
    Ensure(Derived::StintStatistics);
    EXPECT_DOUBLE_EQ(running.GreenAverage, (94 + 92) / 2.0);

    listed.LapList[3].Struck = quint8(Strike::ByUser);
    LapChanged(3);
    Ensure(Derived::StintStatistics);
    EXPECT_EQ(running.BestLap, 2);

    CloseStint(listed, 400000, 4);
    Ensure(Derived::StintStatistics);
    EXPECT_EQ(running.GreenLaps, 2);
    EXPECT_EQ(running.YellowLaps, 1);

    listed.LapList[3].TrackStatus = u"R"_qs; // a short one
    LapChanged(3);
    Ensure(Derived::StintStatistics);
    EXPECT_EQ(running.YellowLaps, 2);
    EXPECT_DOUBLE_EQ(running.YellowAverage, 0);

    CloseStint(listed, 400000, 2);
    Ensure(Derived::StintStatistics);
    EXPECT_DOUBLE_EQ(running.BestLapTime, 94) << "a stint of one lap";
}

TEST_F(Stints, averageNoStopThatTheFeedDoesNotTell)
{
    car.LapList.append();
    for (const int time : {100, 90, 92, 130, 94}) {
        TLapTimes &lap = car.LapList.append();
        lap.TrackStatus = u"G"_qs;
        lap.LapTime = time * 1000;
        lap.LapStatus = u"T"_qs;
    }
    car.Laps = 5;
    car.Location.LastTimeLine = u"SF"_qs; // only passings
    CompetitorList.append(car);
    UpdateStintRow(CompetitorList.last(), 0, 1);
    UpdateStintRow(CompetitorList.last(), 100000, 2);
    Ensure(Derived::StintStatistics);
    const TStint &running = CompetitorList.last().StintList.last();
    EXPECT_EQ(running.GreenLaps, 4);
    EXPECT_DOUBLE_EQ(running.GreenAverage, (90 + 92 + 94) / 3.0);
}
