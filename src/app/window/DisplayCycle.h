#pragma once

#include "TickTimer.h"

#include <QString>

class MainParts;
struct TSessionInfo;

/// Brings the main window up to date with the session twice a second, and keeps the team car and a
/// few options of the decoders in step once a second.
class DisplayCycle
{
public:
    explicit DisplayCycle(MainParts &program);

    TSVATimer tmrDisplay;
    TSVATimer tmrStatus;

    void UpdateDisplays();
    bool isImporting = false; ///< a session that isn't whole yet
    void refreshGrids(); ///< "Refresh": also works all orders and bests out anew

private:
    bool isSessionWhole() const; ///< else only the state of the feed is shown
    void UpdateSessionInfo();
    void showStatus(const TSessionInfo &session);
    bool isReplaying() const;
    void showFeedState();
    QString checkWriting(); ///< the warning while something can't be written
    void clickStatus(int column);

    MainParts &m_program;
    bool m_logIsUnwritten = false, m_rowsAreUnwritten = false; ///< as announced
    bool m_showsTimeToGo = false; ///< in a race, in place of the laps
};

/// The main window's title: track, session and what is unusual about the feed.
struct FeedMarks
{
    QString server; ///< "address"; empty = there is no connection to tell of
    bool isConnected = false;
    bool hasMLP = false, hasRP = false, hasTelemetry = false;
    QString sessionFilter;
    bool isReplay = false; ///< a log is open, or the remote
};
QString sessionCaption(const FeedMarks &feed);
