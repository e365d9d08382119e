#include "Clock.h"
#include "DateTimes.h"
#include "Derived.h"
#include "GapMap.h"
#include "RunningOrder.h"
#include "Scoreboard.h"
#include "ShownTimes.h"
#include "StringGrid.h"
#include "TimeText.h"
#include "WholeProgramTest.h"

#include <QLabel>
#include <QRegularExpression>

// What the windows say in the middle of a race, against what is happening there

namespace {

using feed::Car;
using feed::Flag;

const feed::EventOptions Options{.seed = 2,
                                 .runs = {feed::RunKind::Race},
                                 .lines = 14,
                                 .cars = 20,
                                 .minutes = 30,
                                 .cautions = 2,
                                 .redFlags = 1};

/// The race as it stands, and how it goes on.
class Race
{
public:
    struct Step
    {
        double time; ///< milliseconds
        double way; ///< since the start
        int line;
    };

    explicit Race(const feed::FeedSource &source) : m_source(source)
    {
        while (m_future.next()) {
        }
        for (const Car &car : m_future.run().cars)
            m_ways.push_back(wayOf(car));
    }

    const feed::RunRecord &now() const { return m_source.simulation().run(); }
    int elapsed() const { return now().elapsed(m_source.clock()); }
    const Car &leader() const { return now().cars[size_t(now().order.front())]; }
    const Car &ours() const { return now().cars.front(); } // it stops under green

    bool isUnder(Flag flag, int seconds = 0) const
    {
        return now().flag() == flag
            && now().lengthOf(now().flags.back(), m_source.clock()) >= 1000 * seconds;
    }
    int timeUnder(Flag flag) const { return now().timeUnder(flag, m_source.clock()); }
    /// It ends with the checkered flag.
    bool isLastLap() const
    {
        const feed::RunRecord &end = m_future.run();
        return isUnder(Flag::Green) && leader().laps == end.cars[size_t(end.order[0])].laps - 1;
    }
    int haveCompleted(int laps) const
    {
        return int(std::ranges::count_if(now().cars, [=](auto &car) { return car.laps >= laps; }));
    }

    const Step &lastStep(const Car &car) const
    {
        return *std::prev(std::ranges::upper_bound(wayAhead(car), elapsed(), {}, &Step::time));
    }
    bool isBehind(const Car &car, int line, int seconds = 0) const
    {
        const Step &last = lastStep(car);
        return last.line == line && elapsed() - last.time >= 1000 * seconds;
    }
    bool isOnTrack(const Car &car) const { return !now().track.inPitLane(lastStep(car).line); }
    /// It stands where the control line leads over the pit lane.
    bool isInBox(const Car &car) const { return lastStep(car).line == now().track.pitControl(); }
    /// Within the next half-minute.
    bool comesIn(const Car &car) const
    {
        return std::ranges::any_of(wayAhead(car), [this](const Step &step) {
            return step.line == now().track.pitIn() && step.time > elapsed()
                && step.time < elapsed() + 30'000;
        });
    }
    bool isOver(const Car &car) const { return &lastStep(car) == &wayAhead(car).back(); }
    /// Who was at the line before that car, and when; null = nobody.
    std::pair<const Car *, double> lastPassage(const Car &car) const
    {
        std::pair<const Car *, double> last;
        for (const Car &other : now().cars)
            for (const Step &step : wayAhead(other))
                if (step.line == lastStep(car).line && step.time < lastStep(car).time
                    && step.time > last.second)
                    last = {&other, step.time};
        return last;
    }
    /// Whom it follows has come out of the pits since, and was at no line with it.
    bool followsOneOutOfThePits(const Car &car) const
    {
        const auto lapsTo = [&](const Car &other) {
            const double laps = (wayNow(other) - wayNow(car)) / now().track.length;
            const bool isAway =
                &other == &car || (!isOnTrack(other) && !isBehind(other, now().track.pitOut()));
            return isAway ? 1 : laps - std::floor(laps);
        };
        return isBehind(*std::ranges::min_element(now().cars, {}, lapsTo), now().track.pitOut());
    }
    /// Seconds until the car is where ours is now; less than 0 since it was there.
    double behindUs(const Car &car) const
    {
        const double place = wayNow(car);
        const double ours =
            isInBox(this->ours()) ? lastStep(this->ours()).way : wayNow(this->ours());
        const double there = place + std::remainder(ours - place, now().track.length);
        return (between(wayAhead(car), &Step::way, &Step::time, there) - elapsed()) / 1000;
    }

private:
    double wayNow(const Car &car) const
    {
        return between(wayAhead(car), &Step::time, &Step::way, elapsed());
    }
    std::vector<Step> wayOf(const Car &car) const
    {
        const feed::Track &track = m_future.run().track;
        std::vector<Step> way{{}};
        for (size_t lap = 0; lap < car.lapList.size(); ++lap)
            for (int line = 0; line < int(track.lines.size()); ++line)
                if (const int time = car.lapList[lap].crossings[size_t(line)]; time > 0) {
                    const int place = track.endsLap(line) ? 0 : track.lines[size_t(line)].distance;
                    way.push_back({double(time), double(lap) * track.length + place, line});
                }
        std::ranges::sort(way, {}, &Step::time);
        return way;
    }
    const std::vector<Step> &wayAhead(const Car &car) const
    {
        return m_ways[size_t(&car - now().cars.data())];
    }
    static double between(const std::vector<Step> &way, double Step::*from, double Step::*to,
                          double at)
    {
        const auto next = std::ranges::upper_bound(way, at, {}, from);
        if (next == way.begin() || next == way.end())
            return next == way.begin() ? way.front().*to : way.back().*to;
        const Step &last = next[-1], &following = *next;
        return last.*to
            + (following.*to - last.*to) * (at - last.*from) / (following.*from - last.*from);
    }

