#include "FlagTimes.h"
#include "ProgramTest.h"
#include "StringGrid.h"
#include "WindowKinds.h"

using LayoutTemplatesTest = ProgramTest;

TEST_F(LayoutTemplatesTest, windowsAndColumnsComeBackAsTheyWereSaved)
{
    ScriptedDialogs dialogs;
    TfrmMain &window = program().window;
    MainMenu &menu = window.menu;
    TStringGrid &results = *window.results.sgdSessionResults;
    menu.mnuFlagTimes.click();
    Form *flags = Form::byName(u"frmFlagTimes"_qs);
    ASSERT_TRUE(flags);
    flags->setWindowPosition({30, 40, 500, 200});
    results.setText(4, 0, u"Team"_qs);
    const QString floating = DataFolder + u"floating.ini"_qs,
                  docked = DataFolder + u"docked.ini"_qs;
    dialogs.files = {floating, docked, floating, docked};
    menu.mnuSaveTemplate.click();
    flags->dockInto(*window.pgMain);
    results.setText(4, 0, u"Make"_qs);
    menu.mnuSaveTemplate.click();
    flags->setVisible(false);

    menu.mnuLoadTemplate.click();
    EXPECT_TRUE(flags->isVisible());
    EXPECT_FALSE(flags->isDocked());
    EXPECT_EQ(flags->WindowPosition(), QRect(30, 40, 500, 200));
    EXPECT_EQ(results.text(4, 0), u"Team"_qs);
    menu.mnuLoadTemplate.click();
    EXPECT_EQ(flags->dockSite(), window.pgMain);
    EXPECT_EQ(results.text(4, 0), u"Make"_qs);
}

TEST_F(LayoutTemplatesTest, aLayoutChoosesTheKindOfSessionAndFallsBackToTheProgramSettings)
{
    SettingsFile settings(DataFolder + u"velorin.ini"_qs);
    settings.setNumber(u"SessionResults"_qs, u"HoldTime"_qs, 1234);
    ASSERT_TRUE(settings.update());
    program().window.menu.mnuQualifyingOval.click();
    EXPECT_EQ(SessionRecord.RunType, u"Q"_qs);
    EXPECT_TRUE(TrackRecord.IsOval);
    EXPECT_EQ(HoldTime, 1234);
    EXPECT_FALSE(QFile::exists(DataFolder + u"velorin_QualifyingOval.ini"_qs));
}

TEST_F(LayoutTemplatesTest, aLayoutHidesAnalysesButLeavesToolsToTheUser)
{
    MainMenu &menu = program().window.menu;
    for (MenuItem *item : {&menu.mnuFlagTimes, &menu.mnuRemoteControl, &menu.mnuMapLegend})
        item->click();
    menu.mnuRaceRoad.click();
    EXPECT_FALSE(windowFor(u"frmFlagTimes"_qs)->isVisible());
    EXPECT_TRUE(windowFor(u"frmReplayRemote"_qs)->isVisible());
    EXPECT_TRUE(windowFor(u"frmLegend"_qs)->isVisible());
}

TEST_F(LayoutTemplatesTest, aWindowOpensOverTheMainWindowAndThenStaysWhereItWasPut)
{
    program().window.setWindowPosition({200, 200, 1200, 900});
    MenuItem &item = program().window.menu.mnuFlagTimes;
    item.click();
    Form &flags = *windowFor(item.name);
    EXPECT_NEAR(flags.geometry().center().x(), program().window.geometry().center().x(), 10);
    flags.move(0, 0);
    item.click();
    item.click();
    EXPECT_EQ(flags.pos(), QPoint(0, 0));
}
