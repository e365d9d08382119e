#include "CrossingFixture.h"
#include "FeedNews.h"
#include "Fuel.h"
#include "Printing.h"
#include "SectionBests.h"

#include <random>

namespace {

using Crossings = CrossingFixture;
using Times = std::vector<qint32>;

} // namespace

TEST_F(Crossings, makeSectionTimesBestsAndRows)
{
    openTables();
    TCompetitorInfo &car = addCar(u"7"_qs);
    TCompetitorInfo &rival = addCar(u"8"_qs);
    drive(car, {{30'000, 31'000, 32'000}, {29'000, 33'000, 31'000}});
    drive(rival, {{30'500, 30'500, 30'500}});

    EXPECT_EQ(times(car.LapList[1]), Times({30'000, 31'000, 32'000, 0, 0}));
    EXPECT_EQ(times(car.LapList[2]), Times({29'000, 33'000, 31'000, 0, 0}));
    EXPECT_EQ(times(car.OptimalLap), Times({29'000, 31'000, 31'000, 0, 0}));
    EXPECT_EQ(car.OptimalLap.LapTime, 91'000);
    EXPECT_TRUE(News.splits);
    for (const TLapTimes *bests : {&SessionOptimalLap, &ClassList[0].BestSectionsLap}) {
        EXPECT_EQ(times(*bests), Times({29'000, 30'500, 30'500, 0, 0}));
        EXPECT_EQ(bests->LapTime, 90'000);
        EXPECT_EQ(bests->SectionTimes[0].Section, u"7");
        EXPECT_EQ(bests->SectionTimes[0].Lap, 2);
        EXPECT_EQ(bests->SectionTimes[1].Section, u"8");
    }

    Query rows = SectionLogTable.select(u"WHERE Number = ? AND Lap > 0 ORDER BY IDX"_qs, {u"7"});
    for (qint32 elapsed : {31'000, 62'000, 94'000, 123'000, 156'000, 187'000}) {
        ASSERT_TRUE(rows.next());
        EXPECT_EQ(rows.integer("ElapsedTime"), elapsed);
        EXPECT_EQ(rows.integer("TOD"), Start + elapsed);
    }
    EXPECT_EQ(rows.text("SessionCode"), u"TST1");
    EXPECT_EQ(rows.text("Section"), u"S3");
    EXPECT_EQ(rows.integer("SectionTime"), 31'000);
    EXPECT_EQ(rows.integer("Lap"), 2);
    EXPECT_EQ(rows.text("TrackStatus"), u"G");
    EXPECT_FALSE(rows.next());
}

TEST_F(Crossings, thatRepeatChangeNothing)
{
    openTables();
    TCompetitorInfo &car = addCar(u"7"_qs);
    drive(car, {{30'000, 31'000, 32'000}});
    cross(car, u"T1"_qs, 124'000);
    const int rows = SectionLogTable.count();
    ProcessCrossing(car, crossing(car, u"T1"_qs, 125'000));
    EXPECT_EQ(times(car.LapList[2])[0], 30'000);
    cross(car, u"T2"_qs, 155'000);
    EXPECT_EQ(times(car.LapList[2])[1], 31'000);
    ProcessCrossing(car, {}); // passed on before the first flag
    EXPECT_EQ(SectionLogTable.count(), rows + 1);
}

TEST_F(Crossings, runOverMidnight)
{
    openTables();
    setStart(86'400'000 - 20'000);
    TCompetitorInfo &car = addCar(u"7"_qs);
    drive(car, {{30'000, 31'000, 32'000}});
    EXPECT_EQ(times(car.LapList[1]), Times({30'000, 31'000, 32'000, 0, 0}));
    Query rows = SectionLogTable.select(u"WHERE Section = 'S1' ORDER BY IDX"_qs);
    ASSERT_TRUE(rows.next());
    EXPECT_EQ(rows.integer("ElapsedTime"), 31'000);
}

TEST_F(Crossings, mayComeWithTheStartAfterTheEnd)
{
    openTables();
    TCompetitorInfo &car = addCar(u"7"_qs); // on lap 0
    ProcessCrossing(car, crossing(car, u"T1"_qs, 50'000));
    ProcessCrossing(car, crossing(car, u"SF"_qs, 20'000));
    EXPECT_EQ(times(car.LapList[0])[0], 30'000);
    Query rows = SectionLogTable.select(u"WHERE Section = 'S1' ORDER BY IDX"_qs);
    ASSERT_TRUE(rows.next());
    EXPECT_EQ(rows.integer("SectionTime"), 30'000);
    EXPECT_NEAR(double(rows.integer("ElapsedTime")), 20'000, 1);
}

TEST_F(Crossings, ofThePitLaneMakeAVisit)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    cross(car, u"PO"_qs, 500); // the car began in the pits
    EXPECT_TRUE(car.PitStopList.isEmpty());

    for (const qint32 start : {Start, 86'400'000 - 130'000}) { // the second time over midnight
        SCOPED_TRACE(start);
        setStart(start);
        car = {};
        car.Number = u"7"_qs;
        car.Status = u"Active"_qs;
        drive(car, {{30'000, 31'000, 32'000}});
        cross(car, u"T1"_qs, 124'000);
        cross(car, u"PI"_qs, 126'000);
        EXPECT_EQ(car.PitStops, 1);
        EXPECT_EQ(car.StintList.last().EndTime, 126'000);
        cross(car, u"PO"_qs, 166'000);
        ASSERT_EQ(car.PitStopList.size(), 1);
        EXPECT_NEAR(car.PitStopList[0].SectionTime, 40'000, 1);
        EXPECT_EQ(car.PitStopList[0].Lap, 2);
        EXPECT_EQ(car.LastPitLap, 2);
        EXPECT_TRUE(WasRefuelled(car, 2));
        EXPECT_EQ(car.StintList.last().StartTime, 166'000);
        EXPECT_EQ(car.StintList.last().EndTime, 0);
    }
}

TEST_F(Crossings, areTimedByTheClockOfTheSession)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    drive(car, {{30'000, 31'000, 32'000}});
    SessionRecord.ElapsedOffset = 600'000; // it has stood since the car was at the line
    TCrossingInfo end = crossing(car, u"T1"_qs, 124'000);
    end.TOD += 600'000;
    car.LapList[2].Crossings[FindOrAddTimeLine(end.TimeLine, false)] = end;
    ProcessCrossing(car, end);
    const TSectionTimes &section = car.LapList[2].SectionTimes[0];
    EXPECT_EQ(section.SectionTime, 30'000);
    EXPECT_EQ(section.TOD, Start + 724'000) << "when the car left it";
}

TEST_F(Crossings, ofThePitLaneAreAVisitByTheFlagAtItsBegin)
{
    struct
    {
        QString in;
        QString out;
        int visits;
    } const cases[] = {{u"G"_qs, u"K"_qs, 1}, {u"White"_qs, u"White"_qs, 1}, {u"K"_qs, u"K"_qs, 0}};
    for (const auto &[in, out, visits] : cases) {
        SCOPED_TRACE(in.toStdString());
        TCompetitorInfo &car = addCar(u"7"_qs);
        drive(car, {{30'000, 31'000, 32'000}});
        SessionRecord.TrackStatus = in;
        cross(car, u"PI"_qs, 126'000);
        SessionRecord.TrackStatus = out;
        cross(car, u"PO"_qs, 166'000);
        EXPECT_EQ(car.PitStops, visits);
        EXPECT_EQ(car.PitStopList.size(), visits);
        for (const TSectionTimes &visit : car.PitStopList)
            EXPECT_EQ(visit.SectionTime, 40'000);
        CompetitorList.clear();
    }
}

TEST_F(Crossings, throughThePitsUnderARedFlagRefuelNobody)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    drive(car, {{30'000, 31'000, 32'000}});
    cross(car, u"T1"_qs, 124'000);
    SessionRecord.TrackStatus = u"Red"_qs;
    cross(car, u"PI"_qs, 126'000);
    SessionRecord.TrackStatus = u"G"_qs;
    cross(car, u"PO"_qs, 166'000);
    EXPECT_FALSE(WasRefuelled(car, 2));
}

TEST_F(Crossings, tooFastToBeTrueGiveNoBest)
{
    ShortestSectionTimes.resize(1);
    ShortestSectionTimes[0].SectionTime = 29'500;
    drive(addCar(u"7"_qs), {{29'000, 31'000, 32'000}, {29'600, 31'000, 32'000}});
    EXPECT_EQ(SessionOptimalLap.SectionTimes[0].SectionTime, 29'600);
    EXPECT_EQ(ClassList[0].BestSectionsLap.SectionTimes[0].SectionTime, 29'600);
}

TEST_F(Crossings, giveReferenceTimes)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    car.Position = 1;
    // The mean of the last three; 60 s is no time at speed.
    drive(car,
          {{40'000, 31'000, 32'000},
           {30'000, 31'000, 32'000},
           {32'000, 31'000, 32'000},
           {60'000, 31'000, 32'000},
           {34'000, 31'000, 32'000}});
    EXPECT_EQ(car.GreenReferenceLap.SectionTimes[0].SectionTime, 32'000);
    EXPECT_EQ(DefaultLap.SectionTimes[0].SectionTime, 32'000);
    EXPECT_EQ(DefaultLap.SectionTimes[0].Section, u"S1");
    TCompetitorInfo &other = addCar(u"8"_qs);
    other.Position = 2;
    drive(other, {{36'000, 37'000, 38'000}, {36'000, 37'000, 38'000}});
    EXPECT_EQ(DefaultLap.SectionTimes[0].SectionTime, 32'000) << "they are the leader's";

    SessionRecord.TrackStatus = u"Y"_qs;
    car.Position = 2;
    drive(car, {{60'000, 61'000, 62'000}});
    EXPECT_EQ(times(CautionLap), Times({60'000, 61'000, 62'000, 0, 0}));
    drive(car, {{70'000, 61'000, 62'000}});
    EXPECT_EQ(CautionLap.SectionTimes[0].SectionTime, 60'000) << "only the leader changes it";
    car.Position = 1;
    drive(car, {{80'000, 61'000, 62'000}});
    EXPECT_EQ(CautionLap.SectionTimes[0].SectionTime, 80'000);
    EXPECT_EQ(DefaultLap.SectionTimes[0].SectionTime, 32'000);
}

TEST_F(Crossings, reachCopiesOfTheirLapAndNoOthers)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    drive(car, {{30'000, 31'000, 32'000}, {30'000, 31'000, 32'000}});
    cross(car, u"T1"_qs, 217'000);
    car.BestLap = car.LapList[3]; // the decoder may take it before its last crossings are there
    car.GreenReferenceLap = car.LapList[2];
    cross(car, u"T2"_qs, 240'000);
    cross(car, u"SF"_qs, 260'000);
    const Times best = {30'000, 23'000, 20'000, 0, 0};
    EXPECT_EQ(times(car.BestLap), best);
    drive(car, {{20'000, 21'000, 22'000}});
    EXPECT_EQ(times(car.BestLap), best);
    EXPECT_EQ(times(car.LapList[2]), Times({30'000, 31'000, 32'000, 0, 0}));
    EXPECT_NE(times(car.GreenReferenceLap), times(car.LapList[2]));
}

TEST_F(Crossings, storedInLapsGiveTheSameTimesAgain)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    drive(car, {{30'000, 31'000, 32'000}, {29'000, 33'000, 31'000}, {31'000, 30'000, 33'000}});
    for (TLapTimes &lap : car.LapList)
        lap.SectionTimes.clear();
    RebuildCompetitorCrossings(car, true);
    EXPECT_EQ(times(car.LapList[1]), Times({30'000, 31'000, 32'000, 0, 0}));
    EXPECT_EQ(times(car.LapList[3]), Times({31'000, 30'000, 33'000, 0, 0}));
    EXPECT_EQ(car.OptimalLap.LapTime, 90'000);
}

TEST_F(Crossings, leaveTheBestOfAllLapsAfterAnyCorrection)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    drive(car,
          {{30'000, 31'000, 32'000},
           {29'000, 33'000, 31'000},
           {31'000, 30'000, 33'000},
           {30'000, 31'000, 32'000},
           {29'000, 33'000, 31'000},
           {31'000, 30'000, 33'000}});
    std::mt19937 random(1);
    const auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    const QString flags[] = {u"G"_qs, u"Y"_qs, u"R"_qs, {}};
    for (const bool timedOnly : {false, true}) {
        IgnoreInLapSectionTimes = timedOnly;
        UpdateLapSectionTimes(car, -1);
        for (int i = 0; i < 2'000; ++i) {
            const int lap = 1 + below(6);
            TSectionTimes &section = car.LapList[lap].SectionTimes[0];
            section.SectionTime = below(8) * 1'000;
            section.TrackStatus = flags[below(4)];
            car.LapList[lap].LapStatus = below(3) > 0 ? u"T"_qs : u"P"_qs;
            UpdateLapSectionTimes(car, -1, lap);
            TCompetitorInfo fresh = car;
            fresh.OptimalLap = {};
            UpdateLapSectionTimes(fresh, -1);
            ASSERT_EQ(times(car.OptimalLap), times(fresh.OptimalLap)) << i;
            ASSERT_EQ(car.OptimalLap.LapTime, fresh.OptimalLap.LapTime) << i;
        }
    }
}

TEST_F(Crossings, tellTheSectionThatTheCarIsIn)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    car.Location.CurrentSectionIndex = -1;
    UpdateCurrentTimeLine(car);
    EXPECT_EQ(car.Location.CurrentSectionIndex, 3) << "not seen yet: in the pits";
    car.Location.LastTimeLine = u"T1"_qs;
    UpdateCurrentTimeLine(car);
    EXPECT_EQ(car.Location.CurrentSectionIndex, 1);
    EXPECT_EQ(car.Location.LastTimeLineIndex, FindOrAddTimeLine(u"T1"_qs, false));
}
