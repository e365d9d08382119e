#include "ClearSession.h"
#include "LapChartPopUp.h"
#include "LapCharts.h"
#include "LiveTest.h"
#include "NamedColors.h"

#include <QLabel>

namespace {

class LapChartTest : public LiveTest
{
protected:
    void SetUp() override
    {
        LiveTest::SetUp();
        for (const auto &[number, className] :
             {std::pair(u"12"_qs, u"GT"_qs), {u"7"_qs, u"P"_qs}, {u"3K"_qs, u"GT"_qs}}) {
            FindOrAddClass(className, true);
            addCar(number, className);
        }
        m_chart.resize(400, 300);
        m_chart.show();
    }

    /// In this order, a second apart.
    void runLap(const QString &numbers)
    {
        int position = 0;
        for (const QString &number : numbers.split(u' ')) {
            TCompetitorInfo &driven = car(number);
            driven.LapList.growTo(++driven.Laps + 1);
            TLapTimes &lap = driven.LapList[driven.Laps];
            lap.LapNumber = driven.Laps;
            lap.Position = ++position;
            lap.LapTime = 60'000;
            lap.ElapsedTime = driven.Laps * 60'000 + position * 1000;
            lap.LapStatus = u"T"_qs;
            *LapChartPlace(driven.Laps, position) = LapChartEntry(driven, driven.Laps);
        }
        m_chart.refresh();
    }
    QString shown()
    {
        QStringList rows;
        for (const QStringList &row : savedCsv(m_chart))
            rows += row.join(u',');
        return rows.join(u' ');
    }

    TfrmLapChart m_chart;
    TStringGrid &m_grid = m_chart.sgdResults;
};

TEST_F(LapChartTest, LettersAreExportedAndPaintedAsColours)
{
    runLap(u"7 3K 12"_qs);
    runLap(u"3K 12"_qs);
    TLapTimes &lap = car(u"12"_qs).LapList[1];
    lap.LapStatus = u"P"_qs;
    lap.LeaderLap = 2;
    LapChartPlace(1, 3)->TrackStatus = u"Y"_qs;
    m_chart.refresh();
    EXPECT_EQ(shown(), u"P,0,1,2 1,,7,3K 2,,3K,12 3,,12YP-, 4,,, 5,,,"_qs);
    m_chart.mnuUseClassColors.click(); // the classes have none
    const CellView cell = m_grid.cell(2, 3);
    EXPECT_EQ(cell.text, u"12"_qs);
    EXPECT_EQ(cell.look.background, Yellow);
    EXPECT_EQ(cell.look.frame, ColorInPits);
    EXPECT_EQ(cell.look.topLine, Black);
    EXPECT_EQ(m_grid.cell(3, 1).look.background, CellLook::Unset); // that K is no flag

    ClearModel();
    m_chart.refresh();
    EXPECT_EQ(shown(), u"P 1 2 3 4 5"_qs);
    SessionRecord.RunType = u"P"_qs;
    m_chart.refresh();
    EXPECT_EQ(m_chart.windowTitle(), u"Lap Chart only valid for Race Sessions"_qs);
}

TEST_F(LapChartTest, CarsMoveUpWhenAClassIsLeftOutAndGapsAreToThoseInTheChart)
{
    runLap(u"3K 7 12"_qs);
    m_chart.mnuExcludeOtherClasses.click(); // no class is ours
    m_chart.ppmMenu.root.findByName(u"mnuP"_qs)->click();
    EXPECT_EQ(shown(), u"P,0,1 1,,3K 2,,12 3,, 4,, 5,,"_qs);
    m_grid.onSelect(2, 2);
    QStringList details;
    for (const QLabel *label :
         {m_chart.labNr, m_chart.labLapTime, m_chart.labLeader, m_chart.labBehindLeader,
          m_chart.labCarInFront, m_chart.labGapBehind})
        details += label->text();
    EXPECT_EQ(details.join(u' '), u"12 1:00.000 3K 2.000 3K 2.000"_qs);
    EXPECT_EQ(m_grid.cell(2, 2).look.background, Aqua);
    m_grid.onDoubleClick(2, 1);
    EXPECT_EQ(TimeCards().at(0)->CardCar, u"3K"_qs);

    m_chart.mnuAllClasses.click();
    EXPECT_EQ(shown(), u"P,0,1 1,,3K 2,,7 3,,12 4,, 5,,"_qs);
    m_chart.mnuAllClasses.click();
    EXPECT_EQ(shown(), u"P 1 2 3 4 5"_qs);
    car(u"7"_qs).ClassName.clear();
    m_chart.refresh();
    EXPECT_EQ(shown(), u"P,0,1 1,,7 2,, 3,, 4,, 5,,"_qs) << "it can't be left out";
}

TEST_F(LapChartTest, APlaceThatNobodySawStaysFree)
{
    runLap(u"7 3K 12"_qs);
    runLap(u"7"_qs);
    car(u"7"_qs).LapList[1] = {}; // the program has joined since
    *LapChartPlace(1, 1) = {};
    m_chart.refresh();
    EXPECT_EQ(shown(), u"P,0,1,2 1,,,7 2,,3K, 3,,12, 4,,, 5,,,"_qs);
    m_grid.onSelect(2, 2);
    EXPECT_EQ(m_chart.labNr->text() + m_chart.labLeader->text() + m_chart.labCarInFront->text(),
              u"3K"_qs);
    m_chart.ppmMenu.root.findByName(u"mnuP"_qs)->click();
    EXPECT_EQ(shown(), u"P,0,1 1,,3K 2,,12 3,, 4,, 5,,"_qs) << "it was car 7's";
}

TEST_F(LapChartTest, TheViewFollowsNewLapsUnlessTheUserLooksBack)
{
    for (int lap = 0; lap < 40; ++lap)
        runLap(u"7"_qs);
    EXPECT_FALSE(m_grid.cellRect(41, 1).isEmpty());
    m_grid.setLeftColumn(3);
    runLap(u"7"_qs);
    EXPECT_EQ(m_grid.leftColumn(), 3);
}

TEST_F(LapChartTest, TheViewOfTheLatestLapsKeepsThoseOfOurClass)
{
    TeamCarIndex = 0;
    ClassList[car(u"12"_qs).ClassIndex].LeaderIndex = 0;
    for (int lap = 0; lap < 40; ++lap)
        runLap(lap == 20 ? u"7"_qs : u"7 12"_qs);
    EXPECT_EQ(m_grid.leftColumn() + m_grid.visibleColumnCount(), m_grid.columnCount())
        << "the leader's last lap is whole";
    for (int lap = 0; lap < 80; ++lap)
        runLap(lap % 2 ? u"7"_qs : u"7 12"_qs);
    EXPECT_FALSE(m_grid.cellRect(80, 1).isEmpty());
}

TEST_F(LapChartTest, HidingKeepsTheOptionsButNotThatItIsHidden)
{
    SettingsFile atExit(OwnSettingsFile());
    m_chart.SaveSettings(atExit);
    m_chart.mnuCarColors.click();
    m_chart.hide(); // as the program does with every window after it has saved

    TfrmLapChart afterRestart;
    afterRestart.FormCreate();
    EXPECT_TRUE(afterRestart.mnuCarColors.isChecked());
    EXPECT_TRUE(SettingsFile(OwnSettingsFile()).boolean(u"frmLapChart"_qs, u"Visible"_qs));
}

} // namespace
