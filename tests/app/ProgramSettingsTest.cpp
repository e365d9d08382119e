#include "Archive.h"
#include "CarFigures.h"
#include "CarTracker.h"
#include "CellMarks.h"
#include "FeedSettings.h"
#include "GridWindow.h"
#include "LapStatistics.h"
#include "ProgramTest.h"
#include "StringGrid.h"
#include "WindowKinds.h"

#include <QDir>
#include <QLayout>
#include <QScreen>

using ProgramSettingsTest = ProgramTest;

namespace {

void writeText(const QString &path, const QByteArray &text)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(text);
}

} // namespace

TEST_F(ProgramSettingsTest, settingsSurviveWithWhatUsersAddByHand)
{
    const QString file = DataFolder + u"velorin.ini"_qs;
    writeText(file,
              "[SessionResults]\nLTRThreshold=0.25\nDiffThreshold=1.5\nMaxTrackTime=200000\n"
              "TowThreshold=70000\n"
              "[Layout]\nRowsToShade=0\n[PitStops]\nFuelCapacity=1.5\n[Mine]\nKey=kept\n");
    program().settings.InitForm();
    EXPECT_EQ(LTRThreshold, 0.25);
    EXPECT_EQ(RowsToShade, 1);
    EXPECT_EQ(TankCapacity, 18.5);
    EXPECT_EQ(TowThreshold, 7s) << "in units of 0.1 ms";
    EXPECT_EQ(MaxLapTime, 2min);

    TfrmMain &window = program().window;
    window.menu.mnuMetric.click();
    window.results.sgdSessionResults->setText(4, 0, u"Team"_qs);
    TeamCarList = u"7,12"_qs;
    TankCapacity = 90;
    program().settings.saveProgramSettings();
    program().templates.SaveTemplate(nullptr);
    m_program.reset();
    ResetModel();
    ResetDisplaySettings();

    program().settings.InitForm();
    EXPECT_TRUE(SessionRecord.MetricUnits);
    EXPECT_EQ(program().window.results.sgdSessionResults->text(4, 0), u"Team"_qs);
    EXPECT_EQ(TeamCarList, u"7,12"_qs);
    EXPECT_EQ(TankCapacity, 90);
    EXPECT_EQ(LTRThreshold, 0.25);
    EXPECT_EQ(DiffThreshold, 1.5);
    EXPECT_EQ(MaxTrackTime, 200s);
    EXPECT_EQ(SettingsFile(file).text(u"Mine"_qs, u"Key"_qs), u"kept"_qs);
}

TEST_F(ProgramSettingsTest, aMovedProgramFolderKeepsItsFilesInItself)
{
    const QString file = DataFolder + u"velorin.ini"_qs, former = DataFolder + u"former/"_qs;
    writeText(file, "[Log]\nPath=" + former.toUtf8() + "Logfiles/\n[Database]\nPath=./Races/\n");
    program().settings.InitForm();
    EXPECT_EQ(LogFolder, DataFolder + u"Logfiles/"_qs);
    EXPECT_EQ(DatabaseFolder, DataFolder + u"Races/"_qs);
    EXPECT_EQ(DatabaseLoadFolder, DatabaseFolder);
    EXPECT_EQ(PlaybackFolder, LogFolder);
    EXPECT_FALSE(QFileInfo::exists(former));

    PlaybackFolder = u"/tmp/"_qs;
    program().settings.saveProgramSettings();
    const SettingsFile saved(file);
    EXPECT_EQ(saved.text(u"Log"_qs, u"Path"_qs), u"./Logfiles/"_qs);
    EXPECT_EQ(saved.text(u"Database"_qs, u"LoadPath"_qs), u"./Races/"_qs);
    EXPECT_EQ(saved.text(u"Playback"_qs, u"Path"_qs), u"/tmp/"_qs);
}

