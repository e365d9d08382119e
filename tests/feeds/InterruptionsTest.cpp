#include "ClearSession.h"
#include "CrossingLog.h"
#include "FeedSource.h"
#include "FeedTest.h"
#include "Fuel.h"
#include "FullDisk.h"
#include "LapLog.h"
#include "LapStatistics.h"
#include "LapTimesCsv.h"
#include "Moments.h"
#include "PitStops.h"
#include "Registry.h"
#include "ResultRows.h"
#include "RunEntries.h"
#include "SessionLoad.h"
#include "SnapshotLoad.h"
#include "Stints.h"
#include "StruckLaps.h"

#include <QBuffer>

/// A race in either format, on a day when something goes wrong after 14 of its 25 minutes.
class Interruptions : public FeedTest, public testing::WithParamInterface<bool>
{
protected:
    void SetUp() override
    {
        FeedTest::SetUp();
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 14), QTime(18, 0))));
        start(Session);
        feed::FeedSource whole = race();
        take(whole);
        for (const char *query : {Laps, Results, Flags, FlagStarts, Stints, Crossings, Sections,
                                  Entries, Header, Track, Limit})
            m_whole[query] = rowsOf(query);
        start(Session);
        take(m_race, 14);
    }
    static feed::FeedSource race()
    {
        return feed::FeedSource(
            {.runs = {feed::RunKind::Race}, .cars = 8, .minutes = 25, .cautions = 2},
            feed::makeEncoder(GetParam()));
    }
    /// The program, with an empty file.
    void start(const QString &file = StartUpDatabase())
    {
        ResetModel();
        DatabaseFolder = LogFolder = DataFolder;
        ASSERT_TRUE(OpenSessionDatabase(file, true));
        m_decoders.emplace();
        m_decoders->timegear.CreateFilters();
        m_decoders->rmonitor.CreateFilters();
    }
    /// By now the run is known to be the stored one.
    void join()
    {
        ASSERT_TRUE(m_decoders->pass.canJoinRun());
        m_decoders->pass.joinRun(Session);
        while (m_decoders->pass.joinStep()) {
        }
    }
    void take(const QByteArray &lines)
    {
        InputBuffer.append(lines);
        m_decoders->pass.run(60000);
    }
    void take(feed::FeedSource &source, int minutes = 1000)
    {
        const qint64 end = source.clock() + minutes * 60'000;
        while (!source.isOver() && source.clock() < end) {
            QByteArray lines;
            for (int moment = 0; moment < 20 && !source.isOver(); ++moment)
                lines += source.next();
            setClockForTests(now() + 1 / SecondsPerDay);
            take(lines);
        }
    }
    static QStringList rowsOf(const char *query)
    {
        QStringList found = rows(QString::fromUtf8(query)).split(u", "_qs);
        found.sort();
        return found;
    }
    void expectAsWithout(std::initializer_list<const char *> queries)
    {
        for (const char *query : queries) {
            const QStringList is = rowsOf(query), was = m_whole[query];
            QStringList different;
            std::ranges::set_symmetric_difference(is, was, std::back_inserter(different));
            EXPECT_EQ(different.mid(0, 10).join(u", "), QString())
                << query << ": " << is.size() << " rows for " << was.size();
        }
    }

    static inline const QString Session = QStringLiteral("feed.abs");
    static constexpr auto Laps = "SELECT Number, Laps, LapTime, ElapsedTime, TrackStatus, Driver "
                                 "FROM SessionLog WHERE Laps > 0";
    static constexpr auto Results =
        "SELECT Number, Rank, StartPosition, Laps, ElapsedTime, LapTime, FastTime, LapsLed, "
        "PitStops FROM Session";
    static constexpr auto PlannedStops = "SELECT Number, GreenFlagStops FROM Session";
    static constexpr auto Limit = "SELECT TimeLimit FROM SessionInfo";
    static constexpr auto Flags =
        "SELECT TrackStatus, ElapsedTime, Duration, TOD IS NULL FROM FlagTimes";
    static constexpr auto FlagStarts = "SELECT TrackStatus, ElapsedTime FROM FlagTimes";
    static constexpr auto Stints =
        "SELECT Number, StartLap, StartTime, EndLap, EndTime, Status FROM Stints";
    static constexpr auto Crossings = "SELECT Number, TimeLine, Lap FROM LineCrossingLog";
    static constexpr auto Entries = "SELECT Number, TransponderID, Class, HomeTown, Nation, "
                                    "Sponsor, Chassis, Engine, TeamName, "
                                    "FirstName, LastName FROM Competitors";
    static constexpr auto Header = "SELECT SessionCode, EventName, RunName, RunNr, TrackName, "
                                   "StartTime, TrackLength, Sections FROM SessionInfo";
    static constexpr auto Track = "SELECT Name, Length, Start, End FROM SectionInfo";
    static constexpr auto Sections = "SELECT Number, Section, Lap, SectionTime FROM SectionLog";

    struct Decoders
    {
        TRMON rmonitor;
        TTimeGear timegear;
        InputPass pass{rmonitor, timegear};
    };
    std::optional<Decoders> m_decoders;
    feed::FeedSource m_race = race();
    std::map<std::string, QStringList> m_whole;
};

