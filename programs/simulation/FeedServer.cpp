/*
 * Paces the records of a source by a timer and writes them to the connected clients. One batch
 * waits in m_records until its time has come; send() then writes it and fetches the next. The
 * first client starts the clock, later ones get the state and join in.
 */
#include "FeedServer.h"

#include <QTcpSocket>

namespace feed {

namespace {

constexpr int Interval = 10;
constexpr qint64 Backlog = 4 * 1024 * 1024; // of a client, before the fastest feed waits for it

} // namespace

FeedServer::FeedServer(FeedSource &source, double speed) : m_source(source), m_speed(speed)
{
    m_timer.setInterval(Interval);
    QObject::connect(&m_timer, &QTimer::timeout, &m_timer, [this] { send(); });
    QObject::connect(&m_server, &QTcpServer::newConnection, &m_server, [this] { addClients(); });
}

bool FeedServer::listen(quint16 port)
{
    return m_server.listen(QHostAddress::Any, port);
}

void FeedServer::addClients()
{
    while (QTcpSocket *client = m_server.nextPendingConnection()) {
        // What clients send is read and thrown away, so it can't pile up.
        QObject::connect(client, &QTcpSocket::readyRead, client, [client] { client->readAll(); });
        QObject::connect(client, &QTcpSocket::disconnected, client, [this, client] {
            std::erase(m_clients, client);
            // The socket is still emitting its signal here, so it is deleted later.
            client->deleteLater();
        });
        if (m_timer.isActive()) {
            flush(); // the state of the run contains these records
            client->write(m_source.state());
            m_clients.push_back(client);
        } else {
            m_clients.push_back(client);
            sendHeadStart();
            // Started after the head start, whose time would otherwise have to pass first.
            startClock();
            m_timer.start();
        }
    }
}

void FeedServer::sendHeadStart()
{
    const RunRecord &run = m_source.simulation().run();
    // Stops at the end of the first run, too, even if headStart is longer.
    while (run.elapsed(m_source.clock()) < headStart && &run == &m_source.simulation().run()
           && !m_source.isOver())
        m_records += m_source.next();
    if (m_source.isOver())
        whenOver();
}

void FeedServer::send()
{
    while (isDue()) {
        flush();
        const bool wasOver = m_source.isOver();
        m_records = m_source.next();
        if (m_source.isOver() && !wasOver) {
            // The heartbeat runs at life speed, so its time is counted from here.
            startClock();
            whenOver();
        }
    }
}

void FeedServer::flush()
{
    for (QTcpSocket *client : m_clients)
        client->write(m_records);
    m_records.clear();
}

void FeedServer::startClock()
{
    m_startClock = m_source.clock();
    m_sinceStart.start();
}

/// Nobody listening stops only the fastest feed; the others go on like a race does.
bool FeedServer::isDue() const
{
    // At speed 10, two seconds of waiting make 20000 ms of the event due.
    const qint64 passed = m_source.clock() - m_startClock;
    if (m_source.isOver() || m_speed != Fastest)
        return double(passed) <= double(m_sinceStart.elapsed()) * (m_source.isOver() ? 1 : m_speed);
    // all_of() is true for an empty list, hence the first test.
    return !m_clients.empty() && std::all_of(m_clients.begin(), m_clients.end(), [](auto *client) {
        return client->bytesToWrite() < Backlog;
    });
}

} // namespace feed
