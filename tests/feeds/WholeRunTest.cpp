/*
 * Sends simulated runs through the program's input path and compares what the program then holds
 * with the simulation's own record. SetUp drains the source into one feed, appends it to
 * InputBuffer and runs the pass until it reports true; after that the three expect functions just
 * read. Each builds one block of text rows from the record and compares it with one from the model
 * and one from the session database. Rows are sorted first, so a test depends on what was stored
 * and not on its order.
 */
#include "FeedSource.h"
#include "FeedTest.h"
#include "Registry.h"

#include <map>

namespace {

struct Run
{
    const char *name;
    feed::EventOptions options;
    enum Feed { RMonitor, TimeGear, Damaged } feed = RMonitor; ///< damaged on its way here
};

// Found by GoogleTest when it prints a parameter. The result also becomes part of the test's name,
// so it has to stay unique and free of spaces and punctuation, as in "raceOnOvalInTimeGear".
void PrintTo(const Run &run, std::ostream *out)
{
    // Indexed by Run::Feed, so both must keep the same order.
    static const char *const feeds[] = {"InRMonitor", "InTimeGear", "Damaged"};
    *out << run.name << feeds[run.feed];
}

/// Rows of values, sorted: "7 12 81234".
class Rows
{
public:
    template <class... Values>
    void add(const Values &...values)
    {
        m_rows += QStringList({text(values)...}).join(u' ');
    }
    std::string text()
    {
        // Sorts as text, so "12 1" comes before "7 1". That is enough, because both sides of a
        // comparison are sorted alike.
        m_rows.sort();
        return m_rows.join(u'\n').toStdString();
    }

private:
    static QString text(std::integral auto value) { return QString::number(value); }
    // For a char this overload wins over the template, so 'P' gives "P" and not "80".
    static QString text(char flag) { return QString(QLatin1Char(flag)); }
    static QString text(const QString &value) { return value; }

    QStringList m_rows;
};

/// The feed as it comes over a bad line: every tenth record is changed, told twice, or has
/// something in front of it that isn't one.
QByteArray damaged(const QByteArray &feed)
{
    feed::Random random(1);
    QByteArray result;
    const QByteArrayList lines = feed.split('\n');
    // Leaves out what split() finds behind the last line end, which also keeps lines[index + 1]
    // within the list.
    for (int index = 0; index < lines.size() - 1; ++index) {
        QByteArray line = lines[index] + '\n';
        const QByteArray cut = line.left(random.below(int(line.size()) - 2));
        switch (random.below(60)) {
        // The beginning has no line end, so the whole record follows on the same line. In the next
        // case it gets one and stands as a broken record of its own.
        case 0:
            result += cut;
            break;
        case 1:
            result += cut + "\r\n";
            break;
        // The record is appended once here and once more after the switch.
        case 2:
            result += line;
            break;
        case 3:
            result += QByteArray(line).replace(',', ';');
            break;
        case 4:
            // The noise may itself contain line ends and so fall into several lines.
            for (int count = random.below(100); count > 0; --count)
                result += char(random.below(256));
            result += "\r\n";
            break;
        case 5: // the order of the clocks is their meaning
            // Exchanges two neighbours. The increment keeps the second from being told again in
            // the next round.
            if (!line.startsWith("$F") && !lines[index + 1].startsWith("$F"))
                line.prepend(lines[++index] + '\n');
            break;
        }
        // Whatever was put in front, the record itself still follows unchanged. That is why a
        // damaged feed can be held against the same truth as an intact one.
        result += line;
    }
    return result;
}

// Brings the model's times to those of the simulation, dropping what is finer than a millisecond.
qint64 milliseconds(qint64 time)
{
    return time / SessionRecord.TimeUnitFactor;
}

std::vector<Run> runs()
{
    const Run runs[] = {
        {"practice", {.runs = {feed::RunKind::Practice}, .cars = 20}},
        {"qualifying", {.runs = {feed::RunKind::Qualifying}, .cars = 20}},
        {"qualifyingOnOval", {.runs = {feed::RunKind::Qualifying}, .oval = true, .lines = 12}},
        {"race", {.runs = {feed::RunKind::Race}, .minutes = 60}},
        {"raceOnOval", {.runs = {feed::RunKind::Race}, .oval = true, .lines = 12, .laps = 40}}};
    std::vector<Run> all;
    // Five runs over three feeds make fifteen parameters.
    for (const auto feed : {Run::RMonitor, Run::TimeGear, Run::Damaged})
        for (const Run &run : runs)
            all.push_back({run.name, run.options, feed});
    return all;
}

} // namespace

