#include "DriveTimesReport.h"
#include "DriverLaps.h"
#include "DriverPerformance.h"
#include "LapCharts.h"
#include "LapLog.h"
#include "Laps.h"
#include "NamedColors.h"
#include "ReportTest.h"
#include "StintReport.h"
#include "Stints.h"

#include <QTest>

namespace {

class DriversTest : public ReportTest
{
protected:
    void SetUp() override
    {
        ReportTest::SetUp();
        FindOrAddClass(u"GT"_qs, true);
        car = &addCar(u"12"_qs, u"GT"_qs);
        TeamCarList = u"12"_qs;
        TeamCarIndex = 0;
        SessionRecord.TimeLimitSeconds = 24 * 3600;
    }

    /// From the end of the last one on; without an end it runs.
    void addStint(const QString &driver, qint32 start, qint32 end, int laps = 10)
    {
        car->Driver = driver;
        UpdateStintRow(*car, start, car->Laps + 1);
        car->ElapsedTime = start;
        drive(*car, laps, 90'000, driver);
        if (end > 0)
            CloseStint(*car, end, car->Laps);
        SessionRecord.ElapsedSeconds = std::max(start, end) / 1000.0;
    }

    QString modelStints() const
    {
        QStringList all;
        for (const TStint &stint : car->StintList)
            all += u"%1|%2|%3|%4|%5"_qs.arg(stint.DriverName)
                       .arg(stint.StartLap)
                       .arg(stint.EndLap)
                       .arg(stint.StartTime / Minute)
                       .arg(stint.EndTime / Minute);
        return all.join(u", "_qs);
    }
    /// "A|1|10, B|11|30": which laps belong to whom by the stints, and as they are stored.
    QString lapsOfStints() const
    {
        QStringList all;
        for (const TStint &stint : car->StintList)
            all += u"%1|%2|%3"_qs.arg(stint.DriverName)
                       .arg(stint.StartLap)
                       .arg(stint.EndLap > 0 ? stint.EndLap : car->Laps);
        return all.join(u", "_qs);
    }
    static QString lapsIn(const QString &log, const QString &lap)
    {
        return rows(u"SELECT Driver, MIN(%1), MAX(%1) FROM %2 WHERE %1 > 0 GROUP BY Driver "
                    "ORDER BY %1"_qs.arg(lap, log));
    }
    static QString storedStints()
    {
        return rows(u"SELECT DriverName, StartLap, IFNULL(EndLap, 0), StartTime / 60000, "
                    "IFNULL(EndTime, 0) / 60000 FROM Stints WHERE SessionCode = 'R1' "
                    "ORDER BY StartTime"_qs);
    }

    TCompetitorInfo *car = nullptr;
};

} // namespace

TEST_F(DriversTest, theBestLapsAreANumberOrAShare)
{
    drive(*car, 5, 90'000, u"A"_qs);
    drive(*car, 7, 80'000, u"B"_qs);
    DriverComparison comparison;
    const auto driverLaps = [&](const QString &driver, double countA, double countB) {
        comparison.follow(countA, countB);
        return comparison.of(car->Number, driver);
    };
    const DriverLaps a = *driverLaps(u"A"_qs, 0.5, 1);
    EXPECT_DOUBLE_EQ(a.meanA, 90.0025); // two laps, without the start
    EXPECT_DOUBLE_EQ(a.meanB, 90.0035);
    const DriverLaps b = *driverLaps(u"B"_qs, 0.5, 10);
    EXPECT_DOUBLE_EQ(b.meanA, 80.0075); // four laps
    EXPECT_EQ(b.meanB, 0);
    EXPECT_DOUBLE_EQ(b.best, 80.006);
    car->LapList[11].LapStatus = u"P"_qs;
    car->LapList[12].LapTime = 140'000; // with the stop
    LapChanged(12);
    EXPECT_DOUBLE_EQ(driverLaps(u"B"_qs, 1, 6)->meanA, 80.008);
    EXPECT_EQ(driverLaps(u"B"_qs, 1, 6)->meanB, 0);
    std::swap(car->LapList[11].LapTime, car->LapList[12].LapTime); // the boxes lie before the line
    LapChanged(11);
    EXPECT_DOUBLE_EQ(driverLaps(u"B"_qs, 1, 6)->meanA, 80.008);
    car->LapList[11].LapStatus = u"T"_qs;
    LapChanged(12);
    car->LapList[7].LapTime = 79'000; // corrected afterwards
    LapChanged(7);
    EXPECT_DOUBLE_EQ(driverLaps(u"B"_qs, 0.5, 10)->best, 79);
    drive(*car, 1, 70'000, u"B"_qs);
    EXPECT_EQ(driverLaps(u"B"_qs, 0.5, 10)->laps, 8);
    car->BestLapTime = 80'007; // what is shorter was a way out of the pits
    car->LapList[8].Struck = quint8(Strike::ByUser);
    LapChanged(8);
    EXPECT_DOUBLE_EQ(driverLaps(u"B"_qs, 0.5, 10)->best, 80.009);
    EXPECT_FALSE(driverLaps(u"a"_qs, 3, 10));
    EXPECT_FALSE(driverLaps(u"A"_qs, 0.05, 0.05));
    drive(*car, 1, 200'000, u"C"_qs);
    car->LapList[car->Laps].TrackStatus = u"Y"_qs; // none at speed
    ASSERT_TRUE(driverLaps(u"C"_qs, 0.5, 1));
    EXPECT_EQ(driverLaps(u"C"_qs, 0.5, 1)->meanB, 0);

    const std::pair<QString, QString> typed[] = {{u"5"_qs, u"5"_qs},     {u"50%"_qs, u"50%"_qs},
                                                 {u"50."_qs, u"50%"_qs}, {u"0.5"_qs, u"50%"_qs},
                                                 {u"1"_qs, u"100%"_qs},  {u"150%"_qs, u"2"_qs},
                                                 {u"many"_qs, u"3"_qs}};
    for (const auto &[text, shown] : typed) {
        double count = 3;
        readLapCount(text, count);
        EXPECT_EQ(lapCountText(count), shown) << qPrintable(text);
    }
    addCar(u"7"_qs, u"LMP"_qs);
    EXPECT_EQ(enteredCars(u"9a,class=lmp"_qs), QStringList({u"9A"_qs, u"7"_qs}));
    EXPECT_TRUE(enteredCars(u"CLASS=GT,12"_qs).isEmpty());
}

TEST_F(DriversTest, onlyLapsAtSpeedAreAmongTheBestLaps)
{
    drive(*car, 10, 90'000, u"A"_qs);
    car->BestLapTime = 90'001;
    car->LapList[9].TrackStatus = u"Y"_qs;
    DriverComparison comparison;
    comparison.follow(7, 8);
    const DriverLaps laps = *comparison.of(car->Number, u"A"_qs);
    EXPECT_DOUBLE_EQ(laps.meanA, 90.005);
    EXPECT_EQ(laps.meanB, 0);
}

TEST_F(DriversTest, aRatingIsOnDiskAtOnceAndFilters)
{
    addStint(u"Ann"_qs, 0, Hour);
    addStint(u"Bob"_qs, Hour + Minute, 0, 2);
    TfrmDriverPerformance window;
    window.show();
    EXPECT_EQ(rowsOf(window.WorkTable, {"Driver", "Laps", "Top_A"}), u"Ann|10|90.003, Bob|2|");
    EXPECT_EQ(cellOf(window, u"Top_A"_qs, 0).text, u"Top 3");

    user.texts = {u" Pro-Am 2 "_qs};
    QTest::mouseClick(window.dbgResults.viewport(), Qt::LeftButton, Qt::ControlModifier,
                      window.dbgResults.cellRect(columnOf(window, u"Rating"_qs), 2).center());
    EXPECT_EQ(
        SettingsFile(DataFolder + u"Drivers.txt"_qs).text(u"Driver Classification"_qs, u"Bob"_qs),
        u"Pro-Am 2");
    window.mnuRatings.all.click();
    window.mnuRatings.findByName(u"mnuPro_Am2"_qs)->click();
    EXPECT_EQ(rowsOf(window.WorkTable, {"Driver"}), u"Ann");
}

TEST_F(DriversTest, carsThatTheUserEntersAreTheOnlyOnesUntilAnOptionChanges)
{
    addStint(u"Ann"_qs, 0, Hour);
    car = &addCar(u"7"_qs, u"GT"_qs);
    addStint(u"Bob"_qs, 0, Hour);
    TfrmDriverPerformance window;
    window.show();
    EXPECT_EQ(rowsOf(window.WorkTable, {"Driver"}), u"Ann");
    user.texts = {u"7"_qs};
    window.mnuUpdateCarList.click();
    window.refresh(); // as after each lap
    EXPECT_EQ(rowsOf(window.WorkTable, {"Driver"}), u"Bob");
    window.mnuCarColorRows.click();
    EXPECT_EQ(rowsOf(window.WorkTable, {"Driver"}), u"Ann");
    for (const bool isMarked : {true, false}) {
        car->Selected = isMarked;
        window.refresh();
        EXPECT_EQ(rowsOf(window.WorkTable, {"Driver"}), isMarked ? u"Ann, Bob" : u"Ann");
    }
}

TEST_F(DriversTest, theWindowLeavesWhatHasNotBeenDrivenInIt)
{
    using Spans = std::vector<std::pair<double, double>>; // in hours; an end of 0 runs
    const struct
    {
        const char *what;
        Spans stints;
        double now, projected, plain;
    } cases[] = {
        {"all within the window", {{1, 3}, {3.5, 5}}, 5, 0.5, 0.5},
        {"the first stint leaves while he drives", {{0, 2}, {4, 5.5}}, 6.5, 2.5, 2.5},
        {"a stint that will have left", {{1, 2}, {5, 0}}, 6.5, 2.5, 1.5},
        {"over the limit", {{0, 0}}, 4.5, -0.5, -0.5},
        {"for longer than the window", {{0, 0}}, 9, -2, -2},
    };
    for (const auto &[what, spans, now, projected, plain] : cases) {
        std::vector<DrivenStint> stints;
        for (const auto &[start, end] : spans)
            stints.push_back({.start = qint64(start * Hour),
                              .end = end > 0 ? std::optional(qint64(end * Hour)) : std::nullopt,
                              .status = end > 0 ? u"COMPLETED"_qs : u"RUNNING"_qs});
        std::vector<const DrivenStint *> own;
        for (const DrivenStint &stint : stints)
            own.push_back(&stint);
        const DriveClock clock{qint64(now * Hour), 24 * Hour};
        EXPECT_EQ(driveTime(own, clock, {6 * Hour, 4 * Hour, true}).leftInWindow, projected * Hour)
            << what;
        EXPECT_EQ(driveTime(own, clock, {6 * Hour, 4 * Hour, false}).leftInWindow, plain * Hour)
            << what;
        EXPECT_FALSE(driveTime(own, {clock.now, 6 * Hour}, {6 * Hour, 4 * Hour}).leftInWindow);
        const DriveTime overLaps = driveTime(own, {clock.now, 0}, {6 * Hour, 4 * Hour, false});
        EXPECT_EQ(overLaps.leftInWindow, plain * Hour) << what;
        EXPECT_FALSE(overLaps.lastStintFrom) << what;
    }
}

TEST_F(DriversTest, theClassesLimitHoldsOverTheWindowsOwn)
{
    addStint(u"Ann"_qs, 0, 2 * Hour);
    addStint(u"Bob"_qs, 2 * Hour, 3 * Hour);
    addStint(u"Ann"_qs, 3 * Hour, 0);
    SessionRecord.ElapsedSeconds = 4 * 3600;
    FlagPeriods = {{.TrackStatus = u"R"_qs, .StartTime = Hour},
                   {.TrackStatus = u"G"_qs, .StartTime = Hour + 30 * Minute}};
    TfrmDriveTimesReport window;
    window.show();
    EXPECT_EQ(
        rowsOf(window.WorkTable, {"Driver", "TotalTime", "Stint_1_In", "Stint_2_Out", "Status"}),
        u"Ann|10800|10800|7200|RUNNING, Bob|3600|7200||COMPLETED");
    EXPECT_FALSE(shows(window, u"TimeToMax"_qs));

    for (const auto &[typed, told] : {std::pair(u"8"_qs, u"8h"_qs),
                                      {u"1:30"_qs, u"1:30:00h"_qs},
                                      {u"0:00:08"_qs, u"0:00:08h"_qs},
                                      {u"2:30:00"_qs, u"2:30:00h"_qs}}) {
        user.texts = {typed};
        window.mnuSetMaximumTime.click();
        EXPECT_EQ(window.mnuSetMaximumTime.caption(), u"Set Maximum Time (%1)"_qs.arg(told));
    }
    EXPECT_EQ(rowsOf(window.WorkTable, {"TimeToMax"}), u"-1800, 5400");
    EXPECT_TRUE(shows(window, u"TimeToMax"_qs));
    EXPECT_EQ(cellOf(window, u"TimeToMax"_qs, 1).look.background, Red);
    window.mnuFilter90percent.click();
    window.mnuExcludeRedTimes.click();
    EXPECT_EQ(rowsOf(window.WorkTable, {"Driver", "TimeToMax"}), u"Ann|0");

    window.mnuFilter90percent.click();
    SettingsFile(DataFolder + u"ClassColors.ini"_qs, SettingsFile::Direct)
        .setInteger(u"MaximumDriveTimes"_qs, u"GT"_qs, 5 * Hour);
    window.refresh();
    EXPECT_EQ(rowsOf(window.WorkTable, {"TimeToMax"}), u"9000, 14400");

    SessionRecord.TimeUnitFactor = 10;
    window.ppmMenuPopup();
    EXPECT_EQ(window.mnuSetDriveWindow.caption(), u"Set Drive Window (6h)");
    SettingsFile former(DataFolder + u"former.ini"_qs);
    former.setInteger(window.objectName(), u"DriveTimeWindow"_qs, 10 * 4 * Hour);
    former.setInteger(window.objectName(), u"TimeUnitFactor"_qs, 10);
    window.LoadSettings(former);
    window.ppmMenuPopup();
    EXPECT_EQ(window.mnuSetDriveWindow.caption(), u"Set Drive Window (4h)");
}

TEST_F(DriversTest, whoeverDroveBeforeALateJoinIsHeldToNoLimit)
{
    car->Laps = 50;
    addStint(u"Ann"_qs, 2 * Hour, 4 * Hour);
    addStint(u"Bob"_qs, 4 * Hour, 0);
    SessionRecord.ElapsedSeconds = 7 * 3600;
    TfrmDriveTimesReport window;
    window.MaxTime = window.MinTime = 1h;
    window.show();
    const std::initializer_list<const char *> fields = {"TotalTime", "TimeToMax", "TimeToMin",
                                                        "TimeInWindow"};
    EXPECT_EQ(rowsOf(window.WorkTable, fields), u"|||, |||");
    EXPECT_EQ(cellOf(window, u"TotalTime"_qs, 1).text, QString());

    SessionRecord.ElapsedSeconds = 8 * 3600; // all of the window has been seen
    window.refresh();
    EXPECT_EQ(rowsOf(window.WorkTable, fields), u"|||14400, |||0");

    DynArray<TStint> corrected = car->StintList.clone();
    corrected[0].StartTime = 0; // the user knows who drove
    CorrectStints(*car, corrected);
    window.refresh();
    EXPECT_EQ(rowsOf(window.WorkTable, {"TotalTime", "TimeToMax"}), u"14400|-10800, 14400|-10800");
}

TEST_F(DriversTest, aStintTellsWhatItsDriverHadInTheWindow)
{
    addStint(u"A"_qs, 0, 2 * Hour);
    addStint(u"B"_qs, 2 * Hour, 3 * Hour);
    addStint(u"A"_qs, 3 * Hour, 6 * Hour);
    TfrmStintReport window;
    window.show();
    EXPECT_FALSE(shows(window, u"TimeInWindow"_qs));
    const TfrmDriveTimesReport limits;
    window.refresh();
    EXPECT_EQ(rowsOf(window.WorkTable, {"Laps", "Duration", "TimeInWindow", "FL"}),
              u"10|7200|7200|1, 10|3600|3600|11, 10|10800|18000|21");
    EXPECT_EQ(cellOf(window, u"TimeInWindow"_qs, 3).look.background, Red);
    car->StintList[0].StartTime = NotSeen;
    window.refresh();
    EXPECT_EQ(rowsOf(window.WorkTable, {"TimeInWindow"}), u", , ") << "who drove before?";
    SessionRecord.ElapsedSeconds = 7 * 3600;
    window.refresh();
    EXPECT_EQ(window.windowTitle(), u"Stint Times [R1 at 7:00:00.000]") << "it waits for F5";
}

TEST_F(DriversTest, theRunningStintCountsItsLapsAndWithoutATeamCarAllAreListed)
{
    TeamCarList.clear();
    ClassList.clear(); // a feed without any
    car->ClassName.clear();
    addStint(u"A"_qs, 0, Hour);
    addStint(u"B"_qs, Hour, 0);
    TfrmStintReport window;
    window.show();
    EXPECT_EQ(rowsOf(window.WorkTable, {"Driver", "Lap_IN", "Laps", "GL"}),
              u"A|1|10|10, B|11|10|10");
    EXPECT_EQ(cellOf(window, u"Lap_OUT"_qs, 2).text, QString());
    for (int lap = 1; lap <= 5; ++lap) // after a restart only the laps since then are there
        car->LapList[lap] = {};
    MarkChanged(Derived::StintStatistics);
    window.refresh();
    EXPECT_EQ(rowsOf(window.WorkTable, {"Laps", "GL", "Average"}), u"10||, 10|10|90.0155");
    car->StintList[0].StartLap = 0; // joined late
    window.refresh();
    EXPECT_EQ(cellOf(window, u"Lap_IN"_qs, 1).text, QString());
}

TEST_F(DriversTest, editsReachModelAndTableAlike)
{
    using Texts = std::deque<QString>;
    using Command = MenuItem TfrmStintReport::*;
    const Command edit = &TfrmStintReport::mnuEditStint, insert = &TfrmStintReport::mnuInsertStint,
                  remove = &TfrmStintReport::mnuDeleteStint;
    const QString unchanged = u"A|1|10|0|60, B|11|20|61|120, C|21|0|121|0"_qs;
    const struct
    {
        const char *what;
        int row;
        Command command;
        Texts texts;
        Answer answer;
        QString stints;
    } cases[] = {
        {"cancelled", 2, edit, {}, {}, unchanged},
        {"a running stint stays one", 3, edit, Texts(3), {}, unchanged},
        {"no time", 2, edit, {u"x"_qs, u"0:3o"_qs, {}, {}, {}}, {}, unchanged},
        {"ends before it starts", 2, edit, {u"11"_qs, u"2:00:00"_qs, {}, {}, {}}, {}, unchanged},
        {"neighbours give way",
         2,
         edit,
         {u"9"_qs, u"23:50:00"_qs, u"D"_qs, u"22"_qs, u"1:10:00"_qs},
         {},
         u"A|1|8|0|50, D|9|22|50|130, C|23|0|130|0"_qs},
        {"insert cancelled", 2, insert, {u"15"_qs, u"0:30:00"_qs}, {}, unchanged},
        {"insert after midnight",
         2,
         insert,
         {u"15"_qs, u"0:30:00"_qs, u"D"_qs, u"20"_qs, u"1:00:00"_qs},
         {},
         u"A|1|10|0|60, B|11|14|61|90, D|15|20|90|120, C|21|0|121|0"_qs},
        {"insert into the running one",
         3,
         insert,
         {u"25"_qs, u"1:20:00"_qs, u"D"_qs},
         {},
         u"A|1|10|0|60, B|11|20|61|120, C|21|24|121|140, D|25|0|140|0"_qs},
        {"insert at a lap without a stop",
         2,
         insert,
         {u"15"_qs, {}, u"D"_qs, {}, {}},
         {},
         u"A|1|10|0|60, B|11|14|61|67, D|15|20|67|120, C|21|0|121|0"_qs},
        {"insert as proposed", 2, insert, Texts(5), {}, unchanged},
        {"not deleted", 2, remove, {}, Answer::No, unchanged},
        {"joins the one before", 2, remove, {}, Answer::Yes, u"B|1|20|0|120, C|21|0|121|0"_qs},
        {"joins the next", 1, remove, {}, Answer::Yes, u"A|1|20|0|120, C|21|0|121|0"_qs},
    };
    SessionRecord.StartTimeOfDay = 23 * Hour;
    addStint(u"A"_qs, 0, 60 * Minute);
    addStint(u"B"_qs, 61 * Minute, 120 * Minute);
    addStint(u"C"_qs, 121 * Minute, 0);
    StintsTable.insert({{"SessionCode", u"P1"}, {"Number", u"12"}, {"StartTime", 0}});
    TrackRecord.Sections.append().Name = u"S1"_qs;
    for (int lap = 1; lap <= car->Laps; ++lap) {
        TSectionTimes &section = car->LapList[lap].SectionTimes.append();
        section.Section = u"S1"_qs;
        section.SectionTime = 30'000;
        insertLapRows(*car, lap);
    }
    const DynArray<TStint> told = car->StintList.clone();
    TfrmStintReport window;
    window.show();
    for (const auto &[what, row, command, texts, answer, stints] : cases) {
        CorrectStints(*car, told.clone());
        window.refresh();
        window.dbgResults.select(0, row);
        window.ppmMenuPopup();
        user.texts = texts;
        user.answers = {answer};
        (window.*command).click();
        EXPECT_EQ(modelStints(), stints) << what;
        EXPECT_EQ(storedStints(), stints) << what;
        DriverComparison comparison;
        comparison.follow(1, 1);
        for (const TStint &stint : car->StintList) {
            const int last = stint.EndLap > 0 ? stint.EndLap : car->Laps;
            EXPECT_EQ(comparison.of(car->Number, stint.DriverName)->laps, last - stint.StartLap + 1)
                << what;
        }
        EXPECT_EQ(lapsIn(u"SessionLog"_qs, u"Laps"_qs), lapsOfStints()) << what;
        EXPECT_EQ(lapsIn(u"SectionLog"_qs, u"Lap"_qs), lapsOfStints()) << what;
    }
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM Stints WHERE SessionCode = 'P1'"_qs), u"1");
}

TEST_F(DriversTest, aStintThatWasToldTwiceCountsOnceAndCanBeCleaned)
{
    addStint(u"A"_qs, Minute, Hour);
    DynArray<TStint> twice = car->StintList.clone();
    twice.append(car->StintList[0]);
    ReplaceStints(*car, twice);
    TfrmDriveTimesReport window;
    window.show();
    EXPECT_EQ(rowsOf(window.WorkTable, {"TotalTime", "Stint_2_Out"}), u"3540|3600");
    window.mnuCleanDuplicates.click();
    EXPECT_EQ(rowsOf(window.WorkTable, {"TotalTime"}), u"3540");
    EXPECT_FALSE(window.WorkTable.hasColumn(u"Stint_2_Out"_qs));
    EXPECT_EQ(storedStints(), modelStints());
}

TEST_F(DriversTest, theFeedGoesOnFromAnEditedStint)
{
    addStint(u"A"_qs, Minute, 0);
    user.texts = {u"2"_qs, u"0:03:00"_qs, u"B"_qs, {}, {}};
    ASSERT_TRUE(EditStintField({u"12"_qs, u"A"_qs, 1, 0}));
    StartDriverStint(*car); // as at the end of every lap
    CloseStint(*car, 30 * Minute, 10);
    UpdateStintRow(*car, 31 * Minute, 11);
    car->Driver = u"C"_qs;
    StartDriverStint(*car);
    EXPECT_EQ(modelStints(), u"B|2|10|3|30, C|11|0|31|0");
    EXPECT_EQ(storedStints(), modelStints());
}

TEST_F(DriversTest, aRunningStintEndsWithTheLastLapAsProposed)
{
    addStint(u"A"_qs, 0, 0);
    user.texts = {{}, {}};
    ASSERT_TRUE(EditStintField({u"12"_qs, u"A"_qs, 1, 0}, u"Lap_OUT"_qs));
    car->Driver = u"B"_qs;
    StartDriverStint(*car);
    EXPECT_EQ(modelStints(), u"A|1|10|0|15, B|11|0|15|0");
}
