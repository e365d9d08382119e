#include "Retelling.h"

#include "Flags.h"
#include "Host.h"
#include "Model.h"
#include "RunIdentity.h"
#include "SessionStore.h"
#include "TextLiterals.h"

#include <cmath>

namespace {

constexpr double Jitter = 2; ///< seconds
/// A connection may begin with another heartbeat than the last one did.
constexpr double Opening = 10;
/// The session's clock stands before the start, and may under a red flag.
constexpr double LongestStop = 6 * 3600;
/// By how much the feed's clock and the computer's may differ on the length of a silence.
constexpr double Drift = 600;

} // namespace

bool Retelling::takeClocks(double timeOfDay, double elapsed)
{
    const TSessionInfo &session = SessionRecord;
    if (!m_beginning || session.ElapsedSeconds <= 0)
        m_beginning = elapsed;
    const double clock = std::round(std::fmod(session.CurrentDateTime, 1) * SecondsPerDay);
    const double back = std::fmod(clock - std::floor(timeOfDay) + SecondsPerDay, SecondsPerDay);
    const double behind = session.ElapsedSeconds - elapsed;
    const bool begins = !isUnderWay() && behind > Jitter && back > Jitter
        && (m_mayBeBehind || elapsed <= *m_beginning + Opening) && !isLaterDay(back);
    const bool goesOn = isUnderWay() && behind > -1 && back < SecondsPerDay - Drift;
    const bool isPast = (begins || goesOn) && session.CurrentDateTime > 0 && back >= behind - Jitter
        && back <= behind + LongestStop;
    // The line may have broken anywhere in the session's last second.
    m_isUnderWay = isPast && (back > 0 || isCold(session.TrackStatus));
    m_mayBeBehind &= isPast;
    // Between two runs no race time is told, and the session's clock stays where it was.
    if (!isPast && (elapsed > 0 || m_lastLive == 0))
        m_lastLive = now();
    if (isPast && begins && !m_mayBeBehind)
        host().announce(u"The feed tells the run again from its beginning. The session waits until "
                        "it is back at %1."_qs.arg(session.TimeOfDayText));
    return isPast;
}

void Retelling::lookAhead(double timeOfDay, double elapsed)
{
    Retelling then = *this;
    if (then.takeClocks(timeOfDay, elapsed))
        *this = then;
}

/// It may be yesterday's, whatever the feed has told since the program was started.
void Retelling::sessionReplaced()
{
    m_mayBeBehind = true;
    const auto stored =
        SessionDatabase.isOpen() ? RunIdentity::in(SessionDatabase) : std::optional<RunIdentity>();
    if (stored && stored->noted > 0)
        m_lastLive = m_lastLive > 0 ? std::min(m_lastLive, stored->noted) : stored->noted;
}

bool Retelling::isUnderWay() const
{
    return m_isUnderWay && SessionRecord.ElapsedSeconds > 0; // else it was cleared since
}

/// A time of day that lies so far back also lies ahead, by the rest of a day. It does when the feed
/// was silent for that long.
bool Retelling::isLaterDay(double back) const
{
    const double silence = m_lastLive > 0 ? (now() - m_lastLive) * SecondsPerDay : 0;
    return back + silence > SecondsPerDay - Drift;
}
