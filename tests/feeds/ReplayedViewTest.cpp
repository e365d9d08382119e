#include "ReplayedView.h"
#include "Cars.h"
#include "ClearSession.h"
#include "Derived.h"
#include "FeedSource.h"
#include "FeedTest.h"
#include "LapCharts.h"
#include "LapStatistics.h"
#include "Vocabulary.h"

#include <map>

namespace {

/// With TimeGear records, or with those of RMonitor.
class ReplayedViewTest : public FeedTest, public testing::WithParamInterface<bool>
{
protected:
    /// Until the heartbeat of that second, or to the end.
    void feedUntil(double seconds)
    {
        while (!m_source.isOver() && SessionRecord.ElapsedSeconds < seconds) {
            InputBuffer.append(m_source.next());
            for (InputPass::Result line; m_pass.decodeLine(line);) {
            }
        }
        finishBurst();
    }

    /// What the windows would show.
    static std::string standings()
    {
        EnsureAll();
        const ArrayOfCompetitors &cars = DisplayCompetitors();
        QString text;
        QTextStream out(&text);
        out << ShownSession().TrackStatus.left(1) << " lap " << ShownSession().LeaderLaps << '\n';
        for (const TScoreboard &place : DisplayOrder()) {
            if (!cars.has(place.Index))
                continue;
            const TCompetitorInfo &car = cars[place.Index];
            out << car.Number << " P" << car.Position << " class " << car.ClassPosition << " laps "
                << car.Laps << " last " << car.LastLapTime << " best " << car.BestLapTime << " gap "
                << car.GapToLeader << " stops " << car.PitStops << " optimal "
                << car.OptimalLap.LapTime << ' ' << car.Status << ' ' << car.LastName;
            if (isActive(car))
                out << " to go " << car.ProjectedLapsToGo;
            if (!car.PitStopList.isEmpty())
                out << " stopped at " << car.PitStopList.last().TOD;
            out << '\n';
        }
        for (const TArrayOfScoreboard *order :
             {&BestTimeOrder, &TrackProgressOrder, &TrackPositionOrder, &PitLaneOrder})
            out << numbers(*order) << '\n';
        for (const TClassLeader &group : ClassList)
            if (!group.Name.isEmpty())
                out << group.Name << ' ' << group.LeaderIndex << ' ' << group.BestLapTime << '\n';
        out << SessionOptimalLap.LapTime;
        return text.toStdString();
    }

