#include "RaceGap.h"
#include "Model.h"

#include <gtest/gtest.h>

TEST(RaceGap, isATimeOnlyWhereBothTotalsAreKnown)
{
    ResetModel();
    TCompetitorInfo leader, other;
    leader.Laps = other.Laps = 10;
    EXPECT_FALSE(GapBehind(other, leader).time) << "as in some result sheets";
    leader.ElapsedTime = 900'000;
    other.ElapsedTime = 901'500;
    EXPECT_EQ(GapBehind(other, leader).time, 1500);
}
