#include "ClearSession.h"
#include "Compression.h"
#include "FeedSettings.h"
#include "ProgramTest.h"
#include "SimulatedFeed.h"
#include "Snapshot.h"

#include <QBuffer>
#include <QDir>
#include <QProcess>
#include <QTcpSocket>
#include <QThreadPool>

class RelayTest : public ProgramTest
{
protected:
    void SetUp() override
    {
        ProgramTest::SetUp();
        OpenSessionDatabase(StartUpDatabase(), true);
        program().RMonDecoder.CreateFilters();
        program().TimeGearDecoder.CreateFilters();
        m_dialogs.texts = {u"127.0.0.1"_qs, u"0"_qs};
        program().window.menu.mnuRelayServer.click();
        ASSERT_TRUE(relay().isListening());
    }
    RelayServer &relay() { return program().relay.server; }
    std::unique_ptr<QTcpSocket> join()
    {
        auto client = std::make_unique<QTcpSocket>();
        client->connectToHost(QHostAddress::LocalHost, relay().port());
        EXPECT_TRUE(waitFor([&] { return client->canReadLine(); }));
        EXPECT_EQ(client->readLine(), "Velorin Relay Server\r\n");
        return client;
    }
    void getSession(const std::deque<QString> &server)
    {
        m_dialogs.texts = server;
        program().window.menu.mnuGetSession.click();
        EXPECT_TRUE(waitFor([this] { return !program().input.isPaused(); }, 60'000));
    }
    static QByteArray compressedSession()
    {
        DeflatingDevice snapshot;
        QBuffer compressed;
        compressed.open(QIODevice::WriteOnly);
        snapshot.finish(SaveSessionSnapshot(snapshot));
        EXPECT_TRUE(snapshot.copyTo(compressed));
        return compressed.data();
    }

    const QByteArray m_entry =
        "$B,7,\"Race\"\r\n$C,1,\"GT\"\r\n$A,\"12\",\"12\",5,\"Ann\",\"Ash\",\"SUI\",1\r\n";
    ScriptedDialogs m_dialogs;
};

TEST_F(RelayTest, aPlainClientGetsLinesAndTheSessionWithAllOfThem)
{
    const auto client = join();
    program().logs.receive(m_entry); // not yet decoded
    client->write("hello\r\nplease $GETSESSION now\r\n");
    ASSERT_TRUE(waitFor([&] { return client->state() == QAbstractSocket::UnconnectedState; }));

    EXPECT_EQ(client->read(m_entry.size()), m_entry);
    const QByteArray size = client->readLine();
    ASSERT_TRUE(size.startsWith("SIZE:") && size.endsWith("\r\n"));
    QByteArray bytes = client->read(size.mid(5).trimmed().toInt());
    EXPECT_EQ(client->readAll(), "TRANSFER COMPLETE.\r\n");
    QBuffer compressed(&bytes);
    compressed.open(QIODevice::ReadOnly);
    InflatingDevice snapshot(compressed);
    ClearModel();
    ASSERT_TRUE(ReadSessionSnapshot(snapshot));
    EXPECT_EQ(CompetitorList.size(), 1);
}

TEST_F(RelayTest, theProgramCanEndWhileASnapshotIsTaken)
{
    const auto client = join();
    client->write("$GETSESSION\r\n");
    ASSERT_TRUE(waitFor([this] { return program().input.isPaused(); }));
    program().relay.stop();
    EXPECT_TRUE(QThreadPool::globalInstance()->waitForDone(10'000)) << "a job waits for the rest";
}

TEST_F(RelayTest, aNewcomerIsToldWhichRunItIsAndThatTheRelayLives)
{
    for (const QByteArray run : {"$B,8,\"Race\"\r\n",
                                 "$R\xA6N\xA6"
                                 "8\xA6RACE\xA6"
                                 "Cup\r\n"}) {
        program().logs.receive("$B,7,\"Practice\"\r\n" + run + "$C,1,\"GT\"\r\n");
        const auto client = join();
        ASSERT_TRUE(waitFor([&] { return client->canReadLine(); }));
        EXPECT_EQ(client->readAll(), run);
        relay().silentMilliseconds = 100;
        ASSERT_TRUE(waitFor([&] { return client->canReadLine(); }));
        EXPECT_EQ(client->readLine(), RelayServer::SignOfLife);
        relay().silentMilliseconds = 100'000;
    }
}

TEST_F(RelayTest, aReplayIsRelayed)
{
    const auto client = join();
    m_dialogs.files = {writeFile(u"old.log"_qs, m_entry)};
    program().window.menu.mnuLoadFile.click();
    program().window.menu.mnuPlay.click();
    ASSERT_TRUE(waitFor([&] { return client->bytesAvailable() >= m_entry.size(); }));
    EXPECT_EQ(client->readAll(), m_entry);
}

TEST_F(RelayTest, doesNotRelayToItself)
{
    const auto expectOff = [&] {
        QCoreApplication::processEvents();
        EXPECT_FALSE(relay().isListening());
        EXPECT_FALSE(program().window.menu.mnuRelayServer.isChecked());
        EXPECT_TRUE(m_dialogs.asked.last().contains(u"cannot be the same"));
    };
    m_dialogs.texts = {u"localhost"_qs, RelayPort = QString::number(relay().port())};
    program().window.menu.mnuConnecttoTimingScoring.click();
    expectOff();

    m_dialogs.texts = {u"127.0.0.1"_qs, u"0"_qs};
    program().window.menu.mnuRelayServer.click();
    ASSERT_TRUE(relay().isListening());
    RelayPort = QString::number(relay().port());
    program().feed.chooseServer({u"127.0.0.1"_qs, RelayPort}); // as the configuration does
    expectOff();
}

TEST_F(RelayTest, aHostileClientIsDroppedAndTheOthersGetEveryLine)
{
    const QByteArray lines = QByteArray("$Z,a line of the feed\r\n").repeated(20'000);
    const struct
    {
        QByteArray sends;
        QString reason;
    } clients[] = {
        {{}, u"it does not read"_qs},
        {QByteArray(1 << 20, 'x'), u"it sends endless lines"_qs},
        {QByteArray(1 << 20, '\n'), u"it sends endless lines"_qs},
        {QByteArray("$GETSESSION\r\n").repeated(100), u"it asks for the session too often"_qs}};
    for (const auto &[sends, reason] : clients) {
        m_program.reset(); // an address is announced once a minute
        SetUp();
        relay().limits.unreadBytes = 2 << 20;
        const auto good = join(), hostile = join();
        hostile->setReadBufferSize(1);
        hostile->write(sends);
        for (int round = 0; round < 200 && !isAnnounced(reason); ++round) {
            relay().send(lines);
            ASSERT_TRUE(waitFor([&] { return good->bytesAvailable() == lines.size(); }));
            ASSERT_EQ(good->readAll(), lines);
        }
        EXPECT_TRUE(isAnnounced(reason)) << reason.toStdString();
        EXPECT_TRUE(waitFor([this] { return relay().clientCount() == 1; }));
    }
}

TEST_F(RelayTest, aHostileServerOrFileLeavesTheSessionAsItWas)
{
    program().logs.receive(m_entry + "$A,\"7\",\"7\",6,\"Bo\",\"Beck\",\"SUI\",1\r\n");
    decodeInput();
    program().templates.finishLoading(); // else the race's layout is announced some time later
    const QByteArray sound = compressedSession();
    CompetitorList[1].Laps = 2'000'000'000;
    const QByteArray absurd = compressedSession();
    CompetitorList.resize(1);
    const auto sized = [](const QByteArray &bytes) {
        return "SIZE:" + QByteArray::number(bytes.size()) + "\r\n" + bytes;
    };
    const QByteArray zeros = qCompress(QByteArray(20 << 20, 0)).mid(4);
    const struct
    {
        QByteArray answer;
        bool closes;
        QString reason;
        bool drips = false;
    } servers[] = {
        {"SIZE:99999999999\r\n", false, u"impossible size"_qs},
        {"SIZE:-4\r\n", false, u"impossible size"_qs},
        {QByteArray(5 << 20, 'x'), false, u"endless line"_qs},
        {m_entry, false, u"does not answer"_qs},
        {sized(sound).chopped(9), false, u"too slowly"_qs},
        {"SIZE:5000000\r\n", false, u"too slowly"_qs, true},
        {sized(sound).chopped(9), true, u"closed"_qs},
        {sized(sound.chopped(3)), true, u"damaged"_qs},
        {sized(zeros), true, u"damaged"_qs},
        {sized(absurd), true, u"beyond the limits"_qs},
    };
    for (const auto &hostile : servers) {
        const bool isWaitedFor =
            hostile.reason == u"does not answer" || hostile.reason == u"too slowly";
        const int patience = isWaitedFor ? 200 : 20'000;
        program().transfer.download.patience = {20'000, patience, patience};
        QTcpServer server;
        server.listen(QHostAddress::LocalHost);
        QObject::connect(&server, &QTcpServer::newConnection, [&] {
            QTcpSocket *client = server.nextPendingConnection();
            QObject::connect(client, &QTcpSocket::readyRead, [&hostile, client] {
                client->write(hostile.answer);
                if (hostile.closes)
                    client->disconnectFromHost();
                if (hostile.drips) {
                    auto *drip = new QTimer(client);
                    QObject::connect(drip, &QTimer::timeout, client,
                                     [client] { client->write("x"); });
                    drip->start(20);
                }
            });
        });
        getSession({u"127.0.0.1"_qs, QString::number(server.serverPort())});
        const QString told = announcements().first();
        EXPECT_TRUE(told.startsWith(u"Get Session FAILED") && told.contains(hostile.reason))
            << told.toStdString();
        EXPECT_EQ(CompetitorList.size(), 1);
    }

    const auto loadFile = [this](const QString &file) {
        m_dialogs.files = {file};
        program().window.menu.mnuLoadStream.click();
        EXPECT_TRUE(waitFor([this] { return !program().input.isPaused(); }));
        return announcements().first();
    };
    for (const QString &file : {writeFile(u"a.bin"_qs, {}), writeFile(u"b.bin"_qs, absurd),
                                DataFolder + u"missing.bin"_qs})
        EXPECT_TRUE(loadFile(file).startsWith(u"Session NOT Loaded"));
    EXPECT_EQ(CompetitorList.size(), 1);
    EXPECT_TRUE(loadFile(writeFile(u"c.bin"_qs, sound)).startsWith(u"Session Loaded"));
    EXPECT_EQ(CompetitorList.size(), 2);
    EXPECT_TRUE(SessionDatabase.file().endsWith(u"Race_RMON.abs"));
}

class TwoCopiesTest : public RelayTest, public testing::WithParamInterface<bool>
{
protected:
    void TearDown() override
    {
        m_first.kill();
        m_first.waitForFinished();
        RelayTest::TearDown();
    }
    /// The program itself, with its data beside it.
    void startFirstCopy(quint16 feedPort, quint16 relayPort)
    {
        const QString folder = DataFolder + u"first/"_qs;
        ASSERT_TRUE(QDir().mkpath(folder));
        ASSERT_TRUE(QFile::copy(QCoreApplication::applicationDirPath() + u"/velorin"_qs,
                                folder + u"velorin"_qs));
        writeFile(
            u"first/velorin.ini"_qs,
            u"[Primary]\nAddr=127.0.0.1\nPort=%1\n[RelayServer]\nAddress=127.0.0.1\nPort=%2\n"
            "[Application]\nIdletimeout=600\n[frmMain]\nmnuRelayServer=1\nmnuAutoSaveCSV=1\n"_qs
                .arg(feedPort)
                .arg(relayPort)
                .toLatin1());
        QProcessEnvironment environment;
        environment.insert(u"HOME"_qs, folder);
        environment.insert(u"TMPDIR"_qs, folder);
        environment.insert(u"QT_QPA_PLATFORM"_qs, u"offscreen"_qs);
        m_first.setProcessEnvironment(environment);
        m_first.start(folder + u"velorin"_qs, {});
    }
    static std::vector<std::string> rowsOf(const QString &file, const char *query)
    {
        Database database;
        database.openForReading(file);
        std::vector<std::string> rows;
        for (Query row = database.query(QString::fromUtf8(query)); row.next();) {
            rows.emplace_back();
            for (int column = 0; column < row.columnCount(); ++column)
                rows.back() += row.text(column).toStdString() + '|';
        }
        return rows;
    }
    static QByteArray lapTimesIn(const QString &folder)
    {
        const QStringList files = QDir(folder).entryList({u"*_R_*.csv"_qs});
        return files.isEmpty() ? QByteArray() : bytesOf(folder + files.first());
    }

    QProcess m_first;
};
INSTANTIATE_TEST_SUITE_P(BothFormats, TwoCopiesTest, testing::Bool());

TEST_P(TwoCopiesTest, oneThatJoinsInMidRaceEndsWithTheSameLaps)
{
    const quint16 relayPort = relay().port();
    program().window.menu.mnuRelayServer.click(); // the port is free now
    QTcpServer track;
    ASSERT_TRUE(track.listen(QHostAddress::LocalHost));
    startFirstCopy(track.serverPort(), relayPort);
    ASSERT_TRUE(waitFor([&] { return track.hasPendingConnections(); }, 60'000));
    QTcpSocket &feed = *track.nextPendingConnection();
    QBuffer race;
    race.setData(simulatedFeed(GetParam(), 40));
    race.open(QIODevice::ReadOnly);
    feed.write(race.read(race.size() / 3));

    LiveSectionsDigits = 4;
    program().window.menu.mnuAutoSaveCSV.setChecked(true);
    program().input.tmrProcessInput.setEnabled(true);
    m_dialogs.texts = {u"127.0.0.1"_qs, QString::number(relayPort)};
    program().window.menu.mnuConnecttoTimingScoring.click();
    QTimer racing; // also while the session is on its way
    QObject::connect(&racing, &QTimer::timeout, [&] {
        if (race.pos() < race.size() * 4 / 5)
            feed.write(race.read(200));
    });
    racing.start(5);
    ASSERT_TRUE(waitFor([] { return !CompetitorList.isEmpty(); }, 60'000));
    getSession({QString(), QString()}); // it proposes the copy that the feed comes from
    ASSERT_TRUE(isAnnounced(u"Session Processed"_qs));
    racing.stop();
    feed.write(race.readAll());

    const QString firstLogs = DataFolder + u"first/Logfiles/"_qs;
    ASSERT_TRUE(waitFor(
        [&] { return !lapTimesIn(firstLogs).isEmpty() && !lapTimesIn(LogFolder).isEmpty(); },
        60'000));
    EXPECT_GT(lapTimesIn(firstLogs).count('\n'), 100);
    EXPECT_EQ(lapTimesIn(LogFolder).toStdString(), lapTimesIn(firstLogs).toStdString());
    const QString ownFile = SessionDatabase.file();
    const QString firstFile =
        DataFolder + u"first/Databases/"_qs + QFileInfo(ownFile).fileName(); // has the run's name
    CommitSession();
    for (const char *query :
         {"SELECT Number, Laps, LapTime FROM SessionLog WHERE Laps > 0 ORDER BY 1, 2",
          "SELECT Number, StartLap, EndLap, DriverName FROM Stints ORDER BY 1, 2",
          "SELECT TrackStatus, ElapsedTime FROM FlagTimes ORDER BY 2",
          "SELECT Number, Lap, TimeLine FROM LineCrossingLog ORDER BY 1, 2, 3"})
        EXPECT_EQ(rowsOf(ownFile, query), rowsOf(firstFile, query));
}
