#include "ClearSession.h"
#include "Cars.h"
#include "Printing.h"
#include "RunEntries.h"
#include "StoreFixture.h"
#include "ToldValues.h"

#include <QFileInfo>

TEST_F(StoreTest, aNewSessionLeavesTheFileOfTheFormerOneAlone)
{
    ASSERT_TRUE(OpenSessionDatabase(StartUpDatabase(), true));
    StintsTable.insert({{"Number", u"1"}});
    ASSERT_TRUE(OpenSessionDatabase(u"chosen.abs"_qs, true));
    StintsTable.insert({{"Number", u"1"}});

    addCar(u"7"_qs);
    TrackRecord.TrackInfoText = u"$T"_qs;
    SessionRecord.AmbientTemp = 21;
    SessionRecord.GreenLaps = 12;
    PitInLine = u"PIP"_qs;
    FlagPeriods.resize(1);
    ClearSession();
    EXPECT_TRUE(CompetitorList.isEmpty());
    EXPECT_TRUE(FlagPeriods.isEmpty());
    EXPECT_TRUE(TrackRecord.TrackInfoText.isEmpty());
    EXPECT_EQ(SessionRecord.GreenLaps, 0);
    EXPECT_EQ(SessionRecord.AmbientTemp, 21);
    EXPECT_EQ(PitInLine, u"PIP"_qs);

    EXPECT_EQ(QFileInfo(SessionDatabase.file()).fileName(), u"velorin.abs"_qs);
    EXPECT_EQ(StintsTable.count(), 0);
    OpenSessionDatabase(u"chosen.abs"_qs, false);
    EXPECT_EQ(StintsTable.count(), 1);
}

TEST_F(StoreTest, aClearedRunKeepsAllThatWasToldOfItsEntries)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    car.Aero = u"High"_qs;
    car.TireType = u"A"_qs;
    const RunEntries entries;
    ClearModel();
    entries.giveBack();
    ASSERT_EQ(CompetitorList.size(), 1);
    EXPECT_EQ(toldValues(CompetitorList[0]), u"Aero=High\nTireType=A\n"_qs);
}