INSTANTIATE_TEST_SUITE_P(, Interruptions, testing::Bool(),
                         [](const auto &format) { return format.param ? "TimeGear" : "RMonitor"; });

TEST_P(Interruptions, theServerTellsTheRunAgain)
{
    for (int telling = 0; telling < 2; ++telling) { // the second time it is over
        feed::FeedSource again = race();
        take(again);
        expectAsWithout({Laps, Results, Flags, Stints, Crossings, Sections});
    }
}

TEST_P(Interruptions, theProgramIsStartedAgain)
{
    const auto fuelLeft = [] {
        std::map<QString, std::optional<double>> left;
        for (const TCompetitorInfo &car : CompetitorList)
            left[car.Number] = FuelLeft(car);
        return left;
    };
    const auto before = fuelLeft();
    const QStringList planned = rowsOf(PlannedStops);
    start();
    take(m_race.state());
    join();
    EXPECT_EQ(fuelLeft(), before) << "also of cars whose stint began before";
    EXPECT_EQ(rowsOf(PlannedStops), planned);
    take(m_race);
    expectAsWithout({Laps, Results, Flags, Stints, Crossings});
}

TEST_P(Interruptions, aCarStandsOnTheTrackAndDrivesOn)
{
    const auto stopped = [] {
        QStringList cars;
        for (const TCompetitorInfo &car : CompetitorList)
            if (car.Status == CarStatus::Stalled && !hasRunningStint(car))
                cars += car.Number;
        return cars.join(u' ');
    };
    take(m_race, 6);
    const char separator = GetParam() ? '\xA6' : '"';
    const QByteArray number = separator + QByteArray("64") + separator;
    for (const qint64 end = m_race.clock() + 6 * 60'000; m_race.clock() < end;)
        for (const QByteArray &line : m_race.next().split('\n'))
            if (!line.contains(number))
                take(line + '\n');
    EXPECT_EQ(stopped(), u"64"_qs);
    EXPECT_EQ(rowsOf("SELECT Status FROM Session WHERE Number = '64'"),
              QStringList(u"(Active)"_qs));
    take(m_race);
    expectAsWithout({Stints});
}

TEST_P(Interruptions, someLapsAreNotToldOrAReplayLeavesThemOut)
{
    for (const bool isReplay : {false, true}) {
        start();
        feed::FeedSource source(
            {.runs = {feed::RunKind::Race}, .cars = 8, .minutes = 25, .cautions = 0},
            feed::makeEncoder(GetParam()));
        take(source, 10);
        SkipRecords = isReplay;
        for (const qint64 end = source.clock() + 10 * 60'000; source.clock() < end;)
            if (const QByteArray lines = source.next(); isReplay)
                take(lines);
        SkipRecords = false;
        while (SessionRecord.ElapsedSeconds < 1000)
            take(source.next());
        for (const TCompetitorInfo &car : CompetitorList)
            EXPECT_NE(car.Status, CarStatus::Stalled) << qPrintable(car.Number) << isReplay;
    }
}

TEST_P(Interruptions, theUserClearsTheSession)
{
    const RunEntries told;
    ClearModel();
    m_decoders->rmonitor.sessionReplaced(InputBuffer);
    m_decoders->timegear.sessionReplaced(InputBuffer);
    told.giveBack();
    take(m_race);
    expectAsWithout({Laps, Results, Flags, Stints, Crossings, Sections});
}

TEST_P(Interruptions, theProgramIsStartedLateAndMakesNothingUp)
{
    start(Session);
    for (const QByteArray &line : m_race.state().split('\n')) // some servers take their time
        take(line + '\n');
    take(m_race, 4);

    int projected = 0;
    for (const TCompetitorInfo &car : CompetitorList) {
        for (const TStint &stint : car.StintList)
            EXPECT_NE(stint.StartTime, 0) << qPrintable(car.Number);
        EXPECT_TRUE(wasStintSeen(car) || car.PlannedPitLap == 0) << qPrintable(car.Number);
        const bool isBestSeen = car.BestLap.Crossings.has(car.Location.LastTimeLineIndex);
        EXPECT_TRUE(isBestSeen || car.ProjectedTime != car.BestLapTime) << qPrintable(car.Number);
        projected += car.ProjectedTime > 0;
    }
    EXPECT_GT(projected, 0);

    int listed = 0;
    for (int lap = 1; lap < LapChart.size(); ++lap) {
        std::vector<std::pair<int, QString>> order;
        for (const feed::Car &car : m_race.simulation().run().cars)
            if (car.laps >= lap)
                order.emplace_back(car.lapList[size_t(lap)].elapsed, car.entry.number);
        std::ranges::sort(order);
        for (int place = 1; place < LapChart[lap].size(); ++place) {
            const QString number = LapChart[lap][place].Number;
            if (number.isEmpty())
                continue;
            ++listed;
            ASSERT_LE(place, int(order.size())) << "lap " << lap;
            EXPECT_EQ(number, order[size_t(place) - 1].second) << "lap " << lap;
        }
    }
    EXPECT_GT(listed, 8);
}

/// Some have stopped by then, others are on their last lap.
TEST_P(Interruptions, theProgramIsStartedUnderTheCheckeredFlag)
{
    const auto &run = m_race.simulation().run();
    while (run.elapsed(m_race.clock()) < 27 * 60'000)
        m_race.next();
    QByteArrayList lines = m_race.state().split('\n');
    for (const char *last : {"", GetParam() ? "$H" : "$F"}) { // servers differ in their order
        std::ranges::stable_sort(
            lines, {}, [last](const QByteArray &line) { return *last && line.startsWith(last); });
        start(Session);
        take(lines.join('\n') + '\n');
        for (const feed::Car &car : run.cars)
            EXPECT_EQ(hasFinished(CompetitorList[FindOrAddCompetitor(car.entry.number)]),
                      car.finished)
                << last << qPrintable(car.entry.number);
    }
    take(m_race);
    for (const feed::Car &car : run.cars) // the way home belongs to no stint
        for (const TStint &stint : CompetitorList[FindOrAddCompetitor(car.entry.number)].StintList)
            EXPECT_LE(stint.EndTime, car.elapsed() * unitsPerSecond() / 1000)
                << qPrintable(car.entry.number);
}

/// What has waited for it was told before it was taken, and may begin anywhere.
TEST_P(Interruptions, aSnapshotComesFromACopyThatIsAhead)
{
    feed::FeedSource source({.runs = {feed::RunKind::Race}, .lines = 9, .cars = 8, .minutes = 25},
                            feed::makeEncoder(GetParam()));
    QByteArrayList lines;
    while (!source.isOver())
        lines += source.next().split('\n');
    lines.removeAll({});
    const auto linesOf = [&](qsizetype begin, qsizetype end) {
        return lines.sliced(begin, end - begin).join('\n') + '\n';
    };
    const auto lapsAndStints = [] {
        QString text = lapTimesCsv(lapTimesTable(false));
        for (const TCompetitorInfo &car : CompetitorList)
            for (const TStint &stint : car.StintList)
                text += u"%1 %2 %3-%4\n"_qs.arg(car.Number, stint.DriverName)
                            .arg(stint.StartLap)
                            .arg(stint.EndLap);
        return text.toStdString();
    };
    const auto hasLeftPits = [](const QByteArray &line) {
        return line.startsWith("$L") && line.contains(GetParam() ? "P4" : "PO");
    };
    const qsizetype taken = std::find_if(lines.begin() + lines.size() / 3, lines.end(), hasLeftPits)
        - lines.begin() + 9;
    ASSERT_LT(taken, lines.size());
    QBuffer snapshot;
    snapshot.open(QIODevice::ReadWrite);
    start(Session);
    take(linesOf(0, taken));
    ASSERT_TRUE(SaveSessionSnapshot(snapshot));
    take(linesOf(taken, lines.size()));
    const std::string whole = lapsAndStints();
    for (qsizetype begin = 5; begin < taken; begin = begin * 2 + 35) {
        start(Session);
        take(linesOf(0, begin));
        snapshot.seek(0);
        ASSERT_TRUE(LoadSessionSnapshot(snapshot));
        InputBuffer.append(linesOf(begin, lines.size()));
        m_decoders->rmonitor.sessionReplaced(InputBuffer);
        m_decoders->timegear.sessionReplaced(InputBuffer);
        m_decoders->pass.run(60000);
        EXPECT_EQ(lapsAndStints(), whole) << "from line " << begin;
    }
}

TEST_P(Interruptions, theUserHasNamedTheDrivers)
{
    const std::vector<feed::Car> &cars = m_race.simulation().run().cars;
    std::map<QString, int> told;
    for (const feed::Car &car : cars) {
        TCompetitorInfo &named = CompetitorList[FindOrAddCompetitor(car.entry.number)];
        DynArray<TStint> stints = named.StintList.clone();
        stints.last().DriverName = u"Named "_qs + car.entry.number;
        CorrectStints(named, std::move(stints));
        told[car.entry.number] = car.driver;
    }
    const auto startAgain = [this] {
        start();
        take(m_race.state());
        join();
    };
    const auto saveAndLoad = [] {
        QBuffer snapshot;
        snapshot.open(QIODevice::ReadWrite);
        ASSERT_TRUE(SaveSessionSnapshot(snapshot));
        snapshot.seek(0);
        ASSERT_TRUE(LoadSessionSnapshot(snapshot));
    };
    const std::pair<const char *, std::function<void()>> cases[] = {
        {"nothing", [] {}},
        {"restored", [] { LoadSessionFromDatabase(); }},
        {"saved and loaded", saveAndLoad},
        {"started again", startAgain},
        {"and once more", startAgain}};
    int changes = 0;
    for (const auto &[what, happen] : cases) {
        happen();
        take(m_race, 2);
        changes = 0;
        for (const feed::Car &car : cars) {
            const QString &number = car.entry.number;
            const bool isOther = car.driver != told[number];
            changes += isOther;
            const TCompetitorInfo &shown = CompetitorList[FindOrAddCompetitor(number)];
            const QString driver =
                isOther ? car.entry.drivers[size_t(car.driver)].name() : u"Named "_qs + number;
            EXPECT_EQ(shown.Driver, driver) << what;
            if (!isOther) { // else the last lap may be that of the driver before
                EXPECT_EQ(shown.LapList[shown.Laps].Driver.text(), driver) << what;
            }
        }
    }
    EXPECT_GT(changes, 0);
    EXPECT_LT(changes, int(cars.size()));
}

TEST_P(Interruptions, theUserHasSetTheStart)
{
    const qint32 start = StartSetByUser = SessionRecord.StartTimeOfDay + 600'000;
    take(m_race, 1);
    LoadSessionFromDatabase();
    EXPECT_EQ(StartSetByUser, start);
    this->start();
    take(m_race.state());
    EXPECT_EQ(StartSetByUser, 0);
    join();
    take(m_race, 1);
    EXPECT_EQ(StartSetByUser, start);
}

TEST_P(Interruptions, theUserCorrectsSomethingBeforeTheRunIsJoined)
{
    start();
    take(m_race.state());
    take(m_race, 3);
    TCompetitorInfo *car = &CompetitorList[0];
    const QString number = car->Number;
    const int lap = car->Laps;
    DynArray<TStint> stints = car->StintList.clone();
    stints.last().DriverName = u"Ann Named"_qs;
    CorrectStints(*car, std::move(stints));
    StrikeLap(*car, lap, Strike::ByUser);
    StartSetByUser = 36'000'000;
    join();
    car = &CompetitorList[FindOrAddCompetitor(number)];
    EXPECT_EQ(car->Driver, u"Ann Named");
    EXPECT_EQ(strikeOf(car->LapList[lap]), Strike::ByUser);
    EXPECT_EQ(StartSetByUser, 36'000'000);
}

TEST_P(Interruptions, aCorrectedDriverIsOnDiskAtOnce)
{
    TCompetitorInfo &car = CompetitorList[0];
    DynArray<TStint> stints = car.StintList.clone();
    stints[0].DriverName = u"Ann Named"_qs;
    CorrectStints(car, std::move(stints));
    Database reader;
    reader.openForReading(SessionDatabase.file());
    EXPECT_TRUE(reader.query(u"SELECT 1 FROM SessionLog WHERE Driver = 'Ann Named'"_qs).next());
}

TEST_P(Interruptions, theUserHadStruckABestLap)
{
    std::map<QString, TCompetitorInfo> former;
    for (TCompetitorInfo &car : CompetitorList) {
        StrikeLap(car, FindBestLap(car), Strike::ByUser);
        former[car.Number] = car;
    }
    take(m_race, 1);
    start();
    take(m_race.state());
    join();
    take(m_race, 3);
    for (const TCompetitorInfo &car : CompetitorList) {
        qint64 best = former[car.Number].BestLapTime;
        for (int lap = former[car.Number].Laps + 1; lap <= car.Laps; ++lap)
            best = std::min(best, car.LapList[lap].LapTime);
        EXPECT_EQ(car.BestLapTime, best) << car.Number.toStdString();
    }
}

TEST_P(Interruptions, theFileOfTheRunIsDamaged)
{
    CommitSession();
    const QString file = SessionDatabase.file();
    CloseSessionDatabase();
    {
        QFile database(file);
        ASSERT_TRUE(database.open(QIODevice::ReadWrite));
        database.seek(database.size() / 2);
        database.write(QByteArray(int(database.size() / 3), '#'));
    }
    QString told;
    host().announce = [&](const QString &text) { told += text; };
    start();
    take(m_race.state());
    SessionDatabase.trust(file);
    join();
    take(m_race, 2);
    EXPECT_NE(SessionDatabase.file(), file);
    EXPECT_TRUE(told.contains(u"is damaged"_qs)) << told.toStdString();
    EXPECT_GT(SessionLogTable.count(), 0);
}

/// Some are still under way then.
TEST_P(Interruptions, theUserDeletesEveryStop)
{
    start(Session);
    feed::FeedSource again = race();
    std::set<std::pair<QString, int>> deleted, made;
    while (!again.isOver()) {
        take(again.next());
        for (TCompetitorInfo &car : CompetitorList) {
            while (!car.PitStopList.isEmpty()) {
                const int lap = car.PitStopList.last().Lap;
                dropPitStop(car, lap);
                EXPECT_TRUE(deleted.insert({car.Number, lap}).second);
            }
            EXPECT_EQ(car.PitStops, 0) << qPrintable(car.Number);
            EXPECT_EQ(car.LastPitLap, 0) << qPrintable(car.Number);
        }
    }
    for (const feed::Car &car : again.simulation().run().cars)
        for (const feed::PitStop &stop : car.pitStops)
            made.emplace(car.entry.number, stop.lap);
    EXPECT_EQ(deleted, made);
}

TEST_P(Interruptions, theComputerIsOnAnotherDayThanTheTrack)
{
    start();
    setClockForTests(now() + 1);
    QByteArrayList lines = m_race.state().split('\n');
    lines.removeIf([](const QByteArray &line) { return line.startsWith("$I,"); }); // has the date
    take(lines.join('\n'));
    join();
    take(m_race);
    expectAsWithout({Laps, Results, Flags, Stints, Crossings});
}

TEST_P(Interruptions, theProgramIsStartedAgainAndTheServerTellsNeitherStandingsNorTrack)
{
    start();
    QByteArrayList lines = m_race.state().split('\n');
    lines.removeIf([](const QByteArray &line) {
        return line.startsWith("$T") || line.startsWith("$G") || line.startsWith("$J")
            || line.startsWith("$D") || line.startsWith("$C\xA6");
    });
    take(lines.join('\n'));
    join();
    take(m_race);
    expectAsWithout({Laps, Results, Flags, Stints, Crossings, Track, Limit});
}

TEST_P(Interruptions, theProgramIsStartedAgainAndTheServerTellsTheRunAgain)
{
    start();
    feed::FeedSource again = race();
    take(again, 4);
    join();
    take(again);
    expectAsWithout({Laps, Results, Flags, Stints, Crossings, Sections});
}

/// What it has told can't be decoded again then, so nobody may clear it.
TEST_P(Interruptions, theSessionIsOlderThanTheLinesThatAreKept)
{
    start();
    take(m_race.state());
    take(m_race, 2);
    EXPECT_TRUE(m_decoders->pass.canJoinRun());
    ASSERT_TRUE(OpenSessionDatabase(u"other.abs"_qs, true));
    ASSERT_TRUE(OpenSessionDatabase(StartUpDatabase(), true)); // as after a full disk
    take(m_race, 1);
    EXPECT_FALSE(m_decoders->pass.canJoinRun());

    start();
    take(m_race.state());
    for (int line = 0; line < 3; ++line)
        take(QByteArray(500'000, '#') + '\n');
    EXPECT_FALSE(m_decoders->pass.canJoinRun());
}

TEST_P(Interruptions, theDiskIsFullForAWhile)
{
    for (const bool fromTheStart : {false, true}) {
        if (fromTheStart) {
            start(Session);
            m_race = race();
        }
        {
            const FullDisk full(0);
            take(m_race, 8);
            EXPECT_TRUE(areRowsUnwritten());
        }
        take(m_race);
        EXPECT_FALSE(areRowsUnwritten());
        for (LapLogWriter laps; laps.step();) {
        }
        for (CrossingLogWriter crossings; crossings.step();) {
        }
        expectAsWithout(
            {Entries, Header, Track, Laps, Results, FlagStarts, Stints, Crossings, Sections});
    }
}

TEST_P(Interruptions, theUserRestoresTheSessionWhenTheLeaderHasFinished)
{
    const auto leader = [] { return CompetitorList[LiveOrder[1].Index]; };
    while (!isFlag(leader().TrackStatus, u"K"))
        take(m_race.next());
    const qint32 lap = SessionRecord.LeaderLaps;
    LoadSessionFromDatabase(0);
    EXPECT_EQ(SessionRecord.LeaderLaps, lap) << "the others' crossings are stored with it";
}
