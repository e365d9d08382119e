#include "FeedSettings.h"
#include "FeedSource.h"
#include "FullDisk.h"
#include "ProgramTest.h"
#include "SessionFlags.h"

#include <QDir>
#include <QLabel>
#include <QListWidget>
#include <QTcpServer>
#include <QTcpSocket>

class FeedConnectionTest : public ProgramTest
{
protected:
    void SetUp() override
    {
        ProgramTest::SetUp();
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 14), QTime(10, 0))));
        ASSERT_TRUE(m_server.listen(QHostAddress::LocalHost));
        SettingsFile settings(DataFolder + u"velorin.ini"_qs);
        settings.setText(u"Primary"_qs, u"Addr"_qs, u"127.0.0.1"_qs);
        settings.setInteger(u"Primary"_qs, u"Port"_qs, m_server.serverPort());
        settings.update();
        setIdleTimeout(600); // a slow machine is no silent server
    }
    static void setIdleTimeout(int seconds)
    {
        SettingsFile settings(DataFolder + u"velorin.ini"_qs);
        settings.setInteger(u"Application"_qs, u"Idletimeout"_qs, seconds);
        settings.update();
    }
    QTcpSocket *connectProgram()
    {
        program().window.menu.mnuConnecttoTimingScoring.setChecked(true);
        program().feed.ConnectToTimingScoring(false);
        return nextClient();
    }
    QTcpSocket *nextClient()
    {
        const InputLoop::Pause nothingIsDecoded(program().input);
        waitFor([this] { return m_server.hasPendingConnections(); });
        m_decoded -= RelayServer::Banner.size() + 2; // so the decoders learn of the connection
        return m_server.nextPendingConnection();
    }
    void send(QTcpSocket *client, const QByteArray &bytes)
    {
        const InputLoop::Pause nothingIsDecoded(program().input);
        m_sent += bytes;
        client->write(bytes);
        const qsizetype lines = m_sent.lastIndexOf('\n') + 1 - m_decoded;
        EXPECT_TRUE(waitFor([&] { return InputBuffer.unread() >= lines; }));
    }
    void decodeAll()
    {
        decodeInput();
        m_decoded = m_sent.size();
    }
    /// With "|" for the separator of TimeGear records.
    void sendAndDecode(QTcpSocket *client, QByteArray lines)
    {
        send(client, lines.replace('|', '\xA6'));
        decodeAll();
    }
    static QStringList logs() { return QDir(DataFolder).entryList({u"*.log"_qs}); }
    static QByteArrayList linesOf(const QString &log)
    {
        QByteArrayList lines;
        QFile file(LogFolder + log);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << log.toStdString();
        while (!file.atEnd())
            lines += file.readLine();
        return lines;
    }
    /// What the feed sent, without the program's own lines.
    static QByteArrayList feedOf(const QString &log)
    {
        QByteArrayList feed = linesOf(log);
        feed.removeIf([](const QByteArray &line) {
            return line.startsWith("*** ") || line.contains(" : Ostrand Velorin");
        });
        return feed;
    }
    static QByteArray heartbeat(const QByteArray &flag)
    {
        return "$F,50,\"00:30:00\",\"10:05:00\",\"00:05:00\",\"" + flag + "\"\r\n";
    }

    const QString m_common = u"Ostrand Velorin T&S Analysis Module_2025-06-14.log"_qs;
    QTcpServer m_server;
    QByteArray m_sent;
    qsizetype m_decoded = 0; ///< bytes of it, less those of the program itself
};

TEST_F(FeedConnectionTest, everyRunGetsItsOwnLogAndNoLineIsLost)
{
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    send(client, "$B,7,\"Practice 1\"\r\n$F,50,\"00:30:00\",\"10:05:00\",\"00:05:00\",\"Gre");
    send(client, "en \"\r\n$B,7,\"Practice 1\"\r\n$B,garbled\r\n");
    send(client, "$A,\"1\"\r\n$B,8,\"Race: 24/h\"\r\n$A,\"2\"\r\n$B,95,\"Race\"\r\n$B,0,\"\"\r\n");
    program().feed.stop();

    const QString race = u"Race_ 24_h()-Race_(RMON)_2025-06-14.log"_qs;
    EXPECT_EQ(logs(), QStringList({m_common, race}));
    EXPECT_EQ((feedOf(m_common) + feedOf(race)).join(), m_sent);
    EXPECT_TRUE(feedOf(race).first().startsWith("$B,8,"));
}

