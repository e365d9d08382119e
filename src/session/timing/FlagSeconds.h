#pragma once

#include "DateTimes.h"
#include "Flags.h"
#include "LapStatistics.h"
#include "SessionRecords.h"

/// The flag that the clocks go by: the white flag ends no period, so under it that is the one
/// before.
inline QChar runningFlag(const TSessionInfo &session)
{
    const QChar flag = flagLetter(session.TrackStatus);
    return flag == u'W' ? flagLetter(session.PreviousTrackStatus) : flag;
}

/// Since the start, to the millisecond.
inline double secondsOnWall(const TSessionInfo &session)
{
    return std::round((session.CurrentDateTime - session.StartDateTime) * MillisecondsPerDay)
        / 1000;
}

/// Seconds under "G", "Y" or "R" so far, with the period that runs now.
inline double secondsUnder(QChar flag, const TSessionInfo &session)
{
    double before = flag == u'G' ? session.GreenTime
        : flag == u'Y'           ? session.YellowTime
                                 : session.RedTime;
    if (runningFlag(session) != flag)
        return before;
    // The session's clock may stand under a red flag; the one on the wall runs on.
    if (flag == u'R' && session.StartDateTime > 0 && session.CurrentDateTime > 0)
        before = std::max(before, secondsOnWall(session) - session.ElapsedSeconds);
    return before + std::max(0.0, session.ElapsedSeconds - session.FlagStartSeconds);
}

/// Whether the flags were seen from the start on. A program that joins late knows only those since,
/// unless the feed tells the totals, as TimeGear does.
inline bool AreFlagTimesKnown(const TSessionInfo &session)
{
    const TCompetitorInfo *leader = liveLeader();
    return session.TimeUnitFactor > 1 || !leader || HasSeenAllLaps(*leader);
}
