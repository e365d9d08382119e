#include "CSVImporter.h"
#include "Cars.h"
#include "ExcelInterface.h"
#include "LapStatistics.h"
#include "LapTimesCsv.h"
#include "ProgramTest.h"
#include "QuickPrint.h"
#include "Registry.h"
#include "SimulatedFeed.h"
#include "Stints.h"
#include "StringGrid.h"
#include "WindowKinds.h"

#include <QCheckBox>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProcess>
#include <QPushButton>
#include <QTcpServer>
#include <QTcpSocket>

class ExchangeTest : public ProgramTest
{
protected:
    void decode(const QByteArray &lines)
    {
        program().window.show();
        InputBuffer.append(lines);
        decodeInput();
        program().display.UpdateDisplays();
    }
    template <class Window>
    Window &open(MenuItem &item, const QString &name)
    {
        item.click();
        auto *window = static_cast<Window *>(Form::byName(name));
        EXPECT_TRUE(window->isVisible());
        return *window;
    }
    /// The importer's last line.
    QString import(const QString &file, std::deque<Answer> answers = {Answer::Yes})
    {
        auto &window = open<TfrmCSVImporter>(program().window.menu.mnuImport, u"frmCSVImporter"_qs);
        m_dialogs.answers = std::move(answers);
        window.edtFile->setText(file);
        EXPECT_FALSE(program().input.isPaused()) << "the race is shown until the import begins";
        window.btnImport->click();
        EXPECT_TRUE(waitFor([&] { return !window.isBusy(); }));
        window.btnClose->click();
        EXPECT_FALSE(program().input.isPaused());
        return window.memProgress->toPlainText().section(u'\n', -1);
    }
    static QString outputOf(const QString &program, const QStringList &arguments)
    {
        QProcess other;
        other.start(program, arguments);
        other.waitForFinished();
        return QString::fromUtf8(other.readAllStandardOutput() + other.readAllStandardError());
    }
    /// The pages' header, and a line per row with the sheet's name and each cell's type and value.
    static QStringList readWorkbook(const QString &file)
    {
        return outputOf(u"/usr/bin/python3"_qs,
                        {u"-c"_qs, uR"(
import openpyxl, sys
book = openpyxl.load_workbook(sys.argv[1])
print(book.active.oddHeader.left.text)
for sheet in book:
    for row in sheet.rows:
        print(sheet.title, *["%s:%s" % (cell.data_type, cell.value) for cell in row], "", sep="|"))"_qs,
                         file})
            .split(u'\n');
    }
    /// Without the speeds, from which the track's length is only estimated.
    static QString lapsOfSession()
    {
        LapTimesTable table = lapTimesTable(false);
        for (LapTimesTable::Lap &lap : table.laps)
            lap.speed = 0;
        return lapTimesCsv(table);
    }
    /// How often somebody had been lapped when he ended a lap.
    static int lappedLaps()
    {
        int number = 0;
        for (const TCompetitorInfo &car : CompetitorList)
            for (const TLapTimes &lap : car.LapList)
                number += lap.LeaderLap > lap.LapNumber;
        return number;
    }
    static TCompetitorInfo &carAt(int place) { return CompetitorList[LiveOrder[place].Index]; }

    ScriptedDialogs m_dialogs;
};

