#include "FeedSource.h"
#include "FeedTest.h"
#include "Fuel.h"
#include "LapStatistics.h"

/// What the session keeps up to date lap by lap, against what a refresh works out anew.
class RunningFigures : public FeedTest, public testing::WithParamInterface<bool>
{
protected:
    /// At many moments of a race.
    template <class Figures, class Refresh>
    void expectAsAnew(Figures figures, Refresh refresh)
    {
        feed::FeedSource source({.runs = {feed::RunKind::Race}, .cars = 16, .minutes = 25},
                                feed::makeEncoder(GetParam()));
        while (!source.isOver()) {
            const qint64 next = source.clock() + 100'000;
            while (!source.isOver() && source.clock() < next)
                InputBuffer.append(source.next());
            m_pass.run(60000);
            const QStringList live = figures();
            refresh();
            const QStringList anew = figures();
            ASSERT_EQ(live.size(), anew.size());
            for (int line = 0; line < live.size(); ++line)
                ASSERT_EQ(live[line], anew[line]) << "at " << source.clock();
        }
    }
};

INSTANTIATE_TEST_SUITE_P(, RunningFigures, testing::Bool(),
                         [](const auto &run) { return run.param ? "TimeGear" : "RMonitor"; });

TEST_P(RunningFigures, bestsLeaveOutWhatTheUserWantsOut)
{
    const auto text = [](const TLapTimes &bests) {
        QStringList sections(QString::number(bests.LapTime));
        for (int index = 0; index < TrackRecord.Sections.size(); ++index)
            sections += QString::number(sectionTime(bests, index));
        return sections.join(u' ');
    };
    const auto bests = [&text] {
        QStringList lines(text(SessionOptimalLap));
        for (const TClassLeader &group : ClassList)
            lines += text(group.BestSectionsLap);
        for (const TCompetitorInfo &car : CompetitorList)
            lines += u"%1 %2 %3"_qs.arg(car.Number, QString::number(car.BestValidLapNumber),
                                        text(car.OptimalLap));
        return lines;
    };
    for (const auto &[towFilter, timedLapsOnly] :
         {std::pair(false, false), {true, false}, {false, true}, {true, true}}) {
        SCOPED_TRACE(towFilter);
        SCOPED_TRACE(timedLapsOnly);
        TearDown();
        SetUp();
        TowFilter = towFilter;
        IgnoreInLapSectionTimes = timedLapsOnly;
        expectAsAnew(bests, RecalculateBestTimes);
        EXPECT_GT(SessionOptimalLap.LapTime, 0);
    }
}

TEST_P(RunningFigures, fuelIsOnlyGivenByLongStops)
{
    MinimumPitStopTime = 45s; // some stops are shorter
    int refuelled = 0;
    const auto fuel = [&refuelled] {
        QStringList lines;
        for (const TCompetitorInfo &car : CompetitorList) {
            if (!car.LapList.has(car.Laps) || car.PitStopList.isEmpty())
                continue;
            lines += u"%1 %2"_qs.arg(car.Number).arg(car.LapList[car.Laps].FuelUsed, 0, 'f', 3);
            refuelled += lastRefuelling(car) > 0;
        }
        return lines;
    };
    expectAsAnew(fuel, bookFuelOfAllCars);
    EXPECT_GT(refuelled, 0);
}