/// What stays of whole runs, in memory and in the tables, against what really happened.
class WholeRun : public FeedTest, public testing::WithParamInterface<Run>
{
protected:
    void SetUp() override
    {
        FeedTest::SetUp();
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 15), QTime(11, 0))));
        QByteArray feed;
        while (!m_source.isOver())
            feed += m_source.next();
        InputBuffer.append(GetParam().feed == Run::Damaged ? damaged(feed) : feed);
        // A call may leave input behind, and the expectations need all of it decoded.
        while (!m_pass.run(50)) {
        }
    }
    void expectStandings() const;
    void expectLaps() const;
    void expectFlags() const;
    static std::string stored(const QString &sql)
    {
        Rows rows;
        const QString unit = QString::number(SessionRecord.TimeUnitFactor);
        // Replaces the text wherever it occurs, so no column name in a query may contain "unit".
        Query query = SessionDatabase.query(QString(sql).replace(u"unit"_qs, unit));
        while (query.next()) {
            QStringList columns;
            for (int column = 0; column < query.columnCount(); ++column)
                columns += query.text(column);
            // Joined with spaces as in Rows::add(), so that rows from a table and from memory read
            // the same.
            rows.add(columns.join(u' '));
        }
        return rows.text();
    }

    // A damaged feed is encoded like the RMonitor one, as only TimeGear asks for the other
    // encoder.
    feed::FeedSource m_source{GetParam().options,
                              feed::makeEncoder(GetParam().feed == Run::TimeGear)};
    // Refers into m_source, which must therefore be declared first.
    const feed::RunRecord &m_run = m_source.simulation().run();
};

void WholeRun::expectStandings() const
{
    Rows truth, model;
    for (const int index : m_run.order) {
        const feed::Car &car = m_run.cars[size_t(index)];
        // Without a best lap the time is 0, and the lap list is not asked.
        truth.add(car.position, car.entry.number, car.laps, car.elapsed(), car.bestLap,
                  car.bestLap > 0 ? car.lapList[size_t(car.bestLap)].time : 0,
                  int(car.pitStops.size()));
    }
    // Places count from 1; entry 0 of LiveOrder is no car.
    for (int place = 1; place < LiveOrder.size(); ++place) {
        const TCompetitorInfo &car = CompetitorList[LiveOrder[place].Index];
        model.add(car.Position, car.Number, car.Laps, milliseconds(car.ElapsedTime),
                  car.BestLapNumber, milliseconds(car.BestLapTime), car.PitStops);
    }
    EXPECT_EQ(model.text(), truth.text());
    EXPECT_EQ(
        stored(u"SELECT Rank, Number, Laps, ElapsedTime / unit, FastLap, FastTime / unit, PitStops "
               "FROM Session"_qs),
        truth.text());
}

void WholeRun::expectLaps() const
{
    Rows truth, model;
    for (const feed::Car &was : m_run.cars) {
        const TCompetitorInfo &car = CompetitorList[FindOrAddCompetitor(was.entry.number)];
        // Reads as many laps from memory as were driven. A lap too many would show in the query
        // below, which takes every row with Laps above 0.
        for (int number = 1; number <= was.laps; ++number) {
            const feed::Lap &lap = was.lapList[size_t(number)];
            // The flag's value is itself a letter, so the model's status is cut to its first
            // character for the comparison.
            truth.add(was.entry.number, number, lap.time, lap.elapsed, char(lap.flag),
                      lap.inPitLane ? 'P' : 'T', was.entry.drivers[size_t(lap.driver)].name());
            const TLapTimes &is = car.LapList[number];
            model.add(car.Number, is.LapNumber, milliseconds(is.LapTime),
                      milliseconds(is.ElapsedTime), is.TrackStatus.text().left(1),
                      is.LapStatus.text(), is.Driver.text());
        }
    }
    EXPECT_EQ(model.text(), truth.text());
    EXPECT_EQ(stored(u"SELECT Number, Laps, LapTime / unit, ElapsedTime / unit, TrackStatus, "
                     u"LapStatus, Driver "
                     "FROM SessionLog WHERE Laps > 0"_qs),
              truth.text());
}

void WholeRun::expectFlags() const
{
    const std::map<feed::Flag, QString> names{{feed::Flag::Green, u"Green"_qs},
                                              {feed::Flag::Yellow, u"Yellow"_qs},
                                              {feed::Flag::Red, u"Red"_qs},
                                              {feed::Flag::Checkered, u"Checkered"_qs},
                                              {feed::Flag::Cold, u"COLD"_qs}};
    Rows truth, model;
    for (const feed::FlagPeriod &period : m_run.flags) {
        // The RMonitor feeds leave the flag's name in the model, TimeGear its letter. With
        // TimeGear a cold track is expected in races only.
        if (GetParam().feed != Run::TimeGear)
            truth.add(names.at(period.flag), period.start);
        else if (period.flag != feed::Flag::Cold || m_run.kind == feed::RunKind::Race)
            truth.add(char(period.flag), period.start);
    }
    for (const TFlagInfo &period : FlagPeriods)
        model.add(period.TrackStatus, milliseconds(period.StartTime));
    EXPECT_EQ(model.text(), truth.text());
    // This table holds seconds, so the time is multiplied by 1000 where the other queries divide
    // by the unit.
    EXPECT_EQ(stored(u"SELECT TrackStatus, CAST(ElapsedTime * 1000 AS INTEGER) FROM FlagTimes"_qs),
              truth.text());
}

INSTANTIATE_TEST_SUITE_P(, WholeRun, testing::ValuesIn(runs()),
                         [](const auto &run) { return testing::PrintToString(run.param); });

// A failed EXPECT doesn't end the test, so one run tells about standings, laps and flags together.
TEST_P(WholeRun, leavesWhatHappened)
{
    expectStandings();
    expectLaps();
    expectFlags();
}
