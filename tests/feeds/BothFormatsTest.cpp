#include "FeedSource.h"
#include "FeedTest.h"
#include "RMonitorEncoder.h"
#include "TimeGearEncoder.h"

class BothFormats : public FeedTest, public testing::WithParamInterface<feed::EventOptions>
{
protected:
    /// Decodes the race in a format, from an empty session on.
    template <class Encoder>
    void race()
    {
        TearDown();
        SetUp();
        serve<Encoder>();
    }
    template <class Encoder>
    void serve()
    {
        m_pass.serverChanged();
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 15), QTime(11, 0))));
        feed::FeedSource source(GetParam(), std::make_unique<Encoder>());
        while (!source.isOver()) {
            for (int moment = 0; moment < 100 && !source.isOver(); ++moment)
                InputBuffer.append(source.next());
            m_pass.run(60000);
        }
        EXPECT_EQ(m_rmonitor.errorcount, 0);
        EXPECT_EQ(m_timegear.errorcount, 0);
    }
    /// What both formats tell, in milliseconds.
    static QStringList tables()
    {
        const QString queries[] = {
            u"SELECT Rank, Number, TransponderID, Class, Laps, ElapsedTime / unit, LapTime / unit, "
            "FastLap, FastTime / unit, PitStops, LapsLed FROM Session ORDER BY Rank"_qs,
            u"SELECT Number, Laps, ElapsedTime / unit, LapTime / unit, LapStatus, TrackStatus, "
            u"Rank, "
            "Driver, PitStops FROM SessionLog WHERE Laps > 0 ORDER BY Number, Laps"_qs,
            u"SELECT Number, DriverName, StartLap, StartTime / unit, EndLap, EndTime / unit "
            "FROM Stints WHERE EndTime > StartTime ORDER BY Number, StartLap"_qs,
            u"SELECT ElapsedTime FROM FlagTimes"_qs};
        QStringList found;
        const QString unit = QString::number(SessionRecord.TimeUnitFactor);
        for (QString query : queries)
            found += rows(query.replace(u"unit"_qs, unit)).split(u", "_qs);
        return found;
    }
};

INSTANTIATE_TEST_SUITE_P(
    , BothFormats,
    testing::Values(
        feed::EventOptions{.runs = {feed::RunKind::Race}, .cars = 20, .minutes = 20},
        feed::EventOptions{
            .runs = {feed::RunKind::Race}, .oval = true, .lines = 12, .cars = 20, .minutes = 15}),
    [](const auto &race) { return race.param.oval ? "oval" : "road"; });

TEST_P(BothFormats, aRaceEndsWithTheSameTables)
{
    race<feed::RMonitorEncoder>();
    const QStringList rmonitor = tables();
    race<feed::TimeGearEncoder>();
    const QStringList timegear = tables();
    EXPECT_GT(rmonitor.size(), 200);
    ASSERT_EQ(timegear.size(), rmonitor.size());
    for (int row = 0; row < rmonitor.size(); ++row)
        EXPECT_EQ(timegear[row], rmonitor[row]);
}

TEST_P(BothFormats, aServerOfTheOtherFormatBeginsANewRunThoughItsNumberIsTheSame)
{
    race<feed::RMonitorEncoder>();
    const auto bestLap = [] {
        return CompetitorList[0].BestLapTime / SessionRecord.TimeUnitFactor;
    };
    const auto best = bestLap();
    int cleared = 0;
    host().sessionCleared = [&cleared] { ++cleared; };
    int closed = 0;
    host().closeSession = [&] {
        ++closed;
        EXPECT_EQ(bestLap(), best) << "it is saved in its own time units";
    };
    SessionRecord.TrackStatus = u"G"_qs; // it isn't over yet
    serve<feed::TimeGearEncoder>();
    EXPECT_EQ(cleared, 1);
    EXPECT_EQ(bestLap(), best);
    SessionRecord.TrackStatus = u"G"_qs;
    serve<feed::RMonitorEncoder>();
    EXPECT_EQ(cleared, 2);
    EXPECT_EQ(closed, 2);
    EXPECT_EQ(bestLap(), best);
    serve<feed::RMonitorEncoder>();
    EXPECT_EQ(cleared, 2) << "the same format";
}

TEST_P(BothFormats, aServerOfTheOtherFormatNeedNotNameItsRun)
{
    const auto tablesOfUnnamed = [this] {
        m_pass.serverChanged();
        feed::EventOptions event = GetParam();
        event.without = {"B"};
        feed::FeedSource source(event, std::make_unique<feed::RMonitorEncoder>());
        while (!source.isOver())
            InputBuffer.append(source.next());
        m_pass.run(60000);
        return tables();
    };
    const QStringList alone = tablesOfUnnamed();
    race<feed::RMonitorEncoder>();
    feed({"$B,95,\"Race 2\""}); // the next one is loaded
    serve<feed::TimeGearEncoder>();
    EXPECT_EQ(tablesOfUnnamed(), alone);
}
