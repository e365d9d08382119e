#include "Relay.h"

#include "DateTimes.h"
#include "Dialogs.h"
#include "FeedConnection.h"
#include "FeedSettings.h"
#include "Host.h"
#include "Job.h"
#include "LineBuffer.h"
#include "LiveRun.h"
#include "Menu.h"
#include "Replaying.h"
#include "TextLiterals.h"

#include <QBuffer>
#include <QNetworkInterface>

namespace {

constexpr int LongestBacklog = 20'000; ///< milliseconds that a snapshot waits for the decoders

} // namespace

Relay::Relay(MenuItem &item, const FeedConnection &feed, InputLoop &input, const LiveRun &live)
    : m_item(item), m_feed(feed), m_input(input), m_live(live)
{
    item.onClick = [this] { toggleRelayServer(true); };
    server.announce = [](const QString &text) { host().announce(text); };
    server.onClients = [this](bool hasJoined) {
        const QString caption =
            hasJoined ? u"Relay Server (%1) - %2"_qs : u"Relay Server (Port %1) - %2"_qs;
        m_item.setCaption(caption.arg(server.port()).arg(server.clientCount()));
    };
    server.onSessionWanted = [this] {
        if (!m_isAnswering && !m_waiting.isActive())
            m_sinceRequest.start();
        m_waiting.start(10);
    };
    connect(&m_waiting, &QTimer::timeout, this, &Relay::answerWhenReady);
}

void Relay::toggleRelayServer(bool chosenByUser)
{
    if (chosenByUser) {
        if (m_item.isChecked())
            askForAddress();
        server.close();
        if (!m_item.isChecked())
            m_item.setCaption(u"Relay Server"_qs);
    } else if (!server.isListening()) {
        m_item.setCaption(u"Relay Server (%1)"_qs.arg(RelayPort));
    }
    if (!m_item.isChecked())
        return server.close();
    if (wouldRelayToItself()) {
        turnOff();
        const auto [address, port] = m_feed.server();
        return host().message(
            u"RelayServer (%1) and T&S Connection (%2:%3) cannot be the same.\r\n"
            "RelayServer disabled. Please select a different RelayServer Port and/or change the "
            "T&S Server IP"_qs.arg(RelayPort, address, port));
    }
    if (server.isListening() || server.listen(RelayAddress, RelayPort))
        return;
    turnOff();
    host().announce(u"Relay Server can't listen on %1:%2"_qs.arg(RelayAddress, RelayPort));
}

void Relay::stop()
{
    server.close();
    m_snapshots.finish();
}

void Relay::askForAddress()
{
    const QString prompt = u"Set Relay Server Listen Address (0.0.0.0 for all IP's)"_qs;
    const QString address = dialogs().inputBox(u"Relay Server IP Address"_qs, prompt, RelayAddress);
    RelayPort =
        dialogs()
            .inputBox(u"Relay Server Port"_qs, u"Set Relay Server Listen Port"_qs, RelayPort)
            .trimmed();
    RelayAddress = address.trimmed();
    m_item.setCaption(u"Relay Server (%1)"_qs.arg(RelayPort));
}

bool Relay::wouldRelayToItself() const
{
    const auto [address, port] = m_feed.server();
    return m_feed.isRunning() && port.toUShort() == RelayPort.toUShort()
        && (address.compare(u"localhost", Qt::CaseInsensitive) == 0
            || QHostAddress(address).isLoopback()
            || QNetworkInterface::allAddresses().contains(QHostAddress(address)));
}

void Relay::turnOff()
{
    server.close();
    m_item.setChecked(false);
    m_item.setCaption(u"Relay Server"_qs);
}

/// What was relayed before the request has to be in the snapshot: the client may have decoded it
/// already, into the session that it is about to replace.
void Relay::answerWhenReady()
{
    if (!server.isSessionWanted())
        return m_waiting.stop();
    const bool isBehind =
        InputBuffer.unread() > 0 && !FeedIsReplayed && !m_sinceRequest.hasExpired(LongestBacklog);
    if (m_isAnswering || m_input.isPaused() || isBehind)
        return m_input.decodeSoon();
    if (m_feed.isRunning() && m_live.isWaiting()) { // the session that is shown is another one
        server.beginAnswer();
        return server.answer({});
    }
    m_isAnswering = true;
    takeSnapshot(server.beginAnswer());
}

void Relay::takeSnapshot(const QString &peers)
{
    const auto tell = [this, peers](const DeflatingDevice &snapshot) {
        if (snapshot.isWhole())
            host().announce(u"Session Save: %1 Session Saved (%2 bytes @ %3"_qs.arg(
                peers, QString::number(snapshot.size()), progress()));
    };
    runJob(
        this,
        [snapshot = m_snapshots.take(tell)] {
            QBuffer compressed;
            compressed.open(QIODevice::WriteOnly);
            return snapshot->copyTo(compressed) ? compressed.data() : QByteArray();
        },
        [this, peers](const QByteArray &compressed) {
            if (!compressed.isEmpty())
                host().announce(
                    u"Session Save: %1 Session Compressed %2"_qs.arg(peers, progress()));
            m_isAnswering = false;
            m_sinceRequest.start();
            server.answer(compressed);
        });
}

QString Relay::progress() const
{
    return u"%1 (%2)"_qs.arg(formatDateTime(u"h:mm:ss"_qs, now()),
                             QString::number(double(m_sinceRequest.elapsed()) / 1000, 'f', 3));
}
