#pragma once

#include "RelayServer.h"
#include "SnapshotTaker.h"

class FeedConnection;
class LiveRun;
class MenuItem;

/// The item "Relay Server": keeps the server in step with it, and makes the snapshots that the
/// server's clients ask for.
class Relay : public QObject
{
public:
    Relay(MenuItem &item, const FeedConnection &feed, InputLoop &input, const LiveRun &live);

    RelayServer server;

    /// Follows the item. Asks where to listen when the user chose it.
    void toggleRelayServer(bool chosenByUser = false);
    void stop(); ///< the program ends: no job may wait for the rest of a snapshot

private:
    void askForAddress();
    bool wouldRelayToItself() const;
    void turnOff();
    void answerWhenReady();
    void takeSnapshot(const QString &peers);
    QString progress() const;

    MenuItem &m_item;
    const FeedConnection &m_feed;
    InputLoop &m_input;
    const LiveRun &m_live;
    SnapshotTaker m_snapshots{m_input};
    QTimer m_waiting; ///< while clients wait for a snapshot to begin
    QElapsedTimer m_sinceRequest;
    bool m_isAnswering = false;
};
