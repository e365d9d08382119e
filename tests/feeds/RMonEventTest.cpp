#include "FeedSource.h"
#include "FeedTest.h"
#include "Registry.h"

namespace {

struct Event
{
    const char *name;
    feed::EventOptions options;
    int joinedAfter = 0; ///< minutes
};

void PrintTo(const Event &event, std::ostream *out)
{
    *out << event.name;
}

/// What the model has another way than it was: "7 lap 3 T2: 81234, not 81235".
class Differences
{
public:
    void compare(const QString &what, qint64 is, qint64 was)
    {
        if (is != was)
            m_texts += u"%1: %2, not %3"_qs.arg(what, QString::number(is), QString::number(was));
        ++m_compared;
    }
    QString text() const { return m_texts.mid(0, 10).join(u'\n'); }
    int compared() const { return m_compared; }

private:
    QStringList m_texts;
    int m_compared = 0;
};

qint64 elapsedAt(const TCompetitorInfo &car, int lap, const QString &line)
{
    const int index = FindOrAddTimeLine(line, false);
    if (!car.LapList.has(lap) || !car.LapList[lap].Crossings.has(index))
        return -1;
    const TCrossingInfo &crossing = car.LapList[lap].Crossings[index];
    return crossing.TimeLine.isEmpty() ? -1 : crossing.ElapsedTime;
}

int sectionTime(const TCompetitorInfo &car, int lap, const QString &section)
{
    const int index = GetSectionIndex(section);
    const bool has = car.LapList.has(lap) && car.LapList[lap].SectionTimes.has(index);
    return has ? car.LapList[lap].SectionTimes[index].SectionTime : 0;
}

} // namespace

/// The line crossings of whole runs, against what really happened.
class RMonEvent : public FeedTest, public testing::WithParamInterface<Event>
{
protected:
    void SetUp() override
    {
        FeedTest::SetUp();
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 15), QTime(11, 0))));
        const qint64 join = GetParam().joinedAfter * 60'000;
        const qint64 begin = m_source.clock();
        while (m_source.clock() < begin + join)
            m_source.next();
        if (join > 0)
            InputBuffer.append(m_source.state());
        m_joined = m_source.simulation().run().elapsed(m_source.clock());
        while (!m_source.isOver()) {
            for (int moment = 0; moment < 100 && !m_source.isOver(); ++moment)
                InputBuffer.append(m_source.next());
            m_pass.run(60000);
        }
        ASSERT_EQ(m_rmonitor.errorcount, 0);
    }
    /// Calls for each car of the run, with the first lap that was seen from its beginning.
    template <class Action>
    void forEachCar(Action action)
    {
        const feed::RunRecord &run = m_source.simulation().run();
        for (const feed::Car &truth : run.cars) {
            const TCompetitorInfo &car = CompetitorList[FindOrAddCompetitor(truth.entry.number)];
            int lap = 1;
            while (lap <= truth.laps && truth.lapList[size_t(lap)].elapsed < m_joined)
                ++lap;
            action(run, truth, car, m_joined > 0 ? lap + 1 : lap);
        }
    }

    feed::FeedSource m_source{GetParam().options};
    int m_joined = 0; ///< on the race clock
};

INSTANTIATE_TEST_SUITE_P(
    , RMonEvent,
    testing::Values(
        Event{"race", {.runs = {feed::RunKind::Race}, .cars = 40, .minutes = 15}},
        Event{
            "oval",
            {.runs = {feed::RunKind::Race}, .oval = true, .lines = 12, .cars = 33, .minutes = 15}},
        Event{"practice", {.runs = {feed::RunKind::Practice}, .cars = 12, .minutes = 20}},
        Event{"midnight",
              {.runs = {feed::RunKind::Race},
               .cars = 10,
               .minutes = 10,
               .start = QDateTime(QDate(2025, 6, 14), QTime(23, 58))}},
        Event{"joinedLate",
              {.runs = {feed::RunKind::Race},
               .cars = 10,
               .minutes = 20,
               .start = QDateTime(QDate(2025, 6, 14), QTime(23, 50))},
              15}),
    [](const auto &event) { return event.param.name; });

