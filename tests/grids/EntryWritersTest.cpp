/*
 * Checks the text that a column shows for a car. Most tests build one car and give check() a table
 * of cases, which it works through from top to bottom on that same car. Changes to the car and to
 * the global session records add up on the way, so a case can't be moved or removed without
 * looking at those below it.
 */
#include "Laps.h"
#include "TemporaryDataFolder.h"
#include "WriterTest.h"

#include <QDir>

namespace {

class EntryWriters : public WriterTest
{
protected:
    struct Case
    {
        const char16_t *title;
        const char16_t *text;
        std::function<void(TCompetitorInfo &)> change; ///< stays for the cases that follow
    };
    static void check(TCompetitorInfo &car, const std::vector<Case> &cases)
    {
        for (const Case &test : cases) {
            const QString title = QString::fromUtf16(test.title);
            // Cases with {} have an empty function, which would throw if it were called.
            if (test.change)
                test.change(car);
            EXPECT_EQ(text(title, car), QString::fromUtf16(test.text)) << title.toStdString();
        }
    }
    /// Laps from the first one on; the one in progress has no time yet.
    static TCompetitorInfo &carWithLaps(const std::vector<qint64> &times)
    {
        // Lap 0 is unused and the lap in progress needs an entry, hence two more than there are
        // times. Four times give six entries, laps 1 to 4 and the current lap 5. There must be at
        // least one time, because the smallest is read below.
        TCompetitorInfo &car = addCar(u"7"_qs);
        car.LapList.resize(int(times.size()) + 2);
        for (qint64 time : times)
            car.LapList[++car.Laps].LapTime = time;
        car.BestLapTime = *std::ranges::min_element(times);
        car.CurrentLap = car.Laps + 1;
        return car;
    }
};

} // namespace

TEST_F(EntryWriters, tellWhoItIsAndHowFarItGoes)
{
    SessionRecord.RaceLaps = 60;
    TCompetitorInfo &car = addCar(u"7"_qs);
    car.DriverID = 12;
    car.Driver = u"Ann"_qs;
    // The places won are 5 - 2 = 3. With 55 laps done and 8 projected the car would reach 63, but
    // the race ends at 60; in practice that limit doesn't apply.
    check(car,
          {{u"Team", u"Racers", [](auto &car) { car.TeamName = u" Racers "_qs; }},
           {u"DriverID", u"12", {}},
           {u"DriverID", u"A7/12",
            [](auto &car) {
                car.DriverIDs = {u"LMP2"_qs, u"A7"_qs};
            }},
           {u"DriverID", u"A7", [](auto &car) { car.DriverID = -1; }},
           {u"DriverID", u"", [](auto &car) { car.DriverIDs[1].clear(); }},
           {u"License", u"", {}},
           {u"License", u"Gold",
            [](auto &car) {
                // The licence is found through the driver's name, which must match the car's
                // current driver.
                car.TeamDrivers.append().Name = u"Ann"_qs;
                car.TeamDrivers[0].DriverClassification = u"Gold"_qs;
            }},
           {u"MKR", u"", [](auto &car) { car.Marker = -1; }},
           {u"MKR", u"\u2B9F", [](auto &car) { car.Marker = 5; }},
           {u"Imp", u"", {}},
           {u"Imp", u"3", [](auto &car) { car.StartPosition = 5, car.Position = 2; }},
           {u"L2G", u"", {}}, // no lap since the program joined
           {u"MaxL", u"60", [](auto &car) { car.Laps = 55, car.ProjectedLapsToGo = 8; }},
           {u"MaxL", u"63", [](auto &) { SessionRecord.RunType = u"P"_qs; }}});
}

