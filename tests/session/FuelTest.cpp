#include "Fuel.h"
#include "Model.h"

#include <gtest/gtest.h>

TEST(FuelWindows, stepBackFromTheLastLapByWholeTanks)
{
    ResetModel();
    SessionRecord.TrackLength = 2;
    SessionRecord.RaceLaps = 100;
    SessionRecord.PaceLaps = 2;
    TCompetitorInfo car;
    car.FuelCapacity = 20;
    car.GreenFuelEconomy = 3;
    const auto windows = [&car] {
        return std::vector<qint32>(car.PitWindowLaps.begin(), car.PitWindowLaps.end());
    };
    EXPECT_DOUBLE_EQ(ProjectFuelWindow(car), 30);
    EXPECT_EQ(windows(), (std::vector{10, 40, 70}));

    car.GreenFuelEconomy = 0;
    EXPECT_DOUBLE_EQ(ProjectFuelWindow(car), 0);
    EXPECT_EQ(windows(), (std::vector{10, 40, 70}));

    car.GreenFuelEconomy = 0.0001; // does not last for a lap
    EXPECT_DOUBLE_EQ(ProjectFuelWindow(car), 0);
    EXPECT_TRUE(windows().empty());

    SessionRecord.RaceLaps = 0;
    SessionRecord.LeaderLaps = 11;
    SessionRecord.ProjectedLeaderLaps = 40;
    car.GreenFuelEconomy = 3;
    ProjectFuelWindow(car);
    EXPECT_EQ(windows(), (std::vector{20}));

    SessionRecord.RaceLaps = 100;
    SessionRecord.LapsToGo = 90;
    ProjectFuelWindow(car);
    EXPECT_EQ(windows(), (std::vector{20})) << "the time is up before the distance is driven";
}
