#include "Laps.h"

#include "SectionTimes.h"

namespace {

/// Whether such a flag period has begun during the lap.
template <class Fits>
bool hasBegunIn(const TLapTimes &lap, Fits fits)
{
    const auto isBefore = [&lap](const TFlagInfo &period) {
        return period.StartTime <= lap.ElapsedTime;
    };
    const auto end = std::partition_point(FlagPeriods.begin(), FlagPeriods.end(), isBefore);
    const qint64 start = lap.ElapsedTime - lap.LapTime;
    for (int period = int(end - FlagPeriods.begin()) - 1;
         period >= 0 && FlagPeriods[period].StartTime > start; --period)
        if (fits(period))
            return true;
    return false;
}

/// A red flag has ended during the lap.
bool wasStopped(const TLapTimes &lap)
{
    return hasBegunIn(lap, [](int period) {
        return period > 0 && isFlag(FlagPeriods[period - 1].TrackStatus, u"R");
    });
}

/// Outside races. Some feeds count the way out of the pits as no lap.
bool hasBegunFirstLap(const TCompetitorInfo &car)
{
    const QString &line = car.Location.LastTimeLine;
    return (!line.isEmpty() && line == TrackRecord.ControlLine)
        || crossingOfLap(car, car.CurrentLap, TrackRecord.ControlLineIndex);
}

} // namespace

bool isOnOutLap(const TCompetitorInfo &car)
{
    if (car.Laps == 0)
        return isRace() || !hasBegunFirstLap(car);
    return car.Laps < car.LastPitLap
        || (car.Laps == car.LastPitLap && TrackRecord.PitControlLine != TrackRecord.ControlLine);
}

bool isGreenLap(const TLapTimesArray &laps, int number)
{
    const TLapTimes &lap = laps[number];
    // The white flag and the checkered one end laps that were raced.
    if (!isFlag(lap.TrackStatus, u"GWK"))
        return false;
    const QString &before = number > 0 ? laps[number - 1].TrackStatus.text() : QString();
    return (before.isEmpty() || isFlag(before, u"GWU")) && !wasStopped(lap);
}

bool hadCaution(const TLapTimes &lap)
{
    return hasBegunIn(lap,
                      [](int period) { return isFlag(FlagPeriods[period].TrackStatus, u"Y"); });
}

bool standsOut(const TLapTimesArray &laps, int number, int last)
{
    const auto isFarSlowerThan = [&](int other) {
        return laps.has(other) && HasTime(laps[other].LapTime)
            && laps[number].LapTime * 10 > laps[other].LapTime * 11;
    };
    const int before = isFarSlowerThan(number - 1) ? number - 1 : number - 2;
    if (!isFarSlowerThan(before))
        return false;
    // Laps behind the safety car don't tell whether it would have gone on as slowly.
    for (int next = number + 1; next <= before + 3; ++next)
        if (next > last || !laps.has(next) || isFlag(laps[next].TrackStatus, u"RY")
            || isFarSlowerThan(next))
            return true;
    return false;
}
