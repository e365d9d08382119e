#include "FeedSource.h"
#include "FeedTest.h"
#include "Snapshot.h"

#include <QBuffer>

/// A log of a run, decoded from an empty session on.
class Log : public FeedTest, public testing::WithParamInterface<std::tuple<feed::RunKind, bool>>
{
protected:
    /// The first lines of a run, or all.
    static QByteArrayList lines(int count = 100'000)
    {
        const auto [kind, isTimeGear] = GetParam();
        feed::EventOptions options;
        options.runs = {kind};
        options.cars = 8;
        options.lines = 9;
        options.minutes = 5;
        feed::FeedSource source(options, feed::makeEncoder(isTimeGear));
        QByteArrayList lines;
        while (lines.size() < count && !source.isOver())
            for (const QByteArray &line : source.next().split('\n'))
                if (!line.isEmpty())
                    lines += line + '\n';
        return lines.mid(0, count);
    }

    struct Result
    {
        QStringList rows; ///< of every table, without the time at which they were written
        QByteArray session;
        int lines = 0;
        int errors = 0;
    };
    static Result decode(const QByteArrayList &log, int linesPerBurst)
    {
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 14), QTime(11, 0))));
        reset();
        OpenSessionDatabase(u"feed.abs"_qs, true);
        TTimeGear timegear;
        timegear.CreateFilters();
        TRMON rmonitor;
        rmonitor.CreateFilters();
        InputPass pass(rmonitor, timegear);
        for (int first = 0; first < log.size(); first += linesPerBurst) {
            InputBuffer.append(log.mid(first, linesPerBurst).join());
            pass.run(60000);
        }
        return {tables(), session(), rmonitor.incount + timegear.incount,
                rmonitor.errorcount + timegear.errorcount};
    }
    static QByteArray session()
    {
        for (TCompetitorInfo &car : CompetitorList)
            car.Location.LineDistance = 0; // an estimate of the moment when it was asked for
        QBuffer snapshot;
        snapshot.open(QIODevice::ReadWrite);
        EXPECT_TRUE(SaveSessionSnapshot(snapshot));
        return snapshot.data();
    }
    static void expectSame(const QStringList &rows, const QStringList &expected)
    {
        for (int row = 0; row < std::min(rows.size(), expected.size()); ++row)
            ASSERT_EQ(rows[row], expected[row]);
        EXPECT_EQ(rows.size(), expected.size());
    }
};

INSTANTIATE_TEST_SUITE_P(Runs, Log,
                         testing::Combine(testing::Values(feed::RunKind::Practice,
                                                          feed::RunKind::Qualifying,
                                                          feed::RunKind::Race),
                                          testing::Bool()));

TEST_P(Log, givesTheSameSessionInOneBurstAndLineByLine)
{
    const QByteArrayList log = lines();
    const Result once = decode(log, int(log.size()));
    EXPECT_EQ(once.lines, log.size());
    EXPECT_EQ(once.errors, 0);
    const Result lineByLine = decode(log, 1);
    expectSame(lineByLine.rows, once.rows);
    EXPECT_TRUE(lineByLine.session == once.session);
}

namespace {

/// What is left of a record after the separators in its first half.
QByteArray cut(const QByteArray &line, char separator)
{
    return line.left(line.lastIndexOf(separator, line.size() / 2)) + "\r\n";
}

QByteArray withOtherSeparators(const QByteArray &line, char separator)
{
    return QByteArray(line).replace(separator, ';');
}

/// With more in every number than it can hold. Those that are names stay, and so do crossings of
/// RMonitor, which have no other.
QByteArray withAbsurdNumbers(const QByteArray &line, char separator)
{
    if (line.startsWith("$L,"))
        return line;
    QByteArrayList fields = line.trimmed().split(separator);
    const bool isTimeGear = separator != ',';
    for (int field = isTimeGear ? 7 : 1; field < fields.size(); ++field) {
        bool isNumber = false;
        fields[field].toLongLong(&isNumber, 16);
        if (isNumber)
            fields[field] = "99999999999999999999";
    }
    return fields.join(separator) + "\r\n";
}

} // namespace

TEST_P(Log, givesTheSameTablesWithDamagedLinesInIt)
{
    const char separator = std::get<1>(GetParam()) ? '\xA6' : ',';
    const QByteArrayList clean = lines(2000);
    const Result expected = decode(clean, 100);
    for (const auto damage : {cut, withOtherSeparators, withAbsurdNumbers}) {
        QByteArrayList damaged;
        for (const QByteArray &line : clean) {
            if (const QByteArray other = damage(line, separator);
                damaged.size() % 5 == 3 && other != line)
                damaged += other;
            damaged += line;
        }
        damaged.insert(700, QByteArray(2 * LineBuffer::LongestLine, '$') + '\n');
        SCOPED_TRACE(damage(clean[5], separator).toStdString());
        expectSame(decode(damaged, 100).rows, expected.rows);
    }
}
