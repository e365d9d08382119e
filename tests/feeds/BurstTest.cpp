#include "FeedSource.h"
#include "FeedTest.h"
#include "RMonitorEncoder.h"
#include "TimeGearEncoder.h"

template <class Encoder>
std::unique_ptr<feed::Encoder> encoder()
{
    return std::make_unique<Encoder>();
}
using Format = std::unique_ptr<feed::Encoder> (*)();

class Burst : public FeedTest, public testing::WithParamInterface<std::tuple<Format, feed::RunKind>>
{
protected:
    /// The first lines of a run.
    static QByteArrayList lines(Format format, feed::RunKind kind, int count)
    {
        feed::EventOptions options;
        options.runs = {kind};
        options.cars = 8;
        options.lines = 9;
        options.minutes = 5;
        feed::FeedSource source(options, format());
        QByteArrayList lines;
        while (lines.size() < count)
            for (const QByteArray &line : source.next().split('\n'))
                if (!line.isEmpty())
                    lines += line + '\n';
        return lines.first(count);
    }
    /// Every row of every table, without the time at which it was written.
    static QStringList tables()
    {
        QStringList all;
        for (Table *table :
             {&CompetitorsTable, &SessionTable, &SessionLogTable, &SessionInfoTable,
              &SectionLogTable, &LineCrossingLogTable, &StintsTable, &FlagTimesTable})
            for (Query row = table->select(u"ORDER BY IDX"_qs); row.next();) {
                QStringList cells(QString::fromUtf8(table->schema().name));
                for (int column = 0; column < row.columnCount(); ++column)
                    cells += row.columnName(column) + u'=' + row.text(column);
                all += cells.join(u' ');
            }
        return all;
    }
};

INSTANTIATE_TEST_SUITE_P(Runs, Burst,
                         testing::Combine(testing::Values(encoder<feed::RMonitorEncoder>,
                                                          encoder<feed::TimeGearEncoder>),
                                          testing::Values(feed::RunKind::Practice,
                                                          feed::RunKind::Qualifying,
                                                          feed::RunKind::Race)));

TEST_P(Burst, givesTheSameTablesAsSingleLines)
{
    setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 14), QTime(11, 0))));
    const auto [format, kind] = GetParam();
    const QByteArrayList feed = lines(format, kind, 1000);
    const auto stored = [&feed](int linesPerBurst) {
        ResetModel();
        DatabaseFolder = LogFolder = DataFolder;
        OpenSessionDatabase(u"feed.abs"_qs, true);
        TRMON rmonitor;
        TTimeGear timegear;
        rmonitor.CreateFilters();
        timegear.CreateFilters();
        InputPass pass(rmonitor, timegear);
        for (int first = 0; first < feed.size(); first += linesPerBurst) {
            InputBuffer.append(feed.mid(first, linesPerBurst).join());
            pass.run(60000);
        }
        EXPECT_EQ(rmonitor.incount + timegear.incount, 1000);
        EXPECT_EQ(rmonitor.errorcount + timegear.errorcount, 0);
        return tables();
    };
    const QStringList once = stored(1000);
    const QStringList single = stored(1);
    ASSERT_EQ(once.size(), single.size());
    for (int row = 0; row < once.size(); ++row)
        EXPECT_EQ(once[row], single[row]);
}
