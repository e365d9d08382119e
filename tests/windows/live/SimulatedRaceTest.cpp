#include "FeedSource.h"
#include "LapChartPopUp.h"
#include "LiveTest.h"
#include "ReplayedView.h"
#include "RunningOrder.h"
#include "TimeText.h"

#include <QRegularExpression>

// What the windows save, against what really happened

namespace {

class SimulatedRaceTest : public LiveTest, public testing::WithParamInterface<bool>
{
protected:
    void SetUp() override
    {
        LiveTest::SetUp();
        m_order.mnuHideInactive.setChecked(false);
        m_order.show();
        m_chart.show();
        for (TfrmTimeCard **card : {&m_held, &m_stored}) {
            *card = OpenTimeCard({});
            (*card)->CardCar = u"taken"_qs;
            (*card)->mnuLiveUpdate.setChecked(true);
        }
        m_stored->mnuIncludeInvalid.setChecked(true);
    }

    const feed::RunRecord &run() const { return m_source.simulation().run(); }
    int elapsed() const { return run().elapsed(m_source.clock()); }
    static bool isDone(const feed::Lap &lap, int until)
    {
        return lap.elapsed > 0 && lap.elapsed <= until;
    }

    /// The windows follow on the way, so that they grow as they do live.
    void goOnTo(int minutes)
    {
        for (int moment = 0; moment == 0 || elapsed() < minutes * 60'000; ++moment) {
            InputBuffer.append(m_source.next());
            if (moment % 50 == 0)
                follow();
        }
        follow();
    }
    void follow()
    {
        m_pass.run(60'000);
        announceChange(Change::Laps);
        m_order.refresh();
        m_chart.refresh();
    }

    void expectCard(TfrmTimeCard &card, int until)
    {
        const auto seconds = [](int time) {
            return time < 0 ? QString() : QString::number(time / 1000.0, 'g', 15);
        };
        const QList<QStringList> csv = savedCsv(card);
        QStringList fields{u"Car"_qs, u"Lap"_qs, u"ElapsedTime"_qs, u"LapTime"_qs, u"P"_qs};
        std::vector<feed::Section> sections = run().track.sections;
        std::erase_if(sections, [](const feed::Section &section) {
            return !QRegularExpression(u"^S\\d+$"_qs).match(section.name).hasMatch();
        });
        ASSERT_GT(sections.size(), 1);
        for (const feed::Section &section : sections)
            fields += section.name;

        QStringList saved, truth;
        for (const QStringList &row : csv.mid(1)) {
            QStringList values;
            for (const QString &field : fields)
                values += row.value(csv[0].indexOf(field));
            if (values[1].toInt() > 1) // the first begins on the grid
                saved += values.join(u' ');
        }
        for (const feed::Car &each : run().cars)
            for (int number = 2; number <= each.laps; ++number) {
                const feed::Lap &lap = each.lapList[size_t(number)];
                QStringList values{each.entry.number, QString::number(number), seconds(lap.elapsed),
                                   seconds(lap.time), QString::number(lap.position)};
                for (const feed::Section &section : sections)
                    values += seconds(run().sectionTime(each, number, section));
                if (isDone(lap, until))
                    truth += values.join(u' ');
            }
        saved.sort();
        truth.sort();
        EXPECT_EQ(saved.join(u'\n').toStdString(), truth.join(u'\n').toStdString());
    }

    void expectChart(int until)
    {
        const QList<QStringList> csv = savedCsv(m_chart);
        QStringList saved, truth;
        for (const QStringList &row : csv.mid(1))
            for (int column = 2; column < row.size(); ++column) {
                if (!row[column].isEmpty())
                    saved += u"%1 %2 %3"_qs.arg(
                        csv[0][column], row[0],
                        QString(row[column]).remove(QRegularExpression(u"[KP-]"_qs)));
            }
        for (const feed::Car &each : run().cars)
            for (int number = 1; number <= each.laps; ++number) {
                const feed::Lap &lap = each.lapList[size_t(number)];
                if (isDone(lap, until))
                    truth += u"%1 %2 %3%4"_qs.arg(number)
                                 .arg(lap.position)
                                 .arg(each.entry.number,
                                      lap.flag == feed::Flag::Yellow ? u"Y"_qs : QString());
            }
        saved.sort();
        truth.sort();
        EXPECT_EQ(saved.join(u'\n').toStdString(), truth.join(u'\n').toStdString());
    }

    /// Every car at the line that it crossed last, and none behind a car that it is ahead of.
    void expectOrder(int until)
    {
        const QList<QStringList> csv = savedCsv(m_order);
        ASSERT_EQ(csv.size(), qsizetype(run().cars.size()) + 1);
        const auto value = [&csv](int row, const QString &title) {
            return QString(csv[row][csv[0].indexOf(title)])
                .remove(QRegularExpression(u"^[GYP*]+"_qs));
        };
        int wraps = 0; // round the lap
        std::pair<double, int> ahead;
        for (int row = 1; row < csv.size(); ++row) {
            const auto each = std::ranges::find(run().cars, value(row, u"Nr"_qs),
                                                [](const feed::Car &c) { return c.entry.number; });
            ASSERT_NE(each, run().cars.end());
            std::pair<int, size_t> last;
            for (const feed::Lap &lap : each->lapList)
                for (size_t line = 0; line < lap.crossings.size(); ++line) {
                    if (lap.crossings[line] <= until)
                        last = std::max(last, {lap.crossings[line], line});
                }
            EXPECT_EQ(value(row, u"Elapsed"_qs), FormatSeconds(last.first / 1000.0, true, 3));
            if (csv[row][csv[0].indexOf(u"Nr"_qs)].startsWith(u'P'))
                continue;
            const std::pair<double, int> place(-run().track.lines[last.second].distance,
                                               last.first);
            wraps += row > 1 && place < ahead;
            ahead = place;
        }
        EXPECT_LE(wraps, 1);
    }

    void expectTruth(int until)
    {
        SCOPED_TRACE(until);
        expectCard(*m_held, until);
        expectCard(*m_stored, until);
        expectChart(until);
        expectOrder(until);
    }

    feed::FeedSource m_source{{.runs = {feed::RunKind::Race},
                               .lines = 12,
                               .cars = 8,
                               .minutes = 70,
                               .cautions = 1,
                               .redFlags = 0},
                              feed::makeEncoder(GetParam())};
    TfrmRunningOrder m_order;
    TfrmLapChart m_chart;
    TfrmTimeCard *m_held = nullptr, *m_stored = nullptr;
};

TEST_P(SimulatedRaceTest, TheWindowsSaveWhatHappenedLiveAndInThePast)
{
    for (const int minutes : {10, 60}) {
        goOnTo(minutes);
        expectTruth(elapsed());
    }
    for (const int minutes : {30, 50, 20}) {
        ShowReplayedMoment(qint64(minutes) * 60'000 * SessionRecord.TimeUnitFactor);
        follow();
        expectTruth(minutes * 60'000);
    }
    ShowLiveSession();
    goOnTo(65);
    expectTruth(elapsed());
}

INSTANTIATE_TEST_SUITE_P(, SimulatedRaceTest, testing::Bool(),
                         [](const auto &info) { return info.param ? "TimeGear" : "RMonitor"; });

} // namespace