    const feed::FeedSource &m_source;
    feed::Simulation m_future{Options, now().clockStops};
    std::vector<std::vector<Step>> m_ways;
};

struct Moment
{
    const char *name;
    bool (*isNow)(const Race &race);
};

constexpr const char *Refresh = "the user presses F5 in the middle of a lap";

const Moment Moments[] = {
    {"the leader is in lap 1", [](auto &race) { return race.isBehind(race.leader(), 6); }},
    {"the leader has ended lap 1", [](auto &race) { return race.haveCompleted(1) >= 1; }},
    {"half the field has ended lap 1", [](auto &race) { return race.haveCompleted(1) >= 10; }},
    {"all are in lap 2", [](auto &race) { return race.elapsed() > 140'000; }},
    {Refresh, [](auto &race) { return race.elapsed() > 230'000; }},
    {"yellow is out", [](auto &race) { return race.isUnder(Flag::Yellow); }},
    {"behind the safety car", [](auto &race) { return race.isUnder(Flag::Yellow, 150); }},
    {"we come in",
     [](auto &race) { return race.isBehind(race.ours(), race.now().track.pitIn(), 1); }},
    {"we stand in our box",
     [](auto &race) { return race.isBehind(race.ours(), race.now().track.pitControl(), 20); }},
    {"we are out again",
     [](auto &race) { return race.isBehind(race.ours(), race.now().track.pitOut()); }},
    {"our first line after it",
     [](auto &race) {
         return !race.ours().pitStops.empty()
             && race.isBehind(race.ours(), race.now().track.rejoin, 1);
     }},
    {"a rival is out again",
     [](auto &race) {
         return race.isUnder(Flag::Green) && std::ranges::any_of(race.now().cars, [&](auto &car) {
                    return &car != &race.ours() && race.isBehind(car, race.now().track.pitOut());
                });
     }},
    {"red is out", [](auto &race) { return race.isUnder(Flag::Red); }},
    {"all stand", [](auto &race) { return race.isUnder(Flag::Red, 145); }},
    {"the queue before the restart",
     [](auto &race) { return race.isUnder(Flag::Yellow, 315) && race.timeUnder(Flag::Red) > 0; }},
    {"green after red",
     [](auto &race) { return race.isUnder(Flag::Green, 4) && race.timeUnder(Flag::Red) > 0; }},
    {"white is out", [](auto &race) { return race.isLastLap(); }},
    {"in the last lap",
     [](auto &race) { return race.isLastLap() && race.isBehind(race.leader(), 8); }},
    {"the winner is there", [](auto &race) { return race.isUnder(Flag::Checkered); }},
    {"half the field is there",
     [](auto &race) { return std::ranges::count(race.now().cars, true, &Car::finished) >= 8; }},
    {"the race is over", [](auto &race) { return race.isUnder(Flag::Cold); }},
};

// The truth, by the titles of the columns. Nothing where a window may say either.

using Text = std::optional<QString>;

QString timeText(int milliseconds)
{
    return resultsTime(timeUnits(milliseconds), ShownSession());
}

Text gapText(const Race &race, const Car &car, int placeAhead)
{
    const Car &ahead = race.now().cars[size_t(race.now().order[size_t(std::max(0, placeAhead))])];
    if (car.position == 1 || race.isOver(car))
        return {};
    if (ahead.laps < 1)
        return QString();
    const int laps = ahead.laps - car.laps - (ahead.elapsed() > car.elapsed());
    if (laps > 0)
        return u"%1L"_qs.arg(laps);
    const int time = car.elapsed() - ahead.lapList[size_t(car.laps)].elapsed;
    return car.laps < 1 || time < 0 ? QString() : timeText(time);
}

/// Up to the lap in progress, 0 = none.
int bestSection(const Race &race, const Car &car, const QString &name)
{
    int best = 0;
    for (const feed::Section &section : race.now().track.sections)
        for (int lap = 1; lap <= car.laps + 1 && section.name == name; ++lap)
            if (const int time = race.now().sectionTime(car, lap, section);
                time > 0 && (best == 0 || time < best))
                best = time;
    return best;
}

struct Column
{
    QString title;
    Text (*truth)(const Race &race, const Car &car);
};

const Column Columns[] = {
    {u"P"_qs, [](auto &, auto &car) -> Text { return QString::number(car.position); }},
    {u"Laps"_qs, [](auto &, auto &car) -> Text { return QString::number(car.laps); }},
    {u"LapTime"_qs,
     [](auto &, auto &car) -> Text {
         return car.laps > 0 ? timeText(car.lapList[size_t(car.laps)].time) : QString();
     }},
    {u"Diff"_qs, [](auto &race, auto &car) { return gapText(race, car, 0); }},
    {u"Gap"_qs, [](auto &race, auto &car) { return gapText(race, car, car.position - 2); }},
    {u"Pits"_qs, [](auto &, auto &car) -> Text { return QString::number(car.pitStops.size()); }},
    {u"BS_S03"_qs,
     [](auto &race, auto &car) -> Text {
         const int best = bestSection(race, car, u"S03"_qs);
         return best > 0 ? timeText(best) : QString();
     }},
};

const Column OrderColumns[] = {
    {u"Elapsed"_qs,
     [](auto &race, auto &car) -> Text {
         return FormatSeconds(race.lastStep(car).time / 1000, true, 3);
     }},
    {u"Gap"_qs,
     [](auto &race, auto &car) -> Text {
         const auto [before, time] = race.lastPassage(car);
         if (!race.isOnTrack(car))
             return QString();
         const bool isAnotherAhead = !before || !race.isOnTrack(*before) // it has come in since
             || race.followsOneOutOfThePits(car);
         return isAnotherAhead ? Text()
                               : FormatSeconds((race.lastStep(car).time - time) / 1000, true, 3);
     }},
};

class MomentsTest : public WholeProgramTest, public testing::WithParamInterface<bool>
{
protected:
    /// Under the white flag, which the simulated servers don't tell.
    QByteArray nextLines()
    {
        QByteArrayList lines = m_source.next().split('\n');
        for (QByteArray &line : lines)
            if (m_race.isLastLap() && (line.startsWith("$H\xA6") || line.startsWith("$F")))
                line.replace("\xA6G\xA6", "\xA6W\xA6").replace("Green ", "White ");
        return lines.join('\n');
    }

    void expect(const QString &what, const QString &shown, const Text &truth)
    {
        static const QRegularExpression nonsense(uR"(^[+-]-\d|^-0(\.0+)?$|^-?0L|/ 0$)"_qs);
        if ((truth && shown != *truth) || nonsense.match(shown).hasMatch())
            m_wrong += u"%1: %2 for %3"_qs.arg(what, shown, truth.value_or(u"?"_qs));
    }
    void expectNear(const QString &what, double shown, double truth, double tolerance)
    {
        if (std::abs(shown - truth) > tolerance)
            m_wrong += u"%1: %2 for %3 s"_qs.arg(what).arg(shown).arg(truth);
    }
    static int rowOf(const TStringGrid &grid, const Car &car)
    {
        const int numbers = grid.columnTitled(u"Nr"_qs);
        int row = grid.rowCount() - 1;
        while (row > 0 && grid.cell(numbers, row).text.trimmed() != car.entry.number)
            --row;
        return row;
    }
    void expectRows(const QString &window, std::span<const Column> columns, const TStringGrid &grid)
    {
        for (const Car &car : m_race.now().cars) {
            const int row = rowOf(grid, car);
            if (row == 0 && !m_race.isOver(car))
                m_wrong += u"%1 without %2"_qs.arg(window, car.entry.number);
            for (const Column &column : columns)
                if (const int at = grid.columnTitled(column.title); at >= 0 && row > 0)
                    expect(u"%1 %2 #%3"_qs.arg(window, column.title, car.entry.number),
                           grid.cell(at, row).text.trimmed(), column.truth(m_race, car));
        }
    }
    void expectWindows()
    {
        ResultsGrid &results = program().window.results;
        if (results.sgdSessionResults->columnTitled(u"BS_S03"_qs) < 0)
            results.changeResultsField(results.InsertColumn(-1), u"BS_S03"_qs);
        program().window.pgMain->setCurrentIndex(0); // the live sections and best splits
        program().display.UpdateDisplays();
        expectRows(u"Results"_qs, Columns, *results.sgdSessionResults);
        for (Form *form : Form::all()) {
            auto *board = dynamic_cast<TF7 *>(form);
            auto *order = dynamic_cast<TfrmRunningOrder *>(form);
            if (!board && !order)
                continue;
            form->setVisible(true); // the layout of the session may have closed it
            form->refresh();
            if (board)
                expectRows(u"Scoreboard"_qs, Columns, board->sgdResults);
            else
                expectRows(u"Running order"_qs, OrderColumns, order->sgdResults);
        }
    }
    void expectSections()
    {
        const TStringGrid &live = *program().window.sections.sgdLiveSections;
        const TStringGrid &splits = *program().window.splits.sgdFastestSplits;
        const feed::RunRecord &run = m_race.now();
        // The best splits are those of the fastest rival in our class.
        const auto rival = std::ranges::find_if(run.bestOrder, [&](int index) {
            const Car &car = run.cars[size_t(index)];
            return &car != &m_race.ours() && car.entry.carClass == m_race.ours().entry.carClass
                && car.bestLap > 0;
        });
        for (const feed::Section &section : run.track.sections) {
            const int column = live.columnTitled(section.name);
            if (column < 0 || live.columnWidth(column) == 0)
                continue;
            const auto compare = [&](const QString &what, const TStringGrid &grid, int row,
                                     int time) {
                if (time > 0 && row > 0)
                    expect(what + section.name, grid.cell(column, row).text,
                           liveTime(timeUnits(time)));
            };
            for (const Car &car : run.cars)
                compare(u'#' + car.entry.number + u' ', live, rowOf(live, car),
                        run.sectionTime(car, car.laps + 1, section));
            if (rival == run.bestOrder.end())
                continue;
            const Car &fastest = run.cars[size_t(*rival)];
            compare(u"Optimal "_qs, splits, BestSplits::Optimal,
                    bestSection(m_race, fastest, section.name));
            compare(u"Best lap "_qs, splits, BestSplits::Best,
                    run.sectionTime(fastest, fastest.bestLap, section));
        }
    }
    /// Seconds by which a gap on the road may be wrong.
    double tolerance() const
    {
        if (m_race.isUnder(Flag::Yellow, 200))
            return 1; // in the queue all follow the first one
        // Until its next line nobody knows how fast a car is under another flag.
        return m_race.isUnder(Flag::Green, 15) || m_race.isUnder(Flag::Yellow, 60) ? 3 : 6;
    }
    void expectMap()
    {
        const GapMap map = layOutGapMap({2000, 200}, 20, {});
        for (const Car &car : m_race.now().cars) {
            const auto shown = std::ranges::find(map.cars, car.entry.number, &GapMap::Car::number);
            const double behind = m_race.behindUs(car);
            const bool isFarAway = std::abs(behind) > 30; // on the other side of the lap
            if (!m_race.isOnTrack(car) || m_race.comesIn(car) || m_race.isOver(car) || isFarAway
                || shown == map.cars.end())
                continue;
            const double units =
                (map.scale.CentrePos - shown->centre.x()) / map.scale.PixelsPerUnit;
            expectNear(u"Map #"_qs + car.entry.number, units / unitsPerSecond(), behind,
                       tolerance());
        }
    }
    void expectClocks()
    {
        const TStringGrid &clocks = *program().window.sgdSessionStatus;
        const auto expectClock = [&](int column, int milliseconds) {
            expectNear(clocks.text(column, 0), TimeTextToSeconds(clocks.text(column, 1)),
                       milliseconds / 1000.0, 2);
        };
        expectClock(1, m_race.elapsed());
        // TimeGear counts in a record of its own, once a minute and with a real white flag.
        const bool isCounted = !GetParam();
        if (isCounted || !m_race.isLastLap())
            expectClock(3, m_race.timeUnder(Flag::Green));
        expectClock(5, m_race.timeUnder(Flag::Red));
        const auto yellowLaps =
            std::ranges::count(m_race.leader().lapList, Flag::Yellow, &feed::Lap::flag);
        const bool countsLaps =
            isCounted && !m_race.isUnder(Flag::Checkered) && !m_race.isUnder(Flag::Cold);
        expect(u"Yellow"_qs, clocks.text(4, 1), countsLaps ? u"%1 L"_qs.arg(yellowLaps) : Text());
        static const std::map<Flag, QString> flags{{Flag::Green, u"GREEN"_qs},
                                                   {Flag::Yellow, u"YELLOW"_qs},
                                                   {Flag::Red, u"RED"_qs},
                                                   {Flag::Checkered, u"CHECKERED"_qs},
                                                   {Flag::Cold, u"FINISHED"_qs}};
        expect(u"Flag"_qs, program().window.imgPitStatus->text().toUpper(),
               flags.at(m_race.now().flag()));
        for (const ClockType &type : clockTypes()) {
            Clock clock;
            type.read(clock);
            expect(QString::fromUtf16(type.caption), clock.text, {});
        }
    }

    feed::FeedSource m_source{Options, feed::makeEncoder(GetParam())};
    Race m_race{m_source};
    QStringList m_wrong;
};
INSTANTIATE_TEST_SUITE_P(, MomentsTest, testing::Bool(),
                         [](const auto &info) { return info.param ? "TimeGear" : "RMonitor"; });

TEST_P(MomentsTest, everyWindowIsRight)
{
    start();
    openEveryWindow(program().window);
    TeamCarList = m_race.ours().entry.number;
    std::vector<Moment> waiting(std::begin(Moments), std::end(Moments));
    while (!m_source.isOver()) {
        InputBuffer.append(nextLines());
        const QDateTime midnight(m_race.now().date, QTime(0, 0));
        setClockForTests(toDateTime(midnight.addMSecs(m_source.clock())));
        decodeInput();
        if (m_race.now().start < 0 || m_source.clock() % 1000 != 0)
            continue;
        if (m_race.elapsed() < 1000)
            program().options.setTeamCar();
        std::erase_if(waiting, [this](const Moment &moment) {
            if (!moment.isNow(m_race))
                return false;
            if (moment.name == Refresh)
                program().window.menu.mnuRefresh.click();
            expectWindows();
            expectSections();
            // Behind the safety car nobody knows how far ours has come in the pit lane.
            if (m_race.isUnder(Flag::Green)
                || (m_race.isUnder(Flag::Yellow) && m_race.isOnTrack(m_race.ours())))
                expectMap();
            expectClocks();
            EXPECT_TRUE(m_wrong.isEmpty()) << moment.name << ", " << m_race.elapsed() / 1000
                                           << " s, " << m_wrong.size() << " wrong:\n"
                                           << m_wrong.mid(0, 12).join(u'\n').toStdString();
            m_wrong.clear();
            return true;
        });
    }
    for (const Moment &moment : waiting)
        ADD_FAILURE() << "never: " << moment.name;
}

/// The green flag comes before the field reaches the control line.
TEST_P(MomentsTest, theGridHoldsUntilACarHasStarted)
{
    start();
    TeamCarList = m_race.ours().entry.number;
    // 0 behind the control line, else the place on the grid
    const auto gridPlace = [this](const TScoreboard &place) {
        const QString &number = CompetitorList[place.Index].Number;
        const auto car = std::ranges::find(m_race.now().cars, number,
                                           [](const Car &known) { return known.entry.number; });
        return car->lapList.size() > 1 ? 0 : car->position;
    };
    while (m_race.now().start < 0 || m_race.elapsed() < 20'000) {
        InputBuffer.append(nextLines());
        const QDateTime midnight(m_race.now().date, QTime(0, 0));
        setClockForTests(toDateTime(midnight.addMSecs(m_source.clock())));
        decodeInput();
        if (m_source.clock() % 1000 != 0)
            continue;
        program().options.setTeamCar();
        const GapMap map = layOutGapMap({2000, 200}, 20, {});
        const auto along = [](const GapMap::Car &car) { return car.centre.x(); };
        if (m_race.now().start < 0) {
            EXPECT_TRUE(std::ranges::adjacent_find(map.cars, {}, along) == map.cars.end())
                << "a car without a gap stands on another one at " << m_source.clock();
            continue;
        }
        Ensure(Derived::TrackProgress);
        if (m_race.elapsed() >= 1000) {
            EXPECT_TRUE(std::ranges::is_sorted(TrackProgressOrder.begin() + 1,
                                               TrackProgressOrder.end(), {}, gridPlace))
                << m_race.elapsed();
        }
    }
}

} // namespace