TEST_P(RMonEvent, leavesCrossingsAndSectionTimesInTheirLaps)
{
    Differences differences;
    forEachCar([&](const feed::RunRecord &run, const feed::Car &truth, const TCompetitorInfo &car,
                   int firstLap) {
        for (int lap = firstLap; lap < int(truth.lapList.size()); ++lap) {
            const QString where = u"%1 lap %2 "_qs.arg(truth.entry.number, QString::number(lap));
            for (size_t line = 0; line < run.track.lines.size(); ++line) {
                const QString &name = run.track.lines[line].name;
                differences.compare(where + name, elapsedAt(car, lap, name),
                                    truth.lapList[size_t(lap)].crossings[line]);
            }
            for (const feed::Section &section : run.track.sections)
                if (section.name != u"LAP")
                    differences.compare(where + section.name, sectionTime(car, lap, section.name),
                                        std::max(0, run.sectionTime(truth, lap, section)));
        }
    });
    EXPECT_EQ(differences.text(), QString());
    EXPECT_GT(differences.compared(), 1000);
}

TEST_P(RMonEvent, leavesPitStopsAndStints)
{
    if (GetParam().joinedAfter > 0)
        GTEST_SKIP();
    Differences differences;
    forEachCar(
        [&](const feed::RunRecord &, const feed::Car &truth, const TCompetitorInfo &car, int) {
            const QString &number = truth.entry.number;
            const qint64 start = SessionRecord.StartTimeOfDay;
            const auto elapsed = [start](qint64 timeOfDay) {
                return timeOfDay < start ? timeOfDay - start + 86'400'000 : timeOfDay - start;
            };
            ASSERT_EQ(car.PitStopList.size(), int(truth.pitStops.size())) << number.toStdString();
            for (int stop = 0; stop < car.PitStopList.size(); ++stop) {
                const feed::PitStop &was = truth.pitStops[size_t(stop)];
                const TSectionTimes &is = car.PitStopList[stop];
                differences.compare(number + u" stop on lap"_qs, is.Lap, was.lap);
                differences.compare(number + u" pit in"_qs, elapsed(is.StartTOD), was.in);
                if (was.out >= 0)
                    differences.compare(number + u" pit out"_qs, elapsed(is.EndTOD), was.out);
            }
            ASSERT_EQ(car.StintList.size(), int(truth.stints.size())) << number.toStdString();
            for (int stint = 0; stint < car.StintList.size(); ++stint) {
                const feed::Stint &was = truth.stints[size_t(stint)];
                const TStint &is = car.StintList[stint];
                differences.compare(number + u" stint from"_qs, is.StartTime, was.start);
                differences.compare(number + u" from lap"_qs, is.StartLap, was.startLap);
                if (stint == car.StintList.size() - 1) // the finish is told by other records
                    continue;
                differences.compare(number + u" stint to"_qs, is.EndTime, was.end);
                differences.compare(number + u" to lap"_qs, is.EndLap, was.endLap);
            }
        });
    EXPECT_EQ(differences.text(), QString());
    EXPECT_GT(differences.compared(), 20);
}

TEST_P(RMonEvent, leavesGapsAtEveryLine)
{
    Differences differences;
    for (const TLineCrossings &line : std::as_const(TimeLineCrossings)) {
        const TCrossingInfo *before = nullptr;
        for (const TCrossingInfo &crossing : line.Crossings) {
            if (before) {
                differences.compare(
                    u"%1 at %2"_qs.arg(crossing.Number.text(), line.TimeLine.text()),
                    crossing.GapOnTrack, crossing.ElapsedTime - before->ElapsedTime);
                EXPECT_EQ(crossing.PriorCar, before->Number);
            }
            before = &crossing;
        }
    }
    EXPECT_EQ(differences.text(), QString());
    EXPECT_GT(differences.compared(), 500);
}
