#include "PitWindows.h"
#include "Derived.h"
#include "Fuel.h"
#include "NamedColors.h"
#include "PitLaneMonitor.h"
#include "PitLaneRows.h"
#include "PitWindowsChart.h"
#include "ReportTest.h"
#include "StringGrid.h"

#include <QDir>

namespace {

/// A tank lasts 24 laps of a race over 100.
class PitWindowsTest : public ReportTest
{
protected:
    void SetUp() override
    {
        ReportTest::SetUp();
        SessionRecord.TrackLength = 2;
        SessionRecord.RaceLaps = 100;
        SessionRecord.StartTimeOfDay = 12 * Hour;
        car = &addRunner(u"12"_qs, 50);
        addStop(*car, 20, 30'000);
        addStop(*car, 45, 12'500);
        BookFuelFrom(*car, 46);
    }

    static TCompetitorInfo &addRunner(const QString &number, int laps)
    {
        TCompetitorInfo &car = addCar(number);
        drive(car, laps, 60'000);
        car.GreenFuelEconomy = 4;
        car.YellowFuelEconomy = 8;
        car.FuelCapacity = 12;
        car.Position = CompetitorList.size();
        LiveOrder.growTo(car.Position + 1);
        LiveOrder[car.Position].Index = car.Position - 1;
        return car;
    }

    static void comeIn(TCompetitorInfo &car, qint32 time)
    {
        addStop(car, car.Laps + 1, 0, 0).StartTOD =
            (SessionRecord.StartTimeOfDay + time) % (24 * Hour);
        car.Status = u"In Pit"_qs;
    }

    QString row() const { return pitRow(*car, fuelPlan(*car, false), {}).texts.join(u'|'); }

    TCompetitorInfo *car = nullptr;
};

} // namespace

TEST_F(PitWindowsTest, aRowHasFuelNextStopAndTheNewestStopFirst)
{
    EXPECT_EQ(row(), u"1|12|12|42.500|9.5 g|69 (2)|45(25)|12.500|20(20)|30.000");
    EXPECT_EQ(fuelPlan(*car, false).windows, std::vector<StopWindow>({{52, 69}, {76, 93}}));

    SessionRecord.StartTimeOfDay = 24 * Hour - Minute;
    SessionRecord.ElapsedSeconds = 1000;
    SessionRecord.MetricUnits = true;
    comeIn(*car, 987'600);
    EXPECT_TRUE(row().endsWith(u"|36.0 L|69 (2)|50|13|45(25)|12.500|20(20)|30.000"))
        << qPrintable(row());

    car->FuelCapacity = 0.1; // not a lap
    EXPECT_TRUE(fuelPlan(*car, false).windows.empty());
}

TEST_F(PitWindowsTest, untilALapWasRacedOnlyTheFuelTellsTheNextStop)
{
    const auto next = [this](bool ownLastLap) {
        return pitRow(*car, fuelPlan(*car, ownLastLap), {}).texts[PitNext];
    };
    SessionRecord.RaceLaps = 0; // it goes over a time
    SessionRecord.LeaderLaps = 51;
    EXPECT_EQ(next(false), u"69");
    EXPECT_EQ(next(true), u"69");
    SessionRecord.ProjectedLeaderLaps = 30;
    EXPECT_EQ(next(true), u"69 (1)") << "to the leader's last lap";
    SessionRecord.ProjectedLeaderLaps = 10;
    EXPECT_EQ(next(false), u"");
}

TEST_F(PitWindowsTest, theFuelOfAStintThatNobodySawIsNotKnown)
{
    for (int lap = 1; lap < 50; ++lap)
        car->LapList[lap] = {};
    EXPECT_TRUE(row().startsWith(u"1|12|12|42.500|||45")) << qPrintable(row());
}

TEST_F(PitWindowsTest, afterALateJoinTheFirstStintAndTheTotalAreNotKnown)
{
    car->PitStops = 3; // the feed tells one more than was seen
    EXPECT_TRUE(row().startsWith(u"1|12|12||")) << qPrintable(row());
    EXPECT_TRUE(row().endsWith(u"|45(25)|12.500|20|30.000")) << qPrintable(row());
}

TEST_F(PitWindowsTest, aStopIsListedBeforeItsLapEnds)
{
    addStop(*car, 51, 28'000); // the pit lane lies within the lap
    EXPECT_TRUE(row().endsWith(u"|51(6)|28.000|45(25)|12.500|20(20)|30.000")) << qPrintable(row());
    EXPECT_EQ(row().section(u'|', PitTotal, PitTotal), u"1:10.500");
}

TEST_F(PitWindowsTest, aStopThatGaveNoFuelBringsTheNextOneForward)
{
    BookFuelFrom(*car, 21);
    car->LapList[45].FuelUsed = 0;
    BookFuelFrom(*car, 46);
    TfrmPitWindows window;
    window.show();
    const auto withMinimum = [&](const QString &seconds) {
        user.texts = {seconds};
        window.mnuSetMinimumPitStopTime.click();
        window.refresh();
        Ensure(Derived::FuelWindows);
        return window.sgdPitStops.text(PitFuel, 1);
    };
    EXPECT_EQ(withMinimum(u"10"_qs), u"9.5 g");
    EXPECT_EQ(car->PlannedPitLap, 69);
    EXPECT_EQ(withMinimum(u"soon"_qs), u"9.5 g");
    const auto isRed = [&] { return window.sgdPitStops.cell(PitFuel, 1).look.text <= Red; };
    EXPECT_FALSE(isRed());
    EXPECT_EQ(withMinimum(u"15"_qs), u"-3.0 g");
    EXPECT_TRUE(isRed());
    EXPECT_EQ(car->PlannedPitLap, 51);
}

TEST_F(PitWindowsTest, aWarningHasTheSameRedInEveryRow)
{
    addRunner(u"7"_qs, 50);
    SessionRecord.ElapsedSeconds = 1000;
    for (TCompetitorInfo &each : CompetitorList)
        comeIn(each, 987'600);
    TfrmPitWindows window;
    window.show();
    const auto redOf = [&](int row) { return window.sgdPitStops.cell(PitStop, row).look.text; };
    EXPECT_NE(window.sgdPitStops.text(PitTime, 1), QString());
    EXPECT_EQ(redOf(1), redOf(2));
}

TEST_F(PitWindowsTest, aListOfOneClassHasItsGapsAndThePlacesOfAll)
{
    comeIn(addRunner(u"7"_qs, 50), 3'990'000);
    comeIn(addRunner(u"9"_qs, 49), 4'000'000);
    for (TCompetitorInfo &each : CompetitorList)
        each.ClassName = each.Number == u"7" ? u"LMP"_qs : u"GT"_qs;
    TeamCarIndex = 0;
    SessionRecord.ElapsedSeconds = 4030;
    TfrmPitWindows windows;
    windows.show();
    EXPECT_EQ(windows.sgdPitStops.text(PitNumber, 2), u"9"_qs);
    EXPECT_EQ(windows.sgdPitStops.text(PitPlace, 2), u"3"_qs);

    TfrmPitLaneMonitor monitor;
    monitor.FormCreate();
    monitor.mnuExcludeOtherClasses.click();
    monitor.show();
    const TStringGrid &grid = monitor.sgdResults;
    EXPECT_EQ(grid.text(grid.columnTitled(u"Nr"_qs), 1), u"9"_qs);
    EXPECT_EQ(grid.text(grid.columnTitled(u"Gap"_qs), 1), u"6:52.500"_qs) << "not to car 7";
}

TEST_F(PitWindowsTest, saysWhyStopsOrCarsAreMissing)
{
    struct : TfrmPitWindows
    {
        using TfrmPitWindows::note;
    } window;
    EXPECT_EQ(window.note(), u"This feed tells no line crossings"_qs);

    car->ClassName = u"GT"_qs;
    ClassList.append().Name = u"GT"_qs;
    ClassList.append().Name = u"LMP"_qs;
    TeamCarIndex = 0;
    window.ppmMenuPopup();
    window.mnuClasses.showOnly(u"LMP"_qs);
    window.show();
    EXPECT_TRUE(window.note().contains(u"GT")) << qPrintable(window.note());
}

TEST_F(PitWindowsTest, aDeletedStopGaveNoFuel)
{
    BookFuelFrom(*car, 21);
    car->LapList[45].FuelUsed = 0;
    TfrmPitWindows window;
    window.show();
    window.sgdPitStops.select(PitStop, 1);
    window.ppmMenuPopup();
    user.answers = {Answer::Yes};
    window.mnuDeletePitStop.click();
    EXPECT_EQ(row(), u"1|12|12|30.000|-3.0 g|51 (3)|20(20)|30.000");
}

TEST_F(PitWindowsTest, deletesTheStopThatItsMenuWasOpenedFor)
{
    addStop(addRunner(u"7"_qs, 50), 30, 30'000);
    car = &CompetitorList[0];
    TfrmPitWindows window;
    window.show();
    window.sgdPitStops.select(PitStop, 1);
    window.ppmMenuPopup();
    comeIn(*car, Hour);
    std::swap(CompetitorList[0].Position, CompetitorList[1].Position);
    std::swap(LiveOrder[1], LiveOrder[2]);
    window.refresh();
    ASSERT_EQ(window.sgdPitStops.text(PitNumber, 1), u"7"_qs);

    user.answers = {Answer::Yes};
    window.mnuDeletePitStop.click();
    EXPECT_EQ(CompetitorList[1].PitStopList.size(), 1);
    ASSERT_EQ(car->PitStopList.size(), 2);
    EXPECT_EQ(car->PitStopList.last().Lap, 51);
}

TEST_F(PitWindowsTest, theLastStopGivesItsFuelBackUnlessItWasUnderGreen)
{
    BookFuelFrom(*car, 21);
    car->LapList[45].FuelUsed = 0;
    BookFuelFrom(*car, 46);
    TfrmPitWindows window;
    const auto fuelAfterDeleting = [&] {
        user.answers = {Answer::Yes};
        window.mnuDeleteLastPitStops.click();
        return FuelLeft(*car);
    };
    EXPECT_EQ(fuelAfterDeleting(), 9.5);
    car->LapList[45].TrackStatus = u"Y"_qs;
    EXPECT_EQ(fuelAfterDeleting(), -2.5);
}

TEST_F(PitWindowsTest, nothingIsCutOffAfterATemplateWithALargerFont)
{
    TfrmPitWindows window;
    window.show();
    QFont large = window.font();
    large.setPointSize(20);
    window.setFont(large);
    SettingsFile layout(DataFolder + u"layout.ini"_qs);
    window.SaveSettings(layout);
    window.LoadSettings(layout);
    const TStringGrid &grid = window.sgdPitStops;
    for (int column = 0; column < grid.columnCount(); ++column)
        for (const int row : {0, 1})
            EXPECT_GT(grid.columnWidth(column), grid.textWidth(grid.text(column, row))) << column;
}

TEST_F(PitWindowsTest, aColumnGrowsWithItsTextsUnlessTheUserHasGivenItAWidth)
{
    TfrmPitWindows window;
    window.show();
    const auto widthWith = [&](const QString &name) {
        car->LastName = name;
        window.refresh();
        return window.sgdPitStops.columnWidth(PitName);
    };
    EXPECT_GT(widthWith(QString(60, u'X')), 300);
    window.sgdPitStops.setColumnWidth(PitName, 80);
    EXPECT_EQ(widthWith(QString(70, u'X')), 80);
    window.sgdPitStops.setColumnWidth(PitName, 3000);
    EXPECT_EQ(widthWith(QString(80, u'X')), 3000);
}

TEST_F(PitWindowsTest, theAxisFitsTheRaceAndThePicture)
{
    SessionRecord.RaceLaps = 12;
    EXPECT_EQ(lapAxis(true, false), (LapAxis{0, 20}));
    EXPECT_EQ(lapAxis(true, false).labelStep(800, 20), 1);
    EXPECT_EQ((LapAxis{0, 200}).labelStep(420, 18), 10);
    EXPECT_EQ((LapAxis{0, 200}).x(10, 420), 25);
    EXPECT_GT((LapAxis{0, 200}).labelStep(3, 18), 200);

    TeamCarIndex = 0;
    TankCapacity = 12;
    car->Laps = SessionRecord.LeaderLaps = 40;
    SessionRecord.ProjectedLeaderLaps = 60;
    EXPECT_EQ(lapAxis(true, true), (LapAxis{4, 88}));
    EXPECT_EQ(lapAxis(false, false), (LapAxis{35, 99}));
}

TEST_F(PitWindowsTest, theCarInItsWindowDoesNotHideTheLastLap)
{
    TStringGrid rows;
    rows.setRowCount(2);
    PitWindowsChart chart(rows);
    chart.resize(400, 100);
    const LapAxis axis{1, 39};
    const auto picture = [&](std::vector<StopWindow> windows, int lastLap = 0) {
        CarBars car{.number = u"777"_qs, .background = White, .windows = std::move(windows)};
        car.lap = 22;
        car.lastLap = lastLap;
        chart.show({.axis = axis}, {car});
        return chart.grab().toImage();
    };
    const auto widthOfChange = [&](const QImage &one, const QImage &other, int from, int to) {
        std::vector<int> changed;
        for (int x = axis.x(from, 400); x < axis.x(to, 400); ++x)
            if (one.copy(x, 0, 1, 100) != other.copy(x, 0, 1, 100))
                changed.push_back(x);
        return changed.empty() ? 0 : changed.back() - changed.front();
    };
    const int digits = rows.textWidth(u"22"_qs) - 4;
    EXPECT_GT(widthOfChange(picture({{20, 22}}), picture({}), 22, 39), digits);
    EXPECT_GT(widthOfChange(picture({{10, 22}, {24, 34}}), picture({{10, 34}}), 16, 22), digits)
        << "the next window leaves no room behind the car";
    EXPECT_GT(widthOfChange(picture({{20, 22}}, 24), picture({}, 24), 24, 39), digits)
        << "the mark of the last lap would cross it";
}

TEST_F(PitWindowsTest, theMonitorCountsDownTheRequiredStop)
{
    comeIn(addRunner(u"7"_qs, 50), 4'000'000);
    comeIn(addRunner(u"9"_qs, 49), 3'990'000);
    addRunner(u"3"_qs, 49);
    SessionRecord.ElapsedSeconds = 4030;
    TfrmPitLaneMonitor window;
    window.FormCreate();
    window.show();
    const TStringGrid &grid = window.sgdResults;
    const auto column = [&grid](const QString &title) {
        QStringList texts;
        for (int row = 1; row < grid.rowCount(); ++row)
            texts += grid.text(grid.columnTitled(title), row);
        return texts.join(u'|');
    };
    EXPECT_EQ(column(u"Nr"_qs), u"7|9|12");
    EXPECT_EQ(column(u"PitLane"_qs), u"30|40|12.500");
    EXPECT_EQ(column(u"Gap"_qs), u"10.000|6:42.500|");
    EXPECT_EQ(grid.columnWidth(grid.columnTitled(u"CountDown"_qs)), 0);

    user.texts = {u"42"_qs, u"5"_qs};
    window.mnuSetMinimumPitStopTime.click();
    window.mnuSetPitBoxtoPitOutTime.click();
    window.mnuSortbyPitInTime.click();
    window.mnuShowLastStop.click();
    EXPECT_EQ(column(u"Nr"_qs), u"9|7");
    EXPECT_EQ(column(u"CountDown"_qs), u"0|7");
    EXPECT_EQ(column(u"Gap"_qs), u"6:42.500|10.000");
    EXPECT_GT(grid.columnWidth(grid.columnTitled(u"CountDown"_qs)), 0);

    comeIn(addRunner(u"5"_qs, 49), 3'988'000);
    CompetitorList.last().PitStopList[0].SectionTime = 10'000;
    CompetitorList.last().PitStopList[0].ElapsedTime = 3'998'000;
    comeIn(CompetitorList.last(), 4'020'000); // once more
    window.refresh();
    EXPECT_EQ(column(u"Gap"_qs), u"2.000|10.000|20.000");

    const auto isOurs = [](const TCompetitorInfo &car) { return car.Number == u"7"; };
    EXPECT_FALSE(pitLaneRows({.shows = isOurs}).at(0).gap) << "to a car that isn't listed";
}

TEST_F(PitWindowsTest, theMonitorLeavesTheProgramsLaunchTimeAlone)
{
    SettingsFile settings(MainSettingsFile(), SettingsFile::Direct);
    settings.setInteger(u"frmPitLaneMonitor"_qs, u"PitBoxToPitOutTime"_qs, 5000);
    TfrmPitLaneMonitor window;
    window.FormCreate();
    EXPECT_EQ(PitBoxToPitOutTime, 5s) << "a file of before has it only there";
    settings.setInteger(u"PitStops"_qs, u"PitBoxToPitOutTime"_qs, 8000);
    window.FormCreate();
    EXPECT_EQ(PitBoxToPitOutTime, 8s);
}

TEST_F(PitWindowsTest, theMonitorKeepsItsTitlesInAFile)
{
    const auto titlesWith = [](const QByteArray &content) {
        QFile file(DataFolder + u"PitLaneMonitor.fields"_qs);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        file.close();
        TfrmPitLaneMonitor window;
        window.FormCreate();
        return window.sgdResults.rowTexts(0).first(4).join(u'|');
    };
    EXPECT_EQ(titlesWith("PitLane\r\n\r\nNr\r\n"), u"PitLane| |Nr|");
    EXPECT_EQ(titlesWith("\x01\x02"), u"#|Nr|Driver|Gap");
    EXPECT_EQ(QDir(DataFolder).entryList({u"PitLaneMonitor_*.fields"_qs}).size(), 1);
}
