#pragma once

#include "DateTimes.h"

#include <optional>

/// After a reconnect a server may tell the run again from its beginning. Its heartbeats show that:
/// the time of day goes back with the session's clock, while for a run that is started anew it goes
/// on. The session has all that, and waits until the feed has caught up.
///
/// Waiting costs live records when it is wrong. So clocks that are only set back somewhat don't
/// count, nor does an earlier hour of the next day.
class Retelling
{
public:
    /// Takes the clocks of a heartbeat, in seconds. True when the session has been there.
    bool takeClocks(double timeOfDay, double elapsed);
    /// The records since the last heartbeat are of the past.
    bool isUnderWay() const;
    /// A stored session has come. The lines that have waited for it may be of any moment that it
    /// has.
    void sessionReplaced();
    DateTime lastLive() const { return m_lastLive; }
    /// The clocks of the first heartbeat that waits: the records before it are as old.
    void lookAhead(double timeOfDay, double elapsed);
    bool mayBeBehind() const { return m_mayBeBehind; } ///< until a heartbeat is of the present

private:
    bool isLaterDay(double back) const;

    bool m_mayBeBehind = false;
    bool m_isUnderWay = false;
    std::optional<double> m_beginning; ///< the session's clock at its first heartbeat
    DateTime m_lastLive = 0; ///< when the session's clock last moved, on the computer's; 0 = never
};
