#include "Clock.h"
#include "DateTimes.h"
#include "GapMap.h"
#include "RefreshTurns.h"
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

using Text = std::optional<QString>;

QString timeText(int milliseconds)
{
    return resultsTime(timeUnits(milliseconds), ShownSession());
}

/// The race as it stands, and how it goes on.
class Race
{
public:
    Race(const feed::FeedSource &source) : m_source(source)
    {
        while (m_future.next()) {
        }
        for (const Car &car : m_future.run().cars)
            m_ways.push_back(wayOf(car));
    }

    const feed::RunRecord &now() const { return m_source.simulation().run(); }
    const feed::RunRecord &future() const { return m_future.run(); }
    int elapsed() const { return now().elapsed(m_source.clock()); }
    const Car &leader() const { return now().cars[size_t(now().order.front())]; }
    const Car &ours() const { return now().cars[m_ours]; }
    int flagSince() const { return elapsed() - now().flags.back().start; }
    bool isUnder(Flag flag) const { return now().flag() == flag; }
    int timeUnder(Flag flag) const
    {
        int time = 0;
        for (const feed::FlagPeriod &period : now().flags)
            if (period.flag == flag)
                time += (period.end < 0 ? elapsed() : period.end) - period.start;
        return time;
    }
    qsizetype lapsUnderYellow() const
    {
        return std::ranges::count(leader().lapList, Flag::Yellow, &feed::Lap::flag);
    }
    QString flagName() const
    {
        return isUnder(Flag::Green)    ? u"GREEN"_qs
            : isUnder(Flag::Yellow)    ? u"YELLOW"_qs
            : isUnder(Flag::Red)       ? u"RED"_qs
            : isUnder(Flag::Checkered) ? u"CHECKERED"_qs
                                       : u"FINISHED"_qs;
    }
    /// The lap that ends with the checkered flag.
    bool isLastLap() const
    {
        const Car &winner = future().cars[size_t(future().order.front())];
        return isUnder(Flag::Green) && leader().laps == winner.laps - 1;
    }
    int completed(int laps) const
    {
        return int(
            std::ranges::count_if(now().cars, [laps](const Car &car) { return car.laps >= laps; }));
    }
    /// The line that the car crossed last, and how long ago.
    std::pair<int, int> lastLine(const Car &car) const
    {
        const Step &step = *lastStep(indexOf(car));
        return {step.line, elapsed() - step.time};
    }
    bool isOnTrack(const Car &car) const { return !now().track.inPitLane(lastLine(car).first); }
    /// Behind the car that passed the same line before; none behind a pit line.
    Text gapAtLine(const Car &car) const
    {
        const auto [line, since] = lastLine(car);
        int before = -1;
        for (const Way &way : m_ways)
            for (const Step &step : way)
                if (step.line == line && step.time < elapsed() - since)
                    before = std::max(before, step.time);
        if (now().track.inPitLane(line))
            return QString();
        return before < 1 ? Text() : FormatSeconds((elapsed() - since - before) / 1000.0, true, 3);
    }
    /// Ours: the cars behind haven't passed a line since it came out.
    bool hasJustStopped() const
    {
        return !isOnTrack(ours()) || lastLine(ours()).first == now().track.rejoin;
    }
    /// It has seen its last line of the race.
    bool hasStopped(const Car &car) const
    {
        return lastStep(indexOf(car)) == &m_ways[indexOf(car)].back();
    }
    /// Seconds until the car is where ours is now; less than 0 since it was there.
    double behindUs(const Car &car) const
    {
        const double lap = now().track.length, own = placeAt(m_ours, elapsed());
        const double place = placeAt(indexOf(car), elapsed());
        const double way = std::remainder(own - place, lap);
        return (timeAt(indexOf(car), place + way) - elapsed()) / 1000;
    }

private:
    struct Step
    {
        int time;
        double way; ///< since the start
        int line;
    };
    using Way = std::vector<Step>;

