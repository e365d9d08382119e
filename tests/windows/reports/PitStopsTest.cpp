#include "PitStops.h"
#include "Fuel.h"
#include "LapCharts.h"
#include "NamedColors.h"
#include "PitStopAnalysis.h"
#include "PitStopTable.h"
#include "ReportTest.h"

namespace {

class PitStopsTest : public ReportTest
{
protected:
    void SetUp() override
    {
        ReportTest::SetUp();
        TrackRecord.ControlLine = u"SF"_qs;
        TrackRecord.PitControlLine = u"SFP"_qs;
        TrackRecord.InLapSectionIndex = 0;
        TrackRecord.OutLapSectionIndex = 1;
        PitInLineIndex = 5;
        PitOutLineIndex = 1;
    }

    /// Eleven laps of 41 s and a stop on the fifth.
    static TCompetitorInfo &stopper(const QString &number, qint32 pitLane = 45'300)
    {
        TCompetitorInfo &car = addCar(number);
        drive(car, 11, 41'000 - 4);
        for (TLapTimes &lap : car.LapList)
            lap.SectionTimes.resize(2);
        car.LapList[5].SectionTimes[0].SectionTime = 20'100;
        car.LapList[5].SectionTimes[1].SectionTime = 18'600;
        car.LapList[6].SectionTimes[1].SectionTime = 18'600;
        car.LapList[5].LapStatus = u"P"_qs;
        addStop(car, 5, pitLane, 250'000 + CompetitorList.size());
        return car;
    }

    RecordSet table;
};

} // namespace

TEST_F(PitStopsTest, aStopIsHeldAgainstOneBaseLapOrTwo)
{
    const TCompetitorInfo &car = stopper(u"1234"_qs);
    const auto costs = {"Car", "BaseLap", "Total", "Average", "TimeLost", "Pit-1", "Pit+1"};
    fillPitStops(table, {&car});
    EXPECT_EQ(rowsOf(table, costs), u"1234|41|84|42|2|41|41.003");
    EXPECT_EQ(rowsOf(table, {"StintTime", "OutElapsedTime", "LSP", "FuelUsed"}),
              u"204.701|250.001|5|");

    TrackRecord.PitControlLine = TrackRecord.ControlLine; // it leads over track and pit lane
    fillPitStops(table, {&car});
    EXPECT_EQ(rowsOf(table, costs), u"1234|41|84|42|2|41|41.003");

    std::swap(PitInLineIndex, PitOutLineIndex); // the pit lane lies within the lap
    fillPitStops(table, {&car});
    EXPECT_EQ(rowsOf(table, costs), u"1234|41|84|84|43|41|41.002");
}

TEST_F(PitStopsTest, aStintTookTheFuelThatWasBookedOnItsLaps)
{
    TCompetitorInfo &car = stopper(u"7"_qs);
    SessionRecord.TrackLength = 2;
    SessionRecord.PaceLaps = 1;
    car.GreenFuelEconomy = 4;
    car.YellowFuelEconomy = 8;
    car.LapList[3] = {}; // nobody saw its end, which the leader reached under yellow
    LapChart.resize(4);
    LapChart[3].resize(2);
    LapChart[3][1].TrackStatus = u"Y"_qs;
    BookFuelFrom(car);
    EXPECT_EQ(car.LapList[4].FuelUsed, 1.75);
    EXPECT_EQ(car.LapList[5].FuelUsed, 0);
    fillPitStops(table, {&car});
    EXPECT_EQ(rowsOf(table, {"LSP", "GL", "YL", "FuelUsed"}), u"5|3|2|2.25");
}

TEST_F(PitStopsTest, aStopIsHeldAgainstAUsualLapUnderItsFlag)
{
    TCompetitorInfo &car = stopper(u"7"_qs);
    car.LapList[4].LapTime = 60'000; // it spun, and came in
    fillPitStops(table, {&car});
    EXPECT_EQ(rowsOf(table, {"BaseLap"}), u"40.999");
    car.PitStopList[0].TrackStatus = u"Y"_qs;
    fillPitStops(table, {&car});
    EXPECT_EQ(rowsOf(table, {"BaseLap", "TimeLost"}), u"|") << "there is none";
    for (const int lap : {3, 4, 6, 7})
        car.LapList[lap].TrackStatus = u"Y"_qs;
    fillPitStops(table, {&car});
    EXPECT_EQ(rowsOf(table, {"BaseLap"}), u"") << "the field was closing up";
    car.LapList[4].LapTime = 42'000;
    fillPitStops(table, {&car});
    EXPECT_EQ(rowsOf(table, {"BaseLap"}), u"42");
    car.LapList[5].SectionTimes[0].SectionTime = 60'000;
    fillPitStops(table, {&car});
    EXPECT_EQ(rowsOf(table, {"BaseLap"}), u"") << "it reached the queue on the way in";
}

TEST_F(PitStopsTest, noLapTellsTheCostOfAStopDuringWhichTheFlagChanged)
{
    const TCompetitorInfo &car = stopper(u"7"_qs); // its out-lap ends after 268.6 s
    FlagPeriods.resize(2);
    FlagPeriods[1].StartTime = 269'000;
    fillPitStops(table, {&car});
    EXPECT_EQ(rowsOf(table, {"BaseLap", "TimeLost"}), u"41|2");
    FlagPeriods[1].StartTime = 268'000;
    fillPitStops(table, {&car});
    EXPECT_EQ(rowsOf(table, {"BaseLap", "TimeLost", "Total"}), u"||84");
}

TEST_F(PitStopsTest, theGapIsThatOfTheFirstLineOnTheRoad)
{
    TrackRecord.TimeLines.resize(2);
    TrackRecord.TimeLines[0].Name = u"PO"_qs;
    TrackRecord.TimeLines[0].IsPitLine = true;
    TrackRecord.TimeLines[1].Name = u"T1"_qs;
    TCompetitorInfo &car = stopper(u"7"_qs);
    const auto cross = [&car](int lap, int line, qint64 elapsed, qint64 gap) {
        car.LapList[lap].Crossings.growTo(2);
        TCrossingInfo &crossing = car.LapList[lap].Crossings[line];
        crossing.TimeLine = TrackRecord.TimeLines[line].Name;
        crossing.ElapsedTime = elapsed;
        crossing.GapOnTrack = gap;
    };
    cross(5, 1, 180'000, 700); // on the way in
    cross(6, 0, 250'001, 490'895);
    cross(6, 1, 260'000, 3200);
    fillPitStops(table, {&car});
    EXPECT_EQ(rowsOf(table, {"GapOnTrack"}), u"3.2");
}

TEST_F(PitStopsTest, aStopOnTheFirstLapIsNotThatOfTodaysDriver)
{
    std::swap(PitInLineIndex, PitOutLineIndex);
    TCompetitorInfo &car = addCar(u"7"_qs);
    drive(car, 3, 40'000, u"A"_qs);
    drive(car, 3, 40'000, u"B"_qs);
    addStop(car, 1, 30'000);
    addStop(car, 4, 30'000);
    fillPitStops(table, {&car});
    EXPECT_EQ(rowsOf(table, {"Driver", "InDriver"}), u"A|A, A|B");
}

TEST_F(PitStopsTest, aStopUnderWayIsTimedByTheRaceClock)
{
    SessionRecord.StartTimeOfDay = 12 * Hour;
    SessionRecord.StartDateTime = 45000.5;
    SessionRecord.ElapsedOffset = 1000 * Second; // it stood under the red flag
    SessionRecord.ElapsedSeconds = 300;
    TCompetitorInfo &car = addCar(u"7"_qs);
    TSectionTimes &stop = addStop(car, 1, 0, 0);
    stop.StartTOD = 12 * Hour + 1200 * Second;
    stop.StartDateTime = SessionRecord.StartDateTime + 1200 / SecondsPerDay;
    fillPitStops(table, {&car});
    EXPECT_EQ(rowsOf(table, {"ElapsedTime", "StintTime"}), u"200|200");
}

TEST_F(PitStopsTest, theLeadersLapCanBeTheBase)
{
    TCompetitorInfo &leader = addCar(u"1"_qs);
    drive(leader, 14, 30'000);
    const TCompetitorInfo &car = stopper(u"2"_qs);
    LiveOrder = {{}, {0, 14}, {1, 11}};
    RebuildLapChart(true);
    fillPitStops(table, {&car}, {.againstLeader = true});
    EXPECT_EQ(rowsOf(table, {"BaseLap"}), u"30.006"); // the last that it ended before 205 s
    leader.LapList[5].LapStatus = u"P"_qs; // so that one led out of the pits
    fillPitStops(table, {&car}, {.againstLeader = true});
    EXPECT_EQ(rowsOf(table, {"BaseLap"}), u"30.004");

    CompetitorList[0].ClassName = u"LMP"_qs;
    CompetitorList[1].ClassName = u"GT"_qs;
    TeamCarIndex = 1;
    fillPitStops(table, {&car}, {.againstLeader = true, .listed = {.excludeOtherClasses = true}});
    EXPECT_EQ(rowsOf(table, {"BaseLap"}), u"41") << "it leads the cars that are listed";
}

TEST_F(PitStopsTest, theFinishEndsAStintAndInventsNoStop)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    drive(car, 8, 40'000);
    car.ElapsedTime += 30'000; // a penalty
    car.TrackStatus = SessionRecord.TrackStatus = u"K"_qs;
    for (int refresh = 0; refresh < 2; ++refresh) {
        fillPitStops(table, {&car});
        EXPECT_EQ(rowsOf(table, {"Stop", "Lap", "LSP", "Flag", "StintTime"}), u"2|8|8|K|320.036");
    }
    EXPECT_TRUE(car.PitStopList.isEmpty());
    fillPitStops(table, {&car}, {.stopAtChecker = false});
    EXPECT_EQ(table.rowCount(), 0);
}

TEST_F(PitStopsTest, theWindowListsFiltersAndMarksStops)
{
    stopper(u"12"_qs, 52'000);
    stopper(u"7"_qs, 57'000).PitStopList[0].TrackStatus = u"Y"_qs;
    stopper(u"9"_qs, 61'000);
    stopper(u"SC1"_qs);
    TeamCarList = u"12"_qs;
    MinimumRequiredPitTime = 60s;
    PitBoxToPitOutTime = 5s;
    TfrmPitStopAnalysis window;
    window.show();
    EXPECT_EQ(window.windowTitle(), u"Pit Stops 12 ");

    window.mnuShowAll.click();
    EXPECT_EQ(rowsOf(window.WorkTable, {"Car"}), u"12, 7, 9");
    EXPECT_EQ(cellOf(window, u"PitLane"_qs, 1).look.background, Red);
    EXPECT_EQ(cellOf(window, u"PitLane"_qs, 2).look.background, Yellow);
    EXPECT_EQ(cellOf(window, u"PitLane"_qs, 3).look.background, CellLook::Unset);

    user.texts = {u"PitLane>55"_qs};
    window.mnuCustomFilter.click();
    EXPECT_EQ(rowsOf(window.WorkTable, {"Car"}), u"7, 9");
    window.mnuExcludenonGreenStops.click();
    EXPECT_EQ(rowsOf(window.WorkTable, {"Car"}), u"12, 9");
}

TEST_F(PitStopsTest, withoutATeamCarTheWindowShowsAllCars)
{
    stopper(u"12"_qs);
    TfrmPitStopAnalysis window;
    window.mnuExcludeOtherClasses.setChecked(true);
    window.show();
    EXPECT_EQ(rowsOf(window.WorkTable, {"Car"}), u"12");
}

TEST_F(PitStopsTest, aBaseLapByHandHoldsForItsLapOrNotAtAll)
{
    stopper(u"12"_qs);
    stopper(u"7"_qs);
    TeamCarList = u"12,7"_qs;
    TfrmPitStopAnalysis window;
    window.show();
    const auto answer = [&](std::deque<QString> texts) {
        user.texts = std::move(texts);
        window.mnuSetBaseLaptime.click();
        return rowsOf(window.WorkTable, {"BaseLap", "TimeLost"});
    };
    EXPECT_EQ(answer({u"0:40.5"_qs}), u"40.5|3, 40.5|3");
    EXPECT_EQ(answer({}), u"40.5|3, 40.5|3");
    EXPECT_EQ(answer({u"1; DROP"_qs}), u"40.5|3, 40.5|3");
    EXPECT_EQ(user.asked.last(), u"invalid laptime");
}

TEST_F(PitStopsTest, emptyStopsGoButNotTheOneUnderWay)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    for (const qint32 time : {0, 42'100, 0, 0})
        addStop(car, car.PitStopList.size() + 1, time).StartTOD = Hour;
    car.Status = u"In Pit"_qs;
    car.PitStops = 4;
    TfrmPitStopAnalysis window;
    window.mnuDeleteEmptyPITLANEstops.click();
    ASSERT_EQ(car.PitStopList.size(), 2);
    EXPECT_EQ(car.PitStopList[0].Lap, 2);
    EXPECT_EQ(car.PitStopList[1].Lap, 4);
    EXPECT_EQ(car.PitStops, 2);
    EXPECT_TRUE(isStopDeleted(car, 1)); // whatever the feed goes on telling
}

TEST_F(PitStopsTest, columnsThatAnOptionHidComeBackAndThoseOfTheUserDont)
{
    stopper(u"12"_qs);
    {
        TfrmPitStopAnalysis window;
        window.show();
        window.dbgResults.setColumnWidth(columnOf(window, u"Pit+4"_qs), 0);
        window.mnuShowPostPitLaptimes.click();
        EXPECT_FALSE(shows(window, u"Pit+1"_qs));
        window.mnuSavelayout.click();
    }
    TfrmPitStopAnalysis window;
    window.FormCreate();
    window.show();
    EXPECT_FALSE(shows(window, u"Pit+1"_qs));
    window.mnuShowPostPitLaptimes.click();
    EXPECT_TRUE(shows(window, u"Pit+1"_qs));
    EXPECT_FALSE(shows(window, u"Pit+4"_qs));
}