TEST_F(ExchangeTest, anExportedSessionComesBackWithItsLapsAndItsOrder)
{
    using enum feed::RunKind;
    for (const auto &[isTimeGear, run] :
         {std::pair{false, Race}, {true, Race}, {false, Practice}, {true, Practice}}) {
        program().session.ClearData();
        decode(simulatedFeed(isTimeGear, 20, {run}));
        const QString laps = lapsOfSession(), order = numbers(LiveOrder);
        const double length = SessionRecord.TrackLength;
        const qint64 bestTime = carAt(1).BestLapTime;
        const int lapped = run == Race ? lappedLaps() : 0;
        EXPECT_EQ(lapped > 0, run == Race);
        QString file;
        program().exports.SaveCSV(false, [&file](const QString &name) { file = name; });
        ASSERT_TRUE(waitFor([&] { return !file.isEmpty(); }));

        for (const bool isRestored : {false, true}) {
            SCOPED_TRACE(file.toStdString() + (isRestored ? " restored" : ""));
            if (isRestored) {
                const QString database = SessionDatabase.file();
                program().session.ClearData();
                SessionRecord.TimeUnitFactor = 11 - SessionRecord.TimeUnitFactor; // the other one
                OpenSessionDatabase(database, false, DatabaseFileKind::Chosen);
                LoadSessionFromDatabase();
            } else {
                ASSERT_EQ(import(file).left(15), u"Imported 8 cars"_qs);
            }
            EXPECT_EQ(SessionRecord.SessionCode, u"CSV"_qs);
            EXPECT_EQ(lapsOfSession(), laps);
            EXPECT_EQ(numbers(LiveOrder), order);
            EXPECT_EQ(carAt(1).BestLapTime, bestTime);
            EXPECT_NEAR(SessionRecord.TrackLength, length, 0.01); // by rounded speeds
            EXPECT_EQ(run == Race ? lappedLaps() : 0, lapped);
            EXPECT_FALSE(AreStopsKnown(carAt(1)));
        }
    }
}

TEST_F(ExchangeTest, anImportReplacesNothingUnasked)
{
    decode(simulatedFeed(false, 10));
    const QString laps = lapsOfSession(), database = SessionDatabase.file();
    const QByteArray good = "Car,Driver Name,Lap,LapTime,MPH\n7,Ash,1,62,90\n";
    EXPECT_EQ(import(writeFile(u"bad.csv"_qs, good + "7,Ash,x,62,90")).left(11), u"*** Line 3:"_qs);
    const QString file = writeFile(u"good.csv"_qs, good);
    EXPECT_EQ(import(file, {Answer::No}), u"Nothing was imported."_qs);
    EXPECT_EQ(lapsOfSession(), laps);
    EXPECT_EQ(SessionDatabase.file(), database);

    import(file);
    EXPECT_EQ(numbers(LiveOrder), u"7"_qs);
    import(file);
    EXPECT_EQ(QDir(DatabaseFolder).entryList({u"good_CSV*.abs"_qs}).size(), 2);
}

