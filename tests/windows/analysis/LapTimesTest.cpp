#include "AnalysisTest.h"
#include "NamedColors.h"

#include <QClipboard>
#include <QGuiApplication>

namespace {

class LapTimes : public AnalysisTest
{
protected:
    void SetUp() override
    {
        AnalysisTest::SetUp();
        SessionRecord.Decimals = 3;
        SessionRecord.RunType = u"R"_qs;
    }

    /// "90 91Y 120P": seconds, with the flag and the status where they are not "G" and "T".
    static TCompetitorInfo &drive(const QString &number, const QString &laps)
    {
        TCompetitorInfo &car = addCar(number);
        LiveOrder.growTo(1);
        LiveOrder.append({CompetitorList.size() - 1});
        car.LapList.growTo(1);
        for (QString text : laps.split(u' ')) {
            TLapTimes &lap = car.LapList.append();
            lap.TrackStatus = text.contains(u'Y') ? u"Y"_qs
                : text.contains(u'R')             ? u"R"_qs
                                                  : u"G"_qs;
            lap.LapStatus = text.contains(u'P') ? u"P"_qs : u"T"_qs;
            lap.LapTime = roundToInt(text.remove(u'Y').remove(u'R').remove(u'P').toDouble() * 1000
                                     * SessionRecord.TimeUnitFactor);
            lap.ElapsedTime = car.ElapsedTime += lap.LapTime;
            ++car.Laps;
            if (car.BestLapNumber == 0 || lap.LapTime < car.BestLapTime) {
                car.BestLapNumber = car.Laps;
                car.BestLapTime = lap.LapTime;
            }
        }
        SessionRecord.LeaderLaps = std::max(SessionRecord.LeaderLaps, car.Laps);
        return car;
    }

