#include "DockHost.h"
#include "FlagTimes.h"
#include "ProgramTest.h"
#include "Registry.h"
#include "RunningOrder.h"
#include "SessionStore.h"
#include "StringGrid.h"
#include "WindowKinds.h"

#include <QSplitter>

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
    program().templates.finishLoading();
    EXPECT_TRUE(flags->isVisible());
    EXPECT_FALSE(flags->isDocked());
    EXPECT_EQ(flags->WindowPosition(), QRect(30, 40, 500, 200));
    EXPECT_EQ(results.text(4, 0), u"Team"_qs);
    menu.mnuLoadTemplate.click();
    program().templates.finishLoading();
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

TEST_F(LayoutTemplatesTest, aRaceStaysOneWhateverLayoutTheUserWants)
{
    program().RMonDecoder.CreateFilters();
    for (const auto &[run, kind] :
         {std::pair("Race", u"R"_qs), {"Saturday 8 Hour", u"Q"_qs}, {"Test Session 4", u"T"_qs}}) {
        InputBuffer.append(QByteArray("$B,5,\"") + run
                           + "\"\r\n$A,\"7\",\"7\",1,\"A\",\"B\",\"\",1\r\n");
        decodeInput();
        program().window.menu.mnuQualifyingRoad.click();
        program().templates.finishLoading();
        EXPECT_EQ(SessionRecord.RunType, kind) << run;
        Query stored = SessionInfoTable.select({});
        ASSERT_TRUE(stored.next());
        EXPECT_EQ(stored.text("RunType"), kind) << run;
    }
}

TEST_F(LayoutTemplatesTest, aTimeGearRaceStaysOneWhateverItIsCalled)
{
    program().TimeGearDecoder.CreateFilters();
    int number = 0;
    for (const char *run : {"Race 1", "TCR Race 1", "US GT Race"}) {
        ++number;
        const QByteArray nr = QByteArray::number(number);
        InputBuffer.append("$R\xA6N\xA6" + nr
                           + "\xA6TST1\xA6"
                             "Cup\xA6SC\xA6"
                           + run
                           + "\xA6R\xA6"
                             "0\r\n");
        decodeInput();
        EXPECT_EQ(SessionRecord.RunType, u"R"_qs) << run;
        if (CompetitorList.isEmpty())
            FindOrAddCompetitor(u"7"_qs, -1, true);
        program().window.menu.mnuPracticeRoad.setChecked(false);
        program().window.menu.mnuPracticeRoad.click();
        program().templates.finishLoading();
        EXPECT_EQ(SessionRecord.RunType, u"R"_qs) << run;
    }
}

TEST_F(LayoutTemplatesTest, windowsStayWhenASessionOfAnotherKindHasNoLayoutOfItsOwn)
{
    TfrmMain &window = program().window;
    MainMenu &menu = window.menu;
    const auto begin = [&](const char *run) {
        InputBuffer.append(QByteArray("$B,") + run + "\"\r\n");
        decodeInput();
        program().templates.finishLoading();
    };
    const auto shown = [&] {
        QStringList names;
        for (const Form *form : Form::all())
            if (form->isVisible() && form != &window)
                names += form->name() + (form->isDocked() ? u" docked"_qs : QString());
        names.sort();
        return names;
    };
    const auto columns = [&] { return window.results.sgdSessionResults->rowTexts(0).join(u'|'); };
    program().RMonDecoder.CreateFilters();
    window.show();
    program().templates.loadCheckedLayout();
    menu.mnuSaveSettings.click(); // before any analysis is open
    for (MenuItem *item : {&menu.mnuFlagTimes, &menu.mnuScoreboard, &menu.mnuAddGraph,
                           &menu.mnuAddCustom, &menu.mnuRunningOrder})
        item->click();
    windowFor(u"frmRunningOrder"_qs)->dockInto(*window.pgMain);
    const QStringList windows = shown();
    EXPECT_GE(windows.size(), 5);

    begin("1,\"Practice");
    EXPECT_TRUE(menu.mnuPracticeRoad.isChecked());
    EXPECT_EQ(shown(), windows);
    window.results.sgdSessionResults->setText(4, 0, u"Team"_qs);
    ASSERT_TRUE(program().templates.SaveTemplate(nullptr));
    begin("2,\"Race");
    EXPECT_TRUE(menu.mnuRaceRoad.isChecked());
    EXPECT_EQ(shown(), windows);
    EXPECT_TRUE(columns().contains(u"|Team|")) << "the user's own stay, too";
    window.results.sgdSessionResults->setText(4, 0, u"Make"_qs);

    menu.mnuFlagTimes.click();
    begin("3,\"Warmup");
    EXPECT_TRUE(menu.mnuPracticeRoad.isChecked());
    EXPECT_EQ(shown(), windows) << "as that layout was saved";
    EXPECT_TRUE(columns().contains(u"|Team|"));
}