TEST_F(FeedConnectionTest, aSilentConnectionIsMadeAnew)
{
    setIdleTimeout(1);
    QTcpSocket *first = connectProgram();
    ASSERT_TRUE(first);
    send(first, "$A,\"1\"\r\n");
    QTcpSocket *second = nextClient();
    ASSERT_TRUE(second);
    EXPECT_TRUE(waitFor([&] { return first->state() == QAbstractSocket::UnconnectedState; }));
    send(second, "$A,\"2\"\r\n");
}

TEST_F(FeedConnectionTest, aRelayWhoseServerIsSilentKeepsItsClients)
{
    setIdleTimeout(1);
    QTcpSocket *relay = connectProgram();
    ASSERT_TRUE(relay);
    QTimer signs;
    QObject::connect(&signs, &QTimer::timeout, [=] { relay->write(RelayServer::SignOfLife); });
    signs.start(200);
    EXPECT_TRUE(waitFor([this] { return program().feed.secondsIdle() > 2; }));
    EXPECT_FALSE(m_server.hasPendingConnections());
    EXPECT_EQ(InputBuffer.unread(), RelayServer::Banner.size() + 2) << "they are no lines";
}

TEST_F(FeedConnectionTest, theUserChangesTheServerWhereAnotherRunHasBegun)
{
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    sendAndDecode(client, "$B,7,\"Practice\"\r\n");
    MenuItem &item = program().window.menu.mnuConnecttoTimingScoring;
    item.click();
    EXPECT_FALSE(program().feed.isRunning());

    ScriptedDialogs user;
    user.texts = {u"elsewhere"_qs}; // and he cancels the question for the port
    item.click();
    EXPECT_FALSE(item.isChecked() || program().feed.isRunning());
    user.texts = {u"localhost"_qs, u"5000x"_qs, program().feed.server().port}; // that is no port
    item.click();
    client = nextClient();
    ASSERT_TRUE(client);
    const QByteArray race = "$B,8,\"Race\"\r\n$C,1,\"GT\"\r\n";
    sendAndDecode(client, race);

    EXPECT_EQ(feedOf(u"Race()-Race_(RMON)_2025-06-14.log"_qs).join(), race);
    const SettingsFile settings(DataFolder + u"velorin.ini"_qs);
    EXPECT_EQ(settings.text(u"Primary"_qs, u"Addr"_qs), u"localhost"_qs);
    EXPECT_EQ(settings.text(u"Secondary"_qs, u"Addr"_qs), u"127.0.0.1"_qs);

    item.click();
    program().feed.chooseServer({u"127.0.0.1"_qs, program().feed.server().port});
    user.asked.clear();
    item.click();
    EXPECT_TRUE(program().feed.isRunning());
    EXPECT_EQ(user.asked, QStringList()) << "he has just set it";
}

TEST_F(FeedConnectionTest, loadedSettingsLeaveTheConnectionAsItIs)
{
    program().show();
    MainMenu &menu = program().window.menu;
    ASSERT_TRUE(program().feed.isRunning());
    program().settings.saveProgramSettings(); // the item of the connection, too
    ScriptedDialogs user;
    for (const bool isConnected : {true, false}) {
        user.files = {DataFolder + u"velorin.ini"_qs};
        menu.mnuLoadSettings.click();
        program().window.onActivate(); // as after every dialog
        EXPECT_EQ(program().feed.isRunning(), isConnected);
        EXPECT_EQ(menu.mnuConnecttoTimingScoring.isChecked(), isConnected);
        if (isConnected)
            menu.mnuConnecttoTimingScoring.click();
    }
}

TEST_F(FeedConnectionTest, damagedLinesCostNoOthers)
{
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    // Two runs in one line, and a record that ends behind its name
    send(client, "$B,7,\"Practice\"\r\n$B,7,\"Practice\"$B,8,\"Race\"\r\n$B\t\r\n");
    EXPECT_EQ(logs().size(), 2);
    decodeAll();

    // The server hangs up in the middle of an endless line.
    client->write(QByteArray(3 * LineBuffer::LongestLine, 'x'));
    client->disconnectFromHost();
    client = nextClient();
    ASSERT_TRUE(client);
    client->write(heartbeat("Green "));
    EXPECT_TRUE(waitFor([this] {
        program().input.ProcessInputBuffer();
        return SessionRecord.TrackStatus == u"G";
    }));
    EXPECT_EQ(feedOf(logs().last()).last(), heartbeat("Green "));
}