    /// Of the first car, below the header.
    QString laps(TF3 &window)
    {
        const QString all = csv(window).texts(u"1"_qs);
        return all.section(u'|', window.sgdResults.fixedRows() - 1);
    }
    QString row(TF3 &window, const QString &title)
    {
        for (const QStringList &texts : csv(window).rows) {
            if (texts.first() == title)
                return texts.mid(1).join(u'|');
        }
        return u"no such row"_qs;
    }
};

TEST_F(LapTimes, stintsEndWithTheirPitLaps)
{
    drive(u"7"_qs, u"90 91 120P 200 92"_qs);
    TF3 &window = open<TF3>();
    answer(window.mnuExcludeShortStint, u"3"_qs);
    EXPECT_EQ(laps(window), u"90.000|91.000|120.000P|200.000|92.000"_qs);
    window.ShortStintLimit = 4;
    EXPECT_EQ(laps(window), u"||P|200.000|92.000"_qs);
    window.mnuExcludeShortStint.click();
    window.mnuStintAverages.click();
    answer(window.mnuExcludeSlowLaps, u"3:20"_qs);
    EXPECT_EQ(laps(window), u"90.000|91.000|91.000P||92.000"_qs);
    EXPECT_EQ(window.mnuExcludeSlowLaps.caption(), u"Exclude Slow Laps (>200.000 s)"_qs);
}

TEST_F(LapTimes, timeSlotsTakeNoAbsurdTimes)
{
    SessionOptimalLap.LapTime = 90'000;
    TCompetitorInfo &car = drive(u"7"_qs, u"100 91 92"_qs);
    car.LapList[2].ElapsedTime = -500'000;
    car.LapList[3].ElapsedTime = qint64(1) << 50;
    TF3 &window = open<TF3>();
    window.mnuVsLaps.click();
    EXPECT_EQ(laps(window), u"|100.000"_qs);
    EXPECT_EQ(row(window, u"00:03:00"_qs), u"100.000"_qs);
    SessionRecord.StartTimeOfDay = 14 * 3'600'000;
    window.mnuTOD.click();
    EXPECT_EQ(row(window, u"14:03:00"_qs), u"100.000"_qs);
}

TEST_F(LapTimes, hundredthsAreCut)
{
    SessionRecord.TimeUnitFactor = 10;
    SessionRecord.Decimals = 4;
    TCompetitorInfo &car = drive(u"7"_qs, u"83.4567 84"_qs);
    car.BestValidLapTime = 840'000;
    TF3 &window = open<TF3>();
    window.mnusnn.click();
    window.mnuShowSpeed.click(); // of a track without a length
    EXPECT_EQ(laps(window), u"83.45|84.00"_qs);
    ShowMinutes = TrackRecord.IsOval = true;
    TrackRecord.SectionCount = 6;
    EXPECT_EQ(laps(window), u"1:23.45|1:24.00"_qs);
    EXPECT_EQ(row(window, u"NON-TOW"_qs), u"1:24.0000"_qs);
}

TEST_F(LapTimes, markersBecomeColours)
{
    TrackRecord.IsOval = true;
    SessionRecord.QualifyingLaps = 2;
    TeamCarList = u"7,12"_qs;
    HighlightColor = Aqua;
    TCompetitorInfo &car = drive(u"7"_qs, u"41 42 43 50Y 60YP 70R"_qs);
    car.BestRunStart = 2;
    car.LapList[1].MinimumGap = 500;
    drive(u"12"_qs, u"42"_qs);
    drive(u"71"_qs, u"42"_qs);
    TF3 &window = open<TF3>();
    window.mnuHighlightTow.click();
    EXPECT_EQ(laps(window), u"41.000T|42.000A|43.000A|50.000Y|60.000PY|70.000R"_qs);

    const TStringGrid &grid = window.sgdResults;
    const int first = grid.fixedRows();
    EXPECT_EQ(grid.cell(1, first + 4).text, u"60.000"_qs);
    for (const auto &[column, lap, color] : {std::tuple(1, 2, TeamCarColor),
                                             {2, 1, Aqua},
                                             {3, 1, ColorShaded},
                                             {1, 4, Yellow},
                                             {1, 5, Red},
                                             {1, 6, Red}})
        EXPECT_EQ(grid.cell(column, first + lap - 1).look.background, color)
            << column << ' ' << lap;
    window.mnuCopyToClipboard.click();
    EXPECT_TRUE(QGuiApplication::clipboard()->text().contains(u"\t60.000\t"_qs));
}

TEST_F(LapTimes, averagesCountOnlyWholeLapsUnderAFlag)
{
    drive(u"7"_qs, u"80 90 100P 110 92 120Y 130Y 132Y"_qs);
    drive(u"12345"_qs, u"90 88 89"_qs);
    TF3 &window = open<TF3>();
    EXPECT_EQ(row(window, u"G Avg"_qs), u"91.000|88.500"_qs);
    EXPECT_EQ(row(window, u"Y Avg"_qs), u"131.000|"_qs);
    EXPECT_EQ(row(window, u"AVERAGE"_qs), u"88.500|91.000"_qs) << "no stops, no start";
    EXPECT_EQ(row(window, u"CAR #"_qs), u"7|12345"_qs);
    answer(window.mnuLapsToAverage, u"many"_qs);
    EXPECT_EQ(window.mnuLapsToAverage.caption(), u"# Laps To Average (7Laps, 100%)"_qs);

    answer(window.mnuLapsToAverage, u"2"_qs);
    EXPECT_EQ(row(window, u"AVERAGE"_qs), u"88.500|91.000"_qs);
    EXPECT_EQ(row(window, u"Car #"_qs), u"12345|7 (2.75)"_qs);
    answer(window.mnuLapsToAverage, u"0"_qs);
    EXPECT_EQ(row(window, u"AVERAGE"_qs), u"88.500|91.000"_qs);

    CompetitorList[0].ClassIndex = FindOrAddClass(u"GT"_qs, true);
    ClassList[0].LeaderIndex = TeamCarIndex = 0;
    answer(window.mnuLapsToAverage, u"50%"_qs);
    EXPECT_EQ(window.mnuLapsToAverage.caption(), u"# Laps To Average (4Laps, 50%)"_qs);

    ClearCompetitors();
    announceChange(Change::Cleared);
    for (const auto &[start, flag] : {std::pair(0, u"G"_qs), {300, u"R"_qs}, {310, u"G"_qs}}) {
        TFlagInfo &period = FlagPeriods.append();
        period.StartTime = timeUnits(start * 1000);
        period.TrackStatus = flag;
    }
    drive(u"7"_qs, u"95 96 97 108 99"_qs);
    EXPECT_EQ(row(window, u"G Avg"_qs), u"97.333"_qs) << "without the lap that was stopped";

    FlagPeriods.clear();
    ClearCompetitors();
    announceChange(Change::Cleared);
    drive(u"7"_qs, u"95 96 97 98 99 98 97 96 95"_qs);
    EXPECT_EQ(row(window, u"G Avg"_qs), u"97.000"_qs);

    SessionRecord.RunType = u"P"_qs;
    ClearCompetitors();
    announceChange(Change::Cleared);
    drive(u"7"_qs, u"118 92 94 96P 300"_qs);
    EXPECT_EQ(row(window, u"AVERAGE"_qs), u"93.000"_qs) << "no way out of the pits";

    SessionRecord.RunType = u"R"_qs;
    ClearCompetitors();
    announceChange(Change::Cleared);
    drive(u"7"_qs, u"90 91 92 115Y 130Y 160YP 170Y 132Y 112 93"_qs);
    answer(window.mnuLapsToAverage, u"100%"_qs);
    EXPECT_EQ(row(window, u"Y Avg"_qs), u"131.000"_qs) << "no stop under caution";
    EXPECT_EQ(row(window, u"AVERAGE"_qs), u"92.000"_qs) << "no part of a lap under caution";
}

TEST_F(LapTimes, stopsThatNoFeedTellsCountInNoAverage)
{
    drive(u"7"_qs, u"90 92 91 130 94 93 150"_qs).Location.LastTimeLine = u"SF"_qs;
    TF3 &window = open<TF3>();
    EXPECT_EQ(row(window, u"G Avg"_qs), u"92.500"_qs);
    EXPECT_EQ(row(window, u"AVERAGE"_qs), u"92.500"_qs);
}

TEST_F(LapTimes, aCorrectedLapShowsUnlessUpdatesAreManual)
{
    TCompetitorInfo &car = drive(u"7"_qs, u"90 91 92 93 94"_qs);
    TF3 &window = open<TF3>();
    const auto correct = [&](int time) {
        car.LapList[1].LapTime = time;
        LapChanged(1);
        announceChange(Change::Laps);
        return window.sgdResults.cell(1, window.sgdResults.fixedRows()).text;
    };
    EXPECT_EQ(correct(95'000), u"95.000"_qs);
    window.mnuManualUpdate.click();
    EXPECT_EQ(correct(96'000), u"95.000"_qs);

    const int second = window.sgdResults.fixedRows() + 1;
    window.sgdResults.onMouseDown(1, second, Qt::RightButton);
    user.answers = {Answer::Yes};
    window.mnuInvalidateLap.click();
    EXPECT_TRUE(window.sgdResults.cell(1, second).look.italic);
}

TEST_F(LapTimes, showAllStaysBeforeTheFirstLap)
{
    drive(u"7"_qs, u"90"_qs).Laps = 0;
    TF3 &window = open<TF3>();
    window.mnuShowAverages.click();
    for (int refreshes = 0; refreshes < 2; ++refreshes) {
        window.refresh();
        EXPECT_TRUE(window.mnuShowAll.isChecked());
    }
}

TEST_F(LapTimes, itComesBackAsItWasWhenTheProgramEnded)
{
    TF3 &window = open<TF3>();
    window.mnuStintAverages.click();
    answer(window.mnuExcludeShortStint, u"4"_qs);
    window.onChange(Change::Closing, -1);
    window.hide();
    EXPECT_TRUE(SettingsFile(OwnSettingsFile()).boolean(u"F3"_qs, u"Visible"_qs));
    TF3 &next = open<TF3>();
    EXPECT_TRUE(next.mnuStintAverages.isChecked());
    EXPECT_EQ(next.mnuExcludeShortStint.caption(), u"Exclude Short Stint (<4 Laps)"_qs);
}

TEST_F(LapTimes, theChosenSectionComesBackWhenClassesAreCalledLikeSections)
{
    for (const QString &name : {u"P1"_qs, u"P2"_qs}) {
        FindOrAddClass(name, true);
        TrackRecord.Sections.append().Name = name;
    }
    TF3 &window = open<TF3>();
    window.ppmMenuPopup();
    window.mnuSectionAnalysis.click();
    window.mnuSelectSection.findByCaption(u"P1"_qs)->click();
    SettingsFile settings(OwnSettingsFile());
    window.SaveSettings(settings);
    settings.save();
    EXPECT_TRUE(open<TF3>().windowTitle().contains(u"(P1)"));
}

TEST_F(LapTimes, theLapInTheCellIsStruck)
{
    TCompetitorInfo &car = drive(u"7"_qs, u"95 91 90 91"_qs);
    car.LapList[3].Driver = u"Ann"_qs;
    TF3 &window = open<TF3>();
    window.mnuSortByLapTimes.click();
    EXPECT_EQ(laps(window), u"90.000|91.000|91.000|95.000"_qs);
    const int first = window.sgdResults.fixedRows();
    EXPECT_EQ(window.sgdResults.toolTip(1, first), u"#7 (Lap 3) - Ann"_qs);

    const auto strike = [&](int row, Answer reply) {
        window.sgdResults.onMouseDown(1, row, Qt::RightButton);
        user.asked.clear();
        user.answers = {reply};
        window.mnuInvalidateLap.click();
        return user.asked.last();
    };
    EXPECT_EQ(strike(first, Answer::Abort), u"Invalidate Lap #3 for Car #7?\r\n1:30.000"_qs);
    EXPECT_EQ(strike(first + 3, Answer::Yes),
              u"Lap #1 Invalidated for Car #7. No change to Fast Lap required."_qs);
    EXPECT_EQ(strike(first, Answer::Yes),
              u"Refresh displays for updated Fast Lap for Car #7. Changed from 3 to 2."_qs);
    EXPECT_EQ(row(window, u"FASTTIME"_qs), u"91.000"_qs);
    EXPECT_EQ(strike(first - 1, Answer::Yes), u"Enter Lap to Invalidate for Car #7"_qs);
}

} // namespace
