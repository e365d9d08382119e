#include "ClearSession.h"
#include "DriveTimesReport.h"
#include "DriverPerformance.h"
#include "FeedSource.h"
#include "FlagStamps.h"
#include "LineBlocks.h"
#include "LineChart.h"
#include "PitLaneMonitor.h"
#include "PitStopAnalysis.h"
#include "PitStops.h"
#include "PitWindows.h"
#include "ReplayedView.h"
#include "ReportTest.h"
#include "SessionLoad.h"
#include "ShownCars.h"
#include "StintEditing.h"
#include "StintReport.h"
#include "StringGrid.h"
#include "TimeLineAudit.h"

#include <map>

namespace {

struct Race
{
    const char *name;
    bool isTimeGear;
    QTime start;
};

void PrintTo(const Race &race, std::ostream *out)
{
    *out << race.name;
}

template <class... Values>
QString line(const QString &first, Values... values)
{
    return QStringList({first, QVariant(values).toString()...}).join(u' ');
}

QString sorted(QStringList lines)
{
    lines.sort();
    return lines.join(u'\n');
}

/// What the reports save of a simulated race, against what really happened.
class WholeRace : public ReportTest, public testing::WithParamInterface<Race>
{
protected:
    void SetUp() override
    {
        FeedTest::SetUp();
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 15), QTime(11, 0))));
        while (!m_source.isOver())
            InputBuffer.append(m_source.next());
        while (!m_pass.run(50)) {
        }
        for (TCompetitorInfo &car : CompetitorList)
            car.Selected = true;
    }

    /// These columns of the window's CSV file; a name with "*" in milliseconds.
    QString saved(TableReport &window, const QStringList &fields)
    {
        window.show();
        window.refresh();
        QFile file(DataFolder + u"report.csv"_qs);
        user.files = {file.fileName()};
        window.mnuSaveCSV.click();
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        const QStringList titles = QString::fromLatin1(file.readLine()).split(u',');
        QStringList lines;
        while (!file.atEnd()) {
            const QStringList cells = QString::fromLatin1(file.readLine()).split(u',');
            QStringList chosen;
            for (const QString &field : fields) {
                const QString cell = cells.value(titles.indexOf(QString(field).remove(u'*')));
                chosen +=
                    field.endsWith(u'*') ? QString::number(qRound(cell.toDouble() * 1000)) : cell;
            }
            lines += chosen.join(u' ');
        }
        return sorted(lines);
    }

    int endOf(const feed::Stint &stint) const { return std::min(stint.end, m_run.duration); }

    feed::FeedSource m_source{{.runs = {feed::RunKind::Race},
                               .lines = 10,
                               .cars = 9,
                               .minutes = 150,
                               .start = QDateTime(QDate(2025, 6, 14), GetParam().start)},
                              feed::makeEncoder(GetParam().isTimeGear)};
    const feed::RunRecord &m_run = m_source.simulation().run();
};

const QStringList StintFields{u"Car"_qs, u"Driver"_qs, u"Lap_IN"_qs, u"Elapsed_IN*"_qs,
                              u"Elapsed_OUT*"_qs};

} // namespace

