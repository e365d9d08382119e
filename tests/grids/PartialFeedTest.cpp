#include "PartialFeed.h"

#include "FeedTest.h"
#include "ResultsWriters.h"

#include <map>

namespace {

struct Texts
{
    std::map<std::pair<QString, QString>, QString> cells; ///< by column and car
    QStringList laps;
    QStringList gaps; ///< to the car before at the control line, and when that passed it
    QStringList stoppers; ///< who passed it in the pit lane, and when
};

class PartialFeedTest : public FeedTest, public testing::WithParamInterface<PartialFeed>
{
protected:
    Texts shownAfter(const PartialFeed &feed, int minute)
    {
        TearDown();
        SetUp();
        m_rmonitor.followFeed();
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 14), QTime(11, 0))));
        InputBuffer.append(feed.until(minute));
        while (!m_pass.run(1000)) {
        }
        Texts texts;
        const ResultsContext context{SessionRecord, {}};
        for (const auto fields :
             {identityFields(), pitStopFields(), speedFields(), entryFields(), sectionFields()})
            for (const ResultsField &field : fields)
                if (const QString code = QString::fromUtf16(field.code); !code.contains(u'<'))
                    for (const TCompetitorInfo &car : CompetitorList)
                        texts.cells[{code, car.Number}] = field.write(car, context).text;
        const auto lapRows = [](const QString &columns, const QString &condition) {
            return rows(u"SELECT %1 FROM SessionLog WHERE Laps > 0 AND %2"_qs.arg(columns,
                                                                                  condition))
                .split(u", "_qs, Qt::SkipEmptyParts);
        };
        texts.laps = lapRows(u"Number, Laps, LapTime, ElapsedTime"_qs, u"LapTime > 0"_qs);
        texts.gaps = lapRows(u"Number, ElapsedTime, PriorCar, ElapsedTime - GapOnTrack"_qs,
                             u"LapStatus = 'T' AND GapOnTrack > 0"_qs);
        texts.stoppers = lapRows(u"Number, ElapsedTime"_qs, u"LapStatus = 'P'"_qs);
        return texts;
    }
};

/// What hangs on the last time line that a car was at, or on who else is in the pits, and
/// projections.
bool followsLines(const QString &column)
{
    static const QStringList columns = u"GapOnTrack|GapToNext|Line|LastLine|Sec|Section|"
                                       "CurrentSection|SecSpd|SectionSpeed|TopSpeed|Optimal|"
                                       "BRollLap|Proj.|P+|LP+|PIC+|LTR|L2G|MaxL|"
                                       "RollAvg|TMPG|LLR"_qs.split(u'|');
    return columns.contains(column);
}

bool isNothing(const QString &text)
{
    return text.isEmpty() || text == u"N/A" || text == u"-" || text.contains(u"-.--");
}

} // namespace

INSTANTIATE_TEST_SUITE_P(, PartialFeedTest, testing::ValuesIn(PartialFeeds),
                         [](const auto &feed) { return testing::PrintToString(feed.param); });

TEST_P(PartialFeedTest, showsWhatTheWholeFeedDoesOrNothing)
{
    for (const int minute : {1, 4, 13, 21, 31}) {
        if (minute < GetParam().joined)
            continue;
        Texts whole = shownAfter({"whole"}, minute);
        const Texts partial = shownAfter(GetParam(), minute);
        for (const auto &[key, text] : partial.cells) {
            const auto &[column, car] = key;
            // Nobody tells that it is in the pits.
            const bool isOut = whole.cells[{u"Status"_qs, car}] == u"Active";
            // The best lap without a tow is the best one since joining.
            const bool isSinceThen = GetParam().joined > 0 && column.startsWith(u"NT");
            if (isOut && !isNothing(text) && !followsLines(column) && !isSinceThen) {
                EXPECT_EQ(text, whole.cells[key])
                    << minute << " " << column.toStdString() << " " << car.toStdString();
            }
        }
        for (const QString &lap : partial.laps)
            EXPECT_TRUE(whole.laps.contains(lap)) << minute << " " << lap.toStdString();
        // Neither does anybody tell that it passed the line there.
        const auto isStopper = [&whole](const QString &passing) {
            return whole.stoppers.contains(passing);
        };
        for (const QString &gap : partial.gaps)
            if (!isStopper(gap.section(u'|', 0, 1)) && !isStopper(gap.section(u'|', 2))) {
                EXPECT_TRUE(whole.gaps.contains(gap)) << minute << " " << gap.toStdString();
            }
    }
}
