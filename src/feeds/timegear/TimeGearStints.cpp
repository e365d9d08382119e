#include "LapNumbers.h"
#include "Model.h"
#include "Stints.h"
#include "TimeGearLap.h"
#include "Vocabulary.h"

namespace {

/// The lap of the car's last stop ended behind the pit lane or in it: 0 when its stint began there
/// already, or when nobody knows.
qint64 endOfStint(const TCompetitorInfo &car)
{
    const int stop = int(car.LastPitLap);
    if (stop < 1 || !car.LapList.has(stop) || car.LapList[stop].ElapsedTime < 1)
        return 0;
    const TLapTimes &lap = car.LapList[stop];
    const qint64 start = lap.ElapsedTime - lap.LapTime;
    return car.StintList.last().StartTime <= start + samePassage() ? lap.ElapsedTime : 0;
}

} // namespace

bool tellsCrossings(const TCompetitorInfo &car)
{
    return !car.Location.LastTimeLine.isEmpty();
}

void followStintByLap(TCompetitorInfo &car)
{
    const bool isFirstSeen = car.Laps > 1 && car.LapList[car.Laps - 1].ElapsedTime < 1;
    if (tellsCrossings(car) || car.Laps < 1 || isFirstSeen)
        return;
    if (hasFinished(car))
        return CloseStint(car, qint32(car.ElapsedTime), car.Laps);
    if (car.StintList.isEmpty())
        StartDriverStint(car);
    if (isInPits(car))
        return CloseStint(car, qint32(car.ElapsedTime), car.Laps);
    if (car.LastPitLap >= car.Laps || !isActive(car)) // who drives on is told later
        return;
    const bool runs = hasRunningStint(car);
    const TStint &stint = car.StintList.last();
    if (const qint64 end = runs ? endOfStint(car) : 0) {
        CloseStint(car, qint32(end), qint32(car.LastPitLap));
        UpdateStintRow(car, qint32(end), qint32(car.LastPitLap) + 1);
    } else if (runs && !stint.DriverName.isEmpty() && stint.DriverName != car.Driver
               && !car.Driver.contains(u'/')) { // a stop that the feed doesn't tell
        const qint32 start = qint32(car.ElapsedTime - car.LastLapTime);
        CloseStint(car, start, car.Laps - 1);
        UpdateStintRow(car, start, car.Laps);
    } else {
        StartDriverStint(car);
    }
}

void followStintByStop(TCompetitorInfo &car, int lap, qint64 in, qint64 out)
{
    if (tellsCrossings(car) || in < 1 || hasFinished(car))
        return;
    if (isInPits(car)) // as of its last lap
        car.Status = CarStatus::Active;
    if (car.StintList.isEmpty() && lap == 1)
        StartDriverStint(car);
    const bool isLast = hasRunningStint(car)
        || (!car.StintList.isEmpty() && car.StintList.last().EndLap == lap); // the lap has ended it
    if (isLast && car.StintList.last().StartTime < in)
        CloseStint(car, qint32(in), lap);
    if (!hasRunningStint(car)) // the control line may cross the pit lane
        UpdateStintRow(car, qint32(out), car.Laps < lap ? lap : lap + 1);
}