TEST_F(FeedConnectionTest, aRunThatEndsBehindTheFeedIsClosedInItsOwnLog)
{
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    sendAndDecode(client,
                  "$B,7,\"Practice\"\r\n" + heartbeat("Finish") + heartbeat("      ")
                      + "$B,8,\"Race\"\r\n");

    const QByteArrayList practice = linesOf(u"Practice()-Practice_(RMON)_2025-06-14.log"_qs);
    ASSERT_GE(practice.size(), 3);
    EXPECT_EQ(practice.at(practice.size() - 3),
              "*** New RunNr: 7->8, CloseSession @ 10:00:00.000 - Session Finished - Practice - "
              "Practice (RMON) @2025-06-14 10:00:00 ***\r\n");
    EXPECT_EQ(practice.at(practice.size() - 2),
              "*** Session Finished - Practice - Practice (RMON) @2025-06-14 10:00:00 K to COLD "
              "***\r\n");
    EXPECT_TRUE(practice.last().startsWith("*** Close Session - Practice (RMON) "));
    EXPECT_EQ(linesOf(u"Race()-Race_(RMON)_2025-06-14.log"_qs).size(), 2);
}

TEST_F(FeedConnectionTest, aRunThatWasJoinedAgainHasBothHalvesInItsLog)
{
    const QString race = u"Race()-Race_(RMON)_2025-06-14.log"_qs;
    const QByteArray firstHalf = "$B,8,\"Race\"\r\n" + heartbeat("Green ");
    QFile earlier(LogFolder + race);
    ASSERT_TRUE(earlier.open(QIODevice::WriteOnly));
    earlier.write(firstHalf);
    earlier.close();
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    sendAndDecode(client, "$B,8,\"Race\"\r\n" + heartbeat("Finish") + heartbeat("      "));

    EXPECT_EQ(logs(), QStringList({m_common, race}));
    EXPECT_EQ(feedOf(race).join(), firstHalf + m_sent);
}

TEST_F(FeedConnectionTest, aRunHasOneLogWhenTheUserConnectsAgain)
{
    QTcpSocket *client = connectProgram();
    MenuItem &item = program().window.menu.mnuConnecttoTimingScoring;
    ScriptedDialogs user;
    // The log of the first run gets its name at the end, that of the second one begins with it.
    for (const auto &[record, log] :
         {std::pair("$B,8,\"Race\"\r\n", u"Race()-Race_(RMON)_2025-06-15.log"_qs),
          {"$B,9,\"Practice\"\r\n", u"Practice()-Practice_(RMON)_2025-06-16.log"_qs}}) {
        const qsizetype begun = m_sent.size();
        ASSERT_TRUE(client);
        sendAndDecode(client, record + heartbeat("Green "));
        for (const double pause : {0.0, 0.9}) { // days
            item.click();
            setClockForTests(now() + pause);
            user.texts = {u"127.0.0.1"_qs, program().feed.server().port};
            item.click();
            client = nextClient();
            ASSERT_TRUE(client);
            sendAndDecode(client, heartbeat("Green "));
        }
        sendAndDecode(client, heartbeat("Finish") + heartbeat("      "));
        EXPECT_EQ(feedOf(log).join(), m_sent.mid(begun));
    }
}

TEST_F(FeedConnectionTest, anotherRunTakesALogOfItsOwn)
{
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    const QByteArray first = "$B,8,\"Race\"\r\n$A,\"1\"\r\n", second = "$B,9,\"Race\"\r\n";
    sendAndDecode(client, "$B,7,\"Practice\"\r\n" + first + second);
    EXPECT_EQ(feedOf(u"Race()-Race_(RMON)_2025-06-14.log"_qs).join(), first);
    EXPECT_EQ(feedOf(u"Race()-Race_(RMON)_2025-06-14_2.log"_qs).join(), second);
}