    feed::FeedSource m_source{
        {.runs = {feed::RunKind::Race}, .lines = 8, .cars = 12, .minutes = 150},
        feed::makeEncoder(GetParam())};
};

TEST_P(ReplayedViewTest, showsTheStandingsThatWereShownThen)
{
    std::map<int, std::string> shown;
    for (int second = 400; second < 8500; second += 811) {
        feedUntil(second);
        shown[second] = standings();
    }
    feedUntil(1e9);
    const std::string end = standings();

    for (const auto &[second, then] : shown) {
        ShowReplayedMoment(qint64(second) * 1000 * SessionRecord.TimeUnitFactor);
        EXPECT_EQ(standings(), then) << second;
    }
    ShowLiveSession();
    EXPECT_EQ(standings(), end);
}

TEST_P(ReplayedViewTest, hasNoBestSectionsThatWereStillToCome)
{
    const auto bests = [] {
        std::vector<int> times;
        for (const TCompetitorInfo &car : DisplayCompetitors())
            for (const TSectionTimes &section : car.OptimalLap.SectionTimes)
                times.push_back(HasTime(section.SectionTime) ? section.SectionTime : 0);
        return times;
    };
    std::map<int, std::vector<int>> shown;
    for (const int second : {60, 1000}) { // in the first lap, and before the first stops
        feedUntil(second);
        shown[second] = bests();
    }
    feedUntil(5000);
    for (const auto &[second, then] : shown) {
        ShowReplayedMoment(qint64(second) * 1000 * SessionRecord.TimeUnitFactor);
        EXPECT_EQ(bests(), then) << second;
    }
}

TEST_P(ReplayedViewTest, staysWhileTheFeedGoesOnAndEndsWithItsSession)
{
    feedUntil(1500);
    ShowReplayedMoment(qint64(600'000) * SessionRecord.TimeUnitFactor);
    const std::string past = standings();
    feedUntil(3000);
    EXPECT_EQ(standings(), past);

    ShowLiveSession();
    const std::string present = standings();
    ShowReplayedMoment(qint64(3'000'000) * SessionRecord.TimeUnitFactor);
    EXPECT_EQ(standings(), present) << "the live orders have followed the feed";
    EXPECT_GT(DisplayCompetitors()[DisplayOrder()[1].Index].AverageLapTime, 0);

    {
        const LiveScope decoding;
        ClearSession();
    }
    EXPECT_FALSE(ReplayState.Active);
}

TEST_P(ReplayedViewTest, countsTheLapsFromBeforeALateJoin)
{
    feedUntil(2000);
    const qint32 leaderLaps = SessionRecord.LeaderLaps;
    feedUntil(3000);
    for (TCompetitorInfo &car : CompetitorList)
        for (int lap = 1; lap < 5 && car.LapList.has(lap); ++lap)
            car.LapList[lap] = {};
    LapChanged(-1);
    RebuildLapChart(false);

    ShowReplayedMoment(qint64(2'000'000) * SessionRecord.TimeUnitFactor);
    EXPECT_EQ(ShownSession().LeaderLaps, leaderLaps);
}

TEST_P(ReplayedViewTest, aRaceOverADistanceWasAsLongBeforeItsEnd)
{
    m_source = feed::FeedSource(
        {.runs = {feed::RunKind::Race}, .lines = 8, .cars = 4, .minutes = 150, .laps = 20},
        feed::makeEncoder(GetParam()));
    feedUntil(800);
    const auto lapsToGo = [] {
        return std::pair(ShownSession().LapsToGo, ShownSession().RaceLaps);
    };
    const auto then = lapsToGo();
    EXPECT_EQ(then.second, 20);
    feedUntil(1e9);
    ShowReplayedMoment(qint64(800'000) * SessionRecord.TimeUnitFactor);
    EXPECT_EQ(lapsToGo(), then);
}

using ReplayedPractice = FeedTest;

TEST_F(ReplayedPractice, takesNoWayOutOfThePitsForABestLap)
{
    SessionRecord.RunType = u"P"_qs;
    TCompetitorInfo &car = addCar(u"7"_qs);
    car.LapList.growTo(4);
    for (const int time : {60'000, 91'000, 90'000}) {
        TLapTimes &lap = car.LapList[++car.Laps];
        lap.LapNumber = car.Laps;
        lap.LapTime = time;
        lap.ElapsedTime = car.ElapsedTime = car.ElapsedTime + time;
    }
    car.BestLapNumber = 3;
    car.BestLapTime = 90'000; // as the feed tells it
    for (const auto &[moment, best] : {std::pair(100'000, 0), {200'000, 91'000}}) {
        ShowReplayedMoment(moment);
        EXPECT_EQ(DisplayCompetitors()[0].BestLapTime, best);
    }
}

TEST_F(ReplayedPractice, namesTheDriverWhoWasToBegin)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    car.Driver = u"Bob"_qs;
    car.LastLineTime = 900'000;
    for (const auto &[driver, start] : {std::pair(u"Ann"_qs, 400'000), {u"Bob"_qs, 800'000}}) {
        TStint &stint = car.StintList.append();
        stint.DriverName = driver;
        stint.StartTime = start;
    }
    ShowReplayedMoment(100'000);
    EXPECT_EQ(DisplayCompetitors()[0].Driver, u"Ann");
}

INSTANTIATE_TEST_SUITE_P(BothFormats, ReplayedViewTest, testing::Bool());

} // namespace
