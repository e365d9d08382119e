#include "Crossings.h"
#include "FeedSource.h"
#include "FeedTest.h"
#include "LinePassages.h"
#include "Passes.h"
#include "RedFlags.h"
#include "Registry.h"
#include "Stints.h"

#include <map>

namespace {

struct Event
{
    const char *name;
    feed::EventOptions options;
    int joinedAfter = 0; ///< minutes
    /// Some records of crossings come when the car is at other lines already, or never.
    enum Crossings { Complete, Late, Lost } crossings = Complete;
    bool hasStandings = true; ///< else laps are told only as they end
};

struct Feed
{
    Event event;
    bool isTimeGear;
};

void PrintTo(const Feed &feed, std::ostream *out)
{
    *out << feed.event.name << (feed.isTimeGear ? "InTimeGear" : "InRMonitor");
}

/// What the model has another way than it was: "7 lap 3 T2: 81234, not 81235".
class Differences
{
public:
    /// What was is told in milliseconds.
    void compareTime(const QString &what, qint64 is, qint64 was)
    {
        compare(what, is, was < 0 ? was : was * SessionRecord.TimeUnitFactor);
    }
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

/// The TimeGear format has fixed names for the control lines.
QString lineName(const feed::Track &track, int line)
{
    const bool isKnown = FindOrAddTimeLine(u"SF"_qs, false) >= 0;
    return !isKnown                  ? track.lines[size_t(line)].name
        : line == 0                  ? u"SF"_qs
        : line == 1                  ? u"SFT"_qs
        : line == track.pitControl() ? u"SFP"_qs
                                     : track.lines[size_t(line)].name;
}

QByteArray withoutLaps(const QByteArray &records, const QByteArrayList &names)
{
    QByteArray others;
    for (const QByteArray &record : records.trimmed().split('\n'))
        if (std::ranges::none_of(names, [&](const auto &name) { return record.startsWith(name); }))
            others += record + '\n';
    return others;
}

std::vector<Feed> feeds()
{
    const Event events[] = {
        {"race", {.runs = {feed::RunKind::Race}, .cars = 40, .minutes = 15}},
        {"oval",
         {.runs = {feed::RunKind::Race}, .oval = true, .lines = 12, .cars = 33, .minutes = 15}},
        {"practice", {.runs = {feed::RunKind::Practice}, .cars = 12, .minutes = 20}},
        {"redFlag",
         {.runs = {feed::RunKind::Race}, .cars = 12, .minutes = 25, .cautions = 2, .redFlags = 2}},
        {"midnight",
         {.runs = {feed::RunKind::Race},
          .cars = 10,
          .minutes = 10,
          .start = QDateTime(QDate(2025, 6, 14), QTime(23, 58))}},
        {"joinedLate",
         {.runs = {feed::RunKind::Race},
          .cars = 10,
          .minutes = 20,
          .start = QDateTime(QDate(2025, 6, 14), QTime(23, 50))},
         15}};
    std::vector<Feed> feeds;
    for (const Event &event : events)
        for (const bool isTimeGear : {false, true})
            feeds.push_back({event, isTimeGear});
    return feeds;
}

} // namespace

/// The way of the records to the program.
class Network
{
public:
    QByteArray pass(const QByteArray &records, qint64 clock, Event::Crossings crossings)
    {
        QByteArray passed;
        for (const QByteArray &record : records.trimmed().split('\n')) {
            const bool isHit = crossings != Event::Complete && record.startsWith("$L")
                && !record.contains("SF") && m_random.below(30) == 0;
            if (!isHit)
                passed += record + '\n';
            else if (crossings == Event::Late)
                m_held.emplace(clock + 1000 + m_random.below(15'000), record + '\n');
        }
        while (!m_held.empty() && m_held.begin()->first <= clock)
            passed += m_held.extract(m_held.begin()).mapped();
        return passed;
    }

private:
    std::multimap<qint64, QByteArray> m_held;
    feed::Random m_random{1};
};

/// The line crossings of whole runs, against what really happened.
class EventFeed : public FeedTest, public testing::WithParamInterface<Feed>
{
protected:
    void SetUp() override
    {
        FeedTest::SetUp();
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 15), QTime(11, 0))));
        const qint64 join = GetParam().event.joinedAfter * 60'000;
        const qint64 begin = m_source.clock();
        while (m_source.clock() < begin + join)
            m_source.next();
        const bool hasStandings = GetParam().event.hasStandings;
        if (join > 0)
            InputBuffer.append(hasStandings
                                   ? m_source.state()
                                   : withoutLaps(m_source.state(), {"$C\xA6", "$J", "$G"}));
        m_joined = m_source.simulation().run().elapsed(m_source.clock());
        Network network;
        while (!m_source.isOver()) {
            for (int moment = 0; moment < 100 && !m_source.isOver(); ++moment) {
                QByteArray records = m_source.next();
                if (!hasStandings && !records.contains("$J"))
                    records = withoutLaps(records, {"$G"});
                InputBuffer.append(
                    network.pass(records, m_source.clock(), GetParam().event.crossings));
            }
            m_pass.run(60000);
        }
        ASSERT_EQ(m_rmonitor.errorcount + m_timegear.errorcount, 0);
        ASSERT_GT(GetParam().isTimeGear ? m_timegear.incount : m_rmonitor.incount, 1000);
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

