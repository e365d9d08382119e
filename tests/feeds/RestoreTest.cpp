#include "ClearSession.h"
#include "Derived.h"
#include "FeedSource.h"
#include "FeedTest.h"
#include "LapStatistics.h"
#include "LinePassages.h"
#include "RunningOrders.h"
#include "SessionLoad.h"
#include "SnapshotLoad.h"
#include "StruckLaps.h"

#include <QBuffer>
#include <QRegularExpression>
#include <QTextStream>

namespace {

struct Interruption
{
    const char *name;
    feed::EventOptions options;
    int minutes; ///< after which the program is closed
};

void PrintTo(const Interruption &interruption, std::ostream *out)
{
    *out << interruption.name;
}

template <class... Values>
QString line(const Values &...values)
{
    QString text;
    QTextStream stream(&text);
    ((stream << values << ' '), ...);
    return text;
}

QString numbers(const TArrayOfScoreboard &order)
{
    QString text;
    for (const TScoreboard &place : order)
        if (CompetitorList.has(place.Index))
            text += CompetitorList[place.Index].Number + u' ';
    return text;
}

/// Some feeds go on counting at midnight.
qint64 timeOfDay(qint64 time)
{
    return time % (MillisecondsPerDay * SessionRecord.TimeUnitFactor);
}

void describeLap(const TLapTimes &lap, QStringList &lines)
{
    lines += line("fuel", lap.LapNumber, QString::number(lap.FuelUsed, 'f', 6));
    lines += line("lap", lap.LapNumber, lap.LapTime, lap.ElapsedTime, lap.TOD, lap.LapStatus.text(),
                  lap.TrackStatus.text(), lap.Driver.text(), lap.LeaderLap, lap.ClassLeaderLap,
                  lap.MinGapOnStraights, lap.PriorCar.text());
    for (const TSectionTimes &section : lap.SectionTimes)
        if (section.SectionTime > 0 && section.Section != u"LAP")
            lines += line(section.Section.text(), section.SectionTime, section.ElapsedTime,
                          section.EndTOD, section.TrackStatus.text(), section.PriorCar.text());
    for (const TCrossingInfo &crossing : lap.Crossings)
        if (!crossing.TimeLine.isEmpty())
            lines += line(crossing.TimeLine.text(), crossing.TOD, crossing.GapOnTrack,
                          crossing.PriorCar.text());
}

void describeCar(const TCompetitorInfo &car, QStringList &lines)
{
    lines += line("car", car.Number, car.Position, car.ClassPosition, car.Laps, car.CurrentLap,
                  car.ElapsedTime, car.GapToLeader, car.GapToAhead, car.Status, car.Driver);
    lines += line("entry", car.ClassName, car.Make, car.Engine, car.Chassis, car.TeamName,
                  car.Sponsor, car.HomeTown, car.Nation);
    lines += line("bests", car.BestLapTime, car.BestLapNumber, car.SecondBestLapTime,
                  car.BestValidLapTime, car.OptimalLap.LapTime, car.BestRollingLapRecord.LapTime,
                  car.OverallRank, car.AverageLapTime);
    lines += line("place", car.Location.LastTimeLine.text(), car.LastLineTime, car.LapStartTime,
                  car.Location.CurrentSectionIndex, car.GapOnTrack, car.PriorCar, car.LapStatus);
    for (const TTeamDriver &driver : car.TeamDrivers)
        if (driver.BestLapTime > 0)
            lines += line(driver.Name, driver.BestLapTime, driver.BestLapNumber);
    for (const TStint &stint : car.StintList)
        lines += line("stint", stint.DriverName, stint.StartLap, stint.EndLap, stint.StartTime,
                      stint.EndTime, stint.GreenLaps);
    for (const TSectionTimes &stop : car.PitStopList)
        lines += line("stop", stop.Lap, stop.SectionTime, timeOfDay(stop.StartTOD), stop.EndTOD,
                      stop.TrackStatus);
    for (int lap = 1; lap <= car.Laps; ++lap)
        describeLap(car.LapList[lap], lines);
}

/// What the windows show of a session, car by car in the running order.
QStringList model()
{
    RecalculateBestTimes();
    EnsureAll();
    Ensure(Derived::StintStatistics);
    Ensure(Derived::LapAverages);
    const TSessionInfo &session = SessionRecord;
    QStringList lines(line("session", session.SessionCode, session.RunType, session.TrackStatus,
                           session.SessionStatus, session.StartDateTime, session.TrackLength,
                           session.NumYellows, session.LeadChanges, TrackRecord.InLapSectionIndex,
                           TrackRecord.OutLapSectionIndex, session.EventName, session.RunName));
    for (const auto *order : {&LiveOrder, &BestTimeOrder, &BestValidLapOrder, &OnTrackOrder,
                              &PitLaneOrder, &TrackProgressOrder})
        lines += numbers(*order);
    for (const TFlagInfo &period : FlagPeriods)
        lines += line("flag", period.TrackStatus, period.StartTime, period.GreenTime);
    for (const TScoreboard &place : LiveOrder)
        if (CompetitorList.has(place.Index))
            describeCar(CompetitorList[place.Index], lines);
    return lines;
}

void expectSame(const QStringList &is, const QStringList &was)
{
    ASSERT_EQ(is.size(), was.size());
    int different = 0;
    for (int line = 0; line < is.size() && different < 10; ++line) {
        different += is[line] != was[line];
        EXPECT_EQ(is[line], was[line]);
    }
}

} // namespace