TEST_F(FeedConnectionTest, anotherRunOfTheSameNumberTakesALogOfItsOwn)
{
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    const QByteArray race = "$B,7,\"Race\"\r\n$A,\"1\",\"1\",1,\"Ann\",\"Lee\",\"\",1\r\n";
    sendAndDecode(client,
                  "$B,7,\"Practice\"\r\n" + heartbeat("Green ") + heartbeat("Finish")
                      + heartbeat("      "));
    sendAndDecode(client, race + heartbeat("Green "));
    EXPECT_EQ(feedOf(u"Race()-Race_(RMON)_2025-06-14.log"_qs).join(), race + heartbeat("Green "));
}

TEST_F(FeedConnectionTest, entriesThatComeBeforeTheNumberOfTheirRunStandInItsLog)
{
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    const QByteArray corrected = "$A,\"1\",\"1\",1,\"Ann\",\"Lee\",\"\",1\r\n",
                     init = "$I,\"10:10:00\",\"14 Jun 25\"\r\n",
                     car = "$A,\"2\",\"2\",2,\"Jos\xE9\",\"Ray\",\"\",1\r\n",
                     race = "$B,8,\"Race\"\r\n";
    sendAndDecode(client, "$B,7,\"Practice\"\r\n" + heartbeat("Finish") + heartbeat("      "));
    sendAndDecode(client, corrected + init + heartbeat("      ") + car + race);
    EXPECT_EQ(feedOf(u"Race()-Race_(RMON)_2025-06-14.log"_qs).join(), race + car);
}

TEST_F(FeedConnectionTest, theLogOfARunHoldsNoEntriesOfTheFormerOne)
{
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    const QByteArray car = "$A,\"1\",\"1\",1,\"Ann\",\"Lee\",\"\",1\r\n",
                     race = "$B,8,\"Race\"\r\n", heat = "$B,9,\"Heat\"\r\n",
                     final = "$B,10,\"Final\"\r\n";
    sendAndDecode(client,
                  "$B,7,\"Practice\"\r\n$I,\"10:10:00\",\"14 Jun 25\"\r\n" + car
                      + heartbeat("Green ") + car + heartbeat("Finish") + heartbeat("      "));
    sendAndDecode(client, race + heartbeat("Finish"));
    EXPECT_EQ(feedOf(u"Race()-Race_(RMON)_2025-06-14.log"_qs).join(), race + heartbeat("Finish"));

    // The connection is lost while the next run is loaded. A relay doesn't tell its entries again.
    for (const auto &[greeting, run, log, entries] :
         {std::tuple(QByteArray(), heat, u"Heat()-Test_(RMON)_2025-06-14.log"_qs, QByteArray()),
          {RelayServer::Banner + "\r\n", final, u"Final()-Test_(RMON)_2025-06-14.log"_qs, car}}) {
        sendAndDecode(client, greeting + "$B,95,\"Race\"\r\n" + heartbeat("      ") + car);
        client->abort();
        client = nextClient();
        ASSERT_TRUE(client);
        sendAndDecode(client, run);
        EXPECT_EQ(feedOf(log).join(), run + entries);
    }
}

/// Such a server also takes the number back before it closes the run.
TEST_F(FeedConnectionTest, theLogOfARunPlaysWithItsEntriesAndWithoutAQuestion)
{
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    const QByteArray unnumbered = "$B,95,\"Heat\"\r\n";
    const std::pair<QByteArray, QString> runs[] = {
        {"$B,8,\"Heat\"\r\n", u"Heat()-Test_(RMON)_2025-06-14.log"_qs},
        {"$B,9,\"Heat\"\r\n", u"Heat()-Test_(RMON)_2025-06-14_2.log"_qs}};
    for (const auto &[run, log] : runs) {
        sendAndDecode(client, unnumbered + "$A,\"2\",\"2\",2,\"Bob\",\"Ray\",\"\",1\r\n");
        sendAndDecode(client, run + heartbeat("Green ") + "$G,1,\"2\",1,\"00:01:40\"\r\n");
        sendAndDecode(client, heartbeat("Finish"));
        sendAndDecode(client, unnumbered + heartbeat("      "));
        sendAndDecode(client, "$G,1,\"2\",2,\"00:03:20\"\r\n"); // corrected
    }
    ScriptedDialogs user;
    PlaybackSpeed = 99;
    for (const auto &[run, log] : runs) {
        user.files = {LogFolder + log};
        program().window.menu.mnuLoadFile.click();
        program().window.menu.mnuPlay.click();
        EXPECT_TRUE(waitFor([this] { return !program().playback.isOpen(); }));
        ASSERT_EQ(CompetitorList.size(), 1);
        EXPECT_EQ(CompetitorList[0].LastName, u"Ray"_qs);
        EXPECT_EQ(CompetitorList[0].Laps, 1);
    }
}

