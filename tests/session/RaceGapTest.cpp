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

TEST(RaceGap, isTheSameForACarThatTheUserHides)
{
    ResetModel();
    SessionRecord.ElapsedSeconds = 1010;
    SessionRecord.TrackStatus = u"G"_qs;
    TCompetitorInfo leader, other;
    leader.Laps = 11;
    leader.ElapsedTime = 1'000'000;
    other.Laps = 10;
    other.ElapsedTime = 905'000;
    leader.LastLapTime = other.LastLapTime = 100'000;
    for (const QString &status : {u"Active"_qs, u"(Active)"_qs}) {
        other.Status = status;
        EXPECT_EQ(GapBehind(other, leader).time, 5000) << qPrintable(status);
    }
}
