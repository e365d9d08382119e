#include "LapCharts.h"

#include "Cars.h"
#include "Printing.h"
#include "RunningOrders.h"

#include <gtest/gtest.h>

class LapCharts : public testing::Test
{
protected:
    /// Three cars that have completed lap 1 in the order of the list.
    void SetUp() override
    {
        ResetModel();
        SessionRecord.RunType = u"R"_qs;
        ClassList.resize(2);
        ClassList[0].Name = u"GT"_qs;
        ClassList[1].Name = u"GTA"_qs;
        for (const char16_t *group : {u"GTA", u"GT", u"GT"}) {
            const int place = CompetitorList.size() + 1;
            TCompetitorInfo &car = addCar(QString::number(place * 10), QString::fromUtf16(group));
            car.LapList.resize(2);
            car.LapList[1].Position = place;
            car.LapList[1].LapTime = car.LapList[1].ElapsedTime = 90'000 + place;
        }
        LiveOrder = {{}, {0, 1}, {1, 1}, {2, 1}};
    }

    static QString lap(int lap)
    {
        QStringList texts;
        for (int place = 1; place < LapChart[lap].size(); ++place)
            texts += LapChart[lap][place].Number.isEmpty() ? u"-"_qs
                                                           : LapChart[lap][place].Number.text();
        return texts.join(u' ');
    }
    static int classPosition(int car) { return CompetitorList[car].LapList[1].ClassPosition; }
};

TEST_F(LapCharts, followsACorrectedLap)
{
    SessionRecord.RaceLaps = 5;
    RebuildLapChart(false);
    EXPECT_EQ(LapChart.size(), 6);
    EXPECT_EQ(lap(1), u"10 20 30"_qs);
    EXPECT_EQ(lap(5), u"- - -"_qs);
    EXPECT_EQ(LeaderLapList[1].ElapsedTime, 90'001);
    EXPECT_EQ(classPosition(1), 2); // the "GTA" car counts in "GT"

    CompetitorList[0].LapList[1].Position = 0;
    CompetitorList[1].LapList[1].Position = 1;
    CompetitorList[2].LapList[1].Position = 2;
    LapChanged(1);
    RebuildLapChart(false);
    EXPECT_EQ(lap(1), u"20 30 -"_qs);
    EXPECT_EQ(classPosition(1), 1);
    EXPECT_EQ(classPosition(0), 0);
}

TEST_F(LapCharts, takesInACarThatCameLater)
{
    RebuildLapChart(false);
    TCompetitorInfo &car = addCar(u"40"_qs);
    car.LapList = CompetitorList[2].LapList.clone();
    car.LapList[1].Position = 4;
    RebuildLapChart(false);
    EXPECT_EQ(lap(1), u"10 20 30 40"_qs);
}

TEST_F(LapCharts, fullRebuildGoesByElapsedTimes)
{
    CompetitorList[0].LapList[1].ElapsedTime = 0;
    CompetitorList[2].LapList[1].ElapsedTime = 80'000;
    RebuildLapChart(true);
    EXPECT_EQ(lap(1), u"30 20 -"_qs);
    EXPECT_EQ(CompetitorList[2].LapList[1].Position, 1);
    UpdateLapClassPositions(1);
    EXPECT_EQ(classPosition(1), 2);

    BuildLapChart(3); // nobody has completed it
    EXPECT_EQ(lap(3), u"- - -"_qs);
}

TEST_F(LapCharts, keepsTheToldPlacesOfAStartThatNobodySaw)
{
    for (TCompetitorInfo &car : CompetitorList) {
        car.Laps = 1;
        car.LapList[1].LapTime = 0; // told by the standings
    }
    TLapTimes &start = CompetitorList[2].LapList[0];
    start.Position = 3;
    start.ElapsedTime = 20'000; // from the pits
    BuildLapChart(0);
    RebuildLapChart(false);
    EXPECT_EQ(lap(0), u"- - 30"_qs);
    EXPECT_EQ(start.ClassPosition, 0) << "who was ahead may be of its class";
    for (int car : {0, 1})
        CompetitorList[car].LapList[0].Position = car + 1;
    LapChanged(0);
    RebuildLapChart(false);
    EXPECT_EQ(start.ClassPosition, 3);
}

TEST_F(LapCharts, growsToAPlausiblePlace)
{
    LapChartPlace(2, 3)->Number = u"30"_qs;
    EXPECT_EQ(lap(2), u"- - 30"_qs);
    EXPECT_EQ(LapChartPlace(1'000'000, 1), nullptr);
    EXPECT_EQ(LapChartPlace(2, 65'535), nullptr);
    EXPECT_FALSE(PutIntoOrder(LiveOrder, 65'535, 0, 0));
}

TEST_F(LapCharts, isOnlyForRacesOfAPlausibleLength)
{
    SessionRecord.RaceLaps = 99'999; // "none" of the feed
    RebuildLapChart(false);
    EXPECT_EQ(LapChart.size(), 2);
    LapChart.clear();
    SessionRecord.RunType = u"P"_qs;
    RebuildLapChart(false);
    EXPECT_TRUE(LapChart.isEmpty());
}
