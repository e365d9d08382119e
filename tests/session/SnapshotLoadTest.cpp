/*
 * Saves the global session model as a snapshot, alters or clears the model, loads the bytes again
 * and checks what comes back. raceSnapshot fills the model with two cars, lets the caller's damage
 * function change it and saves it; load then hands the bytes to LoadSessionSnapshot. The model
 * still holds the race after raceSnapshot, so a test has to clear or reset it unless it wants to
 * load on top of it. The last two tests leave loading aside and follow stints from the model into
 * StintsTable through SaveStints.
 */
#include "SnapshotLoad.h"
#include "Cars.h"
#include "ClearSession.h"
#include "Laps.h"
#include "Printing.h"
#include "Registry.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "SettingsFile.h"
#include "Stints.h"
#include "StoreFixture.h"

#include <QBuffer>

namespace {

class SnapshotLoadTest : public StoreTest
{
protected:
    void SetUp() override
    {
        ResetModel();
        StoreTest::SetUp();
        ASSERT_TRUE(OpenSessionDatabase(u"live.abs"_qs, true));
    }
    void TearDown() override
    {
        ResetModel();
        StoreTest::TearDown();
    }

    // Gives a car its laps and the sums that go with them. Entry 0 of LapList stays a placeholder,
    // so lap n lies at LapList[n], provided that the car comes with Laps at 0. The times 91000,
    // 90000, 92000 lead to ElapsedTime 91000, 181000, 273000 and to lap 2 as the best. The list
    // must not be empty, as std::min needs an element and LapList[1] gets a crossing.
    static void addLaps(TCompetitorInfo &car, int position, std::initializer_list<int> laps)
    {
        car.Position = position;
        car.ElapsedTime = 0;
        car.LapList.resize(1);
        for (const int time : laps) {
            TLapTimes &lap = car.LapList.append();
            lap.LapNumber = ++car.Laps;
            lap.Position = position;
            lap.LapTime = car.LastLapTime = time;
            lap.ElapsedTime = car.ElapsedTime += time;
            lap.TrackStatus = u"G"_qs;
            lap.LapStatus = u"T"_qs;
        }
        car.BestLapTime = std::min(laps);
        car.BestLapNumber = int(std::min_element(laps.begin(), laps.end()) - laps.begin()) + 1;
        TCrossingInfo &crossing = car.LapList[1].Crossings.append();
        crossing.TimeLine = u"SF"_qs;
        crossing.ElapsedTime = 1000;
        crossing.Lap = 1;
    }

    /// A race that "12" leads before "7".
    static QByteArray raceSnapshot(const std::function<void()> &damage = [] {})
    {
        SessionRecord.SessionCode = u"RACE"_qs;
        SessionRecord.EventName = u"24h/Test"_qs;
        SessionRecord.RunType = u"R"_qs;
        SessionRecord.TrackStatus = u"G"_qs;
        SessionRecord.TimeUnitFactor = 1;
        SessionRecord.Decimals = 3;
        FindOrAddTimeLine(u"SF"_qs, true);
        TSectionData &section = TrackRecord.Sections.append();
        section.Name = u"LAP"_qs;
        section.StartLine = section.EndLine = u"SF"_qs;
        NameClass(1, u"GT"_qs);
        addLaps(addCar(u"12"_qs, u"GT"_qs), 1, {91000, 90000, 92000});
        addLaps(addCar(u"7"_qs, u"GT"_qs), 2, {95000, 94000});
        // Lower than the best lap of 90000, so a load that worked it out from the laps would be
        // noticed.
        CompetitorList[0].OverallBestTime = 88000; // as the feed told it
        TStint stint;
        stint.SessionCode = u"RACE"_qs;
        stint.StartTime = 90000;
        stint.EndTime = 181000;
        CompetitorList[0].StintList = {stint, stint};
        CompetitorList[0].StintList[1].StartTime = 181000;
        CompetitorList[0].StintList[1].EndTime = 0;
        damage();
        QBuffer buffer;
        buffer.open(QIODevice::WriteOnly);
        EXPECT_TRUE(SaveSessionSnapshot(buffer));
        return buffer.data();
    }

