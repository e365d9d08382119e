#pragma once

#include "FeedSource.h"

#include <QElapsedTimer>
#include <QTcpServer>
#include <QTimer>

class QTcpSocket;

namespace feed {

/// Sends an event to every client. It begins with the first client; later ones get the state of the
/// run first.
class FeedServer
{
public:
    static constexpr double Fastest = 0; // as fast as the clients take it

    FeedServer(FeedSource &source, double speed);

    bool listen(quint16 port);
    quint16 port() const { return m_server.serverPort(); }
    QString error() const { return m_server.errorString(); }
    /// Milliseconds of the first run that the first client gets at once.
    qint64 headStart = 0;
    /// Called once, when the last run is over.
    std::function<void()> whenOver = [] {};

private:
    void addClients();
    void send();
    void flush();
    void startClock();
    void sendHeadStart();
    bool isDue() const;

    FeedSource &m_source;
    const double m_speed;
    QTcpServer m_server;
    std::vector<QTcpSocket *> m_clients; // children of the server
    QByteArray m_records; // to be sent when the source's clock is reached
    QTimer m_timer;
    QElapsedTimer m_sinceStart;
    qint64 m_startClock = 0;
};

} // namespace feed