/// Of a practice: no car has a lap yet, some are on their way.
class FirstMinutes : public FeedTest, public testing::WithParamInterface<bool>
{
};

INSTANTIATE_TEST_SUITE_P(, FirstMinutes, testing::Bool(), [](const auto &isTimeGear) {
    return isTimeGear.param ? "InTimeGear" : "InRMonitor";
});

/// A program that is closed during a run and started again.
class Restore : public FeedTest, public testing::WithParamInterface<std::tuple<Interruption, bool>>
{
protected:
    void SetUp() override
    {
        FeedTest::SetUp();
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 14), QTime(18, 0))));
    }
    static feed::FeedSource run()
    {
        const auto &[interruption, isTimeGear] = GetParam();
        return feed::FeedSource(interruption.options, feed::makeEncoder(isTimeGear));
    }
    static int minutes() { return std::get<Interruption>(GetParam()).minutes; }

    static void replay(feed::FeedSource &source, InputPass &pass, int minutes = 1000)
    {
        const qint64 end = source.clock() + minutes * 60'000;
        while (!source.isOver() && source.clock() < end) {
            InputBuffer.append(source.next());
            pass.run(60000);
        }
    }
    /// Of all tables, whatever order they were written in. Whether push-to-pass is on is not known
    /// until the feed tells.
    static QStringList rows()
    {
        static const QRegularExpression unknown(u" IDX=\\d+| OT_Status=\\d| OT_Event=\\d+"_qs);
        QStringList rows = tables();
        for (QString &row : rows)
            row.remove(unknown);
        rows.sort();
        return rows;
    }
    static void restore()
    {
        ClearModel();
        SessionRecord.TimeUnitFactor = SessionRecord.TimeUnitFactor == 1 ? 10 : 1; // another feed's
        TrackRecord.InLapSection = u"L4"_qs; // as the program starts
        TrackRecord.OutLapSection = u"L3"_qs;
        LoadSessionFromDatabase();
    }
};

static std::string nameOf(const std::tuple<Interruption, bool> &run)
{
    const auto &[interruption, isTimeGear] = run;
    return std::string(interruption.name) + (isTimeGear ? "InTimeGear" : "InRMonitor");
}

INSTANTIATE_TEST_SUITE_P(
    , Restore,
    testing::Combine(
        testing::Values(
            Interruption{"race", {.runs = {feed::RunKind::Race}, .cars = 12, .minutes = 25}, 14},
            Interruption{"oval",
                         {.runs = {feed::RunKind::Race},
                          .oval = true,
                          .lines = 12,
                          .cars = 12,
                          .minutes = 12},
                         7},
            Interruption{
                "practice", {.runs = {feed::RunKind::Practice}, .cars = 12, .minutes = 20}, 15},
            Interruption{
                "qualifying", {.runs = {feed::RunKind::Qualifying}, .cars = 8, .minutes = 15}, 10},
            Interruption{"midnight",
                         {.runs = {feed::RunKind::Race},
                          .cars = 8,
                          .minutes = 12,
                          .start = QDateTime(QDate(2025, 6, 13), QTime(23, 52))},
                         10}),
        testing::Bool()),
    [](const auto &run) { return nameOf(run.param); });

