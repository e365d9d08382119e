#pragma once

#include "Model.h"

/// Takes the session that the windows show, live or replayed, and projects the laps that the car,
/// and behind a leader the whole field, still has to run.
void UpdateDisplaySnapshot(TCompetitorInfo &Car);

/// What comes from the feed is about the live session, also while the windows show a replay.
class LiveScope
{
public:
    LiveScope() : m_wasReplaying(std::exchange(ReplayState.Active, false)) {}
    ~LiveScope()
    {
        ReplayState.Active = m_wasReplaying;
        if (m_wasReplaying)
            DisplaySession = ReplayState.Session;
    }
    Q_DISABLE_COPY_MOVE(LiveScope)

private:
    const bool m_wasReplaying;
};
