#include "CompetitorIndexes.h"

#include "Cars.h"
#include "LinePassages.h"
#include "Printing.h"
#include "Registry.h"

#include <gtest/gtest.h>

TEST(CompetitorIndexes, everythingFollowsACarThatMoves)
{
    ResetModel();
    for (const QString &number : {u"1"_qs, u"2"_qs, u"3"_qs})
        addCar(number);
    CompetitorList[1].LapList.resize(2);
    TelemetryLog.resize(3);
    TelemetryLog[2].CarNumber = u"3"_qs;
    passedLines.resize(1);
    passedLines[0].passages = {{10, 10, 0, 0}, {11, 11, 2, 0}};
    LiveOrder = {{}, {2, 9}, {0, 9}, {1, 8}};
    BestTimeOrder = QualifyingOrder = LiveOrder;
    ClassList.resize(1);
    ClassList[0].LeaderIndex = 2;
    TeamCarIndex = CurrentQualifier = 2;
    SessionRecord.FirstFinisher = SessionRecord.BestValidLapCompetitor =
        SessionRecord.LastRunningCar = 2;
    EXPECT_EQ(FindOrAddCompetitor(u"3"_qs), 2);

    RemoveCompetitors([](const TCompetitorInfo &car) { return car.Number != u"3"; });

    // Car 2 has laps and stays.
    for (const TArrayOfScoreboard &order : {LiveOrder, BestTimeOrder, QualifyingOrder})
        EXPECT_EQ(numbers(order), u"3 - 2"_qs);
    for (int index : {ClassList[0].LeaderIndex, TeamCarIndex, CurrentQualifier,
                      SessionRecord.FirstFinisher, SessionRecord.BestValidLapCompetitor,
                      SessionRecord.LastRunningCar, FindOrAddCompetitor(u"3"_qs)})
        EXPECT_EQ(index, 1);
    EXPECT_EQ(TelemetryLog.size(), 2);
    EXPECT_EQ(TelemetryLog[1].CarNumber, u"3"_qs);
    ASSERT_EQ(passedLines[0].passages.size(), 1);
    EXPECT_EQ(passedLines[0].passages[0].car, 1);

    MoveCompetitors({1, 0});
    EXPECT_EQ(numbers(LiveOrder), u"3 - 2"_qs);
    EXPECT_EQ(TeamCarIndex, 0);
    EXPECT_EQ(passedLines[0].passages[0].car, 0);
}
