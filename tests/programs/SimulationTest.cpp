/*
 * Checks the simulated events and the feeds made from them. The parameterized tests run a
 * simulation to its end and then examine the records of its runs: times, orders, flags, stops and
 * drivers. The feed tests drain a source chunk by chunk and either compare the bytes or parse the
 * lines as a receiver would, then hold the result against the run that the source simulated. Both
 * record formats are covered, chosen by the encoder given to the source.
 */
#include "FeedSource.h"
#include "Printing.h"
#include "TimeGearEncoder.h"

#include <QCryptographicHash>

#include <gtest/gtest.h>

#include <map>
#include <set>

using namespace Qt::Literals::StringLiterals;
using namespace feed;

namespace {

// One event to simulate, with the letters of the flag periods that its race must go through, in
// order.
struct Case
{
    const char *name;
    const char *flags; ///< of the race
    EventOptions options;
};

// GoogleTest finds this by argument type and prints the name instead of the raw bytes of the
// struct.
void PrintTo(const Case &event, std::ostream *out)
{
    *out << event.name;
}

class EventTest : public testing::TestWithParam<Case>
{
protected:
    // The simulation is run here and not in a constructor because ASSERT macros need a function
    // that returns void.
    void SetUp() override
    {
        while (m_simulation.next()) {
        }
        ASSERT_EQ(m_simulation.runs().size(), GetParam().options.runs.size());
    }