TEST_P(WholeRace, stopsStintsAndDriversAreAsTheyWere)
{
    QStringList stops, stints, times, laps;
    for (const feed::Car &car : m_run.cars) {
        const QString &number = car.entry.number;
        int out = 0;
        for (const feed::PitStop &stop : car.pitStops) {
            const bool isOut = stop.out >= 0; // else the car has retired there
            stops += line(number, stop.lap, isOut ? stop.out - stop.in : 0, isOut ? stop.out : 0,
                          stop.in - out, QChar(char(stop.flag)));
            out = stop.out;
        }
        std::map<QString, int> driven, ended;
        for (const feed::Stint &stint : car.stints) {
            const QString driver = car.entry.drivers[size_t(stint.driver)].name();
            stints += line(number, driver, stint.startLap, stint.start, endOf(stint));
            driven[driver] += endOf(stint) - stint.start;
        }
        for (int lap = 1; lap <= car.laps; ++lap)
            ++ended[car.entry.drivers[size_t(car.lapList[size_t(lap)].driver)].name()];
        for (const auto &[driver, time] : driven)
            times += line(driver, time);
        for (const auto &[driver, count] : ended)
            laps += line(driver, count);
    }
    ASSERT_GT(stops.size(), 18);

    TfrmPitStopAnalysis stopReport;
    stopReport.mnuAddPitStopAtChecker.setChecked(false);
    EXPECT_EQ(saved(stopReport,
                    {u"Car"_qs, u"Lap"_qs, u"PitLane*"_qs, u"OutElapsedTime*"_qs, u"StintTime*"_qs,
                     u"Flag"_qs})
                  .toStdString(),
              sorted(stops).toStdString());
    TfrmStintReport stintReport;
    stintReport.mnuIncludeAllCars.setChecked(true);
    EXPECT_EQ(saved(stintReport, StintFields).toStdString(), sorted(stints).toStdString());
    TfrmDriveTimesReport timeReport;
    EXPECT_EQ(saved(timeReport, {u"Driver"_qs, u"TotalTime*"_qs}).toStdString(),
              sorted(times).toStdString());
    TfrmDriverPerformance lapReport;
    EXPECT_EQ(saved(lapReport, {u"Driver"_qs, u"Laps"_qs}).toStdString(),
              sorted(laps).toStdString());

    // The pit stops tell the same stints.
    resetStints();
    EXPECT_EQ(saved(stintReport, StintFields).toStdString(), sorted(stints).toStdString());
}

TEST_P(WholeRace, thePastKnowsNothingOfWhatCameLater)
{
    const feed::Car &car = m_run.cars[0];
    const feed::PitStop &stop = car.pitStops.at(1);
    const int moment = (stop.in + stop.out) / 2;
    ShowReplayedMoment(qint64(moment) * SessionRecord.TimeUnitFactor);
    const TCompetitorInfo &shown = DisplayCompetitors()[FindOrAddCompetitor(car.entry.number)];
    ASSERT_TRUE(stopUnderWay(shown));
    EXPECT_EQ(pitInTime(*stopUnderWay(shown)), qint64(stop.in) * SessionRecord.TimeUnitFactor);

    qint64 driven = 0;
    for (const feed::Car &each : m_run.cars)
        for (const feed::Stint &stint : each.stints)
            driven += std::max(0, std::min(stint.end, moment) - stint.start);
    TfrmDriveTimesReport report;
    for (const QString &time : saved(report, {u"TotalTime*"_qs}).split(u'\n'))
        driven -= time.toInt();
    EXPECT_EQ(driven, 0);
}

TEST_P(WholeRace, aStintThatIsEditedWhileThePastIsShownIsSeenThere)
{
    const feed::Car &car = m_run.cars[0];
    ShowReplayedMoment(qint64(car.pitStops.at(1).in) * SessionRecord.TimeUnitFactor);
    const TCompetitorInfo &live = CompetitorList[FindOrAddCompetitor(car.entry.number)];
    const TStint first = live.StintList[0];
    user.texts = {u"Somebody Else"_qs};
    ASSERT_TRUE(EditStintField({live.Number, first.DriverName, first.StartLap, first.EndLap},
                               u"Driver"_qs));
    EXPECT_EQ(shownCar(live.Number)->StintList[0].DriverName, u"Somebody Else"_qs);
}

TEST_P(WholeRace, editedStintsAreRestored)
{
    TfrmStintReport report;
    report.mnuIncludeAllCars.setChecked(true);
    const QString told = saved(report, StintFields);
    const auto run = [&](MenuItem &command, int row) {
        report.dbgResults.select(0, row);
        report.ppmMenuPopup();
        command.click();
    };
    user.answers = {Answer::Yes};
    run(report.mnuDeleteStint, 12);
    user.texts = {u"1"_qs, u"none"_qs, u"Somebody Else"_qs, {}, {}};
    run(report.mnuEditStint, 1);
    const QString edited = saved(report, StintFields);
    EXPECT_EQ(edited.count(u'\n'), told.count(u'\n') - 1);
    EXPECT_TRUE(edited.contains(u"Somebody Else"));

    ClearModel();
    LoadSessionFromDatabase();
    EXPECT_EQ(saved(report, StintFields).toStdString(), edited.toStdString());
}

