#include "FeedSource.h"
#include "ProgramTest.h"

class OldSnapshotTest : public ProgramTest, public testing::WithParamInterface<bool>
{
protected:
    ScriptedDialogs m_dialogs;
};
INSTANTIATE_TEST_SUITE_P(, OldSnapshotTest, testing::Bool());

TEST_P(OldSnapshotTest, aSnapshotWithoutTheLatestCrossingsLeavesThemInTheFileOfTheRun)
{
    program().RMonDecoder.CreateFilters();
    program().TimeGearDecoder.CreateFilters();
    feed::EventOptions options;
    options.runs = {feed::RunKind::Race};
    options.cars = 8;
    feed::FeedSource feed(options, feed::makeEncoder(GetParam()));
    const auto laps = [] {
        qint64 laps = 0;
        for (const TCompetitorInfo &car : std::as_const(CompetitorList))
            laps += car.Laps;
        return laps;
    };
    const auto follow = [&] {
        InputBuffer.append(feed.next());
        decodeInput();
    };
    while (laps() < 40)
        follow();
    const QString file = DataFolder + u"saved.bin"_qs;
    int known = 0;
    for (int missed = 0; missed < 8;) { // until so many crossings follow without a lap
        m_dialogs.files = {file};
        program().window.menu.mnuSaveStream.click();
        program().session.finishSaving();
        ASSERT_TRUE(program().session.savedOutcome());
        const qint64 saved = laps();
        const int before = LineCrossingLogTable.count();
        for (missed = 0; missed < 8 && laps() == saved; missed = known - before) {
            follow();
            known = LineCrossingLogTable.count();
        }
        missed = laps() == saved ? missed : 0;
    }
    m_dialogs.files = {file};
    program().window.menu.mnuLoadStream.click();
    ASSERT_TRUE(waitFor([this] { return isAnnounced(u"Session Loaded"_qs); }));
    program().live.comeBack();
    EXPECT_EQ(LineCrossingLogTable.count(), known);
}
