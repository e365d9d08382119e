/*
 * Hands feed lines from any thread to TCP clients, and a compressed snapshot of the session to
 * those that ask. send() gathers lines under m_lock and queues passOnLines(), which writes them to
 * clients that are Following. A request takes a client out of the feed and through Asking, Served
 * (beginAnswer), Receiving (answer) and Done (sendAnswer). Except for what send() shares through
 * m_hasClients and the lock, the work belongs to this object's thread. drop() only marks a client,
 * and forgetDropped() erases it later from the event loop, so loops over m_clients stay valid.
 */
#include "RelayServer.h"

#include "AnnouncedRun.h"
#include "DateTimes.h"
#include "TextLiterals.h"

#include <QNetworkProxy>
#include <QTcpSocket>

namespace {

// The most of a snapshot that is put into a socket's buffer at once: 2,500,000 bytes go as
// 1,048,576, 1,048,576 and 402,848.
constexpr qint64 AnswerPiece = 1 << 20;
constexpr int Backlog = 15;

QString timeOfDay()
{
    return formatDateTime(u"h:mm:ss"_qs, now());
}

} // namespace

struct RelayServer::Client
{
    enum State { Following, Asking, Served, Receiving, Done, Dropped };

    QTcpSocket *socket; ///< a child of the server
    QString address;
    State state = Following;
    QElapsedTimer sinceProgress = {}, sinceAnswer = {};
    QByteArray snapshot = {}; ///< shared with the others who get it
    qsizetype sent = 0;
    qint64 heard = 0; ///< bytes of its lines in this minute
};

RelayServer::RelayServer()
{
    m_server.setProxy(QNetworkProxy::NoProxy);
    m_server.setListenBacklogSize(Backlog);
    connect(&m_server, &QTcpServer::newConnection, this, &RelayServer::takeClients);
    connect(&m_checks, &QTimer::timeout, this, &RelayServer::checkClients);
    m_minute.start();
}

RelayServer::~RelayServer()
{
    close();
}

bool RelayServer::listen(const QString &address, const QString &port)
{
    // Clients of the former address are gone even if the new one turns out to be unusable.
    close();
    bool isPort = false;
    const quint16 number = port.toUShort(&isPort);
    const bool isLocal = address.compare(u"localhost", Qt::CaseInsensitive) == 0;
    // Apart from "localhost" only a numeric address works: a host name gives a null QHostAddress,
    // and so false.
    const QHostAddress host = isLocal ? QHostAddress::LocalHost : QHostAddress(address);
    if (!isPort || host.isNull() || !m_server.listen(host, number))
        return false;
    m_checks.start(250);
    return true;
}

void RelayServer::close()
{
    m_server.close();
    m_checks.stop();
    for (Client &client : m_clients)
        drop(client);
    m_clients.clear();
    m_hasClients = false;
}

void RelayServer::takeClients()
{
    m_hasClients = true; // lines that come now are for the newcomers, too
    // Pending lines go to the older clients first. A newcomer then starts with the run record as
    // of this moment and gets just the lines after it.
    const QByteArray run = passOnLines();
    while (QTcpSocket *socket = m_server.nextPendingConnection()) {
        // The handlers below keep a reference to this element, which a std::list never moves.
        Client &client = m_clients.emplace_back(Client{socket, socket->peerAddress().toString()});
        const auto ofAddress = std::ranges::count(m_clients, client.address, &Client::address);
        // Both counts include the newcomer: with a limit of 64, the 65th is dropped.
        if (clientCount() > limits.clients || ofAddress > limits.clientsOfAddress) {
            drop(client, u"too many clients"_qs);
            continue;
        }
        client.sinceProgress.start();
        // Qt stops reading at this size, so a line without an end can't grow further. read()
        // therefore has to test with >=, as more never becomes available.
        socket->setReadBufferSize(limits.sentBytes);
        socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        connect(socket, &QTcpSocket::readyRead, this, [this, &client] { read(client); });
        connect(socket, &QTcpSocket::disconnected, this, [this, &client] { drop(client); });
        connect(socket, &QTcpSocket::bytesWritten, this, [this, &client] {
            client.sinceProgress.start();
            sendAnswer(client);
        });
        socket->write(Banner + "\r\n" + run);
        onClients(true);
    }
}

void RelayServer::send(QByteArrayView lines)
{
    const QByteArrayView run = lastRunRecord(lines);
    if (lines.isEmpty() || (run.isEmpty() && !m_hasClients))
        return;
    const QMutexLocker lock(&m_lock);
    // Kept even without clients, for the greeting of the next one.
    if (!run.isEmpty())
        m_run = run.toByteArray();
    if (!m_hasClients)
        return;
    // One queued call serves a whole batch: lines that come before it runs are appended and need
    // no call of their own.
    if (m_lines.isEmpty())
        QMetaObject::invokeMethod(this, &RelayServer::passOnLines, Qt::QueuedConnection);
    m_lines += lines;
}

QByteArray RelayServer::passOnLines()
{
    QMutexLocker lock(&m_lock);
    const QByteArray lines = std::exchange(m_lines, {});
    const QByteArray run = m_run;
    // Unlocked before the sockets are written to, so that send() doesn't wait for that.
    lock.unlock();
    m_sinceLines.start();
    for (Client &client : m_clients) {
        if (client.state != Client::Following)
            continue;
        const qint64 unread = client.socket->bytesToWrite();
        // Nothing was waiting, so the time for a stall counts from this write and not from an
        // older one.
        if (unread == 0)
            client.sinceProgress.start();
        if (unread > limits.unreadBytes)
            drop(client, u"it does not read"_qs);
        else
            client.socket->write(lines);
    }
    return run;
}

