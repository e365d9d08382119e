#include "ClassRanks.h"

#include "Cars.h"
#include "ModelSettings.h"
#include "Printing.h"

#include <gtest/gtest.h>

class ClassRanks : public testing::Test
{
protected:
    void SetUp() override
    {
        ResetModel();
        SessionRecord.TimeUnitFactor = 1;
        SessionRecord.Decimals = 3;
        SessionRecord.RunType = u"R"_qs;
        ClassList.resize(2);
        ClassList[0].Name = u"GT"_qs;
        ClassList[1].Name = u"GTA"_qs;
    }

    /// Adds the car to the end of the running order.
    static TCompetitorInfo &add(const QString &number, const QString &group, int laps = 0,
                                qint64 elapsed = 0, qint64 lastLap = 0)
    {
        TCompetitorInfo &car = addCar(number, group);
        car.Laps = laps;
        car.ElapsedTime = elapsed;
        car.LastLapTime = lastLap;
        car.Position = CompetitorList.size();
        LiveOrder.growTo(car.Position + 1);
        LiveOrder[car.Position].Index = car.Position - 1;
        return car;
    }
};

TEST_F(ClassRanks, raceTexts)
{
    struct Case
    {
        int laps;
        qint64 elapsed;
        const char16_t *toLeader, *ahead;
    };
    // Every lap takes 100 s; the class leader crossed the line for lap 12 at 1200 s.
    const Case cases[] = {
        {12, 1200'000, u"<12>", u"<12>"}, //
        {12, 1203'000, u"+3.000", u"+3.000"},
        {11, 1108'000, u"+8.000", u"+5.000"}, // has not crossed since
        {11, 1201'000, u"1L", u"+93.000"},
        {9, 1190'000, u"2L", u"1L"},
        {9, 1204'000, u"3L", u"+14.000"},
    };
    for (const Case &test : cases)
        add(u"1"_qs, u"GT"_qs, test.laps, test.elapsed, 100'000);
    UpdateClassLeaders();
    for (int index = 0; index < CompetitorList.size(); ++index) {
        const TCompetitorInfo &car = CompetitorList[index];
        EXPECT_EQ(car.ClassGapToLeaderText, cases[index].toLeader) << "car " << index;
        EXPECT_EQ(car.ClassGapAheadText, cases[index].ahead) << "car " << index;
        EXPECT_EQ(car.ClassPosition, index + 1);
    }
    EXPECT_EQ(CompetitorList[5].ClassLapsDown, 3);
}

TEST_F(ClassRanks, practiceTextsAndTheBestLapOfTheClass)
{
    SessionRecord.RunType = u"P"_qs;
    for (qint64 best : {90'000, 90'000, 91'500, 0, 3'599'999}) // some feeds tell that for none
        add(u"1"_qs, u"GT"_qs).BestLapTime = best;
    UpdateClassLeaders();
    const char16_t *const expected[][2] = {{u"<90.000>", u"<90.000>"},
                                           {u"1:30.000", u"+0.000"},
                                           {u"+1.500", u"+1.500"},
                                           {u"", u""},
                                           {u"", u""}};
    for (int index = 0; index < 5; ++index) {
        EXPECT_EQ(CompetitorList[index].ClassGapToLeaderText, expected[index][0]);
        EXPECT_EQ(CompetitorList[index].ClassGapAheadText, expected[index][1]);
    }
    EXPECT_EQ(ClassList[0].BestLapTime, 90'000);

    CompetitorList[0].BestLapTime = CompetitorList[1].BestLapTime = 92'000;
    UpdateClassLeaders();
    EXPECT_EQ(ClassList[0].BestLapTime, 91'500) << "two laps were struck";
}

TEST_F(ClassRanks, nobodyIsAWholeRunBehindACarThatIsOnItsOwn)
{
    SessionRecord.RunType = u"Q"_qs;
    SessionRecord.QualifyingLaps = 4;
    TrackRecord.IsOval = true;
    for (const int laps : {2, 4, 4}) {
        TCompetitorInfo &car = add(u"1"_qs, u"GT"_qs);
        car.QualifyingDay = 1; // the feed tells the runs
        car.QualifyingLaps = laps;
        car.QualifyingTime = 40'000 * laps + 500 * car.Position;
    }
    UpdateClassLeaders();
    EXPECT_EQ(CompetitorList[1].ClassGapToLeaderText, u"2:41.000"_qs);
    EXPECT_EQ(CompetitorList[1].ClassGapAheadText, u"2:41.000"_qs);
    EXPECT_EQ(CompetitorList[2].ClassGapAheadText, u"+0.500"_qs);
}

TEST_F(ClassRanks, aGtaCarTakesAPlaceInGt)
{
    add(u"1"_qs, u"GTA"_qs);
    add(u"2"_qs, u"GT"_qs);
    add(u"3"_qs, u"GTA"_qs);
    UpdateClassLeaders();
    EXPECT_EQ(CompetitorList[0].ClassPosition, 1);
    EXPECT_EQ(CompetitorList[1].ClassPosition, 2);
    EXPECT_EQ(CompetitorList[2].ClassPosition, 2);
    EXPECT_EQ(ClassList[0].LeaderIndex, 1);
}

TEST_F(ClassRanks, gapOnTheRoadStaysWhileItIsNotKnown)
{
    TCompetitorInfo &car = add(u"1"_qs, u"GT"_qs);
    TrackRecord.TimeLines.resize(1);
    LiveSectionsDigits = 2;
    SessionRecord.TimeUnitFactor = 10;
    const std::pair<int, const char16_t *> cases[] = {
        {2500, u"0.25"}, {5000, u"0.50"}, {0, u"0.50"}};
    for (const auto &[gap, text] : cases) {
        car.GapOnTrack = gap;
        FormatIntervalAhead(car);
        EXPECT_EQ(car.GapOnTrackText, text) << gap;
    }
    car.Status = u"In Pit"_qs;
    FormatIntervalAhead(car);
    EXPECT_EQ(car.GapOnTrackText, QString());
}

TEST_F(ClassRanks, sortsTheCarsByNumberAndDropsWhatIsNoCar)
{
    add(u"7"_qs, u"GT"_qs).OverallRank = 2;
    add(u"12X"_qs, u"GT"_qs).OverallRank = 1;
    add(u"T3"_qs, u"GTA"_qs).OverallRank = 3;
    add(u"20"_qs, {}).LastName.clear();
    add(u"21"_qs, {}).Status = u"IN PIT"_qs; // the feed tells no classes
    add(u"22"_qs, {}, 5).LastName.clear(); // a nameless car that has run
    UpdateClassRank();
    QStringList cars;
    for (const TCompetitorInfo &car : CompetitorList)
        cars += car.Number;
    EXPECT_EQ(cars.join(u' '), u"T3 7 12X 21 22"_qs);
    EXPECT_EQ(numbers(LiveOrder), u"7 12X T3 - 21 22"_qs);
    EXPECT_EQ(numbers(BestTimeOrder), u"12X 7 T3"_qs);
    EXPECT_EQ(CompetitorList[2].ClassPosition, 2);
}
