#pragma once

#include <QMutex>
#include <QObject>
#include <QThread>

#include <atomic>

class FeedReceiver;
class MainParts;

/// The timing server's usual place on the track's network.
inline const QString DefaultFeedServer = QStringLiteral("192.168.1.10");

/// Where the feed comes from.
struct FeedServerAddress
{
    QString address;
    QString port;

    bool operator==(const FeedServerAddress &) const = default;
};

/// The connection to the timing server, which a thread of its own keeps up.
class FeedConnection : public QObject
{
    Q_OBJECT

public:
    explicit FeedConnection(MainParts &program);
    ~FeedConnection() override;

    enum class State { Closed, Connecting, Connected };
    State state() const { return m_state; }
    bool isRunning() const { return m_thread != nullptr; } ///< connected, or trying to be
    int secondsIdle() const { return m_secondsIdle; } ///< since the last line or attempt
    FeedServerAddress server() const;
    bool isRelay() const { return m_isRelay; } ///< another copy, which also has the session

    /// Follows the item "Connect T&S". Asks for the server when the user chose the item and hasn't
    /// just set the server, or when none is known.
    void ConnectToTimingScoring(bool chosenByUser);
    FeedServerAddress chosenServer(); ///< also before the first connection
    void chooseServer(const FeedServerAddress &server); ///< a connection moves there at once
    void SaveServerAddresses();
    void stop(); ///< waits for the thread

private:
    friend class FeedReceiver;
    void readSettings();
    void start();
    void returnToLiveRun();
    bool askForServer(); ///< false when the user cancels

    MainParts &m_program;
    mutable QMutex m_lock;
    FeedServerAddress m_server; ///< to connect to
    FeedServerAddress m_primary, m_secondary; ///< as the settings have them
    int m_idleTimeout = 10;
    bool m_isAsking = false;
    bool m_isJustSet = false; ///< the server, since the last connection
    std::atomic<State> m_state = State::Closed;
    std::atomic<int> m_secondsIdle = 0;
    std::atomic<bool> m_isRelay = false;
    /// A new one each time: Qt 6.4 gives what is moved to a finished thread a dangling pointer.
    std::unique_ptr<QThread> m_thread;
};