    void expectCrossingsAndSections();

    feed::FeedSource m_source{GetParam().event.options, feed::makeEncoder(GetParam().isTimeGear)};
    int m_joined = 0; ///< on the race clock
};

INSTANTIATE_TEST_SUITE_P(, EventFeed, testing::ValuesIn(feeds()),
                         [](const auto &feed) { return testing::PrintToString(feed.param); });

void EventFeed::expectCrossingsAndSections()
{
    Differences differences;
    const auto compare = [&](const QString &what, int is, int was) {
        if (is > 0 || GetParam().event.crossings != Event::Lost)
            differences.compareTime(what, is, was);
    };
    forEachCar([&](const feed::RunRecord &run, const feed::Car &truth, const TCompetitorInfo &car,
                   int firstLap) {
        for (int lap = firstLap; lap < int(truth.lapList.size()); ++lap) {
            const QString where = u"%1 lap %2 "_qs.arg(truth.entry.number, QString::number(lap));
            for (size_t line = 0; line < run.track.lines.size(); ++line) {
                const QString name = lineName(run.track, int(line));
                compare(where + name, int(elapsedAt(car, lap, name)),
                        truth.lapList[size_t(lap)].crossings[line]);
            }
            for (const feed::Section &section : run.track.sections)
                if (section.name != u"LAP")
                    compare(where + section.name, sectionTime(car, lap, section.name),
                            std::max(0, run.sectionTime(truth, lap, section)));
        }
    });
    EXPECT_EQ(differences.text(), QString());
    EXPECT_GT(differences.compared(), 1000);
}

TEST_P(EventFeed, leavesCrossingsAndSectionTimesInTheirLaps)
{
    expectCrossingsAndSections();
    for (TCompetitorInfo &car : CompetitorList)
        RebuildCompetitorCrossings(car, true); // changes nothing
    expectCrossingsAndSections();
}

TEST_P(EventFeed, leavesPitStopsAndStints)
{
    if (GetParam().event.joinedAfter > 0)
        GTEST_SKIP();
    Differences differences;
    forEachCar([&](const feed::RunRecord &run, const feed::Car &truth, const TCompetitorInfo &car,
                   int) {
        const QString &number = truth.entry.number;
        const qint64 start = SessionRecord.StartTimeOfDay;
        const auto elapsed = [start](qint64 timeOfDay) {
            return timeOfDay < start ? timeOfDay - start + 86'400'000 * SessionRecord.TimeUnitFactor
                                     : timeOfDay - start;
        };
        ASSERT_EQ(car.PitStopList.size(), int(truth.pitStops.size())) << number.toStdString();
        for (int stop = 0; stop < car.PitStopList.size(); ++stop) {
            const feed::PitStop &was = truth.pitStops[size_t(stop)];
            const TSectionTimes &is = car.PitStopList[stop];
            differences.compare(number + u" stop on lap"_qs, is.Lap, was.lap);
            differences.compareTime(number + u" pit in"_qs, elapsed(is.StartTOD),
                                    was.in + run.stoodBy(was.in));
            if (was.out >= 0)
                differences.compareTime(number + u" pit out"_qs, elapsed(is.EndTOD),
                                        was.out + run.stoodBy(was.out));
        }
        ASSERT_EQ(car.StintList.size(), int(truth.stints.size())) << number.toStdString();
        for (int stint = 0; stint < car.StintList.size(); ++stint) {
            const feed::Stint &was = truth.stints[size_t(stint)];
            const TStint &is = car.StintList[stint];
            differences.compareTime(number + u" stint from"_qs, is.StartTime, was.start);
            differences.compare(number + u" from lap"_qs, is.StartLap, was.startLap);
            if (stint == car.StintList.size() - 1) // the finish is told by other records
                continue;
            differences.compareTime(number + u" stint to"_qs, is.EndTime, was.end);
            differences.compare(number + u" to lap"_qs, is.EndLap, was.endLap);
        }
    });
    EXPECT_EQ(differences.text(), QString());
    EXPECT_GT(differences.compared(), 20);
}

