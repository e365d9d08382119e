#include "Silence.h"

#include "Derived.h"
#include "Moments.h"

void setElapsedSeconds(double seconds)
{
    constexpr double LongestPause = 4;
    const qint64 former = elapsedNow();
    const bool isSilent = seconds > SessionRecord.ElapsedSeconds + LongestPause;
    SessionRecord.ElapsedSeconds = seconds;
    if (!isSilent)
        return;
    LatestSilence = {former, elapsedNow()};
    MarkChanged(Derived::Ways);
}
