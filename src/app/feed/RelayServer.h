#pragma once

#include "FeedDecoder.h"

#include <QElapsedTimer>
#include <QHash>
#include <QMutex>
#include <QTcpServer>
#include <QTimer>

#include <atomic>
#include <list>

/// Passes the feed on to other copies of the program, and gives them the session when they ask for
/// it. As any timing server, it tells a newcomer which run it is. A client costs bounded memory and
/// holds nobody up: one that would is dropped.
class RelayServer : public QObject
{
public:
    RelayServer();
    ~RelayServer() override;

    static inline const QByteArray Banner = RelayBanner;
    /// While the feed is silent this shows that the relay is there.
    static inline const QByteArray SignOfLife = "\r\n";
    int silentMilliseconds = 4'000; ///< until then

    /// What the clients may cost.
    struct Limits
    {
        int clients = 64;
        int clientsOfAddress = 16; ///< so that others have a place, too
        qint64 unreadBytes = 64 << 20; ///< of the feed, by one client
        int stalledMilliseconds = 30'000; ///< in which it reads nothing of what waits
        qint64 sentBytes = 64 << 10; ///< by one client in a minute
        int requestsPerMinute = 6; ///< from one address
        int answers = 8; ///< that are under way
    } limits;

    bool listen(const QString &address, const QString &port);
    void close(); ///< with all clients
    bool isListening() const { return m_server.isListening(); }
    quint16 port() const { return m_server.serverPort(); }
    int clientCount() const { return int(m_clients.size()); }

    /// Whole lines, from any thread. It never waits for a client.
    void send(QByteArrayView lines);

    std::function<void(bool hasJoined)> onClients = [](bool) {};
    std::function<void(const QString &text)> announce = [](const QString &) {};

    // One snapshot answers all who have asked before it was begun.
    std::function<void()> onSessionWanted = [] {};
    bool isSessionWanted() const;
    QString beginAnswer(); ///< the addresses of those who get it
    void answer(const QByteArray &compressedSnapshot); ///< empty: there is none

private:
    struct Client;
    void takeClients();
    QByteArray passOnLines(); ///< the run record that was the last one then
    void read(Client &client);
    void takeRequest(Client &client);
    void sendAnswer(Client &client);
    void checkClients();
    void drop(Client &client, const QString &reason = {});
    void forgetDropped();

    /// What an address has done in this minute.
    struct Peer
    {
        int requests = 0;
        bool wasDropped = false;
    };

    QTcpServer m_server;
    std::list<Client> m_clients;
    QHash<QString, Peer> m_peers;
    QElapsedTimer m_minute, m_sinceLines;
    QTimer m_checks;
    std::atomic<bool> m_hasClients = false;
    QMutex m_lock; ///< of all below
    QByteArray m_lines; ///< on their way to the UI thread
    QByteArray m_run; ///< the feed's last record of a run
};