TEST_F(EntryWriters, rankTheLapsOfACar)
{
    TCompetitorInfo &car = carWithLaps({95'000, 90'500, 60'000, 91'000, 3'600'000});
    // carWithLaps() has taken 60.000 as the best. With 90.500 set, the ranking is 90.500, 91.000
    // and 95.000; the lap of an hour isn't ranked either, so there is no fourth.
    car.BestLapTime = 90'500; // the shorter lap doesn't count
    // TOP_2 is the mean of 90.500 and 91.000, TOP_3 that of all three, 92.167. TOP_4 stays empty
    // for want of a fourth lap.
    check(car,
          {{u"2ndFTime", u"91.000", {}},
           {u"3rdFTime", u"95.000", {}},
           {u"4thFTime", u"0.000", {}},
           {u"TOP_2", u"90.750", {}},
           {u"TOP_4", u"", {}},
           {u"FTwoA", u"90.500",
            [](auto &car) {
                car.LapList[3].TireType = u"A"_qs;
                // Lap 2 is now the fastest with OT and drops out of FTwoOT, where lap 4 with
                // 91.000 takes over. Once that is struck, 95.000 is left.
                car.LapList[2].OTUsed = 3;
            }},
           {u"FTwOT", u"90.500(3)", {}},
           {u"FTwoOT", u"91.000", {}},
           {u"FTwoA", u"90.500", {}},
           {u"TOP_3", u"92.167", {}},
           {u"2ndFTime", u"95.000",
            [](auto &car) { car.LapList[4].Struck = quint8(Strike::ByUser); }},
           {u"FTwoOT", u"95.000", {}},
           {u"DriverFLTime", u"90.500", {}},
           {u"DriverFLTime", u"",
            [](auto &car) {
                car.TeamDrivers.append().Name = u"Ann"_qs;
                // The current driver is not among the team's drivers, so no best lap is known for
                // him.
                car.Driver = u"Bob"_qs;
            }},
           {u"DriverFL", u"4", [](auto &car) {
                car.Driver = u"Ann"_qs;
                car.TeamDrivers[0].BestLapNumber = 4;
            }}});
    EXPECT_EQ(text(u"2ndFTime"_qs, car, {.asSpeed = true}), u"95.000"_qs) << "of no known length";
    SessionRecord.TrackLength = 2.5;
    // 2.5 in 95 seconds is 2.5 * 3600 / 95 in an hour.
    EXPECT_EQ(text(u"2ndFTime"_qs, car, {.asSpeed = true}), u"94.737"_qs);
}

TEST_F(EntryWriters, countTheLapsOfTyres)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    car.StintList.append().StartLap = 1;
    car.CurrentLap = 8;
    // From lap 1 to the current lap 8 are 7 complete laps. A start in lap 0 gives the same. The
    // second stint adds 10 - 8 = 2 under its own type, and the first keeps its 7.
    check(car,
          {{u"TireLaps", u"", {}}, // nobody has told any
           {u"TireLaps", u"7/0/0", [](auto &car) { car.TireType = u"P"_qs; }},
           {u"TireLaps", u"7/0/0", [](auto &car) { car.StintList[0].StartLap = 0; }}, // practice
           {u"TireLaps", u"7/0/2", [](auto &car) {
                car.StintList[0].EndLap = 7;
                car.StintList.append().StartLap = 8;
                car.TireType = u"W"_qs;
                car.CurrentLap = 10;
            }}});
}

