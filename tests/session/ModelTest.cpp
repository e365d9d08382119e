#include "Model.h"

#include <gtest/gtest.h>

TEST(Model, showsTheReplayedSessionWhileOneIsActive)
{
    ResetModel();
    CompetitorList.resize(2);
    ReplayState.Competitors.resize(1);
    EXPECT_EQ(DisplayCompetitors().size(), 2);
    ReplayState.Active = true;
    EXPECT_EQ(DisplayCompetitors().size(), 1);
    ResetModel();
}
