#include "FeedConnection.h"

#include "Dialogs.h"
#include "FeedReceiver.h"
#include "MainParts.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QScopedValueRollback>

namespace {

const QString Primary = u"Primary"_qs;
const QString Secondary = u"Secondary"_qs;
const QString Addr = u"Addr"_qs;
const QString Port = u"Port"_qs;

constexpr int DefaultIdleTimeout = 10; ///< seconds

bool isPort(const QString &text)
{
    return text.trimmed().toUShort() > 0;
}

} // namespace

FeedConnection::FeedConnection(MainParts &program) : m_program(program)
{
    program.window.menu.mnuConnecttoTimingScoring.onClick = [this] {
        ConnectToTimingScoring(true);
    };
}

FeedConnection::~FeedConnection()
{
    stop();
}

FeedServerAddress FeedConnection::server() const
{
    const QMutexLocker lock(&m_lock);
    return m_server;
}

void FeedConnection::readSettings()
{
    const SettingsFile settings(MainSettingsFile());
    m_idleTimeout = settings.integer(u"Application"_qs, u"Idletimeout"_qs, DefaultIdleTimeout);
    if (m_idleTimeout <= 0)
        m_idleTimeout = DefaultIdleTimeout;
    m_primary = {settings.text(Primary, Addr, DefaultFeedServer),
                 settings.text(Primary, Port, u"50005"_qs)};
    m_secondary = {settings.text(Secondary, Addr), settings.text(Secondary, Port)};
    const QMutexLocker lock(&m_lock);
    m_server = m_primary;
}

void FeedConnection::SaveServerAddresses()
{
    if (const FeedServerAddress present = server(); present != m_primary) {
        m_secondary = m_primary;
        m_primary = present;
    }
    SettingsFile settings(OwnSettingsFile());
    settings.setText(Primary, Addr, m_primary.address);
    settings.setText(Primary, Port, m_primary.port);
    settings.setText(Secondary, Addr, m_secondary.address);
    settings.setText(Secondary, Port, m_secondary.port);
    settings.update();
}

FeedServerAddress FeedConnection::chosenServer()
{
    if (server() == FeedServerAddress())
        readSettings();
    return server();
}

void FeedConnection::chooseServer(const FeedServerAddress &server)
{
    if (server == chosenServer())
        return;
    const bool wasRunning = isRunning();
    if (wasRunning) {
        stop();
        m_program.logs.connectionEnded();
    }
    m_server = server; // no thread reads it now
    SaveServerAddresses();
    m_isJustSet = true;
    if (wasRunning)
        start();
}

bool FeedConnection::askForServer()
{
    const QString title = u"Timing and Scoring Server"_qs;
    auto [address, port] = server();
    if (!dialogs().inputQuery(title, u"Please enter the Timing and Scoring IP Address."_qs,
                              address))
        return false;
    do {
        if (!dialogs().inputQuery(title, u"Please enter the Timing and Scoring Port Number"_qs,
                                  port))
            return false;
    } while (!isPort(port));
    const QMutexLocker lock(&m_lock);
    m_server = {address.trimmed(), port.trimmed()};
    return true;
}

void FeedConnection::ConnectToTimingScoring(bool chosenByUser)
{
    MenuItem &item = m_program.window.menu.mnuConnecttoTimingScoring;
    if (chosenByUser && isRunning() && m_program.live.isWaiting()) {
        item.setChecked(true);
        return returnToLiveRun();
    }
    const bool isWanted = item.isChecked();
    if (chosenByUser && !isWanted) {
        stop();
        m_program.logs.connectionEnded();
    }
    // Each question activates the main window when it closes, which comes here again.
    if (!isWanted || isRunning() || m_isAsking)
        return;
    const QScopedValueRollback asking(m_isAsking, true);
    readSettings();
    const bool isKnown = !server().address.isEmpty() && isPort(server().port);
    if (!(isKnown && (m_isJustSet || !chosenByUser)) && !askForServer())
        return item.setChecked(false); // else the next activation of the window asks again
    SaveServerAddresses();
    start();
}

void FeedConnection::start()
{
    m_isJustSet = false;
    m_program.input.serverChanged();
    m_program.playback.ClosePlaybackFile();
    returnToLiveRun();
    m_program.logs.connectionStarts();
    auto *receiver =
        new FeedReceiver(*this, m_program.logs, m_idleTimeout, AnnouncedRun::present());
    m_thread = std::make_unique<QThread>();
    receiver->moveToThread(m_thread.get());
    connect(m_thread.get(), &QThread::started, receiver, &FeedReceiver::start);
    connect(m_thread.get(), &QThread::finished, receiver, &QObject::deleteLater);
    m_thread->start(QThread::HighPriority);
    m_program.relay.toggleRelayServer(); // it may be the server that was chosen
}

/// Not while another session is being loaded: the rest of that would go into this one.
void FeedConnection::returnToLiveRun()
{
    if (!m_program.stored.isReplacing())
        m_program.live.comeBack();
}

void FeedConnection::stop()
{
    if (!m_thread)
        return;
    m_thread->quit();
    m_thread->wait();
    m_thread.reset();
    m_state = State::Closed;
}
