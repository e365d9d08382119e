#include "LinearMap.h"
#include "TimingTest.h"
#include "TrackDistances.h"

#include <QTest>

/// A lap of 80 s on 820 pixels: ten to a second, and our car 1 at 410.
class LinearMapTest : public TimingTest
{
protected:
    void SetUp() override
    {
        TimingTest::SetUp();
        TrackRecord.TimeLines.resize(2);
        TrackRecord.TimeLines[1].IsPitLine = true;
        for (const int gap : {10, 30, 1, 1, 18, 20}) {
            TCompetitorInfo &car = enter(QString::number(CompetitorList.size()));
            car.TrackPosition = car.Position;
            car.GapOnTrack = gap * 1000;
            car.LastLapTime = 80'000;
            car.LastLineTime = 500'000;
        }
        TrackPositionOrder = LiveOrder;
        setTeamCar(u"1"_qs);
    }
    /// "7@120/160" for each marker.
    QString places(const GapMapOptions &options, QSize size = {820, 200})
    {
        m_map = layOutGapMap(size, 20, options);
        QStringList all;
        for (const GapMap::Car &car : m_map.cars)
            all += u"%1@%2/%3"_qs.arg(car.number).arg(car.centre.x()).arg(car.centre.y());
        return all.join(u' ');
    }

    GapMap m_map;
};

TEST_F(LinearMapTest, carsStandAtTheirGapsAndStackWhereTheyWouldCoverEachOther)
{
    EXPECT_EQ(places({}), u"0@710/160 1@410/160 2@400/140 3@390/120 4@210/160 5@10/160"_qs);
    EXPECT_EQ(m_map.scale.endLabel(true), u"-40s"_qs);
    ASSERT_EQ(m_map.postPits.size(), 1u);
    EXPECT_EQ(m_map.postPits[0].along, 260);

    CompetitorList[2].TrackProgressClassPosition = 1;
    EXPECT_EQ(places({.horizontal = false}, {200, 820}),
              u"0@40/110 1@40/410 2@40/420 3@60/430 4@40/610 5@40/810"_qs);
    EXPECT_EQ(places({.reversed = true, .customSeconds = 10}), u"1@410/160 2@450/160 3@490/160"_qs);
    EXPECT_EQ(m_map.scale.endLabel(true), u"+10s"_qs);
}

TEST_F(LinearMapTest, aWholeLapShowsWhoIsBehindAlsoAhead)
{
    EXPECT_TRUE(places({.wholeLap = true}).startsWith(u"0@160/160 0@560/160 1@410/160 2@"_qs));
    EXPECT_TRUE(
        places({.wholeLap = true, .leaderOnTop = true}).startsWith(u"0@810/160 1@510/160"_qs));
    EXPECT_EQ(m_map.scale.endLabel(true), u"-1:20s"_qs);
    EXPECT_EQ(m_map.scale.endLabel(false), u"0"_qs);
    EXPECT_EQ(m_map.postPits[0].along, 360); // behind our car, not behind the leader
}

