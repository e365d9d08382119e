/*
 * Runs FTP uploads and HTTP downloads against small servers on the local machine. Server runs one
 * scripted conversation in a second thread and hands back what it heard, so a test can compare
 * both the outcome told to the caller and the bytes that went over the wire. The constructor
 * returns once the port is known, the test then starts its transfer, and result() waits for the
 * conversation to end.
 */
#include "Transfer.h"
#include "Printing.h"

#include <QBuffer>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryFile>

#include <gtest/gtest.h>

#include <future>

namespace {

/// A server on this machine for one connection, which runs beside the test.
class Server
{
public:
    /// The conversation returns what it learned.
    explicit Server(std::function<QByteArray(QTcpSocket &)> talk)
    {
        std::promise<quint16> port;
        std::future<quint16> listening = port.get_future();
        // The sockets are created inside the thread that uses them, as Qt requires. The promise
        // moves into the lambda, which has to be mutable to set it.
        m_result = std::async(std::launch::async, [port = std::move(port), talk]() mutable {
            QTcpServer server;
            server.listen(QHostAddress::LocalHost);
            port.set_value(server.serverPort());
            if (!server.waitForNewConnection(5'000))
                return QByteArray("nobody came");
            return talk(*server.nextPendingConnection());
        });
        // Waits until the server listens. A client that connects before waitForNewConnection is
        // reached is queued by the system.
        address = "127.0.0.1:" + QString::number(listening.get());
    }
    // Can be called once per server, since get() empties the future.
    QByteArray result() { return m_result.get(); }

    QString address;

private:
    std::future<QByteArray> m_result;
};

QByteArray readLine(QTcpSocket &socket)
{
    // One read may bring half a line or several, so this waits for a complete one. A closed
    // connection or five silent seconds give an empty text, which ends the loops of the callers.
    while (!socket.canReadLine()) {
        if (!socket.waitForReadyRead(5'000))
            return {};
    }
    return socket.readLine().trimmed();
}

void send(QTcpSocket &socket, const QByteArray &bytes)
{
    socket.write(bytes);
    socket.waitForBytesWritten(5'000);
}

/// Takes one file and returns the commands and the file.
QByteArray talkFtp(QTcpSocket &control)
{
    QTcpServer data;
    data.listen(QHostAddress::LocalHost);
    const QByteArray port = QByteArray::number(data.serverPort());
    QByteArray heard, file;
    send(control, "220 ready\r\n");
    for (QByteArray line = readLine(control); !line.isEmpty(); line = readLine(control)) {
        heard += line + '\n';
        if (line.startsWith("USER"))
            send(control, "331 password\r\n");
        else if (line.startsWith("PASS"))
            send(control, line.endsWith("secret") ? "230 in\r\n" : "530 no\r\n");
        else if (line == "EPSV")
            send(control, "229 Extended (|||" + port + "|)\r\n");
        else if (line.startsWith("STOR")) {
            send(control, "150 go\r\n");
            // The client opens the data connection to the port from the EPSV answer and marks the
            // end of the file by closing it. That makes waitForReadyRead fail and lets the 226
            // follow.
            data.waitForNewConnection(5'000);
            QTcpSocket *incoming = data.nextPendingConnection();
            while (incoming->waitForReadyRead(5'000))
                file += incoming->readAll();
            send(control, "226 stored\r\n");
        } else
            send(control, line == "PWD" ? "257 \"/\"\r\n" : "200 fine\r\n");
    }
    return heard + file;
}

TEST(Transfer, ftpPutStoresTheFileUnderItsRemoteName)
{
    QTemporaryFile file;
    ASSERT_TRUE(file.open());
    file.write("the zipped log");
    // ftpPut opens the file by its name, so the bytes must have left the buffer of this object.
    file.flush();
    Server server(talkFtp);
    const TransferOutcome outcome =
        ftpPut({server.address, "host|team", "secret"}, file.fileName(), "/logs/Race #1 50%.zip");
    EXPECT_TRUE(outcome) << outcome.reason.toStdString();
    const QByteArray heard = server.result();
    EXPECT_TRUE(heard.contains("USER host|team\n"));
    EXPECT_TRUE(heard.contains("STOR /logs/Race #1 50%.zip\n")) << heard.toStdString();
    EXPECT_TRUE(heard.endsWith("the zipped log"));
}

TEST(Transfer, ftpPutTellsWhyItFailedButNoPassword)
{
    QTemporaryFile file;
    ASSERT_TRUE(file.open());
    Server server(talkFtp);
    const TransferOutcome denied = ftpPut({server.address, "team", "wr0ng"}, file.fileName(), "a");
    EXPECT_FALSE(denied);
    // A refused login does not count as connected, although the server was reached.
    EXPECT_FALSE(denied.connected);
    EXPECT_TRUE(denied.reason.contains("denied")) << denied.reason.toStdString();
    EXPECT_FALSE(denied.reason.contains("wr0ng"));
    // Waits for the server thread to end, which closes the port, so that the next attempt finds
    // nobody listening.
    server.result();

    const TransferOutcome nobody = ftpPut({server.address, "team", "wr0ng"}, file.fileName(), "a");
    EXPECT_FALSE(nobody.connected);
    EXPECT_NE(nobody.reason, "");
    EXPECT_NE(ftpPut({server.address}, "/missing file", "a").reason, "");
}

TEST(Transfer, httpGetFetchesTheBodyOrTellsWhyNot)
{
    const struct
    {
        QByteArray answer;
        bool succeeds;
        QByteArray body;
    } cases[] = {
        {"HTTP/1.1 200 OK\r\nContent-Length: 7\r\n\r\nversion", true, "version"},
        {"HTTP/1.1 404 Not Found\r\nContent-Length: 4\r\n\r\nnone", false, ""},
        {"HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\ncut", false, "cut"},
        {"HTTP/1.1 200 OK\r\n\r\nmore than ten bytes", false, ""},
        {"", false, ""}, // silence
    };
    for (const auto &[answer, succeeds, body] : cases) {
        Server server([&answer](QTcpSocket &socket) {
            const QByteArray request = readLine(socket);
            // Reads the headers up to the blank line, so the whole request is taken in before the
            // answer goes out.
            while (!readLine(socket).isEmpty()) {
            }
            send(socket, answer);
            if (answer.isEmpty())
                socket.waitForDisconnected(5'000);
            return request;
        });
        QBuffer target;
        target.open(QIODevice::WriteOnly);
        const TransferOutcome outcome =
            httpGet("http://" + server.address + "/update?user=a b&version=1", target, 10, 1);
        EXPECT_EQ(outcome.succeeded, succeeds) << outcome.reason.toStdString();
        EXPECT_EQ(outcome.reason.isEmpty(), succeeds);
        EXPECT_TRUE(outcome.connected);
        EXPECT_EQ(target.data(), body);
        EXPECT_EQ(server.result(), "GET /update?user=a%20b&version=1 HTTP/1.1");
    }
    QBuffer target;
    target.open(QIODevice::WriteOnly);
    EXPECT_FALSE(httpGet("file:///etc/hostname", target));
}

TEST(Transfer, noServerKeepsTheClosedProgramAlive)
{
    // Declared before the server because the server's thread uses it: the destructor of the server
    // waits for that thread first.
    std::promise<void> isUnderWay;
    Server server([&isUnderWay](QTcpSocket &socket) {
        // Without a Content-Length the body lasts until the connection closes. With one byte about
        // every 100 milliseconds, the download would not end by itself or fall silent.
        send(socket, "HTTP/1.1 200 OK\r\n\r\n");
        isUnderWay.set_value();
        while (socket.state() == QTcpSocket::ConnectedState) {
            send(socket, "x");
            socket.waitForDisconnected(100);
        }
        return QByteArray("left");
    });
    auto transfer = std::async(std::launch::async, [&server] {
        QBuffer target;
        target.open(QIODevice::WriteOnly);
        return httpGet("http://" + server.address, target).succeeded;
    });
    // The transfer must be running before it is told to end, or the test would not show that a
    // running one is broken off.
    isUnderWay.get_future().wait();
    endTransfersWithin(0);
    EXPECT_EQ(transfer.wait_for(std::chrono::seconds(10)), std::future_status::ready);
    endTransfersWithin(-1);
    EXPECT_FALSE(transfer.get());
    EXPECT_EQ(server.result(), "left");
}

} // namespace
