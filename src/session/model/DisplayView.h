#pragma once

#include "Model.h"

/// The cars and the order that the windows show, for the routines of the session that work out
/// places, gaps and whereabouts.
ArrayOfCompetitors &ChangeableCompetitors();
TArrayOfScoreboard &ChangeableOrder();

/// Takes the session that the windows show, live or replayed, and projects the laps that the car,
/// and behind a leader the whole field, still has to run.
void UpdateDisplaySnapshot(TCompetitorInfo &Car);

/// Of the live session. What the cars still have to run follows.
void setSessionDuration(double seconds);

/// What the car's laps to come will take, 0 = nobody knows.
qint64 expectedLapTime(const TCompetitorInfo &car);
/// When the car ends so many more laps of that time. One that stands, as under a red flag, ends the
/// lap that it is on no earlier than now.
qint64 endOfLaps(const TCompetitorInfo &car, int laps, qint64 lapTime);

/// Ends the replayed view: the windows show the session as it is now.
void ShowLiveSession();

/// What comes from the feed is about the live session, also while the windows show a replay.
///
/// The orders, the leaders and bests of the classes and the session's best sections are always
/// those of what is shown, so that no window has to choose. Those of the other view wait in
/// ReplayState, and change places with them here.
class LiveScope
{
public:
    LiveScope();
    ~LiveScope();
    Q_DISABLE_COPY_MOVE(LiveScope)

private:
    const bool m_wasReplaying;
    const int m_endedViews; ///< the session may be cleared meanwhile
};

/// Puts what ReplayState holds in the place of the live session.
void ShowReplayState();