    // GetParam() is already valid while the fixture is constructed.
    Simulation m_simulation{GetParam().options};
};

// The names become part of the test names, so they may hold only letters, digits and underscores.
// The stopped race starts at 23:10:05.250 and lasts 60 minutes, so it crosses midnight and begins
// from a time that is not a whole second.
INSTANTIATE_TEST_SUITE_P(
    , EventTest,
    testing::Values(
        Case{"road", "GYGYGKC", {.cars = 60, .classes = 4, .minutes = 45}},
        Case{"oval",
             "GYGKC",
             {.seed = 2, .oval = true, .lines = 12, .cars = 33, .classes = 1, .laps = 60}},
        Case{"stopped",
             "GYGYRYGKC",
             {.seed = 3,
              .runs = {RunKind::Race},
              .cars = 70,
              .minutes = 60,
              .cautions = 2,
              .redFlags = 1,
              .start = QDateTime(QDate(2025, 6, 14), QTime(23, 10, 5, 250))}}),
    [](const auto &event) { return event.param.name; });

/// Sections add up to the lap, laps to the elapsed time.
TEST_P(EventTest, timesAddUp)
{
    for (const auto &run : m_simulation.runs()) {
        int wholeLaps = 0;
        for (const Car &car : run->cars) {
            for (int number = 1; number <= car.laps; ++number) {
                const Lap &lap = car.lapList[number];
                const bool first = number == 1;
                // The first lap of a race counts from the start, with 0 elapsed before it. In
                // other runs the first lap has no such starting point and is not checked.
                if (!first || run->kind == RunKind::Race) {
                    EXPECT_EQ(lap.time,
                              lap.elapsed - (first ? 0 : car.lapList[number - 1].elapsed));
                }
                int sum = 0;
                // The first lap of a race is left out of the sum, though its section times are
                // still checked.
                bool whole = !(first && run->kind == RunKind::Race);
                for (const Section &section : run->track.sections) {
                    // Names such as S1 make up the lap; those starting with SP or with another
                    // letter would count distance twice or do not belong to the sum.
                    if (!section.name.startsWith(u"S") || section.name.startsWith(u"SP"))
                        continue;
                    const int time = run->sectionTime(car, number, section);
                    // -1 means that the section has no time. The lap is then not whole, and its
                    // sum, spoilt by the -1, is not used.
                    EXPECT_TRUE(time == -1 || time > 0);
                    whole = whole && time > 0;
                    sum += time;
                }
                if (whole) {
                    EXPECT_EQ(sum, lap.time) << car.entry.number.toStdString() << " " << number;
                    ++wholeLaps;
                }
            }
        }
        // Without this the sums could pass simply because no lap was ever whole.
        EXPECT_GT(wholeLaps, int(run->cars.size()));
    }
}

TEST_P(EventTest, ordersFollowFromLapsAndTimes)
{
    for (const auto &run : m_simulation.runs()) {
        const auto best = [&run = *run](int index) {
            const Car &car = run.cars[index];
            // A car without a completed lap keeps the maximum and so belongs behind those with a
            // time.
            int time = std::numeric_limits<int>::max();
            for (int lap = 1; lap <= car.laps; ++lap)
                time = std::min(time, car.lapList[lap].time);
            return time;
        };
        const auto ahead = [&run = *run](int a, int b) {
            const Car &first = run.cars[a];
            const Car &second = run.cars[b];
            // More laps come first, then less time for the same laps: 20 laps in 31 minutes beat
            // 19 in 30. Equal times may stand in either order.
            return first.laps > second.laps
                || (first.laps == second.laps && first.elapsed() <= second.elapsed());
        };
        // Comparing neighbours is enough, because both relations are transitive.
        for (size_t place = 1; place < run->cars.size(); ++place) {
            EXPECT_LE(best(run->bestOrder[place - 1]), best(run->bestOrder[place]));
            if (run->kind == RunKind::Race)
                EXPECT_TRUE(ahead(run->order[place - 1], run->order[place])) << place;
            else
                EXPECT_EQ(run->order[place], run->bestOrder[place]);
        }
    }
}

TEST_P(EventTest, racesHaveWhatRacesHave)
{
    // The race is the last run of an event, whatever runs come before it.
    const RunRecord &race = *m_simulation.runs().back();
    QString flags;
    for (const FlagPeriod &period : race.flags)
        flags += QLatin1Char(char(period.flag));
    EXPECT_EQ(flags, QLatin1StringView(GetParam().flags));
    EXPECT_EQ(race.start % 1000, 0); // receivers know the clock in whole seconds

    int finished = 0;
    int lapped = 0;
    int stops = 0;
    int changes = 0;
    for (const Car &car : race.cars) {
        finished += car.finished;
        // Counts cars that finished with fewer laps than the first in the order.
        lapped += car.finished && car.laps < race.cars[race.order.front()].laps;
        stops += int(car.pitStops.size());
        for (size_t i = 1; i < car.stints.size(); ++i) {
            // A stint with the same driver as the one before is not a change, and stints must not
            // overlap.
            changes += car.stints[i].driver != car.stints[i - 1].driver;
            EXPECT_GE(car.stints[i].start, car.stints[i - 1].end);
        }
    }
    const int cars = int(race.cars.size());
    // With 60 cars, 41 to 59 must finish: most of them, but never the whole field.
    EXPECT_GT(finished, cars * 2 / 3);
    EXPECT_LT(finished, cars);
    EXPECT_GT(lapped, 0);
    EXPECT_GE(stops, finished);
    // Drivers change on road courses and must not change on an oval.
    EXPECT_EQ(changes > 0, !race.track.oval);
}

// The hash covers the bytes in sequence, so it does not depend on how the source cuts them into
// chunks.
QByteArray hashOf(const EventOptions &options)
{
    FeedSource source(options);
    QCryptographicHash hash(QCryptographicHash::Sha1);
    while (!source.isOver())
        hash.addData(source.next());
    return hash.result();
}

TEST(Feed, aSeedIsAnEvent)
{
    const EventOptions options{.cars = 12, .minutes = 10};
    EventOptions other = options;
    other.seed = 2;
    // Two separate sources must agree to the byte, so nothing in the feed may depend on the time
    // or place of the test.
    EXPECT_EQ(hashOf(options), hashOf(options));
    EXPECT_NE(hashOf(options), hashOf(other));
}

TEST(Feed, leavesRecordsOutInBothFormats)
{
    for (const bool isTimeGear : {false, true}) {
        const auto letters = [isTimeGear](const QByteArrayList &without) {
            FeedSource source(
                {.runs = {RunKind::Race}, .cars = 3, .minutes = 5, .without = without},
                makeEncoder(isTimeGear));
            std::set<QByteArray> found;
            while (!source.isOver()) {
                QByteArray records = source.next();
                // The state for late clients is included, since a record that is left out must be
                // missing there too.
                records += source.state();
                for (const QByteArray &line : records.split('\n'))
                    found.insert(line.left(line.indexOf(isTimeGear ? '\xA6' : ',')));
            }
            return found;
        };
        std::set<QByteArray> expected = letters({});
        // Each erase returns 1 only if the record was there, so the sum proves that both occur in
        // both formats before they are left out.
        EXPECT_EQ(expected.erase("$L") + expected.erase("$C"), 2u);
        EXPECT_EQ(letters({"L", "C"}), expected); // "$COMP" stays
    }
}

/// Where the format has it so, while the time of day goes on.
TEST(Feed, theRaceClockStandsUnderRed)
{
    for (const bool isTimeGear : {false, true}) {
        FeedSource source(
            {.runs = {RunKind::Race}, .cars = 6, .minutes = 20, .cautions = 1, .redFlags = 1},
            makeEncoder(isTimeGear));
        while (!source.isOver())
            source.next();
        const RunRecord &run = source.simulation().run();
        // The left side is the time since the start, the right side the race clock. Only in the
        // TimeGear format does the clock fall behind, by the time under red; in the other both
        // stay equal.
        EXPECT_EQ(source.clock() - run.start > run.elapsed(source.clock()), isTimeGear);
    }
}

/// A receiver that believes every line has the standings of the record in the end.
TEST(Feed, recordsTellTheStandings)
{
    FeedSource source({.runs = {RunKind::Race}, .cars = 40, .minutes = 20});
    // Keyed by car number, so a later record of a car replaces the earlier one and the last
    // remains.
    std::map<QString, QStringList> places;
    std::map<QString, QStringList> bests;
    while (!source.isOver()) {
        for (const QByteArray &line : source.next().split('\n')) {
            // An empty line still splits into one empty field, so front() is valid for the rest
            // after the last line break.
            const QStringList fields = QString::fromLatin1(line).remove(u'"').trimmed().split(u',');
            if (fields.front() == u"$G")
                places[fields[2]] = fields;
            else if (fields.front() == u"$H")
                bests[fields[2]] = fields;
        }
    }
    const RunRecord &run = source.simulation().run();
    for (const Car &car : run.cars) {
        const QStringList &place = places[car.entry.number];
        EXPECT_EQ(place[1].toInt(), car.position);
        EXPECT_EQ(place[3].toInt(), car.laps);
        // The record holds a time of day: 00:20:01.250 is 1'201'250 ms.
        EXPECT_EQ(QTime::fromString(place[4]).msecsSinceStartOfDay(), car.elapsed());
        EXPECT_EQ(bests[car.entry.number][1].toInt(), car.bestPosition);
        EXPECT_EQ(bests[car.entry.number][3].toInt(), car.bestLap);
    }
}

/// As above: the last record of a car tells all of it.
TEST(Feed, completedLapsTellTheStandings)
{
    FeedSource source({.runs = {RunKind::Race}, .cars = 40, .minutes = 20},
                      std::make_unique<TimeGearEncoder>());
    std::map<QString, QStringList> laps;
    while (!source.isOver()) {
        for (const QByteArray &line : source.next().split('\n')) {
            // Latin-1 keeps the separator byte 0xA6 as the character of the same value, which
            // decoding as UTF-8 would not.
            const QStringList fields = QString::fromLatin1(line).trimmed().split(QChar(0xA6));
            // Index 5 is field 6 in the numbering used below, which starts at 1.
            if (fields.front() == u"$C")
                laps[fields[5]] = fields;
        }
    }
    const RunRecord &run = source.simulation().run();
    const Car &winner = run.cars[run.order.front()];
    for (const Car &car : run.cars) {
        const auto field = [&lap = laps[car.entry.number]](int number) {
            // Numbers are hexadecimal: 1A is 26.
            return lap[number - 1].toInt(nullptr, 16);
        };
        EXPECT_EQ(field(5), car.position);
        EXPECT_EQ(field(8), car.laps);
        // Times are in tenths of a millisecond: 90'500 ms are sent as 905'000, or DCF28.
        EXPECT_EQ(field(9), car.elapsed() * 10);
        EXPECT_EQ(field(13), car.bestLap);
        EXPECT_EQ(field(22), int(car.pitStops.size()));
        // A gap in time is checked only for cars on the winner's lap; for the winner it is 0.
        if (car.laps == winner.laps) {
            EXPECT_EQ(field(14), (car.elapsed() - winner.elapsed()) * 10);
        }
    }
}

} // namespace
