/*
 * Checks how telemetry records ($P) update the tires and the push-to-pass of a car. The fixture
 * puts car 12 on lap 1 in section 1, because an active push also marks the section the car is in.
 * The cases run on one car without a full reset, so values left by an earlier record are part of
 * what is tested.
 */
#include "Registry.h"
#include "TimeGearTest.h"

class TimeGearTelemetry : public TimeGearTest
{
protected:
    void SetUp() override
    {
        TimeGearTest::SetUp();
        SessionRecord.Series = u"INDY"_qs;
        SessionRecord.TrackStatus = u"G"_qs;
        TCompetitorInfo &added = CompetitorList[FindOrAddCompetitor(u"12"_qs, -1, true)];
        added.Status = u"Active"_qs;
        added.CurrentLap = 1;
        added.LapList.resize(2);
        // Section index 1 needs two entries here; `isMarked` reads just this one.
        added.LapList[1].SectionTimes.resize(2);
        added.Location.CurrentSectionIndex = 1;
    }
    static TCompetitorInfo &car() { return CompetitorList[0]; }
    static bool isMarked() { return car().LapList[1].SectionTimes[1].OTActive; }
};

TEST_F(TimeGearTelemetry, tellsTiresAndPushToPass)
{
    const QByteArray gap11(11, '|');
    const QByteArray gap26(26, '|');
    // The four values start at field 3, 15 or 30. They are decimal, so 10 means ten.
    const QByteArray layouts[] = {"$P|12|P12|10|5|1", "$P|12|" + gap11 + "|P12|10|5|1||||",
                                  "$P|12|" + gap26 + "|P12|10|5|1||||"};
    for (const QByteArray &layout : layouts) {
        car().TireType.clear();
        car().TireChangeLap = car().PushToPassCount = car().PushToPassRemaining = 0;
        car().PushToPassActive = false;
        decode(layout.constData());
        EXPECT_EQ(car().TireType, u"P") << layout.toStdString();
        EXPECT_EQ(car().TireChangeLap, 12);
        EXPECT_EQ(car().PushToPassRemaining, 10);
        EXPECT_EQ(car().PushToPassCount, 5);
        EXPECT_TRUE(car().PushToPassActive);
        EXPECT_TRUE(isMarked());
    }
    // A remaining value of 99999 is not taken over, while the other values of the record are.
    decode("$P|12|P12|99999|6|0");
    EXPECT_EQ(car().PushToPassRemaining, 10);
    EXPECT_EQ(car().PushToPassCount, 6);
    EXPECT_FALSE(car().PushToPassActive);
    car().PushToPassCount = 50; // by another record
    // Neither a record that is too short nor an empty count may overwrite the 50.
    decode("$P|12|x");
    decode("$P|12|P12|10||0");
    EXPECT_EQ(car().PushToPassCount, 50);
    decode("$P|13|P12|10|5|1");
    EXPECT_EQ(CompetitorList.size(), 1);
}

TEST_F(TimeGearTelemetry, readsTireTexts)
{
    struct
    {
        const char *text;
        const char16_t *type;
        int lap;
    } const cases[] = {{"AX7", u"A", 7}, {"PRX12", u"PR", 12}, {"W", u"W", 12}, {"P 3", u"P", 3}};
    // The number after the letters is the lap of the change, with or without an X or a space
    // before it. "W" has none, so the 12 of the case before remains.
    for (const auto &[text, type, lap] : cases) {
        decode(("$P|12|" + QByteArray(text) + "|0|0|0").constData());
        EXPECT_EQ(car().TireType, type) << text;
        EXPECT_EQ(car().TireChangeLap, lap) << text;
    }
    EXPECT_FALSE(isMarked());
    // The lap cannot be read: an error is counted and lap 3 stays, but the count after it is still
    // used.
    decode("$P|12|Axy|0|4|0");
    EXPECT_EQ(m_timegear.errorcount, 1);
    EXPECT_EQ(car().TireType, u"A");
    EXPECT_EQ(car().TireChangeLap, 3);
    EXPECT_EQ(car().PushToPassCount, 4);

    SessionRecord.TrackStatus = u"K"_qs;
    decode("$P|12|W9|0|4|0");
    EXPECT_EQ(car().TireType, u"A");
    // Under this track status the text goes to the location, undivided, and the tires of the car
    // stay.
    EXPECT_EQ(car().Location.TireType, u"W9");
}
