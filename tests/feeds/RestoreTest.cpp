#include "ClearSession.h"
#include "Derived.h"
#include "FeedSource.h"
#include "FeedTest.h"
#include "LapStatistics.h"
#include "RunningOrders.h"
#include "SessionLoad.h"
#include "Snapshot.h"
#include "Track.h"

#include <QBuffer>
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

void describeLap(const TLapTimes &lap, QStringList &lines)
{
    lines += line("lap", lap.LapNumber, lap.LapTime, lap.ElapsedTime, lap.TOD, lap.LapStatus.text(),
                  lap.TrackStatus.text(), lap.Driver.text(), lap.LeaderLap, lap.ClassLeaderLap,
                  lap.MinGapOnStraights, lap.PriorCar.text());
    for (const TSectionTimes &section : lap.SectionTimes)
        if (section.SectionTime > 0)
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
    lines += line("bests", car.BestLapTime, car.BestLapNumber, car.SecondBestLapTime,
                  car.BestValidLapTime, car.OptimalLap.LapTime, car.BestRollingLapRecord.LapTime,
                  car.OverallRank, car.AverageLapTime);
    lines += line("place", car.Location.LastTimeLine.text(), car.LastLineTime, car.LapStartTime,
                  car.Location.CurrentSectionIndex, car.GapOnTrack, car.PriorCar);
    for (const TTeamDriver &driver : car.TeamDrivers)
        if (driver.BestLapTime > 0)
            lines += line(driver.Name, driver.BestLapTime, driver.BestLapNumber);
    for (const TStint &stint : car.StintList)
        lines += line("stint", stint.DriverName, stint.StartLap, stint.EndLap, stint.StartTime,
                      stint.EndTime, stint.GreenLaps);
    for (const TSectionTimes &stop : car.PitStopList)
        lines += line("stop", stop.Lap, stop.SectionTime, stop.StartTOD, stop.EndTOD);
    for (int lap = 1; lap <= car.Laps; ++lap)
        describeLap(car.LapList[lap], lines);
}

/// What the windows show of a session, car by car in the running order.
QStringList model()
{
    SortRunningOrder();
    RecalculateBestTimes();
    EnsureAll();
    const TSessionInfo &session = SessionRecord;
    QStringList lines(line("session", session.SessionCode, session.RunType, session.TrackStatus,
                           session.SessionStatus, session.StartDateTime, session.TrackLength,
                           session.NumYellows, session.LeadChanges));
    for (const auto *order : {&LiveOrder, &BestTimeOrder, &BestValidLapOrder, &OnTrackOrder,
                              &PitLaneOrder, &TrackProgressOrder})
        lines += numbers(*order);
    for (const TFlagInfo &period : std::as_const(FlagPeriods))
        lines += line("flag", period.TrackStatus, period.StartTime, period.GreenTime);
    for (const TScoreboard &place : std::as_const(LiveOrder))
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

/// A program that is closed during a run and started again.
class Restore : public FeedTest, public testing::WithParamInterface<Interruption>
{
protected:
    void SetUp() override
    {
        FeedTest::SetUp();
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 14), QTime(18, 0))));
    }
    /// As the program does it in its input cycle.
    static void replay(feed::FeedSource &source, InputPass &pass, int minutes = 1000)
    {
        const qint64 end = source.clock() + minutes * 60'000;
        while (!source.isOver() && source.clock() < end) {
            InputBuffer.append(source.next());
            pass.run(60000);
            if (!TrackRecord.SectionsStored && !TrackRecord.Sections.isEmpty())
                SaveTrackToDatabase();
        }
    }
    static void restore()
    {
        ClearModel();
        LoadSessionFromDatabase();
    }
};

INSTANTIATE_TEST_SUITE_P(
    , Restore,
    testing::Values(
        Interruption{"race", {.runs = {feed::RunKind::Race}, .cars = 12, .minutes = 25}, 14},
        Interruption{
            "oval",
            {.runs = {feed::RunKind::Race}, .oval = true, .lines = 12, .cars = 12, .minutes = 12},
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
    [](const auto &interruption) { return interruption.param.name; });

TEST_P(Restore, bringsTheModelBack)
{
    feed::FeedSource source(GetParam().options);
    replay(source, m_pass, GetParam().minutes);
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

TEST_P(Restore, letsTheFeedGoOn)
{
    feed::FeedSource whole(GetParam().options);
    replay(whole, m_pass);
    const QStringList tablesOfWhole = tables();

    ResetModel();
    DatabaseFolder = DataFolder;
    ASSERT_TRUE(OpenSessionDatabase(u"feed.abs"_qs, true));
    feed::FeedSource source(GetParam().options);
    for (const int minutes : {GetParam().minutes, 1000}) {
        TRMON decoder;
        decoder.CreateFilters();
        InputPass pass(decoder, m_timegear);
        replay(source, pass, minutes);
        restore();
    }
    expectSame(tables(), tablesOfWhole);
}
