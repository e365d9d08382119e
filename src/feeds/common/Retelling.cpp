#include "Retelling.h"

#include "DateTimes.h"
#include "Flags.h"
#include "Model.h"

#include <cmath>

namespace {

constexpr double Jitter = 2; ///< seconds
/// The session's clock stands before the start, and may under a red flag.
constexpr double LongestStop = 6 * 3600;
/// A day back is the same time of day: so little ahead counts as ahead.
constexpr double LongestSilence = 600;

} // namespace

bool Retelling::isPast(double timeOfDay, double elapsed)
{
    const TSessionInfo &session = SessionRecord;
    const double clock = std::round(std::fmod(session.CurrentDateTime, 1) * SecondsPerDay);
    const double back = std::fmod(clock - std::floor(timeOfDay) + SecondsPerDay, SecondsPerDay);
    const double behind = session.ElapsedSeconds - elapsed;
    const bool goesBack = isUnderWay() ? behind > -1 : behind > Jitter && back > Jitter;
    const bool isPast = goesBack && session.CurrentDateTime > 0 && back >= behind - Jitter
        && back <= std::min(behind + LongestStop, SecondsPerDay - LongestSilence);
    // The line may have broken anywhere in the session's last second.
    m_isUnderWay = isPast && (back > 0 || isCold(session.TrackStatus));
    return isPast;
}

bool Retelling::isUnderWay() const
{
    return m_isUnderWay && SessionRecord.ElapsedSeconds > 0; // else it was cleared since
}