TEST_P(EventFeed, leavesGapsAtEveryLine)
{
    Differences differences;
    const RedFlags reds;
    for (int line = 0; line < passedLines.size(); ++line) {
        const TCrossingInfo *before = nullptr;
        for (const LinePassage &passage : passedLines[line].passages) {
            const TCrossingInfo *crossing = crossingOf(passage, line);
            if (before && crossing) {
                differences.compare(
                    u"%1 at %2"_qs.arg(crossing->Number.text(), crossing->TimeLine.text()),
                    crossing->GapOnTrack,
                    crossing->ElapsedTime - before->ElapsedTime
                        - reds.between(before->ElapsedTime, crossing->ElapsedTime));
                EXPECT_EQ(crossing->PriorCar, before->Number);
            }
            before = crossing;
        }
    }
    EXPECT_EQ(differences.text(), QString());
    EXPECT_GT(differences.compared(), 500);
}

TEST_P(EventFeed, leavesOneRowForEachSectionOfALap)
{
    EXPECT_EQ(rows(u"SELECT Number, Lap, Section, count(*) FROM SectionLog WHERE Lap > 0 "
                   "GROUP BY Number, Lap, Section HAVING count(*) > 1 LIMIT 5"_qs),
              QString());
    EXPECT_GT(SectionLogTable.count(), 500);
}

class BadNetwork : public EventFeed
{
};

const Event LateRecords{"late", {.runs = {feed::RunKind::Race}, .cars = 12}, 0, Event::Late};
const Event LostRecords{"lost", {.runs = {feed::RunKind::Race}}, 0, Event::Lost};

INSTANTIATE_TEST_SUITE_P(, BadNetwork,
                         testing::Values(Feed{LateRecords, false}, Feed{LateRecords, true},
                                         Feed{LostRecords, false}, Feed{LostRecords, true}),
                         testing::PrintToStringParamName());

TEST_P(BadNetwork, givesNoWrongTimes)
{
    expectCrossingsAndSections();
}

class LateJoin : public EventFeed
{
};

const Event JoinedBeforeStops{"beforeStops",
                              {.runs = {feed::RunKind::Race}, .cars = 20, .minutes = 20},
                              14,
                              Event::Complete,
                              false};

INSTANTIATE_TEST_SUITE_P(, LateJoin,
                         testing::Values(Feed{JoinedBeforeStops, false},
                                         Feed{JoinedBeforeStops, true}),
                         testing::PrintToStringParamName());

TEST_P(LateJoin, leavesNoStintSinceTheStart)
{
    int stints = 0;
    forEachCar([&](const feed::RunRecord &, const feed::Car &, const TCompetitorInfo &car, int) {
        for (const TStint &stint : car.StintList) {
            EXPECT_NE(stint.StartTime, 0) << car.Number.toStdString();
            EXPECT_TRUE(stint.StartLap > 1 || stint.StartTime == NotSeen)
                << car.Number.toStdString();
            ++stints;
        }
    });
    EXPECT_GT(stints, 10);
    EXPECT_EQ(rows(u"SELECT Number FROM Stints WHERE StartTime = 0"_qs), QString());
}

class RaceInTimeGear : public EventFeed
{
};

INSTANTIATE_TEST_SUITE_P(, RaceInTimeGear, testing::Values(feeds()[1], feeds()[3]),
                         [](const auto &feed) { return feed.param.event.name; });

TEST_P(RaceInTimeGear, countsPassesWhileTheyHappen)
{
    const auto passes = [] {
        QStringList counts;
        for (const TCompetitorInfo &car : CompetitorList)
            for (int lap = 0; lap < car.LapList.size(); ++lap)
                counts += u"%1/%2 made %3, suffered %4"_qs.arg(
                    car.Number, QString::number(lap), QString::number(car.LapList[lap].Passes),
                    QString::number(car.LapList[lap].TimesPassed));
        return counts;
    };
    const QStringList live = passes();
    RecalculatePasses();
    const QStringList again = passes();
    int different = 0;
    for (int index = 0; index < live.size(); ++index)
        if (live[index] != again[index] && ++different <= 10)
            ADD_FAILURE() << live[index].toStdString() << ", not " << again[index].toStdString();
    EXPECT_GT(live.filter(u"made 1"_qs).size(), 10);
}
