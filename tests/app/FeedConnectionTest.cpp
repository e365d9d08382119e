#include "ProgramTest.h"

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
        EXPECT_TRUE(waitFor([&] { return InputBuffer.unread() >= m_sent.lastIndexOf('\n') + 1; }));
    }
    /// All that the feed sent, from the logs in the order in which they were begun.
    static QByteArray feedOf(const QStringList &logs)
    {
        QByteArray feed;
        for (const QString &log : logs) {
            QFile file(DataFolder + log);
            EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << log.toStdString();
            for (QByteArray line; !(line = file.readLine()).isEmpty();)
                if (!line.startsWith("*** ") && !line.startsWith("$V\xA6"))
                    feed += line;
        }
        return feed;
    }

    QTcpServer m_server;
    QByteArray m_sent;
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
    EXPECT_EQ(QDir(DataFolder).entryList({u"*.log"_qs}), QStringList({common, race}));
    EXPECT_EQ(feedOf({common, race}), m_sent);
    EXPECT_TRUE(feedOf({race}).startsWith("$B,8,"));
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
