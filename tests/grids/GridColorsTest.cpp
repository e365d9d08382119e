#include "GridColors.h"
#include "DisplaySettings.h"
#include "HeatMap.h"
#include "NamedColors.h"
#include "Registry.h"
#include "TemporaryDataFolder.h"
#include "Theme.h"
#include "WriterTest.h"

namespace {

constexpr Color Unset = CellLook::Unset;
constexpr Color ClassColor = 0x123456;

/// Car 12 of a class with a colour of its own, on a track with a section S1.
class GridColors : public WriterTest
{
protected:
    GridColors()
    {
        ResetDisplaySettings();
        SetClassColor(u"GT"_qs, ClassColor);
        TrackRecord.Sections.append().Name = u"S1"_qs;
        SessionRecord.ElapsedSeconds = 1000;
        PitWarningLaps = 12;
        PitAlertLaps = 14;
        PositionsGainedList = {-3, 0, 1, 2, 4};
    }
    ~GridColors() override
    {
        PositionsGainedList.clear();
        ResetDisplaySettings();
    }

    CellLook look(const QString &title, const ResultsCell &cell = {}) const
    {
        const ResultsColumn column = resultsColumn(title);
        return resultsCellLook(column, cell, resultsRowLook(car, 1, options),
                               {SessionRecord, texts, column.section, column.number});
    }
    /// Of what the column's own writer gives.
    CellLook written(const QString &title) const { return look(title, cell(title, car, texts)); }

    TemporaryDataFolder m_folder;
    TCompetitorInfo &car = addCar(u"12"_qs, u"GT"_qs);
    GridOptions options;
    ResultsOptions texts;
};

} // namespace

TEST_F(GridColors, giveEachMarkItsColour)
{
    const struct
    {
        const char16_t *title;
        Mark mark;
        Color background;
        Color textColor = Unset;
    } cases[] = {
        {u"P", Mark::Gained, Lime},
        {u"P", Mark::Lost, Red},
        {u"Nr", Mark::None, ClassColor},
        {u"Nr", Mark::Finished, Black, White},
        {u"CLASS", Mark::None, ClassColor},
        {u"PIC+", Mark::None, ClassColor},
        {u"PIC+", Mark::Gained, Lime},
        {u"STINT", Mark::Warning, ColorWarn},
        {u"LST", Mark::Alert, ColorAlert},
        {u"LTR", Mark::Warning, ColorLappedCar},
        {u"LTR", Mark::Alert, Red},
        {u"ThisPit", Mark::InPits, Red, Black},
        {u"Proj.", Mark::SessionBest, ColorSessionBest},
        {u"S1", Mark::OwnBest, ColorPersonalBest},
        {u"S1", Mark::YellowFlag, Yellow},
        {u"BL_S1", Mark::SessionBest, Unset}, // without the heat map
        {u"BL_S1", Mark::YellowFlag, Yellow},
        {u"Laps", Mark::None, Unset},
        {u"no such column", Mark::None, Unset},
    };
    for (const auto &test : cases) {
        const QString title = QString::fromUtf16(test.title);
        const CellLook shown = look(title, {u"12"_qs, test.mark});
        EXPECT_EQ(shown.background, test.background) << qPrintable(title) << int(test.mark);
        EXPECT_EQ(shown.text, test.textColor) << qPrintable(title) << int(test.mark);
    }
}

TEST_F(GridColors, tellWhatTheCarIsDoing)
{
    car.Status = u"Active"_qs;
    EXPECT_EQ(written(u"Status"_qs).text, Unset);
    car.Status = u"DNF"_qs;
    EXPECT_EQ(written(u"Status"_qs).text, themeColors().faintText);
    car.Status = u"In Pit"_qs;
    EXPECT_EQ(written(u"Status"_qs).background, Red);
    EXPECT_EQ(written(u"LTR"_qs).text, ColorInPits);
    car.TireType = u"P"_qs;
    EXPECT_EQ(written(u"Tire"_qs).background, Black);

    SessionRecord.Decimals = 0;
    car.PitStopList.append().SectionTime = 30'000;
    EXPECT_EQ(written(u"ThisPit"_qs).background, Unset) << "it is over, whatever the decimals";

    for (const auto &[start, color] : {std::pair(5, Lime), {2, Yellow}, {1, Unset}}) {
        car.StartPosition = start;
        car.Position = 1;
        EXPECT_EQ(written(u"Imp"_qs).background, color) << start;
    }
    car.TrackStatus = SessionRecord.TrackStatus = u"C"_qs;
    EXPECT_EQ(written(u"Nr"_qs).text, Aqua);
}

