#include "FeedSource.h"
#include "ProgramTest.h"
#include "TimeGearEncoder.h"

#include <QDir>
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
        settings.setInteger(u"Application"_qs, u"Idletimeout"_qs, 1);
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
        waitFor([this] { return m_server.hasPendingConnections(); });
        return m_server.nextPendingConnection();
    }
    void send(QTcpSocket *client, const QByteArray &bytes)
    {
        m_sent += bytes;
        client->write(bytes);
        const qsizetype lines = m_sent.lastIndexOf('\n') + 1 - m_decoded;
        EXPECT_TRUE(waitFor([&] { return InputBuffer.unread() >= lines; }));
    }
    static QStringList logs() { return QDir(DataFolder).entryList({u"*.log"_qs}); }
    /// What the feed sent, without the program's own lines.
    static QByteArrayList feedOf(const QString &log)
    {
        QByteArrayList feed;
        QFile file(LogFolder + log);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << log.toStdString();
        for (QByteArray line; !(line = file.readLine()).isEmpty();)
            if (!line.startsWith("*** ") && !line.contains(" : Ostrand Velorin"))
                feed += line;
        return feed;
    }

    QTcpServer m_server;
    QByteArray m_sent;
    qsizetype m_decoded = 0; ///< bytes of it
};

TEST_F(FeedConnectionTest, everyRunGetsItsOwnLogAndNoLineIsLost)
{
    QTcpSocket *client = connectProgram();
    ASSERT_TRUE(client);
    send(client, "$B,7,\"Practice 1\"\r\n$F,50,\"00:30:00\",\"10:05:00\",\"00:05:00\",\"Gre");
    send(client, "en \"\r\n$B,7,\"Practice 1\"\r\n$B,garbled\r\n");
    send(client, "$A,\"1\"\r\n$B,8,\"Race: 24/h\"\r\n$A,\"2\"\r\n$B,95,\"Race\"\r\n$B,0,\"\"\r\n");
    program().feed.stop();

    const QString common = u"Ostrand Velorin T&S Analysis Module_2025-06-14.log"_qs;
    const QString race = u"Race_ 24_h()-Race_(RMON)_2025-06-14.log"_qs;
    EXPECT_EQ(logs(), QStringList({common, race}));
    EXPECT_EQ((feedOf(common) + feedOf(race)).join(), m_sent);
    EXPECT_TRUE(feedOf(race).first().startsWith("$B,8,"));
}

TEST_F(FeedConnectionTest, aSilentConnectionIsMadeAnew)
{
    QTcpSocket *first = connectProgram();
    ASSERT_TRUE(first);
    send(first, "$A,\"1\"\r\n");
    QTcpSocket *second = nextClient();
    ASSERT_TRUE(second);
    EXPECT_TRUE(waitFor([&] { return first->state() == QAbstractSocket::UnconnectedState; }));
    send(second, "$A,\"2\"\r\n");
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
        std::unique_ptr<feed::Encoder> encoder;
        if (GetParam().isTimeGear)
            encoder = std::make_unique<feed::TimeGearEncoder>();
        feed::FeedSource source({.cars = 3, .minutes = 4}, std::move(encoder));
        QTcpSocket *client = connectProgram();
        ASSERT_TRUE(client);
        while (!source.isOver()) {
            QByteArray records;
            for (int moment = 0; moment < 20 && !source.isOver(); ++moment)
                records += source.next();
            send(client, records);
            if (!GetParam().isBacklog)
                decodeAll();
        }
        decodeAll();
    }
    void decodeAll()
    {
        EXPECT_TRUE(waitFor([this] {
            program().input.ProcessInputBuffer();
            return InputBuffer.unread() == 0;
        }));
        m_decoded = m_sent.size();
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
