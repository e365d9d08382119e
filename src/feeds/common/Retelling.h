#pragma once

/// After a reconnect a server may tell the run again from its beginning. Its heartbeats show that:
/// the time of day goes back with the session's clock, while for a run that is started anew it goes
/// on. The session has all that, and waits until the feed has caught up.
class Retelling
{
public:
    /// Takes the clocks of a heartbeat, in seconds. True when the session has been there.
    bool isPast(double timeOfDay, double elapsed);
    /// The records since the last heartbeat are of the past.
    bool isUnderWay() const;

private:
    bool m_isUnderWay = false;
};
