#include "CarSettings.h"
#include "Docking.h"
#include "Legend.h"
#include "MapTest.h"
#include "PostPitCar.h"
#include "PrimaryMap.h"
#include "ReplayedView.h"

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPushButton>
#include <QTest>

namespace {

using Kind = TfrmCarTracker::Kind;

class MapWindow : public MapTest
{
protected:
    void SetUp() override
    {
        MapTest::SetUp();
        m_map = std::make_unique<TfrmCarTracker>(Kind::Primary);
    }
    void showRace()
    {
        simulate(6);
        m_map->resize(1200, 700);
        m_map->show();
    }
    void drag(QPoint from, QPoint way, Qt::KeyboardModifiers keys = {})
    {
        for (const auto &[type, point] : {std::pair(QEvent::MouseButtonPress, from),
                                          {QEvent::MouseMove, from + way},
                                          {QEvent::MouseButtonRelease, from + way}}) {
            QMouseEvent event(type, point, point, Qt::LeftButton, Qt::LeftButton, keys);
            QApplication::sendEvent(m_map->DisplayImage, &event);
        }
        m_map->refresh();
    }
    const std::vector<MapLabel> &labels() const { return m_map->DisplayImage->picture().labels; }
    static void type(QLineEdit *edit, const QString &text)
    {
        edit->setText(text);
        Q_EMIT edit->editingFinished();
    }