TEST_P(WholeRace, theLineChartBeginsEveryLapWithItsLeader)
{
    while (LineBlocks::ofSession().ReadLineCrossings()) {
    }
    const int line = TrackRecord.ControlLineIndex;
    const int laps = m_run.cars[size_t(m_run.order[0])].laps;
    for (int lap = 2; lap <= laps + 1; ++lap) {
        const auto first = std::ranges::min_element(m_run.cars, {}, [&](const feed::Car &car) {
            if (car.laps < lap - 1)
                return INT_MAX;
            const std::vector<int> &start = car.lapList[size_t(lap)].crossings;
            const int seen = std::max(start[0], start[size_t(m_run.track.pitControl())]);
            return seen < 0 ? INT_MAX : seen;
        });
        ASSERT_FALSE(lineCell(lap, line).isEmpty()) << lap;
        EXPECT_EQ(lineCell(lap, line).first().Number.text(), first->entry.number) << lap;
    }

    std::vector<const feed::Car *> finishers;
    for (const feed::Car &car : m_run.cars)
        if (car.lapList[size_t(car.laps)].elapsed >= m_run.cars[size_t(m_run.order[0])].elapsed())
            finishers.push_back(&car);
    std::ranges::sort(finishers, {}, &feed::Car::elapsed);
    QStringList order, shown;
    for (const feed::Car *car : finishers)
        order += car->entry.number;
    for (const TCrossingInfo &crossing : lineCell(laps + 1, line))
        shown += crossing.Number;
    EXPECT_EQ(shown.mid(0, order.size()), order);

    // Its crossings take their flags from the periods, as all others do.
    TCrossingInfo &crossing = LapLineCrossings[2].Lines[line].Crossings[0];
    const PooledText flag = std::exchange(crossing.TrackStatus, {});
    ApplyFlagPeriodsToCrossings();
    EXPECT_EQ(crossing.TrackStatus.text(), flag.text());
}

using AnyRace = WholeRace;

TEST_P(AnyRace, everyCommandWorksAlsoAfterTheSessionIsGone)
{
    QStringList failures;
    host().failed = [&](const QString &step, const QString &reason) { failures += step + reason; };
    std::tuple<TfrmPitStopAnalysis, TfrmDriverPerformance, TfrmStintReport, TfrmDriveTimesReport,
               TfrmPitLaneMonitor, TfrmPitWindows, TfrmTimeLineAudit, TfrmLineChart>
        windows;
    const auto clickAll = [&] {
        for (Form *window : std::vector(Form::all())) {
            for (MenuItem *item : window->menus.front()->root.items()) {
                window->show();
                user.files = {DataFolder + u"out.pdf"_qs};
                user.answers = {Answer::Yes};
                item->click();
                window->grab();
            }
        }
    };
    clickAll();
    ClearSession();
    for (Form *window : Form::all())
        window->onChange(Change::Cleared, -1);
    clickAll();
    EXPECT_EQ(failures.join(u'\n'), QString());
    EXPECT_EQ(std::get<TfrmPitStopAnalysis>(windows).WorkTable.rowCount(), 0);
    EXPECT_EQ(std::get<TfrmPitWindows>(windows).sgdPitStops.rowCount(), 1);
}

INSTANTIATE_TEST_SUITE_P(, WholeRace,
                         testing::Values(Race{"RMonitorOverMidnight", false, QTime(22, 50)},
                                         Race{"TimeGear", true, QTime(10, 0)},
                                         Race{"TimeGearOverMidnight", true, QTime(22, 50)}),
                         [](const auto &info) { return info.param.name; });
INSTANTIATE_TEST_SUITE_P(, AnyRace, testing::Values(Race{"RMonitor", false, QTime(10, 0)}));
