#include "FeedSource.h"
#include "FeedTest.h"
#include "ResultsWriters.h"

#include <map>

namespace {

using Fields = QByteArrayList;

constexpr int Change = 600; ///< second of the race at which something happens to the feed

/// A server that tells less than the simulated one, or something else.
struct LittleTold
{
    const char *name;
    QByteArrayList without = {}; ///< records
    void (*change)(Fields &fields, int second) = nullptr;
    bool isJoinedLate = false;
    QStringList late = {}; ///< columns that may be a lap behind then
};

/// Known only at the end of the lap.
const QStringList InPits{u"Status"_qs, u"Pits"_qs,       u"LPit"_qs,
                         u"LSP"_qs,    u"GapOnTrack"_qs, u"LSP_LAST"_qs};

/// After a late join they cover only the laps since then.
const QStringList SinceThen{u"Optimal"_qs, u"NTFLap"_qs};

void PrintTo(const LittleTold &feed, std::ostream *out)
{
    *out << feed.name;
}

void withoutClass(Fields &fields, int)
{
    if (fields[0] == "$E")
        fields[9].clear();
}

void withoutTransponder(Fields &fields, int)
{
    if (fields[0] == "$E")
        fields[5] = "0";
}

void withOtherTransponders(Fields &fields, int second)
{
    const int field = fields[0] == "$C" ? 6 : fields[0] == "$L" || fields[0] == "$S" ? 5 : 0;
    if (field > 0 && second > Change)
        fields[field].prepend('7');
}

/// Only one of its names tells that the section counts in the lap.
void withOtherSections(Fields &fields, int)
{
    const auto rename = [](QByteArray &name) {
        if (name.startsWith('S') && name != "S01")
            name[0] = 'A';
    };
    if (fields[0] == "$S")
        rename(fields[6]);
    for (int field = 8; fields[0] == "$T" && field < fields.size(); field += 4)
        rename(fields[field]);
}

/// The timing server is started again: its clock begins anew.
void withClockSetBack(Fields &fields, int second)
{
    constexpr int Units = 10'000 * Change;
    const int field = fields[0] == "$H" ? 6 : fields[0] == "$C" || fields[0] == "$L" ? 8 : 0;
    if (field == 0 || second <= Change)
        return;
    const int elapsed = fields[field].toInt(nullptr, 16);
    if (elapsed > Units)
        fields[field] = QByteArray::number(elapsed - Units, 16).toUpper();
}

/// Laps are told as they end.
void withoutStandings(Fields &fields, int second)
{
    if (fields[0] == "$C" && second <= Change)
        fields.clear();
}

/// What the results show of every car on the way: "P of 12 at 900".
using Figures = std::map<QString, QString>;

} // namespace

class LittleToldTest : public FeedTest, public testing::WithParamInterface<LittleTold>
{
protected:
    Figures follow(const LittleTold &told)
    {
        TearDown();
        SetUp();
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 15), QTime(11, 0))));
        feed::FeedSource source({.runs = {feed::RunKind::Race},
                                 .lines = 12,
                                 .cars = 12,
                                 .cautions = 1,
                                 .redFlags = 0,
                                 .without = told.without},
                                feed::makeEncoder(true));
        const auto second = [&source] {
            return source.simulation().run().elapsed(source.clock()) / 1000;
        };
        if (told.isJoinedLate) {
            while (second() < Change)
                source.next();
            take(source.state(), told, second());
        }
        Figures figures;
        for (int next = Change + 300; next < 1700;) {
            take(source.next(), told, second());
            if (second() < next)
                continue;
            m_pass.run(60000);
            addFigures(figures, next);
            next += 100;
        }
        EXPECT_EQ(m_timegear.errorcount, 0);
        return figures;
    }
    static void take(const QByteArray &records, const LittleTold &told, int second)
    {
        for (const QByteArray &line : records.split('\n')) {
            Fields fields = line.trimmed().split('\xA6');
            if (told.change)
                told.change(fields, second);
            InputBuffer.append(fields.join('\xA6') + "\r\n");
        }
    }
    static void addFigures(Figures &figures, int second)
    {
        const ResultsOptions options;
        const ResultsContext context{SessionRecord, options};
        for (const TCompetitorInfo &car : CompetitorList)
            for (
                const QString &title :
                u"P,PIC,Nr,Name,CLASS,Laps,LapTime,FastTime,Gap,Diff,Status,Led,Pits,LPit,LSP,"
                "LSP_MAX,LSP_MAXG,LSP_LAST,Line,GapOnTrack,Tow FL,NTFLap,Optimal,STINT,TSP,LastSpeed,BestSpeed"_qs
                    .split(u','))
                figures[u"%1 of %2 at %3"_qs.arg(title, car.Number).arg(second)] =
                    resultsColumn(title).field->write(car, context).text;
    }
};

INSTANTIATE_TEST_SUITE_P(
    , LittleToldTest,
    testing::Values(
        LittleTold{"noEntries", {"E"}, nullptr, false, {u"Name"_qs}},
        LittleTold{"noClass", {}, withoutClass},
        LittleTold{"noTransponders", {}, withoutTransponder},
        LittleTold{"otherTransponders", {}, withOtherTransponders},
        LittleTold{"otherSections", {}, withOtherSections},
        LittleTold{"joinedLate", {}, nullptr, true, SinceThen},
        // Of a car that had stopped by then nothing is known.
        LittleTold{"joinedLateWithoutStandings",
                   {},
                   withoutStandings,
                   true,
                   SinceThen + InPits
                       + QStringList{u"Laps"_qs, u"LPit"_qs, u"Gap"_qs, u"Diff"_qs, u"LSP_MAX"_qs}},
        // A retired car shows the clock, and the stints go by the new one.
        LittleTold{"clockSetBack",
                   {},
                   withClockSetBack,
                   false,
                   {u"TSP"_qs, u"LSP_MAX"_qs, u"LSP_MAXG"_qs, u"LSP_LAST"_qs}},
        LittleTold{"noCrossings", {"L"}, nullptr, false, InPits},
        LittleTold{"noTrack", {"T"}, nullptr, false, InPits},
        LittleTold{
            "onlyLaps", {"L", "S"}, nullptr, false, InPits + QStringList{u"STINT"_qs, u"TSP"_qs}},
        LittleTold{"noSections", {"S"}}, LittleTold{"noFlags", {"F"}}),
    [](const auto &feed) { return std::string(feed.param.name); });

TEST_P(LittleToldTest, theResultsShowTheSameOrNothing)
{
    const Figures full = follow({"everything"});
    const Figures little = follow(GetParam());
    int same = 0;
    QStringList others;
    for (const auto &[figure, text] : little) {
        const auto known = full.find(figure);
        const bool isSame = known != full.end() && known->second == text;
        same += isSame;
        if (!isSame && !text.isEmpty() && text != u"N/A"
            && !GetParam().late.contains(figure.section(u' ', 0, 0)))
            others += figure + u": "_qs + text;
    }
    EXPECT_EQ(little.size(), full.size());
    EXPECT_GT(same, full.size() / 2);
    EXPECT_EQ(others.size(), 0) << others.mid(0, 20).join(u'\n').toStdString();
}
