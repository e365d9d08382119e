#include "FeedReceiver.h"

#include "AnsiText.h"
#include "DateTimes.h"
#include "DebugLog.h"
#include "FeedConnection.h"
#include "FeedDecoder.h"
#include "LineBuffer.h"
#include "RelayServer.h"
#include "TextLiterals.h"

#include <QNetworkProxy>

namespace {

/// Bytes: more than a day of racing. A server that sends without end would fill the memory.
constexpr qsizetype MostWaiting = 200 << 20;

/// Bytes that are passed on at once. The UI thread may wait for that.
constexpr qint64 LargestPiece = 1 << 20;

} // namespace

FeedReceiver::FeedReceiver(FeedConnection &connection, FeedLogs &logs, int idleTimeout,
                           AnnouncedRun lastRun)
    : m_connection(connection),
      m_logs(logs),
      m_idleTimeout(idleTimeout),
      m_lastRun(std::move(lastRun))
{
    m_socket.setProxy(QNetworkProxy::NoProxy); // the system's is for the web, not for the track
    m_socket.setReadBufferSize(LargestPiece);
    connect(&m_timer, &QTimer::timeout, this, &FeedReceiver::checkConnection);
    connect(&m_socket, &QTcpSocket::stateChanged, this, &FeedReceiver::takeState);
    connect(&m_socket, &QTcpSocket::readyRead, this, &FeedReceiver::receive);
}

FeedReceiver::~FeedReceiver()
{
    m_socket.abort(); // while its signals still find somebody
}

void FeedReceiver::start()
{
    m_timer.start(1000);
    connectToServer();
}

void FeedReceiver::connectToServer()
{
    m_connection.m_secondsIdle = m_silentSeconds = 0;
    m_received.clear(); // a line that the server never finished
    if (!m_connection.m_isRelay) // which tells no entries again
        m_nextRun.clear(); // it may have begun meanwhile
    m_skipsRest = false;
    const auto [address, port] = m_connection.server();
    m_socket.connectToHost(address, port.toUShort());
    m_logs.writeStatus(u"Start Log"_qs);
}

void FeedReceiver::checkConnection()
{
    ++m_connection.m_secondsIdle;
    ++m_silentSeconds;
    switch (m_socket.state()) {
    case QAbstractSocket::UnconnectedState:
        if (m_socket.bytesAvailable() > 0)
            receive(); // what had to wait when the server closed
        else
            connectToServer();
        break;
    case QAbstractSocket::ConnectedState:
        if (m_socket.bytesAvailable() > 0)
            receive(); // what had to wait
        if (m_silentSeconds <= m_idleTimeout)
            break;
        DebugLog.write(u"SocketClosing @ %1 - no data for 5 seconds  - %2"_qs.arg(
            formatDateTime(u"h:mm:ss.zzz"_qs, now()), m_logs.sessionTitle()));
        m_socket.abort();
        break;
    default:
        if (m_silentSeconds <= 2 * m_idleTimeout)
            break;
        m_socket.abort();
        m_logs.writeStatus(u"Reset Input Connection (idle)"_qs);
    }
}

void FeedReceiver::takeState(QAbstractSocket::SocketState state)
{
    using State = FeedConnection::State;
    const State former = m_connection.m_state;
    if (state == QAbstractSocket::ConnectedState) {
        m_connection.m_state = State::Connected;
        m_connection.m_isRelay = false;
        m_logs.connectionBegins();
    } else if (state == QAbstractSocket::UnconnectedState) {
        m_connection.m_state = State::Closed;
        if (former != State::Closed)
            m_logs.writeStatus(u"Closed"_qs);
    } else if (former == State::Closed) {
        m_connection.m_state = State::Connecting;
    }
}

void FeedReceiver::receive()
{
    m_silentSeconds = 0;
    if (m_received.isEmpty() && m_socket.peek(3) == RelayServer::SignOfLife) {
        m_socket.skip(RelayServer::SignOfLife.size());
        return;
    }
    m_connection.m_secondsIdle = 0;
    if (InputBuffer.unread() > MostWaiting)
        return;
    m_received += m_socket.readAll();
    if (m_skipsRest) {
        const qsizetype lineEnd = m_received.indexOf('\n');
        m_skipsRest = lineEnd < 0;
        m_received.remove(0, m_skipsRest ? m_received.size() : lineEnd + 1);
    }
    // What has no line end yet waits, unless it is endless. Only whole lines go on, so that nothing
    // else is ever written into one.
    qsizetype end = m_received.lastIndexOf('\n') + 1;
    if (m_received.size() - end > LineBuffer::LongestLine) {
        end = m_received.append("\r\n").size();
        m_skipsRest = true;
    }
    if (m_received.startsWith(RelayServer::Banner))
        m_connection.m_isRelay = true;
    passOn(QByteArrayView(m_received).first(end));
    m_received.remove(0, end);
}

/// Only a change between two runs begins a log. Some servers give the runs of a day one number:
/// there another name does, once the former run was closed.
bool FeedReceiver::beginsLog(const AnnouncedRun &run, const AnnouncedRun &former) const
{
    if (run.isNone() || run.eventName.isEmpty() || former.number < 1)
        return false;
    const bool isOtherCode = !former.sessionCode.isEmpty() && !run.sessionCode.isEmpty()
        && former.sessionCode != run.sessionCode;
    return run.number != former.number || isOtherCode
        || (run.eventName != former.eventName && m_logs.isBetweenRuns());
}

/// Until a run has its number the records may be its own.
void FeedReceiver::keepEntry(QByteArrayView line)
{
    const bool isInit = line.startsWith("$I"); // what came before corrects the finished run
    // Some servers tell a run's number before its "$I": what came since is in its log already.
    const bool hasBegun = !m_lastRun.isNone() && line.startsWith("$F") && line.contains("Green");
    if (isInit || hasBegun) {
        m_nextRun.clear();
        m_isBetweenRuns = isInit;
    }
    if (!m_isBetweenRuns || line.size() < 3)
        return;
    const QString record = fromAnsi(line.trimmed());
    m_nextRun.keep(record, record.contains(u'\t') ? u'\t' : u',', true);
}

void FeedReceiver::passOn(QByteArrayView lines)
{
    qsizetype passed = 0;
    for (qsizetype begin = 0, end = 0; begin < lines.size(); begin = end) {
        end = lines.indexOf('\n', begin) + 1;
        const QByteArrayView line = lines.sliced(begin, end - begin);
        const std::optional<AnnouncedRun> run = readRun(line);
        if (!run || !m_logs.takesSession(run->sessionCode)) {
            keepEntry(line);
            continue;
        }
        const AnnouncedRun former = std::exchange(m_lastRun, *run);
        m_isBetweenRuns = run->isNone();
        const QStringList entries = m_isBetweenRuns ? QStringList() : m_nextRun.take();
        if (!beginsLog(*run, former))
            continue;
        m_logs.receive(lines.sliced(passed, begin - passed));
        const bool isOtherLog = m_logs.announceRun(former, *run, line.size());
        m_logs.receive(line);
        if (isOtherLog)
            for (const QString &entry : entries)
                m_logs.log.writeLine(entry);
        passed = end;
    }
    m_logs.receive(lines.sliced(passed));
}
