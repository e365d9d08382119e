#include "LiveCells.h"
#include "DateTimes.h"
#include "DisplaySettings.h"
#include "LiveTrack.h"
#include "Registry.h"
#include "TemporaryDataFolder.h"

#include <functional>

namespace {

using LiveCellsTest = LiveTrack;

constexpr Color None = CellLook::Unset;
constexpr Color Yellow = 0x00FFFF;

/// The second of two cars. The leader has the better best lap.
TCompetitorInfo &secondOfTwo()
{
    CompetitorList.clear();
    LiveOrder.clear();
    TCompetitorInfo &p1 = LiveTrack::addRunner(u"1"_qs);
    p1.BestLapTime = 121'000;
    p1.BestLap = LiveTrack::lapOf({29'950, 29'900, 2'000, 29'900, 29'900}, 0);
    return LiveTrack::addRunner(u"2"_qs);
}

} // namespace

TEST_F(LiveCellsTest, tellWhatALapIsWorth)
{
    const auto nothing = [](TCompetitorInfo &, LiveOptions &) {};
    const auto keeps = [](TCompetitorInfo &, LiveOptions &options) {
        options.clearsOnNewLap = false;
    };
    const auto newLap = [](TCompetitorInfo &car, LiveOptions &) {
        car.LapList.resize(3);
        HoldTime = 0;
    };
    const struct
    {
        const char *what;
        std::function<void(TCompetitorInfo &, LiveOptions &)> change;
        QString title, text;
        Color background;
    } cases[] = {
        {"a better lap", nothing, u"Proj."_qs, u"121.950"_qs, ColorPersonalBest},
        {"its speed", nothing, u"Proj.*"_qs, u"118.081"_qs, ColorPersonalBest},
        {"", nothing, u"± FLT"_qs, u"-0.050"_qs, ColorPersonalBest},
        {"", nothing, u"± P1"_qs, u"0.950"_qs, None},
        {"a place gained", [](auto &car, auto &) { car.TrackProgressPosition = 1; }, u"P+"_qs,
         u"1"_qs, ColorPersonalBest},
        {"fewer than six cars", nothing, u"± P6"_qs, QString(), None},
        {"the best one of all", [](auto &car, auto &) { car.ProjectedTime = 120'900; }, u"Proj."_qs,
         u"120.900"_qs, ColorSessionBest},
        {"too early to tell",
         [](auto &car, auto &) {
             car.ProjectedTime = 120'900;
             car.Location.LineDistance = 1609;
         },
         u"Proj."_qs, u"120.900"_qs, ColorPersonalBest},
        {"just behind the line", [](auto &, auto &) { HoldTime = 100'000; }, u"Proj."_qs,
         u"122.000"_qs, ColorPersonalBest},
        {"", [](auto &, auto &) { HoldTime = 100'000; }, u"± FLT"_qs, u"0.000"_qs,
         ColorPersonalBest},
        {"", [](auto &, auto &) { HoldTime = 100'000; }, u"± P1"_qs, u"1.000"_qs, None},
        {"a struck lap",
         [](auto &car, auto &) {
             HoldTime = 100'000;
             car.BestLapTime = NoLapTime();
         },
         u"Proj."_qs, u"122.000"_qs, None},
        {"out of the pits", [](auto &car, auto &) { car.LastPitLap = 3; }, u"Proj."_qs,
         u"Out Lap"_qs, None},
        {"on the way home", [](auto &car, auto &) { car.TrackStatus = u"K"_qs; }, u"Proj."_qs,
         QString(), None},
        {"before the start",
         [](auto &car, auto &) {
             car = addCar(u"3"_qs);
             SessionRecord.ElapsedSeconds = 0.5;
         },
         u"Proj."_qs, u"Pace Lap"_qs, None},
        {"a car that has no lap", [](auto &car, auto &) { car = addCar(u"3"_qs); }, u"FL"_qs,
         QString(), None},
        {"a lap down", [](auto &car, auto &) { car.LapsBehindLeader = 1; }, u"Lap"_qs, u"3"_qs,
         ColorLappedCar},

        {"better than P1", nothing, u"S1"_qs, u"29.900"_qs, ColorSessionBest},
        {"", nothing, u"DS1"_qs, u"-0.100"_qs, ColorSessionBest},
        {"", [](auto &, auto &) { DeltaPercentage = true; }, u"DS1"_qs, u"-0.333"_qs,
         ColorSessionBest},
        {"worse than all", nothing, u"S2"_qs, u"30.100"_qs, None},
        {"not there yet", nothing, u"TRAP"_qs, QString(), None},
        {"of the lap before, half a lap ago", nothing, u"S4"_qs, QString(), None},
        {"... and before that", [](auto &, auto &) { SessionRecord.ElapsedSeconds = 990; },
         u"S4"_qs, u"30.000"_qs, ColorPersonalBest},
        {"under yellow",
         [](auto &car, auto &) { car.LapList[3].SectionTimes[1].TrackStatus = u"Y"_qs; }, u"S2"_qs,
         u"30.100"_qs, Yellow},
        {"a new lap", newLap, u"S1"_qs, QString(), None},
        {"a new lap", newLap, u"Proj."_qs, QString(), None},
        {"kept until the car gets there again", keeps, u"TRAP"_qs, u"180.000"_qs, None},
        {"", keeps, u"DTRAP"_qs, QString(), None},
        {"",
         [](auto &car, auto &options) {
             options.clearsOnNewLap = false;
             car.BestLap = lapOf({30'000, 30'000, 2'500, 30'000, 30'000}, 0);
         },
         u"DTRAP"_qs, u"36.000"_qs, None},
        {"on a track of unknown length", [](auto &, auto &) { SessionRecord.TrackLength = 0; },
         u"FastSpeed"_qs, u"122.000"_qs, None},
        {"a lap that begins behind the safety car",
         [](auto &car, auto &) {
             SessionRecord.TrackStatus = u"Y"_qs;
             car.TimeToLine = 0;
         },
         u"Proj."_qs, QString(), None},
        {"... just behind the line", [](auto &, auto &) { HoldTime = 100'000; }, u"± P1"_qs,
         u"1.000"_qs, None},
    };
    for (const auto &test : cases) {
        TCompetitorInfo &car = secondOfTwo();
        SessionRecord.ElapsedSeconds = 1000;
        HoldTime = 5000;
        DeltaPercentage = false;
        LiveOptions options;
        test.change(car, options);
        RowLook row;
        row.car = &car;
        const CellView cell = LiveCells(options).row(row, {LiveColumn::of(test.title)}).front();
        EXPECT_EQ(cell.text, test.text) << test.what << ", " << qPrintable(test.title);
        EXPECT_EQ(cell.look.background, test.background)
            << test.what << ", " << qPrintable(test.title);
    }
}

TEST_F(LiveCellsTest, inARaceP1IsWhoHasTheBestLap)
{
    secondOfTwo();
    addRunner(u"3"_qs).BestLapTime = 120'000;
    SessionRecord.RunType = u"R"_qs;
    BestTimeOrder = {{}, {2, 0}, {0, 0}, {1, 0}};
    TCompetitorInfo &car = CompetitorList[1];
    car.ProjectedTime = 120'900; // the leader's best is 121.000
    RowLook row;
    row.car = &car;
    const auto cells =
        LiveCells({}).row(row, {LiveColumn::of(u"± P1"_qs), LiveColumn::of(u"Proj."_qs)});
    EXPECT_EQ(cells[0].text, u"0.900"_qs);
    EXPECT_EQ(cells[1].look.background, ColorPersonalBest);
}

TEST_F(LiveCellsTest, aListOfOneClassHasThePlacesOfAllAndItsOwnLeader)
{
    secondOfTwo();
    CompetitorList[0].ClassName = u"GT"_qs;
    for (const QString &number : {u"3"_qs, u"4"_qs})
        addRunner(number);
    TeamCarIndex = 3;
    SessionRecord.RunType = u"P"_qs;
    CompetitorList[3].TrackProgressPosition = 3;
    const LiveOptions options{.listed = ListedCars({.excludeOtherClasses = true})};
    RowLook row;
    row.car = &CompetitorList[3];
    const auto cells =
        LiveCells(options).row(row, {LiveColumn::of(u"P"_qs), LiveColumn::of(u"P+"_qs)});
    EXPECT_EQ(cells[0].text, u"4"_qs);
    EXPECT_EQ(cells[1].text, u"3"_qs);

    SessionRecord.RunType = u"R"_qs;
    CompetitorList[3].LapsBehindLeader = 1; // who isn't listed
    EXPECT_EQ(LiveCells(options).row(row, {LiveColumn::of(u"Lap"_qs)})[0].look.background, None);
    row.car = &CompetitorList[1];
    EXPECT_NE(LiveCells(options).row(row, {LiveColumn::of(u"Lap"_qs)})[0].look.background, None);
}

TEST_F(LiveCellsTest, bestSplitsAreThoseOfTheClassWhenOnlyThatOneCounts)
{
    TCompetitorInfo &car = secondOfTwo();
    car.ClassIndex = 0;
    ClassList.resize(1);
    ClassList[0].BestSectionsLap = lapOf({29'950, 30'000, 2'000, 30'000, 30'000}, 0);
    SessionOptimalLap = lapOf({28'000, 28'000, 2'000, 28'000, 28'000}, 0);
    RowLook row;
    row.car = &car;
    for (const bool inClass : {false, true}) {
        CompareWithClassLeader = inClass;
        const CellView cell = LiveCells({.reference = LiveOptions::BestSplits})
                                  .row(row, {LiveColumn::of(u"DS1"_qs)})
                                  .front();
        EXPECT_EQ(cell.text, inClass ? u"-0.050"_qs : u"1.900"_qs);
        EXPECT_EQ(cell.look.background, inClass ? ColorSessionBest : None);
    }
}

TEST_F(LiveCellsTest, ourCarFlashesWhenItsFuelRunsOut)
{
    TCompetitorInfo &car = secondOfTwo();
    SessionRecord.RunType = u"R"_qs;
    SessionRecord.TrackLength = car.GreenFuelEconomy = 1;
    car.Status = u"Active"_qs;
    RowLook row{.car = &car, .isTeamCar = true, .isFirstTeamCar = true};
    row.markTeamCar(row.look);
    const auto flashes = [&](int second, double gallons) {
        setClockForTests(45000 + second / SecondsPerDay);
        car.FuelCapacity = gallons;
        const CellView cell = LiveCells({}).row(row, {LiveColumn::of(u"Name"_qs)}).front();
        setClockForTests();
        return cell.look.background == FlashColor;
    };
    EXPECT_TRUE(flashes(0, 1.5));
    EXPECT_FALSE(flashes(1, 1.5));
    EXPECT_FALSE(flashes(0, 2.5));
    EXPECT_FALSE(flashes(0, 0)); // nothing is known of its fuel
    car.ProjectedLapsToGo = 2;
    EXPECT_TRUE(flashes(0, 1.5));
    car.ProjectedLapsToGo = 1;
    EXPECT_FALSE(flashes(0, 1.5)) << "it lasts to the flag";
    EXPECT_TRUE(flashes(0, 0.5));
    car.ProjectedLapsToGo = 0;
    car.TrackStatus = u"K"_qs;
    EXPECT_FALSE(flashes(0, 0.5)) << "it has finished";
    car.TrackStatus.clear();

    const TemporaryDataFolder folder; // for the colours of classes
    FindOrAddClass(u"GT"_qs, true);
    SetClassColor(u"GT"_qs, FlashColor);
    EXPECT_FALSE(flashes(0, 1.5)) << "it would look like a cell of that class";
}