TEST_F(LayoutTemplatesTest, tabsKeepTheirOrderAndWhichIsInFront)
{
    TfrmMain &window = program().window;
    window.show();
    const QStringList saved{u"F4"_qs, u"frmFlagTimes"_qs, u"F3"_qs};
    for (const QString &name : saved)
        windowFor(name)->dockInto(*window.pgMain);
    window.pgMain->setCurrentIndex(2);
    const QString file = DataFolder + u"tabs.ini"_qs;
    ScriptedDialogs dialogs;
    dialogs.files = {file, file};
    window.menu.mnuSaveTemplate.click();
    for (const QString &name : saved)
        windowFor(name)->Undock();

    window.menu.mnuLoadTemplate.click();
    program().templates.finishLoading();
    QStringList tabs;
    for (int tab = 1; tab < window.pgMain->count(); ++tab)
        tabs += window.pgMain->formAt(tab)->name();
    EXPECT_EQ(tabs, saved);
    EXPECT_EQ(window.pgMain->currentIndex(), 2);
}

TEST_F(LayoutTemplatesTest, tabsHaveTheirTitlesBeforeTheyAreOpened)
{
    QByteArray settings;
    for (const char *name : {"F1", "F2", "F3", "F4", "frmLapChart", "frmRunningOrder"})
        settings += QByteArray("[") + name
            + "]\nDocked=1\nDockSite=pgMain\nmnuShowByDrivers=1\nmnuSectionAnalysis=1\n";
    writeFile(u"velorin.ini"_qs, settings);
    program().templates.loadCheckedLayout();
    TfrmMain &window = program().window;
    TabSite &tabs = *window.pgMain;
    tabs.setCurrentIndex(0);
    window.show();
    ASSERT_GE(tabs.count(), 7);
    for (int tab = 1; tab < tabs.count(); ++tab) {
        const QString title = tabs.tabText(tab);
        tabs.setCurrentIndex(tab);
        EXPECT_EQ(tabs.tabText(tab), title);
    }
}

TEST_F(LayoutTemplatesTest, aDockedWindowThatWasClosedStaysClosed)
{
    TfrmMain &window = program().window;
    window.show();
    const QString file = DataFolder + u"closed.ini"_qs;
    ScriptedDialogs dialogs;
    dialogs.files = {file, file};
    Form &panel = *windowFor(u"frmLinearMap"_qs), &tab = *windowFor(u"F4"_qs);
    panel.dockInto(*window.pnlRightSide);
    tab.dockInto(*window.pgMain);
    TfrmDockHost &host = TfrmDockHost::instance();
    windowFor(u"F1"_qs)->dockInto(*host.pgPageControl);
    host.show();
    for (Form *form : std::initializer_list<Form *>{&panel, &tab, &host})
        form->close();
    window.menu.mnuSaveTemplate.click();
    window.menu.mnuLoadTemplate.click();
    program().templates.finishLoading();
    EXPECT_TRUE(panel.isHidden() && tab.isHidden() && host.isHidden());
    EXPECT_EQ(panel.dockSite(), window.pnlRightSide) << "where it opens again";
}

TEST_F(LayoutTemplatesTest, aLayoutHidesAnalysesButLeavesToolsToTheUser)
{
    MainMenu &menu = program().window.menu;
    menu.mnuSaveSettings.click();
    for (MenuItem *item : {&menu.mnuFlagTimes, &menu.mnuRemoteControl, &menu.mnuMapLegend})
        item->click();
    menu.mnuRaceRoad.click();
    program().templates.finishLoading();
    EXPECT_FALSE(windowFor(u"frmFlagTimes"_qs)->isVisible());
    EXPECT_TRUE(windowFor(u"frmReplayRemote"_qs)->isVisible());
    EXPECT_TRUE(windowFor(u"frmLegend"_qs)->isVisible());

    for (MenuItem *item : {&menu.mnuFlagTimes, &menu.mnuExcelExport, &menu.mnuSaveSettings})
        item->click();
    for (const QString &name : {u"frmFlagTimes"_qs, u"frmExcelInterface"_qs})
        windowFor(name)->hide();
    menu.mnuPracticeRoad.click();
    program().templates.finishLoading();
    EXPECT_TRUE(windowFor(u"frmFlagTimes"_qs)->isVisible());
    EXPECT_FALSE(windowFor(u"frmExcelInterface"_qs)->isVisible()) << "he has done his export";
}

