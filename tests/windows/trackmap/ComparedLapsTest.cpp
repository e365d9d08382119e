#include "Cars.h"
#include "Derived.h"
#include "MapCanvas.h"
#include "MapComparison.h"
#include "MapTest.h"

#include <QPainter>

namespace {

/// Car 7 leads, and is ahead of our car 24 in class GT; car 1 of class P has the best lap.
class ComparedLaps : public MapTest
{
protected:
    void SetUp() override
    {
        MapTest::SetUp();
        makeTrack();
        ReportsDigits = SessionRecord.Decimals = 3;
        SessionRecord.RunType = u"R"_qs;
        LiveOrder.resize(1);
        add(u"7"_qs, u"GT"_qs, lapOf({50000, 20100, 20100}));
        add(u"1"_qs, u"P"_qs, lapOf({50000, 20000, 20000}));
        add(u"24"_qs, u"GT"_qs, lapOf({50500, 19900, 20100}));
        TeamCarList = u"24"_qs;
        TeamCarIndex = 2;
        SessionOptimalLap = lapOf({50000, 19900, 20000});
        SessionOptimalLap.SectionTimes[0].Section = u"1"_qs;
        MarkResultsChanged();
        MarkChanged(Derived::SectionRanks);
    }
    static void add(const QString &number, const QString &className, const TLapTimes &lap)
    {
        FindOrAddClass(className, true);
        TCompetitorInfo &car = addCar(number, className);
        car.BestLap = car.OptimalLap = lap;
        car.BestLapTime = car.OverallBestTime = lap.LapTime;
        car.LapList = {{}, lap};
        car.LapList[1].LapNumber = 1;
        car.Position = CompetitorList.size();
        LiveOrder.append({CompetitorList.size() - 1});
    }
    LapComparison compare() { return chooseComparison(m_menu, m_compared); }
};

TEST_F(ComparedLaps, EachDisplayTypeHasItsReference)
{
    m_menu.mnuDisplayTypeVsBestLap.setChecked(true);
    EXPECT_EQ(compare().caption, u"Best LapTimes: Car #24 (90.500) vs. Car #1 (90.000)");
    EXPECT_EQ(compare().pageTitle, u"Best Lap Comparison: Car #24 (90.500) Vs. Car #1 (90.000)");
    CompareWithClassLeader = true;
    EXPECT_EQ(compare().lapB.LapTime, 90200);
    CompareWithClassLeader = false;
    TeamCarIndex = 1; // the fastest is held against the second
    EXPECT_EQ(compare().lapB.LapTime, 90200);
    TeamCarIndex = 0; // and who leads the class, against the next one in it
    CompareWithClassLeader = true;
    EXPECT_EQ(compare().lapB.LapTime, 90500);
    CompareWithClassLeader = false;
    TeamCarIndex = 2;

    m_menu.mnuDisplayTypeVsBestSplits.setChecked(true);
    EXPECT_EQ(compare().caption, u"Best Splits: Car #24 (90.500) vs. Optimal Lap (89.900)");
    m_menu.mnuVsP1.setChecked(true);
    EXPECT_EQ(compare().pageTitle, u"Best Splits: Car #24 (90.500) vs. P1 - #7 (90.200)");

    m_menu.mnuDisplayTypeVsBestRollingLap.setChecked(true);
    EXPECT_FALSE(compare().isValid);
    EXPECT_EQ(compare().caption, u"Best Rolling Lap: Car #24 data not available.");
    for (TCompetitorInfo &car : CompetitorList)
        car.BestRollingLapRecord = car.BestLap;
    EXPECT_EQ(compare().caption, u"Best Rolling Lap: Car #24 (90.500) vs. P1 - Car #7 (90.200)");
}

TEST_F(ComparedLaps, TypedCarsAndLapsAreLookedUpAndNeverAdded)
{
    m_menu.mnuCompare2Laps.setChecked(true);
    m_compared = {u"24"_qs, u"X"_qs, u"1"_qs, u"OPT"_qs};
    EXPECT_EQ(compare().caption,
              u"Compare 2 Laps: Car #24 Lap 1 (90.500) vs. Car #X Lap 0 (89.900)");
    for (const char *lap : {"0", "2", "abc", ""}) {
        m_compared.CompareLap1 = QString::fromLatin1(lap);
        EXPECT_FALSE(compare().isValid) << lap;
    }
    m_menu.mnuDisplayTypeVsBestLap.setChecked(true);
    m_menu.mnuCompare2Cars.setChecked(true);
    EXPECT_EQ(compare().caption, u"Car #2:X not valid for comparison");
    EXPECT_EQ(CompetitorList.size(), 3);
    m_compared.RegNr2 = u"7"_qs;
    EXPECT_EQ(compare().delta.LapTime, 300);
}

TEST_F(ComparedLaps, ALabelTellsRankLossAndShares)
{
    m_menu.mnuDisplayTypeVsBestLap.setChecked(true);
    const LapComparison laps = compare();
    EXPECT_EQ(deltaLabel(laps, 0, false, m_menu).join(u'|'), u"S01 [3] -1.00%|0.500/-100.00%");
    EXPECT_EQ(deltaColor(laps.delta, 0), ColorDeltaR1);
    EXPECT_EQ(deltaColor(laps.delta, 1), ColorDeltaG);
    EXPECT_EQ(deltaColor(laps.delta, 2), ColorDeltaR2);
    m_menu.mnuHidePercent.setChecked(true);
    m_menu.mnuShowSpeed.setChecked(true);
    EXPECT_EQ(deltaLabel(laps, 0, false, m_menu).join(u'|'), u"S01 [3]|-0.443");
    CompareWithClassLeader = true;
    for (int refresh = 0; refresh < 2; ++refresh)
        EXPECT_EQ(deltaLabel(compare(), 0, false, m_menu).first(), u"S01 [2]") << "in the class";
    CompareWithClassLeader = false;
}

TEST_F(ComparedLaps, TheSummaryHasOptimalLapReferenceAndTeamCars)
{
    TeamCarList = u"24,99"_qs;
    CompetitorList[1].LastName = u"Lee"_qs;
    m_menu.mnuDisplayTypeVsBestLap.setChecked(true);
    const LapSummary summary = summarize(m_menu);
    QStringList rows;
    for (size_t row = 0; row < summary.rows.size(); ++row)
        rows += summaryCells(summary, row, 0, false, m_menu).join(u'|');
    EXPECT_EQ(rows.join(u' '), u"Lee||50.000 1|2|50.000 24|3|0.500");
    EXPECT_EQ(summary.caption, u"Summary vs Best Lap");

    CompetitorList[1].BestLap.SectionTimes[0].SectionTime = 0; // the reference has missed a line
    EXPECT_EQ(summaryCells(summarize(m_menu), 2, 0, false, m_menu).last(), u"");
}

TEST_F(ComparedLaps, TheSummaryShowsWhereTheFastestCarLosesTime)
{
    TeamCarList = u"1"_qs;
    TeamCarIndex = int(std::ranges::find(CompetitorList, u"1"_qs, &TCompetitorInfo::Number)
                       - CompetitorList.begin());
    const int next = FindOrAddCompetitor(u"7"_qs);
    for (TLapTimes *lap : {&CompetitorList[next].BestLap, &SessionOptimalLap})
        lap->SectionTimes[0].SectionTime = 49'900;
    const LapSummary summary = summarize(m_menu);
    EXPECT_EQ(summary.rows[1].Driver, u"7"_qs);
    EXPECT_LT(summary.delta.LapTime, 0);
    EXPECT_NE(deltaColor(summary.delta, 0), ColorDeltaG);
}

TEST_F(ComparedLaps, ASectionOverTheControlLineTakesNoTableAway)
{
    TrackRecord.Sections[0].EndDistance = 400;
    makeCircles(TrackRecord.TrackLength);
    m_geometry.isCircle = true;
    m_geometry.FitMapToWindow({600, 600});
    m_menu.mnuDisplayTypeSummary.setChecked(true);
    QImage image(600, 600, QImage::Format_RGB32);
    QPainter painter(&image);
    const MapPicture picture = drawStaticMap(painter, image.size(), m_scene, Medium::PrimaryMap);
    ASSERT_EQ(picture.labels.size(), 3u);
    for (const auto &[index, middle] : {std::pair(0u, 2900), {1u, 1500}, {2u, 2500}})
        EXPECT_TRUE(picture.labels[index]
                        .place.adjusted(-90, -90, 90, 90)
                        .contains(pointAt(m_geometry.ScreenPoints, middle).toPoint()));
}

TEST_F(ComparedLaps, OnPaperTwoPointsMakeACurveOfFour)
{
    EXPECT_EQ(bezierChain(QPolygonF({QPointF(0, 0), QPointF(5, 5)})),
              QPolygonF({QPointF(0, 0), QPointF(5, 5), QPointF(5, 5), QPointF(5, 5)}));
}

} // namespace