TEST_F(FeedConnectionTest, anotherCopyInTheFolderDoublesNoLine)
{
    const QString common = LogFolder + u"common.log"_qs, race = LogFolder + u"race.log"_qs;
    RawLog copies[2];
    for (RawLog &log : copies)
        ASSERT_TRUE(log.open(common, {}));
    for (RawLog &log : copies)
        log.writeLine(u"$B,8"_qs);
    for (RawLog &log : copies) // the first one has left its own by then
        EXPECT_EQ(feedOf(QFileInfo(log.openNext(race, common, {})).fileName()).join(), "$B,8\r\n");
}

TEST_F(FeedConnectionTest, aLogIsNotAppendedToItself)
{
    RawLog log;
    ASSERT_TRUE(log.open(LogFolder + u"race.log"_qs, {.ofNew = u"$B,8"_qs}));
    log.close();
    const QString respelt = LogFolder + u"./race.log"_qs;
    EXPECT_EQ(renameLog(log.fileName(), respelt), respelt);
    EXPECT_EQ(feedOf(u"race.log"_qs).join(), "$B,8\r\n");
}

TEST_F(FeedConnectionTest, aRunThatBeginsNoSessionKeepsNoLogFromEnding)
{
    program().RMonDecoder.InputFilters[TRMON::OverrideSession].checked = true;
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    sendAndDecode(client, "$B,7,\"Practice\"\r\n$B,8,\"Race\"\r\n" + heartbeat("Finish"));
    sendAndDecode(client, heartbeat("      "));

    ASSERT_EQ(logs().size(), 2);
    EXPECT_EQ(program().logs.log.fileName(), LogFolder + m_common);
    EXPECT_EQ(feedOf(m_common).join(), "$B,7,\"Practice\"\r\n");
}

TEST_F(FeedConnectionTest, runsThatTheFilterKeepsOutBeginNoLog)
{
    SessionFilter = u"RAC1"_qs;
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    sendAndDecode(client,
                  "$R|N|1|RAC1|Weekend|WE|Race|R|0\r\n$R|N|2|PRA2|Weekend|WE|Practice|P|0\r\n");
    EXPECT_EQ(logs(), QStringList{m_common});
}

TEST_F(FeedConnectionTest, runsOfOneNumberHaveLogsOfTheirOwn)
{
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    const QByteArray race = "$R|N|1|RAC1|Weekend|WE|Race|R|0\r\n";
    sendAndDecode(client, "$R|N|1|PRA1|Weekend|WE|Practice|P|0\r\n" + race);
    EXPECT_EQ(feedOf(u"Weekend()-Race_(RAC1)_2025-06-14.log"_qs).join().replace('\xA6', '|'), race);
}

TEST_F(FeedConnectionTest, aColdTrackKeepsNoRacingOutOfTheLogOfItsRun)
{
    const auto flag = [](const QByteArray &letter) {
        return "$H|N|2|RAC2|" + letter + "|684D4820|1000|10\r\n";
    };
    const QString race = u"Weekend()-Race_(RAC2)_2025-06-14.log"_qs;
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    sendAndDecode(client,
                  "$R|N|1|PRA1|Weekend|WE|Practice|P|0\r\n$R|N|2|RAC2|Weekend|WE|Race|R|0\r\n");
    const std::pair<QByteArray, QString> steps[] = {
        {"C", race}, {"G", race}, {"C", m_common}, {"U", m_common}, {"G", race}};
    for (const auto &[letter, log] : steps) {
        sendAndDecode(client, flag(letter));
        EXPECT_EQ(program().logs.log.fileName(), LogFolder + log) << letter.data();
    }
}

