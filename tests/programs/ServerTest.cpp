/*
 * Checks that a server sends its first client the whole feed, and a client that joins midway the
 * present state followed by the same live records. Server and clients share one thread, so data
 * moves only while the receiving helper runs the event loop.
 */
#include "FeedServer.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QTcpSocket>

#include <gtest/gtest.h>

using namespace feed;

namespace {

/// Lets both sides work until the client has so many bytes more.
QByteArray receive(QTcpSocket &client, qint64 bytes)
{
    QByteArray received;
    // After ten seconds the helper returns what it has, so a stalled feed fails the checks instead
    // of hanging the test.
    const QDeadlineTimer deadline(10000);
    while (received.size() < bytes && !deadline.hasExpired()) {
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 100);
        received += client.readAll();
    }
    return received;
}

TEST(FeedServer, laterClientsGetTheStateAndThenTheSameFeed)
{
    const EventOptions options{.runs = {RunKind::Race}, .cars = 10, .minutes = 10};
    QByteArray log;
    // Equal options give equal bytes, so this log is what the server must send.
    for (FeedSource source(options); !source.isOver();)
        log += source.next();

    FeedSource source(options);
    FeedServer server(source, 2000);
    // Port 0 lets the system pick a free one.
    ASSERT_TRUE(server.listen(0));
    QTcpSocket first;
    first.connectToHost(QHostAddress::LocalHost, server.port());
    QByteArray received = receive(first, log.size() / 2);
    EXPECT_FALSE(source.isOver());

    QTcpSocket second;
    second.connectToHost(QHostAddress::LocalHost, server.port());
    const QByteArray late = receive(second, 30000);
    received += receive(first, log.size() - received.size());
    // More than the log may have arrived, hence no test for equality.
    EXPECT_TRUE(received.startsWith(log));
    EXPECT_TRUE(late.startsWith("$B,1,\"Race\"\r\n"));
    // Only the end is compared, since the state sent first is not part of the log.
    EXPECT_TRUE(log.contains(late.last(10000)));
}

} // namespace