void RelayServer::read(Client &client)
{
    QTcpSocket &socket = *client.socket;
    // takeRequest() may drop the client in the middle of this loop. The reference stays good, as
    // erasing is queued.
    while (client.state != Client::Dropped && socket.canReadLine()) {
        const QByteArray line = socket.readLine();
        client.heard += line.size();
        if (line.contains("$GETSESSION"))
            takeRequest(client);
    }
    if (client.heard + socket.bytesAvailable() >= limits.sentBytes)
        drop(client, u"it sends endless lines"_qs);
}

void RelayServer::takeRequest(Client &client)
{
    // Counted before the state is looked at, so repeated requests during an answer count too. All
    // clients of an address share the count: the seventh in a minute is too many.
    if (++m_peers[client.address].requests > limits.requestsPerMinute)
        return drop(client, u"it asks for the session too often"_qs);
    if (client.state != Client::Following)
        return;
    const auto answers = std::ranges::count_if(m_clients, [](const Client &other) {
        return other.state != Client::Following && other.state != Client::Dropped;
    });
    if (answers >= limits.answers)
        return drop(client, u"too many sessions are being sent"_qs);
    // Set before onSessionWanted(), so that isSessionWanted() is already true in there.
    client.state = Client::Asking;
    announce(u"Session requested by: %1 Creating Snapshot %2"_qs.arg(
        client.address, formatDateTime(u"yyyy-MM-dd h:mm:ss"_qs, now())));
    onSessionWanted();
}

bool RelayServer::isSessionWanted() const
{
    return std::ranges::count(m_clients, Client::Asking, &Client::state) > 0;
}

QString RelayServer::beginAnswer()
{
    QStringList addresses;
    for (Client &client : m_clients) {
        if (client.state != Client::Asking)
            continue;
        // Whoever asks from now on stays Asking, is passed over by answer() and needs the next
        // snapshot.
        client.state = Client::Served;
        addresses += client.address;
    }
    return addresses.join(u", ");
}

void RelayServer::answer(const QByteArray &compressedSnapshot)
{
    for (Client &client : m_clients) {
        if (client.state != Client::Served)
            continue;
        if (compressedSnapshot.isEmpty()) {
            drop(client, u"there is no snapshot for it"_qs);
            continue;
        }
        client.state = Client::Receiving;
        client.snapshot = compressedSnapshot;
        client.sinceAnswer.start();
        client.sinceProgress.start();
        // No piece is sent here: bytesWritten calls sendAnswer() once this line is on its way.
        client.socket->write("SIZE:" + QByteArray::number(compressedSnapshot.size()) + "\r\n");
        announce(u"Session requested by: %1 Sending %2 bytes @ %3"_qs.arg(
            client.address, QString::number(compressedSnapshot.size()), timeOfDay()));
    }
}

/// Piece by piece, as the client takes it.
void RelayServer::sendAnswer(Client &client)
{
    QTcpSocket &socket = *client.socket;
    // Waits until the buffer is empty, so feed lines and the size go out before the first piece,
    // and pieces don't pile up.
    if (client.state != Client::Receiving || socket.bytesToWrite() > 0)
        return;
    if (const qint64 left = client.snapshot.size() - client.sent; left > 0) {
        const qint64 piece = std::min(left, AnswerPiece);
        socket.write(client.snapshot.constData() + client.sent, piece);
        client.sent += piece;
        return;
    }
    announce(u"Session Sent to: %1 (%2 bytes in %3 s) @ %4"_qs.arg(
        client.address, QString::number(client.sent),
        QString::number(double(client.sinceAnswer.elapsed()) / 1000, 'f', 3), timeOfDay()));
    // Set before the last write, whose bytesWritten would otherwise lead here again.
    client.state = Client::Done;
    client.snapshot.clear();
    socket.write("TRANSFER COMPLETE.\r\n");
    // Qt sends what still waits before it closes; the disconnected signal then drops the client
    // without an announcement.
    socket.disconnectFromHost();
}

void RelayServer::checkClients()
{
    if (m_hasClients && m_sinceLines.hasExpired(silentMilliseconds))
        send(SignOfLife);
    for (Client &client : m_clients)
        if (client.state != Client::Dropped && client.socket->bytesToWrite() > 0
            && client.sinceProgress.hasExpired(limits.stalledMilliseconds))
            drop(client, u"it does not read"_qs);
    // Fixed minutes, not sliding ones: six requests just before the change and six just after it
    // all pass. Clearing m_peers also lets a drop from an address be announced again.
    if (m_minute.hasExpired(60'000)) {
        m_peers.clear();
        for (Client &client : m_clients)
            client.heard = 0;
        m_minute.start();
    }
}

/// It stays in the list until nobody is walking that.
void RelayServer::drop(Client &client, const QString &reason)
{
    if (std::exchange(client.state, Client::Dropped) == Client::Dropped)
        return;
    // Comes before abort(), whose disconnected signal would call drop() again. The socket is
    // deleted later because this may run inside one of its own signals.
    client.socket->disconnect(this);
    client.socket->abort();
    client.socket->deleteLater();
    QMetaObject::invokeMethod(this, &RelayServer::forgetDropped, Qt::QueuedConnection);
    // One that comes back at once would fill the list of announcements.
    if (!reason.isEmpty() && !std::exchange(m_peers[client.address].wasDropped, true))
        announce(u"Relay client %1 dropped: %2 @ %3"_qs.arg(client.address, reason, timeOfDay()));
}

void RelayServer::forgetDropped()
{
    // After several drops the first queued call removes them all; the others find none and report
    // nothing.
    if (m_clients.remove_if([](const Client &client) { return client.state == Client::Dropped; }))
        onClients(false);
    m_hasClients = !m_clients.empty();
}