TEST_F(ExchangeTest, aClassificationIsImportedAsResults)
{
    const QString file = writeFile(u"results.csv"_qs,
                                   "Place;Nr;Name;Class;Laps;Total Tm;Best Tm\n"
                                   "1;9;Oak;P2;50;1:10:00,25;1:23,9\n2;7;Ash;GT;50;1:10:01,5;1:22\n"
                                   "3;3;Yew;GT;50;;1:24\nDNF;8;Ivy;GT;49;;1:24\n"
                                   "4;4;Fir;GT;49;1:10:00;1:24\n5;5;Elm;GT;3;;1:25,1\n");
    ASSERT_EQ(import(file).left(15), u"Imported 6 cars"_qs);
    for (const bool isRestored : {false, true}) {
        if (isRestored) {
            const QString database = SessionDatabase.file();
            program().session.ClearData();
            OpenSessionDatabase(database, false, DatabaseFileKind::Chosen);
            LoadSessionFromDatabase();
        }
        EXPECT_EQ(numbers(LiveOrder), u"9 7 3 4 8 5"_qs);
        const TCompetitorInfo &second = carAt(2);
        EXPECT_EQ((std::tuple{second.ClassName, second.Laps, second.BestLapTime,
                              second.TimeBehindLeader}),
                  (std::tuple{u"GT"_qs, 50, timeUnits(82'000), timeUnits(1250)}));
    }
}

TEST_F(ExchangeTest, lapsKeepTheirClassAndTheTimeOfTheRace)
{
    import(writeFile(u"laps.csv"_qs,
                     "Nr,Class,Lap,Lap Time,Race Time,Diff\n"
                     "7,GT,2,1:02,2:05.5,1\n8,P2,1,1:01,1:01.5,0\n"));
    const TCompetitorInfo &car = CompetitorList[0];
    EXPECT_EQ(car.ClassName, u"GT"_qs);
    EXPECT_EQ(car.ElapsedTime, timeUnits(125'500));
}

class ImportBesideFeedTest : public ExchangeTest, public testing::WithParamInterface<bool>
{
protected:
    void connect()
    {
        m_server.listen(QHostAddress::LocalHost);
        writeFile(u"velorin.ini"_qs,
                  "[Application]\nIdletimeout=600\n[Primary]\nAddr=127.0.0.1\nPort="
                      + QByteArray::number(m_server.serverPort()));
        program().window.menu.mnuConnecttoTimingScoring.setChecked(true);
        program().feed.ConnectToTimingScoring(false);
        ASSERT_TRUE(m_server.waitForNewConnection(10000));
        m_client = m_server.nextPendingConnection();
    }
    /// Until it is logged.
    void send(const QByteArray &lines)
    {
        m_client->write(lines);
        ASSERT_TRUE(
            waitFor([&] { return bytesOf(program().logs.log.fileName()).endsWith(lines); }));
        waitFor([] { return false; }, 50); // only then it is passed on to the decoders
    }
    QByteArray race(int minutes)
    {
        QByteArray lines;
        for (const qint64 end = m_feed.clock() + minutes * 60'000; m_feed.clock() < end;)
            lines += m_feed.next();
        return lines;
    }
    void importOneLap()
    {
        import(writeFile(u"lap.csv"_qs, "Car,Driver Name,Lap,LapTime,MPH\n7,Ash,1,62.0001,90\n"));
    }

    feed::FeedSource m_feed{{.runs = {feed::RunKind::Race}, .lines = 9, .cars = 8},
                            feed::makeEncoder(GetParam())};
    QTcpServer m_server;
    QTcpSocket *m_client = nullptr;
};

TEST_P(ImportBesideFeedTest, theLiveRunLosesNoLineAndNoLap)
{
    const QByteArray before = race(10), meanwhile = race(10);
    decode(before + meanwhile);
    const QString laps = lapsOfSession(), order = numbers(LiveOrder);
    const qint64 rows = SessionLogTable.count();
    m_program.reset();
    SetUp();
    program().session.ClearData();

    connect();
    send(before);
    decodeInput();
    const QString database = SessionDatabase.file();
    importOneLap();
    importOneLap();
    send(meanwhile);
    program().input.ProcessInputBuffer();
    EXPECT_EQ(numbers(LiveOrder), u"7"_qs);
    EXPECT_TRUE(bytesOf(program().logs.log.fileName()).contains(meanwhile));

    program().window.menu.mnuNew.click();
    decodeInput();
    EXPECT_EQ(SessionDatabase.file(), database);
    EXPECT_EQ(SessionLogTable.count(), rows);
    EXPECT_EQ(lapsOfSession(), laps);
    EXPECT_EQ(numbers(LiveOrder), order);
}

TEST_P(ImportBesideFeedTest, connectingAfterwardsGoesOnInTheStoredRun)
{
    program().session.ClearData();
    decode(race(10));
    const QString database = SessionDatabase.file();
    const qint64 rows = SessionLogTable.count(), unit = SessionRecord.TimeUnitFactor;
    importOneLap();
    connect();
    send(m_feed.state());
    send(race(3));
    decodeInput();
    EXPECT_EQ(SessionDatabase.file(), database);
    EXPECT_GT(SessionLogTable.count(), rows);
    EXPECT_EQ(SessionRecord.TimeUnitFactor, unit);
}

TEST_P(ImportBesideFeedTest, aRunThatTheUserClearsLosesNoStoredLap)
{
    program().session.ClearData();
    connect();
    send(race(15));
    decodeInput();
    MainMenu &menu = program().window.menu;
    const QString database = SessionDatabase.file(), cars = numbers(LiveOrder);
    const qint64 rows = SessionLogTable.count();
    menu.mnuNew.click();
    EXPECT_EQ(numbers(LiveOrder), cars) << "it asks first";

    m_dialogs.answers = {Answer::Yes};
    menu.mnuNew.click();
    EXPECT_TRUE(lapTimesTable(false).laps.empty());
    EXPECT_FALSE(HasSeenAllLaps(CompetitorList[0])) << "what is counted since is not all";
    EXPECT_FALSE(CompetitorList[0].LastName.isEmpty());
    send(race(5));
    decodeInput();
    EXPECT_EQ(SessionDatabase.file(), database);
    EXPECT_GT(SessionLogTable.count(), rows);
    // The lap and the stint that each car was in go on there.
    const auto isStored = [](const QString &rows) { return SessionDatabase.query(rows).next(); };
    EXPECT_FALSE(isStored(u"SELECT 1 FROM Stints WHERE StartTime IS NULL OR EndLap IS NULL "
                          "GROUP BY Number HAVING count(*) > 1 OR StartTime IS NULL"_qs));
    EXPECT_FALSE(isStored(u"SELECT 1 FROM SectionLog "
                          "WHERE Lap > (SELECT max(Laps) + 1 FROM SessionLog)"_qs));

    // The item of the connection brings the run back, too.
    importOneLap();
    menu.mnuConnecttoTimingScoring.click();
    EXPECT_TRUE(menu.mnuConnecttoTimingScoring.isChecked() && program().feed.isRunning());
    EXPECT_EQ(SessionDatabase.file(), database);
}

INSTANTIATE_TEST_SUITE_P(BothFormats, ImportBesideFeedTest, testing::Bool());

TEST_F(ExchangeTest, theWorkbookHasNumbersAndTextsAndFollowsOurCars)
{
    decode(simulatedFeed(true, 10));
    for (TCompetitorInfo &car : CompetitorList)
        car.ClassIndex = car.Position == 3 ? 1 : 0;
    TCompetitorInfo &ours = carAt(2);
    TeamCarList = ours.Number;
    program().options.setTeamCar();
    ours.LapList[1].Driver = u"=1+1"_qs;
    ours.LapList[1].LapTime = 83'456 * SessionRecord.TimeUnitFactor;
    TStringGrid &results = *program().window.results.sgdSessionResults;
    results.setRowTexts(1, {u"1"_qs, u"07"_qs, u"1:23.456"_qs, u"-2.50"_qs, u"=A1"_qs});
    results.setRowTexts(2, {u"2"_qs, u"08"_qs, u"59.5"_qs, u"-1:12.50"_qs});

    auto &window =
        open<TfrmExcelInterface>(program().window.menu.mnuExcelExport, u"frmExcelInterface"_qs);
    const QString file = DataFolder + u"race.xlsx"_qs;
    m_dialogs.files = {file};
    window.ckGapAhead->setChecked(true);
    window.ckLive->click();
    ASSERT_TRUE(waitFor([&] { return window.ExportCount == 1; }));
    const QStringList rows = readWorkbook(file);
    EXPECT_EQ(rows.filter(u"Results|n:1|s:07|d:0:01:23.456000|n:-2.5|s:=A1|"_qs).size(), 1)
        << rows.value(1).toStdString();
    EXPECT_EQ(rows.filter(u"Results|n:2|s:08|d:0:00:59.500000|n:-72.5|"_qs).size(), 1)
        << rows.value(2).toStdString();
    EXPECT_EQ(rows.filter(u"Results|"_qs).size(), results.rowCount());
    EXPECT_EQ(rows.first(), shell().sessionTitle()) << "on its printed pages";
    EXPECT_EQ(rows.filter(u"|s:=1+1|n:1|n:83.456|"_qs).size(), 1);
    EXPECT_EQ(rows.filter(u"|s:Car|s:Driver Name|s:Lap|s:LapTime|s:MPH|"_qs).size(), 2);
    EXPECT_EQ(rows.filter(u"Car %1|"_qs.arg(carAt(4).Number)).size(), carAt(4).Laps + 1);

    window.hide();
    announceInTurn(Change::CarResult, LiveOrder[3].Index); // of another class
    EXPECT_FALSE(window.NewData);
    announceInTurn(Change::CarResult, LiveOrder[4].Index);
    EXPECT_TRUE(waitFor([&] { return window.ExportCount == 2; }));

    window.edtFile->setText(DataFolder + u"no folder/race.xlsx"_qs);
    announceInTurn(Change::CarResult, TeamCarIndex);
    EXPECT_TRUE(waitFor([&] { return window.labStatus->text().startsWith(u"*** Can't write"); }));
    EXPECT_TRUE(isAnnounced(u"Can't write"_qs));
    program().session.ClearData();
    EXPECT_EQ(window.ExportCount + window.ExportedLaps, 0);
}

TEST_F(ExchangeTest, theNextRunGetsAWorkbookOfItsOwn)
{
    decode(simulatedFeed(true, 3));
    TeamCarList = carAt(2).Number;
    auto &window =
        open<TfrmExcelInterface>(program().window.menu.mnuExcelExport, u"frmExcelInterface"_qs);
    const QString practice = DataFolder + u"practice.xlsx"_qs;
    m_dialogs.files = {practice};
    window.ckLive->click();
    ASSERT_TRUE(waitFor([&] { return window.ExportCount == 1; }));
    const QStringList rows = readWorkbook(practice);

    for (int run = 0; run < 2; ++run) {
        program().session.ClearData();
        EXPECT_TRUE(window.edtFile->text().isEmpty());
        decode(simulatedFeed(true, 4));
        program().options.setTeamCar();
        announceInTurn(Change::CarResult, TeamCarIndex);
        ASSERT_TRUE(waitFor([&] { return window.ExportCount > 0; }));
        EXPECT_EQ(QFileInfo(window.edtFile->text()).absolutePath() + u'/', DataFolder);
    }
    EXPECT_EQ(QDir(DataFolder).entryList({u"*.xlsx"_qs}).size(), 3);
    EXPECT_EQ(readWorkbook(practice), rows);
}

TEST_F(ExchangeTest, thePrintedResultsTellTheirRunAndTime)
{
    decode(simulatedFeed(false, 5));
    const QString file = DataFolder + u"results.pdf"_qs;
    m_dialogs.files = {file};
    program().window.results.mnuPrintResults.click();
    const QString text = outputOf(u"pdftotext"_qs, {u"-raw"_qs, file, u"-"_qs}).simplified();
    EXPECT_TRUE(text.contains(u"Race-Ostrand Park-2025-06-14 (Printed at:"_qs))
        << text.toStdString();
}

TEST_F(ExchangeTest, quickPrintPutsClosedWindowsIntoOneDocumentAndKeepsTheChoice)
{
    decode(simulatedFeed(true, 10));
    auto &window = open<TfrmQuickPrint>(program().window.menu.mnuQuickPrint, u"frmQuickPrint"_qs);
    const int count = window.lstReports->count();
    for (int row = 0; row < count; ++row)
        window.lstReports->item(row)->setCheckState(Qt::Checked);
    const QString file = DataFolder + u"quick.pdf"_qs;
    m_dialogs.files = {file};
    window.btnPrint->click();
    ASSERT_TRUE(waitFor([&] { return !window.isPrinting(); }));

    const QString text = outputOf(u"pdftotext"_qs, {u"-raw"_qs, file, u"-"_qs}).simplified();
    EXPECT_GE(text.count(u"Printed at:"_qs), count);
    EXPECT_GE(text.count(carAt(1).LastName), 4); // the analyses have their rows too
    EXPECT_FALSE(text.contains(u"Updating"_qs));
    for (const WindowKind &kind : windowKinds())
        EXPECT_TRUE(!kind.prints || Form::byName(kind.name)->isHidden());

    m_program.reset();
    auto &again = open<TfrmQuickPrint>(program().window.menu.mnuQuickPrint, u"frmQuickPrint"_qs);
    EXPECT_EQ(again.lstReports->item(3)->checkState(), Qt::Checked);
}
