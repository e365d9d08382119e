#pragma once

#include "Flags.h"
#include "SessionRecords.h"

/// The time under a flag runs on while it is out. The white flag ends no period.
inline bool isPeriodOf(QChar flag, const TSessionInfo &session)
{
    const bool isWhite = flagLetter(session.TrackStatus) == u'W';
    return flagLetter(isWhite ? session.PreviousTrackStatus : session.TrackStatus) == flag;
}

/// Seconds under "G", "Y" or "R" so far, with the period that runs now.
inline double secondsUnder(QChar flag, const TSessionInfo &session)
{
    const double before = flag == u'G' ? session.GreenTime
        : flag == u'Y'                 ? session.YellowTime
                                       : session.RedTime;
    const double period = std::max(0.0, session.ElapsedSeconds - session.FlagStartSeconds);
    return isPeriodOf(flag, session) ? before + period : before;
}