    size_t indexOf(const Car &car) const { return size_t(&car - now().cars.data()); }
    Way wayOf(const Car &car) const
    {
        const feed::Track &track = m_future.run().track;
        Way way{{0, 0, 0}};
        for (size_t lap = 0; lap < car.lapList.size(); ++lap)
            for (int line = 0; line < int(track.lines.size()); ++line)
                if (const int time = car.lapList[lap].crossings[size_t(line)]; time > 0)
                    way.push_back({time,
                                   double(lap) * track.length
                                       + (track.endsLap(line) ? 0 : track.lines[line].distance),
                                   line});
        std::ranges::sort(way, {}, &Step::time);
        return way;
    }
    const Step *lastStep(size_t car) const
    {
        return &*std::prev(std::ranges::upper_bound(m_ways[car], elapsed(), {}, &Step::time));
    }
    static double between(double at, double from, double to, double first, double last)
    {
        return to > from ? first + (last - first) * (at - from) / (to - from) : first;
    }
    double placeAt(size_t car, int time) const
    {
        const Step *step = lastStep(car);
        return step == &m_ways[car].back()
            ? step->way
            : between(time, step->time, step[1].time, step->way, step[1].way);
    }
    double timeAt(size_t car, double place) const
    {
        const Way &way = m_ways[car];
        const auto next = std::ranges::upper_bound(way, place, {}, &Step::way);
        if (next == way.begin() || next == way.end())
            return next == way.end() ? way.back().time : 0;
        const Step &last = next[-1];
        return between(place, last.way, next->way, last.time, next->time);
    }

    const feed::FeedSource &m_source;
    feed::Simulation m_future{Options};
    std::vector<Way> m_ways;
    size_t m_ours = 0; ///< stops under green
};

// The moments

struct Moment
{
    const char *name;
    bool (*isNow)(const Race &race);
    bool refreshes = false; ///< the user presses F5
};

bool isOurLine(const Race &race, int line, int seconds)
{
    const auto [last, since] = race.lastLine(race.ours());
    return race.isUnder(Flag::Green) && last == line && since >= 1000 * seconds;
}