TEST_F(LayoutTemplatesTest, aKeyClosesAWindowThatIsDockedInAPanel)
{
    TfrmMain &window = program().window;
    window.setWindowPosition({0, 0, 740, 600});
    window.show();
    Form &order = *windowFor(u"frmRunningOrder"_qs);
    order.dockInto(*window.pnlMainSide);
    for (const bool isShown : {false, true, false}) {
        window.menu.mnuRunningOrder.click();
        EXPECT_EQ(order.isVisible(), isShown);
    }
}

TEST_F(LayoutTemplatesTest, theRunningOrderHasTheWidthThatWasSaved)
{
    TfrmMain &window = program().window;
    window.setWindowPosition({0, 0, 1200, 600});
    window.show();
    auto &order = dynamic_cast<TfrmRunningOrder &>(*windowFor(u"frmRunningOrder"_qs));
    const QString floating = DataFolder + u"floating.ini"_qs,
                  narrow = DataFolder + u"narrow.ini"_qs, wide = DataFolder + u"wide.ini"_qs;
    ScriptedDialogs dialogs;
    std::map<QString, int> widths;
    order.show();
    for (const QString &file : {floating, wide, narrow}) {
        if (file == wide)
            order.dockInto(*window.pnlMainSide);
        if (file == narrow)
            order.mnuShowDetails.click();
        dialogs.files = {file};
        window.menu.mnuSaveTemplate.click();
        widths[file] = order.width();
    }
    EXPECT_LT(widths[narrow], widths[wide]);
    for (const QString &file : {wide, narrow, floating, wide, floating, narrow}) {
        dialogs.files = {file};
        window.menu.mnuLoadTemplate.click();
        program().templates.finishLoading();
        EXPECT_EQ(order.width(), widths[file]) << file.toStdString();
    }
}

TEST_F(LayoutTemplatesTest, panelsKeepTheirSharesAlsoWhileTheAnnouncementsAreHidden)
{
    TfrmMain &window = program().window;
    window.show();
    const QString file = DataFolder + u"panels.ini"_qs;
    ScriptedDialogs dialogs;
    dialogs.files = {file, file};
    window.menu.mnuHideAnnouncements.click();
    auto &rows = dynamic_cast<QSplitter &>(*window.pgMain->parentWidget());
    rows.setSizes({300, 200, 0});
    const QList<int> sizes = rows.sizes();
    window.menu.mnuSaveTemplate.click();
    rows.setSizes({200, 300, 0});
    windowFor(u"F4"_qs)->dockInto(*window.pgMaster);
    windowFor(u"F4"_qs)->bringUp();
    ASSERT_FALSE(rows.isVisible());
    window.menu.mnuLoadTemplate.click();
    program().templates.finishLoading();
    EXPECT_NEAR(rows.sizes()[0], sizes[0], 5) << "they had another height in all";
}

TEST_F(LayoutTemplatesTest, aWindowOpensOverTheMainWindowAndThenStaysWhereItWasPut)
{
    program().window.setWindowPosition({40, 100, 740, 600});
    MenuItem &item = program().window.menu.mnuPitLaneMonitor;
    item.click();
    Form &monitor = *windowFor(item.name);
    EXPECT_TRUE(program().window.geometry().intersects(monitor.geometry()));
    monitor.move(0, 0);
    item.click();
    item.click();
    EXPECT_EQ(monitor.pos(), QPoint(0, 0));
}

TEST_F(LayoutTemplatesTest, panelsKeepTheirSharesOfEachScreen)
{
    writeFile(u"large.ini"_qs,
              "[Layout]\nTopHeight=1200\nSectionsHeight=600\n"
              "[Announcements]\nWindowHeight=300\n");
    ScriptedDialogs dialogs;
    dialogs.files = {DataFolder + u"large.ini"_qs};
    TfrmMain &window = program().window;
    window.showNormal();
    window.menu.mnuLoadTemplate.click();
    program().templates.finishLoading();
    for (const int height : {700, 1400, 900}) {
        window.resize(1200, height);
        const double sections = window.pgMain->height();
        EXPECT_NEAR(window.results.sgdSessionResults->height() / sections, 2, 0.02);
        EXPECT_NEAR(window.lstAnnouncements->height() / sections, 0.5, 0.02);
    }
}