TEST_F(FeedConnectionTest, aNewLogfileEndsThePresentOneAndPacksIt)
{
    SettingsFile configuration(DataFolder + u"logging.config"_qs);
    configuration.setText(u"FTP"_qs, u"HostName"_qs, u"127.0.0.1:9"_qs);
    configuration.update();
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    sendAndDecode(client, "$B,7,\"Practice\"\r\n$B,8,\"Race\"\r\n");
    SessionRecord.StartDateTime = now();
    program().window.menu.mnuNewLogfile.click();
    sendAndDecode(client, heartbeat("Green "));

    const QString ended = u"Race()-Race(2025-06-14_100000)_(RMON)_2025-06-14"_qs;
    EXPECT_EQ(feedOf(ended + u".log"_qs).join(), "$B,8,\"Race\"\r\n");
    EXPECT_EQ(feedOf(u"Race()-Race_(RMON)_2025-06-14.log"_qs).join(), heartbeat("Green "));
    const QString archive = LogFolder + ended + u".zip"_qs;
    const QString told =
        u"File %1 NOT Sent. Could not connect to server: 127.0.0.1:9"_qs.arg(archive);
    const QListWidget &announcements = *program().window.lstAnnouncements;
    EXPECT_TRUE(
        waitFor([&] { return !announcements.findItems(told, Qt::MatchExactly).isEmpty(); }));
    EXPECT_TRUE(QFile::exists(archive));
}

struct Arrival
{
    bool isTimeGear = false;
    bool isBacklog = false; ///< nothing is decoded until all has arrived
};

class EventLogs : public FeedConnectionTest, public testing::WithParamInterface<Arrival>
{
protected:
    void receiveEvent()
    {
        feed::FeedSource source({.cars = 3, .minutes = 4},
                                feed::makeEncoder(GetParam().isTimeGear));
        QTcpSocket *client = connectProgram();
        ASSERT_TRUE(client);
        while (!source.isOver() && !HasFailure()) {
            QByteArray records;
            for (int moment = 0; moment < 20 && !source.isOver(); ++moment)
                records += source.next();
            send(client, records);
            if (!GetParam().isBacklog)
                decodeAll();
        }
        decodeAll();
    }
};

TEST_P(EventLogs, areThoseOfItsRuns)
{
    receiveEvent();
    const QStringList expected = GetParam().isTimeGear
        ? QStringList{u"Ostrand Park Weekend(Ostrand Park)-Practice 1_(PRA1)_2025-06-14.log"_qs,
                      u"Ostrand Park Weekend(Ostrand Park)-Qualifying_(QUA2)_2025-06-14.log"_qs,
                      u"Ostrand Park Weekend(Ostrand Park)-Race_(RAC3)_2025-06-14.log"_qs}
        : QStringList{u"Practice 1(Ostrand Park)-Practice_(RMON)_2025-06-14.log"_qs,
                      u"Qualifying(Ostrand Park)-Qualifying_(RMON)_2025-06-14.log"_qs,
                      u"Race(Ostrand Park)-Race_(RMON)_2025-06-14.log"_qs};
    QByteArrayList logged;
    for (const QString &log : logs()) {
        const QByteArrayList lines = feedOf(log);
        logged += lines;
        QSet<QByteArray> runs;
        for (const QByteArray &line : lines)
            if (line.startsWith("$B,") || line.startsWith("$R\xA6"))
                runs += line;
        if (log.startsWith(u"Ostrand Velorin"))
            continue;
        EXPECT_TRUE(expected.contains(log)) << log.toStdString();
        EXPECT_EQ(runs.size(), 1) << log.toStdString();
    }
    EXPECT_EQ(logs().size(), expected.size() + 1);
    QByteArrayList sent = m_sent.split('\n');
    sent.removeLast();
    for (QByteArray &line : sent)
        line += '\n';
    std::sort(sent.begin(), sent.end());
    std::sort(logged.begin(), logged.end());
    EXPECT_EQ(logged, sent);
}

INSTANTIATE_TEST_SUITE_P(, EventLogs,
                         testing::Values(Arrival{}, Arrival{.isBacklog = true},
                                         Arrival{.isTimeGear = true},
                                         Arrival{.isTimeGear = true, .isBacklog = true}));

