#pragma once

#include <QByteArray>
#include <QObject>
#include <QString>

#include <atomic>
#include <memory>

class MainParts;
class QThread;

/// The connection to the timing server. A thread of its own receives: each complete line goes into
/// the raw log, to the relay and into InputBuffer, in this order, whatever the windows are doing.
/// It reconnects by itself and never touches the session.
class FeedConnection : public QObject
{
    Q_OBJECT

public:
    explicit FeedConnection(MainParts &program);
    ~FeedConnection() override;

    enum class State { Closed, Connecting, Connected };
    State state() const { return m_state; }
    QString address() const;
    QString port() const;
    void setServer(const QString &address, const QString &port);

    void start();
    void stop();
    /// The menu command, and the start of the program (without a sender): asks for the server when
    /// the user chose the command or no address is known.
    void ConnectToTimingScoring(bool asksForServer);
    void SaveServerAddresses();

private:
    class Receiver;

    MainParts &m_program;
    std::atomic<State> m_state = State::Closed;
    std::unique_ptr<QThread> m_thread;
    Receiver *m_receiver = nullptr;
};
