#include "ChartBuilders.h"
#include "FeedSource.h"
#include "FeedTest.h"
#include "ReplayedView.h"

using enum ChartKind;

/// A race over midnight in one of the formats: the charts against what really happened.
class SimulatedRace : public FeedTest, public testing::WithParamInterface<bool>
{
protected:
    using Points = std::vector<std::pair<qint64, qint64>>;

    void SetUp() override
    {
        FeedTest::SetUp();
        while (!m_source.isOver())
            InputBuffer.append(m_source.next());
        while (!m_pass.run(50)) {
        }
    }

    /// Each car's series against `truth`; times in milliseconds.
    void expect(GraphOptions options, const std::function<Points(const feed::Car &)> &truth)
    {
        options.cars = CarSource::All;
        Chart chart;
        ChartRefreshContext context(chart, options, m_lineGaps);
        buildGraph(context);
        ASSERT_EQ(chart.series.size(), race().cars.size());
        const double xFactor = chart.bottom.isTime() ? 86'400'000 : 1;
        for (const feed::Car &car : race().cars) {
            Points found;
            for (const ChartPoint &point :
                 std::ranges::find(chart.series, car.entry.number, &ChartSeries::title)->points)
                found.emplace_back(qRound64(point.x * xFactor), qRound64(point.y * 1000));
            ASSERT_EQ(found, truth(car)) << qPrintable(chart.title + u" #"_qs + car.entry.number);
        }
    }

    static auto eachLap(std::function<Points::value_type(const feed::Car &, int)> point)
    {
        return [point](const feed::Car &car) {
            Points points;
            for (int lap = 1; lap <= car.laps; ++lap)
                points.push_back(point(car, lap));
            return points;
        };
    }

    /// When the first car, of a class or of all, completed a lap.
    qint64 firstAt(int lap, int carClass = -1) const
    {
        qint64 first = std::numeric_limits<int>::max();
        for (const feed::Car &car : race().cars)
            if (lap <= car.laps && (carClass < 0 || car.entry.carClass == carClass))
                first = std::min<qint64>(first, car.lapList[lap].elapsed);
        return first;
    }

    /// Between two elapsed times, without the red flags that came and went meanwhile.
    qint64 gap(qint64 from, qint64 to) const
    {
        if (to < from)
            return -gap(to, from);
        qint64 red = 0;
        for (const feed::FlagPeriod &period : race().flags)
            if (period.flag == feed::Flag::Red && period.end > from && period.end <= to)
                red += period.end - std::max<qint64>(period.start, from);
        return to - from - red;
    }

    const feed::RunRecord &race() const { return m_source.simulation().run(); }

    LineGaps m_lineGaps;
    feed::FeedSource m_source{{.runs = {feed::RunKind::Race},
                               .cars = 12,
                               .minutes = 60,
                               .start = QDateTime(QDate(2025, 6, 14), QTime(23, 30))},
                              feed::makeEncoder(GetParam())};
};

TEST_P(SimulatedRace, LapTimesAndGapsAreTheTrueOnes)
{
    using Point = Points::value_type;
    expect({.xAxis = XAxis::TimeOfDay}, eachLap([this](const feed::Car &car, int lap) {
               const int elapsed = car.lapList[lap].elapsed;
               return Point(race().start + elapsed + race().stoodBy(elapsed),
                            car.lapList[lap].time);
           }));
    expect({.kind = Gap, .reference = GapReference::LapLeader},
           eachLap([this](const feed::Car &car, int lap) {
               return Point(lap, gap(firstAt(lap), car.lapList[lap].elapsed));
           }));
    const feed::Car &winner = race().cars[race().order.front()];
    expect({.kind = Gap, .reference = GapReference::CurrentLeader},
           eachLap([&](const feed::Car &car, int lap) {
               return Point(lap, gap(winner.lapList[lap].elapsed, car.lapList[lap].elapsed));
           }));
    for (const ChartKind kind : {GapToLeader, GapToClassLeader}) {
        expect({.kind = kind}, eachLap([&](const feed::Car &car, int lap) {
                   const int carClass = kind == GapToLeader ? -1 : car.entry.carClass;
                   const int elapsed = car.lapList[lap].elapsed;
                   while (firstAt(lap + 1, carClass) <= elapsed)
                       ++lap;
                   return Point(lap, gap(firstAt(lap, carClass), elapsed));
               }));
    }
}

TEST_P(SimulatedRace, AGapOnTrackLiesAtTheLapThatTheLeaderHadCompleted)
{
    const GraphOptions options{.kind = GapOnTrack, .cars = CarSource::All};
    Chart chart;
    ChartRefreshContext context(chart, options, m_lineGaps);
    buildGraph(context);
    for (const feed::Car &car : race().cars) {
        std::vector<int> truth, found;
        for (int lap = 1, leaders = 1; lap <= car.laps; ++lap) {
            while (firstAt(leaders + 1) <= car.lapList[lap].elapsed)
                ++leaders;
            truth.push_back(leaders);
        }
        for (const ChartPoint &point :
             std::ranges::find(chart.series, car.entry.number, &ChartSeries::title)->points)
            found.push_back(int(point.x));
        EXPECT_GE(found.size() + car.pitStops.size() + 1, truth.size())
            << "only pit laps and one without a car ahead may be missing";
        EXPECT_TRUE(std::ranges::includes(truth, found))
            << testing::PrintToString(found) << testing::PrintToString(truth);
    }
}

TEST_P(SimulatedRace, AReplayedPastEndsAtItsMoment)
{
    constexpr int Moment = 20 * 60'000;
    ShowReplayedMoment(qint64(Moment) * SessionRecord.TimeUnitFactor);
    expect({.kind = Gap, .reference = GapReference::LapLeader}, [this](const feed::Car &car) {
        Points points;
        for (int lap = 1; lap <= car.laps && car.lapList[lap].elapsed <= Moment; ++lap)
            points.emplace_back(lap, car.lapList[lap].elapsed - firstAt(lap));
        return points;
    });
    ShowLiveSession();
}

TEST_P(SimulatedRace, TheBestLapRunsFromZeroToItsTimeAndItsSectorsAddUp)
{
    for (const ChartKind kind : {LapDiff, LapSections}) {
        const GraphOptions options{
            .kind = kind, .cars = CarSource::All, .compareLap = {LapChoice::Best}};
        Chart chart;
        ChartRefreshContext context(chart, options, m_lineGaps);
        buildGraph(context);
        for (const feed::Car &car : race().cars) {
            const std::vector<ChartPoint> &points =
                std::ranges::find(chart.series, car.entry.number, &ChartSeries::title)->points;
            ASSERT_GE(points.size(), 3u);
            double sum = 0;
            for (const ChartPoint &point : points)
                sum += point.y;
            EXPECT_NEAR(kind == LapDiff ? points.back().y : sum,
                        car.lapList[car.bestLap].time / 1000.0, 1e-6);
            if (kind == LapDiff) {
                EXPECT_TRUE(std::ranges::is_sorted(points, {}, &ChartPoint::y));
            }
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Formats, SimulatedRace, testing::Bool(),
                         [](const auto &info) { return info.param ? "TimeGear" : "RMonitor"; });