TEST_F(FeedConnectionTest, linesWaitWhileTheDiskIsFull)
{
    const QByteArray torn = "$G,1,\"7\",1,\"00:0";
    QFile crashed(LogFolder + m_common);
    ASSERT_TRUE(crashed.open(QIODevice::WriteOnly) && crashed.write(torn) && crashed.flush());
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    send(client, heartbeat("Green"));
    TfrmMain &window = program().window;
    window.setVisible(true);
    {
        const FullDisk full(crashed.size() + 10);
        for (const char *flag : {"Yellow", "Red"}) {
            send(client, heartbeat(flag));
            program().display.UpdateDisplays();
        }
    }
    EXPECT_EQ(feedOf(m_common).size(), 2) << "no part of a line";
    EXPECT_TRUE(window.txtCarsInPit->text().contains(u"LOG NOT WRITTEN"));
    EXPECT_EQ(window.lstAnnouncements->count(), 1);

    send(client, heartbeat("Finish"));
    program().display.UpdateDisplays();
    EXPECT_FALSE(window.txtCarsInPit->text().contains(u"NOT WRITTEN"));
    EXPECT_EQ(feedOf(m_common),
              QByteArrayList({torn + "\r\n", heartbeat("Green"), heartbeat("Yellow"),
                              heartbeat("Red"), heartbeat("Finish")}));
}

TEST_F(FeedConnectionTest, waitingLinesStayWithTheLogOfTheirRun)
{
    const QString common = LogFolder + u"common.log"_qs, race = LogFolder + u"race.log"_qs;
    RawLog log;
    ASSERT_TRUE(log.open(race, {}));
    {
        const FullDisk full(0);
        log.writeLine(u"$B,8"_qs);
        EXPECT_EQ(log.openNext(race, common, {}), race);
    }
    log.writeLine(u"$B,9"_qs);
    EXPECT_EQ(feedOf(u"race.log"_qs).join(), "$B,8\r\n");
    EXPECT_EQ(feedOf(u"common.log"_qs).join(), "$B,9\r\n");
}

TEST_F(FeedConnectionTest, aFloodWaitsAndLosesNoLine)
{
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    const InputLoop::Pause nothingIsDecoded(program().input);
    InputBuffer.append(QByteArray(201 << 20, '\n'));
    const QByteArray lines = heartbeat("Green").repeated(1000);
    client->write(lines);
    client->disconnectFromHost();
    const auto isClosed = [this] {
        return program().feed.state() == FeedConnection::State::Closed;
    };
    EXPECT_TRUE(waitFor(isClosed));
    InputBuffer.clear();
    EXPECT_TRUE(waitFor([&] { return InputBuffer.unread() >= lines.size(); }));
    EXPECT_EQ(feedOf(m_common).size(), 1000);
}

TEST_F(FeedConnectionTest, linesWaitForALogThatCantBeOpened)
{
    LogFolder = DataFolder + u"Logfiles/"_qs;
    QFile obstacle(DataFolder + u"Logfiles"_qs);
    ASSERT_TRUE(obstacle.open(QIODevice::WriteOnly));
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    send(client, heartbeat("Green"));
    program().window.setVisible(true);
    program().display.UpdateDisplays();
    EXPECT_TRUE(program().window.txtCarsInPit->text().contains(u"LOG NOT WRITTEN"));

    ASSERT_TRUE(obstacle.remove() && QDir().mkdir(LogFolder));
    send(client, heartbeat("Yellow"));
    program().display.UpdateDisplays();
    EXPECT_FALSE(program().window.txtCarsInPit->text().contains(u"NOT WRITTEN"));
    EXPECT_TRUE(linesOf(m_common).first().startsWith("*** New Session"));
    EXPECT_EQ(feedOf(m_common), QByteArrayList({heartbeat("Green"), heartbeat("Yellow")}));
}

TEST_F(FeedConnectionTest, aDeletedLogIsWrittenAnew)
{
    LogFolder = DataFolder + u"Logfiles/"_qs;
    ASSERT_TRUE(QDir().mkdir(LogFolder));
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    send(client, heartbeat("Green"));
    ASSERT_TRUE(QDir(LogFolder).removeRecursively());
    send(client, heartbeat("Yellow"));
    program().window.setVisible(true);
    {
        const FullDisk full(0);
        program().display.UpdateDisplays();
    }
    send(client, heartbeat("Red"));
    EXPECT_EQ(feedOf(m_common),
              QByteArrayList({heartbeat("Green"), heartbeat("Yellow"), heartbeat("Red")}));
}

TEST_F(FeedConnectionTest, noIdleTimeoutMeansTheUsualOne)
{
    setIdleTimeout(0);
    ASSERT_TRUE(connectProgram());
    EXPECT_TRUE(waitFor([this] { return program().feed.secondsIdle() >= 2; }));
    EXPECT_FALSE(m_server.hasPendingConnections());
}