TEST_F(GridColors, shadeRowsAndMarkTeamCars)
{
    RowsToShade = 2;
    options.carColorRows = true;
    const auto background = [&](int row) { return rowLook(&car, row, options).look.background; };
    EXPECT_EQ(background(2), Unset);
    EXPECT_EQ(background(3), ColorShaded);
    EXPECT_EQ(background(5), Unset);
    TeamCarList = u"112,12"_qs;
    HighlightColor = 1;
    EXPECT_EQ(background(3), HighlightColor);
    TeamCarList = u"12,112"_qs;
    BoldFont = true;
    GrowFont = 2;
    EXPECT_EQ(background(3), TeamCarColor);
    EXPECT_FALSE(look(u"Laps"_qs).bold);
    for (const QString &title : {u"Nr"_qs, u"Name"_qs, u"CLASS"_qs}) {
        const CellLook shown = look(title);
        EXPECT_TRUE(shown.bold) << qPrintable(title);
        EXPECT_EQ(shown.fontGrowth, 2);
        EXPECT_EQ(shown.background, title == u"CLASS" ? ClassColor : TeamCarColor);
    }
    car.CarColor = 0xABCDEF;
    EXPECT_EQ(background(3), 0xABCDEF);
}

TEST_F(GridColors, letANameStandOutBehindTheLine)
{
    const auto standsOut = [&](double holdTime, qint64 elapsed) {
        HoldTime = holdTime;
        car.ElapsedTime = elapsed;
        return look(u"Name"_qs).background == WindowTextColor;
    };
    EXPECT_TRUE(standsOut(5'000, 996'000));
    EXPECT_FALSE(standsOut(5'000, 994'000));
    EXPECT_FALSE(standsOut(1, 999'999));
    car.LastLapTime = 90'000;
    EXPECT_TRUE(standsOut(0.5, 960'000));
    EXPECT_FALSE(standsOut(0.5, 950'000));
}

TEST_F(GridColors, warnOfAnEmptyTankInAnyUnit)
{
    car.FuelCapacity = 20;
    car.LapList.resize(1);
    for (const auto &[gallons, color] : {std::pair(17.0, White), {18.5, Yellow}, {19.6, Red}}) {
        car.LapList[0].FuelUsed = gallons;
        for (const bool isMetric : {false, true}) {
            SessionRecord.MetricUnits = isMetric;
            EXPECT_EQ(written(u"FuelUsed"_qs).background, color) << gallons;
        }
    }
}

TEST_F(GridColors, compareSectionsWithTheLeaderInAHeatMap)
{
    setHeatMapColors();
    for (int entry = 0; entry < HeatMapColors.size(); ++entry)
        HeatMapColors[entry].Color = entry;
    TCompetitorInfo &leader = addCar(u"1"_qs);
    for (TCompetitorInfo *one : {&car, &leader})
        one->OptimalLap.SectionTimes = DynArray<TSectionTimes>(1);
    leader.OptimalLap.SectionTimes[0].SectionTime = 30'000;
    LiveOrder = {{}, {1, 0}, {0, 0}};
    const auto entryFor = [&](qint32 time) {
        car.OptimalLap.SectionTimes[0].SectionTime = time;
        return look(u"BS_S1"_qs).background;
    };
    EXPECT_EQ(entryFor(30'000), Unset) << "the heat map is off";
    texts.heatMap = true;
    EXPECT_EQ(entryFor(30'000), 6);
    EXPECT_EQ(entryFor(33'001), 0);
    EXPECT_EQ(entryFor(29'850), 7) << "a threshold itself stays below";
    EXPECT_EQ(look(u"BS_S1"_qs, {{}, Mark::OwnBest}).background, ColorPersonalBest);
    EXPECT_EQ(look(u"BSD_S1"_qs, {{}, Mark::Reference}).background, Unset);
}
