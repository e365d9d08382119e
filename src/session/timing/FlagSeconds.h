#pragma once

#include "DateTimes.h"
#include "Flags.h"
#include "LapStatistics.h"
#include "Moments.h"
#include "SessionRecords.h"
#include "TimeText.h"
#include "Vocabulary.h"

/// The flag that the clocks go by: the white flag ends no period, so under it that is the one
/// before, if anybody has seen it.
inline QChar runningFlag(const TSessionInfo &session)
{
    const QChar flag = flagLetter(session.TrackStatus);
    const bool isBefore = flag == u'W' && !session.PreviousTrackStatus.isEmpty();
    return isBefore ? flagLetter(session.PreviousTrackStatus) : flag;
}

/// The one whose total grows. TimeGear counts the time under white in none.
inline QChar countedFlag(const TSessionInfo &session)
{
    return isRMonitor(session.SessionCode) ? runningFlag(session) : flagLetter(session.TrackStatus);
}

/// False for the flag that was out when the program joined: nobody knows since when.
inline bool isFlagStartKnown(double start, const TSessionInfo &session = SessionRecord)
{
    return session.JoinedSeconds == 0 || std::abs(start - session.JoinedSeconds) > 0.01;
}
inline bool isStartKnown(const TFlagInfo &period)
{
    return isFlagStartKnown(period.StartTime / unitsPerSecond());
}

/// Since the start, to the millisecond.
inline double secondsOnWall(const TSessionInfo &session)
{
    return std::round((session.CurrentDateTime - shownStart(session)) * MillisecondsPerDay) / 1000;
}

/// How long the flag has been out. Under red the session's clock may stand; the one on the wall
/// runs on.
inline double secondsOfFlag(const TSessionInfo &session)
{
    const double run = std::max(0.0, session.ElapsedSeconds - session.FlagStartSeconds);
    if (!isFlag(session.TrackStatus, u"R") || session.StartDateTime <= 0
        || session.CurrentDateTime <= 0)
        return run;
    // The clock may have stood from that moment on: the one before it is certain.
    const auto start = qint64(session.FlagStartSeconds * unitsPerSecond(session));
    return std::max(run,
                    std::round((session.CurrentDateTime - MomentOf(start - 1)) * SecondsPerDay));
}

/// Seconds under "G", "Y" or "R" so far, with the period that runs now.
inline double secondsUnder(QChar flag, const TSessionInfo &session)
{
    const double before = flag == u'G' ? session.GreenTime
        : flag == u'Y'                 ? session.YellowTime
                                       : session.RedTime;
    return before + (countedFlag(session) == flag ? secondsOfFlag(session) : 0);
}

/// A lap of the leader, with its flag from the lap chart. A lap that nobody has seen has none.
inline void countFlagLap(TSessionInfo &session, const QString &flag)
{
    session.YellowLaps += isFlag(flag, u"Y");
    session.GreenLaps += isFlag(flag, u"GWK");
}

/// Whether the flags were seen from the start on. A program that joins late knows only those since,
/// unless the feed tells the totals.
inline bool AreFlagTimesKnown(const TSessionInfo &session)
{
    return tellsTotals(session) || session.JoinedSeconds == 0;
}

/// Practices, tests and some races have no limit that the feed tells.
inline bool isTimeToGoKnown(const TSessionInfo &session)
{
    return session.TimeLimitSeconds > 0 || TimeTextToMilliseconds(session.TimeToGoText) > 0;
}