TEST_F(ProgramSettingsTest, durationsAreTheSameWithEveryFeed)
{
    writeText(DataFolder + u"velorin.ini"_qs,
              "[PitStops]\nTime=45000\nMinimumRequiredTime=60000\n"
              "[SessionResults]\nTowThreshold=60000\nMaxLapTime=1200000\n");
    program().settings.InitForm();
    const struct
    {
        const char *setting;
        qint64 milliseconds;
        bool (*isExceeded)(qint64 time);
    } cases[] = {
        {"pit stop time", 45'000,
         [](qint64 time) { return time > timeLostInStop(TeamCarRecord()); }},
        {"required pit stop", 60'000,
         [](qint64 time) {
             CellLook look;
             markShortStop(look, time - 1);
             return look.background == CellLook::Unset;
         }},
        {"tow threshold", 60'000,
         [](qint64 time) {
             TCompetitorInfo car;
             car.Laps = 2;
             car.LapList.resize(3);
             car.LapList[1].LapTime = car.LapList[2].LapTime = timeUnits(90'000);
             car.LapList[2].MinGapOnStraights = qint32(time);
             return IsValidLap(car, 2);
         }},
        {"slow laps", 1'200'000, [](qint64 time) { return time > SlowLapTime({}); }},
    };
    for (const int factor : {1, 10})
        for (const auto &[setting, milliseconds, isExceeded] : cases) {
            SessionRecord.TimeUnitFactor = factor;
            EXPECT_FALSE(isExceeded(milliseconds * factor)) << setting << factor;
            EXPECT_TRUE(isExceeded(milliseconds * factor + 1)) << setting << factor;
        }
}

TEST_F(ProgramSettingsTest, anArchiveBringsSettingsAndNothingElse)
{
    ScriptedDialogs dialogs;
    const QString archive = DataFolder + u"settings.zip"_qs;
    const QString other = DataFolder + u"other"_qs;
    writeText(other, "[Team]\nTeamCars=7\n");
    writeText(DataFolder + u"velorin"_qs, "the program");
    MenuItem &import = program().window.menu.mnuImportSettings;
    for (const QString &name : {u"../velorin.ini"_qs, u"sub/velorin.ini"_qs, u"sub\\velorin.ini"_qs,
                                u"/velorin.ini"_qs, u"velorin"_qs, u".."_qs}) {
        ASSERT_TRUE(createArchive(archive, {{other, u"velorin.ini"_qs}, {other, name}}));
        dialogs.files = {archive};
        import.click();
        EXPECT_FALSE(QFile::exists(DataFolder + u"velorin.ini"_qs)) << name.toStdString();
    }
    ASSERT_TRUE(createArchive(archive, {{other, u"velorin.ini"_qs}}));
    dialogs.files = {archive};
    import.click();
    EXPECT_EQ(TeamCarList, u"7"_qs);
}

TEST_F(ProgramSettingsTest, aFileThatIsLoadedStaysAsItIs)
{
    const QString file = DataFolder + u"other.ini"_qs;
    writeText(file, "[Team]\nTeamCars=7\n");
    const QByteArray before = bytesOf(file);
    program().window.show();
    windowFor(u"F3"_qs)->dockInto(*program().window.pgMain); // it closes, as the file has no place
    ScriptedDialogs dialogs;
    dialogs.files = {file};
    program().window.menu.mnuLoadSettings.click();
    EXPECT_EQ(TeamCarList, u"7"_qs);
    EXPECT_TRUE(windowFor(u"F3"_qs)->isHidden());
    EXPECT_EQ(bytesOf(file), before);
}

TEST_F(ProgramSettingsTest, aRaceKeepsItsLayoutWhenThoseOfAPracticeAreLoaded)
{
    MainMenu &menu = program().window.menu;
    program().RMonDecoder.CreateFilters();
    InputBuffer.append("$B,5,\"Race\"\r\n$A,\"7\",\"7\",1,\"A\",\"B\",\"USA\",1\r\n");
    decodeInput();
    menu.mnuRaceRoad.setChecked(true);
    const QString file = DataFolder + u"other.ini"_qs;
    writeText(file, "[frmMain]\nmnuPracticeRoad=1\nmnuMetric=1\n");
    ScriptedDialogs dialogs;
    dialogs.files = {file};
    menu.mnuLoadSettings.click();
    EXPECT_TRUE(menu.mnuMetric.isChecked());
    EXPECT_TRUE(menu.mnuRaceRoad.isChecked()) << "its windows are saved there at the end";
}

TEST_F(ProgramSettingsTest, aPasswordStaysHereAndWithItsHost)
{
    ScriptedDialogs dialogs;
    const QString archive = DataFolder + u"settings.zip"_qs, unpacked = DataFolder + u"other/"_qs;
    const QString file = DataFolder + u"logging.config"_qs;
    writeText(file, "[FTP]\nHostName=logs.example.org\nPassword=s3cret\n");
    dialogs.files = {archive};
    program().window.menu.mnuExportSettings.click();
    ASSERT_TRUE(extractArchive(archive, unpacked));
    const QString exported = unpacked + u"logging.config"_qs;
    EXPECT_EQ(SettingsFile(exported).text(u"FTP"_qs, u"HostName"_qs), u"logs.example.org"_qs);
    EXPECT_FALSE(bytesOf(exported).contains("s3cret"));

    const QString unwritable = u"Graph_1.ini"_qs; // then the import ends early
    QDir(DataFolder).mkdir(unwritable);
    for (const char *host : {"Logs.example.org", "elsewhere.example.org"}) {
        writeText(exported, QByteArray("[FTP]\nHostName=") + host);
        ASSERT_TRUE(
            createArchive(archive, {{exported, u"logging.config"_qs}, {exported, unwritable}}));
        dialogs.files = {archive};
        program().window.menu.mnuImportSettings.click();
        EXPECT_EQ(bytesOf(file).contains("s3cret"), *host == 'L') << host;
    }
}

TEST_F(ProgramSettingsTest, theArchiveGetsThePresentSettingsIfTheUserWantsThem)
{
    MainMenu &menu = program().window.menu;
    ScriptedDialogs dialogs;
    const QString archive = DataFolder + u"settings.zip"_qs, unpacked = DataFolder + u"other/"_qs;
    writeText(DataFolder + u"velorin.ini"_qs, "[frmMain]\nmnuMetric=0\n");
    menu.mnuMetric.click();
    for (const Answer answer : {Answer::Cancel, Answer::No, Answer::Yes}) {
        dialogs.files = {archive};
        dialogs.answers = {answer};
        menu.mnuExportSettings.click();
        EXPECT_EQ(QFileInfo::exists(archive), answer != Answer::Cancel);
        if (answer == Answer::Cancel)
            continue;
        ASSERT_TRUE(extractArchive(archive, unpacked));
        EXPECT_EQ(
            SettingsFile(unpacked + u"velorin.ini"_qs).boolean(u"frmMain"_qs, u"mnuMetric"_qs),
            answer == Answer::Yes);
    }
}

TEST_F(ProgramSettingsTest, largeFontsComeBackWithRoomForThemselves)
{
    const QByteArray columns = "[SessionResults]\nColumnTitle_0=Nr\nColumnWidth_0=90\n";
    writeText(DataFolder + u"velorin.ini"_qs,
              "[frmMain]\nmnuRaceRoad=1\n[Application]\nFontSize=22\nRowSpace=6\n"
              "[LiveSections]\nFontSize=21\n"
                  + columns);
    writeText(DataFolder + u"velorin_RaceRoad.ini"_qs,
              "[LiveSections]\nFontSize=8\n" + columns); // saved before it was chosen
    program().settings.InitForm();
    program().templates.loadCheckedLayout();
    TfrmMain &window = program().window;
    const TStringGrid &grid = *window.results.sgdSessionResults;
    ASSERT_EQ(grid.font().pointSize(), 22);
    EXPECT_EQ(window.sections.sgdLiveSections->font().pointSize(), 21);
    EXPECT_EQ(grid.defaultRowHeight(), grid.textHeight() + 4 + 6);
    window.showFlag(u"UNFLAGGED"_qs, White);
    EXPECT_LE(window.sgdSessionStatus->parentWidget()->layout()->minimumSize().width(),
              window.screen()->availableSize().width());
}

TEST_F(ProgramSettingsTest, openWindowsFollowTheResetFontAndThenTheirOwn)
{
    program().window.show();
    auto *laps = dynamic_cast<GridWindow *>(windowFor(u"F4"_qs));
    laps->show();
    laps->refresh();
    ScriptedDialogs dialogs;
    dialogs.fonts = {QFont(laps->font().family(), 22), QFont(laps->font().family(), 26)};
    const TStringGrid &grid = *laps->findChild<TStringGrid *>();
    for (const auto &[item, points] :
         {std::pair(&program().window.menu.mnuResetFonts, 22), std::pair(&laps->mnuSetFont, 26)}) {
        item->click();
        ASSERT_EQ(grid.font().pointSize(), points);
        for (int column = 1; column < grid.columnCount(); ++column)
            EXPECT_GE(grid.columnWidth(column), grid.textWidth(grid.text(column, 0))) << column;
    }
}

TEST_F(ProgramSettingsTest, oneFontForAllWindowsHoldsForLaterOnesAndForTheNextDay)
{
    const QByteArray old = "FontName=Serif\nFontSize=8\n";
    writeText(DataFolder + u"velorin.ini"_qs,
              "[frmMain]\nmnuRaceRoad=1\n[TrackMap]\nFontName=Serif\nFontSize=9\n[F1]\n" + old);
    writeText(DataFolder + u"velorin_RaceRoad.ini"_qs,
              "[Clock]\nNumber=1\n[Clock_0]\nFont=Serif\n[F4]\nVisible=1\n" + old);
    program().settings.InitForm();
    ScriptedDialogs dialogs;
    dialogs.fonts = {QFont(u"Sans Serif"_qs, 22)};
    program().window.menu.mnuResetFonts.click();
    // One that was saved with another font, and one that never was.
    for (const QString &name : {u"F1"_qs, u"frmFlagTimes"_qs})
        EXPECT_EQ(windowFor(name)->font().pointSize(), 22) << name.toStdString();

    for (QWidget *widget : std::initializer_list<QWidget *>{
             &program().window, program().window.results.sgdSessionResults})
        widget->setFont(QFont(u"Serif"_qs, 8)); // as the program starts
    program().settings.InitForm();
    program().templates.loadCheckedLayout();
    EXPECT_EQ(program().window.results.sgdSessionResults->font().pointSize(), 22);
    for (const QString &name : {u"F4"_qs, u"frmPitWindows"_qs})
        EXPECT_EQ(windowFor(name)->font().pointSize(), 22) << name.toStdString();
    const std::vector<Form *> clocks = windowsOf(*windowKind(u"frmCustomWindow"_qs));
    ASSERT_EQ(clocks.size(), 1U);
    EXPECT_EQ(clocks[0]->font().family(), u"Sans Serif");
    windowFor(u"frmCarTracker"_qs);
    EXPECT_EQ(PrimaryMap->look.MapFont.font.pointSize(), 9) << "the map's texts have their own";

    auto &laps = dynamic_cast<GridWindow &>(*windowFor(u"F4"_qs));
    dialogs.fonts = {QFont(u"Serif"_qs, 12)};
    laps.mnuSetFont.click();
    program().templates.SaveTemplate(nullptr);
    laps.setFont({});
    program().templates.loadCheckedLayout();
    EXPECT_EQ(laps.font().pointSize(), 12) << "chosen later";
}

TEST_F(ProgramSettingsTest, aFileCanCheckOptionsThatTheMenusHide)
{
    writeText(DataFolder + u"velorin.ini"_qs,
              "[frmMain]\nmnuCalculateQRollingLapAverage=1\nmnuVsBL=0\nmnuVsCarBestSplits=1\n");
    program().settings.InitForm();
    EXPECT_TRUE(CalculateRollingLaps);
    EXPECT_EQ(program().window.sections.reference(), LiveOptions::OwnBestSplits);
}
