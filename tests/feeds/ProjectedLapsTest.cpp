#include "FeedSource.h"
#include "FeedTest.h"
#include "Registry.h"
#include "Vocabulary.h"

#include <map>

/// Whether a lap will be fast, as it is told on the way round in a qualifying of three classes.
class ProjectedLaps : public FeedTest, public testing::WithParamInterface<bool>
{
protected:
    struct Projection
    {
        QString number;
        int lap;
        qint64 time;
    };

    /// By the best laps as they are now.
    static int placeOf(const TCompetitorInfo &car)
    {
        const qint64 lap = car.ProjectedTime;
        if (HasTime(car.BestLapTime) && car.BestLapTime <= lap)
            return car.Position;
        return 1 + int(std::ranges::count_if(CompetitorList, [&](const TCompetitorInfo &other) {
                   return HasTime(other.BestLapTime) && other.BestLapTime <= lap;
               }));
    }

    /// Of cars without a time, half way round.
    std::vector<Projection> m_firstLaps;
};

INSTANTIATE_TEST_SUITE_P(, ProjectedLaps, testing::Bool(),
                         [](const auto &feed) { return feed.param ? "inTimeGear" : "inRMonitor"; });

TEST_P(ProjectedLaps, areRightHalfWayRoundAndNameThePlaceThatTheyGet)
{
    feed::FeedSource source({.runs = {feed::RunKind::Qualifying}, .lines = 12},
                            feed::makeEncoder(GetParam()));
    const auto halfWay = u"T4"_qs;
    std::map<QString, qint32> seen;
    while (!source.isOver()) {
        InputBuffer.append(source.next());
        m_pass.run(60000);
        for (const TCompetitorInfo &car : CompetitorList) {
            if (isActive(car) && HasTime(car.ProjectedTime)) {
                ASSERT_EQ(car.TrackProgressPosition, placeOf(car)) << car.Number.toStdString();
            }
            const bool isNew = std::exchange(seen[car.Number], car.Location.LastCrossingTime)
                != car.Location.LastCrossingTime;
            if (isNew && car.Location.LastTimeLine == PitOutLine) {
                EXPECT_LE(car.ProjectedTime, 0) << "a lap out of the pits is no flying one";
            }
            if (isNew && car.Location.LastTimeLine == halfWay && !HasTime(car.BestLapTime)
                && HasTime(car.ProjectedTime))
                m_firstLaps.push_back(
                    {car.Number, car.Laps + 1, car.ProjectedTime / SessionRecord.TimeUnitFactor});
        }
    }

    std::map<int, std::vector<qint64>> errors; // by class
    for (const feed::Car &car : source.simulation().run().cars)
        for (const Projection &lap : m_firstLaps)
            if (lap.number == car.entry.number)
                errors[car.entry.carClass].push_back(
                    std::abs(lap.time - car.lapList[size_t(lap.lap)].time));
    EXPECT_EQ(errors.size(), 3);
    for (auto &[carClass, times] : errors) {
        std::ranges::sort(times);
        EXPECT_LT(times[times.size() / 2], 500) << "class " << carClass;
    }
}