    std::unique_ptr<TfrmCarTracker> m_map;
};

TEST_F(MapWindow, StoredOptionsKeepToTheirLimitsAndFurtherMapsHaveColoursOfTheirOwn)
{
    SettingsFile settings(
        write(u"t.ini"_qs,
              "[TrackMap]\nSmoothFactor=4\nTrackWidth=0\nCautionSpeed=0\nAngle=90\n"
              "TeamCarColor=5\nTrackColor=6\nLabelColor=8\nCarFontSize=14\nPitColor=9\n"
              "[Map_]\nTrackColor=7\nAngle=10\nmnuSideBySide=1\nFontSize=17\nPitColor=4\n"));
    TfrmCarTracker further(Kind::Further);
    for (int round = 0; round < 2; ++round) {
        m_map->LoadSettings(settings);
        further.LoadSettings(settings);
        const MapLook &look = further.look;
        EXPECT_EQ(std::tuple(look.SmoothFactor, look.TrackWidth, CautionSpeed, look.CarAlpha),
                  std::tuple(10, 5, 50.0, 191));
        EXPECT_EQ(std::tuple(look.PostPitCarColor, look.TrackColor, look.LabelColor),
                  std::tuple(5, 7, 8));
        EXPECT_EQ(std::pair(look.CarFont.font.pointSize(), look.MapFont.font.pointSize()),
                  std::pair(14, 17));
        EXPECT_EQ(further.projection.Angle, 10);
        EXPECT_TRUE(further.menu.mnuSideBySide.isChecked());
        EXPECT_EQ(std::pair(primaryMapLook().TrackColor, ColorInPits), std::pair(6, 9));
        m_map->SaveSettings(settings);
        further.SaveSettings(settings);
        m_map->look = further.look = {};
    }
}

TEST_F(MapWindow, ThePrimaryMapLivesInThePanelUnlessItHasAWindow)
{
    PanelSite panel(u"pnlTrackMap"_qs, {});
    SettingsFile settings(DataFolder + u"t.ini"_qs);
    m_map->LoadSettings(settings);
    EXPECT_EQ(m_map->dockSite(), &panel);
    m_map->menu.mnuDockMap.click();
    EXPECT_TRUE(m_map->isWindow() && m_map->isVisible() && panel.isHidden());
    m_map->SaveSettings(settings);
    m_map->close();
    QApplication::processEvents();
    EXPECT_EQ(m_map->dockSite(), &panel);
    m_map->LoadSettings(settings);
    EXPECT_TRUE(m_map->isWindow() && m_map->isVisible());
}

TEST_F(MapWindow, OnlyTheStartAsksForAMissingMapAndTheChoiceIsKept)
{
    m_map->LoadSettings(SettingsFile(write(u"t.ini"_qs, "[TrackMap]\nfilename=gone.csv\n")));
    m_map->onChange(Change::Cleared, -1);
    EXPECT_TRUE(m_user.asked.isEmpty());

    ASSERT_TRUE(feed::writeMapFiles(feed::makeTrack(true, 12), mapFile()));
    SettingsFile(MainSettingsFile(), SettingsFile::Direct)
        .setText(u"TrackMap"_qs, u"filename"_qs, u"gone.csv"_qs);
    m_user.files = {mapFile()};
    askForMissingMap();
    EXPECT_EQ(m_user.asked, QStringList(u"Load Track Map"_qs));
    EXPECT_NEAR(TrackRecord.MapLength, 2414, 1);
    EXPECT_EQ(SettingsFile(MainSettingsFile()).text(u"TrackMap"_qs, u"filename"_qs), u"map.csv");

    m_map->takeCircle();
    m_user.files = {mapFile()};
    m_map->menu.mnuLoadMap.click();
    EXPECT_FALSE(
        SettingsFile(MainSettingsFile()).boolean(m_map->section(), u"mnuCircleTrack"_qs, true));

    QFile::remove(mapFile());
    m_map->onChange(Change::Cleared, -1);
    EXPECT_EQ(m_user.asked.size(), 2);
}

TEST_F(MapWindow, ACircleThatNoFeedGaveALengthAsksForItWhenItIsChosen)
{
    m_map->takeCircle();
    m_user.texts = {u"2.5"_qs};
    m_map->menu.mnuCircleTrack.click();
    EXPECT_TRUE(m_map->menu.mnuCircleTrack.isChecked());
    EXPECT_EQ(TrackRecord.TrackLength, 2.5);
    m_map->menu.mnuCircleTrack.click();
    EXPECT_FALSE(m_map->menu.mnuCircleTrack.isChecked());
    ASSERT_TRUE(feed::writeMapFiles(feed::makeTrack(true, 12), mapFile()));
    ASSERT_TRUE(m_map->LoadMapFile(mapFile()));
    EXPECT_NEAR(TrackRecord.TrackLength, 1.5, 0.01); // a map has its own
}

TEST_F(MapWindow, LabelsKeepClearOfEachOtherInEveryDisplayType)
{
    showRace();
    for (MenuItem *type :
         {&m_map->menu.mnuDisplayTypeVsBestLap, &m_map->menu.mnuDisplayTypeSummary}) {
        type->click();
        m_map->refresh();
        ASSERT_EQ(labels().size(), 17u);
        for (const MapLabel &label : labels()) {
            EXPECT_TRUE(m_map->DisplayImage->rect().contains(label.place));
            for (const MapLabel &other : labels())
                EXPECT_TRUE(&other == &label || !other.place.intersects(label.place));
        }
    }
    EXPECT_EQ(m_map->DisplayImage->cars().markers.size(), 12u);
    EXPECT_EQ(m_map->DisplayImage->cars().shadows.size(), 1u);
}

TEST_F(MapWindow, ThePictureIsKeptUntilAComparedLapOrTheFlagChanges)
{
    showRace();
    m_map->menu.mnuHideAllCars.click();
    m_map->menu.mnuDisplayTypeVsBestSplits.click();
    const auto afterLap = [this] {
        m_map->onChange(Change::Laps, -1);
        m_map->refresh();
        return m_map->DisplayImage->grab().toImage();
    };
    const QImage before = afterLap();
    m_map->look.TrackWidth = 20; // shows whether it is drawn anew
    EXPECT_EQ(afterLap(), before);
    CompetitorList[TeamCarIndex].OptimalLap.SectionTimes[GetSectionIndex(u"S03"_qs)].SectionTime -=
        1;
    const QImage after = afterLap();
    EXPECT_NE(after, before);
    m_map->look.TrackWidth = 5;
    SessionRecord.TrackStatus = u"Y"_qs;
    EXPECT_NE(afterLap(), after);
}

TEST_F(MapWindow, InThePastTheCarsAreWhereTheyWereThen)
{
    showRace();
    const TLapTimes lap = TeamCarRecord().LapList[2];
    const int section = GetSectionIndex(u"S05"_qs);
    const TSectionTimes &time = lap.SectionTimes[section];
    ShowReplayedMoment(time.ElapsedTime - time.SectionTime / 2);
    setMilliseconds(5000);
    m_map->refresh();
    const std::vector<CarMarker> markers = m_map->DisplayImage->cars().markers;
    ShowLiveSession();

    const TSectionData &data = TrackRecord.Sections[section];
    const QPointF middle =
        pointAt(m_map->projection.ScreenPoints, (data.StartDistance + data.EndDistance) / 2);
    ASSERT_EQ(markers.size(), 12u);
    EXPECT_LT((markers.back().centre - middle).manhattanLength(), 2);
}

TEST_F(MapWindow, ADraggedLabelStaysWhereItWasPutAndAClickMovesNothing)
{
    showRace();
    m_map->menu.mnuDisplayTypeVsBestLap.click();
    m_map->refresh();
    const MapLabel label = labels()[4];
    const TSectionData &section = TrackRecord.Sections[label.index];
    drag(label.place.center(), {});
    EXPECT_EQ(section.LabelX, 0);

    drag(label.place.center(), {40, 30});
    EXPECT_EQ(labels()[0].index, label.index);
    EXPECT_LE(
        (labels()[0].place.topLeft() - label.place.topLeft() - QPoint(40, 30)).manhattanLength(),
        2);
    EXPECT_EQ(SettingsFile(TrackDefinitionFile()).integer(section.Name, u"X"_qs), section.LabelX);

    const QPoint stored(section.LabelX, section.LabelY);
    m_map->menu.mnuCircleTrack.click(); // it has no use for the place, and leaves it alone
    m_map->refresh();
    EXPECT_TRUE(labels().empty());
    m_map->menu.mnuCircleTrack.click();
    EXPECT_EQ(QPoint(section.LabelX, section.LabelY), stored);

    drag({5, 5}, {30, 0}, Qt::ControlModifier);
    EXPECT_EQ(m_map->projection.Angle, -3);
    drag({5, 5}, {}, Qt::ShiftModifier);
    EXPECT_EQ(section.LabelX, 0);
}

TEST_F(MapWindow, CustomLabelsAreAddedCutAndKept)
{
    showRace();
    m_user.texts = {u"3"_qs, u"Hairpin"_qs, {}, {}};
    m_map->menu.mnuAddCustom.click();
    ASSERT_EQ(CustomLabels.size(), 3u);
    EXPECT_EQ(CustomLabels[2].Caption, u"3");
    m_user.answers = {Answer::No};
    m_user.texts = {u"1"_qs};
    m_map->menu.mnuClearCustomLabels.click();
    m_map->menu.mnuLoadLabels.click();
    ASSERT_EQ(CustomLabels.size(), 1u);
    EXPECT_EQ(CustomLabels[0].Caption, u"Hairpin");
}

TEST_F(MapWindow, NumbersAndAnglesAreConverted)
{
    for (const auto &[answer, alpha] :
         {std::pair("5", 25), {"120", 255}, {"75", 191}, {"x", 191}}) {
        m_user.texts = {QString::fromLatin1(answer)};
        m_map->menu.mnuCarTransparency.click();
        EXPECT_EQ(m_map->look.CarAlpha, alpha);
    }
    EXPECT_EQ(m_user.asked.last(), u"'x' is not a valid integer value");
    for (const auto &[before, after] : {std::pair(100, 135), {315, 0}, {350, 0}}) {
        m_map->projection.Angle = before;
        QMouseEvent click(QEvent::MouseButtonDblClick, {}, {}, Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(m_map->DisplayImage, &click);
        EXPECT_EQ(m_map->projection.Angle, after);
    }
}

TEST_F(MapWindow, AHiddenCarLeavesTheMapUntilItIsNamedAgain)
{
    showRace();
    for (const size_t shown : {11u, 12u}) {
        m_user.texts = {TeamCarList, u"Active"_qs};
        m_map->menu.mnuHideCar.click();
        m_map->refresh();
        EXPECT_EQ(m_map->DisplayImage->cars().markers.size(), shown);
    }
}

TEST_F(MapWindow, APageIsPrintedWithoutTouchingTheWindowButNotForAnUnknownCar)
{
    showRace();
    m_map->menu.mnuDisplayTypeVsBestLap.click();
    const QImage before = m_map->grabMap().toImage();
    const QString page = DataFolder + u"map.pdf"_qs;
    m_user.files = {page};
    m_map->menu.mnuCompare2Cars.setChecked(true);
    m_map->compared = {TeamCarList, u"999"_qs, {}, {}};
    m_map->menu.mnuPrint.click();
    EXPECT_EQ(m_user.asked, QStringList(u"Car #2:999 not valid for comparison"_qs));
    EXPECT_FALSE(QFile::exists(page));

    m_map->menu.mnuPrint.click();
    EXPECT_GT(QFileInfo(page).size(), 10000);
    EXPECT_EQ(m_map->DisplayImage->grab().toImage(), before);
}

TEST_F(MapWindow, TheLegendHasWhatTheMapCanShow)
{
    const auto texts = [this] {
        QStringList all;
        for (const LegendEntry &entry : legendCars(m_scene))
            all += entry.text;
        return all.join(u',');
    };
    SessionRecord.RunType = u"R"_qs;
    EXPECT_EQ(texts(), u"Race Leader,On Track,In Pit Lane,Lapped Cars");
    SessionRecord.RunType = u"P"_qs;
    m_menu.mnuHidePitCars.setChecked(true);
    EXPECT_EQ(texts(), u"On Track,Out Lap");

    m_menu.mnuUseClassColor.setChecked(true);
    EXPECT_EQ(legendCars(m_scene).back().marker.fill, m_scene.look.SlowColor);
    for (const QString &name : {u"GT"_qs, u"P2"_qs})
        FindOrAddClass(name, true);
    EXPECT_EQ(legendCars(m_scene).back().marker.fill, DefaultCarColor) << "cars keep their class's";
}

TEST_F(MapWindow, PostPitTimesArePublishedOnceTheyAreNumbers)
{
    TfrmPostPitCar window;
    window.show();
    type(window.team.start, u"20.5"_qs);
    type(window.team.end, u"24"_qs);
    EXPECT_EQ(std::pair(PitStopTime, PitStopRange), std::pair(20500ms, 3500ms));
    QTest::keyClicks(window.team.start, u"7"_qs);
    QTest::keyClick(window.team.start, Qt::Key_Escape);
    QTest::keyClick(window.team.start, Qt::Key_Return);
    EXPECT_EQ(PitStopTime, 20500ms);
    type(window.second.car, u"P1"_qs);
    type(window.second.start, u"30"_qs);
    type(window.second.range, u"9"_qs);
    EXPECT_EQ(SecondPostPitCar.car, u"P1");
    EXPECT_EQ(PitStopRange, 3500ms);
    type(window.second.start, u"2x"_qs);
    EXPECT_EQ(SecondPostPitCar.car, u"");

    TeamCarList = u"1,12,2"_qs;
    type(window.team.car, u" 2"_qs);
    EXPECT_EQ(TeamCarList, u"2,1,12");
}

TEST_F(MapWindow, FuelFiguresFollowEachOtherAndNoEconomyStaysNone)
{
    simulate(3);
    TrackRecord.TrackLength = 2.5;
    TCompetitorInfo &car = CompetitorList[TeamCarIndex];
    car.YellowFuelEconomy = 0;
    for (const bool isMetric : {false, true}) {
        SessionRecord.MetricUnits = isMetric;
        TfrmPostPitCar window;
        window.show();
        type(window.edtCustomFuelCapacity, isMetric ? u"75.708236"_qs : u"20"_qs);
        type(window.green.perTank, u"40"_qs);
        EXPECT_EQ(window.green.perLap->text(), isMetric ? u"1.893" : u"0.500");
        EXPECT_EQ(window.green.economy->text(), QStringView(isMetric ? u"47.043" : u"5.000"));
        window.btnApply->click();
        EXPECT_NEAR(car.GreenFuelEconomy, 5, 0.001);
        EXPECT_NEAR(car.FuelCapacity, 20, 0.001);
        EXPECT_EQ(car.YellowFuelEconomy, 0);
    }
}

TEST_F(MapWindow, TheFuelCalculatorFollowsTheCarUnlessSomebodyTypes)
{
    simulate(3);
    TCompetitorInfo &car = CompetitorList[TeamCarIndex];
    car.FuelCapacity = 20;
    TfrmPostPitCar window;
    window.show();
    const auto use = [&](double fuel) {
        car.LapList[car.Laps].FuelUsed = fuel;
        window.onChange(Change::Tick, -1);
        return window.edtCustomFuelUsed->text();
    };
    type(window.green.perLap, u"0.9"_qs);
    EXPECT_EQ(use(5), u"5.000") << "whatever is tried out beside it";
    EXPECT_EQ(window.green.perLap->text(), u"0.9");
    QTest::keyClicks(window.edtCustomFuelAvailable, u"1"_qs);
    EXPECT_EQ(use(6), u"5.000");
    type(window.edtCustomFuelCapacity, u"18"_qs);
    EXPECT_EQ(use(7), u"5.000");
    window.btnApply->click();
    EXPECT_EQ(std::pair(car.FuelCapacity, car.LapList[car.Laps].FuelUsed), std::pair(18.0, 7.0));
    EXPECT_EQ(use(8), u"8.000");

    TCompetitorInfo nextSession;
    nextSession.Number = car.Number;
    loadFuelFigures(nextSession);
    EXPECT_EQ(nextSession.FuelCapacity, 18);
}

} // namespace
