/*
 * Keeps a TCP connection to the feed's server and hands the received lines to the log and to
 * InputBuffer. A one-second timer connects, counts idle seconds and drops a silent connection; the
 * next tick then connects again. Socket state changes are mirrored in the FeedConnection, which
 * also holds the idle counter. Bytes gather in m_received until a line is complete. Before lines
 * are passed on they are searched for records of a new run, so that the log can change exactly at
 * that line, while the decoder's buffer gets them undivided.
 */
#include "FeedReceiver.h"

#include "AnsiText.h"
#include "DateTimes.h"
#include "DebugLog.h"
#include "FeedConnection.h"
#include "FeedLogs.h"
#include "FieldReader.h"
#include "LineBuffer.h"
#include "RunDescription.h"
#include "SessionFlags.h"
#include "TextLiterals.h"
#include "TimeGearFields.h"

namespace {

/// Only a change between two runs begins a log: not the first record of a connection, and not 0,
/// which stands for no run. 95 goes on with the session that is there.
bool isChange(qint32 from, qint32 to)
{
    return from > 0 && to != 0 && to != SameSession && from != to;
}

/// "$B,8,..." or "$R" in the other format
bool isRunRecord(QByteArrayView line)
{
    // The length is tested first, because both formats are told apart by the second and third
    // character.
    return line.size() > 2
        && ((line[1] == 'B' && (line[2] == ',' || line[2] == '\t'))
            || (line[1] == 'R' && line[2] == '\xA6'));
}

/// Nothing for a garbled record.
std::optional<AnnouncedRun> readRun(const QString &record)
{
    AnnouncedRun run;
    // The third character is the separator in both formats, so the record itself tells how it is
    // to be split.
    FieldReader fields(record, record[2]);
    if (record[2] != TimeGearSeparator) {
        // The record name is skipped: $B,8,"Race" gives number 8 and the event name Race without
        // its quotes.
        fields.skip(1);
        if (!fields.nextInteger(run.number))
            return {};
        run.sessionCode = u"RMON"_qs;
        run.eventName = fields.next().toString().remove(u'"').trimmed();
        run.runName = RunDescription(run.eventName).type;
        return run;
    }
    fields.skip(2);
    if (!toHexInteger(fields.next().trimmed(), run.number))
        return {};
    run.sessionCode = fields.next().trimmed().toString();
    run.eventName = fields.next().toString();
    fields.skip(1);
    run.runName = fields.next().trimmed().toString();
    return run;
}

} // namespace

FeedReceiver::FeedReceiver(FeedConnection &connection, FeedLogs &logs, int idleTimeout)
    : m_connection(connection), m_logs(logs), m_idleTimeout(idleTimeout)
{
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
    m_connection.m_secondsIdle = 0;
    const auto [address, port] = m_connection.server();
    m_socket.connectToHost(address, port.toUShort());
    m_logs.writeStatus(u"Start Log"_qs);
}

void FeedReceiver::checkConnection()
{
    // Connecting and receiving set the counter back to 0, so it holds the ticks since the last of
    // either.
    const int idle = ++m_connection.m_secondsIdle;
    switch (m_socket.state()) {
    case QAbstractSocket::UnconnectedState:
        connectToServer();
        break;
    case QAbstractSocket::ConnectedState:
        // With a timeout of 5, the sixth tick without data closes the connection.
        if (idle <= m_idleTimeout)
            break;
        DebugLog.write(u"SocketClosing @ %1 - no data for 5 seconds  - %2"_qs.arg(
            formatDateTime(u"h:nn:ss.zzz"_qs, now()), m_logs.sessionTitle()));
        // The socket is unconnected after this, so the following tick takes the first case and
        // connects anew.
        m_socket.abort();
        break;
    default:
        // Looking up, connecting and closing get twice the time: with a timeout of 5 they are cut
        // off at tick 11.
        if (idle <= 2 * m_idleTimeout)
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
        m_logs.writeStatus(u"Connected"_qs);
    } else if (state == QAbstractSocket::UnconnectedState) {
        m_connection.m_state = State::Closed;
        m_received.clear(); // a line that the server never finished
        if (former != State::Closed)
            m_logs.writeStatus(u"Closed"_qs);
    } else if (former == State::Closed) {
        // Only a closed connection becomes Connecting. A connected one that is shutting down keeps
        // its state until the socket is down.
        m_connection.m_state = State::Connecting;
    }
}

void FeedReceiver::receive()
{
    m_connection.m_secondsIdle = 0;
    m_received += m_socket.readAll();
    // What has no line end yet waits, unless it is so long that the buffer will skip it anyway.
    const qsizetype end = m_received.size() > 2 * LineBuffer::LongestLine
        ? m_received.size()
        : m_received.lastIndexOf('\n') + 1;
    // Without a line end lastIndexOf gives -1, so end is 0 and everything waits. Of "ab\ncd" the
    // first 3 bytes go on and "cd" stays.
    if (end == 0)
        return;
    passOn(QByteArrayView(m_received).first(end));
    // Only now, since the view passed on points into these bytes.
    m_received.remove(0, end);
}

void FeedReceiver::passOn(QByteArrayView lines)
{
    QByteArrayView rest = lines;
    AnnouncedRun run;
    for (qsizetype begin = 0; (begin = findNewRun(rest, run)) >= 0;) {
        m_logs.log.write(rest.first(begin));
        m_logs.announceRun(m_lastRun, run);
        // This has to precede the next search: rest begins with this same record, which would be
        // found as a change again and keep the loop from ending.
        m_lastRun = run.number;
        rest = rest.sliced(begin);
    }
    m_logs.log.write(rest);
    InputBuffer.append(lines);
}

// Gives the start of the line that holds the record, or -1 when there is no change. Records of a
// run that is no change are noted in m_lastRun on the way.
qsizetype FeedReceiver::findNewRun(QByteArrayView lines, AnnouncedRun &run)
{
    for (qsizetype found = 0; (found = lines.indexOf('$', found)) >= 0; ++found) {
        const QByteArrayView rest = lines.sliced(found);
        if (!isRunRecord(rest))
            continue;
        const auto read = readRun(fromAnsi(rest.first(rest.indexOf('\n') + 1).trimmed()));
        // A garbled record, or one of a session that the logs don't take, leaves m_lastRun as it
        // was.
        if (!read || !m_logs.takesSession(read->sessionCode))
            continue;
        run = *read;
        if (isChange(m_lastRun, run.number) && !run.eventName.isEmpty())
            return lines.first(found).lastIndexOf('\n') + 1;
        m_lastRun = run.number;
    }
    return -1;
}
