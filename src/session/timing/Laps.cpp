#include "Laps.h"

namespace {

/// A red flag has ended during the lap.
bool wasStopped(const TLapTimes &lap)
{
    const auto isBefore = [&lap](const TFlagInfo &period) {
        return period.StartTime <= lap.ElapsedTime;
    };
    const auto end = std::partition_point(FlagPeriods.begin(), FlagPeriods.end(), isBefore);
    const qint64 start = lap.ElapsedTime - lap.LapTime;
    for (int next = int(end - FlagPeriods.begin()) - 1;
         next > 0 && FlagPeriods[next].StartTime > start; --next)
        if (isFlag(FlagPeriods[next - 1].TrackStatus, u"R"))
            return true;
    return false;
}

} // namespace

bool isGreenLap(const TLapTimesArray &laps, int number)
{
    const TLapTimes &lap = laps[number];
    // The white flag and the checkered one end laps that were raced.
    if (!isFlag(lap.TrackStatus, u"GWK"))
        return false;
    const QString &before = number > 0 ? laps[number - 1].TrackStatus.text() : QString();
    return (before.isEmpty() || isFlag(before, u"GWU")) && !wasStopped(lap);
}
