/*
 * Fetches a compressed snapshot over one TCP connection: it asks once connected, skips lines until
 * one tells the size, then gathers exactly that many bytes. m_deadline is both the time limit and
 * the mark of a running download, so stopping it makes late socket signals harmless. Success, a
 * socket error and a timeout all meet in end(), which calls onEnd once, while abort() stops
 * without a word.
 */
#include "SessionDownload.h"

#include "RelayServer.h"
#include "TextLiterals.h"

#include <QNetworkProxy>

namespace {

constexpr qint64 ReadBuffer = 4 << 20;
constexpr int LeastParts = 20; ///< of the snapshot: one has to arrive before patience ends

QString thousands(qint64 number)
{
    return QString::number(double(number) / 1000, 'f', 3);
}

} // namespace

SessionDownload::SessionDownload()
{
    m_socket.setProxy(QNetworkProxy::NoProxy);
    m_socket.setReadBufferSize(ReadBuffer);
    connect(&m_socket, &QTcpSocket::stateChanged, this, &SessionDownload::takeState);
    connect(&m_socket, &QTcpSocket::readyRead, this, &SessionDownload::receive);
    connect(&m_socket, &QTcpSocket::errorOccurred, this, [this] {
        receive(); // the last bytes may come with the end of the connection
        const bool isRefused =
            m_expected == 0 && m_socket.error() == QAbstractSocket::RemoteHostClosedError;
        end({false,
             isRefused ? u"It has no session to give, or shows another one"_qs
                       : m_socket.errorString()});
    });
    connect(&m_deadline, &QTimer::timeout, this, [this] {
        end({false,
             m_expected > 0 ? u"The server sends too slowly"_qs
                            : u"The server does not answer"_qs});
    });
}

SessionDownload::~SessionDownload()
{
    // The socket is destroyed after m_deadline, so it has to be closed here: its signals still
    // arrive and ask that timer whether a download is running.
    abort();
}

void SessionDownload::start(const QString &address, const QString &port)
{
    abort();
    m_expected = m_received = 0;
    m_sinceRequest.start();
    m_deadline.start(patience.connection);
    m_socket.connectToHost(address, port.toUShort());
}

// The timer stops first, so that signals from closing the socket are ignored. The counts stay, and
// figures() still works afterwards.
void SessionDownload::abort()
{
    m_deadline.stop();
    m_socket.abort();
    m_bytes = {};
}

QString SessionDownload::figures() const
{
    return u"%1/%2 KB (%3 s)"_qs.arg(thousands(m_received), thousands(m_expected),
                                     thousands(m_sinceRequest.elapsed()));
}

void SessionDownload::takeState(QAbstractSocket::SocketState state)
{
    if (!isRunning())
        return;
    if (state == QAbstractSocket::ConnectingState)
        onStatus(u"Connecting"_qs);
    if (state != QAbstractSocket::ConnectedState)
        return;
    onStatus(u"Connected"_qs);
    onRequest();
    m_socket.write("$GETSESSION COMPRESSED\r\n");
    m_sinceRequest.start();
    m_deadline.start(patience.silence);
}

void SessionDownload::receive()
{
    readSize();
    if (!isRunning() || m_expected == 0)
        return;
    // Never reads past the told size, so m_received can reach m_expected but not exceed it.
    m_bytes += m_socket.read(std::min(m_expected - m_received, m_socket.bytesAvailable()));
    m_received = m_bytes.size();
    if (m_received == m_expected)
        return end({true});
    // The feed waits meanwhile: a trickle counts as silence.
    if (m_received >= m_enough) {
        // With a size of 1000 the first mark is 50; if 60 bytes are there, the deadline starts
        // again and the next mark is 110.
        m_enough = m_received + m_expected / LeastParts;
        m_deadline.start(patience.silence);
    }
    onStatus(u"Receiving: %1 - %2%"_qs.arg(figures()).arg(100 * m_received / m_expected));
}

/// The banner and lines of the feed come before it.
void SessionDownload::readSize()
{
    // Stops at the size line, since what follows is binary and must not be read as lines.
    while (isRunning() && m_expected == 0 && m_socket.canReadLine()) {
        const QByteArray line = m_socket.readLine().trimmed();
        if (line == RelayServer::Banner)
            m_deadline.start(
                int(std::max<qint64>(0, patience.snapshot - m_sinceRequest.elapsed())));
        if (!line.startsWith("SIZE:"))
            continue;
        // Text that is not a number gives 0 and is refused with the sizes below 1.
        const qint64 size = line.mid(5).trimmed().toLongLong();
        if (size < 1 || size > MostBytes)
            return end({false, u"The server tells an impossible size"_qs});
        m_expected = size;
        m_enough = size / LeastParts;
        m_bytes.reserve(size);
        m_deadline.start(patience.silence);
        onStatus(u"Size:%1"_qs.arg(size));
    }
    // A full read buffer takes in nothing more, so a line without an end would never complete.
    if (m_expected == 0 && m_socket.bytesAvailable() >= ReadBuffer)
        end({false, u"The server sends an endless line"_qs});
}

void SessionDownload::end(const Outcome &outcome)
{
    if (!isRunning())
        return;
    // Kept before abort() empties m_bytes. As the download is over by then, onEnd may start
    // another.
    const QByteArray bytes = m_bytes;
    abort();
    onEnd(outcome, bytes);
}
