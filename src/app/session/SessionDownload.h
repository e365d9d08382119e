#pragma once

#include "Outcome.h"

#include <QElapsedTimer>
#include <QTcpSocket>
#include <QTimer>

/// Fetches the compressed snapshot from the relay of another copy of the program.
class SessionDownload : public QObject
{
public:
    SessionDownload();
    ~SessionDownload() override;

    /// Milliseconds. A timing server that was asked by mistake never answers, however much it
    /// sends.
    struct Patience
    {
        int connection = 5'000;
        int silence = 15'000;
        int snapshot = 180'000; ///< for a relay, which has a long race to compress
    } patience;
    static constexpr qint64 MostBytes = 512 << 20;

    void start(const QString &address, const QString &port);
    void abort(); ///< onEnd is not called
    bool isRunning() const { return m_deadline.isActive(); }

    std::function<void()> onRequest; ///< it is connected, and about to ask
    std::function<void(const QString &text)> onStatus;
    std::function<void(const Outcome &outcome, const QByteArray &snapshot)> onEnd;

    QString figures() const; ///< "12.000/80.500 KB (0.250 s)"

private:
    void takeState(QAbstractSocket::SocketState state);
    void receive();
    void readSize();
    void end(const Outcome &outcome);

    QTcpSocket m_socket;
    QTimer m_deadline;
    QElapsedTimer m_sinceRequest;
    qint64 m_expected = 0; ///< 0 until the size is told
    qint64 m_received = 0;
    qint64 m_enough = 0; ///< to be received before the deadline
    QByteArray m_bytes;
};