TEST_P(Restore, bringsTheModelBack)
{
    feed::FeedSource source = run();
    replay(source, m_pass, minutes());
    const QStringList live = model();
    QBuffer snapshot;
    snapshot.open(QIODevice::ReadWrite);
    ASSERT_TRUE(SaveSessionSnapshot(snapshot));

    restore();
    expectSame(model(), live);
    snapshot.seek(0);
    ClearModel();
    ASSERT_TRUE(LoadSessionSnapshot(snapshot));
    expectSame(model(), live);
}

TEST_P(Restore, knowsWhatTheUserHasStruck)
{
    feed::FeedSource source = run();
    replay(source, m_pass, minutes());
    const int struck = LiveOrder[1].Index, givenBack = LiveOrder[2].Index;
    for (const int car : {struck, givenBack})
        StrikeLap(CompetitorList[car], CompetitorList[car].BestLapNumber, Strike::ByUser);
    TakeStrikesBack(CompetitorList[givenBack], Strike::ByUser);
    TCompetitorInfo &stopper = CompetitorList[struck];
    const int pitLap =
        int(std::ranges::find_if(stopper.LapList, isPitLap) - stopper.LapList.begin());
    StrikeLap(stopper, pitLap, Strike::ByUser);
    const auto laps = [] {
        QStringList lines;
        for (const TCompetitorInfo &car : std::as_const(CompetitorList))
            for (const TLapTimes &lap : car.LapList)
                if (IsStruck(lap))
                    lines +=
                        line(car.Number, car.BestLapNumber, lap.LapNumber, lap.LapStatus.text());
        return lines;
    };
    const QStringList live = laps();
    EXPECT_EQ(live.size(), pitLap < stopper.LapList.size() ? 2 : 1);
    restore();
    EXPECT_EQ(laps(), live);
}

TEST_P(FirstMinutes, haveTheSameOrderAfterARestore)
{
    feed::FeedSource source({.runs = {feed::RunKind::Practice}, .cars = 12},
                            feed::makeEncoder(GetParam()));
    const auto hasSomebodyLeft = [] {
        return passedLines.has(PitOutLineIndex) && !passedLines[PitOutLineIndex].passages.isEmpty();
    };
    const auto elapsed = [&source] { return source.simulation().run().elapsed(source.clock()); };
    for (const qint64 time : {0, 120'000}) {
        while (elapsed() < time || !hasSomebodyLeft())
            feed({source.next()});
        const QString live = numbers(LiveOrder);
        QBuffer snapshot;
        snapshot.open(QIODevice::ReadWrite);
        ASSERT_TRUE(SaveSessionSnapshot(snapshot));

        ClearModel();
        LoadSessionFromDatabase();
        EXPECT_EQ(numbers(LiveOrder), live);
        snapshot.seek(0);
        ClearModel();
        ASSERT_TRUE(LoadSessionSnapshot(snapshot));
        EXPECT_EQ(numbers(LiveOrder), live);
    }
}

TEST_P(Restore, letsTheFeedGoOn)
{
    feed::FeedSource whole = run();
    replay(whole, m_pass);
    const QStringList rowsOfWhole = rows();

    reset();
    ASSERT_TRUE(OpenSessionDatabase(u"feed.abs"_qs, true));
    feed::FeedSource source = run();
    for (const int untilClosed : {4, minutes() - 4, 1000}) { // also in the first laps
        TTimeGear timegear;
        timegear.CreateFilters();
        TRMON rmonitor;
        rmonitor.CreateFilters();
        InputPass pass(rmonitor, timegear);
        replay(source, pass, untilClosed);
        restore();
    }
    expectSame(rows(), rowsOfWhole);
}
