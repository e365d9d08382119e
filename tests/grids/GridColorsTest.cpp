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
        DisplaySession = SessionRecord;
        DisplaySession.ElapsedSeconds = 1000;
        SessionRecord.PitWarningThreshold = 12;
        SessionRecord.PitAlertThreshold = 14;
        PositionsGainedList = {-3, 0, 1, 2, 4};
    }
    ~GridColors() override
    {
        PositionsGainedList.clear();
        ResetDisplaySettings();
    }

    ShownCell painted(const QString &title, const QString &text) const
    {
        return resultsCellLook(resultsColumn(title), text, resultsRowLook(car, 1, options),
                               options);
    }

    TemporaryDataFolder m_folder;
    TCompetitorInfo &car = addCar(u"12"_qs, u"GT"_qs);
    GridOptions options;
};

} // namespace

TEST_F(GridColors, takeTheMarksFromTheText)
{
    const struct
    {
        const char16_t *title, *text, *shown;
        Color background;
        Color textColor = Unset;
    } cases[] = {
        {u"P", u"*3", u"3", Lime},
        {u"P", u"-3", u"3", Red},
        {u"MKR", u"*\u2B9D", u"\u2B9D", Lime},
        {u"Nr", u"12", u"12", ClassColor},
        {u"Nr", u"K12", u"12", Black, White},
        {u"Nr", u"C12", u"12", Black, Aqua},
        {u"CLASS", u"GT", u"GT", ClassColor},
        {u"Team", u"A*Team", u"A*Team", Unset},
        {u"Tire", u"P", u"P", Black, White},
        {u"Status", u"Active", u"Active", Unset},
        {u"Status", u"In Pit", u"In Pit", Red, White},
        {u"ThisPit", u"12", u"12", Red, White},
        {u"ThisPit", u"12.345", u"12.345", Unset},
        {u"LST", u"(11.5)", u"(11.5)", Unset},
        {u"LST", u"(12.5)", u"(12.5)", Orange},
        {u"LST", u"14", u"14", Red},
        {u"Diff", u"*1L", u"1L", Silver},
        {u"LTR", u"**0:05", u"0:05", Red},
        {u"LTR", u"0:05P", u"0:05", Unset, Blue},
        {u"Imp", u"1", u"1", Yellow},
        {u"Imp", u"4", u"4", Lime},
        {u"Imp", u"-3", u"-3", Unset},
        {u"P+", u"-3", u"3", Red},
        {u"P+", u"*2", u"2", Lime},
        {u"Proj.", u"**90.000", u"90.000", Purple},
        {u"S1", u"1.234G", u"1.234", Unset},
        {u"S1", u"*1.234", u"1.234", Lime},
        {u"S1", u"**1.234Y", u"1.234", Yellow, 0x600060}, // purple that can be read on it
        {u"BL_S1", u"**1.234", u"1.234", Unset},
        {u"Laps", u"7", u"7", Unset},
    };
    for (const auto &test : cases) {
        const ShownCell cell =
            painted(QString::fromUtf16(test.title), QString::fromUtf16(test.text));
        const std::string name = QString::fromUtf16(test.title).toStdString() + ' '
            + QString::fromUtf16(test.text).toStdString();
        EXPECT_EQ(cell.text, QString::fromUtf16(test.shown)) << name;
        EXPECT_EQ(cell.look.background, test.background) << name;
        EXPECT_EQ(cell.look.text, test.textColor) << name;
    }
    car.Number = u"C12"_qs;
    EXPECT_EQ(painted(u"Nr"_qs, u"C12"_qs).text, u"C12"_qs) << "it is the car's own letter";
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
    EXPECT_FALSE(painted(u"Laps"_qs, u"7"_qs).look.bold);
    for (const QString &title : {u"Nr"_qs, u"Name"_qs, u"CLASS"_qs}) {
        const CellLook look = painted(title, u"12"_qs).look;
        EXPECT_TRUE(look.bold) << title.toStdString();
        EXPECT_EQ(look.fontGrowth, 2);
        EXPECT_EQ(look.background, title == u"CLASS" ? ClassColor : TeamCarColor);
    }
    car.CarColor = 0xABCDEF;
    EXPECT_EQ(background(3), 0xABCDEF);
}

TEST_F(GridColors, letANameStandOutBehindTheLine)
{
    const auto standsOut = [&](double holdTime, qint64 elapsed) {
        HoldTime = holdTime;
        car.ElapsedTime = elapsed;
        return painted(u"Name"_qs, u"A Lee"_qs).look.background == WindowTextColor;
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
    EXPECT_EQ(painted(u"FuelUsed"_qs, u"18.5"_qs).look.background, Yellow);
    EXPECT_EQ(painted(u"FuelUsed"_qs, u"19.6"_qs).look.background, Red);
    DisplaySession.MetricUnits = true;
    EXPECT_EQ(painted(u"FuelUsed"_qs, u"19.6"_qs).look.background, White);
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
        return painted(u"BS_S1"_qs, u"x"_qs).look.background;
    };
    EXPECT_EQ(entryFor(30'000), Unset) << "the heat map is off";
    options.heatMap = true;
    EXPECT_EQ(entryFor(30'000), 6);
    EXPECT_EQ(entryFor(33'001), 0);
    EXPECT_EQ(entryFor(29'850), 7) << "a threshold itself stays below";
    EXPECT_EQ(painted(u"BS_S1"_qs, u"*x"_qs).look.background, ColorPersonalBest);
    EXPECT_EQ(painted(u"BSD_S1"_qs, u"<x>"_qs).look.background, Unset);
}
