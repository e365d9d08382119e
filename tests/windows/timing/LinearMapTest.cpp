#include "LinearMap.h"
#include "CarTracker.h"
#include "Host.h"
#include "StartUp.h"
#include "TimingTest.h"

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
        for (const int seconds : {0, 30, 31, 32, 50, 70}) { // behind the first one
            TCompetitorInfo &car = enter(QString::number(CompetitorList.size()));
            car.TrackPosition = car.Position;
            car.LastLapTime = 80'000;
            for (const int lap : {1, 2})
                pass(car, lap, 0, 80'000 * lap + 1000 * seconds);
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

TEST_F(LinearMapTest, aStopInTheFirstLapLeadsBehindUs)
{
    TimingTest::SetUp();
    TrackRecord.TimeLines.resize(2);
    for (const int seconds : {0, 5}) {
        TCompetitorInfo &car = enter(QString::number(CompetitorList.size()));
        car.TrackPosition = car.Position;
        pass(car, 1, 1, 1000 * (30 + seconds));
    }
    TrackPositionOrder = LiveOrder;
    setTeamCar(u"0"_qs);
    EXPECT_TRUE(places({}).startsWith(u"0@410/160 1@"_qs));
    EXPECT_LT(m_map.postPits.at(0).along, m_map.cars[1].centre.x());
}

TEST_F(LinearMapTest, carsInThePitStandBesideTheRoad)
{
    CompetitorList[4].Status = u"In Pit"_qs;
    EXPECT_TRUE(places({}).contains(u"4@410/180"_qs));
    CompetitorList[1].TrackPosition = 0; // our car is out of the race
    EXPECT_EQ(places({}), u"4@410/180"_qs);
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

TEST_F(LinearMapTest, theWindowSaysOnceForWhichStopItsMarkStands)
{
    QStringList announced;
    host().announce = [&](const QString &text) { announced += text; };
    TfrmLinearMap window;
    window.show();
    window.mnuTicks.click();
    host() = {};
    ASSERT_EQ(announced.size(), 1);
    EXPECT_TRUE(announced[0].contains(u"15.0 s"_qs)) << qPrintable(announced[0]);
}

TEST_F(LinearMapTest, theLeaderHasTheTrackMapsColorUntilTheUserChoosesOne)
{
    TfrmCarTracker trackMap(TfrmCarTracker::Kind::Primary);
    trackMap.look.LeaderColor = Red;
    TfrmLinearMap window;
    window.show();
    EXPECT_EQ(window.markers.clLeader, Red);
    m_dialogs.colors = {Blue};
    window.mnuSetLeaderColor.click();
    SettingsFile settings(MainSettingsFile());
    window.SaveSettings(settings);
    window.hide();
    window.show();
    EXPECT_EQ(window.markers.clLeader, Blue);
    TfrmLinearMap afterRestart;
    afterRestart.LoadSettings(settings);
    afterRestart.show();
    EXPECT_EQ(afterRestart.markers.clLeader, Blue);
}
