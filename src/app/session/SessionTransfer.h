#pragma once

#include "DateTimes.h"
#include "InputLoop.h"
#include "SessionDownload.h"

#include <memory>
#include <optional>

class FeedConnection;
class StoredSessions;
struct SnapshotOrigin;
class TfrmMain;

/// "Get Session" and "Load Session": a snapshot, from another copy of the program or from a file,
/// takes the place of the session. The feed waits for that. Whatever fails, it goes on afterwards
/// with the session as it was.
class SessionTransfer : public QObject
{
public:
    SessionTransfer(TfrmMain &window, const FeedConnection &feed, InputLoop &input,
                    StoredSessions &stored);
    ~SessionTransfer() override;

    SessionDownload download;
    void finishLoad(); ///< at once, before the program ends

private:
    using Loaded = std::function<void(const Outcome &outcome)>;
    struct Load;

    void mnuGetSessionClick();
    void abortDownload();
    void takeDownload(const Outcome &outcome, const QByteArray &snapshot);
    void showStatus(const QString &text);
    void LoadSessionStream();

    void begin();
    void end();
    void load(std::unique_ptr<QIODevice> compressed, const SnapshotOrigin &origin, Loaded loaded);
    void continueLoad();

    TfrmMain &m_window;
    const FeedConnection &m_feed;
    InputLoop &m_input;
    StoredSessions &m_stored;
    std::optional<InputLoop::Pause> m_feedWaits;
    std::unique_ptr<Load> m_load;
    QTimer m_steps;
};
