#pragma once

#include "ReplayLog.h"
#include "ReplayStops.h"
#include "TickTimer.h"

#include <QElapsedTimer>

class FeedConnection;
class InputLoop;
class MainMenu;
class RelayServer;
class StoredSessions;

/// The Replay menu: plays a raw-feed log back as if it came from the timing server.
///
/// It puts one line into InputBuffer when the one before has been decoded. So the lines take the
/// way of the live feed, in its bursts, and yet a replay can stop behind any of them.
class Playback : public QObject
{
public:
    Playback(MainMenu &menu, InputLoop &input, RelayServer &relay, const FeedConnection &feed,
             StoredSessions &stored);
    ~Playback() override;

    bool isOpen() const { return m_log.isOpen(); }
    bool isPlaying() const { return m_state != State::Paused; }
    double speed() const; ///< 0 while it is paused and behind its end, 1 for the live feed
    bool isAtFullSpeed() const; ///< the grids and windows wait for its end
    void replay(); ///< plays or pauses
    void ClosePlaybackFile();
    void followSettings();
    void clearStopPoints() { m_stops = {}; }

    /// For the decoders. While a log is open, the user is asked before a session is cleared.
    bool mayBeginRun();

private:
    enum class State { Paused, Playing, Jumping };

    void LoadFile();
    void unzip(const QString &archive);
    void open(const QString &file);
    void setPlaybackSpeed();
    void SetReplayStopPoint();
    void JumpTo();

    bool takeOverSession();
    bool mayClear(const AnnouncedRun &next);
    AnnouncedRun announcedRun() const; ///< by the last line
    void askForNewRun(State former);

    void setState(State state);
    void showState();
    void followIndexes();
    void tick();
    void afterLine();
    void feedLine();
    void endOfLog();
    QString timeTaken() const;

    MainMenu &m_menu;
    InputLoop &m_input;
    RelayServer &m_relay;
    const FeedConnection &m_feed;
    StoredSessions &m_stored;
    ReplayLog m_log;
    ReplayStops m_stops;
    State m_state = State::Paused;
    TSVATimer m_timer;
    QElapsedTimer m_sinceStart, m_sinceResumed, m_sinceCaption, m_sinceRefresh;
    double m_due = 0; ///< the next line, in milliseconds since it was resumed
    int m_withoutIndexes = -1; ///< the generation of the database whose logs have none
    bool m_isRunAccepted = false; ///< that of the line that is decoded next
    std::optional<qint32> m_refusedRun;
};
