#pragma once

#include "CompetitorRecords.h"
#include "OrderRecords.h"
#include "SessionRecords.h"
#include "TrackRecords.h"

/// What a feed tells when a run begins, and perhaps never again: its names, its track and its
/// cars. It outlives the user's command to clear the session, as do the flags of a run that is
/// under way and the standings of its cars. Only their laps are gone.
class RunEntries
{
public:
    RunEntries(); ///< those of the present session
    void giveBack() const; ///< to an empty one

private:
    TSessionInfo m_session;
    TTrackData m_track;
    ArrayOfLeaders m_classes;
    ArrayOfCompetitors m_cars;
    ArrayOfFlagInfo m_flags; ///< of a run that is under way
};
