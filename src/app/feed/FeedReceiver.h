#pragma once

#include "FeedLogs.h"
#include "NextRun.h"

#include <QTcpSocket>
#include <QTimer>

class FeedConnection;

/// Lives in the input thread: connects, notices silence, reconnects. Each line goes into the raw
/// log first and then into InputBuffer, whatever the windows are doing. It never touches the
/// session.
class FeedReceiver : public QObject
{
    Q_OBJECT

public:
    FeedReceiver(FeedConnection &connection, FeedLogs &logs, int idleTimeout, AnnouncedRun lastRun);
    ~FeedReceiver() override;

    void start();

private:
    void checkConnection(); ///< every second
    void connectToServer();
    void takeState(QAbstractSocket::SocketState state);
    void receive();
    void passOn(QByteArrayView lines); ///< whole ones
    void keepEntry(QByteArrayView line);
    bool beginsLog(const AnnouncedRun &run, const AnnouncedRun &former) const;

    FeedConnection &m_connection;
    FeedLogs &m_logs;
    const int m_idleTimeout; ///< seconds
    int m_silentSeconds = 0; ///< since the server has last sent anything
    QTcpSocket m_socket{this};
    QTimer m_timer{this};
    QByteArray m_received; ///< with the part of a line at its end
    bool m_skipsRest = false; ///< of a line that was cut
    AnnouncedRun m_lastRun; ///< at first that of the session that is there
    NextRun m_nextRun; ///< told before it has its number, and so its log
    bool m_isBetweenRuns = false;
};