TEST_F(EntryWriters, calculateWithTheFuel)
{
    TrackRecord.TrackLength = 2;
    SessionRecord.LapsToGo = 10;
    TCompetitorInfo &car = carWithLaps({90'000, 90'000, 90'000, 90'000});
    // In gallons, like FuelUsed, while TotalFuelUsed is in litres. Between laps 3 and 4 it grows
    // by 3.7854118, which is one gallon.
    car.FuelCapacity = 18;
    car.LapList[4].FuelUsed = 8;
    car.LapList[3].TotalFuelUsed = 37.854118;
    car.LapList[4].TotalFuelUsed = 41.6395298;
    // Of 18 gallons 10 are left for 10 laps of 2 miles, so 2.000 miles per gallon are needed. The
    // four laps took 8 gallons for 8 miles, which is 1.000. In metric units 2.000 becomes 117.607
    // litres per 100 km, and twice the laps to go halve that to 58.804.
    check(car,
          {{u"TMPG", u"2.000", {}},
           {u"LMPG", u"2.000", {}},
           {u"MPG", u"1.000", {}},
           {u"TotalFuel", u"11.00", {}},
           {u"FuelUsed", u"8.00", {}},
           {u"LFuelUsed", u"1.00", {}},
           {u"FuelUsed", u"30.28", [](auto &) { SessionRecord.MetricUnits = true; }},
           {u"TMPG", u"117.607", {}},
           {u"TMPG", u"", [](auto &) { SessionRecord.LapsToGo = 99'999; }},
           {u"TMPG", u"58.804", [](auto &car) { car.ProjectedLapsToGo = 20; }},
           {u"LFuelUsed", u"", [](auto &car) { car.LapList[4].TotalFuelUsed = 0; }},
           {u"TMPG", u"", [](auto &car) {
                SessionRecord.LapsToGo = 10;
                // As much as the car can hold, so nothing is left to calculate with.
                car.LapList[4].FuelUsed = 18;
            }}});

    SessionRecord.SessionCode = u"RAC1"_qs; // the feed tells stops that nobody saw
    car.LapList[1] = car.LapList[2] = {};
    for (const QString &ofStint : {u"FuelUsed"_qs, u"MPG"_qs})
        EXPECT_EQ(text(ofStint, car), QString()) << "joined in lap 3";
    // With a known stop the start of the stint is certain again, and the 18 gallons show as 68.14
    // litres.
    car.LastPitLap = 2;
    EXPECT_EQ(text(u"FuelUsed"_qs, car), u"68.14"_qs);
}

TEST_F(EntryWriters, projectWhereTheTeamCarIsMet)
{
    TCompetitorInfo &us = addCar(u"3"_qs);
    us.RollingAverageTime = 90'000;
    us.LastLapTime = 90'000;
    us.ElapsedTime = 1'000'000;
    TCompetitorInfo &car = addCar(u"7"_qs);
    car.RollingAverageTime = 89'000;
    car.ElapsedTime = 1'004'500;
    // The car is 4.5 seconds behind and gains one second a lap, so it is level after 4.5 laps,
    // shown as negative. If it loses a second a lap instead, the team car has 90 - 4.5 = 85.5
    // seconds to make up before lapping it.
    check(car,
          {{u"L2Pass", u"-", {}},
           {u"L2Pass", u"-4.500", [](auto &) { TeamCarIndex = 0; }},
           {u"L2Pass", u"85.500", [](auto &car) { car.RollingAverageTime = 91'000; }},
           {u"L2Pass", u"-", [](auto &car) { car.ElapsedTime = 500'000; }}, // it has stopped there
           {u"L2Pass", u"-", [](auto &car) { car.RollingAverageTime = 89'000; }},
           {u"L2Pass", u"-", [](auto &car) { car.RollingAverageTime = 0; }}});
}

TEST_F(EntryWriters, showAPictureWhenTheUserHasOne)
{
    const TemporaryDataFolder folder;
    TCompetitorInfo &car = addCar(u"7"_qs);
    car.Make = u"../Ostrand"_qs;
    EXPECT_EQ(text(u"Make"_qs, car), u"../Ostrand"_qs);

    QDir(DataFolder).mkpath(u"images"_qs);
    // Lies where "../Other" would lead from the images folder, so it must not be found.
    QPixmap(8, 8).save(DataFolder + u"Other.png"_qs);
    // The slash of the make is an underscore in the file's name.
    QPixmap(8, 8).save(DataFolder + u"images/.._Ostrand.png"_qs);
    car.Make = u"../Other"_qs;
    EXPECT_FALSE(cell(u"Make"_qs, car).picture) << "a name must not lead out of the folder";
    car.Make = u"../Ostrand"_qs;
    const ResultsCell shown = cell(u"Make"_qs, car);
    ASSERT_TRUE(shown.picture);
    EXPECT_EQ(shown.text, u"../Ostrand"_qs) << "for copies";
    EXPECT_EQ(cell(u"Make"_qs, car).picture, shown.picture) << "cells share it";
}