    static bool load(QByteArray bytes)
    {
        QBuffer buffer(&bytes);
        buffer.open(QIODevice::ReadOnly);
        return LoadSessionSnapshot(buffer);
    }
};

TEST_F(SnapshotLoadTest, rebuildsWhatAStreamDoesNotCarry)
{
    const QByteArray race = raceSnapshot();
    ClearModel();
    SessionRecord.SessionCode = u"LIVE"_qs;
    NameClass(0, u"LMP"_qs);
    addLaps(addCar(u"3"_qs, u"LMP"_qs), 1, {60000});
    SortByBestTime();

    // One missing byte at the end must refuse the whole stream, and the order worked out for the
    // live session has to survive too.
    EXPECT_FALSE(load(race.chopped(1)));
    EXPECT_EQ(numbers(BestTimeOrder), u"3"_qs);

    ASSERT_TRUE(load(race));
    EXPECT_EQ(numbers(LiveOrder), u"12 7"_qs);
    EXPECT_EQ(numbers(BestTimeOrder), u"12 7"_qs);
    EXPECT_EQ(LapChart[2][2].Number, u"7"_qs);
    const TCompetitorInfo &car = CompetitorList[LiveOrder[1].Index];
    EXPECT_EQ(car.SecondBestLapTime, 91000);
    EXPECT_EQ(car.OverallBestTime, 88000);
    EXPECT_EQ(car.ClassPosition, 1);
    EXPECT_EQ(GetClassName(car.ClassIndex), u"GT"_qs);
    EXPECT_EQ(ClassList[car.ClassIndex].BestLapTime, 90000) << "not that of the former session";
}

TEST_F(SnapshotLoadTest, whatTheUserHasSetStays)
{
    // The stream says selected, 9 and 95000 for both cars; what is set on this side has to win
    // over it.
    const QByteArray race = raceSnapshot([] {
        FindOrAddTimeLine(u"T1"_qs, true);
        TCrossingInfo &crossing = CompetitorList[0].LapList[1].Crossings.append();
        crossing.TimeLine = u"T1"_qs;
        crossing.ElapsedTime = 31000;
        for (TCompetitorInfo &car : CompetitorList) {
            car.Selected = true;
            car.GreenFuelEconomy = 9;
            car.CustomAverageLapTime = 95000;
        }
    });
    TCompetitorInfo &own = CompetitorList[0]; // the other car isn't known here yet
    own.CustomAverageLapTime = 93000;
    SaveCarColors(own);
    CompetitorList.resize(1);
    // Defined only here, after the stream was made. Its time has to be worked out from the
    // crossings in the stream: 31000 at T1 less 1000 at SF is 30000.
    TSectionData &section = TrackRecord.Sections.append();
    section.Name = u"Esses"_qs;
    section.StartLine = u"SF"_qs;
    section.EndLine = u"T1"_qs;
    section.SectionType = u"C"_qs;
    SettingsFile fuel(DataFolder + u"FuelEconomy.ini"_qs);
    fuel.setNumber(u"Car_7"_qs, u"Green"_qs, 5);
    fuel.update();

    ASSERT_TRUE(load(race));
    const TCompetitorInfo &car = CompetitorList[0], &other = CompetitorList[1];
    EXPECT_EQ(std::pair(car.Selected, other.Selected), std::pair(true, false));
    // 7 takes 5 from its entry in FuelEconomy.ini; 12 has no entry and gets 3.25. The 9 of the
    // stream reaches neither.
    EXPECT_EQ(std::pair(car.GreenFuelEconomy, other.GreenFuelEconomy), std::pair(3.25, 5.0));
    EXPECT_EQ(car.CustomAverageLapTime, 93000);
    const TSectionTimes *time = sectionOfLap(car, 1, GetSectionIndex(u"Esses"_qs));
    EXPECT_TRUE(time && time->SectionTime == 30000);
}

TEST_F(SnapshotLoadTest, olderFilesTellStruckLapsInsteadOfHowTheyEnded)
{
    const QByteArray race = raceSnapshot([] {
        TCompetitorInfo &car = CompetitorList[0];
        // The status texts tell only that a lap was struck. Whether it ended in the pits follows
        // from the pit stops: lap 2 has one and counts as a pit lap, lap 3 has none and stays a
        // timed lap.
        car.PitStopList.append().Lap = 2;
        car.LapList[2].LapStatus = u"INVALIDATED"_qs;
        car.LapList[3].LapStatus = u"TOWLAP"_qs;
    });
    ASSERT_TRUE(load(race));
    const TLapTimesArray &laps = CompetitorList[LiveOrder[1].Index].LapList;
    EXPECT_TRUE(strikeOf(laps[2]) == Strike::ByUser && isPitLap(laps[2]));
    EXPECT_TRUE(strikeOf(laps[3]) == Strike::AsTowed && isTimedLap(laps[3]));
}

TEST_F(SnapshotLoadTest, numbersAreHeldToTheLimits)
{
    const std::function<void()> damages[] = {
        [] { CompetitorList[0].Laps = 2'000'000'000; },
        [] { CompetitorList[1].Position = 70'000; },
        [] { CompetitorList[1].ClassIndex = 1'000'000; },
        [] { CompetitorList[1].LapList[1].Position = -5; },
        [] { CompetitorList[1].LapList[1].Struck = 200; },
        [] { SessionRecord.TimeUnitFactor = 1'000'000; },
        [] { SessionRecord.Decimals = 90; },
    };
    for (const auto &damage : damages) {
        ResetModel();
        const QByteArray damaged = raceSnapshot(damage);
        // Removes the race that raceSnapshot left in the model, so the one car counted after the
        // refused load is the 3 added next.
        ResetModel();
        addLaps(addCar(u"3"_qs, u"LMP"_qs), 1, {60000});
        EXPECT_FALSE(load(damaged));
        EXPECT_EQ(CompetitorList.size(), 1);
    }
    ResetModel();
    // An infinite time isn't refused but read as 0. The model still holds the infinity when the
    // load begins, so the 0 must come from loading.
    ASSERT_TRUE(load(raceSnapshot([] { SessionRecord.ElapsedSeconds = qInf(); })));
    EXPECT_EQ(SessionRecord.ElapsedSeconds, 0);
}

TEST_F(SnapshotLoadTest, savedStintsReplaceThoseOfTheirSession)
{
    raceSnapshot();
    // A row of another session that both saves have to leave alone: with two stints of RACE it
    // makes 3 rows, and with one after the list is cut, 2.
    StintsTable.insert({{"SessionCode", u"OTHER"}, {"Number", u"12"}});
    SaveStints(false);
    EXPECT_EQ(StintsTable.count(), 3);
    CompetitorList[0].StintList.resize(1);
    SaveStints(true);
    EXPECT_EQ(StintsTable.count(), 2);
    EXPECT_GT(
        StintsTable.find({{"SessionCode", u"RACE"}, {"Number", u"12"}, {"Status", u"COMPLETED"}}),
        0);
}

TEST_F(SnapshotLoadTest, stintsTakeThePlaceOfThoseThatTheFileTellsOtherwise)
{
    using Stints = std::vector<std::pair<int, int>>; // from, to; 0 = it runs
    // In thousandths this is 2000, the time up to which the told stints reach. In the last case
    // the stored times from 2500 on lie after it and have to stay.
    SessionRecord.ElapsedSeconds = 2;
    // Each case holds the rows in the table, the stints in the model and the rows wanted after
    // saving. In the second, the told stint without a seen start ends at 1500 like a stored one,
    // which keeps its start of 800, while the told 1520 takes the place of 1600.
    const struct
    {
        Stints stored, told, expected;
    } cases[] = {
        // The program was started again, and has missed the stops.
        {{{0, 900}, {900, 0}},
         {{0, 780}, {800, 1500}, {1520, 0}},
         {{0, 780}, {800, 1500}, {1520, 0}}},
        // The other copy has joined later.
        {{{0, 780}, {800, 1500}, {1600, 0}},
         {{NotSeen, 1500}, {1520, 0}},
         {{0, 780}, {800, 1500}, {1520, 0}}},
        {{{0, 780}}, {{NotSeen, 0}}, {{NotSeen, 0}, {0, 780}}},
        // It has left earlier.
        {{{0, 780}, {800, 2500}, {2600, 3000}, {3100, 0}},
         {{0, 780}, {800, 0}},
         {{0, 780}, {800, 2500}, {2600, 3000}, {3100, 0}}},
    };
    TCompetitorInfo &car = addCar(u"12"_qs);
    for (const auto &[stored, told, expected] : cases) {
        StintsTable.clear();
        for (const auto &[from, to] : stored)
            StintsTable.insert({{"SessionCode", QString()},
                                {"Number", car.Number},
                                {"TransponderID", car.TransponderID},
                                {"StartTime", from},
                                {"EndTime", to > 0 ? SqlValue(to) : SqlValue()}});
        car.StintList.clear();
        for (const auto &[from, to] : told) {
            TStint &stint = car.StintList.append();
            stint.StartTime = from;
            stint.EndTime = to;
        }
        SaveStints(false);
        Stints rows;
        // SQLite sorts NULL before numbers, so a start that was not seen comes first. isNull is
        // asked because such a start has to be told from one at 0.
        for (Query row = StintsTable.select(u"ORDER BY StartTime"_qs); row.next();)
            rows.emplace_back(row.isNull("StartTime") ? NotSeen : int(row.integer("StartTime")),
                              int(row.integer("EndTime")));
        EXPECT_EQ(rows, expected);
    }
}

} // namespace