constexpr Moment Moments[] = {
    {"the leader is in the middle of lap 1",
     [](const Race &race) { return race.lastLine(race.leader()).first == 6; }},
    {"the leader has ended lap 1", [](const Race &race) { return race.completed(1) >= 1; }},
    {"half the field has ended lap 1", [](const Race &race) { return race.completed(1) >= 10; }},
    {"five minutes", [](const Race &race) { return race.elapsed() > 290'000; }},
    {"F5 in the middle of a lap", [](const Race &race) { return race.elapsed() > 333'000; }, true},
    {"yellow is out", [](const Race &race) { return race.isUnder(Flag::Yellow); }},
    {"behind the safety car",
     [](const Race &race) { return race.isUnder(Flag::Yellow) && race.flagSince() > 150'000; }},
    {"we come in", [](const Race &race) { return isOurLine(race, race.now().track.pitIn(), 1); }},
    {"we stand in our box",
     [](const Race &race) { return isOurLine(race, race.now().track.pitControl(), 20); }},
    {"we are out again",
     [](const Race &race) { return isOurLine(race, race.now().track.pitOut(), 0); }},
    {"our first line after it",
     [](const Race &race) {
         return !race.ours().pitStops.empty() && isOurLine(race, race.now().track.rejoin, 1);
     }},
    {"a rival is out again",
     [](const Race &race) {
         return race.isUnder(Flag::Green) && std::ranges::any_of(race.now().cars, [&](auto &car) {
                    return &car != &race.ours()
                        && race.lastLine(car).first == race.now().track.pitOut();
                });
     }},
    {"red is out", [](const Race &race) { return race.isUnder(Flag::Red); }},
    {"all stand",
     [](const Race &race) { return race.isUnder(Flag::Red) && race.flagSince() > 145'000; }},
    {"green after red",
     [](const Race &race) {
         const auto &flags = race.now().flags;
         return race.isUnder(Flag::Green) && race.flagSince() > 3000
             && std::ranges::count(flags, Flag::Red, &feed::FlagPeriod::flag) > 0;
     }},
    {"white is out", [](const Race &race) { return race.isLastLap(); }},
    {"in the last lap",
     [](const Race &race) { return race.isLastLap() && race.lastLine(race.leader()).first == 8; }},
    {"the winner is there", [](const Race &race) { return race.isUnder(Flag::Checkered); }},
    {"half the field is there",
     [](const Race &race) {
         return std::ranges::count(race.now().cars, true, &Car::finished) >= 8;
     }},
    {"the race is over", [](const Race &race) { return race.isUnder(Flag::Cold); }},
};

// The truth, by the titles of the columns. Nothing where a window may say either.

Text gapText(const Race &race, const Car &car, const Car &ahead)
{
    if (ahead.laps < 1 || race.hasStopped(car))
        return {};
    int laps = ahead.laps;
    while (laps > car.laps && ahead.lapList[size_t(laps)].elapsed > car.elapsed())
        --laps;
    laps = std::max(laps, ahead.laps - 1) - car.laps;
    if (laps > 0)
        return u"%1L"_qs.arg(laps);
    const int time = car.elapsed() - ahead.lapList[size_t(car.laps)].elapsed;
    return car.laps < 1 || time < 0 ? QString() : timeText(time);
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
    {u"Diff"_qs,
     [](auto &race, auto &car) -> Text {
         return car.position == 1 ? Text() : gapText(race, car, race.leader());
     }},
    {u"Gap"_qs,
     [](auto &race, auto &car) -> Text {
         if (car.position == 1)
             return {};
         const int ahead = race.now().order[size_t(car.position) - 2];
         return gapText(race, car, race.now().cars[size_t(ahead)]);
     }},
    {u"Pits"_qs, [](auto &, auto &car) -> Text { return QString::number(car.pitStops.size()); }},
};

const Column OrderColumns[] = {
    {u"Elapsed"_qs,
     [](auto &race, auto &car) -> Text {
         return FormatSeconds((race.elapsed() - race.lastLine(car).second) / 1000.0, true, 3);
     }},
    {u"Gap"_qs, [](auto &race, auto &car) { return race.gapAtLine(car); }},
};

class MomentsTest : public WholeProgramTest, public testing::WithParamInterface<bool>
{
protected:
    void SetUp() override
    {
        WholeProgramTest::SetUp();
        start();
        openEveryWindow(program().window);
    }

    /// Under the white flag, which the simulated servers don't tell.
    QByteArray nextLines()
    {
        QByteArray lines;
        const QByteArray next = m_source.next();
        for (QByteArray line : next.split('\n')) {
            if (m_race.isLastLap() && (line.startsWith("$H\xA6") || line.startsWith("$F")))
                line.replace("\xA6G\xA6", "\xA6W\xA6").replace("Green ", "White ");
            lines += line + '\n';
        }
        lines.chop(1);
        return lines;
    }
    void goOn()
    {
        const QDateTime midnight(m_race.now().date, QTime(0, 0));
        InputBuffer.append(nextLines());
        setClockForTests(toDateTime(midnight.addMSecs(m_source.clock())));
        decodeInput();
    }

    void expect(const QString &what, const QString &shown, const Text &truth)
    {
        static const QRegularExpression nonsense(uR"(^[+-]-\d|^-0(\.0+)?$|^-?0L|/ 0$)"_qs);
        if ((truth && shown != *truth) || nonsense.match(shown).hasMatch())
            m_wrong += u"%1: %2 for %3"_qs.arg(what, shown, truth.value_or(u"?"_qs));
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
            if (row == 0 && !m_race.hasStopped(car))
                m_wrong += u"%1 without %2"_qs.arg(window, car.entry.number);
            for (const Column &column : columns)
                if (const int at = grid.columnTitled(column.title); at >= 0 && row > 0)
                    expect(u"%1 %2 #%3"_qs.arg(window, column.title, car.entry.number),
                           grid.cell(at, row).text.trimmed(), column.truth(m_race, car));
        }
    }
    void expectMap()
    {
        const GapMap map = layOutGapMap({2000, 200}, 20, {});
        for (const Car &car : m_race.now().cars) {
            const auto shown = std::ranges::find(map.cars, car.entry.number, &GapMap::Car::number);
            const double behind = m_race.behindUs(car);
            const bool isFarAway = std::abs(behind) > 30; // on the other side of the lap
            if (&car == &m_race.leader() && car.laps < 1)
                continue; // nobody has passed the lines before it
            if (!m_race.isOnTrack(car) || m_race.hasStopped(car) || isFarAway
                || shown == map.cars.end())
                continue;
            const double units =
                (map.scale.CentrePos - shown->centre.x()) / map.scale.PixelsPerUnit;
            const double time = units / unitsPerSecond();
            if (std::abs(behind - time) > (m_race.hasJustStopped() ? 6 : 3))
                m_wrong += u"Map #%1: %2 for %3"_qs.arg(car.entry.number).arg(time).arg(behind);
        }
    }
    void expectSections()
    {
        const TStringGrid &grid = *program().window.sections.sgdLiveSections;
        for (const Car &car : m_race.now().cars)
            for (const feed::Section &section : m_race.now().track.sections) {
                const int time = m_race.now().sectionTime(car, car.laps + 1, section);
                const int column = grid.columnTitled(section.name), row = rowOf(grid, car);
                if (time > 0 && grid.columnWidth(column) > 0 && row > 0)
                    expect(u"%1 #%2"_qs.arg(section.name, car.entry.number),
                           grid.cell(column, row).text, liveTime(timeUnits(time)));
            }
    }
    void expectClocks()
    {
        const TStringGrid &clocks = *program().window.sgdSessionStatus;
        const auto expectNear = [&](int column, int milliseconds) {
            const QString text = clocks.text(column, 1);
            if (std::abs(TimeTextToSeconds(text) - milliseconds / 1000.0)
                > 5) // a period may count a second more
                m_wrong += u"%1: %2 for %3 s"_qs.arg(clocks.text(column, 0), text)
                               .arg(milliseconds / 1000);
        };
        expectNear(1, m_race.elapsed());
        // TimeGear counts in a record of its own, once a minute and with a real white flag.
        const bool isCounted = !GetParam();
        if (isCounted || !m_race.isLastLap())
            expectNear(3, m_race.timeUnder(Flag::Green));
        expectNear(5, m_race.timeUnder(Flag::Red));
        const bool countsLaps =
            isCounted && !m_race.isUnder(Flag::Checkered) && !m_race.isUnder(Flag::Cold);
        expect(u"Yellow"_qs, clocks.text(4, 1),
               countsLaps ? u"%1 L"_qs.arg(m_race.lapsUnderYellow()) : Text());
        expect(u"Flag"_qs, program().window.imgPitStatus->text().toUpper(), m_race.flagName());
        for (const ClockType &type : clockTypes()) {
            Clock clock;
            type.read(clock);
            expect(QString::fromUtf16(type.caption), clock.text, {});
        }
    }

    void check(const Moment &moment)
    {
        if (moment.refreshes)
            program().window.menu.mnuRefresh.click();
        program().display.UpdateDisplays();
        expectRows(u"Results"_qs, Columns, *program().window.results.sgdSessionResults);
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
        expectSections();
        if (m_race.isUnder(Flag::Green))
            expectMap();
        expectClocks();
        EXPECT_TRUE(m_wrong.isEmpty()) << moment.name << ", " << m_race.elapsed() / 1000 << " s:\n"
                                       << m_wrong.mid(0, 12).join(u'\n').toStdString() << "\n"
                                       << m_wrong.size();
        m_wrong.clear();
    }

    feed::FeedSource m_source{Options, feed::makeEncoder(GetParam())};
    Race m_race{m_source};
    QStringList m_wrong;
};
INSTANTIATE_TEST_SUITE_P(, MomentsTest, testing::Bool(),
                         [](const auto &info) { return info.param ? "TimeGear" : "RMonitor"; });

TEST_P(MomentsTest, everyWindowIsRight)
{
    TeamCarList = m_race.ours().entry.number;
    std::vector<const Moment *> waiting;
    for (const Moment &moment : Moments)
        waiting.push_back(&moment);
    while (!m_source.isOver()) {
        goOn();
        if (m_race.now().start < 0 || m_source.clock() % 1000 != 0)
            continue;
        if (m_race.elapsed() < 1000)
            program().options.setTeamCar();
        std::erase_if(waiting, [this](const Moment *moment) {
            const bool isNow = moment->isNow(m_race);
            if (isNow)
                check(*moment);
            return isNow;
        });
    }
    for (const Moment *moment : waiting)
        ADD_FAILURE() << "never: " << moment->name;
}

} // namespace
