#pragma once

#include "Changes.h"
#include "InputPass.h"
#include "TickTimer.h"

#include <QString>

class MainParts;

/// Decodes what waits in InputBuffer and reacts to it: announcements, new runs, tracks and layouts.
/// The windows refresh once, after a burst. A backlog is decoded in bursts that leave the windows
/// time for what the user does.
class InputLoop
{
public:
    explicit InputLoop(MainParts &program);

    TSVATimer tmrProcessInput;
    bool SessionNeedsSaving = false; ///< it has run under green or yellow since it was saved

    void ProcessInputBuffer();
    void ProcessInputLine(const QString &line); ///< a stored track definition
    void sessionCleared(); ///< by the user, or by a decoder that has found a new run
    void sessionShown(); ///< from a file: its kind has a layout, too
    void serverChanged() { m_pass.serverChanged(); }
    /// The run goes on in the file that it has from an earlier start. That is read in steps, while
    /// the feed waits. False when the session has been there for too long.
    bool joinRun(const QString &file, std::function<void()> done);
    bool isJoining() const { return m_joining != nullptr; }
    void finishJoining(); ///< at once
    void beginAnew() { m_pass.beginAnew(); } ///< the user has cleared the run under way
    bool isRetold() const; ///< the lines are of a past that the session has already

    void decodeSoon(); ///< without waiting for the timer
    void decodeRest(); ///< at once, before the program ends
    std::function<void()> afterLine = [] {}; ///< a replay puts in its next one

    /// When the windows hear of what has changed. A fast replay keeps them waiting.
    enum class Refreshes { AfterBurst, OnDemand, None };
    void setRefreshes(Refreshes refreshes);
    void tellWindows();

    /// While one lives, decoding waits: a question is open, or the session is being replaced.
    /// Nothing else ends it, since lines that come into half a session spoil it.
    class Pause
    {
    public:
        explicit Pause(InputLoop &loop) : m_loop(loop) { ++m_loop.m_pauses; }
        ~Pause() { m_loop.m_pauses = std::max(0, m_loop.m_pauses - 1); }

    private:
        Q_DISABLE_COPY(Pause)
        InputLoop &m_loop;
    };
    bool isPaused() const { return m_pauses > 0; }

private:
    /// What a line can change that more follows from than a refresh.
    struct Run
    {
        static Run present();

        qint32 number = 0;
        QString series;
        QString type;
        QString flag;
        bool isOval = false;
        qint32 trackCounts = 0; ///< of its sections and lines
    };

    /// A run that joins its file; the feed waits.
    struct Joining
    {
        Pause feedWaits;
        QString file; ///< until it is open
        std::function<void()> done;
        bool isMapped = false; ///< any other track is that of the file
    };

    void pace();
    void continueJoining();
    void react(const InputPass::Result &line);
    void followRun();
    void followKind(const Run &former); ///< of session and track
    QString sessionFinished(const QString &formerFlag) const; ///< for the logs
    void beginRun();
    void endSession(const QString &formerFlag);
    void followTrack();
    void setQualifyingLaps();
    void chooseLayout();
    void noteChanges(const FeedNews &news);
    void tell(const FeedNews &news);
    void announceOnce(const QString &text);
    void announce(const QString &text);
    bool placesChanged();
    void refreshWindows();

    MainParts &m_program;
    InputPass m_pass;
    int m_pauses = 0;
    Run m_run; ///< as the last line left it
    bool m_isNewRun = false; ///< since the last line
    QString m_trackName; ///< of the track that the windows and the database know
    qint32 m_trackCounts = 0;
    bool m_sectionsAreOld = false; ///< the live sections' columns are those of another track
    bool m_layoutIsOld = false; ///< a layout for another kind of session or track is due
    int m_classes = 0; ///< that the menus know
    std::vector<qint32> m_places; ///< the cars in the order that the windows know
    Refreshes m_refreshes = Refreshes::AfterBurst;
    Changes m_changes; ///< for the windows, after the burst
    QTimer m_next; ///< the next burst of a backlog
    std::unique_ptr<Joining> m_joining;
    QTimer m_joinSteps;
    bool m_isInJoinStep = false;
};