TEST_F(LinearMapTest, carsInThePitOrLongUnseenAddNoGap)
{
    CompetitorList[4].Location.LastTimeLineIndex = 1;
    CompetitorList[4].Status = u"In Pit"_qs;
    CompetitorList[5].LastLineTime = 400'000;
    EXPECT_TRUE(places({}).contains(u"4@410/180"_qs));
    EXPECT_EQ(m_map.scale.Range, 21'000);
    CompetitorList[1].TrackPosition = 0; // our car is out of the race
    EXPECT_EQ(places({}), u"4@410/180"_qs);
}

TEST_F(LinearMapTest, whileWeAreInThePitLaneOthersAreWhereTheyAreOnTheLap)
{
    TrackRecord.TrackLength = 2;
    TrackRecord.Sections.resize(2);
    DefaultLap.SectionTimes.resize(2);
    for (int index = 0; index < 2; ++index) {
        TrackRecord.Sections[index].SectionType = u"S"_qs;
        TrackRecord.Sections[index].Length = 1;
        TrackRecord.Sections[index].StartDistance = index * MetresPerMile;
        DefaultLap.SectionTimes[index].SectionTime = index ? 60'000 : 20'000;
    }
    CompetitorList[1].Location.LastTimeLineIndex = 1;
    CompetitorList[1].Location.LineDistance = MetresPerMile / 2;
    CompetitorList[2].Location.LineDistance = MetresPerMile * 3 / 2;
    CompetitorList[3].Location.LineDistance = MetresPerMile;
    const std::vector<qint32> behind = ComputeTrackGaps(CompetitorList[1]).value().behind;
    EXPECT_EQ(behind, (std::vector<qint32>{10'000, 0, 40'000, 70'000, 10'000, 10'000}));

    CompetitorList[1].Location.LastTimeLineIndex = 0;
    CompetitorList[0].GapOnTrack = 0; // the leader in lap 1
    CompetitorList[0].Location.LineDistance = MetresPerMile * 4 / 3;
    TrackGaps gaps = ComputeTrackGaps(CompetitorList[1]).value();
    EXPECT_EQ(gaps.wholeLap, 80'000);
    EXPECT_EQ(gaps.behind[0], 50'000); // and we are 30 s behind it

    // We have come out ahead of a car that was measured behind the same one.
    CompetitorList[1].PriorCar = CompetitorList[2].PriorCar = u"0"_qs;
    CompetitorList[2].GapOnTrack = 31'000;
    CompetitorList[2].Location.LineDistance = MetresPerMile / 2;
    EXPECT_EQ(ComputeTrackGaps(CompetitorList[1]).value().behind[2], 1'000);
    // We were alone on the track until then, and it follows us.
    CompetitorList[1].PriorCar = CompetitorList[2].PriorCar = u"1"_qs;
    EXPECT_EQ(ComputeTrackGaps(CompetitorList[1]).value().behind[2], 31'000);
}

TEST_F(LinearMapTest, aRangeGoesRoundTheEndOfTheLap)
{
    const GapScale scale({320, 100}, 20, 15'000, {});
    using Stretches = std::vector<std::pair<int, int>>;
    EXPECT_EQ(scale.stretches({5s, 10s, {}}), (Stretches{{60, 110}}));
    EXPECT_EQ(scale.stretches({10s, 20s, {}}), (Stretches{{0, 60}, {260, 320}}));
    EXPECT_EQ(scale.stretches({}), Stretches());
}

TEST_F(LinearMapTest, markersTellWhoItIsAndHowItStands)
{
    MarkerOptions options{
        .highlightSlowCars = true, .highlightSlowInSection = true, .flashLeader = true};
    TCompetitorInfo &car = CompetitorList[3];
    const auto marker = [&] { return gapMarker(car, options); };
    EXPECT_EQ(gapMarker(CompetitorList[1], options).fill, TeamCarColor);
    EXPECT_EQ(marker(), (GapMarker{GapMarker::Circle, DefaultCarColor, White, White}));
    car.LapsBehindLeader = 1;
    EXPECT_EQ(marker(), (GapMarker{GapMarker::Square, Yellow, Black, Black}));
    car.TrackProgressClassPosition = 1;
    EXPECT_EQ(marker(), (GapMarker{GapMarker::Diamond, DefaultCarColor, Lime, White}));

    TrackRecord.Sections.resize(1);
    for (TLapTimes *lap : {&DefaultLap, &CautionLap})
        lap->SectionTimes.resize(1);
    DefaultLap.SectionTimes[0].SectionTime = 20'000;
    CautionLap.SectionTimes[0].SectionTime = 40'000;
    session.StartTimeOfDay = 1;
    car.Location.LastCrossingTime = 100'000;
    session.ElapsedSeconds = 131;
    EXPECT_EQ(marker().fill, DefaultCarColor);
    session.ElapsedSeconds = 131.001;
    EXPECT_EQ(marker().fill, White);
    session.TrackStatus = u"Y"_qs;
    options.flashIsOn = true;
    EXPECT_EQ(marker(), (GapMarker{GapMarker::LargeDiamond, Red, Yellow, Black}));
}

TEST_F(LinearMapTest, theWindowTurnsAnswersClicksAndCopesWithNoRoom)
{
    TfrmLinearMap window;
    window.resize(300, 120);
    window.show();
    QTest::mouseClick(&window, Qt::LeftButton, {}, window.map().cars[0].centre);
    EXPECT_EQ(m_dialogs.asked, QStringList(u"Car #0"_qs));
    m_dialogs.texts = {u"20"_qs, u"10"_qs, {}};
    m_dialogs.colors = {Red};
    window.mnuAddTimeRange.click();
    EXPECT_EQ(window.look.CustomTimeRanges.at(0).StartTime, 10s);
    window.mnuVertical.click();
    EXPECT_EQ(window.size(), QSize(120, 300));

    window.look.bgcolor = Blue;
    window.resize(20, 20);
    const QImage picture = window.grab().toImage();
    EXPECT_EQ(picture.pixelColor(10, 10), QColor(Qt::blue));
}
