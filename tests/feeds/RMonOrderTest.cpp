#include "FeedSource.h"
#include "FeedTest.h"

/// Timing servers send the records of a crossing one way or another. On the oval the last section
/// is a short one.
class RMonOrder : public FeedTest, public testing::WithParamInterface<feed::RunKind>
{
protected:
    static QByteArray sorted(const QByteArray &records, const QByteArray &order)
    {
        QByteArrayList lines = records.split('\n');
        std::stable_sort(lines.begin(), lines.end(), [&](const QByteArray &a, const QByteArray &b) {
            return !b.isEmpty() && (a.isEmpty() || order.indexOf(a[1]) < order.indexOf(b[1]));
        });
        return lines.join('\n') + '\n';
    }

    QStringList tablesOf(const QByteArray &order)
    {
        feed({"$B,1,\"Test\""}); // ends the run before
        feed::FeedSource source(
            {.runs = {GetParam()}, .oval = true, .lines = 9, .cars = 8, .minutes = 8});
        while (!source.isOver()) {
            const QByteArray records = source.next();
            InputBuffer.append(records.startsWith("$L") ? sorted(records, order) : records);
            m_pass.run(60000);
        }
        return {rows(u"SELECT Number, Laps, ElapsedTime, TOD, LapTime, LapStatus, Driver "
                     "FROM SessionLog WHERE Laps > 0 ORDER BY Number, Laps"_qs),
                rows(u"SELECT Number, Lap, TimeLine, ElapsedTime, GapOnTrack, PriorCar "
                     "FROM LineCrossingLog ORDER BY Number, ElapsedTime, TOD"_qs)};
    }
};

INSTANTIATE_TEST_SUITE_P(, RMonOrder,
                         testing::Values(feed::RunKind::Practice, feed::RunKind::Qualifying,
                                         feed::RunKind::Race));

TEST_P(RMonOrder, doesNotMatter)
{
    setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 14), QTime(11, 0))));
    const QStringList expected = tablesOf("LFJGDHQ");
    EXPECT_GT(expected[0].size(), 1000);
    for (const QByteArray order : {"FJLGDHQ", "FJGDHQL", "LFDJGHQ", "LFGJDHQ"}) {
        const QStringList found = tablesOf(order);
        for (int table = 0; table < found.size(); ++table) {
            const QStringList rows = found[table].split(u", "_qs);
            const QStringList wanted = expected[table].split(u", "_qs);
            ASSERT_EQ(rows.size(), wanted.size()) << order.toStdString();
            for (int row = 0; row < rows.size(); ++row)
                ASSERT_EQ(rows[row], wanted[row]) << order.toStdString();
        }
    }
}
