#pragma once

#include "Flags.h"
#include "SessionRecords.h"

/// The flag that the clocks go by: the white flag ends no period, so under it that is the one
/// before.
inline QChar runningFlag(const TSessionInfo &session)
{
    const QChar flag = flagLetter(session.TrackStatus);
    return flag == u'W' ? flagLetter(session.PreviousTrackStatus) : flag;
}

/// Seconds under "G", "Y" or "R" so far, with the period that runs now.
inline double secondsUnder(QChar flag, const TSessionInfo &session)
{
    const double before = flag == u'G' ? session.GreenTime
        : flag == u'Y'                 ? session.YellowTime
                                       : session.RedTime;
    const double period = std::max(0.0, session.ElapsedSeconds - session.FlagStartSeconds);
    return runningFlag(session) == flag ? before + period : before;
}
