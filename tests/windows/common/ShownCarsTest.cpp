#include "ShownCars.h"
#include "CarFilter.h"
#include "Cars.h"
#include "DisplaySettings.h"
#include "DriverRatings.h"
#include "FilterMenu.h"
#include "HeatMap.h"
#include "ModelSettings.h"
#include "Printing.h"
#include "Registry.h"
#include "Rivals.h"
#include "RowColors.h"
#include "SettingsFile.h"
#include "TemporaryDataFolder.h"

#include <gtest/gtest.h>

namespace {

/// The prototypes 1 and 12 lead the GT cars 2 and 3.
class ShownCars : public testing::Test
{
protected:
    ShownCars()
    {
        ResetModel();
        SetClassColor(u"LMP"_qs, 0x111111);
        SetClassColor(u"GT"_qs, 0x222222);
        LiveOrder.growTo(1);
        for (const QString &number : {u"1"_qs, u"12"_qs, u"2"_qs, u"3"_qs}) {
            addCar(number, number.startsWith(u'1') ? u"LMP"_qs : u"GT"_qs);
            LiveOrder.append({CompetitorList.size() - 1, 0});
        }
        ClassList[0].LeaderIndex = 0;
        ClassList[1].LeaderIndex = 2;
        classes.section = u"frmTest"_qs;
    }
    ~ShownCars() override
    {
        ResetModel();
        ResetDisplaySettings();
    }

    static void setTeam(const QString &numbers)
    {
        TeamCarList = numbers;
        TeamCarIndex = FindOrAddCompetitor(teamCarNumbers().value(0));
    }
    static QString passing(const CarFilter &filter)
    {
        QStringList numbers;
        for (const TCompetitorInfo &car : CompetitorList)
            if (filter.passes(car))
                numbers += car.Number;
        return numbers.join(u' ');
    }

    TemporaryDataFolder folder;
    FilterMenu classes{u"mnuClasses"_qs, u"Classes"_qs, u"ClassMenus.ini"_qs};
};

} // namespace

TEST_F(ShownCars, passAFilterByMarkTeamAndClass)
{
    CompetitorList[0].Selected = true;
    showTeamClassOnly(classes);
    EXPECT_EQ(passing({.excludeOtherClasses = true, .classes = &classes}), u"1 12 2 3"_qs)
        << "without a team car no class is another one";
    setTeam(u"3,12"_qs);
    EXPECT_EQ(passing({.showAll = false}), u"1"_qs);
    EXPECT_EQ(passing({.showAll = false, .withTeamCars = true}), u"1 12 3"_qs);
    EXPECT_EQ(passing({.excludeOtherClasses = true}), u"2 3"_qs);
    showTeamClassOnly(classes);
    EXPECT_EQ(passing({.classes = &classes}), u"2 3"_qs);
    CompetitorList[0].ClassName.clear();
    EXPECT_EQ(passing({.classes = &classes}), u"1 2 3"_qs) << "no item could bring it back";

    const CarFilter ours{.excludeOtherClasses = true, .classes = &classes};
    EXPECT_EQ(ours.contradiction(), QString());
    classes.showOnly(u"LMP"_qs);
    EXPECT_TRUE(ours.contradiction().contains(u"GT"));
}

TEST_F(ShownCars, areFoundInAReplayAfterTheLiveOnesChangedPlaces)
{
    ReplayState.Competitors = CompetitorList.clone();
    std::swap(ReplayState.Competitors[0], ReplayState.Competitors[3]);
    ReplayState.Active = true;
    EXPECT_EQ(shownCar(u"3"_qs), &ReplayState.Competitors[0]);
    EXPECT_EQ(shownCar(u"4"_qs), nullptr);
}

TEST_F(ShownCars, takeTheColoursOfCarTeamAndClass)
{
    setTeam(u"12,2"_qs);
    HighlightColor = 0x333333;
    TCompetitorInfo &other = CompetitorList[0];
    EXPECT_EQ(rowLook(&other, 2).look.background, ColorShaded);
    EXPECT_EQ(rowLook(&other, 2).identityLook().background, 0x111111);
    EXPECT_EQ(rowLook(&CompetitorList[1], 2).identityLook().background, TeamCarColor);
    EXPECT_EQ(rowLook(&CompetitorList[2], 2).look.background, HighlightColor);

    other.CarColor = other.PenColor = 0x808080;
    const CellLook own = rowLook(&other, 1, {.carColorRows = true}).look;
    EXPECT_EQ(own.background, 0x808080);
    EXPECT_EQ(own.text, Black) << "its pen could not be read";
    EXPECT_EQ(classColor(u"of another session"_qs), CellLook::Unset);
    EXPECT_EQ(ClassList.size(), 2);
}

TEST_F(ShownCars, areHotAgainstTheLeaderOfTheirClass)
{
    setHeatMapColors();
    const qint32 times[] = {30'000, 0, 33'500, 33'500};
    for (int car = 0; car < 4; ++car)
        CompetitorList[car].BestLap.SectionTimes.append().SectionTime = times[car];
    const auto heat = [](int index) {
        const TCompetitorInfo &car = CompetitorList[index];
        return heatMapColor(car, leaderFor(car), &TCompetitorInfo::BestLap, 0);
    };
    EXPECT_EQ(heat(1), CellLook::Unset);
    EXPECT_EQ(heat(3), HeatMapColors[0].Color);
    CompareWithClassLeader = true;
    EXPECT_EQ(heat(3), HeatMapColors[6].Color);
}

TEST_F(ShownCars, haveDriversWhoseRatingsShareAFileWithTheFilters)
{
    FilterMenu ratings{u"mnuRatings"_qs, u"Driver Ratings"_qs, u"Drivers.txt"_qs};
    ratings.section = u"BestLap"_qs;
    setDriverRating(u"Ann Lee"_qs, u" Gold "_qs);
    ASSERT_TRUE(ratings.passes(DriverRatings().of(u"ANN LEE"_qs)));
    ratings.findByCaption(u"Gold"_qs)->click();
    setDriverRating(u"Ann Lee"_qs, u"Iron"_qs);
    EXPECT_EQ(DriverRatings().of(u"Ann Lee"_qs), u"Iron"_qs);
    EXPECT_TRUE(SettingsFile(DataFolder + u"Drivers.txt"_qs).hasKey(u"BestLap"_qs, u"mnuGold"_qs));
}
