#include "Silence.h"

#include "Derived.h"
#include "Moments.h"
#include "PitStops.h"
#include "Replaying.h"
#include "Vocabulary.h"

namespace {

/// It has gone on by more than it should have.
bool hasJumped(double from, double to, double usual)
{
    constexpr double Slack = 3; ///< heartbeats come late
    return to > from + usual + Slack;
}

} // namespace

void setElapsedSeconds(double seconds)
{
    const qint64 former = elapsedNow();
    // A replay that jumps leaves out what the feed has told of the cars.
    const bool wasSilent = SkipRecords || hasJumped(SessionRecord.ElapsedSeconds, seconds, 1);
    SessionRecord.ElapsedSeconds = seconds;
    if (!wasSilent)
        return;
    const bool goesOn = SkipRecords && LatestSilence.end == former;
    LatestSilence = {goesOn ? LatestSilence.start : former, elapsedNow()};
    if (LatestSilence.end - LatestSilence.start >= timeUnits(ShortestStop))
        LatestLongSilence = LatestSilence;
    MarkChanged(Derived::Ways);
}

bool hasCaughtUp()
{
    const ClockReading reading{SessionRecord.ElapsedSeconds, now()};
    const ClockReading former = std::exchange(LatestClockReading, reading);
    const double passed = (reading.at - former.at) * SecondsPerDay;
    return passed >= 0 && hasJumped(former.elapsed, reading.elapsed, passed);
}
