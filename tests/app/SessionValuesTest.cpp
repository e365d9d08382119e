/*
 * Runs the whole program on feed input and checks the values that it keeps apart from its windows:
 * competitors, stored rows, line crossings and positions on the map. Input goes into InputBuffer
 * and takes effect with decodeInput; what moves with the clock needs UpdateDisplays after
 * setClockForTests.
 */
#include "Cars.h"
#include "FeedSource.h"
#include "LineBlocks.h"
#include "ProgramTest.h"
#include "SectionTimes.h"
#include "StringGrid.h"
#include "Vocabulary.h"

using SessionValuesTest = ProgramTest;

TEST_F(SessionValuesTest, areThereWithNoWindowOpen)
{
    feed::FeedSource race({.runs = {feed::RunKind::Race}, .cars = 8, .minutes = 60});
    program();
    while (race.simulation().run().elapsed(race.clock()) < 10 * 60'000)
        InputBuffer.append(race.next());
    decodeInput();

    const TCompetitorInfo &leader = CompetitorList[LiveOrder[1].Index];
    EXPECT_GT(leader.PlannedPitLap, leader.Laps);
    Query stored = SessionTable.select(u"WHERE Number = ?"_qs, {leader.Number});
    ASSERT_TRUE(stored.next());
    EXPECT_EQ(stored.integer("GreenFlagStops"), leader.PlannedPitLap);

    // Reads on until a call returns false; only then is the count below complete.
    while (LineBlocks::ofSession().ReadLineCrossings()) {
    }
    EXPECT_EQ(LapLineCrossings.size(), SessionRecord.LeaderLaps + 1);

    const auto metres = [] {
        double sum = 0;
        for (const TCompetitorInfo &car : CompetitorList)
            sum += car.Location.LineDistance;
        return sum;
    };
    const DateTime moment = now();
    setClockForTests(moment);
    program().display.UpdateDisplays();
    const double before = metres();
    // One second passes without new input, so a gain in distance comes from the display update
    // alone.
    setClockForTests(moment + 1 / SecondsPerDay);
    program().display.UpdateDisplays();
    EXPECT_GT(metres(), before);
    for (const Form *form : Form::all())
        EXPECT_FALSE(form->isVisible()) << form->name().toStdString();
}

TEST_F(SessionValuesTest, hiddenCarsHaveAStatusThatTheirNextPassingEnds)
{
    for (const QString &status : {u"Active"_qs, u"In Pit"_qs, u"Retired"_qs})
        addCar(QString::number(CompetitorList.size())).Status = status;
    // The second click meets cars that are already stalled; it must leave them and the retired one
    // as they are.
    for (const char *time : {"once", "twice"}) {
        program().window.menu.mnuHideAllCars.click();
        EXPECT_EQ(CompetitorList[0].Status, CarStatus::Stalled) << time;
        EXPECT_EQ(CompetitorList[1].Status, CarStatus::Stalled) << time;
        EXPECT_EQ(CompetitorList[2].Status, u"Retired"_qs) << time;
    }
}

TEST_F(SessionValuesTest, theComputersClockIsShownAndChangesNothing)
{
    program().window.show();
    program().window.menu.mnuUseSystemClock.setChecked(true);
    InputBuffer.append("$B,7,\"Race\"\r\n"
                       "$F,9999,\"00:50:00\",\"10:10:00\",\"00:10:00\",\"Green \"\r\n");
    decodeInput();
    ASSERT_GT(SessionRecord.StartDateTime, 0);
    // Twenty minutes after the start by the computer, though the feed last told of ten. The cell
    // follows the computer, while ElapsedSeconds keeps the feed's 600.
    setClockForTests(SessionRecord.StartDateTime + 1200 / SecondsPerDay);
    program().display.UpdateDisplays();
    EXPECT_EQ(program().window.sgdSessionStatus->text(1, 1), u"20:00"_qs);
    EXPECT_EQ(SessionRecord.ElapsedSeconds, 600);
}
