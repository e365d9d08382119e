/*
 * Checks the rows that compare the team car with the fastest laps, first as computed by BestSplits
 * and then as shown in BestSplitsGrid. The fixture fills the global session with two cars, and the
 * tests change these globals directly before they build a BestSplits or refresh the grids.
 * Replayed moments are global as well, so a test that shows one returns to the live session
 * afterwards.
 */
#include "BestSplitsGrid.h"
#include "Derived.h"
#include "Form.h"
#include "LapStatistics.h"
#include "LiveSections.h"
#include "LiveTrack.h"
#include "ReplayedView.h"
#include "ScriptedDialogs.h"
#include "StringGrid.h"

#include <functional>

namespace {

/// The team car 2 is in its third lap, behind the sections S1 and S2.
class BestSplitsTest : public LiveTrack
{
protected:
    BestSplitsTest()
    {
        TCompetitorInfo &p1 = addRunner(u"1"_qs);
        p1.BestLapTime = 121'000;
        // The five sections add up to the best lap of 121.000.
        p1.BestLap = p1.OptimalLap = lapOf({29'600, 29'500, 2'000, 29'900, 30'000}, 0);
        addRunner(u"2"_qs).BestLap.Driver = u"Ann Lee"_qs;
        TeamCarList = u"2"_qs;
        // Counts from 0, so this is car 2, the second one added.
        TeamCarIndex = 1;
        SessionOptimalLap.SectionTimes[0].Section = u"7"_qs;
        SessionOptimalLap.SectionTimes[0].Lap = 12;
    }
};

} // namespace

TEST_F(BestSplitsTest, compareTheTeamCarWithTheBest)
{
    using enum BestSplits::Row;
    const auto nothing = [](SplitsOptions &) {};
    const auto vsSession = [](SplitsOptions &options) { options.vsSessionOptimal = true; };
    const auto withShare = [](SplitsOptions &options) { options.withLossShare = true; };
    const auto ownTimes = [](SplitsOptions &options) { options.asDifferences = false; };
    // The expected texts follow from a few times. In S1 the team car's 30.000 is 0.400 behind car
    // 1's 29.600. Its live 29.900 is 0.100 ahead of its own time, but 0.300 behind car 1's. The
    // projected 121.950 is 0.950 more than 121.000. The gap is 105% of 121.000, which is 127.050,
    // or 129.470 at 107%.
    const struct
    {
        std::function<void(SplitsOptions &)> change;
        QString title;
        BestSplits::Row row;
        QString text;
    } cases[] = {
        {nothing, u"Name"_qs, Optimal, u"1"_qs},
        {vsSession, u"Name"_qs, Optimal, u"OPTIMAL LAP"_qs},
        {nothing, u"Name"_qs, TeamBest, u"Ann Lee"_qs},
        {nothing, u"Name"_qs, Live, u"2"_qs},
        {nothing, u"S1"_qs, Optimal, u"29.600"_qs},
        {vsSession, u"S1"_qs, Optimal, u"29.500"_qs},
        {vsSession, u"DS1"_qs, Optimal, u"#7 - L12"_qs},
        {nothing, u"S1"_qs, TeamOptimal, u"0.400"_qs},
        {ownTimes, u"S1"_qs, TeamOptimal, u"30.000"_qs},
        {nothing, u"S1"_qs, OptimalRank, u"2"_qs},
        {withShare, u"S1"_qs, OptimalRank, u"2 (40%)"_qs},
        {nothing, u"S3"_qs, Best, u"29.900"_qs},
        {nothing, u"S3"_qs, TeamBest, QString()}, // not there yet
        {nothing, u"S3"_qs, BestRank, QString()},
        {nothing, u"S1"_qs, Live, u"-0.100"_qs},
        {[](auto &options) { options.reference = LiveOptions::P1Lap; }, u"S1"_qs, Live,
         u"0.300"_qs},
        {nothing, u"S1*"_qs, Optimal, u"121.622"_qs},
        {nothing, u"Proj."_qs, Live, u"121.950"_qs},
        {nothing, u"± P1"_qs, Live, u"0.950"_qs},
        {[](auto &options) { options.fltAsPercentage = true; }, u"± FLT"_qs, Live, u"-0.04%"_qs},
        {nothing, u"Gap"_qs, Title, u"105%"_qs},
        {nothing, u"Gap"_qs, Best, u"127.050"_qs},
        {nothing, u"Gap"_qs, TeamBest, u"6.050"_qs},
        {[](auto &) { DiffThreshold = 1.07; }, u"Gap"_qs, Best, u"129.470"_qs},
    };
    for (const auto &test : cases) {
        SplitsOptions options;
        // A global that the last case changes, so it is set again for every case.
        DiffThreshold = 1.05;
        test.change(options);
        const BestSplits splits(options, {});
        EXPECT_EQ(splits.column(LiveColumn::of(test.title))[test.row].text, test.text)
            << qPrintable(test.title) << " in row " << test.row;
    }
}

TEST_F(BestSplitsTest, theReplayKnowsNothingOfWhatIsToCome)
{
    TCompetitorInfo &car = CompetitorList[1];
    // Lap 2 lasts from 816.000 to 938.000, which is the best lap of 122.000.
    car.LapList[1].ElapsedTime = 816'000;
    car.LapList[2].ElapsedTime = 938'000;
    const struct
    {
        qint64 time;
        // At 970 the first section of lap 3 is done, as 938 + 29.9 is 967.9. At 950 it isn't, so
        // lap 2's time is still shown and there is no live difference. At 930 lap 2 itself is
        // unfinished, and the best lap is still 126.100.
        QString firstSection, live, best;
    } cases[] = {{970'000, u"29.900"_qs, u"-0.100"_qs, u"122.000"_qs},
                 {950'000, u"30.000"_qs, QString(), u"122.000"_qs},
                 {930'000, u"30.000"_qs, u"-1.000"_qs, u"126.100"_qs}};
    for (const auto &expected : cases) {
        ShowReplayedMoment(expected.time);
        const TCompetitorInfo &then = DisplayCompetitors()[1];
        EXPECT_EQ(text(u"S1"_qs, then), expected.firstSection) << expected.time;
        EXPECT_EQ(text(u"FTwoOT"_qs, then), expected.best) << expected.time;
        EXPECT_EQ(BestSplits({}, {}).column(LiveColumn::of(u"S1"_qs))[BestSplits::Live].text,
                  expected.live)
            << expected.time;
    }
    ShowLiveSession();
}

TEST_F(BestSplitsTest, inARaceTheFastestOfTheClassNeedNotLeadIt)
{
    SessionRecord.RunType = u"R"_qs;
    addRunner(u"3"_qs).BestLapTime = 120'000;
    for (TCompetitorInfo &car : CompetitorList)
        car.OverallBestTime = car.BestLapTime;
    // Entry 0 is a placeholder. The new car, at index 2, comes third although its 120.000 is the
    // fastest lap.
    LiveOrder = {{}, {0, 2}, {1, 2}, {2, 2}};
    // The lap times were written directly, so what is derived from them has to be marked as
    // outdated.
    MarkChanged(Derived::BestTimes);
    CompareWithClassLeader = true;
    const SplitsOptions options;
    const BestSplits splits(options, {});
    EXPECT_EQ(splits.column(LiveColumn::of(u"Nr"_qs))[BestSplits::Best].text, u"3"_qs);
}

TEST_F(BestSplitsTest, standAboveTheLiveSections)
{
    ScriptedDialogs dialogs;
    Form form(u"frmMain"_qs);
    LiveSections live(form);
    BestSplitsGrid splits(form, live);
    for (TStringGrid *grid : {live.sgdLiveSections, splits.sgdFastestSplits})
        grid->setParent(&form);
    form.resize(1200, 400);
    form.setVisible(true);
    live.mnuResetLiveSectionColumns.click();
    live.RefreshLiveSections();

    const TStringGrid &grid = *splits.sgdFastestSplits;
    // Names the visible rows by their numbers; a hidden row has height 0. The refresh comes first,
    // as the grid's rows are brought up to date with it.
    const auto rows = [&] {
        live.RefreshLiveSections();
        QString shown;
        for (int row = 1; row < grid.rowCount(); ++row)
            shown += grid.rowHeight(row) > 0 ? QString::number(row) : QString();
        return shown;
    };
    EXPECT_EQ(rows(), u"1234567"_qs);
    const int height = grid.height();
    splits.mnuHideDeltaRank.click();
    // Hides both rank rows, 3 and 6.
    EXPECT_EQ(rows(), u"12457"_qs);
    EXPECT_LT(grid.height(), height);
    splits.mnuHideLiveTeam.click();
    EXPECT_EQ(rows(), u"1245"_qs);
    TeamCarList.clear();
    // Without a team car its rows 2 and 5 go too, which leaves the two references.
    EXPECT_EQ(rows(), u"14"_qs);

    const int column = grid.columnTitled(u"S1"_qs);
    // The columns of both grids stand above each other, so their widths must agree, also without
    // borders.
    EXPECT_EQ(grid.columnWidth(column), live.sgdLiveSections->columnWidth(column));
    live.options.borders = false;
    live.RefreshLiveSections();
    EXPECT_EQ(grid.contentSize().width(), live.sgdLiveSections->contentSize().width());
    EXPECT_EQ(grid.text(column, BestSplits::Optimal), u"29.600"_qs);

    for (TCompetitorInfo &car : CompetitorList) {
        car.LapList[1].ElapsedTime = 816'000;
        car.LapList[2].ElapsedTime = 938'000;
    }
    ShowReplayedMoment(930'000);
    // Taken while the replay is shown, to see that the double click leaves it alone.
    const qint32 best = sectionTime(SessionOptimalLap, 0);
    splits.sgdFastestSplits->onDoubleClick(live.sgdLiveSections->columnTitled(u"Name"_qs), 1);
    EXPECT_EQ(sectionTime(SessionOptimalLap, 0), best) << "a later one is no best of that moment";
    ShowLiveSession();

    ShortestSectionTimes.resize(5);
    // The answer to the dialog, in seconds; it is stored as 29'800. The click on the title must
    // not change anything.
    dialogs.texts = {u"29.8"_qs};
    splits.sgdFastestSplits->onDoubleClick(column, 0);
    EXPECT_EQ(ShortestSectionTimes[0].SectionTime, 0) << "the title";
    splits.sgdFastestSplits->onDoubleClick(column, 1);
    EXPECT_EQ(ShortestSectionTimes[0].SectionTime, 29'800);
    // Car 1's 29.600 is below the new limit of 29.800, so its optimal lap can't keep it.
    EXPECT_EQ(CompetitorList[0].OptimalLap.SectionTimes[0].SectionTime, 30'000)
        << "what is shorter was an error";
}

TEST_F(BestSplitsTest, nameNobodyBeforeThereIsATime)
{
    // With no time for car 1 the row shows its heading in place of a name, and its other cells
    // stay empty.
    CompetitorList[0].BestLapTime = NoLapTime();
    const SplitsOptions options;
    const BestSplits splits(options, {});
    EXPECT_EQ(splits.column(LiveColumn::of(u"Name"_qs))[BestSplits::Best].text, u"BEST LAP"_qs);
    EXPECT_EQ(splits.column(LiveColumn::of(u"S1"_qs))[BestSplits::Best].text, u""_qs);
    EXPECT_EQ(splits.column(LiveColumn::of(u"Nr"_qs))[BestSplits::Optimal].text, u""_qs);
}
